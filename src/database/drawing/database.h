#pragma once

// A drawing, in two classes. `KyDbDatabase` is what callers see. It forwards to `KyDbDatabaseImp`, which
// holds the parts of the drawing and what the engine's other rooms need of them.
//
// What reads and writes files is declared here but defined in a later room, and says so.

#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "database/drawing/reactors.h"
#include "database/drawing/seams.h"
#include "database/drawing/waiting_entities.h"
#include "database/objects/object.h"
#include "database/tables/box_sources.h"
#include "database/values/color.h"
#include "foundation/path_argument.h"
#include "geometry/basics/values.h"

class KyApDocument;
class KyDbBlockTable;
class KyDbDatabaseImp;
class KyDbDictionary;
class KyDbDimStyleTable;
class KyDbExternalReferencesDatabaseManager;
class KyDbHandleTable;
class KyDbLayerTable;
class KyDbLinetypeTable;
class KyDbRegAppTable;
class KyDbSymbolTable;
class KyDbTextStyleTable;
class KyDbViewportTable;
class QvJsonParamValue;
class QvCoordinateControl;
class QvDabebaseSystemVariable;
namespace Qv {
struct stuReadDwgParam;
}
struct KyDbDatabaseInsertResult;
struct sutWriteFileParam;

namespace KyDb {

using KyDbDwgVersion = int32_t;
using KyDbQvgVersion = int32_t;  // of the engine's own format, which writes only its latest
enum SaveType : int32_t { kSaveDwg = 0, kSaveDxf = 1 };
// Tells the module for DWG drawings under which name to look for a file that the drawing names.
using MapName = std::function<QvStringA(const QvStringA&)>;

}  // namespace KyDb

// Hears when variables of a drawing change, and when the drawing starts anew. Not owned by the drawing.
class KyDbDatabaseReactor {
 public:
  virtual ~KyDbDatabaseReactor() = default;
  virtual void headerSysVarWillChange(const char*) {}
  virtual void headerSysVarChanged(const char*, bool) {}
  virtual void databaseReInit() {}
};

// The tables of a drawing: X(name, member of `FixedIds`). "Layer" stands for the class `KyDbLayerTable`.
#define KY_SYMBOL_TABLES(X)    \
  X(Block, blockTable)         \
  X(Layer, layerTable)         \
  X(Linetype, linetypeTable)   \
  X(TextStyle, textStyleTable) \
  X(DimStyle, dimStyleTable)   \
  X(Viewport, viewportTable)   \
  X(RegApp, regAppTable)

// The dictionaries that every drawing has: X(name, member of `FixedIds`).
#define KY_DICTIONARIES(X)      \
  X(NamedObjects, namedObjects) \
  X(Group, groups)              \
  X(Layout, layouts)            \
  X(MLStyle, mlineStyles)

// The objects that every drawing has and whose ids it answers: X(getter, member of `FixedIds`).
#define KY_FIXED_IDS(X)                     \
  X(blockTableId, blockTable)               \
  X(layerTableId, layerTable)               \
  X(linetypeTableId, linetypeTable)         \
  X(textStyleTableId, textStyleTable)       \
  X(dimStyleTableId, dimStyleTable)         \
  X(viewportTableId, viewportTable)         \
  X(regAppTableId, regAppTable)             \
  X(namedObjectsDictionaryId, namedObjects) \
  X(groupDictionaryId, groups)              \
  X(layoutDictionaryId, layouts)            \
  X(mLStyleDictionaryId, mlineStyles)       \
  X(modelSpace, modelSpace)                 \
  X(getBackgroundObjectId, background)

