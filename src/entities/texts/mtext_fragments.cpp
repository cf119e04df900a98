// What is done with the fragments of a multiline text: drawing, measuring, exploding and comparing.
#include <cmath>

#include "database/tables/text_style_record.h"
#include "display/lettering/text_measuring.h"
#include "display/lettering/text_style.h"
#include "display/world/world_geometry.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "entities/texts/text_axes.h"
#include "foundation/code_page.h"
#include "foundation/text.h"

using Kyad::ErrorStatus;

namespace {

KyGePoint3d flat(const KyGePoint3d& point) { return {point.x, point.y, 0}; }

// Fragment directions are relative to the text, so the angles add up: a text turned by 0.5 with a
// fragment direction of (0, 1) gives about 0.5 + 1.571 = 2.071 radians.
double rotationOf(const KyDbMTextFragment& fragment, const KyDbMTextImp& text) {
  return text.rotation + KyGeVector2d(fragment.direction.x, fragment.direction.y).angle();
}

// The fonts and sizes that a fragment is drawn and measured with.
struct Lettering {
  // Names that the fragment leaves empty come from the style. The adjustments below change these
  // copies, not the fragment, and drawing and measuring both use them, so that the box matches
  // what is drawn.
  Lettering(const KyDbMTextFragment& fragment, const KyDbTextStyleTableRecordImp& style)
      : font(fragment.fontFileName.empty() ? style.fileName : fragment.fontFileName),
        bigFont(fragment.bigFontFileName.empty() ? style.bigFontFileName : fragment.bigFontFileName),
        typeface(fragment.typeface),
        height(fragment.height),
        widthFactor(KyGiTextStyle::usableXScale(fragment.widthFactor)) {
    const std::string name = foldDrawingText(font).bytes(), bigName = foldDrawingText(bigFont).bytes();
    // A typeface that only repeats the name of the shape font is no typeface, and clearing it
    // makes the shape fonts count. With other fonts a missing typeface is taken from the style,
    // unless the fragment names a big font of its own.
    if (name.ends_with(".SHX")) {
      if (equalDrawingNames(typeface, font)) typeface.clear();
    } else if (typeface.empty() && fragment.bigFontFileName.empty()) {
      typeface = style.typeface;
    }
    // Two fonts that are known to need help.
    if ((bigName == "UBROVAN.SHX" || bigName == "UBROVAN") && (name == "ISOCP.SHX" || name == "ISOCP")) {
      // A width factor of 0.8 becomes 0.88.
      widthFactor *= 1.1;
    }
    // Depends on the typeface as settled above, so this must stay below. A height of 2.5 becomes
    // 3.
    if (typeface.empty() && (bigName == "BIGFONT.SHX" || bigName == "BIGFONT")) {
      bigFont = "gbcbig.shx";
      height *= 1.2;
    }
  }

  QvStringA font, bigFont, typeface;
  double height, widthFactor;
};

void drawLines(const KyDbMTextFragment& fragment, KyGiWorldGeometry& geometry) {
  const std::vector<KyGePoint3d>& ends = fragment.linePoints;
  // The underline takes the first two points and the overline the next two, so fewer than four are
  // not enough for either.
  if (ends.size() < 4) return;
  if (fragment.is(KyDbMTextFragment::kUnderlined)) geometry.line(flat(ends[0]), flat(ends[1]));
  if (fragment.is(KyDbMTextFragment::kOverlined)) geometry.line(flat(ends[2]), flat(ends[3]));
}

// Superscripts and fractions may lack one of their texts. That is a blank which shares its line with neither
// neighbour.
bool isMissingHalf(const std::vector<KyDbMTextFragment>& fragments, size_t index, double angle) {
  // A blank with line points is never a missing half, since its underline or overline can be seen.
  const KyDbMTextFragment& half = fragments[index];
  if (!isBlankText(half.text) || !half.linePoints.empty()) return false;
  const auto sharesLine = [&](size_t other) {
    constexpr double kSameLine = 0.01;  // text heights
    // Distance is measured across the base line only: at angle 0 it is the difference in y. With a
    // height of 2.5, fragments less than 0.025 apart share a line.
    const KyGeVector3d up(-std::sin(angle), std::cos(angle), 0);
    return other < fragments.size() &&
           std::abs((fragments[other].position - half.position).dotProduct(up)) < kSameLine * half.height;
  };
  // For the first fragment, index - 1 wraps round to the largest size_t, which fails the range
  // test and so counts as no neighbour.
  return !sharesLine(index - 1) && !sharesLine(index + 1);
}

// Spaces are cut at both ends of each piece, but stay inside it. Since nothing is put between the
// pieces, "ab " and "c" give the same as a single "abc", and the division into fragments doesn't
// matter.
std::string joinedWithoutSpaces(KyDbMTextImp& text) {
  std::vector<QvStringA> pieces;
  text.getAllText(pieces);
  std::string joined;
  for (QvStringA& piece : pieces) joined += trimRightChar(trimLeftChar(piece.bytes(), ' '), ' ');
  return joined;
}

}  // namespace

