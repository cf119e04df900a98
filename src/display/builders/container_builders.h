#pragma once

#include <span>
#include <vector>

#include "display/appearance/linetype_patterns.h"
#include "display/shapes/triangulation.h"
#include "display/units/vertex_containers.h"

class GraphUnitOpt;
struct QvSimpleTessellation;
struct QvTessellation;

// Each builder turns primitives into a chain of containers, the vertices that a graph unit shows. They get
// the colour, lineweight and draw order of the options' display parameters. Coordinates are the drawing's
// unless they are called logic. `z` counts only while a space is built in three dimensions. What is too large
// for one container is split over several; what isn't finite is left out. Null when nothing is left.

// Lines.

// With tiny dashes in the pattern, segments without length become points.
QvVBOChain buildLineStripContainer(std::span<const LinetypeSegment> segments, double z,
                                   GraphUnitOpt& options);
QvVBOChain buildLineContainers(std::span<const LinetypeSegment> segments, std::span<const StrokeRun> runs,
                               double z, GraphUnitOpt& options);
// One container for each run, added to `chain`.
QvVBOChain buildIndexedRunContainers(std::span<const StrokeRun> runs, double z, GraphUnitOpt& options,
                                     QvVBOChain chain);
inline QvVBOChain buildLineWidthContainer(std::span<const StrokeRun> runs, double z, GraphUnitOpt& options) {
  return buildIndexedRunContainers(runs, z, options, nullptr);
}
// Dashes and strokes in logic coordinates.
struct QvDashBatches {
  std::vector<LinetypeSegments> segments;
  StrokeRuns runs;
};
QvVBOChain buildLineRunContainer(const QvDashBatches& batches, double z, GraphUnitOpt& options);
QvVBOChain buildIndexedLinesContainer(std::span<const KyGePoint2d> run, double z, GraphUnitOpt& options);
QvVBOChain buildIndexedPolylineContainer(std::span<const KyGePoint3d> run, GraphUnitOpt& options);
QvVBOChain buildArcContainer(const QvDisplayArc& arc, int16_t stepDegrees, bool isCircle,
                             GraphUnitOpt& options);
QvVBOChain buildPointContainer(double x, double y, double z, GraphUnitOpt& options);
QvVBOChain buildXlineContainer(const KyGePoint3d& base, const KyGeVector3d& direction, GraphUnitOpt& options,
                               bool isRay);
// A plain line needs no container, only two vertices: the data of a unit with `kPooledLine`.
QvVBO::Range* addPooledLine(const KyGePoint3d& start, const KyGePoint3d& end, GraphUnitOpt& options);

// Texts and hatches.

// Triangles, of three indices each. One with an index that names no point is left out.
struct QvFillMesh {
  std::vector<KyGePoint2d> points;
  std::vector<uint32_t> indices;
};

// The strokes share as few containers as can hold them.
QvVBOChain buildTextStrokeContainer(std::span<const StrokeRun> strokes, double z, GraphUnitOpt& options);
// Each four numbers of `faces` are a triangle: one that doesn't count, and three indices. A positive width
// adds strokes.
QvVBOChain buildTextFillContainer(std::span<const int32_t> faces, std::span<const KyGePoint3d> points,
                                  const KyGeMatrix2d& matrix, double width, GraphUnitOpt& options);
// Segments without length become points.
QvVBOChain buildHatchLineContainer(std::span<const LinetypeSegments> batches, GraphUnitOpt& options);
QvVBOChain buildHatchFillContainer(std::span<const QvFillMesh> meshes, const KyGeMatrix3d* matrix,
                                   GraphUnitOpt& options);

// Solids, wipeouts, images, ready-made data.

// One closed loop of a filled area.
struct FillLoopRecord {
  enum Kind : uint32_t { kOuter = 0, kHole = 1 };  // a hole of the outer loop before it; others are skipped

  std::vector<KyGePoint2d> points;
  uint32_t kind = kOuter;
};

// The triangles of a filled ring. Nothing for one with holes.
std::optional<QvTriangulation> rendererTessellatePolygon(std::span<const KyGePoint2d> outer,
                                                         std::span<const std::span<const KyGePoint2d>> holes);
// Rings with their fills and outlines. Those that can't be filled, as with holes, have their outlines alone.
QvVBOChain buildSolidContainer(std::span<const FillLoopRecord> loops, GraphUnitOpt& options);
// Between `wipeoutTraitsOverrideBegin` and `wipeoutTraitsOverrideEnd` the display parameters have this
// colour, opaque, whatever the traits have resolved.
struct QvWipeoutScope {
  CDisplayParam* param = nullptr;
  uint32_t color = 0;
  CDisplayParam::ColorType typeBefore{};
  const uint32_t* sourceBefore = nullptr;
};
void wipeoutTraitsOverrideBegin(QvWipeoutScope& scope, CDisplayParam& param, uint32_t color);
void wipeoutTraitsOverrideEnd(const QvWipeoutScope& scope);
QvVBOChain buildWipeoutContainer(std::span<const KyGePoint2d> boundary, GraphUnitOpt& options, uint32_t color,
                                 bool withFrame);
QvVBOChain buildImageContainer(const KyGePoint2d& base, const KyGeVector2d& u, const KyGeVector2d& v,
                               uint32_t imageId, GraphUnitOpt& options);
QvVBOChain buildImageContainer(const KyGePoint2d& base, double width, double height, double angle,
                               uint32_t imageId, GraphUnitOpt& options);
// A positive width adds strokes to the triangles.
QvVBOChain buildExDrawingContainer(std::span<const QvTessellation> pieces, const KyGeMatrix3d* matrix,
                                   GraphUnitOpt& options, bool ownColors, double width);
// Which pieces have their own colour: 0 none, 1 those that are marked, 2 all, 3 all if there are both
// triangles and lines.
QvVBOChain buildExDrawingSimplifyContainer(std::span<const QvSimpleTessellation> pieces,
                                           const KyGeMatrix3d* matrix, GraphUnitOpt& options,
                                           int32_t colorMode, double width);
inline constexpr uint32_t kPieceHasOwnColor = 0x1000000;

// Pieces of wide polylines, in logic coordinates. A band that can't be filled has its outline.

struct QvWideArc {
  std::vector<KyGePoint2d> band;
  int32_t width = 0;
  StrokeRuns centreLine;
};
struct QvWideQuad {
  static constexpr double kNoPoint = 1073741826;  // as a coordinate of the centre line: there is none

  std::vector<KyGePoint2d> band;
  LinetypeSegment centreLine;
  int32_t width = 0;
};
struct QvWideSegment {
  int32_t width = 0;
  std::vector<QvWideQuad> quads;
  StrokeRuns strokes;  // in the drawing's coordinates
};

QvVBOChain buildWideArcContainer(const QvWideArc& arc, double z, GraphUnitOpt& options, bool withCentreLine);
QvVBOChain buildWideSegmentContainer(const QvWideSegment& segment, double z, GraphUnitOpt& options);
QvVBOChain buildWideQuadContainer(const QvWideQuad& quad, double z, GraphUnitOpt& options,
                                  bool withCentreLine);