// Operations that open a table or a dictionary: getBlockTable(table, mode) and so on. The caller closes what
// it gets, which is null after a failure. `table` is of the table's own class or a `KyDbSymbolTable`. There
// is also getSymbolTable(table, mode), which opens the table whose class `table` has.
#define KY_TABLE_OPENERS(Name, field)                                                                      \
  Kyad::ErrorStatus getSymbolTable(KyDb##Name##Table*& table, KyDb::OpenMode mode = KyDb::kForRead) const; \
  Kyad::ErrorStatus get##Name##Table(KyDbSymbolTable*& table, KyDb::OpenMode mode = KyDb::kForRead) const; \
  Kyad::ErrorStatus get##Name##Table(KyDb##Name##Table*& table, KyDb::OpenMode mode = KyDb::kForRead)      \
      const {                                                                                              \
    return getSymbolTable(table, mode);                                                                    \
  }
#define KY_DICTIONARY_OPENER(Name, field)                                                                    \
  Kyad::ErrorStatus get##Name##Dictionary(KyDbDictionary*& dictionary, KyDb::OpenMode mode = KyDb::kForRead) \
      const;

// A drawing. It is never empty: a new one holds the default layer, linetypes, styles and model space.
class KyDbDatabase : public KyDbObject {
 public:
  KY_ABSTRACT_CLASS(KyDbDatabase)
  // Undo records the drawing's changes only when the drawing is made inside a `CSetEnableRecordUndo`. The
  // arguments change nothing.
  explicit KyDbDatabase(bool /*buildDefaultDrawing*/, bool /*noDocument*/ = true) : KyDbDatabase() {}
  KyDbDatabase();
  ~KyDbDatabase() override;

  // Deletes everything and builds the default drawing again. Ids from before lead nowhere.
  void ReInit();
  KyDbDatabaseImp* GetInteriorData() const { return data_.get(); }
  KyDbDatabase* clone() const override { return nullptr; }

  // Adds an object. The drawing owns it from then on and leaves it open for write. `list` is that of a block,
  // for an entity that is to stand there. A new entity gets the current layer, colour and so on where it has
  // none of its own. eInvalidInput for an object that stands in a drawing.
  //
  // Whoever wants a certain handle sets it before, by `imp()->setAcDbHandle`; if it is taken, the object gets
  // another.
  Kyad::ErrorStatus addKyDbObject(KyDbObjectId& id, KyDbObject* object, QvIdList* list = nullptr);
  Kyad::ErrorStatus addKyDbObject(KyDbObject* object, QvIdList* list = nullptr);
  // The object that has the handle. The null id and eNotInList when none has it. `createIfNotFound` and
  // `xrefId` change nothing.
  Kyad::ErrorStatus getAcDbObjectId(KyDbObjectId& id, bool createIfNotFound, const KyDbHandle& handle,
                                    uint32_t xrefId = 0) const;

  // Files: all operations from here to `saveAs` are defined in files/facade/database_access.cpp. Paths are
  // UTF-8.
  //
  // Reading replaces all that the drawing holds, unless `reinit` is false: then it adds to that. A failure
  // leaves a line in the log. The drawing is then never written over the file that couldn't be read, until a
  // later reading succeeds.
  static constexpr int32_t kUsualContent = 0x301C0, kUsualMode = 64;
  // Reads a drawing of any format, which the extension of its name tells. `content` says which parts of a DWG
  // or DXF drawing are read.
  Kyad::ErrorStatus readFile(const std::string& path, int32_t content = kUsualContent, bool reinit = true,
                             Qv::stuReadDwgParam* param = nullptr);
  // Reads a DWG or DXF drawing. An empty path gives an empty drawing. All other arguments go to the outside
  // module that reads the file.
  Kyad::ErrorStatus readDwgFile(const QvPathArgument& path, int32_t mode = kUsualMode, bool flag = false,
                                const char* text = nullptr, int32_t content = kUsualContent,
                                const KyDb::MapName& mapName = {});
  // The engine's own format: `QvFile` is a drawing in one file, `QvCoFile` one in numbered parts.
  Kyad::ErrorStatus readQvFile(const QvPathArgument& path, const char* text = nullptr, void* param = nullptr);
  Kyad::ErrorStatus readQvCoFile(const QvPathArgument& path);
  Kyad::ErrorStatus writeQvFile(const QvPathArgument& path, const sutWriteFileParam* param = nullptr);
  Kyad::ErrorStatus writeQvFile(const QvPathArgument& path, KyDb::KyDbQvgVersion version, const char* text,
                                int32_t, int32_t rabinHash, bool flag, void* data,
                                const sutWriteFileParam* param);
  Kyad::ErrorStatus writeQvCoFile(const QvPathArgument& path, const sutWriteFileParam* param = nullptr);
  // Writes a DWG or DXF drawing, and names the document after it, unless `buffer` and `size` are both given.
  // These two only become null and 0.
  Kyad::ErrorStatus saveAs(const QvPathArgument& path, const void* data, const char* text,
                           KyDb::KyDbDwgVersion version, KyDb::SaveType type,
                           unsigned char** buffer = nullptr, int32_t* size = nullptr);

  // Copying between drawings: `insert`, `Marge` and `wblock`. For what they have in common see
  // drawing_copy.h. None of it can be undone. Every failure gives eInvalidInput, and nothing is copied. That
  // includes the case that both drawings are the same.
  //
  // Makes a block of the source's model space, with the source's INSBASE for a base point. Without a name the
  // block gets a new one. If this drawing has a block of that name, and `qvTakesContent` says that it is
  // whole, nothing is copied and `blockId` becomes that block, unless `redefine` is set. Further blocks of
  // the source come along; where this drawing has one of the same name, that one stays as it is, unless
  // `redefine` is set.
  Kyad::ErrorStatus insert(KyDbObjectId& blockId, const char* blockName, KyDbDatabase* source,
                           bool redefine = false, KyDbDatabaseInsertResult* result = nullptr);
  // Adds the entities of the source's model space to this drawing's. With `layerNames` only those that show
  // on these layers are copied.
  Kyad::ErrorStatus Marge(KyDbDatabase* source, const KyGeMatrix3d* transform = nullptr,
                          const std::vector<QvStringA>* layerNames = nullptr);
  // Adds entities of this drawing, or all of a block, to the model space of the target. A null target becomes
  // a new drawing, which the caller owns, also after a failure. `base` becomes the target's INSBASE.
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids, const KyGePoint3d& base,
                           bool cloneObjectDictionary = false);
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, KyDbObjectId blockId, bool cloneObjectDictionary = false);
  // `options` may have the switch "clone_object_dictionary", which means `cloneObjectDictionary`. Null for no
  // options.
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids, const KyGePoint3d& base,
                           const QvJsonParamValue* options);
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, KyDbObjectId blockId, const QvJsonParamValue* options);

  void addReactor(KyDbDatabaseReactor* reactor);
  void removeReactor(KyDbDatabaseReactor* reactor);
  KyApDocument* GetDocument() const;
  int32_t getIdIndex() const;
  bool isModifyed() const;
  void setModifyed(bool modified);
  // Undo and redo of this drawing; null for one from before the engine's first start.
  QvUndo* undoController() const;
  // Null for a drawing without a document.
  KyDbExternalReferencesDatabaseManager* getKyDbExternalReferencesDatabaseManager() const;
  bool isHaveTzEntity() const;
  void initCreateBackgroundObject(std::function<KyDbEntity*()> create);
  // Takes away the drawing's index, which becomes 0.
  bool freeJsObject();
  // Does nothing: custom entities keep no data in scripts that could be out of step.
  bool syncCustomEntityData(bool, bool) { return false; }

#define KY_FIXED_ID(getter, field) KyDbObjectId getter() const;
  KY_FIXED_IDS(KY_FIXED_ID)
#undef KY_FIXED_ID
  KyDbObjectId zeroLayerId() const;
  KyDbObjectId getZeroLayerId() const { return zeroLayerId(); }
  KyDbObjectId currentLayoutId() const;
  KyDbObjectId getCurrentViewportId() const;
  KyDbObjectId currentSpaceId() const;
  bool isCurrentModelSpace() const;
  KyDbObjectId modelSpaceLayoutId() const;

  KY_SYMBOL_TABLES(KY_TABLE_OPENERS)
  KY_DICTIONARIES(KY_DICTIONARY_OPENER)

  // Header variables. Setters tell the reactors. Some do so even when the value stays the same, see
  // `QvDabebaseSystemVariable`.
  KyDbObjectId clayer() const;
  Kyad::ErrorStatus setClayer(KyDbObjectId layer);
  KyDbObjectId celtype() const;
  Kyad::ErrorStatus setCeltype(KyDbObjectId linetype);
  KyDbObjectId textstyle() const;
  Kyad::ErrorStatus setTextstyle(KyDbObjectId style);
  KyDbObjectId dimstyle() const;
  Kyad::ErrorStatus setDimstyle(KyDbObjectId style);
  KyCmColor cecolor() const;
  Kyad::ErrorStatus setCecolor(const KyCmColor& color);
  KyDb::LineWeight celweight() const;
  Kyad::ErrorStatus setCelweight(KyDb::LineWeight weight);
  double celtscale() const;
  Kyad::ErrorStatus setCeltscale(double scale);
  double ltscale() const;
  Kyad::ErrorStatus setLtscale(double scale);
  KyGePoint3d insbase() const;
  Kyad::ErrorStatus setInsbase(const KyGePoint3d& point);
  int32_t getCodePage() const;
  const KyGeMatrix3d* getUcsMatrix() const;
  void setUcsMatrix(const KyGeMatrix3d& matrix);

  // USERI1 to USERI5 and so on, counted from 1.
  int16_t useri(int number) const;
  Kyad::ErrorStatus setUseri(int number, int16_t value);
  double userr(int number) const;
  Kyad::ErrorStatus setUserr(int number, double value);
  QvStringA users(int number) const;
  Kyad::ErrorStatus setUsers(int number, const char* value);
  // Each of the fifteen variables under its own name too: useri1(), setUseri1(value) ... setUsers5(value).
