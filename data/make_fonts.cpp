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

// Ends in a slash because readStrokeFont puts the name and ".jhf" right behind it.
const std::string kStrokeFolder = "/usr/share/hershey-fonts/";
const std::string kOutlineFont = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";

// Whole units, x to the right and y upwards from the base line. definitionOf compares points to
// know when the pen has arrived.
struct Point {
  int x, y;
  bool operator==(const Point&) const = default;
};
using Stroke = std::vector<Point>;

// Strokes are open lines through their points; a closed figure repeats its first point. The
// advance is where the pen ends, so where the next letter starts.
struct Glyph {
  int advance = 0;
  std::vector<Stroke> strokes;

  // With the strokes of another, scaled and then moved.
  Glyph with(const Glyph& other, Point offset = {}, double scale = 1) const {
    // Each coordinate is rounded on its own, so scaling a glyph several times adds up rounding
    // errors.
    const auto scaled = [scale](int value) { return static_cast<int>(std::lround(value * scale)); };
    Glyph both = *this;
    // Works on copies, so `other` may be this very glyph, as for the double quotes. The advance of
    // `other` is ignored.
    for (Stroke stroke : other.strokes) {
      for (Point& p : stroke) p = {scaled(p.x) + offset.x, scaled(p.y) + offset.y};
      both.strokes.push_back(stroke);
    }
    return both;
  }
  // The lift is added after scaling: at 0.6 with a lift of 11, a point at height 21 goes to 13 +
  // 11 = 24. A scale above 1 enlarges.
  Glyph smaller(double scale, int lift = 0) const {
    return Glyph{static_cast<int>(std::lround(advance * scale)), {}}.with(*this, {0, lift}, scale);
  }
  // Upside down. The base line becomes a line at `height`.
  Glyph turned(int height) const { return Glyph{advance, {}}.with(*this, {advance, height}, -1); }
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
  // The flush belongs to the condition: without it, bytes still in the buffer could fail to reach
  // the disk unnoticed.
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
    // With the edges "JZ", left is -8 and the advance 8 + 8 = 16, so an x of -8 in the file
    // becomes 0. A line of fewer than ten characters throws.
    const int left = line.at(8) - 'R';
    // Starts with one empty stroke, so that back() has something to return when the first point
    // comes. A blank keeps that empty stroke, and definitionOf skips it.
    Glyph& glyph = font[code] = {line.at(9) - 'R' - left, {{}}};
    // A single character left over at the end of the line, such as a carriage return, is ignored.
    for (size_t at = 10; at + 1 < line.size(); at += 2) {
      if (line.compare(at, 2, " R") == 0) {
        glyph.strokes.emplace_back();
      } else {
        // 'F' is 12 before 'R', which gives 9 + 12 = 21, the top of a capital; '[' is 9 after it
        // and gives 0, the base line.
        glyph.strokes.back().push_back({line[at] - 'R' - left, 9 - (line[at + 1] - 'R')});
      }
    }
  }
  return font;
}

// Pairs the two strings by position and replaces what the font had. `source` may be `font` itself,
// since inserting into a std::map moves no other entry. A missing glyph, or too few places,
// throws.
void take(Font& font, std::u16string_view codes, const Font& source, std::u16string_view places) {
  for (size_t i = 0; i < codes.size(); ++i) font[codes[i]] = source.at(places.at(i));
}

void addAlphabets(Font& font) {
  constexpr std::u16string_view kCapitals = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ",
                                kSmall = u"abcdefghijklmnopqrstuvwxyz";
  // These fonts keep their letters at the places of Latin letters and signs, so each alphabet is
  // fetched by listing the places in its own order. Greek needs 24 of the 26, and Y and Z stay
  // unused.
  const Font greek = readStrokeFont("greeks"), cyrillic = readStrokeFont("cyrilc_1");
  const Font moreCyrillic = readStrokeFont("cyrillic");
  take(font, u"ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ", greek, kCapitals);
  take(font, u"αβγδεζηθικλμνξοπρστυφχψω", greek, kSmall);
  take(font, u"АБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩ", cyrillic, kCapitals);
  take(font, u"абвгдежзийклмнопрстуфхцчшщ", cyrillic, kSmall);
  // The six letters that don't fit into the 26 places above. The small э is not among them and is
  // made below.
  take(font, u"ЪЫЬЭЮЯъыьюя", moreCyrillic, u"]$_CU^|&~u}");
  // At two thirds, a point at 21 comes down to 14, the height about which є is turned below.
  font[u'э'] = moreCyrillic.at('c').smaller(2.0 / 3);
  take(font, u"ІіЈјЅѕһ", readStrokeFont("timesr"), u"IiJjSsh");
  // A half turn makes the letter open to the other side. With an advance of 20, the point (3, 0)
  // would go to (17, 21). Both sources must be in the font by now.
  font[u'Є'] = font.at(u'Э').turned(21);
  font[u'є'] = font.at(u'э').turned(14);
  font[u'ς'] = {
      17,
      {{{14, 12}, {11, 14}, {8, 14}, {5, 12}, {3, 8}, {4, 4}, {7, 2}, {11, 0}, {12, -2}, {11, -4}, {8, -5}}}};
}

