#pragma once

#include <unordered_set>

#include "database/objects/object_pointer.h"
#include "files/records/filer.h"
#include "files/records/object_record.h"

// What the sections of tables and dictionaries have in common.

// False for erased records, and for blocks that only were the pictures of dimensions. These aren't saved.
bool isSavedRecord(KyDbObjectId record);

// Writes the start of a section: a tag of seven letters, which is only for people, and the number of the
// class of the object that follows.
void writeSectionHead(QvFileWrite& file, const char (&tag)[8], const KyDbObject& object);
// Reads the start of a section. When an object of another class follows, the file fails with the status
// `otherwise`, and the answer is false.
bool readSectionHead(QvFileRead& file, const KyRxClass& itsClass, Kyad::ErrorStatus otherwise);

// Decides which objects are read into, while a file is read into one table or dictionary of a drawing. A
// record is read into the object that the drawing has under the same name. But if the file has two records of
// that name, the second becomes a new object.
class QvFileTargets {
 public:
  // The object `id`, open for write, and brought back if it was erased. Empty when it has been taken before,
  // or there is none: then a new object has to be made.
  KyDbObjectPointer<KyDbObject> take(KyDbObjectId id);
  // To be called for each new object, so that no later record is read into it.
  void add(KyDbObjectId id) { taken_.insert(id); }

 private:
  std::unordered_set<KyDbObjectId> taken_;
};
