/*
 * Keeps the running counts of what a display holds and answers whether a limit is reached. Each
 * pair of functions passes its own counter to `add` and `isBelow`, which share the counts in the
 * kernel data. Asking reserves nothing, so a single large addition may still carry a counter past
 * its limit; the next question is then refused.
 */
#include "display/appearance/build_limits.h"

#include <algorithm>
#include <utility>

namespace {

using Counts = GraphUnitCounts;

void add(uint32_t Counts::*counter, uint64_t count) {
  Counts& counts = getKernelData().graphUnits;
  if (!counts.counting) return;
  // Stops at the largest value instead of wrapping to a small one, which would make room again. At
  // 4,294,967,290 an addition of 10 adds only 5.
  counts.*counter += static_cast<uint32_t>(std::min<uint64_t>(count, UINT32_MAX - counts.*counter));
}

bool isBelow(uint32_t Counts::*counter, uint32_t limit) {
  Counts& counts = getKernelData().graphUnits;
  if (!counts.counting || counts.*counter < limit) return true;
  // Stays set after the refusal and goes back to the display's record with the counts.
  counts.isFull = true;
  return false;
}

}  // namespace

void countGraphUnit() { add(&Counts::linetypeUnits, 1); }
bool canAddGraphUnit() { return isBelow(&Counts::linetypeUnits, Counts::kLinetypeUnitLimit); }
void addPolylineLinetypeCount(uint64_t count) { add(&Counts::polylineLinetypes, count); }
bool canAddPolylineLinetypeSegments() {
  return isBelow(&Counts::polylineLinetypes, Counts::kPolylineLinetypeLimit);
}
void addPolylineLinetypeCount2(uint64_t count) { add(&Counts::polylineLinetypes2, count); }
bool canAddPolylineLinetypeSegments2() {
  return isBelow(&Counts::polylineLinetypes2, Counts::kPolylineLinetypeLimit);
}
void countTextUnit() { add(&Counts::texts, 1); }
bool canAddTextUnit() { return isBelow(&Counts::texts, Counts::kTextLimit); }
void addLineCount(uint64_t count) { add(&Counts::lines, count); }
bool canAddLine() { return isBelow(&Counts::lines, Counts::kLineLimit); }
void addStrokeCount(uint64_t count) { add(&Counts::strokes, count); }
bool canAddStrokes() { return isBelow(&Counts::strokes, Counts::kStrokeLimit); }
void addDashCount(uint64_t count) { add(&Counts::dashes, count); }
bool canAddDashes() { return isBelow(&Counts::dashes, Counts::kDashLimit); }

// Each scope remembers the values it replaces, so nested scopes work as long as they end in
// reverse order.
QvTempSetRegneBlockInstance::QvTempSetRegneBlockInstance(double dispersionFactor)
    : wasOn_(std::exchange(getKernelData().regeneratingBlockInstance, true)),
      factorBefore_(std::exchange(getKernelData().dispersionFactor, dispersionFactor)) {}

QvTempSetRegneBlockInstance::~QvTempSetRegneBlockInstance() {
  getKernelData().regeneratingBlockInstance = wasOn_;
  getKernelData().dispersionFactor = factorBefore_;
}

QvUnitInsertion unitInsertionMode = QvUnitInsertion::kByPlace;
