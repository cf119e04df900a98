#pragma once

#include <functional>
#include <memory>

#include "database/ids/object_id.h"

class KyDbDatabase;
class KyDbEntity;
class QvViewArx;
struct QvDisplayHandle;
struct QvGraphUnit;

// Steps by which displays follow their drawings, and which an application around the engine may take over.

class QvAppFunctionAbstract {
 public:
  virtual ~QvAppFunctionAbstract() = default;
  virtual void RemoveSpaceData(QvGraphUnit* chain, QvDisplayHandle* display) = 0;
  // Runs the work on the engine's thread.
  virtual void run(const std::function<void()>& work) = 0;
};

class QvArxAppFunctionAbstract {
 public:
  virtual void addWaitingEntity(KyDbObjectId entity, KyDbDatabase* database) = 0;
  virtual void removeInstances(QvViewArx* view, const KyDbEntity* reference) = 0;

 protected:
  ~QvArxAppFunctionAbstract() = default;
};

// The steps as they are without an application.
class QvNoAppFunction : public QvAppFunctionAbstract {
 public:
  void RemoveSpaceData(QvGraphUnit* chain, QvDisplayHandle* display) override;
  void run(const std::function<void()>& work) override { work(); }
};

class QvArxNoAppFunction : public QvNoAppFunction, public QvArxAppFunctionAbstract {
 public:
  void addWaitingEntity(KyDbObjectId entity, KyDbDatabase* database) override;
  void removeInstances(QvViewArx* view, const KyDbEntity* reference) override;
};

// Who takes these steps: what an application has set, or else a `QvArxNoAppFunction`. Never null.
QvAppFunctionAbstract* getAppFunction();
QvArxAppFunctionAbstract* getAppCallbacks();
// The engine owns the object from then on. The one before lives on until `releaseAppFunction`, since it may
// also be in use as something else.
void setAppFunction(QvAppFunctionAbstract* functions);
// The caller keeps the object.
void setAppCallbacks(QvArxAppFunctionAbstract* callbacks);
// Ends what `setAppFunction` and `setAppCallbacks` have set.
void releaseAppFunction();
