#pragma once

#include <cstdint>

#include "foundation/drawing_text.h"

// The state of a progress bar of at most 45 cells with a tip text, for a program that embeds the engine. Such
// a program derives from it and calls `Notify` when it wants to draw.
class CInformationFace {
 public:
  virtual ~CInformationFace() = default;
  virtual void Notify() {}

  void RetSet();
  void SetProgressBarRange(uint32_t range);
  void SetProgressBarPos(uint32_t position);
  void StepProgressBar() { SetProgressBarPos(position_ + 1); }
  void SetTipInfo(const char* text) { tip_ = text; }
  void ShowProgressBar(int32_t show) { shown_ = show; }

  QvStringA GetTipInfo() const { return tip_; }
  int32_t IsShowProgressBar() const { return shown_; }
  uint32_t GetProgressBarRange() const { return range_; }
  uint32_t GetProgressBarPos() const { return position_; }
  // Range and position in cells of the bar.
  uint32_t GetShowProgressBarRange() const { return cells_; }
  uint32_t GetShowProgressBarPos() const { return filledCells_; }

 private:
  QvStringA tip_;
  int32_t shown_ = 0;
  uint32_t range_ = 10;
  uint32_t position_ = 0;
  uint32_t cells_ = 10;
  uint32_t filledCells_ = 0;
  double cellsPerStep_ = 1.0;
};