// Signs and letters that are another one with some strokes more, are nothing but strokes, or are two letters
// in one.
void addDrawnSigns(Font& font) {
  // The added strokes are in the coordinates of the base letter, before setFlushLeft moves it. So
  // an x may be negative, as in Æ, whose left half reaches -9. A sign drawn from nothing has the
  // space as its base.
  const struct {
    char16_t sign, base;
    std::vector<Stroke> strokes;
  } kSigns[] = {
      {'^', ' ', {{{3, 15}, {8, 21}, {13, 15}}}},
      {u'ˊ', ' ', {{{3, 17}, {7, 21}}}},
      {u'ˋ', ' ', {{{3, 21}, {7, 17}}}},
      {u'¯', ' ', {{{3, 19}, {13, 19}}}},
      {u'′', ' ', {{{6, 21}, {3, 15}}}},
      {u'″', ' ', {{{6, 21}, {3, 15}}, {{11, 21}, {8, 15}}}},
      {u'¸', ' ', {{{0, 0}, {0, -2}, {2, -3}, {2, -5}, {-2, -6}}}},
      {u'¬', ' ', {{{4, 12}, {20, 12}, {20, 6}}}},
      {u'¦', ' ', {{{4, 25}, {4, 12}}, {{4, 6}, {4, -7}}}},
      {u'¶',
       ' ',
       {{{14, -4}, {14, 21}}, {{18, -4}, {18, 21}, {8, 21}, {5, 19}, {4, 16}, {5, 13}, {8, 11}, {14, 11}}}},
      {u'≃', '~', {{{3, 2}, {21, 2}}}},
      {u'‰',
       '%',
       {{{28, 7}, {26, 6}, {25, 4}, {25, 2}, {27, 0}, {29, 0}, {31, 1}, {32, 3}, {32, 5}, {30, 7}, {28, 7}}}},
      {u'¢', 'c', {{{10, -4}, {10, 18}}}},
      {u'£',
       ' ',
       {{{16, 17}, {15, 20}, {12, 21}, {9, 20}, {8, 17}, {8, 6}, {7, 2}, {4, 0}, {17, 0}},
        {{4, 11}, {13, 11}}}},
      {u'¥', 'Y', {{{3, 10}, {15, 10}}, {{3, 5}, {15, 5}}}},
      {u'€', 'C', {{{0, 13}, {13, 13}}, {{0, 8}, {12, 8}}}},
      {u'₩', 'W', {{{1, 13}, {23, 13}}, {{1, 9}, {23, 9}}}},
      {u'₪',
       ' ',
       {{{3, 0}, {3, 14}, {8, 14}, {11, 12}, {11, 5}}, {{7, 9}, {7, 0}, {12, 0}, {15, 2}, {15, 14}}}},
      {u'₫', 'd', {{{10, 17}, {18, 17}}, {{4, -4}, {15, -4}}}},
      {u'₴',
       ' ',
       {{{4, 17},
         {6, 20},
         {9, 21},
         {12, 20},
         {14, 17},
         {12, 13},
         {6, 8},
         {4, 4},
         {6, 1},
         {9, 0},
         {12, 1},
         {14, 4}},
        {{1, 13}, {17, 13}},
        {{1, 8}, {17, 8}}}},
      {u'₹',
       ' ',
       {{{3, 21}, {16, 21}},
        {{3, 16}, {16, 16}},
        {{3, 21}, {8, 21}, {12, 19}, {12, 13}, {8, 11}, {3, 11}, {13, 0}}}},
      {u'₺', ' ', {{{7, 21}, {7, 0}, {11, 1}, {14, 4}, {15, 8}}, {{3, 11}, {13, 17}}, {{3, 6}, {13, 12}}}},
      {u'₽', 'P', {{{1, 10}, {4, 10}}, {{1, 5}, {13, 5}}}},
      {u'Ø', 'O', {{{3, -2}, {19, 23}}}},
      {u'ø', 'o', {{{3, -2}, {16, 16}}}},
      {u'ß',
       ' ',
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
         {8, 0}}}},
      {u'ẞ',
       ' ',
       {{{4, 0},
         {4, 15},
         {5, 19},
         {8, 21},
         {17, 21},
         {11, 13},
         {14, 12},
         {17, 9},
         {17, 5},
         {15, 2},
         {12, 0},
         {9, 0}}}},
      {u'Æ', 'E', {{{4, 21}, {-9, 0}}, {{4, 7}, {-5, 7}}}},
      {u'Đ', 'D', {{{0, 11}, {10, 11}}}},
      {u'đ', 'd', {{{9, 17}, {19, 17}}}},
      {u'Ǥ', 'G', {{{13, 4}, {22, 4}}}},
      {u'ǥ', 'g', {{{10, -3}, {20, -3}}}},
      {u'Ħ', 'H', {{{0, 16}, {22, 16}}}},
      {u'ħ', 'h', {{{0, 17}, {10, 17}}}},
      {u'Ł', 'L', {{{0, 8}, {9, 14}}}},
      {u'ł', 'l', {{{0, 8}, {8, 14}}}},
      {u'Ŧ', 'T', {{{4, 11}, {12, 11}}}},
      {u'ŧ', 't', {{{2, 8}, {9, 8}}}},
      {u'Ŋ', 'N', {{{18, 0}, {18, -3}, {17, -6}, {15, -7}, {13, -7}}}},
      {u'ŋ', 'n', {{{15, 0}, {15, -3}, {14, -6}, {12, -7}, {10, -7}}}},
      {u'Ŀ', 'L', {{{10, 11}, {11, 12}, {12, 11}, {11, 10}, {10, 11}}}},
      {u'ŀ', 'l', {{{8, 11}, {9, 12}, {10, 11}, {9, 10}, {8, 11}}}},
      {u'Ľ', 'L', {{{9, 21}, {9, 18}, {8, 16}}}},
      {u'ľ', 'l', {{{9, 21}, {9, 18}, {8, 16}}}},
      {u'ď', 'd', {{{20, 21}, {20, 18}, {19, 16}}}},
      {u'ť', 't', {{{11, 21}, {11, 18}, {10, 16}}}},
      {u'Þ',
       ' ',
       {{{4, 21}, {4, 0}}, {{4, 16}, {12, 16}, {15, 15}, {16, 12}, {16, 9}, {15, 6}, {12, 5}, {4, 5}}}},
      {u'þ', 'p', {{{4, 21}, {4, 14}}}},
      {u'ð', 'o', {{{7, 21}, {12, 17}, {15, 12}, {16, 8}}, {{6, 16}, {14, 20}}}},
      {u'Ґ', u'Г', {{{17, 21}, {17, 25}}}},
      {u'ґ', u'г', {{{14, 14}, {14, 18}}}},
      {u'Ћ', u'һ', {{{2, 21}, {15, 21}}}},
      {u'ћ', u'һ', {{{2, 17}, {12, 17}}}},
      {u'Ђ', u'һ', {{{2, 21}, {15, 21}}, {{17, 0}, {17, -4}, {15, -7}, {12, -7}}}},
      {u'ђ', u'һ', {{{2, 17}, {12, 17}}, {{17, 0}, {17, -4}, {15, -7}, {12, -7}}}},
      {u'Џ', u'П', {{{12, 0}, {12, -5}}}},
      {u'џ', u'п', {{{11, 0}, {11, -4}}}},
  };
  // The 0 is the advance of the added strokes, which has no effect: the sign keeps the advance of
  // its base.
  for (const auto& [sign, base, strokes] : kSigns) font[sign] = font.at(base).with({0, strokes});
  // Has to follow the loop, which draws most of the signs copied here, such as Đ and Ø.
  take(font, u"´ʹÐ⌀∅Ʒ", font, u"ˊ′ĐØØ3");
  // A scale of 1 only moves: the 3 sinks by 7, so a top at 21 comes to 14 and its foot hangs below
  // the base line.
  font[u'ʒ'] = font.at('3').smaller(1, -7);

  const struct {
    char16_t sign, left, right;
    // Where the origin of the right letter goes, measured from that of the left. It is chosen by
    // hand for each pair, to let the two meet.
    int offset;
  } kJoined[] = {{u'æ', 'a', 'e', 12},   {u'œ', 'o', 'e', 13},   {u'Œ', 'O', 'E', 14},
                 {u'ĳ', 'i', 'j', 7},    {u'Ĳ', 'I', 'J', 6},    {u'Љ', u'Л', u'Ь', 14},
                 {u'Њ', u'Н', u'Ь', 13}, {u'љ', u'л', u'ь', 11}, {u'њ', u'н', u'ь', 11}};
  // The advance is still that of the left letter alone. setFlushLeft later works out one that
  // covers both.
  for (const auto& [sign, left, right, offset] : kJoined) {
    font[sign] = font.at(left).with(font.at(right), {offset, 0});
  }
}

