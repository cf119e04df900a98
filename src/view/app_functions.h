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
  // On the engine's thread.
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

// While none is set, the getters answer with the above.
QvAppFunctionAbstract* getAppFunction();
QvArxAppFunctionAbstract* getAppCallbacks();
// Takes the object over. The one before lives on until the release, since it may have other faces.
void setAppFunction(QvAppFunctionAbstract* functions);
// Not owned.
void setAppCallbacks(QvArxAppFunctionAbstract* callbacks);
// Ends both.
void releaseAppFunction();
