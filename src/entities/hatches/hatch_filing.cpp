/*
 * Files a hatch: the entity's fields, then pattern, loops, gradient and elevation, and last the
 * ready-made drawing data. One set of functions serves both directions, because `QvFields` reads
 * into or writes from the same variables; the order of the calls is therefore the file format. The
 * first stage to fail ends the work with its status.
 */
#include <algorithm>
#include <limits>

#include "entities/hatches/hatch.h"

using Kyad::ErrorStatus;

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithElevation = 2;
constexpr int32_t kDrawingDataVersion = 4;

// The fields of a hatch before and after its loops.
class HatchFields {
 public:
  HatchFields(KyDbHatchImp& hatch, KyDbDwgFiler& filer, QvFields::Direction direction)
      : hatch_(hatch), f_(filer, direction) {}

  ErrorStatus filePattern() {
    // The order of the arguments sets the places of their bits. Pattern type 1, style 2, object
    // type 1 and gradient type 0 make 1 + 8 + 16 = 25.
    packed<2>(hatch_.patternType, hatch_.hatchStyle, hatch_.objectType, hatch_.gradientType);
    f_.StringVar(hatch_.patternName);
    reals(hatch_.patternAngle, hatch_.patternScale, hatch_.patternSpace);
    packed<1>(hatch_.isPatternDouble, hatch_.isOneColor);
    f_.StringVar(hatch_.gradientName);
    reals(hatch_.gradientAngle, hatch_.shadeTintValue, hatch_.gradientShift);
    list(&QvFields::Int16, hatch_.patternLines, [&](KyDbHatchPatternLine& line) { patternLine(line); });
    return status();
  }

  ErrorStatus fileGradient() {
    reals(hatch_.pixelSize);
    list(&QvFields::Int8, hatch_.gradientColors, [&](KyCmColor& color) { f_.Color(color); });
    list(&QvFields::Int8, hatch_.gradientValues, [&](float& value) { reals(value); });
    f_.StringVar(hatch_.materialFile);
    // Files older than the elevation leave it at 0. When writing for such a version, the hatch
    // keeps its own value, since a float survives the way through a double and back.
    double elevation = f_.reading() ? 0 : hatch_.elevation;
    if (f_.filer().getEntityFileVersion() >= kFirstVersionWithElevation) f_.Double(elevation);
    hatch_.elevation = static_cast<float>(elevation);
    return status();
  }

  bool hasCutLists() const { return hasCutLists_; }

 private:
  // A count that claimed too much outranks the filer's own status, which may still be eOk.
  ErrorStatus status() const { return isIncomplete_ ? Kyad::eInvalidInput : f_.status(); }

  template <class... Float>
  void reals(Float&... values) {
    for (float* value : {&values...}) {
      double wide = *value;
      f_.Real(wide);
      *value = static_cast<float>(wide);
    }
  }

  // Files several small values in one byte, the first one in its lowest bits.
  template <int bits, class... Value>
  void packed(Value&... values) {
    constexpr int mask = (1 << bits) - 1;
    int all = 0, shift = 0;
    ((all |= (values & mask) << shift, shift += bits), ...);
    auto byte = static_cast<int8_t>(all);
    f_.Int8(byte);
    all = static_cast<uint8_t>(byte);
    // The fold runs from left to right, taking the lowest bits first and shifting the rest down:
    // 25 gives 1 and leaves 6, which gives 2 and leaves 1.
    if (f_.reading()) ((values = static_cast<Value>(all & mask), all >>= bits), ...);
  }

  void patternLine(KyDbHatchPatternLine& line) {
    // If the count was too high, the next value is of another kind. This marks the read as failed,
    // and `list` stops after this element.
    isIncomplete_ |= f_.reading() && !f_.filer().nextIs(KyDbDwgFiler::Value::kReal);
    for (double* value : {&line.angle, &line.base.x, &line.base.y, &line.offset.x, &line.offset.y})
      f_.Real(*value);
    std::vector<double> none;
    // A family with too many dashes is filed with none rather than with a part of them, which
    // would make another pattern: 128 dashes are written as a count of 0. In reading, the family
    // is new and empty, so it fits.
    const bool fits = line.dashes.size() <= KyDbHatchImp::kMostDashes;
    hasCutLists_ |= !fits;
    list(&QvFields::Int16, fits ? line.dashes : none, [&](double& dash) {
      isIncomplete_ |= f_.reading() && !f_.filer().nextIs(KyDbDwgFiler::Value::kReal);
      f_.Real(dash);
    });
  }

  // Files a count, and as many elements as the count can tell.
  template <class Count, class T, class Element>
  void list(void (QvFields::*field)(Count&), std::vector<T>& elements, Element element) {
    // Emptied first, so that elements read are not added to old ones.
    if (f_.reading()) elements.clear();
    // The count is cut to what its type can hold: 200 colours are filed as 127.
    auto count = static_cast<Count>(std::min<size_t>(elements.size(), std::numeric_limits<Count>::max()));
    hasCutLists_ |= count < std::ssize(elements);
    (f_.*field)(count);
    // The status is asked before each element, so a false count ends at the first failure instead
    // of growing the list. A negative count reads nothing.
    for (int i = 0; i < count && status() == Kyad::eOk; ++i)
      element(f_.reading() ? elements.emplace_back() : elements[i]);
  }

  KyDbHatchImp& hatch_;
  QvFields f_;
  bool hasCutLists_ = false;
  bool isIncomplete_ = false;  // a count claimed more than there is
};

}  // namespace

ErrorStatus KyDbHatch::fields(KyDbDwgFiler& filer, QvFields::Direction direction) const {
  // The method is const for the sake of `dwgOutFields`, yet reading fills this data.
  KyDbHatchImp& hatch = *getKyDbHatchImp();
  HatchFields fields(hatch, filer, direction);
  ErrorStatus status = fields.filePattern();
  if (status != Kyad::eOk) return status;
  status = direction == QvFields::kRead ? dwgInHatchLoops(filer, hatch.loops)
                                        : dwgOutHatchLoops(filer, hatch.loops);
  if (status != Kyad::eOk) return status;
  status = fields.fileGradient();
  // Asked after the last list, as the colours can be cut too. Other filers cut the lists just the
  // same, but without a line in the log.
  if (fields.hasCutLists() && filer.filerType() == KyDb::kFileFiler) {
    hatch.report(
        "files hold 32,767 pattern lines and 127 dashes, colours and values; it was saved without more");
  }
  return status;
}

ErrorStatus KyDbHatch::dwgInFields(KyDbDwgFiler* filer) {
  ErrorStatus status = KyDbEntity::dwgInFields(filer);
  if (status != Kyad::eOk) return status;
  // `dwgInHatchLoops` appends, so the old loops must go first. The extents belonged to them and go
  // too, before anything can fail.
  getKyDbHatchImp()->loops.clear();
  getKyDbHatchImp()->dropExtents();
  status = fields(*filer, QvFields::kRead);
  return status == Kyad::eOk ? dwgInFieldsForExDrawingEntity(filer, kDrawingDataVersion) : status;
}

ErrorStatus KyDbHatch::dwgOutFields(KyDbDwgFiler* filer) const {
  ErrorStatus status = KyDbEntity::dwgOutFields(filer);
  if (status == Kyad::eOk) status = fields(*filer, QvFields::kWrite);
  return status == Kyad::eOk ? dwgOutFieldsForExDrawingEntity(filer, kDrawingDataVersion) : status;
}
