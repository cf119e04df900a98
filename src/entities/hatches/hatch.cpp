/*
 * Keeps a hatch's boundary loops, pattern lines and gradient, and works out its bounds from the
 * loops. Setters reach the data through `change`, which checks for write access and drops the
 * cached extents before anything is altered. A loop is either a list of typed edge curves or a
 * polyline with bulges, and each form has its own overloads. Loops and pattern lines are kept in
 * the hatch's plane: bounds are computed there and then lifted into the world, while a transform
 * is first brought down into the plane.
 */
#include "entities/hatches/hatch.h"

#include <algorithm>
#include <unordered_set>

#include "entities/hatches/hatch_rings.h"
#include "foundation/log.h"

using Kyad::ErrorStatus;
using namespace QvCodeHatch;

namespace {

// An elevation no larger than the first counts as zero, and a box with a side no longer than the
// second counts as no box.
constexpr double kNoElevation = 1e-10, kNoExtent = 1e-6;

// `std::equal` with both ends given also compares the lengths, so a list with a type too few or
// too many is refused, as is an empty one.
bool areEdges(const KyArray<KyGeCurve2d*>& edges, const KyArray<int>& types) {
  return !edges.isEmpty() &&
         std::equal(types.begin(), types.end(), edges.begin(), edges.end(), KyDbHatchEdge::fits);
}

// Clears the polyline bit whatever the caller passed, so that the type agrees with the form. The
// loop takes the curves over, hence `areEdges` has to be asked first. Only the low eight bits of
// the type are kept.
KyDbHatchLoopRecord loopOf(int32_t loopType, const KyArray<KyGeCurve2d*>& edges, const KyArray<int>& types) {
  KyDbHatchLoopRecord loop{
      KyDbHatchLoopRecord::kEdgeForm, static_cast<uint8_t>(loopType & ~kLoopPolyline), {}, {}};
  loop.edges.reserve(edges.length());
  for (int32_t i = 0; i < edges.length(); ++i)
    loop.edges.push_back(KyDbHatchEdge::adopting(types[i], edges[i]));
  return loop;
}

// Sets the polyline bit, the counterpart of the edge form. Missing bulges become 0, a straight
// span, and surplus ones are ignored: four points with one bulge give one arc and three straight
// spans.
KyDbHatchLoopRecord loopOf(int32_t loopType, const KyArray<KyGePoint2d>& points,
                           const KyArray<double>& bulges) {
  KyDbHatchLoopRecord loop{
      KyDbHatchLoopRecord::kPolylineForm, static_cast<uint8_t>(loopType | kLoopPolyline), {}, {}};
  loop.vertices.reserve(points.length());
  for (int32_t i = 0; i < points.length(); ++i)
    loop.vertices.push_back({points[i], i < bulges.length() ? bulges[i] : 0});
  return loop;
}

// Replaces what the array held. The length is set first because `std::transform` writes into
// elements that must already exist. `get` may be a pointer to a field or to a method, which is why
// it goes through `std::invoke`.
template <class T, class Range, class Get = std::identity>
void fill(KyArray<T>& array, const Range& range, Get get = {}) {
  array.setLogicalLength(static_cast<int32_t>(range.size()));
  std::transform(range.begin(), range.end(), array.begin(),
                 [&](const auto& each) { return std::invoke(get, each); });
}

// Gathers one box over the pieces that `walk` hands out. Spans and splines have boxes of their own
// to offer; other curves give the two extreme points of their bounding block.
struct BoxOfPieces {
  KgeBox2d box;

  void operator()(const QvBulgeSegment& span) { box.add(span.box()); }
  void operator()(const KyGeNurbCurve2d& spline) { box.add(spline.kernelCurve().tightBox()); }
  void operator()(const KyGeCurve2d& curve) {
    KyGePoint2d min, max;
    curve.orthoBoundBlock().getMinMaxPoints(min, max);
    box.add(min);
    box.add(max);
  }
};

}  // namespace

KyDbHatch::KyDbHatch() : KyDbEntity(std::make_unique<KyDbHatchImp>()) {}

KyDbHatchImp* KyDbHatch::getKyDbHatchImp() const { return static_cast<KyDbHatchImp*>(imp()); }

// The write check may be switched off, and `modified` with it.
KyDbHatchImp& KyDbHatch::change() {
  assertWriteEnabled();
  // Dropped here and not just in `modified`, so that stale extents can't outlive a change for
  // which no notice comes.
  getKyDbHatchImp()->dropExtents();
  return *getKyDbHatchImp();
}