void addSmallNumbers(Font& font) {
  constexpr std::u16string_view kRaised = u"⁰¹²³⁴⁵⁶⁷⁸⁹", kLowered = u"₀₁₂₃₄₅₆₇₈₉";
  for (char16_t digit = 0; digit < 10; ++digit) {
    // Heights 0 to 21 become 11 to 24 here, and -5 to 8 for the lowered digit.
    font[kRaised[digit]] = font.at('0' + digit).smaller(0.6, 11);
    font[kLowered[digit]] = font.at('0' + digit).smaller(0.6, -5);
  }
  const struct {
    char16_t sign, over, under;
  } kFractions[] = {{u'½', '1', '2'}, {u'⅓', '1', '3'}, {u'⅔', '2', '3'}, {u'¼', '1', '4'}, {u'¾', '3', '4'},
                    {u'⅛', '1', '8'}, {u'⅜', '3', '8'}, {u'⅝', '5', '8'}, {u'⅞', '7', '8'}};
  for (const auto& [sign, over, under] : kFractions) {
    // The bar comes first, then the upper digit at half size from height 11 on, and the lower one
    // on the base line, 12 to the right. The advance of 0 is replaced by setFlushLeft.
    font[sign] =
        Glyph{0, {{{4, -1}, {18, 22}}}}.with(font.at(over), {0, 11}, 0.5).with(font.at(under), {12, 0}, 0.5);
  }
}

