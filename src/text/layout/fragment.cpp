/*
 * Measures runs of text and turns their underline, overline and strike flags into end points of
 * lines. calculateSize sends a plain run to measurePlain, which stores its ink and advance in the
 * fragment and ends with calculateScorePos, where the spans of the decorations are worked out. The
 * make functions read those spans together with the measured position, so a run has to be measured
 * and placed before its decorations are made.
 */
#include "text/layout/fragment.h"

#include <numbers>

namespace QvMText {

namespace {

struct Measure {
  Measure(const QvTextStyle& style, std::u16string_view text) {
    advance = IQvTextCall::getCall()->stubGlyphAdvance(style, text.data(), static_cast<int>(text.size()),
                                                       min.x, min.y, max.x, max.y);
  }

  GeVector3d min, max;
  double advance;
};

void placeLine(const TextProps& measured, double from, double to, double rise, GePoint3d& start,
               GePoint3d& end) {
  start = measured.position + GeVector3d(from, rise, 0);
  end = measured.position + GeVector3d(to, rise, 0);
}

bool areEqual(const QvFont* a, const QvFont* b) { return a ? a->isEqual(b) : !b; }

}  // namespace

void MTextFragmentData::calculateExtents() {
  // The box spans the advance by the text size and ignores the ink: a length of 12 at size 2.5
  // from (10, 5) gives a box up to (22, 7.5). Parts of a stack get only the box; their width,
  // height and advance stay as they were.
  if (std::exchange(extentsDone, true)) return;
  const double length = Measure(*this, text.view()).advance;
  extMin = position;
  extMax = position + GeVector3d(length, textSize(), 0);
  if (isStackTop || isStackBottom) return;
  width = advance = length;
  height = textSize();
}

// extentsDone is left alone, so a first calculateExtents after this would still replace these
// values.
void MTextFragmentData::setExtentsFrom(const TextProps* measured) {
  extMin = position + measured->inkMin;
  extMax = position + measured->inkMax;
  width = measured->inkMax.x - measured->inkMin.x;
  height = measured->inkMax.y - measured->inkMin.y;
  advance = measured->textAdvance;
}

void MTextFragmentData::makeUnderline(const TextProps* measured) {
  if (!measured->isUnderlined()) return;
  placeLine(*measured, measured->scoreFrom, measured->scoreTo, QvFont::getUnderlinePos(measured->textSize()),
            underlineStart, underlineEnd);
  hasUnderline = true;
  setUnderlined(false);
}

void MTextFragmentData::makeOverline(const TextProps* measured) {
  if (!measured->isOverlined()) return;
  placeLine(*measured, measured->overlineFrom, measured->overlineTo,
            QvFont::getOverlinePos(measured->textSize()), overlineStart, overlineEnd);
  hasOverline = true;
  setOverlined(false);
}

void MTextFragmentData::makeStrike(const TextProps* measured) {
  if (!measured->isStriked()) return;
  placeLine(*measured, measured->scoreFrom, measured->scoreTo, measured->textSize() / 2, strikeStart,
            strikeEnd);
  hasStrike = true;
  setStriked(false);
}

void MTextFragmentData::makeDecorations(const TextProps* measured) {
  makeOverline(measured);
  makeUnderline(measured);
  makeStrike(measured);
}

void MTextFragmentData::tranformBy(const QvCodeGe::GeMatrix3d& matrix) {
  position.transformBy(matrix);
  if (hasUnderline) underlineStart.transformBy(matrix), underlineEnd.transformBy(matrix);
  if (hasOverline) overlineStart.transformBy(matrix), overlineEnd.transformBy(matrix);
  if (hasStrike) strikeStart.transformBy(matrix), strikeEnd.transformBy(matrix);
}

bool MTextFragmentData::isEqualToProperty(const MTextFragmentData& other, bool byStyleFlags) const {
  const auto decorations = [byStyleFlags](const MTextFragmentData& f) {
    return byStyleFlags ? std::array{f.isUnderlined(), f.isOverlined(), f.isStriked()}
                        : std::array{f.hasUnderline, f.hasOverline, f.hasStrike};
  };
  // Parts of a stack match nothing. The typeface is compared only if this fragment has no shape
  // font.
  return !isStackTop && !isStackBottom && !other.isStackTop && !other.isStackBottom && color == other.color &&
         verticalAlignment == other.verticalAlignment && decorations(*this) == decorations(other) &&
         isTiny(obliquingAngle() - other.obliquingAngle()) &&
         isTiny(trackingPercent() - other.trackingPercent()) && isTiny(xScale() - other.xScale()) &&
         isTiny(textSize() - other.textSize()) && areEqual(getBigFont(), other.getBigFont()) &&
         areEqual(getFont(), other.getFont()) &&
         (isShxFont() || ttfdescriptor().typeface() == other.ttfdescriptor().typeface());
}

void TextProps::calculateSize(void*, bool) { isStacked ? measureStack() : measurePlain(); }

void TextProps::measurePlain() {
  const std::u16string_view units = slice(), inked = withoutTrailing(units, u" ");
  if (units.empty()) return;
  // TrueType glyphs are measured upright, and slanted afterwards.
  const double angle = obliquingAngle();
  const bool slantsItself = isTtfFont() && !isVertical();
  // The slant is taken out of the style for measuring and must be put back before
  // calculateScorePos, which reads it.
  if (slantsItself) setObliquingAngle(0);
  const Measure ink(*this, inked);
  // A run that ends in spaces is measured twice: 14 with them and 10 without leave a trailingSpace
  // of 4.
  const double whole = inked.size() == units.size() ? ink.advance : Measure(*this, units).advance;
  setObliquingAngle(angle);

  textAdvance = advanceWidth = whole;
  trailingSpace = whole - ink.advance;
  baseSize = textSize();
  if (isVertical()) {
    verticalWidth = inkWidth = textSize();
    verticalLead = 0;
    inkMin = {}, inkMax = {textSize(), whole, 0};
    actualHeight = ink.advance;
  } else {
    inkMin = ink.min, inkMax = ink.max;
    actualHeight = textSize();
    inkWidth = ink.max.x - ink.min.x;
  }
  if (slantsItself && !isTiny(angle)) {
    // The remainder brings 350 degrees to -10. A slant to the right widens the run by what its top
    // leans over, one to the left by what its descenders do: with a tangent of 0.25 and ink up to
    // 2, an advance of 10 becomes 10.5.
    const double slant = std::remainder(angle, 2 * std::numbers::pi);
    inkMin.x = 0;
    textAdvance = advanceWidth += std::tan(slant) * (slant > kTextZero ? inkMax.y : inkMin.y);
  }
  calculateScorePos();
}

// The lines of TrueType text follow its slant; those of a shape font run straight over its advance.
void TextProps::calculateScorePos() {
  if (isVertical() || !isDecorated()) return;
  const double slope = std::tan(obliquingAngle()), slant = slope * textSize();
  if (!isTiny(obliquingAngle())) {
    if (slant < 0) {
      slantLeft = slant;
    } else {
      // The ink of a shape font was measured with its slant, so only the part beyond the advance
      // counts.
      slantRight = isTtfFont() ? slant : std::max(0.0, inkMax.x - textAdvance);
    }
    if (isTtfFont()) advanceWidth += std::abs(slant);
  }
  // Rises count from the base line: at a slope of 0.25 and a rise of -0.4 a TrueType line starts
  // at -0.1.
  const auto span = [&](double rise, double& from, double& to) {
    from = isTtfFont() ? slope * rise : std::min(inkMin.x, 0.0);
    to = isTtfFont() ? from + std::max(textAdvance, inkMax.x) : textAdvance;
  };
  // Underline and strike share this span; makeStrike uses it at half the text size.
  if (isUnderlined() || isStriked()) span(QvFont::getUnderlinePos(textSize()), scoreFrom, scoreTo);
  if (isOverlined()) span(QvFont::getOverlinePos(textSize()), overlineFrom, overlineTo);
}

}  // namespace QvMText
