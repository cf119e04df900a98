#pragma once

#include <map>
#include <memory>
#include <utility>

#include "database/runtime/runtime_class.h"
#include "foundation/drawing_text.h"

using KyRxDictionaryImp = std::map<QvStringA, std::unique_ptr<KyRxObject>>;

// Objects by name; it owns them.
class KyRxDictionary : public KyRxObject {
 public:
  KY_RUNTIME_CLASS(KyRxDictionary)

  // Null when there is none.
  KyRxObject* at(const QvStringA& name) const {
    const auto found = objects_.find(name);
    return found == objects_.end() ? nullptr : found->second.get();
  }
  bool has(const QvStringA& name) const { return objects_.contains(name); }
  // Answers the object that had the name, which the caller then owns.
  KyRxObject* atPut(const QvStringA& name, KyRxObject* object) {
    std::unique_ptr<KyRxObject> given(object);
    objects_[name].swap(given);
    return given.release();
  }
  void clear() { objects_.clear(); }

 private:
  KyRxDictionaryImp objects_;
};

namespace Qv {

// The one registry of the process, where modules find each other's objects. It is emptied when the engine
// stops.
KyRxDictionary* kyrxSysRegistry();

}  // namespace Qv