void addSigns(Font& font) {
  take(font, u"±×", readStrokeFont("mathlow"), u"!#");
  take(font, u"•†‡§", readStrokeFont("symbolic"), u"Ajki");
  // The stroke font has its degree sign in its last place, 127. It moves to its real code, and the
  // old entry goes, so that it isn't written to the font file.
  font[u'°'] = font.at(127);
  font.erase(127);
  // JavaScript writes numbers and dates with minus signs, dashes and blanks of its own.
  take(font, u"−‑‒–∼ʼ", font, u"----~'");
  // All these blanks get the width of the ordinary space, whatever their names promise.
  for (char16_t blank = 0x2000; blank <= 0x200A; ++blank) font[blank] = font.at(' ');
  font[u'\u00A0'] = font[u'\u202F'] = font.at(' ');
  // Marks without width: an empty glyph with an advance of 0. They still need an entry, so that
  // the font has something to draw for them, namely nothing.
  for (char16_t mark = 0x200B; mark <= 0x200F; ++mark) font[mark] = {};
  // Needs the Greek letters, so addAlphabets has to run before this function.
  take(font, u"µ∆\u2126", font, u"μΔΩ");
  take(font, u"ⅤⅩɑɡ", font, u"VXag");
  addDrawnSigns(font);
  addSmallNumbers(font);

  font[u'・'] = font.at(u'•').smaller(0.7, 3);
  // Turned about 14, a top at 21 goes to -7 and the base line to 14, so the sign hangs below the
  // line as it should.
  font[u'¡'] = font.at('!').turned(14);
  font[u'¿'] = font.at('?').turned(14);
  font[u'ə'] = font.at('e').turned(14);
  // Enlarged from the small letter made just above: 14 becomes 21.
  font[u'Ə'] = font[u'ə'].smaller(1.5);
  font[u'™'] = font.at('T').smaller(0.5, 10).with(font.at('M'), {8, 10}, 0.5);
  for (const auto& [sign, letter] : {std::pair(u'©', 'C'), {u'®', 'R'}}) {
    // The letter, at 0.45 of its size, is moved by (6, 6) into the O, whose advance stays.
    font[sign] = font.at('O').with(font.at(letter), {6, 6}, 0.45);
  }
  for (const auto& [sign, letter] : {std::pair(u'ª', 'a'), {u'º', 'o'}}) {
    font[sign] = font.at(letter).smaller(0.6, 12).with({0, {{{2, 9}, {9, 9}}}});
  }
  // The list holds copies of the glyphs, made before the loop changes the font.
  for (const auto& [single, twice, mark] : {std::tuple(u'‹', u'«', font.at('<').smaller(0.5, 3)),
                                            {u'›', u'»', font.at('>').smaller(0.5, 3)},
                                            {u'‚', u'„', font.at(',')},
                                            {u'‘', u'“', font.at('`')},
                                            {u'’', u'”', font.at('\'')}}) {
    font[single] = mark;
    // The same mark twice, the second 6 further right.
    font[twice] = mark.with(mark, {6, 0});
  }
  font[u'·'] = font.at('.').smaller(1, 8);
  for (const auto& [sign, left, right] :
       {std::tuple(u'℃', u'°', u'C'), {u'℉', u'°', u'F'}, {u'№', u'N', u'º'}}) {
    // References into the map stay valid when the new sign is inserted. The degree sign and º must
    // have been made above.
    const Glyph &first = font.at(left), &second = font.at(right);
    font[sign] = Glyph{first.advance + second.advance, {}}.with(first).with(second, {first.advance, 0});
  }
}

