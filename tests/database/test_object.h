#pragma once

#include <gtest/gtest.h>

#include "database/ids/id_list.h"
#include "database/objects/object.h"
#include "database/runtime/class_list.h"
#include "database/values/memory_filer.h"

// An object with one field and one reference, for tests that need no particular class.
class TestObject : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(TestObject)
  explicit TestObject(int32_t value = 0) : value(value) {
    static const KyRxClass* const registered =
        Qv::newKyRxClass("TestObject", "KyDbObject", &createRxObject<TestObject>, nullptr, nullptr, false, 1);
    EXPECT_TRUE(registered);
  }

  int32_t value;
  KyDbObjectId reference;

  void setValue(int32_t changed) {
    assertWriteEnabled();
    value = changed;
  }
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override {
    KyDbObject::dwgInFields(filer);
    KyDbSoftPointerId read;
    filer->readLong(&value);
    filer->readSoftPointerId(&read);
    reference = read;
    return Kyad::eOk;
  }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override {
    KyDbObject::dwgOutFields(filer);
    filer->writeLong(value);
    return filer->writeSoftPointerId(reference);
  }
};

// The objects of a drawing, without the drawing.
struct TestDrawing {
  QvDrawingRecords records;
  QvIdList objects{records};

  // Open for write.
  TestObject* add(int32_t value = 0) {
    auto* object = new TestObject(value);
    EXPECT_EQ(objects.add(object, nullptr), Kyad::eOk);
    return object;
  }
  // Closed.
  KyDbObjectId addClosed(int32_t value = 0) {
    TestObject* object = add(value);
    object->close();
    return object->objectId();
  }
};

// Takes a change back as undo does.
template <class Change>
void changeAndUndo(KyDbObject& object, Change change) {
  KyDbUndoFiler before;
  object.dwgOut(&before);
  change();
  before.seek(0, 0);
  EXPECT_EQ(object.dwgIn(&before), Kyad::eOk);
}
