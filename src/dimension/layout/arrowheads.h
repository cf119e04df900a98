#pragma once

#include <array>

#include "dimension/kinds/effective_variables.h"
#include "dimension/layout/block_entities.h"

namespace QvDim {

// What stands at one end of a dimension line: a block, else a tick when DIMTSZ asks for one, else the filled
// triangle unless another one was named.
struct Arrowhead {
  KyDbObjectId block;
  bool isNamed = false;
};

// The arrowheads of the first and the second end. A built-in one whose block the drawing lacks gets it.
std::array<Arrowhead, 2> ensureArrowBlocks(const BlockWriter& dimension, const EffectiveVariables& variables);
// The block of a built-in arrowhead, whose name may come in any letter case; it is made when the drawing
// lacks it. The tip lies at the origin, and the dimension line goes on along -X. Null for other names, and
// when the block would have to be made while someone holds the block table for write.
KyDbObjectId createArrowBlock(const QvStringA& name, const BlockWriter& dimension,
                              const EffectiveVariables& variables);
// Adds an arrowhead to the dimension's block. Its tip points in `direction`.
void drawArrowhead(BlockWriter& dimension, const Arrowhead& arrowhead, const KyGePoint3d& tip,
                   double direction, Look look, const EffectiveVariables& variables);

// Whether the name is that of a built-in arrowhead that takes no room on the line, such as an oblique tick.
bool isTickArrowBlock(const QvStringA& name);

}  // namespace QvDim