void addAccentedLetters(Font& font) {
  // A small diamond around (x, 2), closed by its first point.
  const auto dot = [](int x) { return Stroke{{x, 1}, {x - 1, 2}, {x, 3}, {x + 1, 2}, {x, 1}}; };
  // Accents are drawn around x = 0, which the loop below moves to the middle of the letter. Their
  // own advance has no effect.
  const Glyph grave{0, {{{-2, 5}, {2, 1}}}}, acute{0, {{{-2, 1}, {2, 5}}}},
      caron{0, {{{-4, 5}, {0, 1}, {4, 5}}}}, cedilla{0, {{{0, 0}, {0, -2}, {2, -3}, {2, -5}, {-2, -6}}}};
  constexpr bool kAbove = true, kBelow = false;
  // The rows are worked off in order, and later ones build on earlier ones: ǘ needs the ü of the
  // row with two dots, and Ǻ needs Å. A new row has to come after the one that makes its bases.
  const struct {
    // Equally long, as the letter at a position is made from the base at the same position.
    std::u16string_view letters, bases;
    Glyph accent;  // around the middle of the letter, from just over it or from the base line
    bool isAbove;
  } kAccents[] = {
      {u"ÀÈÌÒÙẀỲàèìòùẁỳЀЍѐѝ", u"AEIOUWYaeiouwyЕИеи", grave, kAbove},
      {u"ÁÉÍÓÚÝáéíóúý", u"AEIOUYaeiouy", acute, kAbove},
      {u"ĆĹŃŔŚẂŹćĺńŕśẃź", u"CLNRSWZclnrswz", acute, kAbove},
      {u"άέήίόύώЃЌѓќ", u"αεηιουωГКгк", acute, kAbove},
      {u"ΆΈΉΊΌΎΏ", u"ΑΕΗΙΟΥΩ", {0, {{{-12, 16}, {-9, 21}}}}, kBelow},
      {u"ÂÊÎÔÛâêîôû", u"AEIOUaeiou", {0, {{{-4, 1}, {0, 5}, {4, 1}}}}, kAbove},
      {u"ĈĜĤĴŜŴŶĉĝĥĵŝŵŷ", u"CGHJSWYcghjswy", {0, {{{-4, 1}, {0, 5}, {4, 1}}}}, kAbove},
      {u"ÃÑÕãñõ", u"ANOano", {0, {{{-5, 2}, {-3, 4}, {-1, 4}, {1, 2}, {3, 2}, {5, 4}}}}, kAbove},
      {u"ÄËÏÖÜẄŸäëïöüẅÿЁЇёїΪΫϊϋ", u"AEIOUWYaeiouwyЕІеіΙΥιυ", {0, {dot(-3), dot(3)}}, kAbove},
      {u"ČĎĚǦǨŇŘŠŤŽǮčěǧǩňřšžǯ", u"CDEGKNRSTZƷcegknrszʒ", caron, kAbove},
      {u"ǎǐǒǔ", u"aiou", caron, kAbove},
      {u"ǘΐΰ", u"üϊϋ", acute, kAbove},
      {u"ǚ", u"ü", caron, kAbove},
      {u"ǜ", u"ü", grave, kAbove},
      {u"ÅŮåů",
       u"AUau",
       {0, {{{-1, 0}, {-2, 1}, {-2, 3}, {-1, 4}, {1, 4}, {2, 3}, {2, 1}, {1, 0}, {-1, 0}}}},
       kAbove},
      {u"ǺǼǾǻǽǿ", u"ÅÆØåæø", acute, kAbove},
      {u"ĂĞŎŬЎăğŏŭў", u"AGOUУagouу", {0, {{{-4, 5}, {-3, 2}, {-1, 1}, {1, 1}, {3, 2}, {4, 5}}}}, kAbove},
      {u"ĀĒĪŌŪāēīōū", u"AEIOUaeiou", {0, {{{-5, 3}, {5, 3}}}}, kAbove},
      {u"ŐŰőű", u"OUou", {0, {{{-5, 1}, {-2, 5}}, {{1, 1}, {4, 5}}}}, kAbove},
      {u"ḂĊḊĖḞĠİṀṖṠṪŻḃċḋėḟġṁṗṡṫż", u"BCDEFGIMPSTZbcdefgmpstz", {0, {dot(0)}}, kAbove},
      {u"ı", u"i", {}, kAbove},
      {u"ģ", u"g", {0, {{{1, 5}, {-1, 3}, {-1, 1}}}}, kAbove},
      {u"ÇŞŢçşţ", u"CSTcst", cedilla, kBelow},
      {u"ĢĶĻŅŖȘȚķļņŗșț", u"GKLNRSTklnrst", {0, {{{1, -2}, {1, -4}, {-1, -6}}}}, kBelow},
      {u"ĄĘŲąęų", u"AEUaeu", {0, {{{5, 0}, {3, -3}, {4, -5}, {7, -5}}}}, kBelow},
      {u"Įį", u"Ii", {0, {{{0, 0}, {-2, -3}, {-1, -5}, {2, -5}}}}, kBelow},
  };
  for (const auto& row : kAccents) {
    for (size_t i = 0; i < row.letters.size(); ++i) {
      // A copy, so that taking off the dot leaves the plain letter as it is.
      Glyph base = font.at(row.bases[i]);
      // A mark above takes the place of the dot, one below leaves it, as in į. The dot is taken to
      // be the first stroke of the letter. The row for ı has an empty accent and does nothing
      // else.
      const bool losesDot =
          row.isAbove && (row.bases[i] == 'i' || row.bases[i] == 'j' || row.bases[i] == u'і');
      if (losesDot) base.strokes.erase(base.strokes.begin());
      // Measured without the dot, or the accent would float above the place where it was.
      int top = 0;
      for (const Stroke& stroke : base.strokes) {
        for (const Point& p : stroke) top = std::max(top, p.y);
      }
      // For a letter 14 high with an advance of 19, the accent moves by (9, 16), and an acute then
      // runs from (7, 17) to (11, 21). With kBelow, its heights count from the base line, which
      // also serves the Greek capitals with their accent at the upper left.
      font[row.letters[i]] = base.with(row.accent, {base.advance / 2, row.isAbove ? top + 2 : 0});
    }
  }
}

