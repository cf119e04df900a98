#pragma once

#include <span>
#include <vector>

#include "display/displays/display.h"

class QvDocArx;

// Where a block is drawn by instance, the display of the layout holds only its box. These take the entities
// that a query of the current display has found, and judge those with such boxes by the blocks' own geometry:
// some go, and others come, perhaps twice.

// The rectangle is turned as the view is.
void judgeInstancesInRect(std::vector<KyDbObjectId>& found, QvDocArx& document, const KyGePoint2d& corner,
                          const KyGePoint2d& opposite, SpaceData::GetFlag kind);
void addInstancesAlongFence(std::vector<KyDbObjectId>& found, QvDocArx& document,
                            std::span<const KyGePoint2d> fence);
