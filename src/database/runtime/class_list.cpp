/*
 * Registers the engine's own classes from a fixed table, joined by name with the creators that the
 * program brings along. Each `KyRxClassEntry` puts itself into a linked list when it is
 * constructed, and `registerRxClasses` later walks the table and registers the rows that have an
 * entry. The table decides the order, so parents come before their children however the entries
 * were constructed. A class outside the table can be registered through its entry with
 * `registerUnder`.
 */
#include "database/runtime/class_list.h"

#include <iterator>
#include <string_view>
#include <unordered_map>

namespace {

// A row has exactly one of these, so they are compared and not combined as bits.
enum Kind : uint8_t {
  kPlain,
  kQuiet,      // changes of its objects don't mark the drawing as modified
  kUpgrade,    // later versions may append fields to its objects in files
  kExtension,  // registered like the classes of extensions
};

// The fields are filled by position, so a row that sets `kind` has to spell out both names before
// it, as empty texts if need be, like the row of `KyDbViewportTableRecord`.
struct Row {
  int16_t number;
  const char* name;
  const char* parent;
  const char* dxfName = "";
  const char* displayName = "";  // UTF-8
  Kind kind = kPlain;
};

// The engine's own classes: number, name, parent, DXF name, display name. Files store the numbers, so these
// never change. Selection filters match the DXF names. Parents stand before their children.
constexpr Row kRows[] = {
    {19, "KyDbDwgFiler", "KyRxObject"},
    {20, "KyDbDwgFilerImplement", "KyDbDwgFiler"},
    {21, "KyDbDwgCopyFiler", "KyDbDwgFilerImplement"},
    {22, "KyDbUndoFiler", "KyDbDwgFilerImplement"},
    {25, "KyDbObject", "KyRxObject"},
    {67, "KyDbDatabase", "KyDbObject"},
    {26, "KyDbSymbolTable", "KyDbObject"},
    {1, "KyDbBlockTable", "KyDbSymbolTable"},
    {2, "KyDbLayerTable", "KyDbSymbolTable"},
    {3, "KyDbLinetypeTable", "KyDbSymbolTable"},
    {4, "KyDbTextStyleTable", "KyDbSymbolTable"},
    {5, "KyDbAbstractViewTable", "KyDbSymbolTable"},
    {6, "KyDbViewportTable", "KyDbAbstractViewTable"},
    {7, "KyDbRegAppTable", "KyDbSymbolTable"},
    {8, "KyDbDimStyleTable", "KyDbSymbolTable"},
    {101, "KyDbSymbolTableRecord", "KyDbObject"},
    {9, "KyDbBlockTableRecord", "KyDbSymbolTableRecord"},
    {10, "KyDbLayerTableRecord", "KyDbSymbolTableRecord"},
    {11, "KyDbLinetypeTableRecord", "KyDbSymbolTableRecord"},
    {12, "KyDbTextStyleTableRecord", "KyDbSymbolTableRecord"},
    {13, "KyDbAbstractViewTableRecord", "KyDbSymbolTableRecord"},
    {14, "KyDbViewportTableRecord", "KyDbAbstractViewTableRecord", "", "", kQuiet},
    {15, "KyDbRegAppTableRecord", "KyDbSymbolTableRecord"},
    {16, "KyDbDimStyleTableRecord", "KyDbSymbolTableRecord"},
    {17, "KyDbDictionary", "KyDbObject"},
    {27, "KyDbDictionaryIterator", "KyRxObject"},
    {28, "KyDbDictionaryIteratorImp", "KyDbDictionaryIterator"},
    {29, "KyDbXrecord", "KyDbObject"},
    {30, "KyDbRasterImageDef", "KyDbObject"},
    {31, "KyDbEntity", "KyDbObject"},
    {32, "KyDbCurve", "KyDbEntity"},
    {33, "KyDbLine", "KyDbCurve", "LINE", "直线"},
    {34, "KyDbCircle", "KyDbCurve", "CIRCLE", "圆"},
    {35, "KyDbArc", "KyDbCurve", "ARC", "圆弧"},
    {36, "KyDbPolyline", "KyDbCurve", "LWPOLYLINE", "多段线", kUpgrade},
    {37, "KyDbEllipse", "KyDbCurve", "ELLIPSE", "椭圆"},
    {38, "KyDbSpline", "KyDbCurve", "SPLINE", "样条线"},
    {39, "KyDbXline", "KyDbCurve", "XLINE", "X射线"},
    {40, "KyDbText", "KyDbEntity", "TEXT", "文字"},
    {41, "KyDbAttribute", "KyDbText", "ATTDEF", "属性文字"},
    {42, "KyDbAttributeDefinition", "KyDbText", "ATTDEF", "属性定义文字"},
    {43, "KyDbProxyEntity", "KyDbEntity", "ACAD_PROXY_ENTITY", "代理实体", kUpgrade},
    {45, "KyDbRasterImage", "KyDbEntity", "IMAGE", "光栅图像", kUpgrade},
    {46, "KyDbBlockReference", "KyDbEntity", "INSERT", "图块"},
    {47, "KyDbHatch", "KyDbEntity", "HATCH", "填充", kUpgrade},
    {48, "KyDbSolid", "KyDbEntity", "SOLID", "SOLID"},
    {49, "KyDbTrace", "KyDbEntity", "TRACE", "TRACE"},
    {50, "KyDbMText", "KyDbEntity", "MTEXT", "多行文字"},
    {51, "KyDbDimension", "KyDbEntity", "DIMENSION"},
    {52, "KyDbRotatedDimension", "KyDbDimension", "ROTATEDDIMENSION", "转角标注"},
    {53, "KyDbAlignedDimension", "KyDbDimension", "ALIGNEDDIMENSION", "对齐标注"},
    {54, "KyDb3PointAngularDimension", "KyDbDimension", "DIMENSION"},
    {55, "KyDb2LineAngularDimension", "KyDbDimension", "DIMENSION"},
    {56, "KyDbDiametricDimension", "KyDbDimension", "DIMENSION", "直径标注"},
    {57, "KyDbOrdinateDimension", "KyDbDimension", "DIMENSION", "坐标标注"},
    {58, "KyDbRadialDimension", "KyDbDimension", "DIMENSION", "半径标注"},
    {59, "KyDbRadialDimensionLarge", "KyDbDimension", "DIMENSION"},
    {60, "KyDbArcDimension", "KyDbDimension", "DIMENSION", "圆弧标注"},
    {61, "KyDbPoint", "KyDbEntity", "POINT", "点"},
    {62, "KyDbViewport", "KyDbEntity", "VIEWPORT", "视口"},
    {63, "KyDbLayoutBackground", "KyDbEntity", "LAYOUTBACKGROUND"},
    {66, "KyDbMline", "KyDbEntity", "MLINE"},
    {69, "KyRxDictionary", "KyRxObject"},
    {75, "KyApDocument", "KyRxObject"},
    {76, "KyApDocumentImp", "KyApDocument"},
    {77, "KyGiGeometry", "KyRxObject"},
    {78, "KyGiWorldGeometry", "KyGiGeometry"},
    {79, "KyGiWorldGeometryImp", "KyGiWorldGeometry"},
    {80, "KyGiWorldGeometryImpWithEcs", "KyGiWorldGeometryImp"},
    {81, "KyGiCommonDraw", "KyRxObject"},
    {82, "KyGiWorldDraw", "KyGiCommonDraw"},
    {83, "KyGiWorldDrawImp", "KyGiWorldDraw"},
    {84, "KyGiSubEntityTraits", "KyRxObject"},
    {85, "KyGiTextStyle", "KyRxObject"},
    {86, "KyDbPlotSettings", "KyDbObject"},
    {87, "KyDbLayout", "KyDbPlotSettings"},
    {88, "KyDbGroup", "KyDbObject"},
    {89, "KyDbMlineStyle", "KyDbObject"},
    {91, "KyDbOle2Frame", "KyDbEntity", "OLE", "", kUpgrade},
    {97, "KyDbSysVarUndoObject", "KyDbObject", "", "", kQuiet},
    {98, "KyDbWipeout", "KyDbRasterImage", "WIPEOUT"},
    {99, "KyDbFilter", "KyDbObject"},
    {100, "KyDbSpatialFilter", "KyDbFilter", "", "", kUpgrade},
    {102, "KyDbDwgBackground", "KyDbEntity", "DWG_BACKGROUND"},
    {-2, "KyDbCustomEntity", "KyDbEntity", "CUSTOMENTITY", "KyObject KyDbCustomEntity", kExtension},
    {104, "KyDbRay", "KyDbCurve", "RAY", "射线"},
    {-2, "KyDbQvRegion", "KyDbEntity", "QVREGION", "面域", kExtension},
};

// If two classes had the same number, saved drawings couldn't be opened again.
constexpr bool isEachNumberFree() {
  // Compares each row with those before it, which covers every pair once. It runs while compiling,
  // so a repeated number stops the build.
  for (const Row* row = std::begin(kRows); row != std::end(kRows); ++row) {
    for (const Row* other = std::begin(kRows); other != row; ++other) {
      // Numbers below 1 are exempt: the two extension rows share -2, which `registerRow` doesn't
      // pass on.
      if (row->number > 0 && row->number == other->number) return false;
    }
  }
  return true;
}
static_assert(isEachNumberFree(), "two classes have the same number");

// The head of the list of entries. Entries are constructed as static objects in several source
// files, in no fixed order between them. `constinit` makes the null stand before the first of them
// runs; a later initialization would lose the entries made until then.
constinit KyRxClassEntry* newestEntry = nullptr;

void registerRow(const Row& row, KyRxClass::Creator create) {
  // Kept in a variable, because the calls below get only a pointer into the text.
  const QvStringA displayName = utf8ToAnsi(row.displayName);
  if (row.kind == kExtension) {
    Qv::newKyRxClass(row.name, row.parent, create, row.dxfName, displayName.c_str(), false, 1);
    return;
  }
  // `kQuiet` becomes false for `marksModified`; the other kinds that get here give true.
  KyRxClass* record = Qv::innerNewKyRxClass(row.name, row.parent, create, row.dxfName, row.kind != kQuiet,
                                            row.number, displayName.c_str(), false, 1);
  // The record is null when the parent isn't registered.
  if (record && row.kind == kUpgrade) setRxClassUpgrade(record);
}

}  // namespace

