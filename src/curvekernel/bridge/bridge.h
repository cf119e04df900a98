#pragma once

#include "curvekernel/curves/curve_wrapper.h"
#include "curvekernel/curves/nurbs.h"
#include "curvekernel/polylines/polyline.h"
#include "geometry/curves/nurbs_curve2d.h"

// The way between the public curves, which hold what a drawing stores, and this kernel, which does the hard
// work on them. Arrays are appended to. A NURBS comes across only up to 1,640 control points and degree 9.
class QvBaseExQvGeo {
 public:
  using Wrapped = std::unique_ptr<KoGeCurve2d>;
  using Points2d = KyArray<KyGePoint2d>;
  using Points3d = KyArray<KyGePoint3d>;

  // Segments, arcs and elliptical arcs; null for any other curve. A circular arc comes out counter-clockwise,
  // with angles from the X axis for its parameters.
  static QvCurvePtr KyGeCurve2dToTolvoGeo(const KyGeCurve2d* curve);
  static Wrapped KyGeCurve2dToKoGe(const KyGeCurve2d* curve);
  static Wrapped KyGeCurve2dToKoGe(const KyGePolyline2d* polyline);
  // Null for any curve but a NURBS.
  static Wrapped KyGeNurbCurve2dToKoGe(const KyGeCurve2d* curve);
  // Whichever of the two fits.
  static Wrapped NromalKyGeCurve2dToKoGe(const KyGeCurve2d* curve);
  // The public spline of a kernel curve. It always has weights.
  static std::unique_ptr<KyGeNurbCurve2d> KoGeToKyGeNurbCurve2d(const QvBaseNurbsCurve* curve);
  // Wants four knots more than points, whatever the degree; so do the samplers of NURBS below.
  static QvNurbsPtr CreateNurbs(int degree, const Points3d& points, const KyArray<double>& knots,
                                const KyArray<double>& weights);

  // Where two curves meet. False, with nothing appended, when they don't.
  static bool Curve2dIntersect(const KoGeCurve2d* a, const KoGeCurve2d* b, Points3d& points,
                               KyArray<double>& paramsA, KyArray<double>& paramsB);
  // A place where the tangent runs through `point`. The search begins near `hint`, or else in the middle.
  static bool GetTangentPoint(const KyGeCurve2d* curve, const KyGePoint3d& point, KyGePoint3d& tangentPoint,
                              double& param, const KyGePoint3d* hint = nullptr);
  // The offset of a spline, on the side of a point; the sign of the distance doesn't count. The caller owns
  // `offset`, which is null after a failure.
  static bool KyGeNurbCurve2dOffset(const KyGeNurbCurve2d* curve, double distance,
                                    const KyGePoint3d& sidePoint, KyGeNurbCurve2d*& offset, double tolerance);
  // Where a spline crosses itself: each crossing twice, by rising parameter. Answers whether `points` holds
  // any.
  static bool KyGeNurbCurve2dSelfIntersect(const KyGeNurbCurve2d* curve, Points3d& points,
                                           KyArray<double>& params);
  // Cuts a spline of any size. The caller owns the pieces.
  static void KyGeNurbCurve2dSplitCurves(const KyGeNurbCurve2d* curve, const KyArray<double>& params,
                                         std::vector<KyGeNurbCurve2d*>& pieces);

  // Sample a curve. `points` is emptied first.
  static bool GetCurveSample(double from, double to, const KoGeCurve2d* curve, double tolerance,
                             Points2d& points, KyArray<double>& params);
  static bool GetCurveSample(const KoGeCurve2d* curve, double tolerance, Points2d& points,
                             KyArray<double>& params);
  static bool GetNurbSamplePoints(int degree, bool, const Points3d& controlPoints,
                                  const KyArray<double>& knots, const KyArray<double>& weights,
                                  double tolerance, Points2d& points, KyArray<double>& params);
  static bool GetNurbSampleExtents(int degree, const Points3d& controlPoints, const KyArray<double>& knots,
                                   const KyArray<double>& weights, KyGePoint2d& min, KyGePoint2d& max);

  // The spline with these control points, see `qvBaseBuildControlPolygonSpline`; it always has four knots
  // more than points.
  static bool GetBezierSpline(const Points2d& points, Points3d& controlPoints, KyArray<double>& knots);
  // A cubic through the points, whatever the degree, with the lengths of the chords for its parameter. It
  // takes the place of what the arrays held. Points within the tolerance of the one before are left out; from
  // 2 to 1,638 must remain. An end without a tangent doesn't bend. With `periodicTangents` both are that of
  // the closed curve.
  static bool GetFittingSpline(int degree, const Points3d& fitPoints, double tolerance,
                               KyGeVector3d startTangent, KyGeVector3d endTangent, bool periodicTangents,
                               Points3d& controlPoints, KyArray<double>& knots);
};

// Makes a kernel curve. Only one knot more than there are points is read: the others must repeat them.
int qvBaseBuildNurbs(int degree, const KyArray<double>& knots, const KyArray<KyGePoint3d>& controlPoints,
                     const KyArray<double>& weights, QvNurbsPtr* out);
inline int splineToQvBaseNurbs(int degree, const KyArray<double>& knots,
                               const KyArray<KyGePoint3d>& controlPoints, const KyArray<double>& weights,
                               QvNurbsPtr* out) {
  return qvBaseBuildNurbs(degree, knots, controlPoints, weights, out);
}
// The spline of a control polygon, with even knots: a cubic, or a quadratic over three points; periodic when
// the last point repeats the first. `option` must be above 0 and counts for nothing else.
int qvBaseBuildControlPolygonSpline(int count, const KyGePoint3d* points, int option, QvNurbsPtr* out);

// Appends where a segment crosses a circle: two points at most. False when it appends none.
bool intersectLineSegWithCircle(const KyGePoint2d& start, const KyGePoint2d& end, const KyGePoint2d& center,
                                double radius, KyArray<KyGePoint3d>& points);

// Lets public splines be fitted through points from then on.
void installCurveAlgorithms();
