/*
 * Turns linetype records made from dash lists and from definitions into a line of text and
 * compares it with the expected one. described also frees the record, so a refused input shows as
 * "none" in the same tables as the good ones. Unreadable parts are passed over as long as usable
 * dashes remain.
 */
#include "services/linetype_text.h"

#include <gtest/gtest.h>

#include "files/drawings.h"
#include "foundation/text.h"

namespace {

// Takes the record over.
std::string described(KyDbLinetypeTableRecord* made) {
  const std::unique_ptr<KyDbLinetypeTableRecord> record(made);
  if (!record) return "none";
  std::string all = record->name().bytes();
  for (int i = 0; i < record->numDashes(); ++i) {
    all += QvStringUtils::Format(" %g", record->dashLengthAt(i));
    if (record->shapeStyleAt(i).isNull()) continue;
    const char* text;
    // text has no value until this call sets it; a null then prints as "-".
    record->textAt(i, text);
    all +=
        QvStringUtils::Format("[%s %d at %g,%g x%g %s%.2f]", text ? text : "-", record->shapeNumberAt(i),
                              record->shapeOffsetAt(i).x, record->shapeOffsetAt(i).y, record->shapeScaleAt(i),
                              record->shapeIsUcsOrientedAt(i) ? "A" : "R", record->shapeRotationAt(i));
  }
  return all;
}

TEST(LinetypeText, DashListsKeepTheirNumbers) {
  std::string many;
  for (int i = 0; i < 10'001; ++i) many += "1 ";
  // The factor 2 passed below scales the numbers: 0.5 and -0.25 become 1 and -0.5, and the quoted
  // word is skipped. The 400 nines are dropped, which leaves 3 * 2 = 6.
  const std::pair<std::string, const char*> cases[] = {{"(0.5, \"abc\", -0.25)", "name 1 -0.5"},
                                                       {std::string(400, '9') + " 3", "name 6"},
                                                       {"-999999999", "none"},
                                                       {"", "none"},
                                                       {many, "none"}};
  for (const auto& [dashes, result] : cases) {
    EXPECT_EQ(described(createLinetypeFromDashList("name", dashes.c_str(), 2)), result);
  }
}

TEST(LinetypeText, GroupsPutTextsAndShapesOnDashes) {
  KyDbDatabase drawing;
  addRecord(drawing, "signs", new KyDbTextStyleTableRecord);
  // With L the group gets a dash of its own, -2 long; without it, 1e-10. 90 degrees print as 1.57
  // radians, the later "S=x" and "T=" leave 5 and Hw in place, and 130.9 becomes shape 130.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"(1 -0.5 ("t=Hw" "L=-2" "X=3" "Y=4" "S=5" "R=90" "I=0" "S=x" "Q=1" "T="))", "signs",
       "name 1 -0.5 -2[Hw 0 at 3,4 x5 R1.57]"},
      {R"(1 ("T=a" "I=130.9" "A=90") ("X=1") "word" 2)", "signs", "name 1 1e-10[- 130 at 0,0 x1 A1.57] 2"},
      {R"((("X=1" "I=b")))", "signs", "none"},
      {"1 -1", "missing", "none"},
      {"1,-2", "", "name 1 -2"}};
  for (const auto& [definition, style, result] : cases) {
    EXPECT_EQ(described(createLinetypeFromDefinition("name", definition, style, &drawing)), result);
  }
  EXPECT_EQ(createLinetypeFromDefinition("", "1", "signs", &drawing), nullptr);
  EXPECT_EQ(createLinetypeFromDefinition("name", "1", "signs", nullptr), nullptr);
}

}  // namespace
