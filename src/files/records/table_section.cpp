/*
 * Saves and loads one symbol table of a drawing as a section: a head, the table object, the number
 * of records, then the records, each with a head, a name and its object. What differs between
 * tables comes from a constant list, so the same two loops serve them all. Failures gather in the
 * state of the file, which the loops ask before each record. Reading merges into the table that
 * the drawing already has and matches records by name.
 */
#include "files/records/table_section.h"

#include <algorithm>
#include <vector>

#include "database/layouts/viewport_record.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "files/records/section.h"
#include "text/fonts/shx_registry.h"

namespace {

struct Kind {
  // A pointer to a member, so that the constant list holds for any drawing; the id itself is
  // fetched from the drawing at hand.
  KyDbObjectId KyDbDatabaseImp::FixedIds::*id;
  KyRxClass* (*recordClass)();
  Kyad::ErrorStatus missing;
  // Write what the file has after each record of this kind, and read that, or do what such a record needs
  // when it has been read. Null for nothing.
  void (*afterRecordWritten)(QvFileWrite&, const KyDbSymbolTableRecord&) = nullptr;
  void (*afterRecordRead)(QvFileRead&, KyDbSymbolTableRecord&) = nullptr;
};

// Takes nothing from the file. It runs after the record has been read, because it needs the font
// names that the style got from there.
void loadFonts(QvFileRead&, KyDbSymbolTableRecord& record) {
  const auto& style = *static_cast<KyDbTextStyleTableRecord&>(record).getTextStyleTableRecordImp();
  Qv::ShxFilesManager().fontsOfStyle(style.fileName, style.bigFontFileName);
}

void writeLinetype(QvFileWrite& file, const KyDbSymbolTableRecord& layer) {
  file.writeId(static_cast<const KyDbLayerTableRecord&>(layer).linetypeObjectId());
}
// Must read exactly the one id that `writeLinetype` puts after a layer, or the next record's head
// would be sought at the wrong place.
void readLinetype(QvFileRead& file, KyDbSymbolTableRecord& layer) {
  static_cast<KyDbLayerTableRecord&>(layer).setLinetypeObjectId(file.readId<KyDbLinetypeTableRecord>());
}

const Kind& kindOf(QvFileTable table) {
  using Ids = KyDbDatabaseImp::FixedIds;
  // The rows stand in the order of `QvFileTable`, whose value is the index: `kLayers` is 3 and
  // picks the fourth row. A new table needs its row at the same position as its enumerator.
  static constexpr Kind kKinds[] = {
      {&Ids::regAppTable, &KyDbRegAppTableRecord::desc, Kyad::eNoApplicationTable},
      {&Ids::textStyleTable, &KyDbTextStyleTableRecord::desc, Kyad::eNoTextStyleTable, nullptr, &loadFonts},
      {&Ids::linetypeTable, &KyDbLinetypeTableRecord::desc, Kyad::eNoLinetypeTable},
      {&Ids::layerTable, &KyDbLayerTableRecord::desc, Kyad::eNoLayerTable, &writeLinetype, &readLinetype},
      {&Ids::blockTable, &KyDbBlockTableRecord::desc, Kyad::eNoBlockTable},
      {&Ids::dimStyleTable, &KyDbDimStyleTableRecord::desc, Kyad::eNoDimStyleTable},
      {&Ids::viewportTable, &KyDbViewportTableRecord::desc, Kyad::eNoViewportTable},
  };
  return kKinds[static_cast<size_t>(table)];
}

namespace QvFileSymbolTableRecord {

void write(QvFileWrite& file, const Kind& kind, const KyDbSymbolTableRecord& record) {
  // The comparison is exact, so a derived class fails too. It comes before the head, so that
  // nothing of such a record gets into the file.
  if (record.isA() != kind.recordClass()) {
    file.fail(Kyad::eOtherRecordClass, "\"" + ansiToUtf8(record.name()) + "\" doesn't belong there");
    return;
  }
  // Whatever model space is called in this drawing, readers find it by this name.
  const bool isModelSpace = record.objectId() == file.database.modelSpace();
  writeSectionHead(file, "TablRec", record);
  writeText(file, isModelSpace ? QvStringA("*Model_Space") : record.name());
  QvFileKyDbObject::write(file, record);
  if (kind.afterRecordWritten) kind.afterRecordWritten(file, record);
}

void read(QvFileRead& file, const Kind& kind, KyDbSymbolTable& table, QvFileTargets& targets) {
  if (!readSectionHead(file, *kind.recordClass(), Kyad::eOtherRecordClass)) return;
  KyDbObjectId known;
  table.getAt(readText(file), known, true);
  KyDbObjectPointer<KyDbObject> object = targets.take(known);
  // A new object is made when the name is unknown, when an earlier record took its object, or when
  // that object is of another class. If the file has two records "A", the first goes into the
  // drawing's "A" and the second into a new object.
  if (!object || object->isA() != kind.recordClass())
    object = KyDbObjectPointer<KyDbObject>(static_cast<KyDbObject*>(kind.recordClass()->create()));
  auto& record = static_cast<KyDbSymbolTableRecord&>(*object);
  const QvFilePlace place = [&](KyDbObject&) {
    // The record has to be added first, since it has no id for `targets` to remember until it is
    // in the drawing.
    const Kyad::ErrorStatus status = table.add(&record);
    targets.add(record.objectId());
    return status;
  };
  if (QvFileKyDbObject::read(file, record, place) == Kyad::eOk && kind.afterRecordRead)
    kind.afterRecordRead(file, record);
}

}  // namespace QvFileSymbolTableRecord

}  // namespace

