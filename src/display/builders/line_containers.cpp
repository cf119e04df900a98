/*
 * Builds containers for lines, dashes, arcs, points, text strokes and hatch lines. Apart from the
 * arc and the pooled line, the work goes through a `QvContainerChain`: points are added, then the
 * chain is taken, and it is null if nothing went in. A point that isn't finite costs all dashes of
 * a call, but among runs or text strokes only the one that contains it.
 */
#include "display/builders/container_chain.h"

// The container builders for lines and points.

namespace {

constexpr size_t kSegmentsOfAChunk = 2000;

bool addDashes(QvContainerChain& chain, std::span<const LinetypeSegment> segments,
               const GraphUnitOpt& options) {
  if (!options.displayParam->hasTinyDashes) return chain.addSegments(segments, 2 * kSegmentsOfAChunk);
  // The limit grows with the view's point size: at 100 it is 0.001, and a dash counts as a dot
  // when it is no longer than that in x and in y.
  const double tiny = 1e-5 * options.viewData.getPointSize();
  const auto isDot = [tiny](const LinetypeSegment& s) {
    return std::abs(s.end.x - s.start.x) <= tiny && std::abs(s.end.y - s.start.y) <= tiny;
  };
  // The limit is given in segments, so a container gets up to 4000 vertices of segments, as in the
  // plain case above, or 2000 dots.
  return chain.addSegmentsAndDots(segments, isDot, kSegmentsOfAChunk);
}

}  // namespace

QvVBOChain buildLineStripContainer(std::span<const LinetypeSegment> segments, double z,
                                   GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  return addDashes(chain, segments, options) ? chain.take() : nullptr;
}

QvVBOChain buildLineContainers(std::span<const LinetypeSegment> segments, std::span<const StrokeRun> runs,
                               double z, GraphUnitOpt& options) {
  // The dashes come first and provide the head; the runs are linked directly after it. If the
  // dashes give null, the first run that is added becomes the head.
  return buildIndexedRunContainers(runs, z, options, buildLineStripContainer(segments, z, options));
}

QvVBOChain buildIndexedRunContainers(std::span<const StrokeRun> runs, double z, GraphUnitOpt& options,
                                     QvVBOChain head) {
  QvContainerChain chain(options, z, std::move(head));
  // The answer of `addRun` isn't needed: a refused run leaves the chain as it was, and the others
  // still count.
  for (const StrokeRun& run : runs) chain.addRun(run);
  return chain.take();
}

QvVBOChain buildLineRunContainer(const QvDashBatches& batches, double z, GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  // The batches are already in logic coordinates, so this has to precede the first call that adds
  // something.
  chain.isLogic = true;
  // A dash is a dot when both ends have the same whole part in x and y. From 2.1 to 2.9 both give
  // 2, whereas 1.9 and 2.1 give 1 and 2 and stay a segment.
  const auto isDot = [&options](const LinetypeSegment& s) {
    return options.displayParam->hasTinyDashes && std::trunc(s.start.x) == std::trunc(s.end.x) &&
           std::trunc(s.start.y) == std::trunc(s.end.y);
  };
  for (const LinetypeSegments& batch : batches.segments) {
    if (!chain.addSegmentsAndDots(batch, isDot)) return nullptr;
  }
  for (const StrokeRun& run : batches.runs) chain.addRun(run);
  return chain.take();
}

QvVBOChain buildIndexedLinesContainer(std::span<const KyGePoint2d> run, double z, GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  chain.addRun(run);
  return chain.take();
}

QvVBOChain buildIndexedPolylineContainer(std::span<const KyGePoint3d> run, GraphUnitOpt& options) {
  QvContainerChain chain(options);
  chain.addRun(run);
  return chain.take();
}

QvVBOChain buildArcContainer(const QvDisplayArc& arc, int16_t stepDegrees, bool isCircle,
                             GraphUnitOpt& options) {
  const QvViewData& view = options.viewData;
  // The container gets the arc itself rather than sampled points, so centre and radius are
  // converted here and the check for finite values is made here too. The angles need no
  // conversion.
  const QvDisplayArc small{view.pointInSmall(arc.center), view.DlongToSDlong(arc.radius), arc.start, arc.end};
  if (!small.isFinite()) return nullptr;
  const QvVertexStyle style(*options.displayParam);
  return std::make_unique<QvVBOV3F_ARC>(small, stepDegrees, isCircle, style.linePools(options.index),
                                        style.bucket, vertexDepth(style.depth, 0));
}

QvVBOChain buildPointContainer(double x, double y, double z, GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  const KyGePoint2d point(x, y);
  chain.addDots({&point, 1});
  return chain.take();
}

QvVBOChain buildXlineContainer(const KyGePoint3d& base, const KyGeVector3d& direction, GraphUnitOpt& options,
                               bool isRay) {
  const KyGePoint3d logic = options.viewData.DToL(base);
  // One sum is enough to check four numbers: an infinity or NaN in any of them leaves it not
  // finite, even when opposite infinities meet, as that gives NaN.
  if (!std::isfinite(logic.x + logic.y + direction.x + direction.y)) return nullptr;
  QvContainerChain chain(options, base.z);
  // The base point is passed twice to reserve two vertices, which `setDirection` then gets through
  // `memory`.
  const KyGePoint2d twice[] = {base.convertXYPlanar2d(), base.convertXYPlanar2d()};
  const QvVBO::Vertices memory = chain.add(std::make_unique<QvVBOV3F_XLINE>(), twice);
  QvVBOChain line = chain.take();
  // The cast holds because the chain began empty and this container is the only one added. When
  // `add` fails, `line` is null and `memory` isn't used.
  if (line) static_cast<QvVBOV3F_XLINE&>(*line).setDirection(memory, direction, isRay);
  return line;
}

// The most common primitive does without a context.
QvVBO::Range* addPooledLine(const KyGePoint3d& start, const KyGePoint3d& end, GraphUnitOpt& options) {
  const QvVertexStyle style(*options.displayParam);
  QvVBO::Range* range = style.linePools(options.index).reservePoolVertices(2, style.bucket);
  if (!range) return nullptr;
  const QvVBO::Vertices memory = range->vertices();
  memory.places[0] = options.viewData.DToS(start).convertXYPlanar2d();
  memory.places[1] = options.viewData.DToS(end).convertXYPlanar2d();
  // Each end has its own depth, from the shared draw order and its own z, so a line may slope.
  memory.others[0] = vertexDepth(style.depth, start.z);
  memory.others[1] = vertexDepth(style.depth, end.z);
  return range;
}

QvVBOChain buildTextStrokeContainer(std::span<const StrokeRun> strokes, double z, GraphUnitOpt& options) {
  QvContainerChain chain(options, z);
  chain.addStrokes(strokes);
  return chain.take();
}

QvVBOChain buildHatchLineContainer(std::span<const LinetypeSegments> batches, GraphUnitOpt& options) {
  QvContainerChain chain(options);
  // Batches are independent: one that is refused doesn't keep the later ones from being added.
  for (const LinetypeSegments& batch : batches) chain.addSegmentsAndDots(batch, hasNoLength);
  return chain.take();
}
