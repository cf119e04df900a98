// Makes the default fonts from two Debian packages. The build runs it:
//   make_fonts FOLDER
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/code_page_936.h"

namespace {

const std::string kStrokeFolder = "/usr/share/hershey-fonts/";
const std::string kOutlineFont = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";

struct Point {
  int x, y;
  bool operator==(const Point&) const = default;
};
using Stroke = std::vector<Point>;

struct Glyph {
  int advance = 0;
  std::vector<Stroke> strokes;

  // With the strokes of another, scaled and then moved.
  Glyph with(const Glyph& other, Point offset = {}, double scale = 1) const {
    const auto scaled = [scale](int value) { return static_cast<int>(std::lround(value * scale)); };
    Glyph both = *this;
    for (Stroke stroke : other.strokes) {
      for (Point& p : stroke) p = {scaled(p.x) + offset.x, scaled(p.y) + offset.y};
      both.strokes.push_back(stroke);
    }
    return both;
  }
  Glyph smaller(double scale, int lift = 0) const {
    return Glyph{static_cast<int>(std::lround(advance * scale)), {}}.with(*this, {0, lift}, scale);
  }
};
using Font = std::map<char16_t, Glyph>;

std::string readFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("can't read " + path);
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return bytes.str();
}

void writeFile(const std::filesystem::path& path, const std::string& bytes) {
  if (!(std::ofstream(path, std::ios::binary) << bytes << std::flush)) {
    throw std::runtime_error("can't write " + path.string());
  }
}

// The stroke fonts.

// A glyph in each line, from the space on: five characters of number, three of count, then pairs of
// characters less "R". The first pair is the two edges, " R" lifts the pen, and y runs downwards with the
// base line at 9.
Font readStrokeFont(const std::string& name) {
  Font font;
  std::istringstream lines(readFile(kStrokeFolder + name + ".jhf"));
  char16_t code = ' ';
  for (std::string line; std::getline(lines, line); ++code) {
    const int left = line.at(8) - 'R';
    Glyph& glyph = font[code] = {line.at(9) - 'R' - left, {{}}};
    for (size_t at = 10; at + 1 < line.size(); at += 2) {
      if (line.compare(at, 2, " R") == 0) {
        glyph.strokes.emplace_back();
      } else {
        glyph.strokes.back().push_back({line[at] - 'R' - left, 9 - (line[at + 1] - 'R')});
      }
    }
  }
  return font;
}

void take(Font& font, std::u16string_view codes, const Font& source, std::u16string_view places) {
  for (size_t i = 0; i < codes.size(); ++i) font[codes[i]] = source.at(places.at(i));
}

void addAlphabets(Font& font) {
  constexpr std::u16string_view kCapitals = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ",
                                kSmall = u"abcdefghijklmnopqrstuvwxyz";
  const Font greek = readStrokeFont("greeks"), cyrillic = readStrokeFont("cyrilc_1");
  const Font moreCyrillic = readStrokeFont("cyrillic");
  take(font, u"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ", greek, kCapitals);
  take(font, u"αβγδεζηθικλμνξοπρστυφχψω", greek, kSmall);
  take(font, u"АБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩ", cyrillic, kCapitals);
  take(font, u"абвгдежзийклмнопрстуфхцчшщ", cyrillic, kSmall);
  take(font, u"ЪЫЬЭЮЯъыьюя", moreCyrillic, u"]$_CU^|&~u}");
  font[u'э'] = moreCyrillic.at('c').smaller(2.0 / 3);
  font[u'ς'] = {
      17,
      {{{14, 12}, {11, 14}, {8, 14}, {5, 12}, {3, 8}, {4, 4}, {7, 2}, {11, 0}, {12, -2}, {11, -4}, {8, -5}}}};
}

