#pragma once

#include "geometry/basics/values.h"

// Stretches and moves the plane, but never turns it. Heights stay.
struct QvPlaneMapping {
  KyGePoint2d from, to;  // one point, before and after
  double xFactor = 1, yFactor = 1;

  KyGePoint3d operator()(const KyGePoint3d& p) const {
    return {(p.x - from.x) * xFactor + to.x, (p.y - from.y) * yFactor + to.y, p.z};
  }
  QvPlaneMapping inverse() const { return {to, from, 1 / xFactor, 1 / yFactor}; }
  KyGeMatrix3d matrix() const {
    return {{xFactor, 0, 0}, {0, yFactor, 0}, {0, 0, 1}, (*this)(KyGePoint3d::kOrigin)};
  }
};

// Looks straight down on a plane, without perspective: the viewport shows the window, and more where their
// proportions differ.
struct QvCamera {
  KyGePoint2d target;                            // the middle of the window
  double windowWidth = 0, windowHeight = 0;      // in units of the plane
  double viewportWidth = 0, viewportHeight = 0;  // in pixels

  double unitsPerPixel() const;
  // To pixels, counted from the top left corner.
  QvPlaneMapping toViewport() const;
  // Moves the camera by pixels to the right and down.
  void pan(double dx, double dy);
  // A window without size moves the camera and changes nothing else.
  void lookAt(const KyGePoint3d& corner, const KyGePoint3d& opposite);
  void zoom(double factor);
};
