#pragma once

// What the `database/` room asks of later rooms. It can't include their headers, so it calls the classes
// below. Each works by itself, doing nothing useful but nothing wrong. When the engine starts, the later
// rooms put their own into `coreSeams()`.

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "database/ids/object_id.h"
#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/array.h"
#include "geometry/basics/values.h"

class KyDbDatabase;
class KyDbAbstractViewTableRecord;
class KyDbEntity;
class KyDbHandle;
class KyGiWorldDraw;
class KyRxClass;
class QvFiledValues;
class QvIdList;
class QvLayoutViewportComponent;
class QvTransactionProcess;
class QvUndo;
struct KyDbLayoutImp;
struct QvDisplayHandle;
struct QvTessellatedData;

// Undo and redo of one drawing; see services/undo/undo.h. Each change of an object asks whether it is
// recorded, so that is a plain field and no virtual call.
class ChangeRecorder {
 public:
  explicit ChangeRecorder(bool recording = false) : recording_(recording) {}
  virtual ~ChangeRecorder() = default;
  bool IsRecordUndo() const { return recording_; }
  bool setRecording(bool on) { return std::exchange(recording_, on); }
  // A number that rises with each command. An object takes one snapshot of itself for each number.
  uint32_t mark() const { return mark_; }
  // An object was added, and closed since.
  virtual void InAdd(KyDbObjectId) {}
  // An object was changed, and closed since. The values are those from before the change.
  virtual void edited(KyDbObjectId, QvFiledValues&&) {}
  // An erased object was deleted. Whoever wants to bring it back keeps `record`, which it then gets again.
  // The default releases the record at once.
  virtual void goneForGood(QvIdRecord* record, const KyDbHandle& handle, KyDbObjectId owner,
                           QvFiledValues snapshot, const KyRxClass* itsClass);
  virtual void Clear() {}
  virtual void restartTransactions() {}
  virtual QvUndo* undo() { return nullptr; }
  virtual QvTransactionProcess* transactions() { return nullptr; }

 protected:
  bool recording_;
  uint32_t mark_ = 1;
};

// Hears of changes that collaborators on one drawing must learn of; see services/sharing/collaboration.h.
class ChangeShare {
 public:
  virtual ~ChangeShare() = default;
  bool enabled() const { return enabled_; }
  bool setEnabled(bool on) { return std::exchange(enabled_, on); }
  virtual void added(KyDbObjectId) {}
  virtual void edited(KyDbObjectId) {}
  virtual void clear() {}
  virtual void revived(KyDbObjectId) {}  // an erased object has come back

 private:
  bool enabled_ = false;
};

// The display of single entities.
class EntityDisplay {
 public:
  virtual ~EntityDisplay() = default;
  // The entity is about to change or to be deleted, so what is displayed of it has to go.
  virtual void changed(KyDbEntity&) {}
  // Removes what is displayed of the entity from a display, by default from the one that shows it.
  virtual void removeUnits(KyDbEntity&, QvDisplayHandle*) {}
  // An entity that was open for write is being closed, in a drawing that a window shows.
  virtual void closed(KyDbEntity&) {}
  // Draws the entity anew at once, if its space is drawn.
  virtual void refresh(KyDbEntity&) {}
  // Draws an entity by its ready-made drawing data. `mode` and `deviation` depend on the kind of entity.
  // False when nothing can be drawn.
  virtual bool drawTessellated(const QvTessellatedData&, KyGiWorldDraw&, int32_t /*mode*/,
                               double /*deviation*/) {
    return false;
  }
};

// The window that shows one drawing. A drawing gets it together with its document.
class DrawingWindow {
 public:
  virtual ~DrawingWindow() = default;
  virtual void clear() = 0;
  virtual Kyad::ErrorStatus showLayout(KyDbObjectId layout, bool regenerate) = 0;
  virtual Kyad::ErrorStatus showView(const KyDbAbstractViewTableRecord& record) = 0;
  // To be called when blocks were added that are drawn once for all their references.
  virtual void RebuildBlockRecordSpaces() = 0;
  // A drawing in another file that a block of this drawing stands for. Null when it can't be read. Valid
  // until `clear`.
  virtual KyDbDatabase* referencedDrawing(const QvStringA& path) = 0;

  // Whether any display may show something. Each close of an object asks, so that is a plain field and no
  // virtual call.
  bool isDrawn() const { return isDrawn_; }
  // All displays are drawn anew when someone next asks them something. For changes of which `written` isn't
  // told, since they were made without an open and without a direct write.
  virtual void makeStale() = 0;
  // An object was added or changed, or is about to be deleted. Called only while `isDrawn`. `withEvents`
  // tells whether `EntityDisplay` heard of the change too.
  virtual void written(KyDbObject& object, bool withEvents) = 0;
  virtual void deleting(KyDbObject& object) = 0;

 protected:
  bool isDrawn_ = false;
};

// The drawing that functions work on when they are given none.
class WorkingDrawing {
 public:
  virtual ~WorkingDrawing() = default;
  virtual KyDbDatabase* database() const { return nullptr; }
};

// Geometry between entities of several kinds.
class EntityGeometry {
 public:
  virtual ~EntityGeometry() = default;
  virtual Kyad::ErrorStatus intersect(const KyDbEntity&, const KyDbEntity&, int32_t, KyArray<KyGePoint3d>&,
                                      int64_t, int64_t, int32_t) const {
    return Kyad::eInvalidInput;
  }
  // Appends new lines: one for each side of the triangles, and one for each segment.
  virtual void explodeTessellated(const QvTessellatedData&, KyArray<void*>&, const KyGeMatrix3d*,
                                  bool /*triangles*/, bool /*lines*/) const {}
};

// The file room: our own format, and the outside module for others.
class FileModules {
 public:
  virtual ~FileModules() = default;
  virtual void loadDwgModule() {}
  virtual void unloadDwgModule() {}
  // See `Qv::decode_encode_bin_data`.
  virtual bool codeBytes(const char*, uint32_t, char*&, uint32_t&, int) const { return false; }
};

struct CoreSeams {
  // These make one object for each drawing, or for each layout.
  std::function<std::unique_ptr<ChangeRecorder>(KyDbDatabase&, bool recording)> makeRecorder;
  std::function<std::unique_ptr<ChangeShare>(KyDbDatabase&)> makeShare;
  // The ids are those of the viewport record, the layout's background and the drawing's background.
  std::function<std::unique_ptr<QvLayoutViewportComponent>(KyDbLayoutImp&, KyDbObjectId, KyDbObjectId,
                                                           KyDbObjectId)>
      makeLayoutViewport;

  // One object each for the whole process; never null.
  EntityDisplay* display;
  WorkingDrawing* working;
  EntityGeometry* geometry;
  FileModules* files;
};

CoreSeams& coreSeams();

namespace Qv {
// The current drawing; null when there is none.
inline KyDbDatabase* kydbCurDwg() { return coreSeams().working->database(); }
}  // namespace Qv
