// Where a single-line text stands: its anchor, its box, its realignment and its drawing.
#include <cmath>

#include "database/drawing/database.h"
#include "database/objects/object_pointer.h"
#include "database/objects/writable.h"
#include "database/runtime/globals.h"
#include "database/tables/text_style_record.h"
#include "display/lettering/text_measuring.h"
#include "display/lettering/text_style.h"
#include "display/world/world_geometry.h"
#include "entities/texts/text.h"
#include "entities/texts/text_axes.h"
#include "entities/texts/text_mirror.h"
#include "foundation/code_page.h"
#include "foundation/scoped.h"
#include "foundation/text.h"

using Kyad::ErrorStatus;
using Style = KyDbTextStyleTableRecordImp;

namespace {

// Heights, widths and ways up to this count as none.
constexpr double kNoSize = 1e-11;

// Which point of the drawn letters lies where.
struct Anchor {
  KyGePoint2d point;
  KyDb::TextHorzMode horizontal;
  KyDb::TextVertMode vertical;
};

// A text that is off the base line, or has a mode past fitted, hangs on its alignment point with
// its own modes. The others are looked up in the table below.
Anchor anchorOf(const KyDbTextImp& text) {
  const KyGePoint2d position = text.position.convertXYPlanar2d(),
                    aligned = text.alignmentPoint.convertXYPlanar2d();
  const auto horizontal = static_cast<KyDb::TextHorzMode>(text.horizontalMode);
  if (text.verticalMode != KyDb::kTextBaseline || horizontal > KyDb::kTextFitted) {
    return {aligned, horizontal, static_cast<KyDb::TextVertMode>(text.verticalMode)};
  }
  // The horizontal mode is the index here, so the order must follow the values of the enum. An
  // aligned text ends at its second point, a fitted one is centred halfway: between (0,0) and
  // (10,0) that is (5,0).
  const Anchor onBaseLine[] = {{position, KyDb::kTextLeft, KyDb::kTextBottom},
                               {aligned, KyDb::kTextCenter, KyDb::kTextBottom},
                               {aligned, KyDb::kTextRight, KyDb::kTextBottom},
                               {aligned, KyDb::kTextRight, KyDb::kTextBottom},
                               {aligned, KyDb::kTextCenter, KyDb::kTextHalfHeight},
                               {position + (aligned - position) / 2, KyDb::kTextCenter, KyDb::kTextBottom}};
  return onBaseLine[horizontal];
}

Anchor drawnAnchorOf(const KyDbTextImp& text) {
  Anchor anchor = anchorOf(text);
  if (text.verticalMode != KyDb::kTextBottom || text.horizontalMode != KyDb::kTextCenter) return anchor;
  // A text that is centred at the bottom stands on the base line of its position, unless that is far away.
  const KyGeVector2d up(-std::sin(text.rotation), std::cos(text.rotation));
  // The part of the way that goes upwards, as the text sees it. With height 2.5 and no rotation,
  // an alignment point 0.5 above the position is lowered by 0.5, while one 5 or more above stays.
  const double rise = (anchor.point - text.position.convertXYPlanar2d()).dotProduct(up);
  if (std::abs(rise) < 2 * text.height) anchor.point -= up * rise;
  return anchor;
}

// A style can turn its texts round too, and no text undoes that.
constexpr int kBackwardStyle = 2, kUpsideDownStyle = 4;
bool isBackward(const KyDbTextImp& text, const Style& style) {
  return text.is(KyDbTextImp::kBackward) || style.flagBits & kBackwardStyle;
}
bool isUpsideDown(const KyDbTextImp& text, const Style& style) {
  return text.is(KyDbTextImp::kUpsideDown) || style.flagBits & kUpsideDownStyle;
}

// Sizes of a font, in text heights.
struct FontSizes {
  double descent = 0, space = 0.5;
};

FontSizes fontSizesOf(const Style* style, std::string_view fromFirstLetter) {
  if (!style) return {};
  if (!style->typeface.empty()) return {0, 1};
  double above, below, space;
  QvShxFilesManage& fonts = Qv::ShxFilesManager();
  fonts.GetShxFileParam(fonts.findOrLoad(style->fileName, false, true), above, below, space);
  const bool isWide = !fromFirstLetter.empty() && drawingCharacterLength(fromFirstLetter, 0) == 2;
  space *= 1.2;
  return {above > 0 ? below / above : 0, isWide && space >= 0.01 && space <= 100 ? space : 1};
}

// The way from the position to the alignment point: x along the text, y upwards.
KyGeVector2d alignmentOffset(const KyDbTextImp& text, const KyGeVector2d& size, double descent,
                             bool isVertical) {
  const bool isBackward = text.is(KyDbTextImp::kBackward);
  const int horizontal = text.horizontalMode, vertical = text.verticalMode;
  const bool isMiddle = horizontal == KyDb::kTextMiddle && vertical == KyDb::kTextBaseline;
  // For width 10 a forward text has the offsets 0, 5 and 10 for left, centre and right; a backward
  // one has 10, 5 and 0.
  KyGeVector2d offset(isBackward ? size.x : 0, 0);
  if (isVertical) {
    offset.y = horizontal == KyDb::kTextRight                ? -size.y
               : horizontal == KyDb::kTextCenter || isMiddle ? -size.y / 2
                                                             : 0;
  } else {
    const bool isCentered = horizontal == KyDb::kTextCenter || horizontal == KyDb::kTextMiddle;
    if (horizontal != KyDb::kTextLeft) offset.x = isCentered ? size.x / 2 : size.x - offset.x;
    // Indexed by the vertical mode. With height 2 and a descent of 0.25 the bottom lies 0.5 below
    // the base line, the middle 1 above it and the top 2.
    const double rises[] = {isMiddle ? size.y / 2 : 0, -descent * text.height, text.height / 2.0,
                            text.height};
    offset.y = vertical <= KyDb::kTextTop ? rises[vertical] : 0;
  }
  if (text.is(KyDbTextImp::kUpsideDown) && !isMiddle) offset.y = -offset.y;
  return offset;
}

// Turns the text along the way between its two points and stretches it to fill that way. Points
// that coincide, or a way that is no number, leave it unchanged.
void fitBetweenPoints(KyDbTextImp& text, double width) {
  const KyGeVector2d way = text.alignmentPoint.convertXYPlanar2d() - text.position.convertXYPlanar2d();
  if (!(way.length() > kNoSize)) return;
  text.rotation = static_cast<float>((text.is(KyDbTextImp::kBackward) ? -way : way).angle());
  text.alignmentPoint.z = text.position.z;
  const double ratio = QvT::IsZero(width, kNoSize) ? 0 : way.length() / width;
  // An aligned text grows as a whole through its height, a fitted one just in width. With width 8
  // and 12 between the points the ratio is 1.5, so height 2 becomes 3, or factor 1 becomes 1.5.
  float& stretched = text.horizontalMode == KyDb::kTextAligned ? text.height : text.widthFactor;
  constexpr double kMost = 1e10;
  if (ratio > 1 / kMost && ratio < kMost) stretched = static_cast<float>(stretched * ratio);
}

}  // namespace

