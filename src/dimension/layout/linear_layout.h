#pragma once

#include "dimension/layout/block_builder.h"

namespace QvDim {

// Fills the block of a rotated or aligned dimension.
void makeLinearDimension(MakeDimensions& builder);

}  // namespace QvDim
