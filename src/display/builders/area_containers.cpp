/*
 * Builds the vertex containers of filled things: texts, hatches, solids, wipeouts, images,
 * ready-made tessellations and wide lines. Each builder sets up a `QvContainerChain` from the
 * options, adds meshes and lines to it and hands the result over with `take`. What is added gets
 * the style that the chain has at that moment, so colour and depth must be set before the call
 * they are meant for. Polygons go through `triangulateFillPolygon`, and solids, wide bands and
 * wipeouts fall back on an outline when that gives nothing.
 */
#include "database/objects/tessellated_data.h"
#include "display/builders/container_chain.h"
#include "display/shapes/triangulation.h"

// The container builders for what is filled.

namespace {

using Points = std::span<const KyGePoint2d>;
// The flag sits in the top byte of a colour word, above the 24 bits of the colour or image id.
constexpr uint32_t kExplicitColorBits = uint32_t{CDisplayParam::kExplicitColor} << 24;

KyGePoint2d mapped(const KyGeMatrix3d* matrix, const KyGePoint2d& point) {
  // Without a matrix the point is already where it belongs. Otherwise it is taken through space
  // and flattened onto the XY plane again.
  return matrix ? (*matrix * point.Point3d()).convertXYPlanar2d() : point;
}

template <class Point, class Map>
std::vector<KyGePoint2d> mapAll(std::span<const Point> points, const Map& map) {
  std::vector<KyGePoint2d> all;
  all.reserve(points.size());
  for (const Point& point : points) all.push_back(map(point));
  return all;
}

// False also when there is no triangulation, so that callers can go over to an outline.
bool addTriangles(QvContainerChain& chain, const std::optional<QvTriangulation>& triangles) {
  if (!triangles) return false;
  return chain.addMesh(triangles->vertices,
                       std::vector<uint32_t>(triangles->indices.begin(), triangles->indices.end()));
}

bool addOutline(QvContainerChain& chain, Points ring) {
  LinetypeSegments sides;
  for (size_t i = 0; ring.size() > 1 && i < ring.size(); ++i)
    sides.push_back({ring[i], ring[(i + 1) % ring.size()]});
  return chain.addSegments(sides);
}

// False for a band that isn't finite.
bool buildWideFillTriangles(QvContainerChain& chain, Points band) {
  return addTriangles(chain, triangulateFillPolygon({band.begin(), band.end()})) || addOutline(chain, band);
}

// A piece of ready-made data of either kind, in the drawing's coordinates.
struct ReadyPiece {
  std::vector<KyGePoint2d> corners;
  std::vector<uint32_t> triangles;
  LinetypeSegments lines;
};

template <class Piece, class Map>
ReadyPiece readyPiece(const Piece& piece, const Map& map) {
  ReadyPiece ready{
      mapAll(std::span(piece.corners), map), {piece.triangles.begin(), piece.triangles.end()}, {}};
  // The points come in pairs, one pair to a line. An odd one at the end is left out, so five
  // points give two lines.
  for (size_t i = 0; i + 1 < piece.linePoints.size(); i += 2)
    ready.lines.push_back({map(piece.linePoints[i]), map(piece.linePoints[i + 1])});
  return ready;
}

// Gathers the lines of many small pieces, and hands them on a thousand or more at a time.
template <class Flush>
void batchLines(std::span<const ReadyPiece> pieces, const Flush& flush) {
  constexpr size_t kEnough = 1000;
  LinetypeSegments batch;
  for (const ReadyPiece& piece : pieces) {
    batch.insert(batch.end(), piece.lines.begin(), piece.lines.end());
    // Tested after a whole piece was added, so the lines of one piece are not split between
    // batches. The exchange leaves an empty batch for the next pieces.
    if (batch.size() >= kEnough) flush(std::exchange(batch, {}));
  }
  if (!batch.empty()) flush(batch);
}

}  // namespace

