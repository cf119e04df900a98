#pragma once

#include "../files/drawings.h"
#include "../support/sheets.h"

// A line from (0, 0) to (100, 0) on the layer "walls", and a circle of radius 10 about (0, 50). The layout
// "Plan" shows both at half their size with the origin at (100, 100), and without walls at (300, 100).
// "Detail" shows them turned by a quarter, with (50, 0) at (0, 0).
inline void addSheets(KyDbDatabase& drawing) {
  auto* wall = new KyDbLine({0, 0, 0}, {100, 0, 0});
  wall->setLayer(addRecord(drawing, "walls", new KyDbLayerTableRecord));
  addEntity(drawing, wall);
  addEntity(drawing, new KyDbCircle({0, 50}, 10));
  addRecord(drawing, "ACAD", new KyDbRegAppTableRecord);
  const Sheet plan = addSheet(drawing, "Plan"), detail = addSheet(drawing, "Detail");
  addEntity(drawing, newViewport({100, 100}, 150, {0, 0}, 0.5), plan.block);
  addEntity(drawing, freezing("walls", newViewport({300, 100}, 150, {0, 0}, 0.5)), plan.block);
  KyDbViewport* turned = newViewport({0, 0}, 200, {50, 20}, 1, std::acos(0));
  turned->setViewCenter({20, 0});
  turned->setNonRectClipEntityId(addEntity(drawing, new KyDbCircle({0, 0}, 99), detail.block));
  turned->setPlotStyleSheet("mono");
  addEntity(drawing, turned, detail.block);
}
