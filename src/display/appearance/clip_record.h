#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "display/appearance/shared.h"
#include "display/frames/extents.h"

// The clip of what is drawn inside a block reference, an image or a viewport. The record keeps it in two
// forms. The loops are exact, for whoever cuts vertices. The rectangle, with the distances in front and
// behind, only lets whole entities be left out.
class QvClipPoints final : public QvCounted {
 public:
  struct Loop {
    // In the drawing's coordinates: the closed outline, and then the two corners of its box.
    std::vector<KyGePoint2d> points;
    bool isInverted = false;  // what lies outside is shown
    QvRect box;

    std::span<const KyGePoint2d> outline() const;
  };

  explicit QvClipPoints(uint32_t id) : id(id) {}

  void AddClipBoundary(std::span<const KyGePoint2d> points, bool inverted);
  // Adds a loop by its corners alone, which need not end with the first.
  void pushDrawInstanceLevel(std::span<const KyGePoint2d> corners, bool inverted);
  // Adds all loops of an enclosing record. The two then share them.
  void copyClipBoundaries(const QvClipPoints& other);
  const std::vector<std::shared_ptr<const Loop>>& loops() const { return loops_; }
  // What the boxes of all loops that aren't inverted have in common: nothing outside it is shown.
  const QvRect& shownBox() const { return shownBox_; }

  // The rectangle becomes the box of the points; there is none without points. Adds no loop.
  void SetClipBoundary(std::span<const KyGePoint2d> points, const KyGeMatrix3d& matrix, bool inverted);
  void UpdateExtents(const KyGeMatrix3d& matrix);
  // Narrows the rectangle by that of an enclosing record. Touching is no overlap.
  void IntersectWith(const QvClipPoints& other, const KyGeMatrix3d& matrix);
  // Narrows the rectangle as `IntersectWith` does, but two inverted clips leave none: what they hide together
  // fits in no rectangle.
  void narrowBy(const QvClipPoints& other, const KyGeMatrix3d& matrix);

  void SetFrontBackClip(bool frontOn, bool backOn, double front, double back);
  // Keeps the tighter of the two distances, in front and behind.
  void MergeFrontBackClip(const QvClipPoints& other);

  // A copy with id 0, and without loops, points and draw sets.
  QvShared<QvClipPoints> Clone() const;
  void ClearPoints();

  const uint32_t id;  // 1 to 65,536 when it comes from an index
  QvRect rectangle;   // in the boundary's own coordinates
  QvRect extents;     // the box of that rectangle under the matrix that was given last
  bool hasRectangle = false, isInverted = false;
  bool isEmpty = false;  // everything is cut away
  bool isFrontClipOn = false, isBackClipOn = false;
  double frontDistance = 0.1, backDistance = -0.1;

  // What frames keep here.
  std::vector<KyGePoint3d> points;
  bool hasPoints = false;
  std::array<void*, 3> drawSets{};  // normal, small, stroke; good for one frame

 private:
  void add(std::shared_ptr<const Loop> loop);

  std::vector<std::shared_ptr<const Loop>> loops_;
  QvRect shownBox_ = QvRect::everything();
};
