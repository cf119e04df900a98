#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "geometry/curves/arc2d.h"
#include "geometry/figures/bulge_segment.h"

// A vertex of a polyline, with bulge and widths of the segment that starts at it. What its kind lacks is 0.
struct QvPolylineVertex {
  // The numbers that files have for the kinds.
  enum Kind : int8_t { kPlain = 1, kWide = 2, kBulged = 3, kBulgedWide = 4 };
  static constexpr Kind kindOf(bool hasBulge, bool hasWidths) {
    return static_cast<Kind>(kPlain + 2 * hasBulge + hasWidths);
  }

  KyGePoint3d point;
  double bulge = 0, startWidth = 0, endWidth = 0;
  Kind kind = kPlain;

  bool hasBulge() const { return kind == kBulged || kind == kBulgedWide; }
  bool hasWidths() const { return kind == kWide || kind == kBulgedWide; }
  KyGePoint2d place() const { return point.convertXYPlanar2d(); }
  // Turns the bulge over, for a segment that is mirrored or walked the other way.
  void flipBulge() {
    if (hasBulge()) bulge = -bulge;
  }
};

// The segment from one vertex to the next, seen from above.
struct QvPolylineSegment : QvBulgeSegment {
  // The widths are those of `from`.
  const QvPolylineVertex& from;
  const QvPolylineVertex& to;
  uint32_t index;
  // Whether it is the first or the last segment of an open polyline. A closed one has neither.
  bool isFirst, isLast;
};

// An arc segment as an arc with center and angles, however close together its ends lie.
inline KyGeCircArc2d arcOf(const QvBulgeSegment& segment) {
  const KgeCircArc arc(segment.start, segment.end, segment.bulge);
  return {arc.center(), arc.radius(), 0, arc.endParam(), arc.majorAxis(), arc.isClockwise()};
}

// An array that grows and shrinks at both ends in constant time.
class QvPolylineVertices {
 public:
  std::span<QvPolylineVertex> all() { return std::span(slots_).subspan(first_); }
  std::span<const QvPolylineVertex> all() const { return std::span(slots_).subspan(first_); }

  void reserve(size_t count) { slots_.reserve(first_ + count); }

  void insert(size_t index, const QvPolylineVertex& vertex) {
    if (index > 0 || all().empty()) {
      slots_.insert(slots_.begin() + first_ + index, vertex);
      return;
    }
    if (first_ == 0) {
      first_ = slots_.size();
      slots_.insert(slots_.begin(), first_, {});
    }
    slots_[--first_] = vertex;
  }

  void remove(size_t index) {
    if (index > 0) {
      slots_.erase(slots_.begin() + first_ + index);
    } else if (++first_; first_ > 2 * all().size()) {
      slots_.erase(slots_.begin(), slots_.begin() + first_);
      first_ = 0;
    }
  }

 private:
  std::vector<QvPolylineVertex> slots_;
  size_t first_ = 0;  // the slots before it are free
};
