#pragma once

#include <cstdint>

// Keeps the boxes of nested blocks right and quick to find.
//
// The box of a block depends on the references in it, and so on the boxes of other blocks. All that follows
// from one question for a box is one measurement. Each block is measured only once in it, however many
// references lead there. Blocks that contain each other are left out where the circle closes: then the box is
// cut short. It is good for this measurement, but not for later ones.
//
// Whoever keeps a box makes a `QvBoxMeasurement` while the box is being found.
class QvBoxMeasurement {
 public:
  // Each block lies one level deeper than what shows it.
  explicit QvBoxMeasurement(int levels = 1);
  ~QvBoxMeasurement();
  QvBoxMeasurement(const QvBoxMeasurement&) = delete;
  QvBoxMeasurement& operator=(const QvBoxMeasurement&) = delete;

  // The number of the measurement, which all nested objects of this class share.
  uint64_t number() const;
  bool isTooDeep() const;
  static bool isUnderWay();

  // Notes that something was left out, and that nobody tells when it could be measured.
  static void cutShort();
  // Whether something was left out since this object was made.
  bool isCutShort() const;

 private:
  const int levels_;
  const bool outerWasCutShort_;
};
