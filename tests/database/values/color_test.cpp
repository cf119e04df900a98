/*
 * Checks the colour table, the search for an index by value, and the forms in which colour objects
 * keep indices and values. Plain values have red in the lowest byte, whereas the word inside a
 * colour object has red above green and blue. The table's white entry is shared state that one
 * test changes and has to restore.
 */
#include "database/values/color.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Color, StandardColorsAreThoseThatDrawingsCount) {
  const struct {
    int index;
    uint32_t rgb;
  } rows[] = {
      {0, 0},          {1, 0x0000FF},  {7, 0xFFFFFF},   {9, 0xC0C0C0},   {11, 0x7F7FFF},
      {13, 0x6666CC},  {34, 0x004C99}, {112, 0x66CC00}, {249, 0x2F264C}, {250, 0x333333},
      {255, 0xFFFFFF}, {256, 0},       {-1, 0},
  };
  for (const auto& row : rows) EXPECT_EQ(Qv::kyedGetRGB(row.index), row.rgb) << row.index;
}

TEST(Color, IndexOfAValueIsTheLowestExactOneOrTheNearest) {
  const struct {
    uint32_t rgb;
    // -1 means that no index has exactly this value. Black and white both count as 7, and the top
    // byte is ignored.
    int exact, nearest;
  } rows[] = {
      {0, 7, 7},         {0xFFFFFF, 7, 7},  {0x0000FF, 1, 1},   {0xAB0000FF, 1, 1},
      {0x0000FE, -1, 1}, {0x808081, -1, 8}, {0x010101, -1, 18},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(Qv::kyedRGB2Index(row.rgb, false), row.exact) << row.rgb;
    EXPECT_EQ(Qv::kyedRGB2Index(row.rgb, true), row.nearest) << row.rgb;
  }
}

TEST(Color, WhiteIsShownOtherwiseOnAWhitePaper) {
  Qv::kyedSetWhiteColor(0);
  KyCmColor shown;
  shown.setColorIndex(7);
  EXPECT_EQ(Qv::kyedGetRGB(7), 0u);
  EXPECT_EQ(Qv::kyedRGB2Index(0xFFFFFF, false), 7);
  EXPECT_EQ(KwColor(7).GetIntR(), 255);
  // Puts the shared white back, since other tests expect index 7 to be 0xFFFFFF.
  Qv::kyedSetWhiteColor(0xFFFFFF);
  // What was made meanwhile keeps its value, and still counts as 7.
  EXPECT_EQ(Qv::kyedGetRGB(shown), 0u);
  EXPECT_EQ(shown.colorIndex(), 7);
}

TEST(Color, AnIndexIsKeptAsWhatItStandsFor) {
  const struct {
    uint16_t index;
    // The top byte tells the kind: 1 for ByLayer, 2 for ByBlock, 3 for a value.
    uint32_t color;
    // Index 10 has the same red as 1 and comes back as 1; 300 is no index, becomes black and
    // counts as 7.
    uint16_t back;
    uint32_t rgb;
  } rows[] = {
      {0, 0x02FFFFFF, 0, 0xFFFFFF},  {256, 0x01FFFFFF, 256, 0xFFFFFF}, {1, 0x03FF0000, 1, 0x0000FF},
      {10, 0x03FF0000, 1, 0x0000FF}, {300, 0x03000000, 7, 0},
  };
  for (const auto& row : rows) {
    KyCmColor color;
    color.setN(128);
    color.setColorIndex(row.index);
    EXPECT_EQ(color.color(), row.color) << row.index;
    EXPECT_EQ(color.colorIndex(), row.back) << row.index;
    EXPECT_EQ(Qv::kyedGetRGB(color), row.rgb) << row.index;
    EXPECT_EQ(color.getN(), 128);
  }
}

TEST(Color, DisplayColorsAreCutToBytes) {
  const KyCmColor mask(KwColor::Mask);
  EXPECT_EQ(mask.color(), 0x03FF7F3Fu);
  // Parts are cut, not rounded: 0.5 * 255 = 127.5 gives 127, the 0x7F above.
  EXPECT_EQ(mask.getKwColor().GetIntG(), 127);
  EXPECT_EQ(KwColor(0.5f, 0.5f, 0.5f, 1).ToColorIndex(), 8);
  EXPECT_EQ(KwColor(0).ToColorIndex(), 7);
}
