#pragma once

#include <vector>

#include "database/values/filer.h"
#include "geometry/curves/arc2d.h"
#include "geometry/curves/ellipse2d.h"
#include "geometry/curves/line2d.h"
#include "geometry/curves/nurbs_curve2d.h"
#include "geometry/figures/bulge_segment.h"

// An edge of a hatch's loop. It owns its curve, unless its type is none of the four that hatches know.
class KyDbHatchEdge {
 public:
  enum Type : int32_t { kLine = 1, kCircularArc = 2, kEllipticArc = 3, kSpline = 4 };

  // Whether the curve is there, and of the class that the type names.
  static bool fits(int32_t type, const KyGeCurve2d* curve);
  // Takes over a curve that fits, or a copy of it when it belongs to an edge already.
  static KyDbHatchEdge adopting(int32_t type, KyGeCurve2d* curve);
  KyDbHatchEdge(int32_t type, std::unique_ptr<KyGeCurve2d> curve) : type_(type), curve_(curve.release()) {}
  KyDbHatchEdge(KyDbHatchEdge&& other) noexcept;
  KyDbHatchEdge& operator=(KyDbHatchEdge&& other) noexcept;
  ~KyDbHatchEdge();

  int32_t type() const { return type_; }
  bool isKnown() const { return kLine <= type_ && type_ <= kSpline; }
  KyGeCurve2d* curve() const { return curve_; }
  // The curve for a caller, who may hand it back to any hatch.
  KyGeCurve2d* lend() const;
  // Lets go of the curve.
  void release();

  // Calls `take` with the curve as its own class; not at all for an unknown type.
  template <class Take>
  void visit(Take&& take) const {
    if (type_ == kLine) take(*static_cast<const KyGeLineSeg2d*>(curve_));
    if (type_ == kCircularArc) take(*static_cast<const KyGeCircArc2d*>(curve_));
    if (type_ == kEllipticArc) take(*static_cast<const KyGeEllipArc2d*>(curve_));
    if (type_ == kSpline) take(*static_cast<const KyGeNurbCurve2d*>(curve_));
  }

 private:
  int32_t type_;
  KyGeCurve2d* curve_;
};

// An arc with its angles counted from the X axis, as records hold it.
KyGeCircArc2d countedFromXAxis(const KyGeCircArc2d& arc);

// One boundary of a hatch: a closed polyline, or edges.
struct KyDbHatchLoopRecord {
  enum DataType : int8_t { kPolylineForm = 1, kEdgeForm = 2, kNoLoop = 3 };
  struct Vertex {
    KyGePoint2d point;
    double bulge = 0;  // of the span to the next one
  };

  DataType dataType = kPolylineForm;
  uint8_t loopType = 0;  // of `QvCodeHatch::LoopFlag`
  std::vector<Vertex> vertices;
  std::vector<KyDbHatchEdge> edges;

  bool has(uint32_t flags) const { return (loopType & flags) != 0; }
  // False when a number is none, or beyond 1e15. Such a loop is stored, and otherwise left out.
  bool isUsable() const;
  // Where the matrix makes ellipses of arcs, the loop gets edges, which can hold them.
  void transformBy(const KyGeMatrix2d& matrix);
  void makeArcsElliptic();

  // Calls `take` with the curve of each edge, or with a `QvBulgeSegment` for each vertex. A bulge between
  // equal points counts as none.
  template <class Take>
  void walk(Take&& take) const {
    for (const KyDbHatchEdge& edge : edges) edge.visit(take);
    for (size_t i = 0; i < vertices.size(); ++i) {
      const Vertex& vertex = vertices[i];
      const KyGePoint2d& next = vertices[i + 1 < vertices.size() ? i + 1 : 0].point;
      take(QvBulgeSegment{vertex.point, next, vertex.bulge == 0 || vertex.point == next ? 0 : vertex.bulge});
    }
  }
};

// File all loops of a hatch, and the mark after them. Reading appends; eInvalidInput for what is no loop.
Kyad::ErrorStatus dwgInHatchLoops(KyDbDwgFiler& filer, std::vector<KyDbHatchLoopRecord>& loops);
Kyad::ErrorStatus dwgOutHatchLoops(KyDbDwgFiler& filer, const std::vector<KyDbHatchLoopRecord>& loops);
