#pragma once

#include <span>
#include <unordered_set>
#include <vector>

#include "display/appearance/build_limits.h"
#include "display/builders/container_builders.h"
#include "display/shapes/dispersion.h"
#include "display/units/spatial_index.h"

struct QvDisplayHandle;
namespace QvCodeHatch {
struct HatchGLData;
}

// One dash of a wide segment.
struct WideDashQuad {
  KyGePoint2d corners[4];  // in order around it
  KyGePoint2d min, max;
  KyGePoint2d start, end;  // of its centre line
};

// Turns the primitives of one pass over a space into graph units:
//
//   1. The geometry (display/world/) calls one of the `Add` operations, for instance `AddLines`.
//   2. That lays the linetype, and has a container builder make the vertices.
//   3. `newGraphUnit` makes the unit; `addGraphUnit` gives it the vertices and puts it into the index.
//
// Coordinates are the drawing's. A primitive that is invisible, clipped away or not finite makes no unit.
class GraphUnitOpt {
 public:
  // Units that aren't for the search space don't come into the index: they go to `takeUnit`, and must be
  // released before the index is emptied.
  GraphUnitOpt(QvDisplayHandle& display, bool forSearchSpace);
  virtual ~GraphUnitOpt() = default;
  GraphUnitOpt(const GraphUnitOpt&) = delete;
  GraphUnitOpt& operator=(const GraphUnitOpt&) = delete;

  bool IsForSearchSpace() const { return forSearchSpace_; }
  // Null unless the units are for the search space.
  QvShared<QvClipPoints> NewClipPoints();
  QvShared<QvSubEntityPath> NewSubEntityPath(const std::deque<KyDbObjectId>& ids);

  // Lines.
  void AddLine(const KyGePoint3d& start, const KyGePoint3d& end);
  void AddLine2d(const KyGePoint2d& start, const KyGePoint2d& end) { AddLine(start, end); }
  // A linetype begins anew at each vertex unless `continuous`; one with texts or shapes only with `restart`.
  void AddLines(std::span<const KyGePoint2d> run, bool restart, bool continuous);
  void addLinesFromArray(const KyArray<KyGePoint2d>& run, bool restart, bool continuous) {
    AddLines({run.begin(), run.end()}, restart, continuous);
  }
  // A run that is drawn solid, whatever the linetype.
  void AddPolylinePoints(std::span<const KyGePoint3d> run);
  // A segment that selection finds, as the rising diagonal of its box, but that is never shown.
  void AddSelectLine(const KyGePoint2d& start, const KyGePoint2d& end);
  void AddPoint(const KyGePoint2d& point);
  void AddXline(const KyGePoint3d& base, const KyGeVector3d& direction, bool isRay);
  // Whether the pattern, this many times as large, is coarse enough to be laid.
  bool IsLinetypePatternVisible(double length) const;

  // Arcs, counter-clockwise. `remaining` is the length of the path from the arc's start on, if positive.
  void AddArc(const KyGePoint2d& center, double radius, double start, double end, double remaining);
  void AddCircle(const KyGePoint3d& center, double radius);

  // Areas. A box that is given with one grows to hold all of it.
  void AddWideArcSegment(const KyGePoint2d& center, double radius, double start, double end,
                         std::span<const KyGePoint2d> outline, double width, const KyGePoint2d& min,
                         const KyGePoint2d& max, bool withCentreLine);
  void AddWideLineSegment(std::span<const WideDashQuad> quads, const KyGePoint2d& min, const KyGePoint2d& max,
                          double width, StrokeRuns strokes);
  void AddWideQuad(std::span<const KyGePoint2d> outline, double width, const KyGePoint2d& start,
                   const KyGePoint2d& end, const KyGePoint2d& min, const KyGePoint2d& max,
                   bool withCentreLine);
  // The four bytes make no difference.
  void AddSolid(std::span<const FillLoopRecord> loops, const KyGePoint2d& min, const KyGePoint2d& max,
                uint8_t = 0, uint8_t = 255, uint8_t = 0, uint8_t = 0);
  // The colour is 0xRRGGBB; its top byte doesn't count.
  void AddWipeout(std::span<const KyGePoint2d> boundary, const KyGePoint2d& min, const KyGePoint2d& max,
                  uint32_t color, bool withFrame);
  void AddImage(const KyGePoint2d& position, double width, double height, double rotation, uint32_t imageId);
  // An image by its lower and its left side, which may be mirrored or slanted.
  void AddImage(const KyGePoint2d& position, const KyGeVector2d& u, const KyGeVector2d& v, uint32_t imageId);
  // Ready-made drawing data. The last two arguments are those of the container builders.
  void AddExDrawing(std::span<const QvTessellation> pieces, const KyGeMatrix3d* matrix, int32_t ownColors,
                    double width);
  void AddExDrawingSimplify(std::span<const QvSimpleTessellation> pieces, const KyGeMatrix3d* matrix,
                            int32_t colorMode, double width);

  // One unit for all lines of a hatch, and one for its fill. The box of the fill lies where its triangles do
  // before the matrix, which may be null.
  void AddHatchLines(double minX, double minY, double maxX, double maxY, LinetypeSegments segments);
  void AddHatchFill(std::span<const QvCodeHatch::HatchGLData* const> items, const KyGeMatrix3d* matrix,
                    const QvExtents& box);