#define KY_USER_VARIABLES(n)                                                  \
  int16_t useri##n() const { return useri(n); }                               \
  Kyad::ErrorStatus setUseri##n(int16_t value) { return setUseri(n, value); } \
  double userr##n() const { return userr(n); }                                \
  Kyad::ErrorStatus setUserr##n(double value) { return setUserr(n, value); }  \
  QvStringA users##n() const { return users(n); }                             \
  Kyad::ErrorStatus setUsers##n(const char* value) { return setUsers(n, value); }
  KY_USER_VARIABLES(1)
  KY_USER_VARIABLES(2)
  KY_USER_VARIABLES(3)
  KY_USER_VARIABLES(4)
  KY_USER_VARIABLES(5)
#undef KY_USER_VARIABLES
  // Sets USERS4, not USERR4: outside modules know that setter by this name too.
  template <std::same_as<char> Char>
  Kyad::ErrorStatus setUserr4(const Char* value) {
    return setUsers4(value);
  }

  // Adds the members and the names of all groups that hold the entity. False when `ids` is empty afterwards.
  bool getEntitiesInTheGroup(KyDbObjectId entity, std::set<KyDbObjectId>& ids, std::set<QvStringA>& names,
                             bool onlySelectable) const;

 private:
  std::unique_ptr<KyDbDatabaseImp> data_;
};

// The parts of a drawing. `ReInit` replaces the variables, lists, handles, undo and collaboration by new
// ones, so nobody keeps a pointer to one of these.
class KyDbDatabaseImp {
 public:
  static constexpr const char* kLayoutDictionaryName = "ACAD_LAYOUT";
  static constexpr const char* kGroupDictionaryName = "ACAD_GROUP";
  static constexpr const char* kMLStyleDictionaryName = "ACAD_MLINESTYLE";
  static constexpr const char* kModelLayoutName = "Model";

  explicit KyDbDatabaseImp(KyDbDatabase* database);
  virtual ~KyDbDatabaseImp();
  virtual KyDbDatabaseImp* clone() const { return nullptr; }

  // `InitOpt` makes all parts, and the default drawing with them. `ClearOpt` takes everything away.
  void InitOpt();
  void ClearOpt();
  void ReInit();

