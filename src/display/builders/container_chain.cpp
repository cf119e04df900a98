/*
 * Fills vertex containers from points and links them into a chain for the builders. The methods
 * check that the points are finite, cut up what is too large where they can, and pass each part to
 * `fill`, which reserves pool memory, writes the vertices and links the container. `isLogic`
 * selects how `write` stores coordinates, so it must be set before the points it applies to are
 * added. `QvStrokePacker` collects strokes in a static room and sends them through `add` at each
 * flush.
 */
#include "display/builders/container_chain.h"

using QvVBO::kPoolVertices;

void QvContainerChain::write(const QvVBO::Vertices& memory, Points points) const {
  if (!isLogic) return QvVBOObject::WriteVerticesD(memory, points, z_);
  for (size_t i = 0; i < points.size(); ++i)
    QvVBOObject::WriteIndexVertexD(memory, i, points[i].x, points[i].y, z_);
}

void QvContainerChain::write(const QvVBO::Vertices& memory, std::span<const KyGePoint3d> points) const {
  const auto writeOne = isLogic ? QvVBOObject::WriteIndexVertexD : QvVBOObject::WriteVertexD;
  for (size_t i = 0; i < points.size(); ++i) writeOne(memory, i, points[i].x, points[i].y, points[i].z);
}

template <class Point>
QvVBO::Vertices QvContainerChain::fill(QvVBOChain container, std::span<const Point> points,
                                       std::vector<uint16_t> indices) {
  QvVBOObjectAssistSetValue context(options_.viewData, container.get(), style.depth, style.colorReference,
                                    style.bucket);
  const QvVBO::Vertices memory =
      context.ReserveThroughContext(points.size(), options_.index, style.colorWord, style.key);
  // Without memory the container is dropped here, and the chain stays as it was.
  if (!memory) return {};
  write(memory, points);
  if (!indices.empty()) container->AdoptIndexBuffer(std::move(indices));
  // A new container goes between the head and what followed it, so later ones stand in reverse:
  // adding A, B and C gives A, C, B. Its own `next` is overwritten, so it must come in alone.
  QvVBOChain& place = head_ ? head_->next : head_;
  container->next = std::move(place);
  place = std::move(container);
  return memory;
}

QvVBO::Vertices QvContainerChain::add(QvVBOChain container, Points points, std::vector<uint16_t> indices) {
  return options_.accepts(points) ? fill(std::move(container), points, std::move(indices))
                                  : QvVBO::Vertices();
}

// Each part begins with the last `shared` points of the one before.
template <class Point>
bool QvContainerChain::addInParts(std::span<const Point> points, size_t most, size_t shared, Make container) {
  if (!options_.accepts(points)) return false;
  // With 9 points, `most` 5 and `shared` 1, the parts are points 0 to 4 and 4 to 8. The loop then
  // ends at 8, since a part of shared points alone would show nothing new. `most` has to be larger
  // than `shared`, or `first` would not advance.
  for (size_t first = 0; first + shared < points.size(); first += most - shared)
    fill(container(), points.subspan(first, std::min(most, points.size() - first)));
  return true;
}

// The segments are read as a flat list of start and end points, hence the assertion on the size.
// `most` counts vertices and must be even, or a segment would be torn between two containers.
bool QvContainerChain::addSegments(std::span<const LinetypeSegment> segments, size_t most, Make container) {
  static_assert(sizeof(LinetypeSegment) == 2 * sizeof(KyGePoint2d));
  return addInParts(Points(reinterpret_cast<const KyGePoint2d*>(segments.data()), 2 * segments.size()), most,
                    0, container);
}

bool QvContainerChain::addDots(Points dots, size_t most) {
  return addInParts(dots, most, 0, make<QvVBOV3F_POINT>);
}

bool QvContainerChain::addRun(Points run, Make container) {
  return addInParts(run, kPoolVertices, 1, container);
}

bool QvContainerChain::addRun(std::span<const KyGePoint3d> run) {
  return addInParts(run, kPoolVertices, 1, newLinesIndicesContainer);
}

