/*
 * Fills a drawing with sample curves for tests that need varied geometry. The entity geometry is
 * installed first, then each curve is built and added to the given database.
 */
#pragma once

#include "drawings.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/polylines/polyline.h"

// A polyline with every kind of vertex, an elliptical arc, and splines by fit points and by control points.
inline void addCurves(KyDbDatabase& drawing) {
  installEntityGeometry();
  auto* polyline = new KyDbPolyline;
  polyline->addVertexAt({0, 0, 1});
  polyline->addVertexAt({4, 0, 2}, 0.5);
  polyline->addVertexAt({4, 3, 3}, 0, 0.25, 0.5);
  polyline->addVertexAt({0, 3, 4}, -0.25, 0.5, 0);
  polyline->setClosed(true);
  polyline->setType(static_cast<KyDbPolyline::PolylineType>(3));
  addEntity(drawing, polyline);
  // The major axis (3, 4, 0) is 5 long, so the ratio 0.5 makes the minor one 2.5.
  addEntity(drawing, new KyDbEllipse({1, 2, 0}, -KyGeVector3d::kZAxis, {3, 4, 0}, 0.5, 1, 4));

  const QvPointArray points{{0, 0, 0}, {1, 2, 0}, {3, 1, 0}, {4, -2, 0}};
  auto *fitted = new KyDbSpline, *periodic = new KyDbSpline;
  fitted->setFitData(points, 3, 1e-4, {0, 1, 0}, {});
  // Four points take four weights but five knots; a clamped curve of degree 2 would need 4 + 2 + 1
  // = 7.
  periodic->setNurbsData(2, true, true, true, points, {0, 1, 2, 4, 5}, {1, 2, 1, 0.5});
  addEntity(drawing, fitted);
  addEntity(drawing, periodic);
}