const Style* textStyleOf(KyDbObjectId id) {
  const auto* record = peekLive<KyDbTextStyleTableRecord>(id);
  return record ? record->getTextStyleTableRecordImp() : nullptr;
}

ErrorStatus squareAround(const KyGePoint2d& anchor, double height, KyDbExtents& extents) {
  if (!std::isfinite(anchor.x + anchor.y + height)) return Kyad::eUnsupported;
  return extents.set(anchor - KyGeVector2d(height, height), anchor + KyGeVector2d(height, height));
}

// Takes over the scale, slant and turn that `placeBy` found. The flags come first, because the
// sign of the slant depends on whether the text now runs backward.
void KyDbTextImp::takeShape(const QvTextAxes& axes, double lean, bool backwardByStyle) {
  mark(kBackward, is(kBackward) != axes.backward);
  mark(kUpsideDown, is(kUpsideDown) != axes.upsideDown);
  const bool runsBack = is(kBackward) || backwardByStyle;
  const double before = textSlant(oblique);
  // Slants are tangents here. With a lean of 0, twice the length at the same height makes 0.2 into
  // 0.4.
  const double slant = ((runsBack ? -lean : lean) + before * axes.length) / axes.height;
  constexpr double kRounding = 1e-9;
  // An unchanged slant keeps the stored angle, so that repeated transforms don't make it creep by
  // rounding.
  if (!QvT::IsEqual(slant, before, kRounding)) oblique = static_cast<float>(std::atan(slant));
  rotation = turnedBy(rotation, axes.turn);
  height = static_cast<float>(height * axes.height);
  // The height already carries its share of the stretching: with lengths times 3 and heights times
  // 2, a factor of 1 becomes 1.5.
  widthFactor = static_cast<float>(KyGiTextStyle::usableXScale(widthFactor) * (axes.length / axes.height));
}

