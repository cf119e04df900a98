#pragma once

#include <cstdint>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"

class KyGeNurbCurve2d;

// How finely curves become chords. The radius of a circle in pixels gives its class, and the class the angle
// of its chords: the larger a circle looks, the smaller that is. The class depends on the view, so it is
// asked of `GraphUnitOpt`.

// Sets for a scope how many classes of radii there are, and so how fine chords can get. Its end makes them
// 1001 again, whatever they were before.
class GraphUnitOptTempSetDisperseCircleMaxRadius {
 public:
  explicit GraphUnitOptTempSetDisperseCircleMaxRadius(uint32_t classCount);
  ~GraphUnitOptTempSetDisperseCircleMaxRadius();
  GraphUnitOptTempSetDisperseCircleMaxRadius(const GraphUnitOptTempSetDisperseCircleMaxRadius&) = delete;
  GraphUnitOptTempSetDisperseCircleMaxRadius& operator=(const GraphUnitOptTempSetDisperseCircleMaxRadius&) =
      delete;
};

// The angle of one chord, in degrees: from 45 for the smallest class to 1.
int16_t stepOfRadiusClass(uint32_t radiusClass);

// The work of sampling a spline, in the steps of `GraphUnitOpt::countWork`. It is there however few points
// come of it.
double samplingWorkOf(const KyGeNurbCurve2d& spline);

// Append the points of a curve, cut as finely as a circle of its size with chords of `step` degrees. False
// only for an arc without radius.
bool disperseArcForHatch(const KyGeCircArc2d& arc, KyArray<KyGePoint2d>& points, double step);
bool disperseEllipseForHatch(const KyGeEllipArc2d& ellipse, KyArray<KyGePoint2d>& points, double step);
bool disperseCurveForHatch(const KyGeCurve2d& curve, KyArray<KyGePoint2d>& points, double step);
