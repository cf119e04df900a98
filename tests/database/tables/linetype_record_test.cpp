/*
 * Checks how a linetype record stores its dashes with the text or shape on each, how it is built
 * from a definition string, and how it reads back from a filer that ends early. The helper
 * describe() turns a record into one line of text, so most expectations compare whole patterns and
 * catch a change in a neighbouring dash too. The display pattern is read through the
 * implementation object and exists only while there are dashes.
 */
#include "database/tables/linetype_record.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>

#include "database/values/memory_filer.h"

namespace {

// "0.5 -0.2[GAS x0.1 @90 -0.1,-0.05] -0.25": lengths, and what stands on them.
std::string describe(const KyDbLinetypeTableRecord& linetype) {
  std::string all;
  for (int i = 0; i < linetype.numDashes(); ++i) {
    if (i > 0) all += ' ';
    all += QvStringA::format("%g", linetype.dashLengthAt(i)).c_str();
    const char* text = nullptr;
    linetype.textAt(i, text);
    const int shape = linetype.shapeNumberAt(i);
    // A dash with neither text nor a shape number is shown by its length alone.
    if (!text && shape == 0) continue;
    const KyGeVector2d offset = linetype.shapeOffsetAt(i);
    // The record holds rotations in radians; the factor turns them into the degrees that
    // definitions use.
    all += QvStringA::format("[%s x%g @%g %g,%g]", text ? text : std::to_string(shape).c_str(),
                             linetype.shapeScaleAt(i), linetype.shapeRotationAt(i) * 57.29577951308232,
                             offset.x, offset.y)
               .c_str();
  }
  return all;
}

}  // namespace

TEST(Linetype, DashesAndWhatStandsOnThem) {
  KyDbLinetypeTableRecord linetype;
  const KyDbLinetypeTableRecordImp& imp = *linetype.getLinetypeTableRecordImp();
  EXPECT_FALSE(imp.GetDisplayPattern());
  // New dashes start with alternating lengths of 1 and -1.
  linetype.setNumDashes(4);
  EXPECT_EQ(describe(linetype), "1 -1 1 -1");
  ASSERT_TRUE(imp.GetDisplayPattern());
  EXPECT_TRUE(imp.GetDisplayPattern()->isPlain());

  // A zero length is stored as 1e-10, as the expected text below shows.
  linetype.setDashLengthAt(0, 0);
  linetype.setTextAt(1, "GAS");
  // Shape numbers keep 16 bits: 70000 - 65536 = 4464. The negative number on the next dash leaves
  // it without a shape.
  linetype.setShapeNumberAt(2, 70000);
  linetype.setShapeNumberAt(3, -5);
  // Valid indices are 0 to 3 here. Setters outside them change nothing, and getters give neutral
  // values such as length 0 and scale 1.
  linetype.setShapeScaleAt(4, 5);
  linetype.setDashLengthAt(-1, 5);
  EXPECT_EQ(linetype.setTextAt(4, "GAS"), Kyad::eUnsupported);
  // The huge count answers eOk, yet the four dashes and what stands on them must still be there
  // afterwards.
  EXPECT_EQ(linetype.setNumDashes(2000000000), Kyad::eOk);
  EXPECT_EQ(linetype.setNumDashes(4), Kyad::eOk);
  EXPECT_EQ(describe(linetype), "1e-10 -1[GAS x1 @0 0,0] 1[4464 x1 @0 0,0] -1");
  EXPECT_FALSE(imp.GetDisplayPattern()->isPlain());
  EXPECT_EQ(linetype.dashLengthAt(4), 0);
  EXPECT_EQ(linetype.shapeScaleAt(-1), 1);
  EXPECT_FALSE(linetype.shapeIsUcsOrientedAt(4));

  const std::unique_ptr<KyDbObject> copy(linetype.clone());
  EXPECT_EQ(describe(*KyDbLinetypeTableRecord::cast(copy.get())), describe(linetype));

  // A new length drops the text that stood on the dash, so textAt() fails and sets the pointer to
  // null.
  linetype.setDashLengthAt(1, -2);
  const char* text = "";
  EXPECT_EQ(linetype.textAt(1, text), Kyad::eUnsupported);
  EXPECT_FALSE(text);
  linetype.setPatternLength(5);
  // Removing the dashes also puts the pattern length back from 5 to 1.
  linetype.setNumDashes(0);
  EXPECT_FALSE(imp.GetDisplayPattern());
  EXPECT_EQ(linetype.patternLength(), 1);
}

