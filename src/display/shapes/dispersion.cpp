/*
 * Turns arcs, circles, ellipses and other curves into points for drawing and hatching. For
 * drawing, a radius is converted to its length in the view and becomes a class, and the class
 * gives a step in degrees. The step cuts circular arcs directly, while ellipses and other curves
 * are sampled with the height of such a chord as tolerance. The functions for hatches take the
 * step from the caller instead. The number of classes is shared by the whole file and can be
 * lowered for a while.
 */
#include "display/shapes/dispersion.h"

#include "display/builders/unit_options.h"
#include "display/frames/view_data.h"
#include "geometry/basics/turns.h"
#include "geometry/curves/nurbs_curve2d.h"
#include "geometry/figures/point_runs.h"

namespace {

constexpr uint32_t kUsualClassCount = 1001;
uint32_t radiusClassCount = kUsualClassCount;

// Selection tests chords, and a script can't zoom in to get finer ones.
constexpr double kCoarsestSamplingStep = 5;

double chordHeight(double radius, double stepDegrees) {
  // Half the step's angle gives the gap between chord and arc: 5 degrees at radius 100 leave about
  // 0.095.
  return radius * (1 - std::cos(stepDegrees * kgeTurn / 720));
}

bool isNoRadius(double radius) { return QvT::IsZero(radius, 1e-10); }

double largerRadius(const KyGeEllipArc2d& ellipse) {
  return std::max(ellipse.majorRadius(), ellipse.minorRadius());
}

double sizeOf(const KyGeCurve2d& curve) {
  KyGePoint2d min, max;
  curve.orthoBoundBlock().getMinMaxPoints(min, max);
  return std::max(max.x - min.x, max.y - min.y);
}

QvDisplayArc counterClockwise(const KyGeCircArc2d& arc) {
  // A sweep within 1e-6 of a turn is made a full circle, so that rounding leaves no gap; it then
  // starts at angle 0. The direction is lost here, and disperseArcForHatch restores it by
  // reversing the points.
  if (QvT::IsEqual(arc.endAng() - arc.startAng(), kgeTurn, 1e-6))
    return QvDisplayArc::circle(arc.center(), arc.radius());
  double start, end;
  arc.getAbsoluteAngles(start, end);
  return QvDisplayArc::between(arc.center(), arc.radius(), start, end);
}

void sampleWithoutSpikes(const KyGeCurve2d& curve, double tolerance, KyArray<KyGePoint2d>& points) {
  // Gathered apart from the caller's points, so that the indices below count from this curve's own
  // first sample.
  KyArray<KyGePoint2d> samples;
  KyArray<double> params;
  curve.getSamplePoints(tolerance, samples, params);
  if (samples.length() >= 5) {
    trimSampleEndSpike(samples.length() - 4, samples, params);
    trimSampleEndSpike(0, samples, params);
  }
  points.appendAll(samples);
}

}  // namespace

GraphUnitOptTempSetDisperseCircleMaxRadius::GraphUnitOptTempSetDisperseCircleMaxRadius(uint32_t classCount) {
  // A count of 1 leaves class 0 alone, and one above the usual count has no effect.
  radiusClassCount = std::clamp(classCount, 1u, kUsualClassCount);
}
GraphUnitOptTempSetDisperseCircleMaxRadius::~GraphUnitOptTempSetDisperseCircleMaxRadius() {
  radiusClassCount = kUsualClassCount;
}

int16_t stepOfRadiusClass(uint32_t radiusClass) {
  constexpr std::pair<uint32_t, int16_t> kStepsUpTo[] = {{0, 45},  {5, 30},  {20, 18}, {35, 15}, {60, 10},
                                                         {140, 9}, {351, 6}, {486, 5}, {590, 3}, {997, 2}};
  // The first entry that reaches the class is taken, so the entries have to ascend: class 21 is
  // past 20 and gets 15 degrees.
  for (const auto& [lastClass, step] : kStepsUpTo) {
    if (radiusClass <= lastClass) return step;
  }
  return 1;
}

int32_t GraphUnitOpt::CalcRadiusClass(double radius) const {
  const KernelData& kernel = getKernelData();
  const double value =
      viewData.DlongToVlong(radius) * 1.2 * kernel.dispersionFactor + kernel.levelOfDetailBias;
  // The limit is applied before the cast, so a huge value ends in the top class instead of
  // overflowing; zero, negative and NaN values give class 0.
  return value > 0 ? static_cast<int32_t>(std::min<double>(value, radiusClassCount - 1)) : 0;
}

double GraphUnitOpt::samplingStep(double radius) const {
  // Class 120 would allow 9 degrees but gets 5; classes beyond 486 go finer than that.
  return std::min<double>(stepOfRadiusClass(CalcRadiusClass(radius)), kCoarsestSamplingStep);
}

