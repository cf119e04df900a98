#pragma once

#include "entities/pictures/raster_image.h"

// Hides what lies behind the polygon of its vertices. It has no picture.
class KyDbWipeout : public KyDbRasterImage {
 public:
  KY_RUNTIME_CLASS(KyDbWipeout)

  // The wipeout has a frame when the drawing's WIPEOUTFRAME is set.
  bool worldDraw(KyGiWorldDraw* draw) override;
  // eNoVertices for a wipeout without vertices.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The vertices; none when there are more than 50.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;

 protected:
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override { return KyDbEntity::boxOfShape(toPlane); }

 private:
  int32_t gripCount() const;
};
