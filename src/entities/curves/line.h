/*
 * Keeps a segment as two 3D points and derives the middle from them when asked. Both setters go
 * through `store`, and its status is what the caller gets back. The queries about extents, grips,
 * snaps and offsets are overrides, so code that holds a line by its base class reaches them too.
 */
#pragma once

#include "entities/curves/straight_curve.h"

// A straight segment between two points.
class KyDbLine : public QvStraightCurve {
 public:
  KY_RUNTIME_CLASS(KyDbLine)
  KyDbLine() = default;
  KyDbLine(const KyGePoint3d& start, const KyGePoint3d& end) : start_(start), end_(end) {}

  KyGePoint3d startPoint() const { return start_; }
  Kyad::ErrorStatus setStartPoint(const KyGePoint3d& point) { return store(start_, point); }
  KyGePoint3d endPoint() const { return end_; }
  Kyad::ErrorStatus setEndPoint(const KyGePoint3d& point) { return store(end_, point); }

  bool worldDraw(KyGiWorldDraw* draw) override;
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;

  // Start, middle, end.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;

 protected:
  void fields(QvFields& f) override;
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

 private:
  // Goes half the difference on from the start, heights included: for (0, 0, 2) and (4, 2, 6) it
  // is (2, 1, 4).
  KyGePoint3d middle() const { return start_ + (end_ - start_) / 2; }

  // Both keep their z, which the plane curves that `KyDbEntityToGe` makes from a line don't have.
  KyGePoint3d start_, end_;
};
