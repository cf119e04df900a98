#pragma once

#include "dimension/kinds/dimension.h"
#include "entities/blocks/block_reference.h"

// A block reference that shows a dimension's block where the dimension does. It stands in no drawing.
class QvPlacedBlock : public KyDbBlockReference {
 public:
  explicit QvPlacedBlock(const KyDbDimension& dimension);

  KyGeMatrix3d blockTransform(bool) const override { return transform_; }

 private:
  const KyGeMatrix3d transform_;
};
