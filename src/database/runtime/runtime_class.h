#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <type_traits>

#include "foundation/drawing_text.h"
#include "platform/object_memory.h"

class KyRxClass;

// The root of every class that is recognised at run time.
class KyRxObject : public platform::InObjectMemory {
 public:
  KyRxObject() = default;
  KyRxObject(const KyRxObject&) = default;
  KyRxObject& operator=(const KyRxObject&) = default;
  virtual ~KyRxObject() = default;

  static KyRxClass* desc();
  virtual KyRxClass* isA() const;
  // A new object of the same class with the same contents, in no drawing. The caller owns it.
  virtual KyRxObject* clone() const;

  inline bool isKindOf(const KyRxClass* base) const;
  bool isKindOf(const char* className) const;

  // The name of the nearest class above `Asker`. Every class declares such a function, and the compiler
  // chooses the one that fits best.
  template <class Asker>
  friend const char* rxParentName(const KyRxObject*, const Asker*) {
    return "KyRxObject";
  }

  // Every object is a `KyRxObject`, so nothing is tested.
  static KyRxObject* cast(KyRxObject* object) { return object; }
  static const KyRxObject* cast(const KyRxObject* object) { return object; }
};

// What the engine knows of one class. Records live as long as the process, so a pointer to one never dangles.
class KyRxClass {
 public:
  using Creator = KyRxObject* (*)();

  KyRxObject* create() const { return create_ ? create_() : nullptr; }
  const char* name() const { return name_.c_str(); }
  const char* DXF0() const { return dxfName_.c_str(); }
  const char* App() const { return displayName_.c_str(); }
  int32_t FileVar() const { return fileVar_; }
  int32_t Var() const { return var_; }
  int32_t ProxyFlags() const { return proxyFlags_; }
  int16_t GetFileId() const { return number_; }
  int16_t getEntityVersion() const { return entityVersion_; }
  bool IsSystemEntity() const { return system_; }
  bool IsSetModifyFlag() const { return marksModified_; }
  // Whether later versions of the engine may append fields to the objects in files.
  bool isUpgrade() const { return upgrade_; }
  bool isBackgroundEntity() const { return background_; }
  bool isDynamicRegen() const { return dynamicRegen_; }
  int32_t getDynmainRegenType() const { return dynamicRegenType_; }
  void setDynmainRegenType(int32_t type) { dynamicRegenType_ = type; }

  KyRxClass* GetParent() const { return parent_; }
  KyRxClass* GetChild() const { return firstChild_; }
  KyRxClass* GetSibling() const { return nextSibling_; }

  // Whether this class is `base` or derives from it.
  bool isDerivedFrom(const KyRxClass* base) const {
    return base && base->first_ <= first_ && first_ <= base->last_;
  }

  // Objects that extend a class, by the class of the extension. `addX` answers the extension that counts: an
  // older one under the same key stays. `delX` hands the object back to the caller. `queryX` also looks in
  // the parent classes.
  KyRxObject* addX(const KyRxClass* key, KyRxObject* extension);
  KyRxObject* delX(const KyRxClass* key);
  KyRxObject* queryX(const KyRxClass* key) const;

 private:
  friend class ArxClassHierarchy;
  friend void setRxClassUpgrade(KyRxClass*);
  KyRxClass() = default;

  KyRxClass* parent_ = nullptr;
  KyRxClass* firstChild_ = nullptr;
  KyRxClass* nextSibling_ = nullptr;
  QvStringA name_, dxfName_, displayName_;
  Creator create_ = nullptr;
  int32_t fileVar_ = 500, var_ = 201, proxyFlags_ = 3071, dynamicRegenType_ = 0;
  int16_t number_ = -2, entityVersion_ = 1;
  bool system_ = false, marksModified_ = true, upgrade_ = false, background_ = false, dynamicRegen_ = false;
  // The classes are numbered depth first, so a class's descendants are those from `first_` to `last_`. Each
  // registration numbers them anew.
  int32_t first_ = 0, last_ = 0;
  std::map<const KyRxClass*, KyRxObject*> extensions_;
};

