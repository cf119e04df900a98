/*
 * Helpers with which tests build a drawing and look into it again. addRecord, addEntity and setAt
 * each hand a new object to its owner, close it and return its id, so callers pass on ids and not
 * open pointers. fillDrawing uses them to make one drawing whose parts refer to each other, and
 * bodyOf and entitiesOf turn a drawing into values that can be compared.
 */
#pragma once

#include <string>
#include <vector>

#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/objects/xrecord.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "files/records/body.h"

// Adds a record to the table of its kind.
template <class Record>
KyDbObjectId addRecord(KyDbDatabase& drawing, const char* name, Record* record) {
  record->setName(name);
  // The record's class names its table, so the caller needn't say which one is meant.
  const KyDbSymbolTablePointer<typename Record::Table> table(&drawing, KyDb::kForWrite);
  KyDbObjectId id;
  table->add(id, record);
  // The record is still open after being added and has to be closed before it can be opened again
  // by its id.
  record->close();
  return id;
}

// To model space, or to another block.
inline KyDbObjectId addEntity(KyDbDatabase& drawing, KyDbEntity* entity, KyDbObjectId block = {}) {
  const KyDbObjectPointer<KyDbBlockTableRecord> space(block.isNull() ? drawing.modelSpace() : block,
                                                      KyDb::kForWrite);
  KyDbObjectId id;
  space->appendAcDbEntity(id, entity);
  entity->close();
  return id;
}

// The dictionary is open only during the one statement that uses it. The id returned may therefore
// serve as the dictionary of a next call, as in setAt(setAt(plans, "deep", ...), "links", ...).
inline KyDbObjectId setAt(KyDbObjectId dictionary, const char* key, KyDbObject* object) {
  KyDbObjectId id;
  KyDbObjectPointer<KyDbDictionary>(dictionary, KyDb::kForWrite)->setAt(key, object, id);
  object->close();
  return id;
}

// Something in every section of a file, and references between them.
inline void fillDrawing(KyDbDatabase& drawing) {
  auto* style = new KyDbTextStyleTableRecord;
  style->setFileName("simplex.shx");
  const KyDbObjectId styleId = addRecord(drawing, "notes", style);
  auto* linetype = new KyDbLinetypeTableRecord;
  // Makes room for dashes 0 and 1, which the next lines fill.
  linetype->setNumDashes(2);
  linetype->setDashLengthAt(0, 1);
  linetype->setDashLengthAt(1, -0.5);
  linetype->setTextAt(1, "gas");
  linetype->setShapeStyleAt(1, styleId);
  auto* layer = new KyDbLayerTableRecord;
  layer->setIsLocked(true);
  // What is referred to comes first: the style is added before the linetype that uses it, the
  // linetype before the layer, and the layer before the line.
  layer->setLinetypeObjectId(addRecord(drawing, "pipe", linetype));
  const KyDbObjectId layerId = addRecord(drawing, "pipes", layer);
  // The name under which the line gets its extra data below.
  addRecord(drawing, "PLANNER", new KyDbRegAppTableRecord);

  auto* line = new KyDbLine({1, 2, 3}, {4, 5, 6});
  line->setLayer(layerId);
  const KyDbObjectId lineId = addEntity(drawing, line);
  {
    // addEntity has closed the line, so it is opened again by its id. The braces close it before
    // the group and the xrecord refer to it.
    const KyDbObjectPointer<KyDbLine> open(lineId, KyDb::kForWrite);
    open->SegmentedWritingStringxData("PLANNER", "by hand");
    open->createExtensionDictionary();
    setAt(open->extensionDictionary(), "more", new KyDbXrecord);
  }
  const KyDbObjectId arcId = addEntity(drawing, new KyDbArc(KyGePoint3d(1, 1, 0), 2, 0.5, 1.5));
  // The new block is the third argument of addEntity, so the circle goes there and model space
  // keeps two entities, the line and the arc.
  addEntity(drawing, new KyDbCircle({5, 5}, 1), addRecord(drawing, "valve", new KyDbBlockTableRecord));

  auto* group = new KyDbGroup;
  group->append(lineId);
  group->append(arcId);
  setAt(drawing.groupDictionaryId(), "both", group);

  // A chain of two buffers on the stack, which must live until setFromRbChain has read it.
  resbuf text{}, reference{};
  text.type = 1000;
  text.value.string = const_cast<char*>("see");
  text.next = &reference;
  reference.type = 330;
  Qv::kydbGetAdsName(reference.value.name, lineId);
  auto* xrecord = new KyDbXrecord;
  xrecord->setFromRbChain(text);
  const KyDbObjectId plans = setAt(drawing.namedObjectsDictionaryId(), "plans", new KyDbDictionary);
  setAt(setAt(plans, "deep", new KyDbDictionary), "links", xrecord);
}

// What the drawing's file has between head and index; empty when it can't be written. With handles for ids it
// is alike for drawings that are alike.
inline std::string bodyOf(KyDbDatabase& drawing, QvFileWords words = QvFileWords::kHandles) {
  QvFileWriteStreamMemory stream;
  QvFileWrite file(drawing, stream, words);
  // The bytes are copied into a string, since the stream ends with this function.
  return writeBody(file) == Kyad::eOk ? std::string(stream.bytes()) : std::string();
}

// Newest first, without the erased ones.
inline std::vector<KyDbEntity*> entitiesOf(const KyDbDatabase& drawing, KyDbObjectId block = {}) {
  std::vector<KyDbEntity*> entities;
  const auto* space = peekAs<KyDbBlockTableRecord>(block.isNull() ? drawing.modelSpace() : block);
  // Erased entities stay linked in the block's list, so each record is checked before its object
  // is taken.
  for (const QvIdRecord* record = space->blockImp()->firstEntity(); record; record = record->next) {
    if (!record->has(QvIdRecord::kErased)) entities.push_back(static_cast<KyDbEntity*>(record->object));
  }
  return entities;
}
