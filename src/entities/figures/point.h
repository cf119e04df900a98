#pragma once

#include <memory>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"
#include "display/world/world_draw.h"

struct KyDbPointImp : KyDbEntityImp, QvDrawnPoint {
  KyGePoint3d position;
  float ecsRotation = 0;

  bool drawPointSymbol(KyGiWorldDraw* draw, GraphUnitOpt* options, const KyGeMatrix3d* ecs) const override;
};

// One position. What it looks like is said by the drawing's PDMODE and PDSIZE.
class KyDbPoint : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbPoint)
  KyDbPoint() : QvWithFields(std::make_unique<KyDbPointImp>()) {}
  explicit KyDbPoint(const KyGePoint3d& position) : KyDbPoint() { getKyDbPointImp()->position = position; }

  KyGePoint3d position() const { return getKyDbPointImp()->position; }
  Kyad::ErrorStatus setPosition(const KyGePoint3d& point) {
    return store(getKyDbPointImp()->position, point);
  }
  // The rotation is kept in single precision, and makes no difference to the symbol.
  double ecsRotation() const { return getKyDbPointImp()->ecsRotation; }
  Kyad::ErrorStatus setEcsRotation(double angle) {
    return store(getKyDbPointImp()->ecsRotation, static_cast<float>(angle));
  }

  bool worldDraw(KyGiWorldDraw* draw) override { return draw->geometry().point(*this); }
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  KyDbPointImp* getKyDbPointImp() const { return static_cast<KyDbPointImp*>(imp()); }

 protected:
  void fields(QvFields& f) override;
  // The box of the symbol. One whose size is counted in pixels counts as a mere point.
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;
};
