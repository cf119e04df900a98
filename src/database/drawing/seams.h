#pragma once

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

// What later rooms do for the drawing core. Each class works by itself, doing nothing useful but nothing
// wrong; the rooms above put theirs into `coreSeams()` when the engine starts.

// Undo and redo of one drawing. Each change asks whether it is recorded, so that is a plain field.
class ChangeRecorder {
 public:
  explicit ChangeRecorder(bool recording = false) : recording_(recording) {}
  virtual ~ChangeRecorder() = default;
  bool IsRecordUndo() const { return recording_; }
  bool setRecording(bool on) { return std::exchange(recording_, on); }
  // Objects take one snapshot for each number.
  uint32_t mark() const { return mark_; }
  virtual void InAdd(KyDbObjectId) {}
  virtual void edited(KyDbObjectId, QvFiledValues&&) {}
  // An erased object leaves its record for good. Whoever wants to bring it back keeps the record; the default
  // frees it at once.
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

// Collaboration on one drawing.
class ChangeShare {
 public:
  virtual ~ChangeShare() = default;
  bool enabled() const { return enabled_; }
  bool setEnabled(bool on) { return std::exchange(enabled_, on); }
  virtual void added(KyDbObjectId) {}
  virtual void edited(KyDbObjectId) {}
  virtual void clear() {}

 private:
  bool enabled_ = false;
};

// The display of single entities.
class EntityDisplay {
 public:
  virtual ~EntityDisplay() = default;
  // What is displayed of the entity has to go: it is about to change, or to be deleted.
  virtual void changed(KyDbEntity&) {}
  // From the given display, by default the one that shows the entity.
  virtual void removeUnits(KyDbEntity&, QvDisplayHandle*) {}
  // The end of an open for write, in a drawing that a window shows.
  virtual void closed(KyDbEntity&) {}
  virtual void refresh(KyDbEntity&) {}
  // Mode and deviation are what each kind of entity has its data drawn with. False when nothing can be drawn.
  virtual bool drawTessellated(const QvTessellatedData&, KyGiWorldDraw&, int32_t /*mode*/,
                               double /*deviation*/) {
    return false;
  }
};

// The window that shows one drawing; set together with the drawing's document.
class DrawingWindow {
 public:
  virtual ~DrawingWindow() = default;
  virtual void clear() = 0;
  virtual Kyad::ErrorStatus showLayout(KyDbObjectId layout, bool regenerate) = 0;
  virtual Kyad::ErrorStatus showView(const KyDbAbstractViewTableRecord& record) = 0;
  // Blocks have come that are drawn once for all their references.
  virtual void RebuildBlockRecordSpaces() = 0;
  // The drawing that a block of this one stands for, by its file name. Valid until `clear`.
  virtual KyDbDatabase* referencedDrawing(const QvStringA& path) = 0;

  // Whether any display may hold units. Each close asks, so that is a plain field.
  bool isDrawn() const { return isDrawn_; }
  // The displays are drawn anew when someone next asks. For whoever changes objects without an open or a
  // direct write.
  virtual void makeStale() = 0;
  // While `isDrawn`: an object was added or changed, with the events that `EntityDisplay` hears or without,
  // and one is about to be deleted.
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
  // A new line for each side of the triangles and for each segment.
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
  // One for each drawing.
  std::function<std::unique_ptr<ChangeRecorder>(KyDbDatabase&, bool recording)> makeRecorder;
  std::function<std::unique_ptr<ChangeShare>(KyDbDatabase&)> makeShare;
  // Layout, viewport record, layout background, drawing background.
  std::function<std::unique_ptr<QvLayoutViewportComponent>(KyDbLayoutImp&, KyDbObjectId, KyDbObjectId,
                                                           KyDbObjectId)>
      makeLayoutViewport;

  // One for the process; never null.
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