bool KyDbMText::worldDraw(KyGiWorldDraw* draw) {
  // The fragments are drawn only when the entity's drawing data has not already done the job.
  return worldDrawForODDrawingEntity(draw, 1, draw->geometry().getScaleValue() * textHeight()) ||
         getKyDbMTextImp()->worldDraw(draw, textStyle(), this);
}

bool KyDbMTextImp::worldDraw(KyGiWorldDraw* draw, KyDbObjectId styleId, const KyDbMText* text) {
  if (styleId.isNull()) return false;
  // Lays out a stale text even when it stands in no drawing, in the code page of the current
  // drawing call.
  if (isUpTextFragment()) RecomputeMText(text, draw->subEntityTraits().codePage(), false);
  const KyDbTextStyleTableRecordImp* record = textStyleOf(styleId);
  // Has to follow the layout, because the position is that of the first fragment. It stays in
  // force until the method returns.
  const QvWorldDrawInitOCS inPlane(normal(), draw, getOCSPostion());
  if (!record || !KyGiWorldGeometryImp::cast(&draw->geometry())) return false;

  // All of it turns, so that the fragments keep their order.
  std::optional<QvWorldDrawInEcs> turned;
  const KyGeMatrix2d plane = draw->geometry().getTransformMatrix().convertToLocalXYPlane();
  // The first fragment decides for the whole text, with its own rotation seen through the current
  // transformation.
  if (!fragments.empty() &&
      isToBeTurned(kgeMatrixProduct2d(plane, KyGeMatrix2d::rotation(rotationOf(fragments[0], *this))))) {
    // Scaling by -1 in the plane is a half turn: a point 3 right of and 1 above the middle lands 3
    // left of and 1 below it. The optional lives outside the block so that the turn lasts for all
    // fragments.
    turned.emplace(draw, KyGeMatrix3d().copyFrom(KyGeMatrix2d::scaling(-1, middleOfFragments(*record))));
  }
  KyGiWorldGeometryImp* geometry = KyGiWorldGeometryImp::cast(&draw->geometry());
  for (const KyDbMTextFragment& fragment : fragments) {
    const Lettering letters(fragment, *record);
    KyGiTextStyle drawn(letters.font.c_str(), letters.bigFont.c_str(), letters.height, letters.widthFactor, 0,
                        1, false, false, false, false, false);
    drawn.setFont(letters.typeface.c_str(), fragment.is(KyDbMTextFragment::kBold),
                  fragment.is(KyDbMTextFragment::kItalic), record->charset, record->pitchAndFamily);
    draw->subEntityTraits().setColor(fragment.color);
    geometry->MText(flat(fragment.position), KyGeVector3d::kZAxis, rotationOf(fragment, *this),
                    fragment.text.c_str(), -1, true, drawn, KyDb::kTextLeft, KyDb::kTextBottom, nullptr,
                    geometry->getScaleValue() * textHeight);
    drawLines(fragment, *geometry);
  }
  return true;
}

ErrorStatus KyDbMText::getGeomExtents(KyDbExtents& extents, bool quick) const {
  KyDbMTextImp& data = *getKyDbMTextImp();
  // The exact answer measures the fragments, which may mean a layout first. Below, the quick one
  // does without.
  if (!quick) return data.getGeomExtents(extents, textStyle(), -1, true, false);
  // No fragments alone prove nothing while a layout is still due, as that may yet produce some.
  const bool showsNothing = isEmptyODDrawingEntity() && data.isEmptyTextFragment() && !data.awaitsLayout();
  if (visibility() == KyDb::kInvisible || textStyle().isNull() || isBlankText(data.contents) || !is2d() ||
      showsNothing || !std::isfinite(data.rotation)) {
    return Kyad::eUnsupported;
  }
  return squareAround(location().convertXYPlanar2d(), textHeight(), extents);
}

ErrorStatus KyDbMTextImp::getGeomExtentsImp(KyDbExtents& extents, KyDbObjectId styleId, int32_t trim,
                                            int32_t blankMode, bool drawingCodePage) {
  // Blank contents are settled before the style is looked up, so they can give a point even
  // without one.
  if (isBlankText(contents) && blankMode == KyDbTextImp::kBlankFails) return Kyad::eUnsupported;
  if (isBlankText(contents) && blankMode == KyDbTextImp::kBlankIsPoint) {
    // One test covers both coordinates, as an infinite or undefined one makes the sum so too.
    return std::isfinite(location.x + location.y) ? extents.set(location, location) : Kyad::eUnsupported;
  }
  const KyDbTextStyleTableRecordImp* record = textStyleOf(styleId);
  if (!record) return Kyad::eNoTextStyle;
  // The plane below starts from the first fragment's position, so the layout must be done by then.
  layOutIfStale();
  const KyGeMatrix2d plane = planeOfText(normal(), getOCSPostion().convertXYPlanar2d());
  const QvExtents whole = boxOfFragments(*record, plane, trim != 0, drawingCodePage);
  // The box is invalid when no fragment added anything to it, for instance when there are none.
  return whole.isValid() ? extents.set(whole.minPoint(), whole.maxPoint()) : Kyad::eUnsupported;
}

