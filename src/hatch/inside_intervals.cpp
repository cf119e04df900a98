/*
 * Settles once, in the constructor, what each edge does under the given style, then walks the
 * edges of a strip from the bottom and turns these roles into intervals. Ordinary edges switch
 * between outside and inside, while text boxes blank out what lies between their own edges.
 */
#include "hatch/inside_intervals.h"

namespace QvCodeHatch {

InsideIntervals::Role InsideIntervals::roleOf(uint32_t flags, IslandStyle style, bool skipOpen) {
  // What the flags of a loop say in each style: which of them it needs, which count as open, and which make a
  // text box no text box.
  struct Rule {
    uint32_t needsOneOf, isOpen, cancelsTextBox;
  };
  static constexpr Rule kRules[] = {{0, kLoopNotClosed | kLoopUnfilled, 0},
                                    {kLoopExternal | kLoopOutermost, kLoopNotClosed, 0},
                                    {kLoopExternal, kLoopNotClosed, kLoopOutermost}};
  // Any other style must leave here, because the style is the row number in `kRules`.
  if (style < kIslandNormal || style > kIslandIgnore) return Role::kNone;
  const Rule& rule = kRules[style];
  if ((skipOpen && (flags & rule.isOpen)) || (rule.needsOneOf && !(flags & rule.needsOneOf)))
    return Role::kNone;
  if (!(flags & kLoopTextBox)) return Role::kParity;
  return flags & rule.cancelsTextBox ? Role::kNone : Role::kTextBox;
}

InsideIntervals::InsideIntervals(const std::vector<int>& edgeLoops, const std::vector<int>& loopFlags,
                                 IslandStyle style, bool skipOpen)
    : edgeLoops_(edgeLoops), skipOpen_(skipOpen), roles_(edgeLoops.size()) {
  for (size_t edge = 0; edge < edgeLoops.size(); ++edge) {
    const auto loop = static_cast<size_t>(edgeLoops[edge]);
    // A negative loop number wraps to a huge one, so it gets flags 0 like one past the end.
    roles_[edge] = roleOf(loop < loopFlags.size() ? loopFlags[loop] : 0, style, skipOpen);
    if (roles_[edge] == Role::kTextBox && loop >= openIn_.size()) openIn_.resize(loop + 1);
  }
}

void InsideIntervals::collect(const SwLnStatus& status, std::vector<InsideInterval>& intervals) {
  intervals.clear();
  ++walk_;
  // Of 5 edges this is place 2, the third from the bottom.
  const size_t passedOver = !skipOpen_ && status.size() % 2 == 1 ? status.size() / 2 : status.size();
  bool isInside = false;
  int32_t start = -1, openBoxes = 0;
  for (size_t place = 0; place < status.size(); ++place) {
    const int32_t edge = status[place];
    const Role role = roles_[edge];
    if (role == Role::kNone || (role == Role::kParity && place == passedOver)) continue;
    // With a text box b, c inside a loop a, d this gives {a, b} and {c, d}: at c the box is still
    // open.
    if (isInside && openBoxes == 0) intervals.push_back({start, edge});
    start = edge;
    if (role == Role::kParity) {
      isInside = !isInside;
      continue;
    }
    // A text box only takes away: the other loops are counted through it.
    int64_t& openIn = openIn_[edgeLoops_[edge]];
    // Marks of earlier walks never equal `walk_`, so none need clearing between strips.
    openBoxes += openIn == walk_ ? -1 : 1;
    openIn = openIn == walk_ ? 0 : walk_;
  }
}

}  // namespace QvCodeHatch
