#pragma once

#include "dimension/dimension.h"
#include "entities/blocks/block_reference.h"

// Stands in no drawing, and shows the block as the dimension does.
class QvPlacedBlock : public KyDbBlockReference {
 public:
  explicit QvPlacedBlock(const KyDbDimension& dimension);
};