QvExtents KyDbMTextImp::boxOfFragments(const KyDbTextStyleTableRecordImp& style, const KyGeMatrix2d& matrix,
                                       bool trims, bool drawingCodePage) const {
  // Such a half is written as a blank.
  const std::string& codes = contents.bytes();
  // Searched once for the whole text. Without such a place in the codes, ordinary blanks are not
  // tested and count in the box.
  const bool mayMissHalves = codes.find("\\S ") != std::string::npos || codes.find(" ;") != std::string::npos;
  QvExtents whole;
  for (size_t i = 0; i < fragments.size(); ++i) {
    const KyDbMTextFragment& fragment = fragments[i];
    if (mayMissHalves && isMissingHalf(fragments, i, rotationOf(fragment, *this))) continue;
    const Lettering letters(fragment, style);
    TextDrawParams params{.height = letters.height,
                          .rotation = rotationOf(fragment, *this),
                          .widthFactor = letters.widthFactor,
                          .codePage = drawingCodePage ? ownCodePage() : CodePage::kDefault};
    // Shape fonts are looked up only when no typeface is left; otherwise the letters are measured
    // by the typeface.
    if (letters.typeface.empty()) {
      params.font = Qv::ShxFilesManager().findOrLoad(letters.font, false, true);
      params.bigFont =
          Qv::ShxFilesManager().findOrLoad(letters.bigFont, true, !style.bigFontFileName.empty());
    }
    QvExtents box;
    computeTextGeomExtents(box, fragment.position.convertXYPlanar2d(), fragment.text, params,
                           letters.typeface, trims, &matrix);
    whole.addExt(box);
  }
  return whole;
}

ErrorStatus KyDbMText::explode(QvNewEntities& entities) const {
  return getKyDbMTextImp()->explode(entities, textStyle(), this);
}

ErrorStatus KyDbMTextImp::explode(QvNewEntities& entities, KyDbObjectId styleId, const KyDbMText* text) {
  // Users of exploded texts expect them a little to the right, and a little narrower.
  constexpr double kShift = 0.2, kNarrowing = 0.975;
  // Unlike the questions about the fragments, this also lays out a text outside a drawing.
  if (isUpTextFragment()) RecomputeMText(text, 0, false);
  const bool standsUpright = is2d() && normal().z > 0;
  const KyGeMatrix2d plane = planeOfText(normal(), getOCSPostion().convertXYPlanar2d());
  for (const KyDbMTextFragment& fragment : fragments) {
    const double angle = rotationOf(fragment, *this);
    // The shift runs along the fragment's own base line and is measured in the height of the text,
    // not of the fragment: 0.5 for a text height of 2.5.
    const KyGePoint3d place = fragment.position + KyGeVector2d(kShift * textHeight, 0).rotateBy(angle);
    auto* line = new KyDbText(place, fragment.text.c_str(), styleId, fragment.height, angle);
    // A width factor of 1 becomes 0.975.
    line->setWidthFactor(fragment.widthFactor * kNarrowing);
    KyCmColor color = fragment.color;
    // Whoever reads such a colour all the same finds white, and not black.
    if (color.isByLayer() || color.isByBlock()) color.setColorIndex(color.colorIndex());
    line->setColor(color);
    // The fragments are placed in the plane of the text. With the normal pointing up they can stay
    // as they are; in other cases the plane's matrix moves each line into place.
    if (!standsUpright) line->placeBy(KyGeMatrix3d().copyFrom(plane));
    entities.append(line);
  }
  // Looks at the whole list, so entities that the caller had in it before count as success too.
  return entities.isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}

bool KyDbMText::getAllText(std::vector<QvStringA>& texts) const {
  return getKyDbMTextImp()->getAllText(texts);
}

// Earlier contents of `texts` are dropped, and a text without fragments gives an empty list and
// still true.
bool KyDbMTextImp::getAllText(std::vector<QvStringA>& texts) {
  layOutIfStale();
  texts.clear();
  for (const KyDbMTextFragment& fragment : fragments) texts.push_back(fragment.text);
  return true;
}

// Only the letters count: texts that differ in height, font or colour alone are the same here.
// Either text may be laid out on the way.
bool KyDbMTextImp::compareContent(const KyDbMText* other) {
  return joinedWithoutSpaces(*this) != joinedWithoutSpaces(*other->getKyDbMTextImp());
}
