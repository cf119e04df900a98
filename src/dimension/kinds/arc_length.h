/*
 * Holds the data of an arc length dimension and the entity that gives access to it. The default
 * constructor makes the data, and data() casts to that type.
 */
#pragma once

#include "dimension/kinds/dimension.h"

struct KyDbArcDimensionImp : KyDbDimensionImp {
  // Floats behind accessors that speak in doubles, so 0.1 comes back as the nearest float.
  float arcStartParam = 0, arcEndParam = 1;
  KyGePoint3d arcPoint, xLine1Point, xLine2Point, centerPoint, leader1Point, leader2Point;
  bool isPartial = false, hasLeader = false;
  // Filed as 8 bits, while the accessors speak in int32_t.
  int8_t arcSymbolType = 0;

  // The leader points stand last, so setPoints with four values, as the constructor calls it,
  // leaves them as they are.
  std::vector<KyGePoint3d*> points() override {
    return {&arcPoint, &xLine1Point, &xLine2Point, &centerPoint, &leader1Point, &leader2Point};
  }
  void kindFields(QvFields& f) override;
};

// The length of an arc. It has no layout, and shows the block that it was given.
class KyDbArcDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbArcDimension)
  KyDbArcDimension() : KyDbDimension(std::make_unique<KyDbArcDimensionImp>()) {}
  KyDbArcDimension(const KyGePoint3d& centerPoint, const KyGePoint3d& xLine1Point,
                   const KyGePoint3d& xLine2Point, const KyGePoint3d& arcPoint, const char* dimText = nullptr,
                   KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, arcPoint, setArcPoint)
  KY_PLAIN_FIELD(KyGePoint3d, xLine1Point, setXLine1Point)
  KY_PLAIN_FIELD(KyGePoint3d, xLine2Point, setXLine2Point)
  KY_PLAIN_FIELD(KyGePoint3d, centerPoint, setCenterPoint)
  KY_PLAIN_FIELD(KyGePoint3d, leader1Point, setLeader1Point)
  KY_PLAIN_FIELD(KyGePoint3d, leader2Point, setLeader2Point)
  KY_PLAIN_FIELD(double, arcStartParam, setArcStartParam)
  KY_PLAIN_FIELD(double, arcEndParam, setArcEndParam)
  KY_PLAIN_FIELD(bool, isPartial, setIsPartial)
  KY_PLAIN_FIELD(bool, hasLeader, setHasLeader)
  KY_PLAIN_FIELD(int32_t, arcSymbolType, setArcSymbolType)

 private:
  KyDbArcDimensionImp& data() const { return static_cast<KyDbArcDimensionImp&>(*imp()); }
};
