#pragma once

#include "hatch/sweep.h"

namespace QvCodeHatch {

// The part of a strip of the sweep that lies between two of its edges.
struct InsideInterval {
  int32_t lower, upper;

  bool operator==(const InsideInterval&) const = default;
};

// Says which parts of a strip are to be hatched. Walking upwards, each edge of an ordinary loop leads from
// the outside in or from the inside out; text boxes are left out of what is inside. The normal style counts
// all loops so, the outer and the ignore style only those that their flags name. With any further style
// nothing is inside.
class InsideIntervals {
 public:
  // `edgeLoops` has the loop of each edge, and must outlive this. `skipOpen` is for fills, which leave out
  // open loops. Pattern lines take these too; of an odd number of edges the middle one is then passed over.
  InsideIntervals(const std::vector<int>& edgeLoops, const std::vector<int>& loopFlags, IslandStyle style,
                  bool skipOpen);

  // Replaces `intervals` by the inside of the strip with these edges, from the bottom.
  void collect(const SwLnStatus& status, std::vector<InsideInterval>& intervals);

 private:
  enum class Role : uint8_t { kNone, kParity, kTextBox };
  static Role roleOf(uint32_t flags, IslandStyle style, bool skipOpen);

  const std::vector<int>& edgeLoops_;
  const bool skipOpen_;
  std::vector<Role> roles_;  // what each edge does
  // For each text box, by its loop, the number of the walk that is inside it now.
  std::vector<int64_t> openIn_;
  int64_t walk_ = 0;
};

}  // namespace QvCodeHatch
