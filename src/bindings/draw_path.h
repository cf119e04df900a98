#pragma once

#include <map>
#include <memory>
#include <vector>

#include "entities/curves/spline.h"
#include "entities/hatches/hatch.h"
#include "entities/polylines/polyline.h"

namespace js {

struct QvDrawPathVertex {
  KyGePoint2d point;
  double startWidth, endWidth, bulge;
};

struct QvDrawPathLoop {
  bool isOutermost;
  std::vector<QvDrawPathVertex> vertices;
};

// A line of a pattern. Its offset counts along the line and across it.
using QvDrawPatternLine = QvCodeHatch::HatchPatternLine;

// A figure that a script records point by point, the loops that it has put aside, and its patterns by name.
class QvDrawPathData {
 public:
  static constexpr double kNoWidth = KyDbPolyline::kNoOwnWidth;

  // Begins a new figure at the point, and drops the one so far.
  void moveTo(const KyGePoint3d& point, double startWidth, double endWidth, double bulge);
  void lineTo(const KyGePoint3d& point, double startWidth, double endWidth, double bulge);
  void makeClosed() { isClosed_ = true; }
  // Puts a figure that encloses something aside, as a loop of the next hatch.
  void makeExclude(bool isOutermost);
  // A list of lines, each a list of angle in degrees, base point, offset and dashes. False when the name is
  // taken or either text is empty. A definition without any such line leaves the name free.
  bool addPatternDefinition(const QvStringA& name, const QvStringA& definition);

  // Whether all coordinates, widths and bulges are finite numbers.
  bool isSomewhere() const;
  void clear();

  // An entity from what was recorded. Each of these uses up the figure and the loops; when it answers null,
  // they stay.

  // The width is that of vertices that have none.
  std::unique_ptr<KyDbPolyline> toPolyline(double constantWidth);
  std::unique_ptr<KyDbSpline> toSpline();
  // The hatch is solid unless there is a pattern of that name. A hatch that is given gets only the pattern.
  std::unique_ptr<KyDbHatch> toHatch(const QvStringA& patternName, double scale,
                                     std::unique_ptr<KyDbHatch> hatch = nullptr);

 private:
  void dropFigure();

  std::vector<QvDrawPathVertex> figure_;  // keeps its room from one to the next
  bool isClosed_ = false;
  std::vector<QvDrawPathLoop> loops_;
  std::map<QvStringA, std::vector<QvDrawPatternLine>> patterns_;
};

}  // namespace js