TEST(Linetype, ComesFromADefinition) {
  const struct {
    // Expected describe() text, or "none" for a null result. Empty fields are skipped, while "A",
    // "nan" and "inf" end up as 1e-10. An element without its closing bracket is dropped and the
    // dashes before it stay, but U= refuses the whole definition.
    const char *definition, *linetype;
  } rows[] = {
      {"0.5,-0.25", "0.5 -0.25"},
      {" A , .5,,-.25", "1e-10 0.5 -0.25"},
      {"0.5,-0.2,[\"GAS\",STANDARD,S=0.1,r=90,X=-0.1,Y=-0.05],-0.25",
       "0.5 -0.2[GAS x0.1 @90 -0.1,-0.05] -0.25"},
      {"0.5,-0.2,[\"GAS\",STANDARD]", "0.5 -0.2[GAS x1 @0 0,0]"},
      {"0.5,-0.2,[\"GAS\",STANDARD,S=2]", "0.5 -0.2[GAS x2 @0 0,0]"},
      {"0.5,-0.2,[\"GAS\",STANDARD,S=2", "0.5 -0.2"},
      {"[\"GAS\",STANDARD],-1", "1e-10[GAS x1 @0 0,0] -1"},
      {"1,[\"\xB0]\",\xB0],S=3]", "1[\xB0] x3 @0 0,0]"},  // "]" is half of a character
      {"1,[\"", "1"},
      {"1,[\"GAS\",STANDARD,S]", "1[GAS x0 @0 0,0]"},
      {"1,[BOX,none.shx,S=2],-1", "1 -1"},
      {"1,nan,inf", "1 1e-10 1e-10"},
      {"1,[\"GAS\",STANDARD,U=1]", "none"},
      {",", "none"},
      {nullptr, "none"},
  };
  for (const auto& row : rows) {
    const std::unique_ptr<KyDbLinetypeTableRecord> linetype(
        Qv::CreateLinetypeRecord(row.definition, nullptr));
    EXPECT_EQ(linetype ? describe(*linetype) : "none", row.linetype) << row.definition;
  }
}

// Ends after some values, as damaged files do.
TEST(Linetype, ReadsNoDashesBeyondTheEnd) {
  struct EndingFiler : KyDbDwgFilerImplement {
    EndingFiler() : KyDbDwgFilerImplement(KyDb::kCopyFiler) {}
    int valuesLeft = 0;
    Kyad::ErrorStatus read(Value kind, void* value) override {
      // The count drops with each read, also below zero, so once one read has failed the later
      // ones fail too.
      return valuesLeft-- > 0 ? KyDbDwgFilerImplement::read(kind, value) : Kyad::eDataShort;
    }
  };
  KyDbLinetypeTableRecord linetype;
  linetype.setNumDashes(3);
  EndingFiler filer;
  linetype.dwgOut(&filer);
  int longest = 0;
  // Cuts the same data after 0 to 19 values. The maximum of 3 shows that some run read the whole
  // record and that none made more dashes than were written.
  for (int values = 0; values < 20; ++values) {
    KyDbLinetypeTableRecord read;
    filer.seek(0, 0);
    filer.valuesLeft = values;
    read.dwgIn(&filer);
    longest = std::max(longest, read.numDashes());
  }
  EXPECT_EQ(longest, 3);
}
