/*
 * Builds paper space for tests: addSheet makes a block and the layout that shows it, and
 * newViewport makes a viewport for the caller to add to such a block. freezing wraps a new
 * viewport and hands the same one on.
 */
#pragma once

#include "database/layouts/layout.h"
#include "database/tables/block_record.h"
#include "entities/sheets/viewport.h"

// Paper layouts and their viewports, which no script can make.

struct Sheet {
  KyDbObjectId layout, block;
};

inline Sheet addSheet(KyDbDatabase& drawing, const QvStringA& name) {
  const KyDbObjectPointerBase<KyDbBlockTableRecord> block(new KyDbBlockTableRecord);
  block->setName(QvStringA::format("*Paper_Space%s", name.c_str()));
  // The block goes into its table first, because the layout is given its id below.
  KyDbSymbolTablePointer<KyDbBlockTable>(&drawing, KyDb::kForWrite)->add(block.object());
  const KyDbObjectPointerBase<KyDbLayout> layout(new KyDbLayout);
  layout->setLayoutName(name);
  layout->addToLayoutDict(&drawing, block->objectId());
  return {layout->objectId(), block->objectId()};
}

// A square that is on, and has the target in its middle.
inline KyDbViewport* newViewport(const KyGePoint2d& center, double side, const KyGePoint2d& target,
                                 double scale, double twist = 0) {
  auto* viewport = new KyDbViewport;
  viewport->setCenterPoint(center);
  viewport->setWidth(side);
  viewport->setHeight(side);
  viewport->setViewTarget(target);
  // A side of 10 at scale 0.5 shows 20 units of the drawing.
  viewport->setViewHeight(side / scale);
  viewport->setTwistAngle(twist);
  viewport->setOn();
  return viewport;
}

inline KyDbViewport* freezing(const char* layer, KyDbViewport* viewport) {
  // The list names the application, then the layer, and ends with 0.
  viewport->setXData(QvResbufChain(Qv::kyutBuildList(1001, "ACAD", 1003, layer, 0)).get());
  return viewport;
}
