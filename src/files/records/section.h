#pragma once

#include <unordered_set>

#include "database/objects/object_pointer.h"
#include "files/records/filer.h"
#include "files/records/object_record.h"

// What tables and dictionaries have in common in a drawing file.

// Erased records aren't saved, nor are the pictures that no dimension shows any more.
bool isSavedRecord(KyDbObjectId record);

// A word for people, seven letters long, and the class of the object that follows.
void writeSectionHead(QvFileWrite& file, const char (&tag)[8], const KyDbObject& object);
// False, with the given status, when an object of another class follows.
bool readSectionHead(QvFileRead& file, const KyRxClass& itsClass, Kyad::ErrorStatus otherwise);

// The named objects of one table or dictionary while a file is read into it. Each may take over only one of
// those that the drawing has already: two live ones of the same name stay two.
class QvFileTargets {
 public:
  // Open for write, and alive again if it was erased. Empty when a new object has to be made.
  KyDbObjectPointer<KyDbObject> take(KyDbObjectId id);
  // A new one, which is not to be taken over.
  void add(KyDbObjectId id) { taken_.insert(id); }

 private:
  std::unordered_set<KyDbObjectId> taken_;
};