QvVBOChain buildTextFillContainer(std::span<const int32_t> faces, std::span<const KyGePoint3d> points,
                                  const KyGeMatrix2d& matrix, double width, GraphUnitOpt& options) {
  std::vector<uint32_t> indices;
  // Faces come in groups of four numbers, of which the first is passed over: 3, 0, 1, 2 gives the
  // triangle 0, 1, 2. An incomplete group at the end is dropped.
  for (size_t i = 0; i + 3 < faces.size(); i += 4)
    indices.insert(indices.end(), faces.begin() + i + 1, faces.begin() + i + 4);
  QvContainerChain chain(options);
  chain.addMesh(mapAll(points, [&](const KyGePoint3d& p) { return matrix * p.convertXYPlanar2d(); }), indices,
                options.logicWidth(width));
  return chain.take();
}

QvVBOChain buildHatchFillContainer(std::span<const QvFillMesh> meshes, const KyGeMatrix3d* matrix,
                                   GraphUnitOpt& options) {
  QvContainerChain chain(options);
  for (const QvFillMesh& mesh : meshes) {
    if (mesh.points.size() >= 3)
      chain.addMesh(mapAll(Points(mesh.points), [matrix](const KyGePoint2d& p) { return mapped(matrix, p); }),
                    mesh.indices);
  }
  return chain.take();
}

std::optional<QvTriangulation> rendererTessellatePolygon(Points outer, std::span<const Points> holes) {
  // No value for a polygon with holes, which makes `buildSolidContainer` draw the outlines of all
  // its loops.
  return holes.empty() ? triangulateFillPolygon({outer.begin(), outer.end()}) : std::nullopt;
}

QvVBOChain buildSolidContainer(std::span<const FillLoopRecord> loops, GraphUnitOpt& options) {
  constexpr size_t kTooLongToFill = 20000;
  QvContainerChain chain(options);
  for (size_t i = 0; i < loops.size();) {
    const FillLoopRecord& outer = loops[i++];
    if (outer.kind > FillLoopRecord::kHole) continue;
    std::vector<Points> holes;
    // An outer loop takes the holes that directly follow it. Outer, hole, hole, outer makes two
    // areas, the first with two holes. A hole without an outer loop before it is treated as an
    // area of its own.
    while (outer.kind == FillLoopRecord::kOuter && i < loops.size() && loops[i].kind == FillLoopRecord::kHole)
      holes.push_back(loops[i++].points);
    // The number of points is tested first, so that very long loops don't reach the triangulation.
    if (outer.points.size() < kTooLongToFill &&
        addTriangles(chain, rendererTessellatePolygon(outer.points, holes))) {
      chain.addLoop(outer.points, QvContainerChain::make<QvVBOV3F_LINES_FILL_INDICES>);
      continue;
    }
    addOutline(chain, outer.points);
    for (const Points hole : holes) addOutline(chain, hole);
  }
  return chain.take();
}

// The record's colour source points into `scope` from here on, so `scope` must stay in place until
// `wipeoutTraitsOverrideEnd` has put the old source back. The colour is made opaque.
void wipeoutTraitsOverrideBegin(QvWipeoutScope& scope, CDisplayParam& param, uint32_t color) {
  scope = {&param, color | 0xFF000000, std::exchange(param.colorType, CDisplayParam::kExplicitColor),
           std::exchange(param.record->colorSource, &scope.color)};
}

void wipeoutTraitsOverrideEnd(const QvWipeoutScope& scope) {
  scope.param->colorType = scope.typeBefore;
  scope.param->record->colorSource = scope.sourceBefore;
}

QvVBOChain buildWipeoutContainer(Points boundary, GraphUnitOpt& options, uint32_t color, bool withFrame) {
  constexpr size_t kTooLongToFill = 3000;
  // Returns before the override begins, so there is nothing to restore.
  if (boundary.size() < 3) return nullptr;
  QvWipeoutScope scope;
  wipeoutTraitsOverrideBegin(scope, *options.displayParam, color);
  // The chain takes its style while the override holds. The parameters are restored right after,
  // so that the frame below gets the usual colour again.
  QvContainerChain chain(options);
  wipeoutTraitsOverrideEnd(scope);
  const bool isFilled =
      boundary.size() < kTooLongToFill && addTriangles(chain, rendererTessellatePolygon(boundary, {}));
  if (withFrame) {
    chain.style = QvVertexStyle(*options.displayParam);
    // Lifts the frame above the fill by half of the depth that the unit has to itself.
    chain.style.depth += static_cast<float>(options.displayParam->room / 2);
  }
  // Without fill and frame it can still be found by an outline that nobody sees.
  if (withFrame || !isFilled) chain.addLoop(boundary);
  return chain.take();
}

