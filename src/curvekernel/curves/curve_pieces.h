#pragma once

#include <array>

#include "curvekernel/curves/base_curve.h"
#include "geometry/figures/curve_boxes.h"
#include "geometry/nurbs/bezier.h"

class QvBaseEllipArc;

// A piece of a curve, seen from above, with control points. The piece lies within their hull, and when it is
// halved the hulls of both parts are smaller.
struct QvCurvePiece {
  static constexpr int kMostPoints = 10;

  // The parameters of its ends on the whole curve.
  double from, to;
  int count;
  // How often the curve was halved for it.
  int halvings = 0;
  // The parameters are angles.
  bool isArc = false;
  std::array<KgeWeightedPoint, kMostPoints> weighted;

  // What follows is made by `measure`.
  std::array<KyGePoint2d, kMostPoints> points;
  // The direction from the first to the last point, of length 1 or 0.
  KyGeVector2d along;
  // How far any point lies from the first one, and from the line through the first and the last.
  double size, width;
  // Whether the piece never turns back on its way from the first to the last point.
  bool isForward;

  void measure();
  // Cuts the piece at the middle of its parameters.
  void halve(QvCurvePiece& left, QvCurvePiece& right) const;
  std::span<const KyGePoint2d> hull() const { return {points.data(), static_cast<size_t>(count)}; }

 private:
  void evenWeights();
};

// All pieces of a curve, with a tree of their boxes.
struct QvCurvePieces {
  // Cuts a curve into pieces: a straight one without ends only as far as it can reach into `window`. No
  // pieces for one that can't be evaluated.
  explicit QvCurvePieces(const QvBaseCurve& curve, const KgeBox2d* window = nullptr);

  std::vector<QvCurvePiece> pieces;
  QvCurveBoxes boxes;
  KgeBox2d box;
  // The size of a piece, on average.
  double size = 0;
  // How far the curve may leave its pieces: not at all unless it had to be sampled.
  double margin = 0;

 private:
  QvCurvePiece& add(double from, double to, int count);
  void addStraight(double from, double to, const KyGePoint3d& start, const KyGePoint3d& end);
  void addLine(const QvBaseGeoLine& line, const KgeBox2d* window);
  void addArc(const QvBaseEllipArc& arc);
  void addNurbs(const KgeNurbsView& curve, double from, double to);
  void addSamples(const QvBaseCurve& curve);
};