// A text is measured up to its last letter's start plus the width of that letter's strokes. So strokes begin
// at the start, and all the gap lies after them.
void setFlushLeft(Glyph& glyph) {
  constexpr int kGap = 5;
  // Left stays greater than right when there is no point at all. Such a glyph is a blank and keeps
  // its advance.
  int left = INT_MAX, right = INT_MIN;
  for (const Stroke& stroke : glyph.strokes) {
    for (const Point& p : stroke) left = std::min(left, p.x), right = std::max(right, p.x);
  }
  // Strokes from 3 to 17 move by -3 and get an advance of 14 + 5 = 19.
  if (left <= right) glyph = Glyph{right - left + kGap, {}}.with(glyph, {-left, 0});
}

// The order counts: signs use the alphabets, and accents use both. setFlushLeft comes last,
// because accents are centered by the advances of the source fonts, and strokes are added in their
// coordinates.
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
// Raises the outlines by 14.4 units, so that parts up to that far below the base line stay at or
// above 0.
constexpr double kBigLift = 0.12 * kBigEm;

// Turns the outline that was last loaded into the face into strokes, all within the constructor.
// FreeType walks the outline and calls the static functions below, which get this object back
// through `user`.
class Flattener {
 public:
  explicit Flattener(FT_Face face) : scale_(static_cast<double>(kBigEm) / face->units_per_EM) {
    const FT_Outline_Funcs steps{moveTo, lineTo, conicTo, cubicTo, 0, 0};
    // A callback that returns anything but 0 stops the walk, and its value comes back here. That
    // is how a cubic curve ends in the exception.
    if (FT_Outline_Decompose(&face->glyph->outline, &steps, this) != 0)
      throw std::runtime_error("a bad outline");
  }

