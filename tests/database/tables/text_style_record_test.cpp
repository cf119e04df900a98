/*
 * Checks which font files and sizes a text style accepts, and that a font description survives
 * being written to a filer and read back. The main font file must be given, while the big font may
 * be emptied.
 */
#include "database/tables/text_style_record.h"

#include <gtest/gtest.h>

#include "database/values/memory_filer.h"

TEST(TextStyle, RefusesEmptyFilesAndNegativeSizes) {
  KyDbTextStyleTableRecord style;
  const char* name = nullptr;
  EXPECT_EQ(style.setFileName("txt.shx"), Kyad::eOk);
  EXPECT_EQ(style.setFileName(nullptr), Kyad::eInvalidInput);
  style.fileName(name);
  // The refused null left the earlier name in place.
  EXPECT_STREQ(name, "txt.shx");
  style.setBigFontFileName("hztxt.shx");
  EXPECT_EQ(style.setBigFontFileName(""), Kyad::eOk);
  style.bigFontFileName(name);
  EXPECT_STREQ(name, "");
  EXPECT_EQ(style.setTextSize(-1), Kyad::eInvalidInput);
  EXPECT_EQ(style.setTextSize(0), Kyad::eOk);
}

TEST(TextStyle, KeepsItsFontInFiles) {
  KyDbTextStyleTableRecord style, read;
  // The character set keeps 16 signed bits: 40000 comes back as -25536.
  style.setFont("SimSun", true, false, 40000, 2);
  style.setIsVertical(true);
  KyDbDwgCopyFiler filer;
  style.dwgOut(&filer);
  filer.seek(0, 0);
  read.dwgIn(&filer);

  char* typeface = nullptr;
  // Preset to the opposite of what is expected, so that font() has to write both.
  bool bold = false, italic = true;
  int32_t charset = 0, pitch = 0;
  read.font(typeface, bold, italic, charset, pitch);
  EXPECT_STREQ(typeface, "SimSun");
  // font() hands over a string that the caller frees.
  Qv::kyutDelString(typeface);
  EXPECT_TRUE(bold);
  EXPECT_FALSE(italic);
  EXPECT_EQ(charset, 40000 - 65536);
  EXPECT_EQ(pitch, 2);
  EXPECT_TRUE(read.isVertical());
}
