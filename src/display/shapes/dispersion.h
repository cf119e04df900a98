#pragma once

#include <cstdint>

#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"

class KyGeNurbCurve2d;

// How finely curves become chords. What depends on the view is asked of `GraphUnitOpt`.

// Sets for a scope how many classes of radii there are. Its end makes them 1001 again, whatever they were.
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

// What sampling it takes, in the steps of `GraphUnitOpt::countWork`, however few points come of it.
double samplingWorkOf(const KyGeNurbCurve2d& spline);

// With a given step in degrees. They append. False for an arc without radius.
bool disperseArcForHatch(const KyGeCircArc2d& arc, KyArray<KyGePoint2d>& points, double step);
bool disperseEllipseForHatch(const KyGeEllipArc2d& ellipse, KyArray<KyGePoint2d>& points, double step);
bool disperseCurveForHatch(const KyGeCurve2d& curve, KyArray<KyGePoint2d>& points, double step);