  Glyph glyph;

 private:
  // A position before rounding. Curves start from the exact pen, so the rounding of one point
  // doesn't shift the next curve.
  struct Exact {
    double x, y;
  };
  Exact exact(const FT_Vector* p) const {
    // With 2048 units to the em, a height of 1024 becomes 60 + 14.4 = 74.4, which add rounds to
    // 74.
    return {static_cast<double>(p->x) * scale_, static_cast<double>(p->y) * scale_ + kBigLift};
  }
  void add(Exact p) {
    pen_ = p;
    glyph.strokes.back().push_back({static_cast<int>(std::lround(p.x)), static_cast<int>(std::lround(p.y))});
  }

  static int moveTo(const FT_Vector* to, void* user) {
    // Each contour starts a stroke of its own. FreeType calls this before any line or curve, so
    // back() in add has a stroke to return.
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
    // The start is copied, as add moves the pen at each step.
    const Exact a = self.pen_, b = self.exact(control), c = self.exact(to);
    // The distance between the middle of the curve and its chord, the largest there is. Cutting
    // the curve into n steps divides it by n squared. From (0, 0) by (20, 40) to (40, 0) it is 20,
    // so 5 steps leave 20 / 25 = 0.8.
    const double bulge = std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y) / 4;
    const int steps = std::max(1, static_cast<int>(std::ceil(std::sqrt(bulge))));
    // Starts at 1, as the first point already stands in the stroke. The last step has s = 0 and so
    // ends exactly at `to`.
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
  // 34 units of the text font fill the em of the big one: a height of 21 becomes 74, and 88 with
  // the lift.
  constexpr double kScale = kBigEm / 34.0;
  return Glyph{}.with(sign, {0, static_cast<int>(kBigLift)}, kScale);
}

// They lean on what follows, and end no text.
constexpr std::u16string_view kOpeningMarks = u"（〔［｛〈《「『【〖〝";

// By the codes of page 936. A big font is asked first, so it leaves out what the text font has.
Font makeBigFont(const Font& textFont) {
  FT_Library library;
  FT_Face face;
  // FreeType reads from these bytes without copying them, so they must live until
  // FT_Done_FreeType.
  const std::string file = readFile(kOutlineFont);
  if (FT_Init_FreeType(&library) != 0 ||
      FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(file.data()),
                         static_cast<FT_Long>(file.size()), 0, &face) != 0) {
    throw std::runtime_error("can't read " + kOutlineFont);
  }
  Font font;
  for (int lead = 0x81; lead <= 0xFE; ++lead) {
    for (int second = 0x40; second <= 0xFE; ++second) {
      // Rows and columns count from 0x81 and 0x40, as in writing the table.
      const char16_t character = kPage936[lead - 0x81][second - 0x40];
      const auto code = static_cast<char16_t>(lead << 8 | second);
      const auto isOneOf = [character](std::u16string_view signs) {
        return signs.find(character) != signs.npos;
      };
      // Comes before the test for the text font, which has these signs too and would leave them
      // out.
      if (isOneOf(kWideSigns)) font[code] = widened(textFont.at(character));
      // Ends of rows without characters are 0 in the table, gaps within a row are spaces. The text
      // font has a space, so the second test drops the gaps as well.
      if (character == 0 || textFont.contains(character)) continue;
      const FT_UInt index = FT_Get_Char_Index(face, character);
      // Index 0 means that the font lacks the character. Unscaled loading keeps the coordinates in
      // font units, from which Flattener works out its scale.
      if (index == 0 || FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE) != 0) continue;
      font[code] = Flattener(face).glyph;
      if (!isOneOf(kOpeningMarks)) setFlushLeft(font[code]);
    }
  }
  // Frees the face as well.
  FT_Done_FreeType(library);
  return font;
}

// The files.

