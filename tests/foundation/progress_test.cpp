/*
 * Sets ranges and positions on a CInformationFace and compares the bar it would show, then checks
 * what RetSet leaves behind.
 */
#include "foundation/progress.h"

#include <gtest/gtest.h>

TEST(Progress, BarHasAtMost45Cells) {
  // Up to 45 a unit is a cell, and the position is not cut to the range: 12 of 10 fills 12. Above
  // that it is scaled: 89 of 90 would be 44.5 cells and gives 44.
  static constexpr struct {
    uint32_t range, position, cells, filled;
  } kCases[] = {
      {0, 1, 1, 1},     {10, 4, 10, 4},     {10, 12, 10, 12},     {90, 89, 45, 44},
      {45, 45, 45, 45}, {100, 100, 45, 44}, {1000, 1000, 45, 45}, {0xFFFFFFFF, 0, 45, 0},
  };
  CInformationFace face;
  for (const auto& [range, position, cells, filled] : kCases) {
    face.SetProgressBarRange(range);
    face.SetProgressBarPos(position);
    EXPECT_EQ(face.GetShowProgressBarRange(), cells) << range;
    EXPECT_EQ(face.GetShowProgressBarPos(), filled) << range;
  }
}

TEST(Progress, ResetForgetsTipAndRange) {
  CInformationFace face;
  EXPECT_EQ(face.GetProgressBarRange(), 10u);
  face.SetTipInfo("busy");
  face.ShowProgressBar(1);
  face.StepProgressBar();
  EXPECT_EQ(face.GetShowProgressBarPos(), 1u);
  face.RetSet();
  EXPECT_EQ(face.GetTipInfo(), "");
  EXPECT_EQ(face.IsShowProgressBar(), 0);
  // Not the 10 of a new face.
  EXPECT_EQ(face.GetProgressBarRange(), 1u);
  EXPECT_EQ(face.GetProgressBarPos(), 0u);
}
