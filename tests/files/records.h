/*
 * Lets a test write objects of one drawing into memory and read the bytes into another. A test
 * adds to source, writes through write and out, and then calls startReading(), which hands the
 * bytes and the writer's settings to a new reader.
 */
#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "database/drawing/guards.h"
#include "database/ids/handle_table.h"
#include "database/runtime/class_list.h"
#include "database/tables/block_record.h"
#include "entities/curves/line.h"
#include "files/records/object_record.h"

// Records of one drawing, and another one that reads them.
class Records : public testing::Test {
 protected:
  KyDbDatabase source, target;
  QvFileWriteStreamMemory out;
  // Members are built in this order and destroyed in reverse: write needs source and out, and read
  // goes before the stream, head and drawing it was made from.
  QvFileWrite write{source, out};
  QvFileHead head;
  std::string bytes;
  QvFileReadStream in;
  std::optional<QvFileRead> read;

  // Reads what was written, or other bytes.
  QvFileRead& startReading() { return startReading(std::string(out.bytes())); }
  QvFileRead& startReading(std::string from) {
    bytes = std::move(from);
    in.attach(bytes);
    // Changes to these two on out must come before startReading().
    in.realsAsFloat = out.realsAsFloat;
    in.pointsAs2d = out.pointsAs2d;
    read.emplace(target, in, head);
    KyDbHandleTable& handles = *target.GetInteriorData()->getHandleTable();
    handles.setCurrentMaxHandle(source.GetInteriorData()->getHandleTable()->getCurrentMaxHandle());
    // Asked for at reading time, so it gives the index as the writer left it.
    read->readIndex = [this] { return write.index; };
    return *read;
  }

  // The newest entity of the reading drawing.
  template <class T>
  T* newest() {
    const auto* space = peekAs<KyDbBlockTableRecord>(target.modelSpace());
    return space->blockImp()->firstEntity() ? T::cast(space->blockImp()->firstEntity()->object) : nullptr;
  }
  const QvFilePlace toModelSpace = [this](KyDbObject& object) {
    const KyDbObjectPointer<KyDbBlockTableRecord> space(target.modelSpace(), KyDb::kForWrite);
    return space->appendAcDbEntity(static_cast<KyDbEntity*>(&object));
  };

  template <class T>
  T* add(T* entity) {
    const KyDbObjectPointer<KyDbBlockTableRecord> space(source.modelSpace(), KyDb::kForWrite);
    EXPECT_EQ(space->appendAcDbEntity(entity), Kyad::eOk);
    return entity;
  }

 private:
  // As while a whole drawing is written or read.
  CDisableAssertWrite assertWrite_;
  CDisableCloseOption closeOption_;
  CDisableSetDefValForAddObject defaults_;
};
