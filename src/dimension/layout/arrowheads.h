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

// Those of the first and the second end. Blocks of the built-in ones are made when they are missing.
std::array<Arrowhead, 2> ensureArrowBlocks(const BlockWriter& dimension, const EffectiveVariables& variables);
// The live block of a built-in name in any letter case, with its tip at the origin and its line along -X.
// Null for other names, and when someone holds the block table for write.
KyDbObjectId createArrowBlock(const QvStringA& name, const BlockWriter& dimension,
                              const EffectiveVariables& variables);
// `direction` is that in which the tip points.
void drawArrowhead(BlockWriter& dimension, const Arrowhead& arrowhead, const KyGePoint3d& tip,
                   double direction, Look look, const EffectiveVariables& variables);

// Of the built-in ones that take no room on the line.
bool isTickArrowBlock(const QvStringA& name);

}  // namespace QvDim
