#pragma once

#include "database/objects/object.h"

// The base of a class that files its own `fields` behind all that `Base` files.
template <class Base>
class QvWithFields : public Base {
 public:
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

// Getter and setter of the member of `data()` that is named like the getter.
#define KY_PLAIN_FIELD(Type, getter, setter)    \
  Type getter() const { return data().getter; } \
  Kyad::ErrorStatus setter(const Type& value) { return store(data().getter, value); }
