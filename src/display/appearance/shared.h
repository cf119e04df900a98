#pragma once

#include <cstdint>
#include <utility>

#include "platform/object_memory.h"

// A record that many graph units refer to, and that goes with the last of them.
class QvCounted : public platform::InObjectMemory {
 public:
  uint32_t referenceCount() const { return references_; }

 protected:
  QvCounted() = default;
  QvCounted(const QvCounted&) {}
  QvCounted& operator=(const QvCounted&) { return *this; }

 private:
  template <class Record>
  friend class QvShared;
  uint32_t references_ = 0;
};

// One reference to a `QvCounted` record. It takes a single word, because every graph unit has two of them.
template <class Record>
class QvShared {
 public:
  QvShared() = default;
  // The record came from `new`, and may have other references already.
  QvShared(Record* record) : record_(record) {
    if (record_) ++record_->references_;
  }
  QvShared(const QvShared& other) : QvShared(other.record_) {}
  QvShared(QvShared&& other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
  QvShared& operator=(QvShared other) noexcept {
    std::swap(record_, other.record_);
    return *this;
  }
  ~QvShared() {
    if (record_ && --record_->references_ == 0) destroy(record_);
  }

  Record* get() const { return record_; }
  Record* operator->() const { return record_; }
  Record& operator*() const { return *record_; }
  explicit operator bool() const { return record_ != nullptr; }

 private:
  // Out of line: compilers that see it take every later use of the record for a fault.
  [[gnu::noinline]] static void destroy(Record* record) { delete record; }

  Record* record_ = nullptr;
};
