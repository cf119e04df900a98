#pragma once

#include <span>
#include <vector>

#include "display/displays/display.h"

class QvDocArx;

// Corrects what a selection has found. Where a block is drawn once for all references (block_spaces.h), the
// display of the layout holds only a diagonal for each, so whether a reference is hit is asked of the block's
// own geometry.

// `found` has the entities that a query of the current display gave for a rectangle, which is turned as the
// view is. References whose geometry wasn't hit go, and such come that were, perhaps twice.
void judgeInstancesInRect(std::vector<KyDbObjectId>& found, QvDocArx& document, const KyGePoint2d& corner,
                          const KyGePoint2d& opposite, SpaceData::GetFlag kind);
// Adds the references whose geometry meets an open fence.
void addInstancesAlongFence(std::vector<KyDbObjectId>& found, QvDocArx& document,
                            std::span<const KyGePoint2d> fence);
