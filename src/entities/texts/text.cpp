/*
 * Holds the fields of a single-line text and lets callers read, change, transform, drag and file
 * them. The public class keeps no data of its own; its methods work on the implementation object.
 * Setters that affect where the text stands go through `changeAndRealign`, which checks write
 * access and sets `kRealign`; the alignment itself is computed later, so until then the position
 * may not match a new mode or alignment point. `transformBy` carries both points along and leaves
 * that flag as it is. Reading and writing share `textFields`, which keeps their field order the
 * same.
 */
#include "entities/texts/text.h"

#include <algorithm>

#include "entities/texts/text_axes.h"

using Kyad::ErrorStatus;

namespace {

// Callers see the text at height zero, whatever height is stored; the stored one is hidden, not
// lost.
KyGePoint3d flat(const KyGePoint3d& point) { return {point.x, point.y, 0}; }

// Files may hold a height, which stays.
ErrorStatus placeFlat(KyGePoint3d& place, const KyGePoint3d& point) {
  // With (1, 2, 5) stored, a new point (3, 4, 9) gives (3, 4, 5).
  place.set(point.x, point.y, place.z);
  return Kyad::eOk;
}

// Returns a status so that a setter fits in one expression. The value isn't checked: a double is
// rounded to single precision and a mode is cut to its byte.
template <class T, class Value>
ErrorStatus narrow(T& place, Value value) {
  place = static_cast<T>(value);
  return Kyad::eOk;
}

}  // namespace

KyDbText::KyDbText() : KyDbText(std::make_unique<KyDbTextImp>()) {}
// Derived classes hand in their own data through this one. It must derive from `KyDbTextImp`,
// since `getKyDbTextImp` casts without a check.
KyDbText::KyDbText(std::unique_ptr<KyDbTextImp> imp) : KyDbEntity(std::move(imp)) {}

KyDbText::KyDbText(const KyGePoint3d& position, const char* text, KyDbObjectId style, double height,
                   double rotation)
    : KyDbText() {
  setPosition(position);
  // Both points start at the same place, so a later change of the modes finds an alignment point
  // there and not at the origin.
  setAlignmentPoint(position);
  setTextString(text);
  setHeight(height);
  setRotation(rotation);
  setTextStyle(style);
}

// The write check comes before the data is handed out, so the caller's assignment can't precede
// it.
KyDbTextImp& KyDbText::changeAndRealign() {
  recordGraphicsModified(true);
  return *getKyDbTextImp();
}

// Taking a request back needs write access too, because the request is a bit in the text's flags.
void KyDbText::recordGraphicsModified(bool modified) {
  assertWriteEnabled();
  getKyDbTextImp()->mark(KyDbTextImp::kRealign, modified);
}

KyGePoint3d KyDbText::position() const { return flat(getKyDbTextImp()->position); }
KyGePoint3d KyDbText::alignmentPoint() const { return flat(getKyDbTextImp()->alignmentPoint); }
double KyDbText::height() const { return getKyDbTextImp()->height; }
double KyDbText::widthFactor() const { return getKyDbTextImp()->widthFactor; }
double KyDbText::rotation() const { return getKyDbTextImp()->rotation; }
double KyDbText::oblique() const { return getKyDbTextImp()->oblique; }
bool KyDbText::isMirroredInX() const { return getKyDbTextImp()->is(KyDbTextImp::kBackward); }
bool KyDbText::isMirroredInY() const { return getKyDbTextImp()->is(KyDbTextImp::kUpsideDown); }
const char* KyDbText::textStringConst() const { return getKyDbTextImp()->text.c_str(); }

KyDb::TextHorzMode KyDbText::horizontalMode() const {
  return static_cast<KyDb::TextHorzMode>(getKyDbTextImp()->horizontalMode);
}

KyDb::TextVertMode KyDbText::verticalMode() const {
  return static_cast<KyDb::TextVertMode>(getKyDbTextImp()->verticalMode);
}

char* KyDbText::textString() const {
  char* copy = nullptr;
  Qv::kyutNewString(textStringConst(), copy);
  return copy;
}

ErrorStatus KyDbText::setPosition(const KyGePoint3d& point) {
  return placeFlat(changeAndRealign().position, point);
}

ErrorStatus KyDbText::setAlignmentPoint(const KyGePoint3d& point) {
  return placeFlat(changeAndRealign().alignmentPoint, point);
}

ErrorStatus KyDbText::setHeight(double height) { return narrow(changeAndRealign().height, height); }
ErrorStatus KyDbText::setWidthFactor(double factor) { return narrow(changeAndRealign().widthFactor, factor); }
ErrorStatus KyDbText::setRotation(double angle) { return narrow(changeAndRealign().rotation, angle); }

ErrorStatus KyDbText::setOblique(double angle) {
  return store(getKyDbTextImp()->oblique, static_cast<float>(angle));
}

// The modes decide which of the two points anchors the text, so a new mode calls for a new
// alignment.
ErrorStatus KyDbText::setHorizontalMode(KyDb::TextHorzMode mode) {
  return narrow(changeAndRealign().horizontalMode, mode);
}

ErrorStatus KyDbText::setVerticalMode(KyDb::TextVertMode mode) {
  return narrow(changeAndRealign().verticalMode, mode);
}

ErrorStatus KyDbText::mirrorInX(bool mirrored) {
  changeAndRealign().mark(KyDbTextImp::kBackward, mirrored);
  return Kyad::eOk;
}

ErrorStatus KyDbText::mirrorInY(bool mirrored) {
  changeAndRealign().mark(KyDbTextImp::kUpsideDown, mirrored);
  return Kyad::eOk;
}