void addSigns(Font& font) {
  take(font, u"±×", readStrokeFont("mathlow"), u"!#");
  font[u'°'] = font.at(127);
  font.erase(127);
  font[u'µ'] = font.at(u'μ');
  font[u'\u00A0'] = font.at(' ');
  font['^'] = {16, {{{3, 15}, {8, 21}, {13, 15}}}};
  font[u'ß'] = {19,
                {{{4, 0},
                  {4, 16},
                  {5, 19},
                  {8, 21},
                  {11, 21},
                  {14, 19},
                  {14, 15},
                  {12, 13},
                  {9, 12},
                  {13, 11},
                  {15, 9},
                  {16, 6},
                  {15, 2},
                  {12, 0},
                  {8, 0}}}};
  font[u'²'] = font.at('2').smaller(0.6, 11);
  font[u'³'] = font.at('3').smaller(0.6, 11);
  font[u'Ø'] = font[u'∅'] = font.at('O').with({0, {{{3, -2}, {19, 23}}}});
  font[u'ø'] = font.at('o').with({0, {{{3, -2}, {16, 16}}}});
  for (const auto& [sign, letter] : {std::pair(u'℃', 'C'), {u'℉', 'F'}}) {
    const Glyph &degree = font.at(u'°'), &unit = font.at(letter);
    font[sign] = Glyph{degree.advance + unit.advance, {}}.with(degree).with(unit, {degree.advance, 0});
  }
  take(font, u"ⅤⅩɑɡ", font, u"VXag");
  font[u'ˊ'] = {10, {{{3, 17}, {7, 21}}}};
  font[u'ˋ'] = {10, {{{3, 21}, {7, 17}}}};
}

void addAccentedLetters(Font& font) {
  const auto dot = [](int x) { return Stroke{{x, 1}, {x - 1, 2}, {x, 3}, {x + 1, 2}, {x, 1}}; };
  const struct {
    std::u16string_view letters, bases;
    Glyph accent;  // around the middle of the letter, from just over it
  } kAccents[] = {
      {u"ÀÈÌÒÙàèìòù", u"AEIOUaeiou", {0, {{{-2, 5}, {2, 1}}}}},
      {u"ÁÉÍÓÚÝáéíóúý", u"AEIOUYaeiouy", {0, {{{-2, 1}, {2, 5}}}}},
      {u"ÂÊÎÔÛâêîôû", u"AEIOUaeiou", {0, {{{-4, 1}, {0, 5}, {4, 1}}}}},
      {u"ÃÑÕãñõ", u"ANOano", {0, {{{-5, 2}, {-3, 4}, {-1, 4}, {1, 2}, {3, 2}, {5, 4}}}}},
      {u"ÄËÏÖÜäëïöüÿЁё", u"AEIOUaeiouyЕе", {0, {dot(-3), dot(3)}}},
      {u"ǎǐǒǔ", u"aiou", {0, {{{-4, 5}, {0, 1}, {4, 5}}}}},
      {u"ǘ", u"ü", {0, {{{-2, 1}, {2, 5}}}}},
      {u"ǚ", u"ü", {0, {{{-4, 5}, {0, 1}, {4, 5}}}}},
      {u"ǜ", u"ü", {0, {{{-2, 5}, {2, 1}}}}},
      {u"Åå", u"Aa", {0, {{{-1, 0}, {-2, 1}, {-2, 3}, {-1, 4}, {1, 4}, {2, 3}, {2, 1}, {1, 0}, {-1, 0}}}}},
  };
  for (const auto& row : kAccents) {
    for (size_t i = 0; i < row.letters.size(); ++i) {
      Glyph base = font.at(row.bases[i]);
      if (row.bases[i] == 'i') base.strokes.erase(base.strokes.begin());  // its dot
      int top = 0;
      for (const Stroke& stroke : base.strokes) {
        for (const Point& p : stroke) top = std::max(top, p.y);
      }
      font[row.letters[i]] = base.with(row.accent, {base.advance / 2, top + 2});
    }
  }
  const Glyph cedilla{0, {{{0, 0}, {0, -2}, {2, -3}, {2, -5}, {-2, -6}}}};
  font[u'Ç'] = font.at('C').with(cedilla, {11, 0});
  font[u'ç'] = font.at('c').with(cedilla, {9, 0});
}

// A text is measured up to its last letter's start plus the width of that letter's strokes. So strokes begin
// at the start, and all the gap lies behind them.
void setFlushLeft(Glyph& glyph) {
  constexpr int kGap = 5;
  int left = INT_MAX, right = INT_MIN;
  for (const Stroke& stroke : glyph.strokes) {
    for (const Point& p : stroke) left = std::min(left, p.x), right = std::max(right, p.x);
  }
  if (left <= right) glyph = Glyph{right - left + kGap, {}}.with(glyph, {-left, 0});
}

Font makeTextFont() {
  Font font = readStrokeFont("rowmans");
  addAlphabets(font);
  addSigns(font);
  addAccentedLetters(font);
  for (auto& [code, glyph] : font) setFlushLeft(glyph);
  return font;
}

// The outlines.

constexpr int kBigEm = 120;
constexpr double kBigLift = 0.12 * kBigEm;

