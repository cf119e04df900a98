#pragma once

#include "dimension/kinds/dimension.h"

struct KyDbAlignedDimensionImp : KyDbDimensionImp {
  KyGePoint3d xLine1Point, xLine2Point, dimLinePoint;
  double oblique = 0;

  bool hasLayout() const override { return true; }
  std::vector<KyGePoint3d*> points() override { return {&xLine1Point, &xLine2Point, &dimLinePoint}; }
  void kindFields(QvFields& f) override;
  Points snapPoints() const override { return {xLine1Point, xLine2Point, dimLinePoint}; }
  // When a measured point moves, the dimension line keeps its distance from the points. When the line moves,
  // it takes the text along.
  void moveGrip(int32_t grip, const KyGeVector3d& offset) override;

 protected:
  void moveLineWithText(const KyGeVector3d& offset);
};

// Keeps what an aligned dimension does, and a direction.
struct KyDbRotatedDimensionImp : KyDbAlignedDimensionImp {
  double rotation = 0;

  void kindFields(QvFields& f) override;
  void turnWith(const KyGeMatrix3d& transform) override;
  Points grips() const override { return withTextAndLine({xLine1Point, xLine2Point}, dimLinePoint); }
  void moveGrip(int32_t grip, const KyGeVector3d& offset) override;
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

  KY_PLAIN_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_PLAIN_FIELD(KyGePoint3d, dimLinePoint, setDimLinePoint)
  KY_PLAIN_FIELD(double, oblique, setOblique)

 private:
  KyDbAlignedDimensionImp& data() const { return static_cast<KyDbAlignedDimensionImp&>(*imp()); }
};

// The distance between two points along a given direction, shown on a line through `dimLinePoint`. When that
// point lies beside the two points, at a height between theirs, the distance is measured across the direction
// instead. `oblique` is the angle from the line to the extension lines, as with an aligned dimension.
class KyDbRotatedDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbRotatedDimension)
  KyDbRotatedDimension() : KyDbDimension(std::make_unique<KyDbRotatedDimensionImp>()) {}
  KyDbRotatedDimension(double rotation, const KyGePoint3d& xLine1Point, const KyGePoint3d& xLine2Point,
                       const KyGePoint3d& dimLinePoint, const char* dimText = nullptr,
                       KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_PLAIN_FIELD(KyGePoint3d, dimLinePoint, setDimLinePoint)
  KY_PLAIN_FIELD(double, oblique, setOblique)
  KY_PLAIN_FIELD(double, rotation, setRotation)

 private:
  KyDbRotatedDimensionImp& data() const { return static_cast<KyDbRotatedDimensionImp&>(*imp()); }
};