// Puts the new entry in front of the list: after A and then B, the list runs from B to A. Nothing
// here takes an entry out again, so an entry has to live as long as classes may still be
// registered.
KyRxClassEntry::KyRxClassEntry(const char* className, KyRxClass::Creator creator)
    : name(className), create(creator), next(newestEntry) {
  newestEntry = this;
}

// Also remembers the answer in `record`, which becomes null when no class has the name.
KyRxClass* KyRxClassEntry::find() { return record = Qv::ClassDictionaryAt(name); }

// The parent has to be registered before, or `record` becomes null. Objects of such a class always
// mark the drawing as modified.
void KyRxClassEntry::registerUnder(const char* parent, const char* dxfName, int16_t number,
                                   const char* displayName, bool dynamicRegen, int16_t entityVersion) {
  record = Qv::innerNewKyRxClass(name, parent, create, dxfName, true, number, displayName, dynamicRegen,
                                 entityVersion);
}

void registerRxClasses() {
  // There may be more to do in a later call: static objects and modules that are loaded later bring new
  // classes.
  static const KyRxClassEntry* newestKnown = nullptr;
  // New entries go to the front, so an unchanged head means that there are none.
  if (newestKnown == newestEntry) return;
  // Set before the work starts, so that a search for a class during the registration, which calls
  // this function again, returns at once and doesn't recurse.
  newestKnown = newestEntry;

  std::unordered_map<std::string_view, const KyRxClassEntry*> entries;
  // The walk goes from the newest entry to the oldest and overwrites, so of two entries with one
  // name the older counts.
  for (const KyRxClassEntry* entry = newestEntry; entry; entry = entry->next) entries[entry->name] = entry;
  // A later call goes through all rows again. For a class that is registered already, the
  // registration just answers the old one.
  for (const Row& row : kRows) {
    const auto entry = entries.find(row.name);
    // A row without an entry has no creator and is passed over. When its entry turns up later, the
    // head of the list changes and the next call registers it.
    if (entry != entries.end()) registerRow(row, entry->second->create);
  }
}
