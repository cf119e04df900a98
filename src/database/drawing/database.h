#pragma once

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

// Told of variables that change and of a drawing that starts anew. Not owned by the drawing.
class KyDbDatabaseReactor {
 public:
  virtual ~KyDbDatabaseReactor() = default;
  virtual void headerSysVarWillChange(const char*) {}
  virtual void headerSysVarChanged(const char*, bool) {}
  virtual void databaseReInit() {}
};

// The tables of a drawing: X(name in their class, their id among the fixed ones).
#define KY_SYMBOL_TABLES(X)    \
  X(Block, blockTable)         \
  X(Layer, layerTable)         \
  X(Linetype, linetypeTable)   \
  X(TextStyle, textStyleTable) \
  X(DimStyle, dimStyleTable)   \
  X(Viewport, viewportTable)   \
  X(RegApp, regAppTable)

// Its dictionaries, in the same way.
#define KY_DICTIONARIES(X)      \
  X(NamedObjects, namedObjects) \
  X(Group, groups)              \
  X(Layout, layouts)            \
  X(MLStyle, mlineStyles)

// The objects that it answers the id of: X(getter, their id among the fixed ones).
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

// Openers of tables and dictionaries. The caller closes what it gets; null with the status of a failure.
// getBlockTable(table, mode) and so on take the table's own class or `KyDbSymbolTable`; getSymbolTable(table,
// mode) goes by the class.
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
  // Records undo only inside a CSetEnableRecordUndo. The arguments change nothing.
  explicit KyDbDatabase(bool /*buildDefaultDrawing*/, bool /*noDocument*/ = true) : KyDbDatabase() {}
  KyDbDatabase();
  ~KyDbDatabase() override;

  // Everything goes and the default drawing is built again; ids from before are dead.
  void ReInit();
  KyDbDatabaseImp* GetInteriorData() const { return data_.get(); }
  KyDbDatabase* clone() const override { return nullptr; }

  // The drawing owns the object from then on and leaves it open for write. With a list it stands there, among
  // the entities of a block. Whoever wants a certain handle gives it to the object before, by
  // `imp()->setAcDbHandle`; one that is taken is replaced. What a new entity lacks it gets from the current
  // settings. eInvalidInput for an object that stands in a drawing.
  Kyad::ErrorStatus addKyDbObject(KyDbObjectId& id, KyDbObject* object, QvIdList* list = nullptr);
  Kyad::ErrorStatus addKyDbObject(KyDbObject* object, QvIdList* list = nullptr);
  // The null id and eNotInList when nobody has the handle.
  Kyad::ErrorStatus getAcDbObjectId(KyDbObjectId& id, bool createIfNotFound, const KyDbHandle& handle,
                                    uint32_t xrefId = 0) const;

  // Files, with the help of a later room. Paths are UTF-8. Reading replaces all that the drawing holds,
  // unless `reinit` is false: then it adds to that. A failure leaves a line in the log, and keeps the drawing
  // from being written over any file that couldn't be read, until one was.
  static constexpr int32_t kUsualContent = 0x301C0, kUsualMode = 64;
  // Of any kind, by the extension of its name. `content` says which parts of a DWG or DXF drawing are read.
  Kyad::ErrorStatus readFile(const std::string& path, int32_t content = kUsualContent, bool reinit = true,
                             Qv::stuReadDwgParam* param = nullptr);
  // DXF drawings too. No path gives an empty drawing. All other arguments are for the module.
  Kyad::ErrorStatus readDwgFile(const QvPathArgument& path, int32_t mode = kUsualMode, bool flag = false,
                                const char* text = nullptr, int32_t content = kUsualContent,
                                const KyDb::MapName& mapName = {});
  Kyad::ErrorStatus readQvFile(const QvPathArgument& path, const char* text = nullptr, void* param = nullptr);
  Kyad::ErrorStatus readQvCoFile(const QvPathArgument& path);
  Kyad::ErrorStatus writeQvFile(const QvPathArgument& path, const sutWriteFileParam* param = nullptr);
  Kyad::ErrorStatus writeQvFile(const QvPathArgument& path, KyDb::KyDbQvgVersion version, const char* text,
                                int32_t, int32_t rabinHash, bool flag, void* data,
                                const sutWriteFileParam* param);
  Kyad::ErrorStatus writeQvCoFile(const QvPathArgument& path, const sutWriteFileParam* param = nullptr);
  // As a DWG or DXF drawing. `buffer` and `size` become null and 0; with both the document keeps its name.
  Kyad::ErrorStatus saveAs(const QvPathArgument& path, const void* data, const char* text,
                           KyDb::KyDbDwgVersion version, KyDb::SaveType type,
                           unsigned char** buffer = nullptr, int32_t* size = nullptr);

  // Copying between drawings, see drawing_copy.h. None of it can be undone. eInvalidInput, and nothing
  // copied, for every failure; so it is when both drawings are one. The source's model space becomes a block,
  // with its INSBASE for a base point; without a name it gets a new one. Blocks that are there under their
  // names stay as they are, unless they are to be redefined.
  Kyad::ErrorStatus insert(KyDbObjectId& blockId, const char* blockName, KyDbDatabase* source,
                           bool redefine = false, KyDbDatabaseInsertResult* result = nullptr);
  // The source's model space joins this one's. With names, only what shows on these layers does.
  Kyad::ErrorStatus Marge(KyDbDatabase* source, const KyGeMatrix3d* transform = nullptr,
                          const std::vector<QvStringA>* layerNames = nullptr);
  // Entities of this drawing, or all of a block, join the model space of the target. A null target becomes a
  // new drawing, which the caller owns, also after a failure. `base` becomes its INSBASE.
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids, const KyGePoint3d& base,
                           bool cloneObjectDictionary = false);
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, KyDbObjectId blockId, bool cloneObjectDictionary = false);
  // The same with the option "clone_object_dictionary"; null for no options.
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, const KyArray<KyDbObjectId>& ids, const KyGePoint3d& base,
                           const QvJsonParamValue* options);
  Kyad::ErrorStatus wblock(KyDbDatabase*& target, KyDbObjectId blockId, const QvJsonParamValue* options);

  void addReactor(KyDbDatabaseReactor* reactor);
  void removeReactor(KyDbDatabaseReactor* reactor);
  KyApDocument* GetDocument() const;
  int32_t getIdIndex() const;
  bool isModifyed() const;
  void setModifyed(bool modified);
  // Undo and redo of this drawing; null where the services aren't there.
  QvUndo* undoController() const;
  // Null for a drawing without a document.
  KyDbExternalReferencesDatabaseManager* getKyDbExternalReferencesDatabaseManager() const;
  bool isHaveTzEntity() const;
  void initCreateBackgroundObject(std::function<KyDbEntity*()> create);
  // The drawing's index becomes 0.
  bool freeJsObject();
  // Custom entities have no side in scripts that could be out of step.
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

  // Header variables. Setters tell the reactors; they differ in whether an equal value counts as a change.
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
  // The same as useri1(), setUseri1(value) ... setUsers5(value).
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
  // Modules know the setter of USERS4 by this name.
  template <std::same_as<char> Char>
  Kyad::ErrorStatus setUserr4(const Char* value) {
    return setUsers4(value);
  }

  // All groups that hold the entity: their members and names. False when the id set stays empty.
  bool getEntitiesInTheGroup(KyDbObjectId entity, std::set<KyDbObjectId>& ids, std::set<QvStringA>& names,
                             bool onlySelectable) const;

 private:
  std::unique_ptr<KyDbDatabaseImp> data_;
};

