#pragma once

#include "dimension/layout/block_builder.h"

namespace QvDim {

// Fills the block of a radial or diametric dimension. With DIMTMOVE 0 the chord point turns towards the text.
void makeRadialDimension(MakeDimensions& builder);

}  // namespace QvDim
