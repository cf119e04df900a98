/*
 * Lets scripts look up, list and add the records of a drawing's symbol tables. The generic methods
 * work on any symbol table, and only `add` has to know the record class, since it creates one.
 * Each table's definition picks the methods that it offers, and the name that records share is an
 * accessor in a definition of its own.
 */
#include "bindings/object_wrapper.h"
#include "database/tables/block_record.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/text_style_record.h"

// The tables of a drawing, and what all their records have.
namespace js {
namespace {

// The record that has the name, be it erased, or else a new one.
template <class Record>
constexpr auto add = method<[](typename Record::Table& self, QvStringA name) {
  // Stays null for an empty name, which is answered at once without creating anything.
  KyDbObjectId found;
  // The last argument lets erased records be found too. One that is found is answered as it is,
  // still erased.
  if (name.empty() || self.getAt(name, found, true) == Kyad::eOk) return found;
  const KyDbObjectPointerBase<Record> record(new Record);
  // The name is set before the record enters the table, and the id is asked for only afterwards,
  // because a record gets its id by being added.
  record->setName(name);
  self.add(record.object());
  return record->objectId();
}>;

constexpr auto getAt =
    method<[](const KyDbSymbolTable& self, QvStringA name, std::optional<bool> isErasedWelcome) {
      KyDbObjectId record;
      self.getAt(name, record, isErasedWelcome.value_or(false));
      return AsObject{record};
    }>;

constexpr auto has = method<[](const KyDbSymbolTable& self, QvStringA name) { return self.has(name); }>;

// All records, in the order of their names.
constexpr auto getAll = method<[](const KyDbSymbolTable& self, std::optional<bool> includesErased) {
  std::vector<KyDbObjectId> records;
  for (const auto& [name, record] : self.getbSymbolTableImp()->entries()) {
    // Erased records are left out unless the script passes true; a missing argument counts as
    // false.
    if (includesErased.value_or(false) || !record.isObjectEraseSataus()) records.push_back(record);
  }
  return records;
}>;

constexpr MethodRow blockTableMethods[] = {{"getAll", getAll}};
// A template only for the sake of `add`; the other three rows are the same for each record class.
template <class Record>
constexpr MethodRow editableTableMethods[] = {
    {"add", add<Record>}, {"getAt", getAt}, {"has", has}, {"getAll", getAll}};

// Block tables can be listed but not added to from here, and the tables for dimension and text
// styles bring no methods of their own.
const Definition tables[] = {
    {"BlockTable", {.methods = blockTableMethods, .engineClass = KyDbBlockTable::desc}},
    {"DimStyleTable", {.engineClass = KyDbDimStyleTable::desc}},
    {"LayerTable",
     {.methods = editableTableMethods<KyDbLayerTableRecord>, .engineClass = KyDbLayerTable::desc}},
    {"LinetypeTable",
     {.methods = editableTableMethods<KyDbLinetypeTableRecord>, .engineClass = KyDbLinetypeTable::desc}},
    {"TextStyleTable", {.engineClass = KyDbTextStyleTable::desc}},
};

constexpr AccessorRow recordAccessors[] = {
    property<&KyDbSymbolTableRecord::name, &KyDbSymbolTableRecord::setName>("name")};

const Definition record{"QvJSSymbolTableRecord", {.accessors = recordAccessors}};

}  // namespace
}  // namespace js