bool QvContainerChain::addLoop(Points loop, Make container) {
  if (loop.size() < 2) return true;
  // Indices reach only the points of their own container, so a split loop can't end with a pair
  // back to point 0. The closing segment becomes a run of its own.
  if (loop.size() > kPoolVertices) {
    const KyGePoint2d closing[] = {loop.back(), loop.front()};
    return addRun(loop, container) && addRun(closing, container);
  }
  std::vector<uint16_t> pairs = makeSegmentIndexBuffer(loop.size());
  pairs.back() = 0;
  return static_cast<bool>(add(container(), loop, std::move(pairs)));
}

void QvContainerChain::addStrokes(std::span<const StrokeRun> strokes) {
  QvStrokePacker packer(*this);
  for (const StrokeRun& stroke : strokes) {
    // Each stroke is checked by itself, because `add` refuses a whole flushed batch for one point
    // that isn't finite.
    if (options_.accepts(Points(stroke))) packer.add(stroke, KyGeMatrix2d::kIdentity);
  }
  packer.flush();
}

void QvStrokePacker::add(QvContainerChain::Points stroke, const KyGeMatrix2d& place) {
  // Consecutive pieces share a point, so no segment is lost at the cut. What remains has at least
  // two points.
  for (; stroke.size() > kPoolVertices; stroke = stroke.subspan(kPoolVertices - 1))
    add(stroke.first(kPoolVertices), place);
  if (stroke.size() < 2) return;
  if (pointCount_ + stroke.size() > kPoolVertices) flush();
  const KyGeMatrix2d matrix = place;
  KyGePoint2d* const points = room_.points + pointCount_;
  uint16_t* const pairs = room_.pairs + indexCount_;
  // One loop is faster than two. The pair after the last point isn't counted.
  for (size_t i = 0, first = pointCount_; i < stroke.size(); ++i) {
    points[i] = matrix * stroke[i];
    pairs[2 * i] = static_cast<uint16_t>(first + i);
    pairs[2 * i + 1] = static_cast<uint16_t>(first + i + 1);
  }
  pointCount_ += stroke.size();
  // Strokes of 3 and 2 points write the pairs 0-1, 1-2, 2-3 and then 3-4, 4-5. The second stroke
  // starts at index 4 and overwrites 2-3, which would have joined the two; 5 points and 6 indices
  // count.
  indexCount_ += 2 * (stroke.size() - 1);
}

void QvStrokePacker::flush() {
  if (pointCount_ == 0) return;
  // The counts return to 0 even if the chain takes nothing, so the room is free for the next
  // stroke.
  chain_.add(newLinesIndicesContainer(), {room_.points, std::exchange(pointCount_, 0)},
             {room_.pairs, room_.pairs + std::exchange(indexCount_, 0)});
}

QvStrokePacker::Room QvStrokePacker::room_;

// A mesh that is too large is cut wherever a container is full; each part takes the points that it names.
bool QvContainerChain::addMesh(Points points, std::span<const uint32_t> indices, int32_t strokeWidth) {
  if (!options_.accepts(points)) return false;
  const bool fits = points.size() <= kPoolVertices;
  constexpr uint16_t kNotTaken = UINT16_MAX;
  std::vector<uint16_t> triples, placeInPart(fits ? 0 : points.size(), kNotTaken);
  std::vector<uint32_t> taken;
  std::vector<KyGePoint2d> part;
  const auto flush = [&] {
    part.resize(taken.size());
    for (size_t i = 0; i < taken.size(); ++i) {
      part[i] = points[taken[i]];
      // Only the entries this part used are reset, so the next part takes its points afresh
      // without clearing the whole table.
      placeInPart[taken[i]] = kNotTaken;
    }
    taken.clear();
    if (!triples.empty()) fill(newTriangleContainer(strokeWidth), fits ? points : Points(part), triples);
    triples.clear();
  };
  if (fits) triples.reserve(indices.size());
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    if (std::max({indices[i], indices[i + 1], indices[i + 2]}) >= points.size()) continue;
    // Room is kept for three new points, even if the triangle names some already taken, so a
    // triangle is never divided between parts.
    if (taken.size() + 3 > kPoolVertices) flush();
    for (const uint32_t index : indices.subspan(i, 3)) {
      if (!fits && placeInPart[index] == kNotTaken) {
        placeInPart[index] = static_cast<uint16_t>(taken.size());
        taken.push_back(index);
      }
      triples.push_back(fits ? static_cast<uint16_t>(index) : placeInPart[index]);
    }
  }
  flush();
  return true;
}
