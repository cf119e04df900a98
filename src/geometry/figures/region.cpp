/*
 * Fills a region from contours given by pointer, either copied or taken over, and measures its
 * box. Null pointers are skipped on both ways.
 */
#include "geometry/figures/region.h"

#include <memory>

#include "geometry/basics/kernel_box.h"

void KyGeRegion::addContour(Contour* contour) {
  // The contour is moved out first; its emptied shell is deleted when the `if` ends.
  if (const std::unique_ptr<Contour> given{contour}) addContour(std::move(*given));
}

void KyGeRegion::setData(const std::vector<Contour*>& contours) {
  std::vector<Contour> copies;  // the given ones may be its own
  for (const Contour* contour : contours) {
    if (contour) copies.push_back(*contour);
  }
  contours_ = std::move(copies);
}

void KyGeRegion::useData(std::vector<Contour*>& contours) {
  clear();
  // Empties the caller's list before the first contour is deleted, so that it holds no dangling
  // pointers.
  for (Contour* contour : std::exchange(contours, {})) addContour(contour);
}

bool KyGeRegion::getExtents(KyGePoint3d& min, KyGePoint3d& max) const {
  KgeBox2d box;
  const KyGePoint3d* first = nullptr;
  for (const Contour& contour : contours_) {
    for (const KyGePoint3d& point : contour) {
      if (!first) first = &point;
      box.add(point.convertXYPlanar2d());
    }
  }
  if (box.isEmpty()) return false;
  min = {box.min.x, box.min.y, first->z};
  max = {box.max.x, box.max.y, first->z};
  return true;
}
