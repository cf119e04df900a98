/*
 * Builds up and combines the two forms of a clip. Loops go through `add`, which also narrows the
 * box of what can be shown, while the rectangle is set by `SetClipBoundary` and then narrowed by
 * the records around it. Neither form updates the other, so a caller that needs both must set
 * both. The `extents` follow the rectangle only through `UpdateExtents`, which has to run again
 * when the matrix changes.
 */
#include "display/appearance/clip_record.h"

std::span<const KyGePoint2d> QvClipPoints::Loop::outline() const {
  // Leaves out the two box corners at the end; a loop with fewer than two points gives an empty
  // outline instead of a wrapped size.
  return {points.data(), points.size() - std::min<size_t>(points.size(), 2)};
}

void QvClipPoints::AddClipBoundary(std::span<const KyGePoint2d> loop, bool inverted) {
  add(std::make_shared<const Loop>(Loop{{loop.begin(), loop.end()}, inverted, QvRect::around(loop)}));
}

void QvClipPoints::pushDrawInstanceLevel(std::span<const KyGePoint2d> corners, bool inverted) {
  if (corners.empty()) return;
  const QvRect box = QvRect::around(corners);
  std::vector<KyGePoint2d> loop(corners.begin(), corners.end());
  // Closes the outline only if it is open, then adds the box corners that `outline` takes off
  // again. Without them it would lose two real points.
  if (corners.front() != corners.back()) loop.push_back(corners.front());
  loop.insert(loop.end(), {box.min(), box.max()});
  AddClipBoundary(loop, inverted);
}

void QvClipPoints::copyClipBoundaries(const QvClipPoints& other) {
  // The count is taken first, so that copying a record into itself ends.
  for (size_t i = 0, count = other.loops_.size(); i < count; ++i) add(other.loops_[i]);
}

void QvClipPoints::add(std::shared_ptr<const Loop> loop) {
  // An inverted loop shows what lies outside it, so its box sets no bound.
  if (!loop->isInverted && !loop->points.empty()) shownBox_ = shownBox_.cutTo(loop->box);
  loops_.push_back(std::move(loop));
}

void QvClipPoints::SetClipBoundary(std::span<const KyGePoint2d> boundary, const KyGeMatrix3d& matrix,
                                   bool inverted) {
  isEmpty = false;
  hasRectangle = !boundary.empty();
  // The old rectangle and inversion stay behind here, so `hasRectangle` must be tested before they
  // are read.
  if (!hasRectangle) return;
  isInverted = inverted;
  rectangle = QvRect::around(boundary);
  UpdateExtents(matrix);
}

void QvClipPoints::UpdateExtents(const KyGeMatrix3d& matrix) {
  extents = rectangle.mapped(matrix.convertToLocalXYPlane());
}

void QvClipPoints::IntersectWith(const QvClipPoints& other, const KyGeMatrix3d& matrix) {
  if (other.isEmpty) {
    isEmpty = true;
  } else if (!other.hasRectangle || (hasRectangle && isInverted != other.isInverted)) {
    // A plain and an inverted clip have no common rectangle. Giving it up only means that fewer
    // entities are left out early; the loops are untouched.
    hasRectangle = false;
  } else if (hasRectangle && !rectangle.overlaps(other.rectangle)) {
    isEmpty = true;
  } else {
    // Spans of 0 to 10 and 6 to 20 leave 6 to 10. A record without a rectangle takes over the
    // other's, with its inversion.
    rectangle = hasRectangle ? rectangle.cutTo(other.rectangle) : other.rectangle;
    isInverted = other.isInverted;
    hasRectangle = true;
    UpdateExtents(matrix);
  }
}

void QvClipPoints::narrowBy(const QvClipPoints& other, const KyGeMatrix3d& matrix) {
  if (isInverted && other.isInverted) {
    hasRectangle = false;
  } else {
    IntersectWith(other, matrix);
  }
}

void QvClipPoints::SetFrontBackClip(bool frontOn, bool backOn, double front, double back) {
  isFrontClipOn = frontOn;
  isBackClipOn = backOn;
  frontDistance = front;
  backDistance = back;
}

void QvClipPoints::MergeFrontBackClip(const QvClipPoints& other) {
  if (other.isFrontClipOn) {
    frontDistance = isFrontClipOn ? std::max(frontDistance, other.frontDistance) : other.frontDistance;
    isFrontClipOn = true;
  }
  if (other.isBackClipOn) {
    backDistance = isBackClipOn ? std::min(backDistance, other.backDistance) : other.backDistance;
    isBackClipOn = true;
  }
}

QvShared<QvClipPoints> QvClipPoints::Clone() const {
  // The new record starts with no loops, so its `shownBox` is everything again, however narrow
  // this one's is.
  QvShared<QvClipPoints> clone = new QvClipPoints(0);
  clone->rectangle = rectangle;
  clone->extents = extents;
  clone->hasRectangle = hasRectangle;
  clone->isInverted = isInverted;
  clone->isEmpty = isEmpty;
  clone->SetFrontBackClip(isFrontClipOn, isBackClipOn, frontDistance, backDistance);
  return clone;
}

void QvClipPoints::ClearPoints() {
  points.clear();
  hasPoints = false;
}