bool KyRxObject::isKindOf(const KyRxClass* base) const {
  const KyRxClass* own = isA();
  return own && own->isDerivedFrom(base);
}

// How a class makes itself known: each has a static entry, and the entries are chained while the program
// loads. The list in class_list.cpp gives the engine's own classes their numbers, names and order. A class of
// that list that isn't linked in is not registered.
struct KyRxClassEntry {
  KyRxClassEntry(const char* className, KyRxClass::Creator creator);

  const char* name;
  KyRxClass::Creator create;  // null for classes that nobody may create by name
  KyRxClassEntry* next;
  KyRxClass* record = nullptr;

  // The record of the class; null while it isn't registered. Registers the engine's own classes first, if
  // that hasn't happened yet.
  KyRxClass* find();
  // Does nothing for a class that is registered.
  void registerUnder(const char* parent, const char* dxfName, int16_t number, const char* displayName,
                     bool dynamicRegen, int16_t entityVersion);
};

// A class of a later room, whose objects can be recognised by its name without its header. Before the class
// is registered, no object counts as one.
class QvLaterClass {
 public:
  constexpr explicit QvLaterClass(const char* name) : name_(name) {}
  bool includes(const KyRxObject& object) { return object.isKindOf(record_ ? record_ : find()); }

 private:
  const KyRxClass* find();

  const char* name_;
  const KyRxClass* record_ = nullptr;
  size_t classesThen_ = 0;
};

template <class T>
KyRxObject* createRxObject() {
  return new T;
}

// The members that every class with a record has. `KY_RUNTIME_CLASS` is for classes that can be created by
// name, `KY_ABSTRACT_CLASS` for all others.
//
// The engine registers its own classes. Those of an outside module have a null `desc()` until the module
// registers them, parents first, in one of two ways. With `Qv::newKyRxClass` the objects are saved so that an
// engine without the module keeps them. With `rxInit` the class counts as the engine's own, and an engine
// without the module drops the objects.
#define KY_RUNTIME_CLASS(Class) KY_RUNTIME_CLASS_MEMBERS(Class, &createRxObject<Class>)
#define KY_ABSTRACT_CLASS(Class) KY_RUNTIME_CLASS_MEMBERS(Class, nullptr)

#define KY_RUNTIME_CLASS_MEMBERS(Class, creator)                                                       \
  static KyRxClass* desc() { return classEntry_.record ? classEntry_.record : classEntry_.find(); }    \
  KyRxClass* isA() const override { return desc(); }                                                   \
  static Class* cast(KyRxObject* object) {                                                             \
    return object && object->isKindOf(desc()) ? static_cast<Class*>(object) : nullptr;                 \
  }                                                                                                    \
  static const Class* cast(const KyRxObject* object) { return cast(const_cast<KyRxObject*>(object)); } \
  template <class Asker>                                                                               \
  friend std::enable_if_t<!std::is_same_v<Asker, Class>, const char*> rxParentName(const Class*,       \
                                                                                   const Asker*) {     \
    return #Class;                                                                                     \
  }                                                                                                    \
  template <class Self = Class>                                                                        \
  static void rxInit(const char* dxfName = "", int16_t number = -2, const char* displayName = "",      \
                     bool dynamicRegen = false, int16_t entityVersion = 1) {                           \
    const Self* self = nullptr;                                                                        \
    classEntry_.registerUnder(rxParentName(self, self), dxfName, number, displayName, dynamicRegen,    \
                              entityVersion);                                                          \
  }                                                                                                    \
                                                                                                       \
 private:                                                                                              \
  static inline KyRxClassEntry classEntry_{#Class, creator};                                           \
                                                                                                       \
 public:
