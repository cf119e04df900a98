#pragma once

#include <cstdint>

// References ask for the box of their block, which may hold references again. All that one question leads to
// is one measurement: what it found counts until it ends, however many references lead there. Whoever keeps a
// box holds one of these while it is being found.
class QvBoxMeasurement {
 public:
  QvBoxMeasurement();
  ~QvBoxMeasurement();
  QvBoxMeasurement(const QvBoxMeasurement&) = delete;
  QvBoxMeasurement& operator=(const QvBoxMeasurement&) = delete;

  // The same for all that belong to one question.
  uint64_t number() const;
  bool isTooDeep() const;

  // Something is left out, because it is being measured already or lies too deep.
  static void cutShort();
  // Whether that has happened since this one began. Such a box is good for this measurement alone.
  bool isCutShort() const;

 private:
  const bool outerWasCutShort_;
};
