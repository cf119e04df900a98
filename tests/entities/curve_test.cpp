/*
 * Checks the defaults of a plain KyDbCurve and that a clone carries over the values set on it.
 */
#include "entities/curves/curve.h"

#include <gtest/gtest.h>

namespace {

TEST(Curve, KeepsItsOwnLinetypeScaleWeightAndThickness) {
  KyDbCurve curve;
  EXPECT_TRUE(curve.linetypeId().isNull());
  EXPECT_EQ(curve.linetypeScale(), 1);
  EXPECT_EQ(curve.lineWeight(), KyDb::kDefaultWeight);
  EXPECT_EQ(curve.thickness(), 0);

  curve.setLinetypeScale(0.1);
  curve.setLineWeight(KyDb::LineWeight(211));
  curve.setThickness(-2.5);
  const std::unique_ptr<KyRxObject> copy(curve.clone());
  const KyDbCurve* copied = KyDbCurve::cast(copy.get());
  ASSERT_TRUE(copied);
  // The scale comes back with float precision, and 0.1f does not equal the double 0.1.
  EXPECT_EQ(copied->linetypeScale(), 0.1f);
  EXPECT_EQ(copied->lineWeight(), 211);
  EXPECT_EQ(copied->thickness(), -2.5);
}

}  // namespace
