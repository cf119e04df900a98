#include "database/runtime/runtime_class.h"

#include <memory>
#include <unordered_map>
#include <utility>

#include "database/runtime/class_list.h"

// All classes, by name and by number. Never destroyed: every class keeps a pointer to its record, and scripts
// let go of their objects long after the engine's stop.
class ArxClassHierarchy {
 public:
  static ArxClassHierarchy& get() {
    static ArxClassHierarchy& classes = *new ArxClassHierarchy;
    return classes;
  }

  KyRxClass* root() const { return root_; }
  size_t count() const { return byName_.size(); }
  KyRxClass* findByName(const QvStringA& name) const {
    const auto found = byName_.find(name);
    return found == byName_.end() ? nullptr : found->second.get();
  }
  KyRxClass* findByNumber(int16_t number) const {
    const auto found = byNumber_.find(number);
    return found == byNumber_.end() ? nullptr : found->second;
  }

  KyRxClass* newClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                      const char* dxfName, int32_t fileVar, int32_t var, int32_t proxyFlags,
                      const char* displayName, bool system, bool marksModified, int16_t number,
                      bool dynamicRegen, int16_t entityVersion) {
    if (KyRxClass* known = findByName(name)) return known;
    KyRxClass* above = findByName(parent);
    if (!above) return nullptr;

    KyRxClass* record = addRecord(name);
    record->parent_ = above;
    record->create_ = create;
    record->dxfName_ = dxfName;
    record->displayName_ = displayName;
    record->fileVar_ = fileVar;
    record->var_ = var;
    record->proxyFlags_ = proxyFlags;
    record->number_ = number;
    record->entityVersion_ = entityVersion;
    record->system_ = system;
    record->marksModified_ = marksModified;
    record->dynamicRegen_ = dynamicRegen;

    if (number > 0) byNumber_.emplace(number, record);
    KyRxClass** place = &above->firstChild_;
    while (*place) place = &(*place)->nextSibling_;
    *place = record;
    numberDescendants(*root_, 0);
    return record;
  }

 private:
  ArxClassHierarchy() : root_(addRecord("KyRxObject")) {}

  KyRxClass* addRecord(const QvStringA& name) {
    std::unique_ptr<KyRxClass>& record = byName_[name];
    record.reset(new KyRxClass);
    record->name_ = name;
    return record.get();
  }

  // Answers the number after the last one given.
  static int32_t numberDescendants(KyRxClass& record, int32_t next) {
    record.first_ = next++;
    for (KyRxClass* child = record.firstChild_; child; child = child->nextSibling_) {
      next = numberDescendants(*child, next);
    }
    record.last_ = next - 1;
    return next;
  }

  std::unordered_map<QvStringA, std::unique_ptr<KyRxClass>> byName_;
  std::unordered_map<int16_t, KyRxClass*> byNumber_;
  KyRxClass* root_;
};

namespace {

ArxClassHierarchy& registeredClasses() {
  registerRxClasses();
  return ArxClassHierarchy::get();
}

}  // namespace

KyRxClass* KyRxObject::desc() { return ArxClassHierarchy::get().root(); }
KyRxClass* KyRxObject::isA() const { return desc(); }
KyRxObject* KyRxObject::clone() const { return new KyRxObject; }

bool KyRxObject::isKindOf(const char* className) const { return isKindOf(Qv::ClassDictionaryAt(className)); }

// Called for every entity that is added, so the name is looked up only when classes have been registered
// since.
const KyRxClass* QvLaterClass::find() {
  const ArxClassHierarchy& classes = registeredClasses();
  if (std::exchange(classesThen_, classes.count()) != classes.count()) record_ = classes.findByName(name_);
  return record_;
}

KyRxObject* KyRxClass::addX(const KyRxClass* key, KyRxObject* extension) {
  return extensions_.emplace(key, extension).first->second;
}

KyRxObject* KyRxClass::delX(const KyRxClass* key) {
  const auto entry = extensions_.extract(key);
  return entry ? entry.mapped() : nullptr;
}

KyRxObject* KyRxClass::queryX(const KyRxClass* key) const {
  const auto found = extensions_.find(key);
  if (found != extensions_.end()) return found->second;
  return parent_ ? parent_->queryX(key) : nullptr;
}

void setRxClassUpgrade(KyRxClass* record) { record->upgrade_ = true; }

namespace Qv {

KyRxClass* ClassDictionaryAt(const QvStringA& name) { return registeredClasses().findByName(name); }
const KyRxClass* ClassDictionaryAt(int16_t number) { return registeredClasses().findByNumber(number); }

bool ClassDictionaryIsKindOf(const KyRxClass* base, const KyRxClass* tested) {
  return tested && tested->isDerivedFrom(base);
}

KyRxClass* innerNewKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                             const char* dxfName, bool marksModified, int16_t number, const char* displayName,
                             bool dynamicRegen, int16_t entityVersion) {
  return registeredClasses().newClass(name, parent, create, dxfName, 500, 201, 3071, displayName, true,
                                      marksModified, number, dynamicRegen, entityVersion);
}

KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, int32_t fileVar, int32_t var,
                        int32_t proxyFlags, KyRxClass::Creator create, const char* dxfName,
                        const char* displayName, bool dynamicRegen, int16_t entityVersion) {
  return registeredClasses().newClass(name, parent, create, dxfName, fileVar, var, proxyFlags, displayName,
                                      false, true, -2, dynamicRegen, entityVersion);
}

KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                        const char* dxfName, const char* displayName, bool dynamicRegen,
                        int16_t entityVersion) {
  return newKyRxClass(name, parent, 500, 201, 3071, create, dxfName, displayName, dynamicRegen,
                      entityVersion);
}

}  // namespace Qv
