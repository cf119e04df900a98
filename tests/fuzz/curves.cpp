// Makes a polyline, an ellipse and a spline of whatever numbers come, and asks them everything.
#include <cstring>
#include <span>

#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/made_curves.h"
#include "entities/polylines/polyline.h"

namespace {

using Input = std::span<const uint8_t>;

// Zeros where the input has ended.
template <class Value>
Value take(Input& input) {
  Value value{};
  const size_t count = std::min(sizeof value, input.size());
  if (count > 0) std::memcpy(&value, input.data(), count);
  // The caller's span moves on, so the order of the calls decides which bytes become which number.
  input = input.subspan(count);
  return value;
}

// Mostly from a coarse grid, so that curves touch and run together; now and then any bits.
double takeNumber(Input& input) {
  // Values from -127 to 127 give -15.875 to 15.875 in steps of 1/8, which doubles hold exactly.
  // -128 announces eight raw bytes, which may also be NaN or infinite.
  const auto coarse = take<int8_t>(input);
  return coarse == INT8_MIN ? take<double>(input) : coarse / 8.0;
}

// Initializers in braces are evaluated from left to right, so x is read before y.
KyGePoint3d takePoint(Input& input) { return {takeNumber(input), takeNumber(input), 0}; }

// The answers are ignored; what counts is that the calls survive. The calls that change the curve
// come last, so the questions meet it as it was built.
void ask(KyDbCurve& curve, double number, const KyGePoint3d& point) {
  double answer = 0;
  KyGePoint3d found;
  KyDbExtents extents;
  QvPointArray points;
  QvIntegerArray ids;
  KyArray<double> params;
  MadeCurves offsets, pieces, parts;
  curve.getPointAtDist(number, found);
  curve.getDistAtPoint(point, answer);
  curve.getClosestPointTo(point, found, true);
  curve.getArea(answer);
  curve.getGeomExtents(extents);
  curve.getSamplePoints(0.1, points, params);
  for (int32_t mode = KyDb::kSnapEnd; mode <= KyDb::kSnapCentroid; ++mode)
    curve.getOsnapPoints(mode, 0, point, point, {}, points, ids);
  curve.getOffsetCurvesEx(number, offsets.curves, point);
  curve.getSplitCurves(KyArray<double>{number, point.x}, pieces.curves);
  curve.explode(parts.curves);
  curve.moveGripPointsAt({1}, point.asVector());
  // The factors come from the input and may be zero, negative or unequal.
  curve.transformBy(KyGeMatrix3d::scaling(number, point.y, 1));
  delete curve.clone();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  installEntityGeometry();
  Input input(data, size);
  const double number = takeNumber(input);
  const KyGePoint3d point = takePoint(input);
  // One byte steers the rest: bit 0 gives the vertices a second number, bit 1 closes the polyline,
  // bits 2 and 3 choose how curves are extended, and values from 0xE0 on fill the spline. So 0xEB
  // sets both low bits, passes 2 to intersectWith and fills the spline.
  const auto choices = take<uint8_t>(input);
  KyDbEllipse ellipse;
  ellipse.set(point, takePoint(input).asVector(), takeNumber(input), number, point.x);

  KyDbPolyline polyline;
  QvPointArray points;
  while (!input.empty() && points.length() < 12) {
    const KyGePoint3d vertex = takePoint(input);
    polyline.addVertexAt(vertex, choices & 1 ? takeNumber(input) : 0);
    points.append(vertex);
  }
  polyline.setClosed(choices & 2);
  KyDbSpline spline;
  if (choices >= 0xE0) spline.setFitData(points, 3, 0, {}, point.asVector());

  KyDbCurve* const curves[] = {&polyline, &ellipse, &spline};
  for (const KyDbCurve* curve : curves) {
    for (const KyDbCurve* other : curves)
      curve->intersectWith(other, static_cast<KyDb::Intersect>(choices >> 2 & 3), points);
  }
  // Has to follow the intersections, since ask() moves and scales the curves.
  for (KyDbCurve* curve : curves) ask(*curve, number, point);
  return 0;
}
