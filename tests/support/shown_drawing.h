/*
 * Gives tests a document with a view, ready to be filled, edited, selected from and looked at. The
 * add functions put entities or table records into the drawing and answer ids, through which edit
 * opens them again. Selections make this document the active one first, then collect the ids
 * found. What is drawn is read through display, which brings the picture up to date.
 */
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "database/drawing/system_variables.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/curves/line.h"
#include "entities/polylines/polyline.h"
#include "services/selection/selection_set.h"
#include "view/document.h"
#include "view/regeneration.h"

using Ids = std::vector<KyDbObjectId>;

// A drawing in a document like the one that scripts get, with short ways to fill it and to select from it.
// All that is added is closed, and stands in model space unless a block is given.
class ShownDrawing {
 public:
  ShownDrawing() {
    document.CreateView(1700, 1200);
    Qv::SetActiveDoc(&document);
  }

  // Takes a new entity that is still open. It is closed here so that edit can open it later, and
  // its pointer then serves only to ask for the id.
  KyDbObjectId add(KyDbEntity* entity, KyDbObjectId block = {}) {
    const KyDbObjectPointer<KyDbBlockTableRecord> owner(block.isNull() ? drawing.modelSpace() : block,
                                                        KyDb::kForWrite);
    EXPECT_EQ(owner->appendAcDbEntity(entity), Kyad::eOk);
    entity->close();
    return entity->objectId();
  }
  KyDbObjectId addLine(const KyGePoint2d& start, const KyGePoint2d& end, KyDbObjectId block = {}) {
    return add(new KyDbLine(start, end), block);
  }
  KyDbObjectId addReference(KyDbObjectId shown, const KyGePoint2d& position = {}, KyDbObjectId block = {}) {
    return add(new KyDbBlockReference(position, shown), block);
  }
  // All vertices share the bulge, and the width holds at both ends of each segment. The result is
  // open and in no block yet, so it usually goes straight to add.
  static KyDbPolyline* newPolyline(const std::vector<KyGePoint2d>& points, double width = 0,
                                   double bulge = 0) {
    auto* polyline = new KyDbPolyline;
    for (const KyGePoint2d& point : points) polyline->addVertexAt(point, bulge, width, width);
    return polyline;
  }

  // The record type names its own table, so one function serves blocks, layers and linetypes.
  template <class Record>
  KyDbObjectId addNamed(const QvStringA& name) {
    const KyDbObjectPointerBase<Record> record(new Record);
    record->setName(name);
    KyDbSymbolTablePointer<typename Record::Table>(&drawing, KyDb::kForWrite)->add(record.object());
    return record->objectId();
  }
  KyDbObjectId addBlock(const QvStringA& name) { return addNamed<KyDbBlockTableRecord>(name); }
  KyDbObjectId addLayer(const QvStringA& name) { return addNamed<KyDbLayerTableRecord>(name); }
  KyDbObjectId addLinetype(const QvStringA& name, const std::vector<double>& dashes) {
    const KyDbObjectId id = addNamed<KyDbLinetypeTableRecord>(name);
    const auto linetype = edit<KyDbLinetypeTableRecord>(id);
    // The count comes first, since the lengths are then set by index below it.
    linetype->setNumDashes(static_cast<int>(dashes.size()));
    for (size_t index = 0; index < dashes.size(); ++index) {
      linetype->setDashLengthAt(static_cast<int>(index), dashes[index]);
    }
    return id;
  }
  // Answers the clip.
  KyDbObjectId clip(KyDbObjectId reference, const KyArray<KyGePoint2d>& boundary, bool isInverted = false) {
    // The reference is open only within this statement, so it is closed again before the filter is
    // edited.
    const KyDbObjectId id = edit<KyDbBlockReference>(reference)->createSpatialFilter();
    const auto filter = edit<KyDbSpatialFilter>(id);
    filter->setBoundary(boundary);
    filter->setFilterInverted(isInverted);
    return id;
  }

  // Open for write to the end of the statement.
  template <class T = KyDbEntity>
  static KyDbObjectPointer<T> edit(KyDbObjectId id) {
    return KyDbObjectPointer<T>(id, KyDb::kForWrite, true);
  }
  QvDabebaseSystemVariable& variables() { return *drawing.GetInteriorData()->SysVar(); }

  Ids window(const KyGePoint2d& corner, const KyGePoint2d& opposite, const resbuf* filter = nullptr) {
    return selected([&](KrxDbgSelSet& set) { set.windowSelect(corner, opposite, filter); });
  }
  Ids crossing(const KyGePoint2d& corner, const KyGePoint2d& opposite, const resbuf* filter = nullptr) {
    return selected([&](KrxDbgSelSet& set) { set.crossingSelect(corner, opposite, filter); });
  }
  Ids at(const KyGePoint2d& point, double aperture = 0.01) {
    return selected([&](KrxDbgSelSet& set) { set.pointSelect(point, nullptr, aperture); });
  }
  Ids fence(const KyArray<KyGePoint3d>& points) {
    return selected([&](KrxDbgSelSet& set) { set.fenceSelect(points); });
  }
  // Another document may have become active since the constructor ran, so this one is set again
  // before each selection.
  template <class Select>
  Ids selected(Select select) {
    Qv::SetActiveDoc(&document);
    KrxDbgSelSet set;
    select(set);
    Ids ids;
    set.forEach([&ids](KyDbObjectId id) { ids.push_back(id); });
    return ids;
  }

  QvDisplayHandle& display() { return *upToDateDisplay(document); }
  // Asks without updating. A call of display before it would bring the picture up to date.
  bool isStale() { return !document.DisplayHandle()->state.sources; }
  // In the order of their making.
  std::vector<const QvGraphUnit*> unitsOf(KyDbObjectId entity) {
    // Called for its effect: the units must belong to the present state of the entity.
    display();
    std::vector<const QvGraphUnit*> units;
    // The entity holds its last unit, and first leads from there to the start of the chain.
    const auto* last = static_cast<const QvGraphUnit*>(peekAs<KyDbEntity>(entity)->entityImp()->graphUnits());
    for (const QvGraphUnit* unit = last ? last->first : nullptr; unit; unit = unit->next)
      units.push_back(unit);
    return units;
  }

 private:
  // Declared ahead of the document, because members are made in order and documents must be
  // installed before one is created.
  struct Installed {
    Installed() { installDocuments(); }
  } installed_;

 public:
  QvDocArx document;
  // Bound to the document above, so it has to stay below it.
  KyDbDatabase& drawing = *document.DataBase();
};
