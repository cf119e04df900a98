#include "foundation/progress.h"

#include <algorithm>

void CInformationFace::RetSet() {
  tip_.clear();
  shown_ = 0;
  SetProgressBarRange(1);
}

void CInformationFace::SetProgressBarRange(uint32_t range) {
  static constexpr uint32_t kMostCells = 45;
  const uint32_t steps = std::max(range, 1u);
  range_ = range;
  cells_ = std::min(steps, kMostCells);
  // In single precision: the last step of some ranges leaves the last cell empty.
  cellsPerStep_ = static_cast<float>(static_cast<double>(cells_) / steps);
  SetProgressBarPos(0);
}

void CInformationFace::SetProgressBarPos(uint32_t position) {
  position_ = position;
  filledCells_ = static_cast<uint32_t>(position * cellsPerStep_);
}
