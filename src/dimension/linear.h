#pragma once

#include "dimension/dimension.h"

struct KyDbAlignedDimensionImp : KyDbDimensionImp {
  KyGePoint3d xLine1Point, xLine2Point, dimLinePoint;
  double oblique = 0;

  bool hasLayout() const override { return true; }
  std::vector<KyGePoint3d*> points() override { return {&xLine1Point, &xLine2Point, &dimLinePoint}; }
  void kindFields(QvFields& f) override;
};

// Keeps what an aligned one does, and a direction.
struct KyDbRotatedDimensionImp : KyDbAlignedDimensionImp {
  double rotation = 0;

  void kindFields(QvFields& f) override;
  void turnWith(const KyGeMatrix3d& transform) override;
};

// The distance between two points, shown on a line through `dimLinePoint`. `oblique` is the angle from that
// line to the extension lines, on the side where it lies; 0 leaves them upright.
class KyDbAlignedDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbAlignedDimension)
  KyDbAlignedDimension() : KyDbDimension(std::make_unique<KyDbAlignedDimensionImp>()) {}
  KyDbAlignedDimension(const KyGePoint3d& xLine1Point, const KyGePoint3d& xLine2Point,
                       const KyGePoint3d& dimLinePoint, const char* dimText = nullptr,
                       KyDbObjectId dimStyle = {});

  KY_DIMENSION_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_DIMENSION_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_DIMENSION_FIELD(KyGePoint3d, dimLinePoint, setDimLinePoint)
  KY_DIMENSION_FIELD(double, oblique, setOblique)

  // The three points. The line keeps its distance from an origin that moves, and takes the text along.
  Kyad::ErrorStatus getGripPoints(KyDbPointArray& points, uint32_t flags = 0) const override;
  Kyad::ErrorStatus moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, KyDbPointArray& points,
                                   KyDbIntArray& geometryIds) const override;

 private:
  KyDbAlignedDimensionImp& data() const { return static_cast<KyDbAlignedDimensionImp&>(*imp()); }
};

// The same along a given direction. A line point beside the two origins, between their heights, measures
// across that direction.
class KyDbRotatedDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbRotatedDimension)
  KyDbRotatedDimension() : KyDbDimension(std::make_unique<KyDbRotatedDimensionImp>()) {}
  KyDbRotatedDimension(double rotation, const KyGePoint3d& xLine1Point, const KyGePoint3d& xLine2Point,
                       const KyGePoint3d& dimLinePoint, const char* dimText = nullptr,
                       KyDbObjectId dimStyle = {});

  KY_DIMENSION_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_DIMENSION_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_DIMENSION_FIELD(KyGePoint3d, dimLinePoint, setDimLinePoint)
  KY_DIMENSION_FIELD(double, oblique, setOblique)
  KY_DIMENSION_FIELD(double, rotation, setRotation)

  // The origins, the text if it may move by itself, and the line point unless the text's grip lies there.
  Kyad::ErrorStatus getGripPoints(KyDbPointArray& points, uint32_t flags = 0) const override;
  Kyad::ErrorStatus moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, KyDbPointArray& points,
                                   KyDbIntArray& geometryIds) const override;

 private:
  KyDbRotatedDimensionImp& data() const { return static_cast<KyDbRotatedDimensionImp&>(*imp()); }
};