ErrorStatus KyDbTextImp::calcTextBox(KyDbExtents& box, KyDbObjectId styleId, int32_t mode,
                                     int32_t trim) const {
  constexpr double kNoHeight = 1e-8;
  // A blank text fails here or becomes a point below, as the mode says; a height near zero fails
  // in each mode.
  if (QvT::IsZero(height, kNoHeight) || (mode == kBlankFails && isBlankText(text))) return Kyad::eUnsupported;
  if (mode == kBlankIsPoint && isBlankText(text)) return box.set(position, position);
  const Style* style = textStyleOf(styleId);
  if (!style) return Kyad::eUnsupported;

  // The same anchor as in `worldDrawString`, so that the box fits what is drawn.
  const Anchor anchor = drawnAnchorOf(*this);
  TextDrawParams params{anchor.horizontal,
                        anchor.vertical,
                        nullptr,
                        nullptr,
                        height,
                        rotation,
                        KyGiTextStyle::usableXScale(widthFactor),
                        oblique,
                        isUpsideDown(*this, *style),
                        isBackward(*this, *style),
                        style->isVertical,
                        CodePage::kDefault};
  if (style->typeface.empty()) {
    std::tie(params.font, params.bigFont) =
        Qv::ShxFilesManager().fontsOfStyle(style->fileName, style->bigFontFileName);
  }
  QvExtents measured;
  const bool trims = trim == -1 ? mode == kBlankFails : trim == 1;
  const KyGeMatrix2d plane = planeOfText(normal(), anchor.point);
  if (!computeTextGeomExtents(measured, anchor.point, text, params, style->typeface, trims, &plane))
    return Kyad::eUnsupported;
  return box.set(measured.minPoint(), measured.maxPoint());
}

