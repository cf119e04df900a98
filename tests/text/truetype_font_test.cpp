/*
 * Checks three things about TrueType text: sizes agree with FreeType, a default font serves names
 * that aren't found, and glyph outlines are cut into triangles of the right area. The area tests
 * compare two sums that share no code: filledArea adds up triangles, while enclosedArea works from
 * the contours alone and decides by nesting what is a hole. filled turns plain lists of corners
 * into a glyph and fills it, and square supplies such lists in either direction.
 */
#include "text/fonts/truetype_font.h"

#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H

#include <cmath>

#include "text/test_fonts.h"

using namespace QvTTF;

namespace {

const std::string kFontFile = "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc";

// The faces are runs of four numbers, a count and three indices, hence the step of four. The
// length of a cross product has no sign, so overlapping triangles add up to too much instead of
// cancelling. A unit square as {3, 0, 1, 2, 3, 0, 2, 3} gives 0.5 + 0.5 = 1.
double filledArea(const KyArray<KyGePoint3d>& points, const std::vector<int32_t>& faces) {
  double area = 0;
  for (size_t i = 0; i < faces.size(); i += 4) {
    const KyGePoint3d& corner = points[faces[i + 1]];
    area += (points[faces[i + 2]] - corner).crossProduct(points[faces[i + 3]] - corner).length() / 2;
  }
  return area;
}

// Casts a ray to the right and flips the answer at each edge it crosses. Comparing both ends with
// the same > counts a corner at the height of p once and skips level edges, so the division is
// never by zero. The contour has to repeat its first point, or its last edge is missed.
bool holds(std::span<const KyGePoint3d> contour, const KyGePoint3d& p) {
  bool isInside = false;
  for (size_t i = 1; i < contour.size(); ++i) {
    const KyGePoint3d &a = contour[i - 1], &b = contour[i];
    isInside ^= (a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y);
  }
  return isInside;
}

// Contours end in their first point. Their sense says nothing: one inside another is a hole.
double enclosedArea(const KyArray<KyGePoint3d>& points) {
  double whole = 0;
  std::vector<std::span<const KyGePoint3d>> contours;
  for (const KyGePoint3d *first = points.begin(), *end; first != points.end(); first = end) {
    // The list carries no counts, so a contour is taken to run until its first point comes again.
    // Copies of that point at the start and at the end belong to it too, which keeps them from
    // becoming contours of their own.
    const auto isElsewhere = [first](const KyGePoint3d& point) { return point != *first; };
    end = std::find(std::find_if(first, points.end(), isElsewhere), points.end(), *first);
    end = std::find_if(end, points.end(), isElsewhere);
    contours.emplace_back(first, end);
  }
  for (const auto& contour : contours) {
    double area = 0;
    for (size_t i = 1; i < contour.size(); ++i)
      area += contour[i - 1].asVector().crossProduct(contour[i].asVector()).z / 2;
    // An odd number of contours around this one makes it a hole, an even number makes it filled
    // again. Its direction plays no part, which is why the signed area goes through std::abs.
    bool isHole = false;
    for (const auto& other : contours) {
      isHole ^= &other != &contour && std::all_of(contour.begin(), contour.end(),
                                                  [&](const auto& point) { return holds(other, point); });
    }
    whole += isHole ? -std::abs(area) : std::abs(area);
  }
  return whole;
}

QvGlyphEntry filled(const std::vector<std::vector<KyGePoint2d>>& contours) {
  QvGlyphEntry glyph;
  for (const auto& contour : contours) {
    for (const KyGePoint2d& point : contour) glyph.contours.points.append(point);
    // Closing the contour adds a point, so the count below is one more than the number of corners.
    // A contour must not be empty, because front() is read.
    glyph.contours.points.append(contour.front());
    glyph.contours.counts.append(static_cast<int32_t>(contour.size()) + 1);
  }
  fillGlyph(glyph, true);
  return glyph;
}

// Goes up first and so runs clockwise; a hole goes right first and runs the other way.
std::vector<KyGePoint2d> square(double x, double y, double side, bool isHole = false) {
  const KyGePoint2d left(x, y + side), right(x + side, y);
  return {{x, y}, isHole ? right : left, {x + side, y + side}, isHole ? left : right};
}

TEST(TrueType, SizesAreFreeTypesOwnInHeightsOfACapital) {
  QvTrueTypeFont font;
  ASSERT_EQ(font.LoadFile(kFontFile), 0);
  FT_Library library;
  FT_Face face;
  FT_Init_FreeType(&library);
  FT_New_Face(library, kFontFile.c_str(), 0, &face);
  // Without scaling the metrics are in font units, so they are compared as ratios to the height of
  // a capital. They are returned by value because the next load overwrites the glyph slot.
  const auto own = [face](char16_t character) {
    FT_Load_Char(face, character, FT_LOAD_NO_SCALE);
    return face->glyph->metrics;
  };
  const double capital = static_cast<double>(own('A').horiBearingY);
  EXPECT_NEAR(font.referenceHeight(), 1000, 1);
  for (const char16_t character : std::u16string_view(u"Aig Ωя中\u00A0\uE000")) {
    const QvTrueTypeFont::GlyphSize& size = *font.glyphSize(character);
    EXPECT_NEAR(size.advance.x / font.referenceHeight(), own(character).horiAdvance / capital, 1e-12);
    EXPECT_NEAR(size.max.y / font.referenceHeight(), own(character).horiBearingY / capital, 1e-12);
  }
  EXPECT_EQ(font.glyphSize('\t')->advance.x, font.glyphSize(' ')->advance.x);
  // This also frees the face, so own must not be called afterwards.
  FT_Done_FreeType(library);

  QvTrueTypeFont::GlyphData space, again;
  EXPECT_TRUE(font.GetGlyphData(' ', space) == 0 && space.points->isEmpty() && space.faces->empty());
  // Asking again hands out the same points, not another copy.
  EXPECT_TRUE(font.GetGlyphData(' ', again) == 0 && again.points == space.points);
}

TEST(TrueType, TheDefaultFontStandsInEvenWhenItIsUnusable) {
  const TestFonts fonts;
  std::filesystem::create_symlink(kFontFile, fonts.folder() / "fonts/Own.TTC");
  // The first 5000 bytes make a default font that exists but can't be loaded.
  fonts.add(getKernelData().defaultTrueTypeFile, contentOf(kFontFile).substr(0, 5000));
  QvTrueTypeFont *own = trueTypeFonts().GetFont("own.ttc"), *missing = trueTypeFonts().GetFont("missing");
  EXPECT_TRUE(own->hasCharacter('a') && own == trueTypeFonts().GetFont("..\\OWN.ttc"));
  // Both names end at the one default font, which answers every question below with nothing.
  EXPECT_EQ(missing, trueTypeFonts().GetFont("txt.shx"));
  QvTrueTypeFont::GlyphData data;
  EXPECT_TRUE(missing->referenceHeight() == 0 && !missing->hasCharacter('a') && !missing->glyphSize('a'));
  EXPECT_EQ(missing->GetGlyphData('a', data), QvTrueTypeFont::kNoFace);
  // Here 0 means failure and 1 success, the reverse of LoadFile and GetGlyphData, where 0 is
  // success.
  EXPECT_EQ(trueTypeFonts().LoadDefaultFont(), 0);
  EXPECT_EQ(QvTrueTypeFont().LoadFile(fonts.folder() / "none"), QvTrueTypeFont::kNotFound);
  EXPECT_EQ(QvTrueTypeFont().LoadFile(fonts.folder() / "fonts/txt.shx"), QvTrueTypeFont::kUnusable);

  fonts.add(getKernelData().defaultTrueTypeFile, contentOf(kFontFile));
  EXPECT_EQ(trueTypeFonts().LoadDefaultFont(), 1);
}

TEST(GlyphFill, TrianglesCoverLettersAndIdeographs) {
  QvTrueTypeFont font;
  ASSERT_EQ(font.LoadFile(kFontFile), 0);
  std::u16string characters;
  for (char16_t code = '!'; code <= '~'; ++code) characters += code;
  // Steps of 67 take 312 samples from the range.
  for (char16_t code = 0x4E00; code < 0x9FA0; code += 67) characters += code;
  for (const char16_t character : characters) {
    QvTrueTypeFont::GlyphData glyph;
    ASSERT_EQ(font.GetGlyphData(character, glyph), 0);
    // A ratio keeps the tolerance independent of the size of the glyph. None of the characters is
    // blank, so there is an area to divide by.
    EXPECT_NEAR(filledArea(*glyph.points, *glyph.faces) / enclosedArea(*glyph.points), 1, 1e-9)
        << int{character};
  }
}

TEST(GlyphFill, ContoursAreNested) {
  const QvGlyphEntry ring = filled({square(1, 1, 2, true), {{9, 9}, {8, 8}}, square(0, 0, 4)});
  // A group is a count followed by indices, and a negative count marks a hole. The outline has
  // points 8 to 12 and the hole 0 to 4; the contour of two corners, points 5 to 7, encloses
  // nothing and is left out.
  EXPECT_EQ(ring.groups, (std::vector{5, 8, 9, 10, 11, 12, -5, 0, 1, 2, 3, 4}));
  std::vector<std::vector<KyGePoint2d>> many{square(0, 0, 20), square(1, 5, 1)};
  for (int i = 0; i < 8; ++i) many.push_back(square(1 + 2 * i, 1, 1, true));
  // The areas follow from the squares: 16 - 4 = 12 for the ring, and 64 - 36 = 28 plus 16 - 4 = 12
  // for four nested ones. With two contours the inner one is a hole even when it runs like the
  // outer one. With ten, the direction counts, and such a square adds its 1 to 400 - 8. The last
  // shape touches its own base at (2, 0) and leaves two triangles of 4.
  const std::pair<QvGlyphEntry, double> cases[] = {
      {ring, 12},
      {filled({square(0, 0, 8), square(1, 1, 6, true), square(2, 2, 4), square(3, 3, 2, true)}), 28 + 12},
      {filled({square(0, 0, 4), square(1, 1, 2)}), 12},
      {filled(many), 400 - 8 + 1},  // among many, one that runs like its outline is no hole
      {filled({{{0, 0}, {0, 4}, {2, 0}, {4, 4}, {4, 0}}}), 8}};
  for (const auto& [glyph, area] : cases)
    EXPECT_NEAR(filledArea(glyph.contours.points, glyph.faces), area, 1e-9);
}

TEST(GlyphFill, CrossingsBecomePointsAndEveryFillEnds) {
  const QvGlyphEntry bow = filled({{{0, 0}, {4, 4}, {4, 0}, {0, 2}}});
  // The first and third edges cross at (4/3, 4/3). That point is put into both edges, so the five
  // points of the closed contour become seven and the crossing is found at 1 and 4.
  EXPECT_TRUE(bow.pointTotal == 7 && bow.contours.points[1] == bow.contours.points[4]);
  std::vector<int32_t> faces;
  std::vector<KyGePoint2d> projected;
  triangulateGroup(faces, filled({square(0, 0, 1)}).contours.points, projected, std::vector{4, 0, 1, 2, 3},
                   {0, 0, 1});
  EXPECT_EQ(faces, (std::vector{3, 0, 1, 2, 3, 0, 2, 3}));

  // The fixed seed repeats the same tangles in every run. Whole coordinates from 0 to 5 make equal
  // points and overlapping edges frequent.
  unsigned seed = 1;
  const auto coordinate = [&seed] { return static_cast<double>(rand_r(&seed) % 6); };
  for (int round = 0; round < 300; ++round) {
    std::vector<std::vector<KyGePoint2d>> tangles(1 + round % 3);
    for (int i = 0; i < 12; ++i) tangles[i % tangles.size()].push_back({coordinate(), coordinate()});
    const QvGlyphEntry glyph = filled(tangles);
    for (const int32_t index : glyph.faces) ASSERT_LT(index, glyph.pointTotal);
  }
  EXPECT_TRUE(filled({std::vector<KyGePoint2d>(4096)}).faces.empty());
}

}  // namespace