// What a drawing is made of. Its services are replaced by each re-initialisation, so nobody keeps a pointer
// to one.
class KyDbDatabaseImp {
 public:
  static constexpr const char* kLayoutDictionaryName = "ACAD_LAYOUT";
  static constexpr const char* kGroupDictionaryName = "ACAD_GROUP";
  static constexpr const char* kMLStyleDictionaryName = "ACAD_MLINESTYLE";
  static constexpr const char* kModelLayoutName = "Model";

  explicit KyDbDatabaseImp(KyDbDatabase* database);
  virtual ~KyDbDatabaseImp();
  virtual KyDbDatabaseImp* clone() const { return nullptr; }

  // Make the services and the default drawing, and take all of it away.
  void InitOpt();
  void ClearOpt();
  void ReInit();

  // See the drawing's own. `handle`, if given, is the one that is wanted, and afterwards the one that the
  // object got.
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

  // See the drawing's own operations of these names.
  Kyad::ErrorStatus getAcDbObjectId(KyDbObjectId& id, bool, const KyDbHandle& handle, uint32_t = 0) const;
  KY_SYMBOL_TABLES(KY_TABLE_OPENERS)
  KY_DICTIONARIES(KY_DICTIONARY_OPENER)
  const KyGeMatrix3d* getUcsMatrix() const;
  void setUcsMatrix(const KyGeMatrix3d& matrix);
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
  // Asked for each object that is added, and may give it another handle. Answers the one before.
  using AddObjectProc = void (*)(KyDbObject* object, KyDbHandle* handle);
  AddObjectProc SetAddOBjectProc(AddObjectProc proc) { return std::exchange(addObjectProc_, proc); }
  // Not owned.
  KyDbExternalReferencesDatabaseManager* getKyDbExternalReferencesDatabaseManager() const {
    return externalReferences_;
  }
  void InitKyDbExternalReferencesDatabaseManager(KyDbExternalReferencesDatabaseManager* manager) {
    externalReferences_ = manager;
  }
  // For the lists of all blocks.
  QvDrawingRecords& records() { return records_; }
  ChangeRecorder& recorder() const { return *recorder_; }
  QvUndo* UndoController() const { return recorder_->undo(); }
  QvTransactionProcess* TransactionProcess() const { return recorder_->transactions(); }
  ChangeShare& share() const { return *share_; }
  // Null where the services aren't there.
  QvCoordinateControl* CoordinateControl() const;