// Derives what the alignment leaves open: the position from the alignment point and the measured
// size, or angle and stretch for a fitted text. A text that stands at its position keeps just the
// z of its alignment point.
void KyDbTextImp::layoutText(KyDbObjectId styleId, const KyDbDatabase*) {
  if (text.empty()) return;
  if (QvT::IsZero(height, kNoSize)) height = 1;
  if (standsAtPosition()) {
    alignmentPoint = {0, 0, position.z};
    return;
  }

  constexpr const char* kWhiteSpace = " \t\n\v\f";  // a carriage return takes no place
  const std::string_view bytes = text.bytes();
  const size_t first = std::min(bytes.find_first_not_of(kWhiteSpace), bytes.size());
  // A text of two blanks, "ab" and one more blank has first 2 and end 4, so 3 of its 5 bytes are
  // spaces. If all are blank, both become the length.
  const size_t end = std::max(bytes.find_last_not_of(kWhiteSpace) + 1, first);
  const Style* style = textStyleOf(styleId);
  const FontSizes font = fontSizesOf(style, bytes.substr(first));
  KyDbExtents box;
  {
    // The box of a turned text says little of its size.
    const Scoped<float> unturned(rotation, 0);
    // The real rotation must be back before `fitBetweenPoints` sets a new one or `rotateBy` reads
    // it, hence the inner braces.
    calcTextBox(box, styleId, kBlankIsPoint);
  }
  const double spaces = static_cast<double>(bytes.size() - (end - first)) * font.space * height * widthFactor;
  const KyGeVector2d size(box.maxPoint().x - box.minPoint().x + spaces, box.maxPoint().y - box.minPoint().y);

  if (isFitted()) return fitBetweenPoints(*this, size.x);
  const KyGeVector2d offset =
      alignmentOffset(*this, size, font.descent, style && style->isVertical).rotateBy(rotation);
  // Centred on (20,5) with width 10 and no rotation, a text on the base line gets its position at
  // (15,5). An offset that isn't finite leaves the old position.
  if (std::isfinite(offset.x + offset.y)) position = alignmentPoint - offset;
}

// The strokes go where the matrix takes them: letters can be mirrored, stretched and slanted.
ErrorStatus KyDbText::placeBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  KyDbTextImp& data = *getKyDbTextImp();
  data.toldPoints.clear();
  const Style* style = textStyleOf(textStyle());
  const int ofStyle = style ? style->flagBits & (kBackwardStyle | kUpsideDownStyle) : 0;
  const KyGeMatrix2d matrix = transform.convertToLocalXYPlane();
  if (onlyMoves(matrix)) return KyDbText::transformBy(transform);
  const bool stoodUpright = is2d() && normal().z > 0, layOver = is2d() && !stoodUpright;
  // A mirrored text turns its letters. Where the style leaves it no flag for that, it turns over as a whole.
  const bool turnsOver = ofStyle == (kBackwardStyle | kUpsideDownStyle) && kgeMirrorsPlane(matrix);
  const bool liesOver = layOver != turnsOver;
  QvTextAxes axes = QvTextAxes::ofPlaced(data, data.rotation, matrix, liesOver);
  if (!axes.exist()) return KyDbText::transformBy(transform);
  // With no flags in the style, the axes are reversed if the text would read backward. Otherwise
  // the style decides: upside down alone reverses them, backward or both don't.
  if (axes.areMirrored() && (ofStyle != 0 ? ofStyle == kUpsideDownStyle : axes.areReadBackward()))
    axes.reverse();

  // The text is slanted about its base line, which may lie below its anchor.
  const Anchor anchor = drawnAnchorOf(data);
  const double rises[] = {0, 0, data.height / 2.0, data.height};
  const double rise = anchor.vertical <= KyDb::kTextTop ? rises[anchor.vertical] : 0;
  const bool isUpsideDown = data.is(KyDbTextImp::kUpsideDown) || ofStyle & kUpsideDownStyle;
  const double lean = isUpsideDown ? -axes.slant : axes.slant;
  // With a lean of 0.2, an anchor at the top of a text of height 3 is shifted by 0.6 against the
  // base line, and the place goes back by that much.
  const KyGePoint2d place = matrix * anchor.point - planeOfText(normal()) * (axes.along * (lean * rise));
  const bool keepsPlaces = stoodUpright && !liesOver && !axes.areSlanted();
  for (KyGePoint3d* point : {&data.position, &data.alignmentPoint}) {
    const KyGePoint2d before = point->convertXYPlanar2d();
    // In an upright text without slant each point just follows the matrix; else both keep their
    // carried way from the anchor.
    const KyGePoint2d after = keepsPlaces ? matrix * before : place + axes.carried(before - anchor.point);
    point->set(after.x, after.y, point->z);
  }
  // Comes last, since the anchor, the rises and the axes above are taken from the old height,
  // rotation and flags.
  data.takeShape(axes, lean, (ofStyle & kBackwardStyle) != 0);
  return Kyad::eOk;
}

