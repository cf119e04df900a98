/*
 * Builds hatch boundaries for tests, from single boxes up to one hatch with all its settings
 * filled in. The helpers build on each other: cornersOf gives appendBox its outline, and
 * appendEveryEdge makes the first loop of fullHatch, so a change to its edges also changes what
 * fullHatch returns.
 */
#pragma once

#include <memory>

#include "entities/hatches/hatch.h"

// Hatches for tests.

inline KyArray<KyGePoint2d> cornersOf(double x1, double y1, double x2, double y2) {
  return {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}};
}

inline void appendBox(KyDbHatch& hatch, double x1, double y1, double x2, double y2, int32_t type = 0) {
  hatch.appendLoop(type, cornersOf(x1, y1, x2, y2), KyArray<double>());
}

// Within the box from (0, 0) to (13, 10): a line, an arc, an ellipse and a spline, counter-clockwise.
inline void appendEveryEdge(KyDbHatch& hatch, int32_t type = QvCodeHatch::kLoopExternal) {
  constexpr double kHalfTurn = kgeTurn / 2;
  auto* spline = new KyGeNurbCurve2d;
  // Four control points of degree 3 need 4 + 3 + 1 = 8 knots. The end knots are repeated four
  // times, so the curve starts at (0, 6) and ends at (0, 0).
  spline->set(3, {0, 0, 0, 0, 1, 1, 1, 1}, {{0, 6}, {3, 4}, {1, 2}, {0, 0}}, {1, 2, 1, 1}, false);
  // Each edge starts where the one before it ends: (0, 0), (10, 0), (10, 6), (0, 6) and back. The
  // numbers at the end give the kinds of the edges in the same order.
  hatch.appendLoop(type,
                   {new KyGeLineSeg2d(KyGePoint2d(0, 0), KyGePoint2d(10, 0)),
                    new KyGeCircArc2d({10, 3}, 3, 0, kHalfTurn, {0, -1}),
                    new KyGeEllipArc2d({5, 6}, {1, 0}, {0, 1}, 5, 4, 0, kHalfTurn), spline},
                   {1, 2, 3, 4});
}

// With something other than the default in every field. Its islands are a polyline with a bulge and a
// clockwise circle.
inline std::unique_ptr<KyDbHatch> fullHatch() {
  auto hatch = std::make_unique<KyDbHatch>();
  appendEveryEdge(*hatch);
  hatch->appendLoop(QvCodeHatch::kLoopOutermost, {{4, 2}, {7, 2}, {6, 5}}, {0.5, 0, -0.25});
  hatch->appendLoop(QvCodeHatch::kLoopOutermost,
                    {new KyGeCircArc2d({10, 3}, 1.5, 1, 1 + kgeTurn, {1, 0}, true)}, {2});
  hatch->setPattern(KyDbHatch::kCustomDefined, "BRICK");
  // A dash, a gap, a dot and a gap. The next definition has no dashes, so its lines are unbroken.
  hatch->addPatternDefinition(0.5, 0.1, 0.2, 0.25, 0.75, {0.5, -0.25, 0, -0.25});
  hatch->addPatternDefinition(2, 0, 0, 1, 0.5, KyArray<double>());
  hatch->setPatternAngle(0.25);
  hatch->setPatternScale(2);
  hatch->setPatternSpace(3);
  hatch->setPatternDouble(true);
  hatch->setHatchStyle(KyDbHatch::kOuter);
  hatch->setGradient(KyDbHatch::kUserDefinedGradient, "CURVED");
  hatch->setGradientAngle(0.75);
  hatch->setGradientShift(0.5);
  hatch->setShadeTintValue(0.125);
  hatch->setGradientOneColorMode(true);
  KyCmColor color;
  color.setRGB(10, 20, 30);
  hatch->setGradientColors({color, color}, {0, 1});
  hatch->setPixelSize(4);
  hatch->setMaterialFile("brick.png");
  hatch->setElevation(5);
  return hatch;
}