// Sets one plain field, named by a pointer to member. The cast turns enums and numbers into the
// type in which the field is stored.
template <class Field, class Value>
ErrorStatus KyDbHatch::change(Field KyDbHatchImp::*field, Value value) {
  change().*field = static_cast<Field>(value);
  return Kyad::eOk;
}

void KyDbHatch::modified(const KyDbObject*) { getKyDbHatchImp()->dropExtents(); }

// An estimate from the loops alone: two loops of four edges count 8 * 300 = 2400 bytes. Pattern
// lines, gradient and spare capacity are left out.
size_t KyDbHatch::heldMemory() const {
  constexpr size_t kEachEdge = 300;  // with its curve
  size_t bytes = 0;
  for (const KyDbHatchLoopRecord& loop : data().loops)
    bytes += loop.vertices.size() * sizeof(KyDbHatchLoopRecord::Vertex) + loop.edges.size() * kEachEdge;
  return bytes;
}

int KyDbHatch::numLoops() const { return static_cast<int>(data().loops.size()); }

int32_t KyDbHatch::loopTypeAt(int index) const {
  const KyDbHatchLoopRecord* loop = data().loopAt(index);
  return loop ? loop->loopType : 0;
}

// An index that names no loop gives a form of its own, so that callers can test index and form in
// one comparison.
int32_t KyDbHatch::loopDataTypeAt(int index) const {
  const KyDbHatchLoopRecord* loop = data().loopAt(index);
  return loop ? loop->dataType : KyDbHatchLoopRecord::kNoLoop;
}

