#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "database/objects/entity.h"
#include "database/objects/with_fields.h"

// Every entity that is a curve. Curves have their own linetype, linetype scale, lineweight and thickness.
//
// Queries that a kind of curve can't answer give eUnsupported, offsets and splits eInvalidInput, and leave
// their outputs alone. What offsets and splits append are new curves in no drawing, owned by the caller; they
// have nothing of the old one's layer, colour or linetype. Splits pass over parameters outside the curve.
class KyDbCurve : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbCurve)
  KyDbCurve() = default;

  using KyDbEntity::setLinetype;
  KyDbObjectId linetypeId() const override { return linetype_; }
  Kyad::ErrorStatus setLinetype(KyDbObjectId linetype, bool = true) override {
    return store(linetype_, linetype);
  }
  // Scale and thickness are kept in single precision.
  double linetypeScale() const override { return linetypeScale_; }
  Kyad::ErrorStatus setLinetypeScale(double scale, bool = true) override {
    return store(linetypeScale_, static_cast<float>(scale));
  }
  double thickness() const override { return thickness_; }
  Kyad::ErrorStatus setThickness(double thickness) override {
    return store(thickness_, static_cast<float>(thickness));
  }
  KyDb::LineWeight lineWeight() const override { return static_cast<KyDb::LineWeight>(lineWeight_); }
  Kyad::ErrorStatus setLineWeight(KyDb::LineWeight weight, bool = true) override {
    if (weight != static_cast<int16_t>(weight)) return Kyad::eInvalidInput;
    return store(lineWeight_, static_cast<int16_t>(weight));
  }

  // Each kind of curve has its own parameter, which grows from the start to the end.
  virtual Kyad::ErrorStatus getStartParam(double& param) const;
  virtual Kyad::ErrorStatus getEndParam(double& param) const;
  virtual Kyad::ErrorStatus getStartPoint(KyGePoint3d& point) const;
  virtual Kyad::ErrorStatus getEndPoint(KyGePoint3d& point) const;
  virtual Kyad::ErrorStatus getPointAtParam(double param, KyGePoint3d& point) const;
  // eInvalidInput when the point isn't on the curve.
  virtual Kyad::ErrorStatus getParamAtPoint(const KyGePoint3d& point, double& param) const;

  // Distances are lengths along the curve from its start.
  virtual Kyad::ErrorStatus getDistAtParam(double param, double& distance) const;
  virtual Kyad::ErrorStatus getParamAtDist(double distance, double& param) const;
  virtual Kyad::ErrorStatus getDistAtPoint(const KyGePoint3d& point, double& distance) const;
  virtual Kyad::ErrorStatus getPointAtDist(double distance, KyGePoint3d& point) const;

  virtual Kyad::ErrorStatus getFirstDeriv(const KyGePoint3d& point, KyGeVector3d& derivative) const;
  virtual Kyad::ErrorStatus getFirstDeriv(double param, KyGeVector3d& derivative) const;
  virtual Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, const KyGeVector3d& direction,
                                              KyGePoint3d& closest, bool extend = false) const;
  // With `extend` the curve goes on beyond its ends.
  virtual Kyad::ErrorStatus getClosestPointTo(const KyGePoint3d& given, KyGePoint3d& closest,
                                              bool extend = false) const;
  // Appends points whose chords deviate by at most `approximation`, and their parameters.
  virtual Kyad::ErrorStatus getSamplePoints(double approximation, QvPointArray& points,
                                            KyArray<double>& params) const;

  virtual Kyad::ErrorStatus getOffsetCurves(double distance, QvNewEntities& curves) const;
  // Offsets the curve to the side on which the point lies.
  virtual Kyad::ErrorStatus getOffsetCurvesEx(double distance, QvNewEntities& curves,
                                              const KyGePoint3d& sidePoint) const;
  virtual Kyad::ErrorStatus getSplitCurves(const QvPointArray& points, QvNewEntities& curves) const;
  virtual Kyad::ErrorStatus getSplitCurves(const KyArray<double>& params, QvNewEntities& curves) const;

  // The places at which parameters cut the curve, in their order and each once. One that would leave no piece
  // between itself and an end is that end. Nothing when a parameter isn't finite.
  std::optional<KyArray<double>> cutsAt(const KyArray<double>& params) const;

 protected:
  explicit KyDbCurve(std::unique_ptr<KyDbEntityImp> imp) : QvWithFields(std::move(imp)) {}

  // The fields of its own that a kind of curve files after those of every entity.
  void fields(QvFields&) override {}

 private:
  KyDbObjectId linetype_;
  float linetypeScale_ = 1;
  float thickness_ = 0;
  int16_t lineWeight_ = KyDb::kDefaultWeight;
};