  // As `KyDbDatabase::addKyDbObject`. `handle`, if given, says which handle is wanted, and afterwards which
  // one the object got.
  Kyad::ErrorStatus addKyDbObject(KyDbObjectId& id, KyDbObject* object, QvIdList* list, KyDbHandle* handle);
  Kyad::ErrorStatus addKyDbObject(KyDbObjectId& id, KyDbObject* object, KyDbHandle* handle) {
    return addKyDbObject(id, object, nullptr, handle);
  }
  Kyad::ErrorStatus addKyDbObject(KyDbObject* object, QvIdList* list, KyDbHandle* handle) {
    KyDbObjectId id;
    return addKyDbObject(id, object, list, handle);
  }
  Kyad::ErrorStatus addKyDbObject(KyDbObject* object, KyDbHandle* handle) {
    return addKyDbObject(object, nullptr, handle);
  }

  // As the operations of `KyDbDatabase` that have the same names.
  Kyad::ErrorStatus getAcDbObjectId(KyDbObjectId& id, bool, const KyDbHandle& handle, uint32_t = 0) const;
  KY_SYMBOL_TABLES(KY_TABLE_OPENERS)
  KY_DICTIONARIES(KY_DICTIONARY_OPENER)
  const KyGeMatrix3d* getUcsMatrix() const;
  void setUcsMatrix(const KyGeMatrix3d& matrix);
  // Files. All operations from here to `writeQvCoFile` are defined in files/facade/database_access.cpp.
  Kyad::ErrorStatus readDwgFile(const QvPathArgument& path, int32_t mode, bool flag, const char* text, bool,
                                int32_t content, bool reinit, const KyDb::MapName& mapName,
                                Qv::stuReadDwgParam* param);
  Kyad::ErrorStatus readDwfFile(const QvPathArgument& path, bool, uint32_t* out, bool reinit);
  Kyad::ErrorStatus readQvFile(const QvPathArgument& path, const char* text, bool reinit, void* param);
  Kyad::ErrorStatus readQvCoFile(const QvPathArgument& path, void* param, bool reinit);
  Kyad::ErrorStatus saveAs(KyDbDatabase*, const QvPathArgument& path, const void* data, const char* text,
                           KyDb::KyDbDwgVersion version, KyDb::SaveType type);
  Kyad::ErrorStatus writeQvFile(const QvPathArgument& path, KyDb::KyDbQvgVersion, const char* text, int32_t,
                                int32_t rabinHash, bool flag, void* data, const sutWriteFileParam* param);
  Kyad::ErrorStatus writeQvCoFile(const QvPathArgument& path, const sutWriteFileParam* param);

  KyDbDatabase& database() const { return database_; }
  QvDabebaseSystemVariable* SysVar() const { return variables_.get(); }
  QvIdList* GetIdList() const { return objects_.get(); }
  KyDbHandleTable* getHandleTable() const { return handles_.get(); }
  KyDbHandle AllocHandle();
  void EraseHandle(const KyDbHandle& handle);
  void GetCurrentMaxHandle(uint64_t& handle) const;
  void SetCurrentMaxHandle(uint64_t handle);
  // A function that is called for each object that is added, and may choose its handle. The setter answers
  // the function that was set before.
  using AddObjectProc = void (*)(KyDbObject* object, KyDbHandle* handle);
  AddObjectProc SetAddOBjectProc(AddObjectProc proc) { return std::exchange(addObjectProc_, proc); }
  // The host's manager of external references. It isn't owned; null for none.
  KyDbExternalReferencesDatabaseManager* getKyDbExternalReferencesDatabaseManager() const {
    return externalReferences_;
  }
  void InitKyDbExternalReferencesDatabaseManager(KyDbExternalReferencesDatabaseManager* manager) {
    externalReferences_ = manager;
  }
  // Where the lists of all blocks take their records.
  QvDrawingRecords& records() { return records_; }
  ChangeRecorder& recorder() const { return *recorder_; }
  QvUndo* UndoController() const { return recorder_->undo(); }
  QvTransactionProcess* TransactionProcess() const { return recorder_->transactions(); }
  ChangeShare& share() const { return *share_; }
  // Null for a drawing from before the engine's first start. Defined in services/sharing/collaboration.cpp.
  QvCoordinateControl* CoordinateControl() const;

  // A number for the life of this drawing, never used again. `living` finds the drawing by it, or null.
  uint64_t birthNumber() const { return birthNumber_; }
  static KyDbDatabase* living(uint64_t birthNumber);

