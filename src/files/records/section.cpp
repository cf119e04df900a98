/*
 * Frames a record with a head of tag, class number and two zero bytes, twelve bytes in all, and
 * picks the object of the drawing that a record is read into.
 */
#include "files/records/section.h"
#include "database/tables/block_record.h"

bool isSavedRecord(KyDbObjectId record) {
  const auto* block = peekAs<KyDbBlockTableRecord>(record);
  return !record.isObjectEraseSataus() && !(block && block->blockImp()->dimensionUse.isUnused);
}

void writeSectionHead(QvFileWrite& file, const char (&tag)[8], const KyDbObject& object) {
  file.stream->write(tag, sizeof tag);
  file.stream->put<int16_t>(object.isA()->GetFileId());
  file.stream->put<int16_t>(0);
}

bool readSectionHead(QvFileRead& file, const KyRxClass& itsClass, Kyad::ErrorStatus otherwise) {
  file.stream->skip(8);
  const auto number = file.stream->take<int16_t>();
  file.stream->skip(2);
  // Checked before the number, so a file that ends here isn't reported as holding another class.
  if (file.status() != Kyad::eOk) return false;
  if (number == itsClass.GetFileId()) return true;
  file.fail(otherwise, std::string("no ") + itsClass.name() + " stands here");
  return false;
}

KyDbObjectPointer<KyDbObject> QvFileTargets::take(KyDbObjectId id) {
  // The id goes into the set before the object is opened, so it counts as taken even when opening
  // fails.
  if (id.isNull() || !taken_.insert(id).second) return {};
  KyDbObjectPointer<KyDbObject> object(id, KyDb::kForWrite, true);
  if (object) object->erase(false);
  return object;
}
