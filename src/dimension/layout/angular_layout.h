#pragma once

#include "dimension/layout/block_builder.h"

namespace QvDim {

// Fills the block of a two-line or three-point angular dimension. False, with nothing added, for parallel
// lines.
bool makeAngularDimension(MakeDimensions& builder);

}  // namespace QvDim
