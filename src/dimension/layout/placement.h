#pragma once

#include "dimension/kinds/dimension.h"
#include "entities/blocks/block_reference.h"

// Stands in no drawing, and shows the block as the dimension does.
class QvPlacedBlock : public KyDbBlockReference {
 public:
  explicit QvPlacedBlock(const KyDbDimension& dimension);

  KyGeMatrix3d blockTransform(bool) const override { return transform_; }

 private:
  const KyGeMatrix3d transform_;
};
