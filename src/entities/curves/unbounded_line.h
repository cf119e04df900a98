#pragma once

#include "entities/curves/straight_curve.h"

// What rays and construction lines have in common: a base point and a direction of any length. Their far ends
// lie a million such lengths away; parameters, distances and pieces are those of the line between the ends.
// They have no extents.
class QvUnboundedLine : public QvStraightCurve {
 public:
  KyGePoint3d basePoint() const { return base_; }
  void setBasePoint(const KyGePoint3d& point) { store(base_, point); }
  KyGeVector3d unitDir() const { return direction_; }
  void setUnitDir(const KyGeVector3d& direction) { store(direction_, direction); }

  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;

  // The base point alone.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  using KyDbEntity::intersectWith;
  // The line meets everything on its way, however far. `type` says whether a ray also goes on behind its
  // start. Of the flags only those of the other entity count.
  Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                  int64_t thisMarker = 0, int64_t otherMarker = 0,
                                  int32_t extendFlags = 15) const override;

  using QvStraightCurve::getClosestPointTo;
  // The line goes on beyond both ends, whatever `extend` says.
  Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                      bool extend = false) const override;
  Kyad::ErrorStatus getSamplePoints(double approximation, QvPointArray& points,
                                    KyArray<double>& params) const override;
  // Gives a ray or a construction line, as this one is.
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;

 protected:
  static constexpr double kFar = 1e6;

  explicit QvUnboundedLine(const KyGeVector3d& direction) : direction_(direction) {}

  void fields(QvFields& f) override;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;
  // The line between its ends.
  std::unique_ptr<KyDbLine> getTmpLine() const;
  KyGePoint3d pointAt(double lengths) const { return base_ + direction_ * lengths; }

 private:
  virtual bool startsAtBase() const = 0;

  KyGePoint3d base_;
  KyGeVector3d direction_;
};