enum Command : char { kEnd = 0, kPenDown = 1, kPenUp = 2, kMove = 8, kMoves = 9 };

// Low byte first: 0x1234 is written as 0x34, 0x12. Higher bits are dropped, which longWord relies
// on.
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
    // Long ways are cut up, and the number of steps is worked out anew after each. To (200, 3) the
    // first step is (100, 1) and the second (100, 2), so what the division drops is made up for
    // and the pen arrives exactly.
    while (pen != to) {
      const int steps = (std::max(std::abs(to.x - pen.x), std::abs(to.y - pen.y)) + 126) / 127;
      const Point step{(to.x - pen.x) / steps, (to.y - pen.y) / steps};
      // Outside a list each step needs the command before it; within one, `before` is empty.
      bytes.append(before).append({static_cast<char>(step.x), static_cast<char>(step.y)});
      pen = {pen.x + step.x, pen.y + step.y};
    }
  };
  const auto liftTo = [&](Point to) {
    bytes += kPenUp;
    stepTo(to, std::string{kMove});
  };
  for (const Stroke& stroke : glyph.strokes) {
    // Blanks and repeated pen lifts leave empty strokes, which have no front().
    if (stroke.empty()) continue;
    liftTo(stroke.front());
    bytes += {kPenDown, kMoves};
    // The pen already stands on the first point, so that one adds no bytes, and neither does a
    // point repeated in a row.
    for (const Point& point : stroke) stepTo(point, "");
    bytes += {0, 0};
  }
  // Leaves the pen where the next letter starts.
  liftTo({glyph.advance, 0});
  return bytes += kEnd;
}

std::string header(std::string words) {
  // Padded or cut to 22 characters, so that each header takes 25 bytes with the three that follow.
  words.resize(22, ' ');
  return words + "\r\n\x1A";
}

std::string textFontFile(const Font& font) {
  const std::string description{0, 21, 7, 0, 0, 0, 0};
  // The description counts as one more entry, hence the + 1.
  std::string file =
      header("Qv2D unifont 1.0") + longWord(font.size() + 1) + word(description.size()) + description;
  // The map hands out the codes in rising order.
  for (const auto& [code, glyph] : font) {
    const std::string definition = definitionOf(glyph);
    file += word(code) + word(definition.size()) + definition;
  }
  return file;
}

std::string bigFontFile(const Font& font) {
  // The 8 is the size of an index entry: two words and a long word. Then come the number of
  // entries and one range of lead bytes, from 0x81 to 0xFE.
  std::string index =
      header("Qv2D bigfont") + word(8) + word(font.size() + 1) + word(1) + word(0x81) + word(0xFE);
  // Taken before the index grows. With two glyphs it is 35 + 8 * 3 = 59: the first definition, 5
  // bytes long, lies at 59 and the next at 64.
  const size_t start = index.size() + 8 * (font.size() + 1);
  std::string definitions;
  const auto add = [&](char16_t code, const std::string& definition) {
    // The place is the end of the definitions so far, so the index entry has to be written before
    // the definition is appended.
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
  // Fills up with zeros, which serve as the empty name before each program and as the end behind
  // it.
  file.resize(128);
  // One byte further than the offset, where the name's zero stands. A longer program must still
  // leave a zero before the next shape.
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
  // Made once, since the big font needs it too, to know what to leave out.
  const Font textFont = makeTextFont();
  // Both names get the same bytes.
  for (const char* name : {"txt.shx", "simplex.shx"}) writeFile(folder / name, textFontFile(textFont));
  writeFile(folder / "hztxt.shx", bigFontFile(makeBigFont(textFont)));
  writeFile(folder / "ltypeshp.shx", linetypeShapesFile());
  writeFile(folder / "syadobe.otf", readFile(kOutlineFont));
  // The notice refers to these copies by name, so the names have to agree with it.
  for (const std::string package : {"hershey-fonts-data", "fonts-wqy-microhei"}) {
    writeFile(folder / (package + ".copyright"), readFile("/usr/share/doc/" + package + "/copyright"));
  }
  writeFile(folder / "Apache-2.0", readFile("/usr/share/common-licenses/Apache-2.0"));
  writeFile(folder / "NOTICE", kNotice);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return 2;
  // Also catches what at() throws when a source font lacks a glyph. Files written before the
  // failure stay in the folder.
  try {
    makeFonts(argv[1]);
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "make_fonts: %s\n", failure.what());
    return 1;
  }
  return 0;
}