  // Files that the drawing couldn't read, and must not be written over. A file that it has written itself is
  // none of them any more. `forgetUnreadFiles` aside, all are defined in files/facade/database_access.cpp.
  void keepUnreadFile(const std::string& path);
  void forgetUnreadFile(const std::string& path);
  void forgetUnreadFiles() { unreadFiles_.clear(); }
  bool mayBeWrittenTo(const std::string& path) const;

  // The document and the window that show this drawing; not owned.
  KyApDocument* GetDocument() const { return document_; }
  void SetDocument(KyApDocument* document) { document_ = document; }
  DrawingWindow* window() const { return window_; }
  void setWindow(DrawingWindow* window) { window_ = window; }

  bool IsAutoUpdateGraphics() const { return autoUpdateGraphics_; }
  void SetAutoUpdateGraphics(bool on) { autoUpdateGraphics_ = on; }
  // 1 while the default drawing is built, else 0.
  uint16_t GetDatabaseStatus() const { return building_; }
  bool IsModifyed() const { return modified_; }
  void SetModifyed(bool modified);
  bool IsMainDatabase() const { return main_; }
  void SetMainDatabase(bool main) { main_ = main; }
  int32_t getIdIndex() const { return index_; }
  bool freeJsObject() {
    index_ = 0;
    return true;
  }
  // How often the default drawing was built.
  uint16_t getCount() const { return initialisations_; }
  bool IsEnableUndo() const { return recorder_ && recorder_->IsRecordUndo(); }
  bool isHaveTzEntity() const { return hasTzEntity_; }
  void setHaveTzEntity(bool has) { hasTzEntity_ = has; }
  bool isHaveCustomEntity() const { return hasCustomEntity_; }
  void setHaveCustomEntity(bool has) { hasCustomEntity_ = has; }

  // Whether layers, or linetypes, have changed since someone last reset the switch.
  bool isDirtyLayerState() const { return dirtyLayers_; }
  void SetLayerState(bool dirty) { dirtyLayers_ = dirty; }
  bool isDirtyLineTypeState() const { return dirtyLinetypes_; }
  void SetLineTypeState(bool dirty) { dirtyLinetypes_ = dirty; }
  // Sets one of these two switches when `object`, a table or a record, is being closed after a change.
  template <bool (KyDbDatabaseImp::*isDirty)() const, void (KyDbDatabaseImp::*setDirty)(bool)>
  static void noteChange(const KyDbObject& object) {
    const auto isNoted = [](KyDbDatabase* database) { return (database->GetInteriorData()->*isDirty)(); };
    if (object.isModifyState(isNoted)) (object.database()->GetInteriorData()->*setDirty)(true);
  }
  void ClearDirtyState() { dirtyLayers_ = dirtyLinetypes_ = false; }

  // A number that rises with each change on which the box of a block may depend. Whoever keeps such a box
  // keeps the number with it, and measures anew when the number has changed. A change in model space counts
  // only for model space, since no block contains that; any other change counts for all blocks.
  uint32_t editsSeenBy(KyDbObjectId block) const {
    return blockEdits_ + (block == ids_.modelSpace ? modelSpaceEdits_ : 0);
  }
  // Each such change is noted here, by the object that has changed.
  void noteEdit(KyDbObjectId changed);
  // For many objects at once.
  void noteEditOfAll() {
    ++blockEdits_;
    boxSources_.allChanged();
  }
  QvBoxSources& boxSources() { return boxSources_; }
  // All viewports that have joined the drawing, also those that were erased since.
  const std::vector<QvKeptId>& viewports() const { return viewports_; }
  void noteViewport(KyDbObjectId viewport) { viewports_.emplace_back(viewport); }
  // A number that rises with each change of a text or dimension style, and when another one becomes current.
  // By this number dimensions know that their pictures are out of date.
  uint32_t styleEdits() const { return styleEdits_; }
  void noteStyleEdit() {
    ++styleEdits_;
    noteEdit(ids_.dimStyleTable);
  }