// A text without a style of its own takes the one set in the drawing, and fails if there is no
// drawing either. The mark is gone in each case.
ErrorStatus KyDbText::realign(const KyDbDatabase* database) {
  getKyDbTextImp()->mark(KyDbTextImp::kRealign, false);
  if (textStyle().isNull() && !database) return Kyad::eInvalidInput;
  getKyDbTextImp()->layoutText(textStyle().isNull() ? database->textstyle() : textStyle(), database);
  return Kyad::eOk;
}

ErrorStatus KyDbText::adjustAlignment(const KyDbDatabase* database) {
  assertWriteEnabled();
  return realign(database ? database : this->database());
}

// Both ways of closing come through here. The mark is dropped even when the setting forbids
// realigning, so a second call finds nothing to do.
void KyDbText::realignIfAsked() {
  if (getArxData().alignTexts && getKyDbTextImp()->is(KyDbTextImp::kRealign)) realign(database());
  getKyDbTextImp()->mark(KyDbTextImp::kRealign, false);
}

// The display hears of the close first, and must find the text where it will stay.
void KyDbText::OnObjectCloseEvent() {
  realignIfAsked();
  KyDbEntity::OnObjectCloseEvent();
}

void KyDbText::objectClose(const KyDbObject* object) {
  realignIfAsked();
  KyDbEntity::objectClose(object);
}

// The quick answer measures no letters: it is a square around the anchor, which for (10,5) and
// height 2 goes from (8,3) to (12,7). The full one fails for a blank text.
ErrorStatus KyDbText::getGeomExtents(KyDbExtents& extents, bool quick) const {
  const KyDbTextImp& data = *getKyDbTextImp();
  if (!quick) return data.calcTextBox(extents, textStyle(), KyDbTextImp::kBlankFails);
  if (textStyle().isNull() || isBlankText(data.text) || !std::isfinite(data.rotation))
    return Kyad::eUnsupported;
  return squareAround(anchorOf(data).point, data.height, extents);
}

ErrorStatus KyDbText::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  assertWriteEnabled();
  if (first == second) return Kyad::eInvalidInput;
  getKyDbTextImp()->toldPoints.clear();
  mirrorTextImp(first, second, this);
  return Kyad::eOk;
}

bool KyDbText::worldDraw(KyGiWorldDraw* draw) { return worldDrawString(draw, getKyDbTextImp()->text); }

// Draws `words` in the style and place of this text. Having no words counts as success, having no
// style as failure.
bool KyDbText::worldDrawString(KyGiWorldDraw* draw, const QvStringA& words) const {
  const double size = draw->geometry().getScaleValue() * height();
  if (worldDrawForODDrawingEntity(draw, 1, size)) return true;
  if (textStyle().isNull()) {
    QvT::Bug("Qv: KyDbText::worldDraw text style is null");
    return false;
  }
  if (words.empty()) return true;
  const Style* record = textStyleOf(textStyle());
  if (!record) return false;

  const KyDbTextImp& data = *getKyDbTextImp();
  KyGiTextStyle style(record->fileName.c_str(), record->bigFontFileName.c_str(), height(), widthFactor(),
                      oblique(), 1, isBackward(data, *record), isUpsideDown(data, *record),
                      record->isVertical, false, false);
  style.setFont(record->typeface.c_str(), record->isBold, record->isItalic, record->charset,
                record->pitchAndFamily);
  const Anchor anchor = drawnAnchorOf(data);
  // Must live until the text is drawn, so it needs a name.
  const QvWorldDrawInitOCS inPlane(normal(), draw, anchor.point);
  return draw->geometry().text(anchor.point, KyGeVector3d::kZAxis, rotation(), words.c_str(), -1, true, style,
                               anchor.horizontal, anchor.vertical, size);
}
