/*
 * Turns wide polyline pieces, solids, wipeouts, images and tessellated drawings into containers of
 * graph units. Each method first asks `isVisible()`, then gives its input to a container builder
 * and the resulting chain to `addContainers`. The wide pieces are converted to logic coordinates
 * here and added with 0, while the others hand on their geometry as it came and are added as
 * `kArea`. Images and tessellated drawings pass no box; the rest pass one made from two corner
 * points.
 */
#include "database/objects/tessellated_data.h"
#include "display/builders/unit_options.h"
#include "display/frames/view_data.h"

// The builders of `GraphUnitOpt` for what is filled.

namespace {

std::vector<KyGePoint2d> inLogic(const QvViewData& view, std::span<const KyGePoint2d> points) {
  std::vector<KyGePoint2d> logic;
  logic.reserve(points.size());
  for (const KyGePoint2d& point : points) logic.push_back(view.pointInLogic(point));
  return logic;
}

// The arc is sampled before it is converted, because `samplingStep` gets the radius in the
// drawing's units. Only the finished chords go to logic coordinates.
std::vector<KyGePoint2d> wideArcCentreLine(const GraphUnitOpt& options, const QvDisplayArc& arc) {
  std::vector<KyGePoint2d> chords;
  appendChords(arc, options.samplingStep(arc.radius), QvChords::kCentreLine, chords);
  return inLogic(options.viewData, chords);
}

}  // namespace

void GraphUnitOpt::AddWideArcSegment(const KyGePoint2d& center, double radius, double start, double end,
                                     std::span<const KyGePoint2d> outline, double width,
                                     const KyGePoint2d& min, const KyGePoint2d& max, bool withCentreLine) {
  if (!isVisible()) return;
  QvWideArc arc{inLogic(viewData, outline), logicWidth(width), {}};
  // Without a centre line no chords are computed and `centreLine` stays empty; with one it holds a
  // single run.
  if (withCentreLine)
    arc.centreLine = {wideArcCentreLine(*this, QvDisplayArc::between(center, radius, start, end))};
  addContainers(buildWideArcContainer(arc, 0, *this, withCentreLine), 0, QvRect::between(min, max));
}

void GraphUnitOpt::AddWideLineSegment(std::span<const WideDashQuad> quads, const KyGePoint2d& min,
                                      const KyGePoint2d& max, double width, StrokeRuns strokes) {
  if (!isVisible()) return;
  // The width is converted once, and every quad below gets the same value. `strokes` isn't
  // converted like the quads, since the builder expects it in the drawing's coordinates.
  QvWideSegment segment{logicWidth(width), {}, std::move(strokes)};
  for (const WideDashQuad& quad : quads) {
    segment.quads.push_back({inLogic(viewData, quad.corners),
                             {viewData.pointInLogic(quad.start), viewData.pointInLogic(quad.end)},
                             segment.width});
  }
  addContainers(buildWideSegmentContainer(segment, 0, *this), 0, QvRect::between(min, max));
}

void GraphUnitOpt::AddWideQuad(std::span<const KyGePoint2d> outline, double width, const KyGePoint2d& start,
                               const KyGePoint2d& end, const KyGePoint2d& min, const KyGePoint2d& max,
                               bool withCentreLine) {
  if (!isVisible()) return;
  // Both ends of the centre line are converted in either case; whether there is one goes to the
  // builder separately, as `withCentreLine`.
  const QvWideQuad quad{inLogic(viewData, outline),
                        {viewData.pointInLogic(start), viewData.pointInLogic(end)},
                        logicWidth(width)};
  addContainers(buildWideQuadContainer(quad, 0, *this, withCentreLine), 0, QvRect::between(min, max));
}

void GraphUnitOpt::AddSolid(std::span<const FillLoopRecord> loops, const KyGePoint2d& min,
                            const KyGePoint2d& max, uint8_t, uint8_t, uint8_t, uint8_t) {
  if (isVisible())
    addContainers(buildSolidContainer(loops, *this), QvGraphUnit::kArea, QvRect::between(min, max));
}

void GraphUnitOpt::AddWipeout(std::span<const KyGePoint2d> boundary, const KyGePoint2d& min,
                              const KyGePoint2d& max, uint32_t color, bool withFrame) {
  if (!isVisible()) return;
  addContainers(buildWipeoutContainer(boundary, *this, color, withFrame), QvGraphUnit::kArea,
                QvRect::between(min, max));
}

void GraphUnitOpt::AddImage(const KyGePoint2d& position, double width, double height, double rotation,
                            uint32_t imageId) {
  if (isVisible())
    addContainers(buildImageContainer(position, width, height, rotation, imageId, *this), QvGraphUnit::kArea);
}

void GraphUnitOpt::AddImage(const KyGePoint2d& position, const KyGeVector2d& u, const KyGeVector2d& v,
                            uint32_t imageId) {
  if (isVisible()) addContainers(buildImageContainer(position, u, v, imageId, *this), QvGraphUnit::kArea);
}

void GraphUnitOpt::AddExDrawing(std::span<const QvTessellation> pieces, const KyGeMatrix3d* matrix,
                                int32_t ownColors, double width) {
  if (isVisible())
    addContainers(buildExDrawingContainer(pieces, matrix, *this, ownColors != 0, width), QvGraphUnit::kArea);
}

// When no piece has a colour of its own, the lines of all pieces can share containers.
void GraphUnitOpt::AddExDrawingSimplify(std::span<const QvSimpleTessellation> pieces,
                                        const KyGeMatrix3d* matrix, int32_t colorMode, double width) {
  if (!isVisible()) return;
  // The mark is a single bit of `attributes`, so other bits that are set don't count.
  const auto hasOwnColor = [](const QvSimpleTessellation& piece) {
    return piece.attributes & kPieceHasOwnColor;
  };
  // Only mode 1 depends on the marks, so modes 2 and 3 must pass unchanged. Of three pieces in
  // mode 1, a single marked one is enough to keep the mode. Without any pieces `none_of` is true,
  // and mode 1 becomes 0 too.
  if (colorMode == 1 && std::none_of(pieces.begin(), pieces.end(), hasOwnColor)) colorMode = 0;
  addContainers(buildExDrawingSimplifyContainer(pieces, matrix, *this, colorMode, width), QvGraphUnit::kArea);
}
