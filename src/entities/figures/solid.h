#pragma once

#include <array>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"

// A filled quadrilateral. The first two corners make one edge and the last two the opposite one, so the
// outline runs through them as 0, 1, 3, 2.
class QvQuadrilateral : public QvWithFields<KyDbEntity> {
 public:
  QvQuadrilateral() = default;
  QvQuadrilateral(const KyGePoint3d& p0, const KyGePoint3d& p1, const KyGePoint3d& p2, const KyGePoint3d& p3)
      : corners_{p0, p1, p2, p3} {}

  // eInvalidInput for an index above 3.
  Kyad::ErrorStatus getPointAt(uint16_t index, KyGePoint3d& point) const;
  Kyad::ErrorStatus setPointAt(uint16_t index, const KyGePoint3d& point);

  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;

 protected:
  void fields(QvFields& f) override;
  bool fill(KyGiWorldDraw* draw, bool inStoredOrder) const;

  std::array<KyGePoint3d, 4> corners_;
};

// A filled quadrilateral or triangle.
class KyDbSolid : public QvQuadrilateral {
 public:
  KY_RUNTIME_CLASS(KyDbSolid)
  using QvQuadrilateral::QvQuadrilateral;
  KyDbSolid() = default;
  KyDbSolid(const KyGePoint3d& p0, const KyGePoint3d& p1, const KyGePoint3d& p2)
      : QvQuadrilateral(p0, p1, p2, p2) {}

  // A triangle may also end with its first corner.
  bool worldDraw(KyGiWorldDraw* draw) override { return fill(draw, corners_[0] == corners_[3]); }
};

// A piece of a wide line.
class KyDbTrace : public QvQuadrilateral {
 public:
  KY_RUNTIME_CLASS(KyDbTrace)
  using QvQuadrilateral::QvQuadrilateral;

  bool worldDraw(KyGiWorldDraw* draw) override { return fill(draw, false); }
};
