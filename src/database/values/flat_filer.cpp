#include "database/values/flat_filer.h"

#include <cstdlib>
#include <cstring>
#include <new>

Kyad::ErrorStatus KyDbDwgMemoryWriteFiler::Write(const void* bytes, uint32_t count) {
  if (count > capacity_ - length_) return Kyad::eDataShort;
  if (count > 0) std::memcpy(&bytes_[length_], bytes, count);
  length_ += count;
  return Kyad::eOk;
}

const uint8_t* KyDbDwgMemoryWriteFiler::Data(uint32_t* length) const {
  if (length) *length = length_;
  return bytes_.get();
}

void KyDbDwgMemoryWriteFiler::GetData(void*& bytes, uint32_t& length) const {
  std::free(bytes);
  bytes = std::malloc(length_ + size_t{1});
  if (!bytes) throw std::bad_alloc();
  std::memcpy(bytes, bytes_.get(), length_);
  length = length_;
}

Kyad::ErrorStatus KyDbDwgMemoryReadFiler::Read(void* bytes, uint32_t count) {
  if (count > size_ - position_) return Kyad::eDataShort;
  if (count > 0) std::memcpy(bytes, bytes_ + position_, count);
  position_ += count;
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDwgMemoryReadFiler::readColor(KyCmColor& value) {
  uint32_t color = 0;
  Read(&color, sizeof(color));
  value.setColor(color);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDwgMemoryReadFiler::readHardPointerId(KyDbHardPointerId& value) {
  uint64_t word = 0;
  const Kyad::ErrorStatus status = Read(&word, sizeof(word));
  value.setFromOldId(word);
  return status;
}

Kyad::ErrorStatus KyDbDwgMemoryReadFiler::readVector3d(KyGeVector3d* value) {
  readReal(&value->x);
  readReal(&value->y);
  return readReal(&value->z);
}
