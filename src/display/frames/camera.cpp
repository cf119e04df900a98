/*
 * Derives one scale for both axes from window and viewport; the pixel mapping and `pan` rest on
 * it, and `zoom` and `lookAt` change it through the window.
 */
#include "display/frames/camera.h"

#include <algorithm>

// The larger quotient makes the whole window fit: 100 by 100 units in 200 by 100 pixels give 1,
// not 0.5.
double QvCamera::unitsPerPixel() const {
  return std::max(windowWidth / viewportWidth, windowHeight / viewportHeight);
}

QvPlaneMapping QvCamera::toViewport() const {
  const double pixelsPerUnit = 1 / unitsPerPixel();
  return {target, {viewportWidth / 2, viewportHeight / 2}, pixelsPerUnit, -pixelsPerUnit};
}

void QvCamera::pan(double dx, double dy) { target += KyGeVector2d(dx, -dy) * unitsPerPixel(); }

void QvCamera::lookAt(const KyGePoint3d& corner, const KyGePoint3d& opposite) {
  const KyGeVector3d diagonal = opposite - corner;
  target = (corner + diagonal / 2).convertXYPlanar2d();
  if (diagonal.x == 0 && diagonal.y == 0) return;
  windowWidth = std::abs(diagonal.x);
  windowHeight = std::abs(diagonal.y);
}

void QvCamera::zoom(double factor) {
  windowWidth /= factor;
  windowHeight /= factor;
}
