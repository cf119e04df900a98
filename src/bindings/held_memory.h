#pragma once

#include <cstddef>
#include <cstdint>

// What the engine holds for the objects of scripts. V8 knows only the few bytes of each script's object: told
// of this too, it collects what nobody needs before it piles up.
namespace js {

// What the engine holds for one object of a script, in bytes.
class HeldMemory {
 public:
  HeldMemory() = default;
  HeldMemory(const HeldMemory&) = delete;
  HeldMemory& operator=(const HeldMemory&) = delete;
  ~HeldMemory() { total_ -= bytes_; }

  size_t bytes() const { return static_cast<size_t>(bytes_); }
  // May collect garbage, but ends no object that a script can still reach.
  void set(size_t bytes) {
    const auto now = static_cast<int64_t>(bytes);
    if (now == bytes_) return;
    total_ += now - bytes_;
    bytes_ = now;
    tellIfMuch();
  }

 private:
  static void tell();
  // Small changes wait until they have added up.
  static void tellIfMuch() {
    constexpr int64_t kMuch = 1 << 20;
    if (total_ - told_ > kMuch || told_ - total_ > kMuch) tell();
  }

  static inline int64_t total_ = 0, told_ = 0;
  int64_t bytes_ = 0;
};

}  // namespace js
