#pragma once

#include "dimension/kinds/dimension.h"

struct KyDbOrdinateDimensionImp : KyDbDimensionImp {
  KyGePoint3d origin, definingPoint, leaderEndPoint;
  bool usesXAxis = false, usesYAxis = false;

  std::vector<KyGePoint3d*> points() override { return {&origin, &definingPoint, &leaderEndPoint}; }
  void kindFields(QvFields& f) override;
};

// One coordinate of a point, counted from an origin: y unless it uses the X axis. It has no layout, and shows
// the block that it was given.
class KyDbOrdinateDimension : public KyDbDimension {
 public:
  KY_RUNTIME_CLASS(KyDbOrdinateDimension)
  KyDbOrdinateDimension() : KyDbDimension(std::make_unique<KyDbOrdinateDimensionImp>()) {}
  KyDbOrdinateDimension(bool useXAxis, const KyGePoint3d& definingPoint, const KyGePoint3d& leaderEndPoint,
                        const char* dimText = nullptr, KyDbObjectId dimStyle = {});

  KY_PLAIN_FIELD(KyGePoint3d, origin, setOrigin)
  KY_PLAIN_FIELD(KyGePoint3d, definingPoint, setDefiningPoint)
  KY_PLAIN_FIELD(KyGePoint3d, leaderEndPoint, setLeaderEndPoint)

  bool isUsingXAxis() const { return data().usesXAxis; }
  // False for a new dimension, until `useYAxis` was called.
  bool isUsingYAxis() const { return data().usesYAxis; }
  Kyad::ErrorStatus useXAxis() { return useAxis(true); }
  Kyad::ErrorStatus useYAxis() { return useAxis(false); }

 private:
  KyDbOrdinateDimensionImp& data() const { return static_cast<KyDbOrdinateDimensionImp&>(*imp()); }
  Kyad::ErrorStatus useAxis(bool isX);
};
