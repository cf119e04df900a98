#pragma once

#include "database/objects/object.h"

// The base of a class that has fields of its own. The class lists them once, in `fields`, for reading and
// writing; they stand after the fields of `Base`. What derives from such a class overrides `fields`, and
// calls that of its base first.
template <class Base>
class QvWithFields : public Base {
  static_assert(
      !requires { typename Base::QvListsFields; },
      "the base lists its fields already: override `fields`, and call that of the base first");

 public:
  using QvListsFields = void;
  using Base::Base;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    QvFields f(*filer, QvFields::kRead, Base::dwgInFields(filer));
    if (f.status() == Kyad::eOk) fields(f);
    return f.status();
  }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override {
    QvFields f(*filer, QvFields::kWrite, Base::dwgOutFields(filer));
    // Writing changes no field.
    const_cast<QvWithFields*>(this)->fields(f);
    return f.status();
  }

 protected:
  virtual void fields(QvFields& f) = 0;
};

// Defines a getter and a setter for a member of `data()` that has the same name as the getter.
#define KY_PLAIN_FIELD(Type, getter, setter)    \
  Type getter() const { return data().getter; } \
  Kyad::ErrorStatus setter(const Type& value) { return store(data().getter, value); }