double GraphUnitOpt::CalcDisperseApproxEps(double radius) const {
  // Without a radius the tolerance is that of a circle of one pixel's radius cut at 45 degrees,
  // about 0.076 pixels.
  return radius > 0 ? chordHeight(radius, samplingStep(radius))
                    : chordHeight(unitsPerPixel, stepOfRadiusClass(0));
}

bool GraphUnitOpt::DisperseArc(const KyGeCircArc2d& arc, KyArray<KyGePoint2d>& points, KyGePoint2d& min,
                               KyGePoint2d& max, double scale, double step) const {
  // The scale affects the choice of the step and not the points, and a positive step from the
  // caller overrules it.
  if (!disperseArcForHatch(arc, points, step > 0 ? step : samplingStep(arc.radius() * scale))) {
    points.append(min = max = arc.center());
    return true;
  }
  const QvRect box = counterClockwise(arc).box();
  min = box.min();
  max = box.max();
  return true;
}

bool GraphUnitOpt::DisperseArc3Points(const KyGePoint2d& start, const KyGePoint2d& end, double bulge,
                                      KyArray<KyGePoint2d>& points, KyGePoint2d& min, KyGePoint2d& max,
                                      double step) const {
  return DisperseArc(KyGeCircArc2d(start, end, bulge, false), points, min, max, 1, step);
}

bool GraphUnitOpt::DisperseCircle(const KyGePoint2d& center, double radius, KyArray<KyGePoint2d>& points,
                                  KyGePoint2d& min, KyGePoint2d& max, uint32_t radiusClass) const {
  if (radiusClass == kClassOfRadius) radiusClass = CalcRadiusClass(radius);
  min = center - KyGeVector2d(radius, radius);
  max = center + KyGeVector2d(radius, radius);
  std::vector<KyGePoint2d> chords;
  appendChords(QvDisplayArc::circle(center, radius),
               std::min<double>(stepOfRadiusClass(radiusClass), kCoarsestSamplingStep), QvChords::kDispersed,
               chords);
  points.appendAll(chords);
  return !points.isEmpty();
}

bool GraphUnitOpt::DisperseEllipse(const KyGeEllipArc2d& ellipse, KyArray<KyGePoint2d>& points,
                                   KyGePoint2d& min, KyGePoint2d& max, double radius) const {
  std::vector<KyGePoint2d> samples;
  SampleEllipseArc(ellipse, samples, radius);
  points.appendAll(samples);
  ellipse.orthoBoundBlock().getMinMaxPoints(min, max);
  if (samples.size() == 1) min = max = samples[0];
  return true;
}

bool GraphUnitOpt::SampleEllipseArc(const KyGeEllipArc2d& ellipse, std::vector<KyGePoint2d>& points,
                                    double radius) const {
  if (radius <= 0) radius = largerRadius(ellipse);
  if (isNoRadius(radius)) {
    points.push_back(ellipse.center());
  } else {
    // The radius argument picks the step alone; the height of the chord comes from the ellipse's
    // own size.
    ellipse.getSamplePoints(chordHeight(largerRadius(ellipse), samplingStep(radius)), points);
  }
  return true;
}

bool GraphUnitOpt::DisperseCurve(const KyGeCurve2d& curve, KyArray<KyGePoint2d>& points, KyGePoint2d& min,
                                 KyGePoint2d& max) const {
  curve.orthoBoundBlock().getMinMaxPoints(min, max);
  // The longer side of the box stands in for a radius, so the box has to be found first.
  sampleWithoutSpikes(curve, CalcDisperseApproxEps(std::max(max.x - min.x, max.y - min.y)), points);
  return true;
}

double samplingWorkOf(const KyGeNurbCurve2d& spline) {
  // The estimate grows with the square of the order: a cubic with 10 control points counts 2 * 4 *
  // 4 * 10 = 320.
  const double order = spline.kernelCurve().curve3d().degree() + 1;
  return 2 * order * order * spline.numControlPoints();
}

bool disperseArcForHatch(const KyGeCircArc2d& arc, KyArray<KyGePoint2d>& points, double step) {
  // Nothing is appended in this case; DisperseArc answers it by adding the centre itself.
  if (isNoRadius(arc.radius())) return false;
  std::vector<KyGePoint2d> chords;
  appendChords(counterClockwise(arc), step, QvChords::kDispersed, chords);
  if (arc.isClockWise()) std::reverse(chords.begin(), chords.end());
  points.appendAll(chords);
  return true;
}

bool disperseEllipseForHatch(const KyGeEllipArc2d& ellipse, KyArray<KyGePoint2d>& points, double step) {
  KyArray<double> params;
  ellipse.getSamplePoints(chordHeight(largerRadius(ellipse), step), points, params);
  return true;
}

bool disperseCurveForHatch(const KyGeCurve2d& curve, KyArray<KyGePoint2d>& points, double step) {
  // The size is that of the curve itself, so the samples don't depend on the zoom.
  sampleWithoutSpikes(curve, chordHeight(sizeOf(curve), step), points);
  return true;
}