  // A number for the life of this drawing, never used again. `living` finds the drawing by it, or null.
  uint64_t birthNumber() const { return birthNumber_; }
  static KyDbDatabase* living(uint64_t birthNumber);

  // Remembers a file that couldn't be read. Nothing that the drawing holds may replace it until another file
  // was read, or the drawing begins anew.
  void keepUnreadFile(const std::string& path);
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

  // Layers or linetypes that changed since someone looked.
  bool isDirtyLayerState() const { return dirtyLayers_; }
  void SetLayerState(bool dirty) { dirtyLayers_ = dirty; }
  bool isDirtyLineTypeState() const { return dirtyLinetypes_; }
  void SetLineTypeState(bool dirty) { dirtyLinetypes_ = dirty; }
  // Sets one of the two for a table or record that is being closed after a change.
  template <bool (KyDbDatabaseImp::*isDirty)() const, void (KyDbDatabaseImp::*setDirty)(bool)>
  static void noteChange(const KyDbObject& object) {
    const auto isNoted = [](KyDbDatabase* database) { return (database->GetInteriorData()->*isDirty)(); };
    if (object.isModifyState(isNoted)) (object.database()->GetInteriorData()->*setDirty)(true);
  }
  void ClearDirtyState() { dirtyLayers_ = dirtyLinetypes_ = false; }

  // A number that rises with each change that a block's box may depend on, so that cached boxes grow stale.
  // What stands in model space is in no other block; any other change counts everywhere.
  uint32_t editsSeenBy(KyDbObjectId block) const {
    return blockEdits_ + (block == ids_.modelSpace ? modelSpaceEdits_ : 0);
  }
  void noteEdit(KyDbObjectId owner = {}) { ++(owner == ids_.modelSpace ? modelSpaceEdits_ : blockEdits_); }
  // The same for text and dimension styles, and which of them are current: dimensions go by these.
  uint32_t styleEdits() const { return styleEdits_; }
  void noteStyleEdit() {
    ++styleEdits_;
    noteEdit();
  }

  void addReactor(KyDbDatabaseReactor* reactor) { reactors_.RegisterReactor(reactor); }
  void removeReactor(KyDbDatabaseReactor* reactor) { reactors_.RemoveReactor(reactor); }
  bool FireHeaderSysVarWillChange(const char* name);
  bool FireHeaderSysVarChanged(const char* name, bool succeeded);
  bool FireReInit();
  // Objects added or erased, gathered until someone fires them.
  bool AddFireobjectAddOrErase(KyDbObjectId id, int32_t kind);
  bool FireobjectAddOrErase(const char* reason);
  void ClearObjectModifiedData();

  QvEntityUpDisplayManager* getEntityUpDisplayManager() { return &waitingForDisplay_; }

  // Makes the background that each new default drawing gets.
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
  // A drawing keeps no selection of its own.
  const std::set<KyDbObjectId>* CurSelectEntId() const { return nullptr; }
  KyDbObjectId getBlockEditLayoutId() const { return ids_.blockEditLayout; }
  KyDbObjectId continuousLineTypeId() const { return ids_.continuousLinetype; }
  KyDbObjectId sysVarUndoObjectId() const { return ids_.sysVarUndo; }

 private:
  friend class QvDabebaseTempForbiddenReactors;
  void build();
  // What every drawing has, under the same handles in each; the first handle given out afterwards is 301.
  // First tables, dictionaries and model space with its layout; then layer "0", three linetypes, and the
  // standard text and dimension styles.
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
  uint32_t blockEdits_ = 0, modelSpaceEdits_ = 0, styleEdits_ = 1;
  int32_t index_ = 0;
  uint16_t initialisations_ = 0;
  bool reactorsSuspended_ = false, hasTzEntity_ = false, hasCustomEntity_ = false, autoUpdateGraphics_ = true,
       building_ = false, modified_ = false, main_ = false, dirtyLayers_ = false, dirtyLinetypes_ = false,
       recordUndo_ = false;
};

#undef KY_TABLE_OPENERS
#undef KY_DICTIONARY_OPENER
