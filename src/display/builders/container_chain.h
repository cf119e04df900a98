#pragma once

#include "display/builders/unit_options.h"
#include "display/frames/view_data.h"
#include "foundation/constants.h"

// What the containers of a primitive take from the display parameters.
struct QvVertexStyle {
  explicit QvVertexStyle(const CDisplayParam& param)
      : key(param.colorLayerId.asOldId()),
        colorReference(param.colorLayerColor),
        colorWord(param.colorType < CDisplayParam::kExplicitColor
                      ? uint32_t{param.colorType} << 24
                      : QvVBO::colorWordOf(*param.record->colorSource, CDisplayParam::kExplicitColor)),
        depth(std::isnan(param.drawOrder)
                  ? 0
                  : static_cast<float>(std::clamp(param.drawOrder, -kMostDrawOrder, kMostDrawOrder))),
        bucket(param.lineWeightIndex) {}

  QvVBO::QvGLVBOMemPools& linePools(SpaceData& index) const {
    return index.pools().getPoolSet(QvVBO::_qvV3F_LINE, key, colorWord, colorReference);
  }

  uint64_t key;
  const uint32_t* colorReference;
  uint32_t colorWord;
  float depth;
  uint8_t bucket;
};

// What the container builders work with: it fills containers, and chains them. The first is the head, each
// later one goes directly after it. A call with a point that isn't finite adds nothing, and answers false.
class QvContainerChain {
 public:
  using Points = std::span<const KyGePoint2d>;
  using Make = QvVBOChain (*)();
  template <class Container>
  static QvVBOChain make() {
    return std::make_unique<Container>();
  }

  explicit QvContainerChain(GraphUnitOpt& options, double z = 0, QvVBOChain head = nullptr)
      : style(*options.displayParam), options_(options), z_(z), head_(std::move(head)) {}

  // Puts at most `most` vertices into a container.
  bool addSegments(std::span<const LinetypeSegment> segments, size_t most = QvVBO::kPoolVertices,
                   Make container = make<QvVBOV3F_LINES>);
  bool addDots(Points dots, size_t most = QvVBO::kPoolVertices);
  // Adds all that aren't dots as segments, and then a point for each that `isDot`.
  template <class IsDot>
  bool addSegmentsAndDots(std::span<const LinetypeSegment> all, const IsDot& isDot,
                          size_t mostSegments = QvVBO::kPoolVertices / 2) {
    LinetypeSegments segments;
    std::vector<KyGePoint2d> dots;
    for (const LinetypeSegment& piece : all)
      isDot(piece) ? dots.push_back(piece.start) : segments.push_back(piece);
    return addSegments(segments, 2 * mostSegments) && addDots(dots, mostSegments);
  }
  bool addRun(Points run, Make container = newLinesIndicesContainer);
  // A run whose points bring their own heights.
  bool addRun(std::span<const KyGePoint3d> run);
  bool addLoop(Points loop, Make container = newLinesIndicesContainer);
  // Puts several runs into a container.
  void addStrokes(std::span<const StrokeRun> strokes);
  bool addMesh(Points points, std::span<const uint32_t> indices, int32_t strokeWidth = 0);
  // Puts all points into this one container. Adds nothing when a pool can't take so many.
  QvVBO::Vertices add(QvVBOChain container, Points points, std::vector<uint16_t> indices = {});

  QvVBOChain take() { return std::move(head_); }

  QvVertexStyle style;
  bool isLogic = false;  // the coordinates of what comes next

 private:
  void write(const QvVBO::Vertices& memory, Points points) const;
  void write(const QvVBO::Vertices& memory, std::span<const KyGePoint3d> points) const;
  template <class Point>
  QvVBO::Vertices fill(QvVBOChain container, std::span<const Point> points,
                       std::vector<uint16_t> indices = {});
  template <class Point>
  bool addInParts(std::span<const Point> points, size_t most, size_t shared, Make container);

  GraphUnitOpt& options_;
  const double z_;
  QvVBOChain head_;
};

// Puts strokes into as few containers of a chain as can hold them. Only one packer may exist at a time, since
// all share one room for the points.
class QvStrokePacker {
 public:
  explicit QvStrokePacker(QvContainerChain& chain) : chain_(chain) {}
  void add(QvContainerChain::Points stroke, const KyGeMatrix2d& place);
  // Must follow the last stroke.
  void flush();

 private:
  struct Room {
    KyGePoint2d points[QvVBO::kPoolVertices];
    uint16_t pairs[2 * QvVBO::kPoolVertices] = {};
  };
  static Room room_;

  QvContainerChain& chain_;
  size_t pointCount_ = 0, indexCount_ = 0;
};
