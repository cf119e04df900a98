#pragma once

#include <cstdint>

// References ask for the box of their block, which may hold references again. All that one question leads to
// is one measurement: what it found counts until it ends, however many references lead there.
class QvBoxMeasurement {
 public:
  QvBoxMeasurement() {
    if (depth_++ == 0) ++number_;
  }
  ~QvBoxMeasurement() { --depth_; }
  QvBoxMeasurement(const QvBoxMeasurement&) = delete;
  QvBoxMeasurement& operator=(const QvBoxMeasurement&) = delete;

  static uint64_t number() { return number_; }
  static bool isTooDeep() { return depth_ >= 1000; }

  // A block was left out, because it was being measured already or lay too deep.
  static bool isCutShort;

 private:
  static uint64_t number_;
  static int depth_;
};
