/*
 * Turns the segments of a polyline into lines, arcs and filled quads in a graph unit. Drawing
 * starts by settling the plane and whether vertices keep their own heights; then one object walks
 * the segments in order. Thin straight segments wait in a run, which is flushed before a wide or
 * curved one is drawn and once more at the end. The length still ahead is counted down along the
 * way. The outline buffers are refilled for each shape, so one shape has to be handed over before
 * the next is built.
 */
#include <optional>

#include "display/appearance/build_limits.h"
#include "display/world/world_geometry.h"
#include "entities/polylines/polyline.h"
#include "entities/polylines/wide_segments.h"

// How a polyline becomes graph units.

namespace {

// One walk over the segments. Thin straight ones are gathered into runs.
class PolylineDrawing {
 public:
  // With a matrix the first vertex is read for its height, so the polyline must not be empty.
  // Without a matrix the width scale is ignored and counts as 1.
  PolylineDrawing(const KyDbPolylineImp& polyline, GraphUnitOpt& options, const KyGeMatrix3d* matrix,
                  bool arcsStayArcs, double widthScale, bool keepsHeights)
      : polyline_(polyline),
        options_(options),
        matrix_(matrix),
        arcsStayArcs_(arcsStayArcs),
        keepsHeights_(keepsHeights),
        widthScale_(matrix ? widthScale : 1) {
    if (matrix) {
      const KyGeVector3d height(0, 0, polyline.vertices().front().point.z);
      atHeight_ = kgeMatrixProduct3d(*matrix, KyGeMatrix3d::translation(height));
      plane_ = atHeight_->convertToLocalXYPlane();
    }
    // Texts and shapes of a linetype ask whether there is room left for them.
    if (keepsHeights || options.displayParam->elements.empty()) return;
    // The sum stays 0 for solid lines and for drawings that keep their heights, and then nothing
    // is counted down in `draw`.
    polyline.forEachSegment([this](const QvPolylineSegment& segment) { remaining_ += segment.length(); });
  }

  void draw() {
    options_.countWork(polyline_.numVerts());
    polyline_.forEachSegment([this](const QvPolylineSegment& segment) {
      drawSegment(segment);
      // Subtracted after drawing, so a segment sees its own length as still available. With
      // lengths 3, 4 and 5 the segments see 12, 9 and 5.
      if (remaining_ > 0) remaining_ -= segment.length();
    });
    // A run holds only the start points of its segments, so the last end point has to be supplied
    // here. On a closed polyline that is the first vertex again.
    endRunAt(polyline_.isClosed() ? polyline_.vertices().front() : polyline_.vertices().back());
  }

 private:
  // The center of a flatter arc lies so far away that its ends are less exact than its chord.
  static bool isArc(const QvPolylineSegment& segment) { return std::abs(segment.from.bulge) > 1e-8; }
  static bool isFinite(const QvPolylineSegment& segment) {
    const QvPolylineVertex& from = segment.from;
    // One sum tests everything at once: a NaN or infinity in a coordinate, the bulge or a width
    // makes the whole sum non-finite.
    return std::isfinite(from.place().distanceTo(segment.to.place()) * (1 + from.bulge * from.bulge) +
                         from.startWidth + from.endWidth);
  }

  KyGePoint3d placed(const QvPolylineVertex& vertex) const {
    return matrix_ ? *matrix_ * vertex.point : vertex.point;
  }
  const KyGeMatrix2d* plane() const { return matrix_ ? &plane_ : nullptr; }
  bool isDashed() const { return options_.IsLinetypePatternVisible(1) && canAddPolylineLinetypeSegments(); }
  // Each segment begins its pattern anew. The first dash turns the corner before it, but a dot doesn't.
  bool turnsCorners() const {
    if (!isDashed()) return true;
    constexpr double kDot = 1e-5;
    const CDisplayParam& pattern = *options_.displayParam;
    // A pattern that opens with a gap, given as a negative length, also leaves the corner alone.
    return (pattern.dashes.empty() ? pattern.elements.front().length : pattern.dashes.front()) > kDot;
  }