// Setting the same words again asks for no realignment.
ErrorStatus KyDbText::setTextString(const QvStringA& text) {
  assertWriteEnabled();
  // Fitted anew, a text that was stretched unevenly would change its size.
  if (text != getKyDbTextImp()->text) changeAndRealign().text = text.c_str();
  return Kyad::eOk;
}

// Height grows by the length that the matrix gives the X axis: a stretch by 2 in X and 3 in Y
// doubles it, and the width factor stays. No realignment is requested, since both points have
// moved along.
ErrorStatus KyDbText::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  KyDbTextImp& data = *getKyDbTextImp();
  // These points were told for the old place and would bring the text back there.
  data.toldPoints.clear();
  placeFlat(data.position, transform * position());
  placeFlat(data.alignmentPoint, transform * alignmentPoint());
  const double turn = transform.angleXYPlane();
  // Seen from behind, a turn runs the other way: with the normal pointing down, 30 degrees are
  // subtracted.
  data.rotation = turnedBy(data.rotation, normal().z < 0 ? -turn : turn);
  return narrow(data.height, data.height * (transform * KyGeVector3d::kXAxis).length());
}

// The order matters to `moveGripPointsAt`. A fitted text on the base line lists its alignment
// point first and its position second; otherwise there is at most one grip, at the point where the
// text is anchored.
ErrorStatus KyDbText::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  const bool isOnBase = verticalMode() == KyDb::kTextBaseline;
  if (isOnBase && horizontalMode() > KyDb::kTextFitted) return Kyad::eOk;
  points.append(getKyDbTextImp()->standsAtPosition() ? position() : alignmentPoint());
  if (isOnBase && horizontalMode() == KyDb::kTextFitted) points.append(position());
  return Kyad::eOk;
}

ErrorStatus KyDbText::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  KyDbTextImp& data = changeAndRealign();
  if (indices.isEmpty()) return Kyad::eOk;
  // Only the first index is looked at; 0 is the grip that `getGripPoints` lists first.
  const bool isFirst = indices[0] == 0;
  if (verticalMode() != KyDb::kTextBaseline) {
    if (!isFirst) return Kyad::eOk;
    // Off the base line the one grip carries the whole text, so both points move.
    data.position += offset;
    data.alignmentPoint += offset;
  } else if (horizontalMode() == KyDb::kTextLeft || (horizontalMode() == KyDb::kTextFitted && !isFirst)) {
    data.position += offset;
  } else if (horizontalMode() <= KyDb::kTextFitted) {
    // For a fitted text this is the first grip, so its start stays where it is and the span
    // between the points changes.
    data.alignmentPoint += offset;
  }
  return Kyad::eOk;
}

ErrorStatus KyDbText::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                     const KyGeMatrix3d&, QvPointArray& points, QvIntegerArray&) const {
  if (mode == KyDb::kSnapInsertion) points.append(position());
  return Kyad::eOk;
}

ErrorStatus KyDbText::subDwgInFields(KyDbDwgFiler* filer) {
  QvFields f(*filer, QvFields::kRead, KyDbEntity::dwgInFields(filer));
  getKyDbTextImp()->textFields(f);
  return f.status();
}

ErrorStatus KyDbText::subDwgOutFields(KyDbDwgFiler* filer) const {
  QvFields f(*filer, QvFields::kWrite, KyDbEntity::dwgOutFields(filer));
  getKyDbTextImp()->textFields(f);
  return f.status();
}

// The drawing data lies behind the text's own fields, so it is read only once they have been read
// without an error.
ErrorStatus KyDbText::dwgInFields(KyDbDwgFiler* filer) {
  const ErrorStatus status = subDwgInFields(filer);
  return status != Kyad::eOk ? status : dwgInFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData);
}

ErrorStatus KyDbText::dwgOutFields(KyDbDwgFiler* filer) const {
  const ErrorStatus status = subDwgOutFields(filer);
  return status != Kyad::eOk ? status : dwgOutFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData);
}

// Only a different style can change the measures, so setting the same one asks for nothing.
ErrorStatus KyDbTextImp::setTextStyle(KyDbObjectId id) {
  if (id != style) mark(kRealign, true);
  style = id;
  return Kyad::eOk;
}

// The order of the calls is the file layout and must not change. When writing, the object keeps
// its modes as they are, even where the filed ones were capped.
void KyDbTextImp::textFields(QvFields& f) {
  f.Point3d(position);
  f.Point3d(alignmentPoint);
  for (float* value : {&oblique, &rotation, &height, &widthFactor}) {
    // The file holds doubles. A float that is widened and narrowed again comes back unchanged, so
    // writing doesn't alter the text.
    double wide = *value;
    f.Real(wide);
    narrow(*value, wide);
  }
  f.StringVar(text);
  // Each mode has four bits; one that needs more must not spill into the other.
  const auto fourBits = [](uint8_t mode) { return std::min<int>(mode, 15); };
  // Vertical mode 2 and horizontal mode 5 give 2 * 16 + 5 = 37; reading takes 37 apart into 2 and
  // 5 again. A mode of 20 is filed as 15.
  auto modes = static_cast<uint8_t>(fourBits(verticalMode) << 4 | fourBits(horizontalMode));
  f.As<&QvFields::Int8>(modes);
  // The flags are filed whole, so a pending realignment is still pending after reading.
  f.As<&QvFields::Int8>(textFlags);
  if (!f.reading()) return;
  verticalMode = modes >> 4;
  horizontalMode = modes & 15;
  toldPoints.clear();
}
