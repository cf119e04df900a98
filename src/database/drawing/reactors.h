#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "foundation/drawing_text.h"

class KyApDocument;

// The reactors that want to be told of something, in the order of registration. They aren't owned.
template <class Reactor>
class CReactorControl {
 public:
  virtual ~CReactorControl() = default;

  // A second registration changes nothing.
  void RegisterReactor(Reactor* reactor) {
    if (!IsRegister(reactor)) reactors_.push_back(reactor);
  }
  void RemoveReactor(Reactor* reactor) { std::erase(reactors_, reactor); }
  bool IsRegister(const Reactor* reactor) const { return std::find(Begin(), End(), reactor) != End(); }
  void clear() { reactors_.clear(); }
  auto Begin() const { return reactors_.begin(); }
  auto End() const { return reactors_.end(); }

  // Calls an operation of each reactor. One that leaves meanwhile isn't called any more.
  template <class... Parameters, class... Arguments>
  void tell(void (Reactor::*operation)(Parameters...), const Arguments&... arguments) const {
    const std::vector<Reactor*> present = reactors_;
    for (Reactor* reactor : present) {
      if (IsRegister(reactor)) (reactor->*operation)(arguments...);
    }
  }

 private:
  std::vector<Reactor*> reactors_;
};

// A command that starts.
struct QvCommandEvent {
  static constexpr uint32_t kNoUndoMark = 0x1000000;

  uint32_t flags = 0;
  QvStringA name;
};

// Objects with what happened to each: 0 changed, 1 erased, 2 added.
using QvObjectChanges = std::vector<std::pair<KyDbObjectId, int32_t>>;

// Hears what happens in the drawings of all documents.
class QvSystemEventReactor {
 public:
  virtual void databaseModified(KyApDocument*) {}
  virtual void command(KyApDocument*, const QvCommandEvent&) {}
  // `reason` may be null.
  virtual void objectsAddedOrErased(KyApDocument*, const char* /*reason*/, const QvObjectChanges&) {}

 protected:
  ~QvSystemEventReactor() = default;
};
using QvSystemEventManager = CReactorControl<QvSystemEventReactor>;

// The one list of system event reactors.
QvSystemEventManager& systemEventReactors();
// Empties that list.
void releaseSystemEventReactors();
void fireDatabaseModified(KyApDocument* document);
void fireObjectAddOrErase(KyApDocument* document, const char* reason, const QvObjectChanges& changes);

// Hears when documents come and go.
class KyApDocManagerReactor : public KyRxObject {
 public:
  virtual void documentCreateStarted(KyApDocument*) {}
  virtual void documentCreated(KyApDocument*) {}
  virtual void documentToBeDestroyed(KyApDocument*) {}
  virtual void documentDestroyed(const char* /*fileName*/) {}
  virtual void documentCreateCanceled(KyApDocument*) {}
  virtual void documentBecameCurrent(KyApDocument*) {}
  virtual void documentToBeActivated(KyApDocument*) {}
  virtual void documentToBeDeactivated(KyApDocument*) {}
  virtual void documentActivated(KyApDocument*) {}
  virtual void documentActivationModified(bool) {}
};
