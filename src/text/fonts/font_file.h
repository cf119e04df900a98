#pragma once

#include <cstdint>

// What any font answers, be it a shape font or a TrueType font. Questions aren't const: the first one may
// read the file.
class QvFontFile {
 public:
  // Bits of the font-type word. They decide which codes a font has its special symbols at.
  enum Type : uint32_t {
    kBigFont = 0x001,
    kUnicodeFont = 0x002,
    kShapes10 = 0x004,
    kShapes11 = 0x008,
    kDosSymbols = 0x010,
    kTrueType = 0x020,
    kLetterSymbols = 0x040,
    kLatinPlusMinus = 0x080,
    kNamedShapes11 = 0x100,
    kOutlineSymbols = 0x200,
  };

  virtual bool hasCharacter(uint16_t code) = 0;
  // Whether the code begins a double-byte character of a big font.
  virtual bool inCodeRanges(uint16_t code) = 0;
  virtual bool hasGlyph(uint16_t code) = 0;
  virtual uint32_t fontType() = 0;

  // The code page of the font's codes; 0 when that isn't known.
  int32_t codePage() const { return codePage_; }

 protected:
  explicit QvFontFile(int32_t codePage) : codePage_(codePage) {}
  ~QvFontFile() = default;

 private:
  int32_t codePage_;
};
