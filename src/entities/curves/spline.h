#pragma once

#include "curvekernel/curves/curve_wrapper.h"
#include "display/world/world_draw.h"
#include "entities/curves/planar_curve.h"
#include "geometry/curves/nurbs_curve2d.h"

class KyDbSplineImp;

// A NURBS in the XY plane, given by control points or fitted through points. Heights that it is given are
// dropped. Queries for a point off the curve answer for the nearest one.
class KyDbSpline : public QvPlanarCurve<const KyGeNurbCurve2d&> {
 public:
  KY_RUNTIME_CLASS(KyDbSpline)
  // A spline without control points.
  KyDbSpline();
  explicit KyDbSpline(KyGeNurbCurve2d curve);
  KyDbSplineImp* getKyDbSplineImp() const;
  const KyGeNurbCurve2d& planeCurve() const override;
  size_t heldMemory() const override;

  // Appends the points. eNoSuchKey when there are none.
  Kyad::ErrorStatus getFitData(QvPointArray& fitPoints, int32_t& degree, double& fitTolerance,
                               bool& tangentsExist, KyGeVector3d& startTangent,
                               KyGeVector3d& endTangent) const;
  // Always a cubic; a zero tangent counts as none. eOk even when no curve fits: nothing changes then.
  Kyad::ErrorStatus setFitData(const QvPointArray& fitPoints, int32_t degree, double fitTolerance,
                               const KyGeVector3d& startTangent, const KyGeVector3d& endTangent, bool = false,
                               bool = false);
  // Appends to the arrays; `closed` is always false. eUnsupported when there is no control point.
  Kyad::ErrorStatus getNurbsData(int32_t& degree, bool& rational, bool& closed, bool& periodic,
                                 QvPointArray& controlPoints, KyArray<double>& knots,
                                 KyArray<double>& weights, double& controlPtTol, double& knotTol) const;
  // Replaces the curve and drops its fit data. `rational`, `closed` and the tolerances don't count. eOk even
  // when the numbers make no curve: nothing changes then.
  Kyad::ErrorStatus setNurbsData(int32_t degree, bool rational, bool closed, bool periodic,
                                 const QvPointArray& controlPoints, const KyArray<double>& knots,
                                 const KyArray<double>& weights, double controlPtTol = 0, double knotTol = 0);

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;
  // False with any geometry but the engine's own.
  bool worldDraw(KyGiWorldDraw* draw) override;
  // eInvalidInput when the spline is empty.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // eInvalidInput unless it is closed.
  Kyad::ErrorStatus getArea(double& area) const override;
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;

  // The fit points, or else the control points.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  // eUnsupported for a grip that doesn't exist.
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;

  // Where one point is answered, it keeps the caller's z.
  Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const override;
  Kyad::ErrorStatus getPointAtParam(double param, KyGePoint3d& point) const override;
  Kyad::ErrorStatus getParamAtPoint(const KyGePoint3d& point, double& param) const override;
  // eInvalidInput beyond the ends.
  Kyad::ErrorStatus getPointAtDist(double distance, KyGePoint3d& point) const override;
  Kyad::ErrorStatus getSamplePoints(double approximation, QvPointArray& points,
                                    KyArray<double>& params) const override;

  // The spline is never extended. With itself it gives each crossing twice. One of more than 1,640 control
  // points, or of a degree above 9, meets nothing.
  using KyDbEntity::intersectWith;
  Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                  int64_t thisMarker = 0, int64_t otherMarker = 0,
                                  int32_t extendFlags = 15) const override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;
  // Offsets and pieces replace what `curves` holds. Where no spline can follow the offset, it is the offset
  // of a polyline through samples.
  Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                      const KyGePoint3d& sidePoint) const override;
  using QvPlanarCurve::getSplitCurves;
  Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const override;

 private:
  KyGeNurbCurve2d& change();
};

class KyDbSplineImp : public KyDbEntityImp, public KyDbEntityImpExtentsCache, public QvDrawnSpline {
 public:
  const KyGeNurbCurve2d& curve() const { return curve_; }
  // The caller has checked that it may write.
  KyGeNurbCurve2d& changeCurve() {
    dropExtents();
    kernelCurve_.reset();
    return curve_;
  }
  // The curve as the second kernel knows it, which is made when it is first asked for. Null when it is too
  // large for that.
  const KoGeCurve2d* kernelCurve() const;
  bool keepsKernelCurve() const { return kernelCurve_ != nullptr; }
  // Adds the spline as chords that are fine enough for the view.
  bool drawSpline(KyGiWorldDraw* draw, GraphUnitOpt* options, const KyGeMatrix3d* ecs) const override;

 private:
  KyGeNurbCurve2d curve_;
  mutable std::unique_ptr<KoGeCurve2d> kernelCurve_;
};

inline KyDbSplineImp* KyDbSpline::getKyDbSplineImp() const { return static_cast<KyDbSplineImp*>(imp()); }