ErrorStatus KyDbHatch::appendLoop(int32_t loopType, const KyArray<KyGeCurve2d*>& edges,
                                  const KyArray<int>& edgeTypes) {
  KyDbHatchImp& hatch = change();
  // Checked before any curve is taken over, so a refused call leaves the curves with the caller.
  if (!areEdges(edges, edgeTypes)) return Kyad::eInvalidInput;
  hatch.loops.push_back(loopOf(loopType, edges, edgeTypes));
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::setLoopAt(int index, int32_t loopType, const KyArray<KyGeCurve2d*>& edges,
                                 const KyArray<int>& edgeTypes) {
  KyDbHatchImp& hatch = change();
  if (!areEdges(edges, edgeTypes)) return Kyad::eInvalidInput;
  if (!hatch.loopAt(index)) return Kyad::eNotApplicable;
  // Curves of the old loop may come back in the new list. They are found by address and released,
  // or else replacing the old record would destroy curves that the new one holds. With A and B in
  // the old loop and A and C in the new, A is released and B goes with the old record.
  const std::unordered_set<const KyGeCurve2d*> staying(edges.begin(), edges.end());
  for (KyDbHatchEdge& edge : hatch.loops[index].edges) {
    if (staying.contains(edge.curve())) edge.release();
  }
  hatch.loops[index] = loopOf(loopType, edges, edgeTypes);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::getLoopAt(int index, int32_t& loopType, KyArray<KyGeCurve2d*>& edges,
                                 KyArray<int>& edgeTypes) const {
  // Covers both a bad index and a loop in polyline form. The output arguments are untouched in
  // either case.
  if (loopDataTypeAt(index) != KyDbHatchLoopRecord::kEdgeForm) return Kyad::eNotApplicable;
  loopType = loopTypeAt(index);
  fill(edges, data().loops[index].edges, &KyDbHatchEdge::lend);
  fill(edgeTypes, data().loops[index].edges, &KyDbHatchEdge::type);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::appendLoop(int32_t loopType, const KyArray<KyGePoint2d>& vertices,
                                  const KyArray<double>& bulges) {
  KyDbHatchImp& hatch = change();
  if (vertices.isEmpty()) return Kyad::eInvalidInput;
  hatch.loops.push_back(loopOf(loopType, vertices, bulges));
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::setLoopAt(int index, int32_t loopType, const KyArray<KyGePoint2d>& vertices,
                                 const KyArray<double>& bulges) {
  KyDbHatchImp& hatch = change();
  if (vertices.isEmpty()) return Kyad::eInvalidInput;
  if (!hatch.loopAt(index)) return Kyad::eNotApplicable;
  hatch.loops[index] = loopOf(loopType, vertices, bulges);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::getLoopAt(int index, int32_t& loopType, KyArray<KyGePoint2d>& vertices,
                                 KyArray<double>& bulges) const {
  if (loopDataTypeAt(index) != KyDbHatchLoopRecord::kPolylineForm) return Kyad::eNotApplicable;
  loopType = loopTypeAt(index);
  fill(vertices, data().loops[index].vertices, &KyDbHatchLoopRecord::Vertex::point);
  // Gives as many bulges as vertices, with 0 for those that were missing when the loop was set.
  fill(bulges, data().loops[index].vertices, &KyDbHatchLoopRecord::Vertex::bulge);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::removeLoopAt(int index) {
  KyDbHatchImp& hatch = change();
  if (!hatch.loopAt(index)) return Kyad::eNotApplicable;
  // Later loops move down by one, so whoever removes several by index should start from the last.
  hatch.loops.erase(hatch.loops.begin() + index);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::removeAllLoop() {
  change().loops.clear();
  return Kyad::eOk;
}

// Stores just the name and the type; the pattern lines stay as they are. Whether the hatch is
// solid follows from the name, not from the type.
ErrorStatus KyDbHatch::setPattern(HatchPatternType type, const char* name) {
  change(&KyDbHatchImp::patternName, name);
  return change(&KyDbHatchImp::patternType, type);
}
KyDbHatch::HatchPatternType KyDbHatch::patternType() const { return HatchPatternType{data().patternType}; }
const char* KyDbHatch::patternName() const { return data().patternName.c_str(); }
bool KyDbHatch::isSolid() const { return data().isSolid(); }
double KyDbHatch::patternAngle() const { return data().patternAngle; }
ErrorStatus KyDbHatch::setPatternAngle(double angle) { return change(&KyDbHatchImp::patternAngle, angle); }
double KyDbHatch::patternScale() const { return data().patternScale; }
ErrorStatus KyDbHatch::setPatternScale(double scale) { return change(&KyDbHatchImp::patternScale, scale); }
double KyDbHatch::patternSpace() const { return data().patternSpace; }
ErrorStatus KyDbHatch::setPatternSpace(double space) { return change(&KyDbHatchImp::patternSpace, space); }
bool KyDbHatch::patternDouble() const { return data().isPatternDouble; }
ErrorStatus KyDbHatch::setPatternDouble(bool isDouble) {
  return change(&KyDbHatchImp::isPatternDouble, isDouble);
}
KyDbHatch::HatchStyle KyDbHatch::hatchStyle() const { return HatchStyle{data().hatchStyle}; }
ErrorStatus KyDbHatch::setHatchStyle(HatchStyle style) { return change(&KyDbHatchImp::hatchStyle, style); }
KyDbHatch::HatchObjectType KyDbHatch::hatchObjectType() const { return HatchObjectType{data().objectType}; }
ErrorStatus KyDbHatch::setHatchObjectType(HatchObjectType type) {
  return change(&KyDbHatchImp::objectType, type);
}

int KyDbHatch::numPatternDefinitions() const { return static_cast<int>(data().patternLines.size()); }

ErrorStatus KyDbHatch::addPatternDefinition(double angle, double baseX, double baseY, double offsetX,
                                            double offsetY, const KyArray<double>& dashes) {
  std::vector<KyDbHatchPatternLine>& lines = change().patternLines;
  // The first test is on the lines already there, so the last one allowed still fits. The limits
  // are cast to int because array lengths are signed.
  if (lines.size() >= KyDbHatchImp::kMostPatternLines || dashes.length() > int{KyDbHatchImp::kMostDashes})
    return Kyad::eInvalidInput;
  lines.push_back({{angle, {baseX, baseY}, {offsetX, offsetY}, {dashes.begin(), dashes.end()}}});
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::getPatternDefinitionAt(int index, double& angle, double& baseX, double& baseY,
                                              double& offsetX, double& offsetY,
                                              KyArray<double>& dashes) const {
  if (index < 0 || index >= numPatternDefinitions()) return Kyad::eInvalidInput;
  const KyDbHatchPatternLine& line = data().patternLines[index];
  angle = line.angle;
  baseX = line.base.x;
  baseY = line.base.y;
  offsetX = line.offset.x;
  offsetY = line.offset.y;
  // Appended after what `dashes` already holds, unlike the arrays of `getLoopAt`, which are
  // overwritten. Pass an empty array to get this line's dashes alone.
  dashes.appendAll(line.dashes);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::clearPatternDefinition() {
  change().patternLines.clear();
  return Kyad::eOk;
}

// Works the angle and scale into the pattern lines themselves, then resets both to neutral values.
// Without the reset a second call would apply them again: with a scale of 2, the first call scales
// by 2 and the next by 1.
ErrorStatus KyDbHatch::computePatternDefinition() {
  KyDbHatchImp& hatch = change();
  for (KyDbHatchPatternLine& line : hatch.patternLines)
    line.turnAndScale(hatch.patternAngle, hatch.patternScale);
  hatch.patternAngle = 0;
  hatch.patternScale = 1;
  return Kyad::eOk;
}

// Scales the lines only; `patternScale` keeps its value.
void KyDbHatch::ScalePattern(double factor) {
  for (KyDbHatchPatternLine& line : change().patternLines) line.scaleBy(factor);
}

ErrorStatus KyDbHatch::setGradient(GradientPatternType type, const char* name) {
  change(&KyDbHatchImp::gradientName, name);
  return change(&KyDbHatchImp::gradientType, type);
}
KyDbHatch::GradientPatternType KyDbHatch::gradientType() const {
  return GradientPatternType{data().gradientType};
}
const char* KyDbHatch::gradientName() const { return data().gradientName.c_str(); }
double KyDbHatch::gradientAngle() const { return data().gradientAngle; }
ErrorStatus KyDbHatch::setGradientAngle(double angle) { return change(&KyDbHatchImp::gradientAngle, angle); }
double KyDbHatch::gradientShift() const { return data().gradientShift; }
ErrorStatus KyDbHatch::setGradientShift(double shift) { return change(&KyDbHatchImp::gradientShift, shift); }
double KyDbHatch::getShadeTintValue() const { return data().shadeTintValue; }
ErrorStatus KyDbHatch::setShadeTintValue(double value) {
  return change(&KyDbHatchImp::shadeTintValue, value);
}
bool KyDbHatch::getGradientOneColorMode() const { return data().isOneColor; }
ErrorStatus KyDbHatch::setGradientOneColorMode(bool isOneColor) {
  return change(&KyDbHatchImp::isOneColor, isOneColor);
}

ErrorStatus KyDbHatch::getGradientColors(KyArray<KyCmColor>& colors, KyArray<double>& values) const {
  fill(colors, data().gradientColors);
  fill(values, data().gradientValues);
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::setGradientColors(const KyArray<KyCmColor>& colors, const KyArray<double>& values) {
  KyDbHatchImp& hatch = change();
  // The longer list is held against the limit. Nothing requires the two to be equally long, and a
  // refused call keeps the former colors and values.
  if (std::max(colors.length(), values.length()) > int{KyDbHatchImp::kMostColors}) return Kyad::eInvalidInput;
  hatch.gradientColors.assign(colors.begin(), colors.end());
  hatch.gradientValues.assign(values.begin(), values.end());
  return Kyad::eOk;
}

double KyDbHatch::pixelSize() const { return data().pixelSize; }
void KyDbHatch::setPixelSize(double size) { change(&KyDbHatchImp::pixelSize, size); }
const char* KyDbHatch::materialFile() const { return data().materialFile.c_str(); }
void KyDbHatch::setMaterialFile(const char* file) { change(&KyDbHatchImp::materialFile, file); }
double KyDbHatch::elevation() const { return data().elevation; }
ErrorStatus KyDbHatch::setElevation(double elevation) { return change(&KyDbHatchImp::elevation, elevation); }

KyGeMatrix3d KyDbHatch::getEcs2Wcs(bool& isIdentity) const {
  // An infinite or NaN elevation counts as none, which keeps it out of the matrix.
  const bool isRaised = std::abs(elevation()) > kNoElevation && std::isfinite(elevation());
  const bool isUpright = normal() == KyGeVector3d::kZAxis;
  isIdentity = isUpright && !isRaised;
  const KyGeMatrix3d raised = KyGeMatrix3d::translation({0, 0, isRaised ? elevation() : 0});
  // The rightmost matrix acts first: the hatch is raised along the plane's own z axis and then
  // tilted. With elevation 5 and normal (1, 0, 0) the plane's origin lands on (5, 0, 0).
  return isUpright ? raised : KyGeMatrix3d::planeToWorld(normal()) * raised;
}

// What is cached lies in the plane, so that the answer keeps its height.
ErrorStatus KyDbHatch::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  KyDbExtents box;
  // The cache holds the box in plane coordinates, and the lifting below is done on each call.
  const ErrorStatus status = data().ExtentsCache_getGeomExtents(
      box, useCache, [this](KyDbExtents& computed, bool) { return data().getBoxOfLoops(computed); });
  if (status != Kyad::eOk) return status;
  bool isIdentity;
  const KyGeMatrix3d ecs = getEcs2Wcs(isIdentity);
  const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
  extents.set(ecs * min, ecs * max);
  // Two opposite corners aren't enough once the plane is turned. A 2 by 2 square turned by 45
  // degrees has its diagonal on one axis, so the box of that diagonal would have no width.
  extents.addPoint(ecs * KyGePoint3d(min.x, max.y, 0));
  extents.addPoint(ecs * KyGePoint3d(max.x, min.y, 0));
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  KyDbExtents box;
  // Computed from the loops each time, past the cache. The only grip is the middle of that box, so
  // a hatch whose loops give no box has none.
  if (data().getBoxOfLoops(box) != Kyad::eOk) return Kyad::eInvalidInput;
  points.append(data().tilt() * (box.minPoint() + (box.maxPoint() - box.minPoint()) * 0.5));
  return Kyad::eOk;
}

ErrorStatus KyDbHatch::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  // Only the first index is read, and 0 is the one grip there is. Other indices succeed without
  // moving anything.
  return indices.isEmpty() || indices[0] != 0 ? Kyad::eOk : transformBy(KyGeMatrix3d::translation(offset));
}

ErrorStatus KyDbHatch::transformBy(const KyGeMatrix3d& transform) {
  KyDbHatchImp& hatch = change();
  const KyGeMatrix3d tilt = hatch.tilt();
  // The loops are in plane coordinates, so the transform is applied between two changes of frame:
  // out to the world by `tilt`, through `transform`, and back by the inverse. For an upright hatch
  // `tilt` is the identity, and a move by (3, 4, 0) shifts the loops by (3, 4).
  const KyGeMatrix2d inPlane =
      kgeMatrixProduct3d(tilt.inverse(), kgeMatrixProduct3d(transform, tilt)).convertToLocalXYPlane();
  for (KyDbHatchLoopRecord& loop : hatch.loops) loop.transformBy(inPlane);
  // The pattern lines get the same matrix as the loops, so that the pattern stays in step with its
  // boundary.
  for (KyDbHatchPatternLine& line : hatch.patternLines) line.transformBy(inPlane);
  return Kyad::eOk;
}

// Null for an index out of range, negative ones included. The pointer goes into the vector, so it
// is good only until loops are added or removed.
const KyDbHatchLoopRecord* KyDbHatchImp::loopAt(int index) const {
  return index >= 0 && index < std::ssize(loops) ? &loops[index] : nullptr;
}

// Compares the folded name by its beginning, so a longer name that starts with the solid pattern's
// name counts as solid too.
bool KyDbHatchImp::isSolid() const {
  return foldDrawingText(patternName).bytes().starts_with(kSolidPatternName);
}

// Tells whether a loop takes part under the hatch style. `type` is the one worked out by
// `loopTypesOf`, while the flags for open loops and text islands are read from the loop itself and
// matter only to a filled hatch. A loop that is outermost but not external counts under `kOuter`
// and not under `kIgnore`.
bool KyDbHatchImp::counts(const KyDbHatchLoopRecord& loop, uint32_t type) const {
  if (hatchStyle == KyDbHatch::kOuter && !(type & (kLoopExternal | kLoopOutermost))) return false;
  if (hatchStyle == KyDbHatch::kIgnore && !(type & kLoopExternal)) return false;
  return !(loop.has(kLoopNotClosed | kLoopTextIsland) && isFilled()) && loop.isUsable();
}

ErrorStatus KyDbHatchImp::getBoxOfLoops(KyDbExtents& box) const {
  BoxOfPieces pieces;
  // Worked out for all loops together and matched to them by index.
  const std::vector<uint32_t> types = KyDbHatchCalc::loopTypesOf(*this);
  for (size_t i = 0; i < loops.size(); ++i) {
    if (counts(loops[i], types[i])) loops[i].walk(pieces);
  }
  const KyGeVector2d size = pieces.box.max - pieces.box.min;
  // A loop 5 wide and 1e-7 high ends here. `getGeomExtents` passes this status on, while
  // `getGripPoints` turns it into eInvalidInput.
  if (size.x <= kNoExtent || size.y <= kNoExtent) return Kyad::eUnsupported;
  return box.set(pieces.box.min, pieces.box.max);
}

KyGeMatrix3d KyDbHatchImp::tilt() const {
  bool isIdentity;
  // An upright hatch gets the identity, whatever its elevation. Otherwise the matrix is that of
  // `getEcs2Wcs`, elevation included.
  if (normal() == KyGeVector3d::kZAxis) return {};
  return static_cast<const KyDbHatch*>(object())->getEcs2Wcs(isIdentity);
}

void KyDbHatchImp::report(const std::string& what) const {
  // The handle tells which hatch of the drawing the message is about. It is converted because the
  // rest of the line is UTF-8.
  Qv::writeLog("hatch " + ansiToUtf8(handle().getString()) + ": " + what, Qv::kLogError);
}