class Flattener {
 public:
  explicit Flattener(FT_Face face) : scale_(static_cast<double>(kBigEm) / face->units_per_EM) {
    const FT_Outline_Funcs steps{moveTo, lineTo, conicTo, cubicTo, 0, 0};
    if (FT_Outline_Decompose(&face->glyph->outline, &steps, this) != 0)
      throw std::runtime_error("a bad outline");
  }

  Glyph glyph;

 private:
  struct Exact {
    double x, y;
  };
  Exact exact(const FT_Vector* p) const {
    return {static_cast<double>(p->x) * scale_, static_cast<double>(p->y) * scale_ + kBigLift};
  }
  void add(Exact p) {
    pen_ = p;
    glyph.strokes.back().push_back({static_cast<int>(std::lround(p.x)), static_cast<int>(std::lround(p.y))});
  }

  static int moveTo(const FT_Vector* to, void* user) {
    static_cast<Flattener*>(user)->glyph.strokes.emplace_back();
    return lineTo(to, user);
  }
  static int lineTo(const FT_Vector* to, void* user) {
    auto& self = *static_cast<Flattener*>(user);
    self.add(self.exact(to));
    return 0;
  }
  // In so many steps that no chord lies more than one unit off.
  static int conicTo(const FT_Vector* control, const FT_Vector* to, void* user) {
    auto& self = *static_cast<Flattener*>(user);
    const Exact a = self.pen_, b = self.exact(control), c = self.exact(to);
    const double bulge = std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y) / 4;
    const int steps = std::max(1, static_cast<int>(std::ceil(std::sqrt(bulge))));
    for (int step = 1; step <= steps; ++step) {
      const double t = static_cast<double>(step) / steps, s = 1 - t;
      self.add({s * s * a.x + 2 * s * t * b.x + t * t * c.x, s * s * a.y + 2 * s * t * b.y + t * t * c.y});
    }
    return 0;
  }
  // TrueType outlines have none.
  static int cubicTo(const FT_Vector*, const FT_Vector*, const FT_Vector*, void*) { return 1; }

  double scale_;
  Exact pen_{};
};

// The outline font has these, but blank. They are as wide as the Chinese characters around them.
constexpr std::u16string_view kWideSigns = u"℃℉ⅤⅩ";
Glyph widened(const Glyph& sign) {
  constexpr double kScale = kBigEm / 34.0;
  return Glyph{}.with(sign, {0, static_cast<int>(kBigLift)}, kScale);
}

// They lean on what follows, and end no text.
constexpr std::u16string_view kOpeningMarks = u"（〔［｛〈《「『【〖〝“‘";

// By the codes of page 936. A big font is asked first, so it leaves out what the text font has.
Font makeBigFont(const Font& textFont) {
  FT_Library library;
  FT_Face face;
  const std::string file = readFile(kOutlineFont);
  if (FT_Init_FreeType(&library) != 0 ||
      FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(file.data()),
                         static_cast<FT_Long>(file.size()), 0, &face) != 0) {
    throw std::runtime_error("can't read " + kOutlineFont);
  }
  Font font;
  for (int lead = 0x81; lead <= 0xFE; ++lead) {
    for (int second = 0x40; second <= 0xFE; ++second) {
      const char16_t character = kPage936[lead - 0x81][second - 0x40];
      const auto code = static_cast<char16_t>(lead << 8 | second);
      const auto isOneOf = [character](std::u16string_view signs) {
        return signs.find(character) != signs.npos;
      };
      if (isOneOf(kWideSigns)) font[code] = widened(textFont.at(character));
      if (character == 0 || textFont.contains(character)) continue;
      const FT_UInt index = FT_Get_Char_Index(face, character);
      if (index == 0 || FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE) != 0) continue;
      font[code] = Flattener(face).glyph;
      if (!isOneOf(kOpeningMarks)) setFlushLeft(font[code]);
    }
  }
  FT_Done_FreeType(library);
  return font;
}

// The files.

enum Command : char { kEnd = 0, kPenDown = 1, kPenUp = 2, kMove = 8, kMoves = 9 };

std::string word(size_t value) {
  return {static_cast<char>(value & 0xFF), static_cast<char>(value >> 8 & 0xFF)};
}
std::string longWord(size_t value) { return word(value) + word(value >> 16); }

