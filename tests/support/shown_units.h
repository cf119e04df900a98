/*
 * Reads back what a display would draw, as plain values that tests can compare. shownUnits finds
 * the chain of units of each entity, and shownPart turns each container, or the simplified line of
 * a unit, into vertices, indices and colours. The results still point to the display's own units
 * and containers, so they are of use only while those live.
 */
#pragma once

#include <array>
#include <vector>

#include "display/displays/display.h"

// What a display holds, as values in the drawing's coordinates.

// One container, or one plain line.
struct ShownPart {
  enum Kind { kPoints, kSegments, kTriangles, kImage, kEndless };

  Kind kind = kSegments;
  uint32_t colorWord = 0;
  uint32_t rgb = 0;  // 0xRRGGBB, with the colour of a layer looked up
  float opacity = 1, depth = 0, lineWidth = 1;
  std::vector<KyGePoint2d> vertices;  // of an arc, those of its chords
  std::vector<uint16_t> indices;      // single, in pairs or in triples
  // Null for a plain line, which has no container.
  const QvVBOObject* container = nullptr;
};

struct ShownUnit {
  const QvGraphUnit* unit = nullptr;
  QvRect box;
  std::vector<ShownPart> parts;  // never empty

  bool isHidden() const { return unit->isHidden(); }
  uint32_t colorWord() const { return parts[0].colorWord; }
  uint32_t rgb() const { return parts[0].rgb; }
  std::vector<KyGePoint2d> vertices() const {
    std::vector<KyGePoint2d> all;
    for (const ShownPart& part : parts) all.insert(all.end(), part.vertices.begin(), part.vertices.end());
    return all;
  }
  std::vector<std::array<KyGePoint2d, 2>> segments() const { return figures<2>(ShownPart::kSegments); }
  std::vector<std::array<KyGePoint2d, 3>> triangles() const { return figures<3>(ShownPart::kTriangles); }
  // Sums triangles whatever their sense. Where two overlap, the shared area counts twice.
  double filledArea() const {
    double area = 0;
    for (const auto& [a, b, c] : triangles()) area += std::abs((b - a).crossProduct(c - a)) / 2;
    return area;
  }

 private:
  template <size_t corners>
  std::vector<std::array<KyGePoint2d, corners>> figures(ShownPart::Kind kind) const {
    std::vector<std::array<KyGePoint2d, corners>> all;
    for (const ShownPart& part : parts) {
      // Indices of parts of another kind are skipped. With three corners, indices 0 to 2 fill one
      // figure, and index 3 starts the next.
      for (size_t i = 0; part.kind == kind && i < part.indices.size(); ++i) {
        if (i % corners == 0) all.emplace_back();
        all.back()[i % corners] = part.vertices[part.indices[i]];
      }
    }
    return all;
  }
};

inline ShownPart shownPart(const QvViewData& view, const QvVBO::Range& range, const QvVertexShape& shape,
                           const QvVBOObject* container) {
  const QvVBO::QvGLVBOMemPool& pool = *range.pool;
  const uint32_t resolved = pool.resolvedColorWord();
  ShownPart part;
  // The type of the pool decides first, so images and endless lines are known as such whatever
  // their shape says. Anything left over counts as segments.
  part.kind = pool.set.type == QvVBO::_qvV3F_T2F        ? ShownPart::kImage
              : pool.set.type == QvVBO::_qvV3F_XLINE    ? ShownPart::kEndless
              : shape.kind == QvVertexShape::kPoints    ? ShownPart::kPoints
              : shape.kind == QvVertexShape::kTriangles ? ShownPart::kTriangles
                                                        : ShownPart::kSegments;
  part.colorWord = pool.set.colorWord;
  part.rgb = resolved & 0xFFFFFF;
  // The top six bits hold the opacity: 63 is opaque, and 31 gives about 0.49. The word is asked
  // only in translucent pools.
  part.opacity = pool.IsTranslucent() ? static_cast<float>(resolved >> 26) / 63 : 1;
  // The depth of the first vertex stands for the whole part.
  part.depth = *range.vertices().others;
  part.lineWidth = pool.lineWidth;
  for (const KyGePoint2d& point : shape.points) part.vertices.push_back(view.SToD(point).convertXYPlanar2d());
  part.indices = shape.drawIndices();
  part.container = container;
  return part;
}

// The drawn units of one entity of the space, in the order of their making, or without an id those of all.
// Hidden ones are among them.
inline std::vector<ShownUnit> shownUnits(QvDisplayHandle& display, KyDbObjectId entity = {}) {
  const QvViewData& view = display.viewData;
  // Without this, vertices that still wait to be written would be missing from the ranges read
  // below.
  display.index.writePendingVertices();
  SpaceData::Units all;
  display.index.GetAllDrawnUnits(all);
  std::vector<ShownUnit> shown;
  for (const QvGraphUnit* any : all) {
    // The index may list several units of one entity. Only the one with no drawn unit before it
    // starts the walk along the chain, so that none is shown twice.
    const auto isFirstDrawn = [any] {
      const QvGraphUnit* before = any->previous;
      while (before && before->kind() != QvGraphUnit::kDrawn) before = before->previous;
      return !before;
    };
    if (!isFirstDrawn() || (!entity.isNull() && any->entityId() != entity)) continue;
    for (const QvGraphUnit* unit = any; unit; unit = unit->next) {
      // The chain also holds units of other kinds, which the index search passes over as well.
      if (unit->kind() != QvGraphUnit::kDrawn) continue;
      // Boxes are kept in other coordinates than the drawing's, so both corners are converted.
      const KyGePoint3d min = view.LToD(unit->box().min()), max = view.LToD(unit->box().max());
      shown.push_back({unit, {min.x, min.y, max.x, max.y}, {}});
      std::vector<ShownPart>& parts = shown.back().parts;
      // Such a line lies in a pool shared with others, so its range comes from the unit.
      if (const auto line = createSimplifiedLine(*unit))
        parts.push_back(shownPart(view, *unit->pooledLine(), line->shape(), nullptr));
      for (const QvVBOObject* container = unit->containers(); container; container = container->next.get())
        parts.push_back(shownPart(view, *container->range(), container->shape(), container));
    }
  }
  return shown;
}