Kyad::ErrorStatus QvFileSymbolTable::write(QvFileWrite& file, QvFileTable number) {
  const Kind& kind = kindOf(number);
  const auto* table = peekAs<KyDbSymbolTable>(file.database.GetInteriorData()->ids().*kind.id);
  if (!table) return file.fail(kind.missing, "the drawing has no such table");
  // Gathered before writing, because the count stands in front of the records and must leave out
  // those that aren't saved.
  std::vector<const KyDbSymbolTableRecord*> records;
  for (const auto& [name, id] : table->getbSymbolTableImp()->entries()) {
    if (isSavedRecord(id)) records.push_back(static_cast<KyDbSymbolTableRecord*>(id.peek()));
  }
  // Model space comes first, because readers take the first block of that name for it.
  std::stable_partition(records.begin(), records.end(), [&file](const KyDbSymbolTableRecord* record) {
    return record->objectId() == file.database.modelSpace();
  });
  writeSectionHead(file, "SymTabl", *table);
  QvFileKyDbObject::write(file, *table);
  file.stream->put(static_cast<uint32_t>(records.size()));
  for (const KyDbSymbolTableRecord* record : records) {
    if (file.status() == Kyad::eOk) QvFileSymbolTableRecord::write(file, kind, *record);
  }
  return file.status();
}

Kyad::ErrorStatus QvFileSymbolTable::read(QvFileRead& file, QvFileTable number) {
  constexpr int32_t kFirstRevisionWithLongCounts = 5;
  const Kind& kind = kindOf(number);
  const KyDbObjectPointer<KyDbSymbolTable> table(file.database.GetInteriorData()->ids().*kind.id,
                                                 KyDb::kForWrite);
  if (!table) return file.fail(kind.missing, "the drawing's own table can't be opened");
  if (!readSectionHead(file, *table->isA(), Kyad::eOtherTableClass)) return file.status();
  // Needs no `place`, since the table is already in the drawing.
  QvFileKyDbObject::read(file, *table);
  // A file of revision 4 has the count in 16 bits, one of revision 5 in 32. Either way `count` is
  // a 32-bit number here, the common type of the two branches.
  auto count = file.formatRevision < kFirstRevisionWithLongCounts ? file.stream->take<uint16_t>()
                                                                  : file.stream->take<uint32_t>();
  // One `targets` lasts for the whole table; a fresh one for each record would forget which
  // objects are taken. A count beyond the real number of records ends at the first one that fails
  // to read.
  for (QvFileTargets targets; count > 0 && file.status() == Kyad::eOk; --count) {
    QvFileSymbolTableRecord::read(file, kind, *table, targets);
  }
  return file.status();
}
