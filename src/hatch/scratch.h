#pragma once

#include <cstddef>
#include <vector>

namespace QvCodeHatch {

// A vector that lives as long as one evaluation. It starts empty, but with the room of an earlier one:
// getting fresh memory from the system takes several times as long as the evaluation itself.
template <class T>
class Scratch : public std::vector<T> {
 public:
  Scratch() {
    if (spares().empty()) return;
    this->swap(spares().back());
    spares().pop_back();
  }
  Scratch(size_t count, const T& value) : Scratch() { this->assign(count, value); }
  Scratch(Scratch&&) noexcept = default;
  ~Scratch() {
    if (this->capacity() == 0 || this->capacity() * sizeof(T) > kMostKeptBytes) return;
    this->clear();
    if (spares().size() < kMostSpares) spares().push_back(std::move(*this));
  }

 private:
  static constexpr size_t kMostKeptBytes = 2 << 20, kMostSpares = 4;

  static std::vector<std::vector<T>>& spares() {
    thread_local std::vector<std::vector<T>> kept;
    kept.reserve(kMostSpares);  // so that no destructor takes memory
    return kept;
  }
};

}  // namespace QvCodeHatch
