/*
 * Numbers measurements and counts how deep they are nested, in variables that all objects share,
 * so the objects must end in the reverse order of their making.
 */
#include "database/tables/box_measurement.h"

#include <utility>

namespace {

constexpr int kDeepest = 1000;

uint64_t measurements = 0;
int depth = 0;
bool wasCutShort = false;

}  // namespace

QvBoxMeasurement::QvBoxMeasurement(int levels)
    : levels_(levels), outerWasCutShort_(std::exchange(wasCutShort, false)) {
  if (depth == 0) ++measurements;
  depth += levels_;
}

QvBoxMeasurement::~QvBoxMeasurement() {
  depth -= levels_;
  // What was left out inside is missing from the box around it too.
  wasCutShort |= outerWasCutShort_;
}

uint64_t QvBoxMeasurement::number() const { return measurements; }
bool QvBoxMeasurement::isTooDeep() const { return depth > kDeepest; }
bool QvBoxMeasurement::isUnderWay() { return depth > 0; }
void QvBoxMeasurement::cutShort() { wasCutShort = true; }
bool QvBoxMeasurement::isCutShort() const { return wasCutShort; }
