#pragma once

#include <string>
#include <vector>

#include "foundation/kernel_data.h"
#include "platform/temporary_folder.h"
#include "text/fonts/shx_registry.h"
#include "text/fonts/truetype_font.h"

// Small shape fonts with round numbers.

struct Shape {
  uint16_t code;
  std::string name;
  std::vector<int> program;

  std::string definition() const { return name + '\0' + std::string(program.begin(), program.end()) + '\0'; }
};

inline std::string littleEndian(size_t value, int bytes = 2) {
  return bytes == 0 ? "" : static_cast<char>(value) + littleEndian(value >> 8, bytes - 1);
}

// Each is 10 high and reaches 2 below the base line.
inline const Shape kDescription{0, "font", {10, 2, 0}};

inline std::string shapeFile(std::vector<Shape> shapes, char version = '0', bool isDescribed = true) {
  if (isDescribed) shapes.insert(shapes.begin(), kDescription);
  std::string index = std::string(QvShxFile::kShapeHeader) + version + "\r\n\x1A" + littleEndian(0, 4),
              definitions;
  index += littleEndian(shapes.size());
  for (const Shape& shape : shapes) {
    index += littleEndian(shape.code) + littleEndian(shape.definition().size());
    definitions += shape.definition();
  }
  return index + definitions;
}

inline std::string unicodeFile(const std::vector<Shape>& shapes) {
  std::string file = "a test of unifont 1.0 \r\n\x1A" + littleEndian(shapes.size() + 1, 4);
  file += littleEndian(kDescription.definition().size()) + kDescription.definition();
  for (const Shape& shape : shapes) {
    file += littleEndian(shape.code) + littleEndian(shape.definition().size()) + shape.definition();
  }
  return file;
}

inline std::string bigFile(std::vector<Shape> shapes) {
  shapes.insert(shapes.begin(), kDescription);
  std::string index = "a small test bigfont  \r\n\x1A" + littleEndian(8) + littleEndian(shapes.size()),
              definitions;
  index += littleEndian(1) + littleEndian(0x81) + littleEndian(0xFE);
  const size_t start = index.size() + 8 * shapes.size();
  for (const Shape& shape : shapes) {
    index += littleEndian(shape.code) + littleEndian(shape.definition().size());
    index += littleEndian(start + definitions.size(), 4);
    definitions += shape.definition();
  }
  return index + definitions;
}

// A rising stroke from the start of the base line to the top, and after it a gap of 2.
inline Shape letter(uint16_t code, int advance = 10) {
  return {code, "", {8, advance - 2, 10, 2, 8, 2, -10}};
}

// Puts fonts in front of the engine's for as long as it lives. In its two default fonts every character is as
// wide as the text is high, but for "é", "Ω" and "°", which are 0.6, 0.7 and 0.4 of that; a space is always
// 0.5.
class TestFonts {
 public:
  TestFonts() {
    std::filesystem::create_directory(folder_ / "fonts");
    std::vector<Shape> letters{letter(u'é', 6), letter(u'Ω', 7), letter(u'°', 4), letter(u'±'),
                               letter(0x2205)};
    for (uint16_t code = '!'; code <= '~'; ++code) letters.push_back(letter(code));
    add("txt.shx", unicodeFile(letters));
    add("hztxt.shx",
        bigFile({letter(0xD6D0), letter(0xCEC4), {0xA1A1, "", {}}}));  // 中, 文 and the wide space
    setModuleDirectory(folder_.path());
    forget();
  }
  ~TestFonts() {
    setModuleDirectory(moduleBefore_);
    forget();
  }

  std::string add(const std::string& name, const std::string& bytes) const {
    return folder_.file("fonts/" + name, bytes);
  }
  const TemporaryFolder& folder() const { return folder_; }
  static void forget() {
    releaseShapeFonts();
    QvTTF::releaseTrueTypeFonts();
  }

 private:
  const std::string moduleBefore_ = getModuleDirectory();
  TemporaryFolder folder_;
};