  void drawSegment(const QvPolylineSegment& segment) {
    const bool isWide = segment.from.hasWidths() && canAddPolylineLinetypeSegments2();
    if (!isWide && !isArc(segment)) return addToRun(segment.from);
    // This comes before the finiteness test, so a broken segment leaves a gap and the run before
    // it is still drawn up to its start.
    endRunAt(segment.from);
    if (isWide) addPolylineLinetypeCount2(1);
    if (!isFinite(segment)) return;
    // Solid straight segments are left out because `drawWideLine` gets their corner together with
    // the outline.
    if (isWide && (isArc(segment) || isDashed()) && turnsCorners() &&
        buildWideCorner(polyline_, segment, plane(), corner_))
      addArea(corner_, segment.from.endWidth * widthScale_);
    if (!isArc(segment)) {
      // Only wide segments get this far without being arcs. One of no length may yield no outline,
      // and a dot then keeps it visible.
      if (!drawWideLine(segment) && segment.from.point == segment.to.point) drawDot(segment.from);
    } else if (segment.hasEqualEnds()) {
      drawDot(segment.from);
    } else if (const KyGeCircArc2d arc = arcOf(segment); !isWide || drawWideArc(segment, arc)) {
      drawThinArc(arc);
    }
  }

  void addToRun(const QvPolylineVertex& vertex) {
    if (keepsHeights_) {
      runInSpace_.push_back(placed(vertex));
    } else {
      // One more than the vertices, because a closed polyline repeats its first: four vertices can
      // make a run of five points. Clearing keeps the memory, so this happens once per drawing.
      if (run_.capacity() == 0) run_.reserve(polyline_.numVerts() + 1);
      run_.push_back(placed(vertex).convertXYPlanar2d());
    }
  }

  void endRunAt(const QvPolylineVertex& vertex) {
    // Wide or curved segments in a row each call this, and only the first of them finds a run.
    // Past this line the run has at least two points once the end is added.
    if (run_.empty() && runInSpace_.empty()) return;
    addToRun(vertex);
    if (run_.size() == 2) options_.AddLine2d(run_[0], run_[1]);
    if (run_.size() > 2) options_.AddLines(run_, true, false);
    if (runInSpace_.size() == 2) options_.AddLine(runInSpace_[0], runInSpace_[1]);
    if (runInSpace_.size() > 2) options_.AddPolylinePoints(runInSpace_);
    run_.clear();
    runInSpace_.clear();
  }

  void drawDot(const QvPolylineVertex& vertex) { options_.AddLine(placed(vertex), placed(vertex)); }

  void drawThinArc(const KyGeCircArc2d& arc) {
    double start, end;
    arc.getAbsoluteAngles(start, end);
    KyGiWorldGeometryImp::ImpArc(arc.center(), arc.radius(), start, end, &options_,
                                 atHeight_ ? &*atHeight_ : nullptr, arcsStayArcs_, widthScale_, remaining_);
  }

  // Whether its center line is still to be drawn.
  bool drawWideArc(const QvPolylineSegment& segment, const KyGeCircArc2d& arc) {
    const double startWidth = segment.from.startWidth, endWidth = segment.from.endWidth;
    const double tolerance = options_.CalcDisperseApproxEps(arc.radius());
    const double width = std::max(startWidth, endWidth) * widthScale_;
    if (isDashed()) {
      QvWideDashes dashes;
      if (buildDashedWideArc(arc, startWidth, endWidth, tolerance, *options_.displayParam, plane(),
                             remaining_, dashes)) {
        addDashes(dashes, width);
      }
      // The dashes replace the center line, so even when none were built nothing more is drawn for
      // this arc.
      return false;
    }
    for (const bool isBeyond : {false, true}) {
      if (buildWideArcOutline(arc, startWidth, endWidth, tolerance, plane(), isBeyond, outline_))
        addArea(outline_, width);
    }
    return true;
  }