QvVBOChain buildImageContainer(const KyGePoint2d& base, const KyGeVector2d& u, const KyGeVector2d& v,
                               uint32_t imageId, GraphUnitOpt& options) {
  QvContainerChain chain(options);
  // The image id takes the place of the colour. It has to fit into the lower 24 bits, or it would
  // change the flags above them.
  chain.style.colorWord = (chain.style.colorWord & 0xFF000000) | imageId | kExplicitColorBits;
  const KyGePoint2d corners[] = {base, base + u, base + u + v, base + v};
  // The two triangles share the diagonal from corner 0 to corner 2. Nothing is written when the
  // chain gives no memory.
  if (const QvVBO::Vertices memory =
          chain.add(std::make_unique<QvVBOV3F_T2F_IMAGE>(), corners, {0, 1, 2, 0, 3, 2})) {
    // Gives (0, 0), (1, 0), (1, 1) and (0, 1), so the image runs along `u` and then `v` from
    // `base`.
    for (size_t i = 0; i < 4; ++i) QvVBOV3F_T2F_IMAGE::SetTexCoord(memory, i, i == 1 || i == 2, i >= 2);
  }
  return chain.take();
}

QvVBOChain buildImageContainer(const KyGePoint2d& base, double width, double height, double angle,
                               uint32_t imageId, GraphUnitOpt& options) {
  const KyGeVector2d along(std::cos(angle), std::sin(angle));
  return buildImageContainer(base, along * width, along.perpVector() * height, imageId, options);
}

QvVBOChain buildExDrawingContainer(std::span<const QvTessellation> pieces, const KyGeMatrix3d* matrix,
                                   GraphUnitOpt& options, bool ownColors, double width) {
  QvContainerChain chain(options);
  const auto takeColor = [&](size_t i) {
    if (ownColors) chain.style.colorWord = pieces[i].attributes | kExplicitColorBits;
  };
  // Kept because the lines are added in a second pass, after the meshes of all pieces.
  std::vector<ReadyPiece> ready;
  for (size_t i = 0; i < pieces.size(); ++i) {
    ready.push_back(readyPiece(
        pieces[i], [matrix](const KyGePoint3d& p) { return mapped(matrix, p.convertXYPlanar2d()); }));
    takeColor(i);
    chain.addMesh(ready[i].corners, ready[i].triangles, options.logicWidth(width));
  }
  // Lines of one colour can share containers. With colours of their own they are added piece by
  // piece, each after its colour is set again.
  if (!ownColors) batchLines(ready, [&](const LinetypeSegments& batch) { chain.addSegments(batch); });
  for (size_t i = 0; ownColors && i < pieces.size(); ++i) {
    takeColor(i);
    chain.addSegments(ready[i].lines);
  }
  return chain.take();
}

