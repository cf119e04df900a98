#pragma once

#include <cstdint>
#include <memory>
#include <type_traits>

#include "database/ids/object_id.h"
#include "database/runtime/status.h"
#include "database/values/color.h"
#include "geometry/basics/values.h"

// Values packed into a flat block of bytes, without their types. They must be read in the order in which they
// were written, and in the same process, since ids are addresses.

// Writes a block of a fixed size. A value that doesn't fit any more is refused with eDataShort.
class KyDbDwgMemoryWriteFiler {
 public:
  explicit KyDbDwgMemoryWriteFiler(uint32_t capacity)
      : bytes_(std::make_unique<uint8_t[]>(capacity)), capacity_(capacity) {}

  Kyad::ErrorStatus Write(const void* bytes, uint32_t count);
  Kyad::ErrorStatus writeInt8(int8_t value) { return write(value); }
  Kyad::ErrorStatus writeInt16(int16_t value) { return write(value); }
  Kyad::ErrorStatus writeInt32(int32_t value) { return write(value); }
  Kyad::ErrorStatus writeInt64(int64_t value) { return write(value); }
  Kyad::ErrorStatus writeReal(double value) { return write(value); }
  // Leaves out the alpha.
  Kyad::ErrorStatus writeColor(const KyCmColor& value) { return write(value.color()); }
  Kyad::ErrorStatus writeHardPointerId(const KyDbHardPointerId& value) { return write(value.asOldId()); }
  Kyad::ErrorStatus writeVector3d(const KyGeVector3d& value) { return write(value); }

  // The bytes written so far, which stay the filer's.
  const uint8_t* Data(uint32_t* length) const;
  // Frees `bytes`, and sets it to a copy of what was written, which the caller frees.
  void GetData(void*& bytes, uint32_t& length) const;

 private:
  template <class T>
  Kyad::ErrorStatus write(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    return Write(&value, sizeof(T));
  }

  std::unique_ptr<uint8_t[]> bytes_;
  uint32_t capacity_;
  uint32_t length_ = 0;
};

// Reads a block of bytes, which stays the caller's. When fewer bytes are left than a value needs, nothing is
// read, and the answer is eDataShort.
class KyDbDwgMemoryReadFiler {
 public:
  KyDbDwgMemoryReadFiler(const void* bytes, uint32_t size)
      : bytes_(static_cast<const uint8_t*>(bytes)), size_(size) {}

  Kyad::ErrorStatus Read(void* bytes, uint32_t count);
  Kyad::ErrorStatus readInt8(int8_t* value) { return Read(value, sizeof(*value)); }
  Kyad::ErrorStatus readInt16(int16_t* value) { return Read(value, sizeof(*value)); }
  Kyad::ErrorStatus readInt32(int32_t* value) { return Read(value, sizeof(*value)); }
  Kyad::ErrorStatus readInt64(int64_t* value) { return Read(value, sizeof(*value)); }
  Kyad::ErrorStatus readReal(double* value) { return Read(value, sizeof(*value)); }
  // Always answers eOk. A missing colour is 0 in every part but its alpha.
  Kyad::ErrorStatus readColor(KyCmColor& value);
  // The id is null when it is missing.
  Kyad::ErrorStatus readHardPointerId(KyDbHardPointerId& value);
  // When the block ends within the vector, the coordinates that are there are read.
  Kyad::ErrorStatus readVector3d(KyGeVector3d* value);

 private:
  const uint8_t* bytes_;
  uint32_t size_;
  uint32_t position_ = 0;
};
