#pragma once

#include "dimension/block_builder.h"

namespace QvDim {

// Fills the block of a rotated or aligned dimension.
void makeLinearDimension(MakeDimensions& builder);

}  // namespace QvDim