QvVBOChain buildExDrawingSimplifyContainer(std::span<const QvSimpleTessellation> pieces,
                                           const KyGeMatrix3d* matrix, GraphUnitOpt& options,
                                           int32_t colorMode, double width) {
  using Piece = QvSimpleTessellation;
  // Mode 3 is settled by the content: it becomes 2 if there are both triangles and lines among the
  // pieces, even in different ones, and 0 otherwise.
  if (colorMode == 3) {
    const bool hasBoth =
        std::any_of(pieces.begin(), pieces.end(), [](const Piece& p) { return !p.triangles.empty(); }) &&
        std::any_of(pieces.begin(), pieces.end(), [](const Piece& p) { return !p.linePoints.empty(); });
    colorMode = hasBoth ? 2 : 0;
  }
  const bool hasOwnColors = colorMode == 1 || colorMode == 2;
  // Later pieces lie above earlier ones.
  const auto rise =
      static_cast<float>(options.displayParam->room / static_cast<double>(2 * pieces.size() + 1));
  QvContainerChain chain(options);
  // `usual` is copied before the first change of style, so pieces without a colour of their own
  // can go back to it. Mode 2 takes the colour of every piece, mode 1 just of those that are
  // flagged.
  const auto takeColor = [&, usual = chain.style.colorWord](const Piece& piece) {
    const bool isOwn = colorMode == 2 || (colorMode == 1 && (piece.attributes & kPieceHasOwnColor));
    chain.style.colorWord = isOwn ? piece.attributes | kExplicitColorBits : usual;
  };
  std::vector<ReadyPiece> ready;
  for (const Piece& piece : pieces) {
    ready.push_back(readyPiece(piece, [&](const Piece::Point& p) {
      // The points are relative to the origin of their piece, which is added before the matrix is
      // applied.
      return mapped(matrix, piece.origin + KyGeVector2d(p[0], p[1]));
    }));
    takeColor(piece);
    chain.addMesh(ready.back().corners, ready.back().triangles, options.viewData.calcStokeLineSize(width));
    // With two pieces and a room of 1 a step is 0.2. Two meshes and at most two batches of lines
    // make four steps, 0.8 in all, which stays within the room.
    chain.style.depth += rise;
  }
  const auto flushSimplifiedLineBatch = [&](const LinetypeSegments& batch) {
    chain.addSegmentsAndDots(batch, hasNoLength);
    chain.style.depth += rise;
  };
  if (!hasOwnColors) batchLines(ready, flushSimplifiedLineBatch);
  for (size_t i = 0; hasOwnColors && i < pieces.size(); ++i) {
    takeColor(pieces[i]);
    chain.addSegments(ready[i].lines);
  }
  return chain.take();
}

QvVBOChain buildWideArcContainer(const QvWideArc& arc, double z, GraphUnitOpt& options, bool withCentreLine) {
  QvContainerChain chain(options, z);
  chain.isLogic = true;
  if (withCentreLine) {
    for (const StrokeRun& run : arc.centreLine)
      chain.addRun(run, QvContainerChain::make<QvVBOV3F_LINES_FILL_INDICES>);
  }
  // A band that can't be built gives null, even if the centre line was already added.
  return buildWideFillTriangles(chain, arc.band) ? chain.take() : nullptr;
}

QvVBOChain buildWideSegmentContainer(const QvWideSegment& segment, double z, GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  chain.isLogic = true;
  for (const QvWideQuad& quad : segment.quads) {
    // The first two points of the band are read below, and an area needs three.
    if (quad.band.size() < 3) continue;
    // The centre line and the first side of the band go in together; the band is filled if they
    // were accepted.
    const LinetypeSegment lines[] = {quad.centreLine, {quad.band[0], quad.band[1]}};
    if (chain.addSegments(lines, 4, QvContainerChain::make<QvVBOV3F_LINES_FILL>))
      buildWideFillTriangles(chain, quad.band);
  }
  return buildIndexedRunContainers(segment.strokes, z, options, chain.take());
}

QvVBOChain buildWideQuadContainer(const QvWideQuad& quad, double z, GraphUnitOpt& options,
                                  bool withCentreLine) {
  QvContainerChain chain(options, z);
  chain.isLogic = true;
  const LinetypeSegment& line = quad.centreLine;
  // One coordinate that is `kNoPoint` is enough to leave the centre line out.
  for (const double value : {line.start.x, line.start.y, line.end.x, line.end.y})
    withCentreLine &= value != QvWideQuad::kNoPoint;
  if (withCentreLine) chain.addSegments({&line, 1}, 2, QvContainerChain::make<QvVBOV3F_LINES_FILL>);
  return buildWideFillTriangles(chain, quad.band) ? chain.take() : nullptr;
}