  void addReactor(KyDbDatabaseReactor* reactor) { reactors_.RegisterReactor(reactor); }
  void removeReactor(KyDbDatabaseReactor* reactor) { reactors_.RemoveReactor(reactor); }
  bool FireHeaderSysVarWillChange(const char* name);
  bool FireHeaderSysVarChanged(const char* name, bool succeeded);
  bool FireReInit();
  // Objects that were added, erased or changed are gathered by `AddFireobjectAddOrErase`, until
  // `FireobjectAddOrErase` reports them all to the reactors of the process.
  bool AddFireobjectAddOrErase(KyDbObjectId id, int32_t kind);
  bool FireobjectAddOrErase(const char* reason);
  void ClearObjectModifiedData();

  QvEntityUpDisplayManager* getEntityUpDisplayManager() { return &waitingForDisplay_; }

  // The function that makes the background of each default drawing that is built from now on.
  void initCreateBackgroundObject(std::function<KyDbEntity*()> create) {
    createBackground_ = std::move(create);
  }

  // The objects that every drawing has.
  struct FixedIds {
    KyDbObjectId self, blockTable, layerTable, linetypeTable, textStyleTable, viewportTable, dimStyleTable,
        regAppTable, namedObjects, groups, layouts, mlineStyles, sysVarUndo, continuousLinetype, modelSpace,
        background, blockEditLayout;
  };
  const FixedIds& ids() const { return ids_; }
#define KY_FIXED_ID(getter, field) \
  KyDbObjectId getter() const { return ids_.field; }
  KY_FIXED_IDS(KY_FIXED_ID)
#undef KY_FIXED_ID
  KyDbObjectId zeroLayerId() const;
  // Always null: a drawing keeps no selection of its own.
  const std::set<KyDbObjectId>* CurSelectEntId() const { return nullptr; }
  KyDbObjectId getBlockEditLayoutId() const { return ids_.blockEditLayout; }
  KyDbObjectId continuousLineTypeId() const { return ids_.continuousLinetype; }
  KyDbObjectId sysVarUndoObjectId() const { return ids_.sysVarUndo; }

 private:
  friend class QvDabebaseTempForbiddenReactors;
  void build();
  // The two halves of building the default drawing, in this order: first tables, dictionaries and model space
  // with its layout, then layer "0", three linetypes, and the standard text and dimension styles. They have
  // the same handles in every drawing.
  void BulidDefaultDatabase();
  void BulidDefaultDrawing();
  void giveCurrentSettings(KyDbEntity& entity) const;

  KyDbDatabase& database_;
  FixedIds ids_;
  QvDrawingRecords records_;  // outlives everything below
  std::unique_ptr<QvDabebaseSystemVariable> variables_;
  std::unique_ptr<QvIdList> objects_;
  std::unique_ptr<KyDbHandleTable> handles_;
  std::unique_ptr<ChangeRecorder> recorder_;
  std::unique_ptr<ChangeShare> share_;
  KyApDocument* document_ = nullptr;
  DrawingWindow* window_ = nullptr;
  KyDbExternalReferencesDatabaseManager* externalReferences_ = nullptr;
  AddObjectProc addObjectProc_ = nullptr;
  CReactorControl<KyDbDatabaseReactor> reactors_;
  std::vector<std::pair<KyDbObjectId, int32_t>> addedOrErased_;
  std::set<KyDbObjectId> addedOrErasedIds_;
  QvEntityUpDisplayManager waitingForDisplay_;
  std::function<KyDbEntity*()> createBackground_;
  std::set<std::string> unreadFiles_;
  const uint64_t birthNumber_;
  QvBoxSources boxSources_;
  std::vector<QvKeptId> viewports_;
  uint32_t blockEdits_ = 0, modelSpaceEdits_ = 0, styleEdits_ = 1;
  int32_t index_ = 0;
  uint16_t initialisations_ = 0;
  bool reactorsSuspended_ = false, hasTzEntity_ = false, hasCustomEntity_ = false, autoUpdateGraphics_ = true,
       building_ = false, modified_ = false, main_ = false, dirtyLayers_ = false, dirtyLinetypes_ = false,
       recordUndo_ = false;
};

#undef KY_TABLE_OPENERS
#undef KY_DICTIONARY_OPENER
