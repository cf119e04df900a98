#pragma once

#include <memory>
#include <vector>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"
#include "geometry/figures/region.h"

struct KyDbQvRegionImp : KyDbEntityImp {
  KyGeRegion region;
};

// An area inside closed contours. It is drawn as their outlines; what it computes is up to `KyGeRegion`.
class KyDbQvRegion : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbQvRegion)
  KyDbQvRegion() : QvWithFields(std::make_unique<KyDbQvRegionImp>()) {}

  bool isEmpty() const { return region().isEmpty(); }
  int32_t getContourCount() const { return static_cast<int32_t>(region().contours().size()); }
  // Valid until the region changes. False, and null, for an index that names none.
  bool getContour(int32_t index, const KyGeRegion::Contour*& contour) const;
  void addContour(const KyGeRegion::Contour& contour);
  void setRegionData(const std::vector<KyGeRegion::Contour*>& contours);
  Kyad::ErrorStatus copyData(const KyDbQvRegion* other);
  void clearData() { setRegionData({}); }

  // Appends new regions, which the caller owns. True when `results` holds any afterwards.
  bool booleanOption(int32_t type, const KyDbQvRegion& other, std::vector<KyDbQvRegion*>& results) const;
  // These answer what `KyGeRegion` does. When that is false, `result` stays as it is.
  bool InflatePaths(KyDbQvRegion& result, double delta, int32_t joinType, int32_t endType) const;
  bool triangulate(KyDbQvRegion& result, bool flag) const;
  Kyad::ErrorStatus getArea(double& area) const override;

  bool worldDraw(KyGiWorldDraw* draw) override;
  // eInvalidInput without a point.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // A closed polyline for each contour.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  // All points, contour by contour.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;

 protected:
  void fields(QvFields& f) override;

 private:
  KyGeRegion& region() const { return static_cast<KyDbQvRegionImp*>(imp())->region; }
};
