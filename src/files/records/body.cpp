/*
 * Writes or reads the body of a drawing by walking one list of sections, so that both directions
 * keep the same order. Each entry pairs a writer with its reader, and the first failure ends the
 * walk. Writing refreshes the active view just before the viewport table, and refuses fixed
 * entries of another class. Reading first prepares the handle counter and the guards. Only after
 * the last section does it settle the references left open, the view and the extents of model
 * space.
 */
#include "files/records/body.h"

#include <algorithm>

#include "database/drawing/drawing_copy.h"
#include "database/drawing/guards.h"
#include "database/ids/handle_table.h"
#include "database/layouts/layout.h"
#include "database/layouts/view_record.h"
#include "database/objects/dictionary.h"
#include "database/tables/block_record.h"
#include "files/records/active_view.h"
#include "files/records/dictionary_section.h"
#include "files/records/entity_section.h"
#include "files/records/table_section.h"
#include "files/records/value_chain.h"

namespace {

// Both functions must go through the same bytes. The name is for failure messages and isn't
// written to the file here.
struct Section {
  const char* name;
  Kyad::ErrorStatus (*write)(QvFileWrite&);
  Kyad::ErrorStatus (*read)(QvFileRead&);
};

template <QvFileTable table>
constexpr Section tableSection(const char* name) {
  // The table is a template argument, so the lambdas capture nothing and can become plain function
  // pointers.
  return {name, [](QvFileWrite& file) { return QvFileSymbolTable::write(file, table); },
          [](QvFileRead& file) { return QvFileSymbolTable::read(file, table); }};
}

// Checks the objects that every drawing has from the start. A file is read into a new drawing, and can't
// replace these by objects of another class.
Kyad::ErrorStatus checkFixedEntries(QvFileWrite& file, const KyDbDictionary& named) {
  const auto* layouts = peekAs<KyDbDictionary>(file.database.layoutDictionaryId());
  const struct {
    const KyDbDictionary* dictionary;
    const char* key;
    const KyRxClass* itsClass;
  } entries[] = {{&named, "ACAD_LAYOUT", KyDbDictionary::desc()},
                 {&named, "ACAD_GROUP", KyDbDictionary::desc()},
                 {&named, "ACAD_MLINESTYLE", KyDbDictionary::desc()},
                 {layouts, "Model", KyDbLayout::desc()}};
  for (const auto& entry : entries) {
    KyDbObjectId id;
    // A missing entry passes, and so does "Model" when there is no layout dictionary.
    if (!entry.dictionary || entry.dictionary->getAt(entry.key, id) != Kyad::eOk) continue;
    // The class must be exactly this one; an object of a derived class fails too.
    if (id.peek()->isA() == entry.itsClass) continue;
    return file.fail(Kyad::eOtherEntryClass, std::string(entry.key) + " is no " + entry.itsClass->name());
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus writeNamedObjects(QvFileWrite& file) {
  const auto* named = peekAs<KyDbDictionary>(file.database.namedObjectsDictionaryId());
  if (!named) return file.fail(Kyad::eNoNamedObjects, "the drawing has none");
  const Kyad::ErrorStatus status = checkFixedEntries(file, *named);
  return status == Kyad::eOk ? QvFileDictionary::write(file, *named) : status;
}

Kyad::ErrorStatus readNamedObjects(QvFileRead& file) {
  const KyDbObjectPointer<KyDbDictionary> named(file.database.namedObjectsDictionaryId(), KyDb::kForWrite);
  return named ? QvFileDictionary::read(file, *named)
               : file.fail(Kyad::eNoNamedObjects, "the drawing's own can't be opened");
}

// The table is written from its records, so "*Active" must have its new view before that.
Kyad::ErrorStatus writeViewports(QvFileWrite& file) {
  syncActiveView(file.database);
  return QvFileSymbolTable::write(file, QvFileTable::kViewports);
}

// The order is part of the file format. Blocks must stand before named objects and entities: a
// layout looks up the word of its block at once, and entities fail when their block isn't known
// yet. Other references may point forward, since `finish` fills them in.
constexpr Section kSections[] = {
    tableSection<QvFileTable::kApplications>("applications"),
    tableSection<QvFileTable::kTextStyles>("text styles"),
    tableSection<QvFileTable::kLinetypes>("linetypes"),
    tableSection<QvFileTable::kLayers>("layers"),
    tableSection<QvFileTable::kBlocks>("blocks"),
    tableSection<QvFileTable::kDimStyles>("dimension styles"),
    {"viewports", &writeViewports, tableSection<QvFileTable::kViewports>("").read},
    {"named objects", &writeNamedObjects, &readNamedObjects},
    {"entities", &QvFileBlockTableRecord::write, &QvFileBlockTableRecord::read},
    {"variables", &QvFileSystemVariable::write, &QvFileSystemVariable::read},
};

// Looks into every block of the table, not only those of layouts. `Do` has to ask this before it
// reads the sections, since the file's own entities would count afterwards.
bool hasEntities(const KyDbDatabase& database) {
  const auto* table = peekAs<KyDbBlockTable>(database.blockTableId());
  if (!table) return false;
  const auto& entries = table->getbSymbolTableImp()->entries();
  return std::any_of(entries.begin(), entries.end(), [](const auto& entry) {
    const auto* block = peekAs<KyDbBlockTableRecord>(entry.second);
    return block && block->blockImp()->firstEntity();
  });
}

// Whether a layout other than model space has entities. Then the extents in the head may be those of the
// sheet that was current when the file was saved.
bool hasFilledSheets(const KyDbDatabase& database) {
  std::set<KyDbObjectId> blocks;
  collectLayoutBlockRecords(&database, blocks);
  blocks.erase(database.modelSpace());
  return std::any_of(blocks.begin(), blocks.end(), [](KyDbObjectId id) {
    const auto* block = peekAs<KyDbBlockTableRecord>(id);
    return block && block->blockImp()->firstEntity();
  });
}

}  // namespace

Kyad::ErrorStatus writeBody(QvFileWrite& file) {
  const CDisableAssertRead readAnyway;
  const CDisableAssertWrite unchecked;
  const CDisableCloseOption unannounced;
  for (const Section& section : kSections) {
    file.section = section.name;
    // This call returns nothing. When a new part can't be started, that shows only in the status,
    // so it is asked before the section writes.
    file.beginSection();
    const Kyad::ErrorStatus status = file.status() == Kyad::eOk ? section.write(file) : file.status();
    if (status != Kyad::eOk) return status;
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus QvFileRead::Do(const QvFileHead& head) {
  KyDbDatabaseImp& drawing = *database.GetInteriorData();
  drawing.recorder().Clear();
  KyDbHandleTable& handles = *drawing.getHandleTable();
  // The counter never goes down: with 900 in the head and 200 in the drawing it becomes 900, with
  // 100 in the head it stays 200.
  handles.setCurrentMaxHandle(std::max(head.maxHandle, handles.getCurrentMaxHandle()));
  // The extents in the head don't include what the drawing has already.
  const bool isAllFromFile = !hasEntities(database);

  // These guards last until the method returns, so `finish` and `takeActiveView` still run under
  // them.
  const CNoAutoUpdateGraphicsManager undrawn(&database);
  const QvNoRecording unrecorded(&database);
  const CTempDisableKyDbAbstractViewTableRecordCloseEvent unshown;
  const CDisableAssertRead readAnyway;
  const CDisableAssertWrite unchecked;
  const CDisableCloseOption unannounced;
  const CDisableSetDefValForAddObject asItIs;
  for (const Section& next : kSections) {
    section = next.name;
    beginSection();
    const Kyad::ErrorStatus result = status() == Kyad::eOk ? next.read(*this) : status();
    // If a section has already recorded a failure, its reason is kept and this text is dropped.
    // The text is used when only the stream has failed.
    if (result != Kyad::eOk) return fail(result, "the file ends too early");
  }
  // Needs all sections to be read, because a reference may point to an object from a later one. A
  // failed read never gets here.
  finish();
  drawing.noteEditOfAll();
  takeActiveView(database);
  if (const auto* space = peekAs<KyDbBlockTableRecord>(database.modelSpace())) {
    // The box in the head is taken only when the drawing had no entities before and no sheet has
    // any now. Otherwise null is passed, since the box might belong to a sheet or miss older
    // entities.
    const bool isRight = isAllFromFile && head.extents && !hasFilledSheets(database);
    space->blockImp()->boxes().setExtents(isRight ? &*head.extents : nullptr);
  }
  return Kyad::eOk;
}