  // For further builders. Ask `isVisible` before building containers.
  bool isVisible() const { return displayParam->record->isVisible; }
  // False for points that aren't all finite.
  template <class Point>
  bool accepts(std::span<const Point> points) const {
    if (areFiniteInPlane(points)) return true;
    countWork(kStepsOfAVertex * static_cast<double>(points.size()));
    return false;
  }
  // Blocks may repeat an entity without end, so there its work counts against the limit of lines even where
  // it makes no unit. A step is a few dozen instructions.
  void countWork(double steps) const;
  static constexpr double kStepsOfAVertex = 8;
  // In whole logic units; 0 unless it is positive.
  int32_t logicWidth(double width) const;
  // One unit whose box holds the containers, and `box` too. Nothing for no containers. Flags are those of
  // `QvGraphUnit`.
  void addContainers(QvVBOChain containers, uint32_t flags = 0, const QvRect& box = QvRect::nothing());
  // One unit for the containers, with exactly this box. Nothing for no containers.
  void addInBox(QvVBOChain containers, const QvRect& box, uint32_t flags = 0);
  // The strokes of a text. In blocks they have a limit of their own.
  void addText(QvVBOChain strokes, const QvRect& box);
  bool hasRoomForText() const { return !isInBlock() || canAddStrokes(); }
  // The steps of which those consist, for builders that need the unit first: make it, and then either give it
  // containers or discard it. `newGraphUnit` answers null when there is to be no unit; the other two set
  // `unit` to null.
  QvGraphUnit* newGraphUnit(const QvRect& box);
  void addGraphUnit(QvVBOChain containers, QvGraphUnit*& unit, uint32_t flags = 0);
  void discardGraphUnit(QvGraphUnit*& unit);

  // Sampling of curves, with at most 5° to a chord. Points are appended; `min` and `max` receive the box.
  static constexpr uint32_t kClassOfRadius = 0xFFFFFFFF;
  // The class of a circle, by its radius in pixels; see display/shapes/dispersion.h.
  int32_t CalcRadiusClass(double radius) const;
  // How far a chord may lie from a circle of this radius.
  double CalcDisperseApproxEps(double radius) const;
  // The step is that of `scale` times the radius, unless a positive one is given, in degrees.
  bool DisperseArc(const KyGeCircArc2d& arc, KyArray<KyGePoint2d>& points, KyGePoint2d& min, KyGePoint2d& max,
                   double scale = 1, double step = -1) const;
  bool DisperseArc3Points(const KyGePoint2d& start, const KyGePoint2d& end, double bulge,
                          KyArray<KyGePoint2d>& points, KyGePoint2d& min, KyGePoint2d& max,
                          double step = -1) const;
  bool DisperseCircle(const KyGePoint2d& center, double radius, KyArray<KyGePoint2d>& points,
                      KyGePoint2d& min, KyGePoint2d& max, uint32_t radiusClass = kClassOfRadius) const;
  // The step is that of `radius`, if positive, or of the larger radius of the ellipse.
  bool DisperseEllipse(const KyGeEllipArc2d& ellipse, KyArray<KyGePoint2d>& points, KyGePoint2d& min,
                       KyGePoint2d& max, double radius) const;
  bool SampleEllipseArc(const KyGeEllipArc2d& ellipse, std::vector<KyGePoint2d>& points, double radius) const;
  bool DisperseCurve(const KyGeCurve2d& curve, KyArray<KyGePoint2d>& points, KyGePoint2d& min,
                     KyGePoint2d& max) const;
  // The angle of the chords of a circle with this radius, in degrees.
  double samplingStep(double radius) const;

  QvDisplayHandle& display;
  QvViewData& viewData;
  SpaceData& index;
  const double unitsPerPixel;
  const uint32_t unitLimit;  // how often a pattern may repeat along one segment or arc

  // Whoever draws sets these.
  KyDbObjectId ownerId;                   // the entity in the space
  KyDbObjectId entityId;                  // the one that is drawing itself, perhaps inside that
  QvGraphUnit* lastUnit = nullptr;        // null before each entity of the space
  CDisplayParam* displayParam = nullptr;  // resolved before each primitive

  // Entities that have proved too much to be drawn, and aren't tried again in this pass.
  std::unordered_set<KyDbObjectId> givenUp;

 protected:
  virtual void takeUnit(QvGraphUnit&) {}

 private:
  bool isInBlock() const { return !displayParam->subEntityIds.empty(); }
  bool laysPattern() const;
  QvVBOChain patternedLine(const KyGePoint2d& start, const KyGePoint2d& end);
  QvVBOChain patternedRun(std::span<const KyGePoint2d> run, bool restart, bool continuous);
  QvVBOChain patternedArc(const QvDisplayArc& arc, double remaining, bool isCircle);
  void addArc(const QvDisplayArc& arc, double remaining, bool isCircle);
  void file(QvGraphUnit*& unit);

  const bool forSearchSpace_;
};

class GraphUnitOptForSearchSpace : public GraphUnitOpt {
 public:
  explicit GraphUnitOptForSearchSpace(QvDisplayHandle& display) : GraphUnitOpt(display, true) {}
};
