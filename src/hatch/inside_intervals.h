#pragma once

#include "hatch/sweep.h"

namespace QvCodeHatch {

// The stretch of a strip between two edges.
struct InsideInterval {
  int32_t lower, upper;

  bool operator==(const InsideInterval&) const = default;
};

// Says which stretches of a strip are to be hatched. The outer and the ignore style go by the flags of the
// loops, not by their nesting; with any further style nothing is inside.
class InsideIntervals {
 public:
  // `edgeLoops` must outlive this. Fills skip open loops; pattern lines take them, and pass over the middle
  // edge of an odd number.
  InsideIntervals(const std::vector<int>& edgeLoops, const std::vector<int>& loopFlags, IslandStyle style,
                  bool skipOpen);

  // From the bottom; replaces what `intervals` held.
  void collect(const SwLnStatus& status, std::vector<InsideInterval>& intervals);

 private:
  enum class Role : uint8_t { kNone, kParity, kTextBox };
  static Role roleOf(uint32_t flags, IslandStyle style, bool skipOpen);

  const std::vector<int>& edgeLoops_;
  const bool skipOpen_;
  std::vector<Role> roles_;  // of each edge
  // For each loop the number of the walk that is inside it now, if it is a text box.
  std::vector<int64_t> openIn_;
  int64_t walk_ = 0;
};

}  // namespace QvCodeHatch