  bool drawWideLine(const QvPolylineSegment& segment) {
    const QvPolylineVertex &from = segment.from, &to = segment.to;
    const double width = std::max(from.startWidth, from.endWidth) * widthScale_;
    if (isDashed()) {
      QvWideDashes dashes;
      // `addDashes` always returns true, so the result tells whether any dashes were built.
      return buildDashedWideLine(from.place(), to.place(), from.startWidth, from.endWidth,
                                 *options_.displayParam, plane(), dashes) &&
             addDashes(dashes, width);
    }
    if (!buildWideLineOutline(polyline_, segment, plane(), outline_, corner_)) return false;
    options_.AddWideQuad(outline_.points, width, plane_ * from.place(), plane_ * to.place(),
                         outline_.box.min(), outline_.box.max(), true);
    if (!corner_.points.empty()) addArea(corner_, width);
    return true;
  }

  void addArea(const QvWideOutline& area, double width) {
    options_.AddWideQuad(area.points, width, {}, {}, area.box.min(), area.box.max(), false);
  }

  bool addDashes(QvWideDashes& dashes, double width) {
    options_.AddWideLineSegment(dashes.quads, dashes.box.min(), dashes.box.max(), width,
                                std::move(dashes.strokes));
    // Only the strokes were moved from, so the quads can still be counted here.
    addPolylineLinetypeCount(dashes.quads.size());
    return true;
  }

  const KyDbPolylineImp& polyline_;
  GraphUnitOpt& options_;
  const KyGeMatrix3d* const matrix_;
  const bool arcsStayArcs_, keepsHeights_;
  const double widthScale_;
  // Arcs and widths lie in the plane of the first vertex.
  std::optional<KyGeMatrix3d> atHeight_;
  KyGeMatrix2d plane_;

  double remaining_ = 0;
  std::vector<KyGePoint2d> run_;
  std::vector<KyGePoint3d> runInSpace_;
  QvWideOutline outline_, corner_;
};

}  // namespace

bool KyDbPolyline::worldDraw(KyGiWorldDraw* draw) { return draw->geometry().pline(*this); }

void KyDbPolylineImp::drawPline(KyGiWorldDraw* draw, GraphUnitOpt* options, bool flag,
                                const KyGeMatrix3d* ecs, bool arcsStayArcs, double widthScale) const {
  if (numVerts() < 2) return;
  std::optional<KyGeMatrix3d> tilted;
  if (normal() != KyGeVector3d::kZAxis) {
    const KyGeMatrix3d plane = KyGeMatrix3d::planeToWorld(normal());
    // The plane of the polyline is applied first and the caller's matrix after it. `tilted` is
    // declared outside the block because `ecs` points into it until the drawing is done.
    ecs = &tilted.emplace(ecs ? kgeMatrixProduct3d(*ecs, plane) : plane);
  }
  if (unitInsertionMode == QvUnitInsertion::kStaticOnly) {
    return drawPline3d(draw, options, flag, ecs, arcsStayArcs, widthScale);
  }
  PolylineDrawing(*this, *options, ecs, arcsStayArcs, widthScale, false).draw();
}

void KyDbPolylineImp::drawPline3d(KyGiWorldDraw*, GraphUnitOpt* options, bool, const KyGeMatrix3d* matrix,
                                  bool arcsStayArcs, double widthScale) const {
  // The count is checked again because this can be called without going through `drawPline`.
  if (numVerts() >= 2) PolylineDrawing(*this, *options, matrix, arcsStayArcs, widthScale, true).draw();
}

bool KyGiGeometry::pline(const KyDbPolyline& entity, uint32_t first, uint32_t count, bool flag) {
  return pline(*entity.getKyDbPolylineImp(), first, count, flag);
}
