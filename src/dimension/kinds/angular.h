/*
 * Holds the data of the two kinds of angular dimension and the entity classes that give access to
 * it. The data structs list their points in one fixed order, and the shared code files and fills
 * them through that list. An entity makes the struct of its kind in its default constructor, and
 * data() relies on that.
 */
#pragma once

#include "dimension/kinds/dimension.h"

struct QvAngularDimensionImp : KyDbDimensionImp {
  KyGePoint3d arcPoint;
  bool extArcOn = false;  // only kept

  // With a layout the picture can be rebuilt from the data, so blockField doesn't carry an
  // outdated one along in a deep copy.
  bool hasLayout() const override { return true; }
  void kindFields(QvFields& f) override;
};

struct KyDb2LineAngularDimensionImp : QvAngularDimensionImp {
  KyGePoint3d xLine1Start, xLine1End, xLine2Start, xLine2End;

  // The pointers lead into this very object and are good as long as it lives. The order is that of
  // filing and of setPoints, so a change here shifts what existing files mean.
  std::vector<KyGePoint3d*> points() override {
    return {&xLine1Start, &xLine1End, &xLine2Start, &xLine2End, &arcPoint};
  }
  Points snapPoints() const override { return {arcPoint, xLine1Start, xLine1End, xLine2Start, xLine2End}; }
  // The arc grip comes last, behind a possible text grip, and moveGrip counts on that order.
  Points grips() const override { return withTextAndLine({}, arcPoint); }
  // When the arc point moves, it takes the text along.
  void moveGrip(int32_t grip, const KyGeVector3d& offset) override;
};

// Overrides points() alone, so grips and snap points are whatever the base structs give.
struct KyDb3PointAngularDimensionImp : QvAngularDimensionImp {
  KyGePoint3d centerPoint, xLine1Point, xLine2Point;

  std::vector<KyGePoint3d*> points() override {
    return {&centerPoint, &xLine1Point, &xLine2Point, &arcPoint};
  }
};

// One of the four angles between two lines: that in which the arc point lies.
class KyDb2LineAngularDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDb2LineAngularDimension)
  KyDb2LineAngularDimension() : KyDbDimension(std::make_unique<KyDb2LineAngularDimensionImp>()) {}
  KyDb2LineAngularDimension(const KyGePoint3d& xLine1Start, const KyGePoint3d& xLine1End,
                            const KyGePoint3d& xLine2Start, const KyGePoint3d& xLine2End,
                            const KyGePoint3d& arcPoint, const char* dimText = nullptr,
                            KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, xLine1Start, setXLine1Start)
  KY_PLAIN_FIELD(KyGePoint3d, xLine1End, setXLine1End)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2Start, setXLine2Start)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2End, setXLine2End)
  KY_PLAIN_FIELD(KyGePoint3d, arcPoint, setArcPoint)
  KY_PLAIN_FIELD(bool, extArcOn, setExtArcOn)

 private:
  // The cast holds because the default constructor made this very struct, and the other
  // constructor runs that one first.
  KyDb2LineAngularDimensionImp& data() const { return static_cast<KyDb2LineAngularDimensionImp&>(*imp()); }
};

// The angle at the center between two points, on the side of the arc point.
class KyDb3PointAngularDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDb3PointAngularDimension)
  KyDb3PointAngularDimension() : KyDbDimension(std::make_unique<KyDb3PointAngularDimensionImp>()) {}
  KyDb3PointAngularDimension(const KyGePoint3d& centerPoint, const KyGePoint3d& xLine1Point,
                             const KyGePoint3d& xLine2Point, const KyGePoint3d& arcPoint,
                             const char* dimText = nullptr, KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, centerPoint, setCenterPoint)
  KY_PLAIN_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_PLAIN_FIELD(KyGePoint3d, arcPoint, setArcPoint)
  KY_PLAIN_FIELD(bool, extArcOn, setExtArcOn)

 private:
  KyDb3PointAngularDimensionImp& data() const { return static_cast<KyDb3PointAngularDimensionImp&>(*imp()); }
};