// An empty name, then the program. No step is (0, 0), which would end a list of them, or longer than a byte
// holds.
std::string definitionOf(const Glyph& glyph) {
  std::string bytes{0};
  Point pen{0, 0};
  const auto stepTo = [&](Point to, std::string_view before) {
    while (pen != to) {
      const int steps = (std::max(std::abs(to.x - pen.x), std::abs(to.y - pen.y)) + 126) / 127;
      const Point step{(to.x - pen.x) / steps, (to.y - pen.y) / steps};
      bytes.append(before).append({static_cast<char>(step.x), static_cast<char>(step.y)});
      pen = {pen.x + step.x, pen.y + step.y};
    }
  };
  const auto liftTo = [&](Point to) {
    bytes += kPenUp;
    stepTo(to, std::string{kMove});
  };
  for (const Stroke& stroke : glyph.strokes) {
    if (stroke.empty()) continue;
    liftTo(stroke.front());
    bytes += {kPenDown, kMoves};
    for (const Point& point : stroke) stepTo(point, "");
    bytes += {0, 0};
  }
  liftTo({glyph.advance, 0});
  return bytes += kEnd;
}

std::string header(std::string words) {
  words.resize(22, ' ');
  return words + "\r\n\x1A";
}

std::string textFontFile(const Font& font) {
  const std::string description{0, 21, 7, 0, 0, 0, 0};
  std::string file =
      header("Qv2D unifont 1.0") + longWord(font.size() + 1) + word(description.size()) + description;
  for (const auto& [code, glyph] : font) {
    const std::string definition = definitionOf(glyph);
    file += word(code) + word(definition.size()) + definition;
  }
  return file;
}

std::string bigFontFile(const Font& font) {
  std::string index =
      header("Qv2D bigfont") + word(8) + word(font.size() + 1) + word(1) + word(0x81) + word(0xFE);
  const size_t start = index.size() + 8 * (font.size() + 1);
  std::string definitions;
  const auto add = [&](char16_t code, const std::string& definition) {
    index += word(code) + word(definition.size()) + longWord(start + definitions.size());
    definitions += definition;
  };
  add(0, {0, kBigEm, 0, 0, 0});
  for (const auto& [code, glyph] : font) add(code, definitionOf(glyph));
  return index + definitions;
}

// The engine knows where each of the six shapes stands and how long it is. A byte from 0x10 on is a step: its
// length, then one of sixteen directions.
std::string linetypeShapesFile() {
  const std::pair<size_t, std::vector<uint8_t>> kShapes[] = {
      {60, {0x14, 0x2C, 0x14}},               // a tie across the line
      {70, {0x12, 0x1E}},                     // a tooth
      {77, {0x14, 0x20, 0x2C, 0x28, 0x14}},   // a square
      {89, {10, 1, 0x40}},                    // a circle
      {97, {0x20, 10, 2, 0x64, 0}},           // a loop
      {112, {0x12, 0x2E, 0x22, 0x2E, 0x12}},  // a zigzag
  };
  std::string file = header("Qv2D linetype shapes");
  file.resize(128);
  for (const auto& [offset, program] : kShapes) std::copy(program.begin(), program.end(), &file[offset + 1]);
  return file;
}

constexpr char kNotice[] = R"(These fonts were made by the engine's build (data/make_fonts.cpp).

txt.shx, simplex.shx
  The strokes of the Debian package hershey-fonts-data, written as shape programs, with a few signs and
  accents added. See hershey-fonts-data.copyright.
hztxt.shx
  The outlines of wqy-microhei.ttc from the Debian package fonts-wqy-microhei, flattened, rounded and
  written as shape programs. See fonts-wqy-microhei.copyright and Apache-2.0.
syadobe.otf
  An unchanged copy of wqy-microhei.ttc, under the name of the default TrueType font. See the same two.
ltypeshp.shx
  The engine's own shapes.
)";

void makeFonts(const std::filesystem::path& folder) {
  std::filesystem::create_directories(folder);
  const Font textFont = makeTextFont();
  for (const char* name : {"txt.shx", "simplex.shx"}) writeFile(folder / name, textFontFile(textFont));
  writeFile(folder / "hztxt.shx", bigFontFile(makeBigFont(textFont)));
  writeFile(folder / "ltypeshp.shx", linetypeShapesFile());
  writeFile(folder / "syadobe.otf", readFile(kOutlineFont));
  for (const std::string package : {"hershey-fonts-data", "fonts-wqy-microhei"}) {
    writeFile(folder / (package + ".copyright"), readFile("/usr/share/doc/" + package + "/copyright"));
  }
  writeFile(folder / "Apache-2.0", readFile("/usr/share/common-licenses/Apache-2.0"));
  writeFile(folder / "NOTICE", kNotice);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return 2;
  try {
    makeFonts(argv[1]);
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "make_fonts: %s\n", failure.what());
    return 1;
  }
  return 0;
}
