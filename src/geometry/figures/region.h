#pragma once

#include <utility>
#include <vector>

#include "geometry/basics/array.h"
#include "geometry/basics/values.h"

// A list of closed contours, with the region as their owner.
class KyGeRegion {
 public:
  using Contour = KyArray<KyGePoint3d>;

  // A region of empty contours isn't empty.
  bool isEmpty() const { return contours_.empty(); }
  // Null when there is no such contour. Good until the region changes.
  const Contour* atData(int32_t index) const {
    return index >= 0 && static_cast<size_t>(index) < contours_.size() ? &contours_[index] : nullptr;
  }
  std::vector<Contour>& contours() { return contours_; }
  void addContour(Contour contour) { contours_.push_back(std::move(contour)); }
  // Takes over a contour that was made with `new`.
  void addContour(Contour* contour);
  // Replace all contours. `setData` copies the new ones; `useData` takes them over and empties the list.
  void setData(const std::vector<Contour*>& contours);
  void useData(std::vector<Contour*>& contours);
  void clear() { contours_.clear(); }

  // The box of all contours in x and y; both corners have the z of the first point. False, with both
  // untouched, when there is no point.
  bool getExtents(KyGePoint3d& min, KyGePoint3d& max) const;

  // The engine has no algebra of areas: 0 and false, and the results stay as they are.
  struct InflateParam {
    int32_t joinType = 0, endType = 0;
    bool simplify = true;
    double tolerance = 0.1, miterLimit = 2, arcTolerance = 0;
  };
  double area() const { return 0; }
  bool booleanOption(int32_t /*type*/, const KyGeRegion& /*other*/,
                     std::vector<KyGeRegion*>& /*results*/) const {
    return false;
  }
  bool InflatePaths(KyGeRegion& /*result*/, double /*delta*/, const InflateParam&) const { return false; }
  bool triangulate(KyGeRegion& /*result*/, bool) const { return false; }

 private:
  std::vector<Contour> contours_;
};
