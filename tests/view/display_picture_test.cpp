/*
 * Checks that the picture has one group for each shown entity, in order of depth, by looking up
 * known pieces of the SVG text and comparing where they stand.
 */
#include "support/display_picture.h"

#include "support/shown_drawing.h"

namespace {

struct Picture : testing::Test, ShownDrawing {};

TEST_F(Picture, HasAGroupForEachShownEntityInOrderOfDepth) {
  const KyDbObjectId block = addBlock("b"), layer = addLayer("off");
  addLine({0, 0}, {9, 9}, block);
  const KyDbObjectId line = addLine({1, 2}, {3, 4}), reference = addReference(block),
                     hidden = addLine({}, {1, 1});
  edit(line)->setColorIndex(1);
  edit(hidden)->setLayer(layer);
  edit<KyDbLayerTableRecord>(layer)->setIsOff(true);
  clip(reference, {{0, 0}, {5, 0}, {0, 5}});

  const std::string svg = DisplayPicture(display(), {}, 100).svg();
  const auto groupOf = [&](KyDbObjectId id) {
    return svg.find("<g id='" + id.peek()->imp()->handle().getString().bytes() + "'>");
  };
  EXPECT_EQ(groupOf(hidden), svg.npos);
  // A piece that isn't found gives npos, which is greater than the size at the end of the list, so
  // the check for ascending places fails for missing pieces too.
  const size_t marks[] = {groupOf(line),      svg.find("#ff0000"),   svg.find("M1 2L3 4"),
                          groupOf(reference), svg.find("<clipPath"), svg.find("M0 0L9 9"),
                          svg.size()};
  EXPECT_TRUE(std::is_sorted(std::begin(marks), std::end(marks))) << svg;
}

}  // namespace
