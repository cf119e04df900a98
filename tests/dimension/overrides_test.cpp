/*
 * Checks style settings that a dimension carries itself, stored as number and value pairs in a
 * DSTYLE list within its extended data, and the arrowhead blocks chosen by name or id. Setters
 * write that list, getters read it before the style, and readDimStyleOverrides() merges both into
 * the values a layout works with. The two ways of reading may disagree on odd lists, which the
 * tests record on purpose. Arrowheads are checked through pictures, since a name becomes a block
 * only when the dimension is laid out.
 */
#include "database/tables/object_names.h"
#include "dimension/kinds/effective_variables.h"
#include "dimension/pictures.h"
#include "entities/polylines/polyline.h"

namespace {

using Overrides = DimensionTest;

// The items after the application's name.
std::string itemsOf(const KyDbDimension& dimension) {
  std::ostringstream out;
  // Needs data under "ACAD", as the first item is skipped without a look. Item types other than
  // these, such as 1071, don't appear in the text.
  for (const resbuf* item = dimension.getConstXData("ACAD")->next; item; item = item->next) {
    if (item->type == 1070) out << item->value.shortValue << ' ';
    if (item->type == 1040) out << item->value.real << "f ";
    if (item->type < 1010) out << item->value.string << ' ';
  }
  return out.str();
}

// Takes pairs of type and value; the 0 ends the list. A real has to be written as 7.0, because
// variadic arguments aren't converted to the type that is read.
template <class... Items>
void give(KyDbDimension& dimension, Items... items) {
  dimension.setXData(QvResbufChain(Qv::kyutBuildList(1001, "ACAD", items..., 0)).get());
}

TEST_F(Overrides, StandInTheExtendedDataAndGoBeforeTheStyle) {
  KyDbAlignedDimension own;
  EXPECT_EQ(own.dimasz(), 0);
  own.setDimensionStyle(drawing->dimstyle());
  EXPECT_EQ(own.dimasz(), 0.18);
  own.setDimasz(0.25);
  EXPECT_EQ(itemsOf(own), "DSTYLE { 41 0.25f } ");
  own.SetDimVarInt(77, 4);
  // Too large for the 16 bits of an item, so it is ignored and the 4 stays.
  own.SetDimVarInt(77, 70000);
  own.setDimpost("mm");
  own.setDimasz(0.5);
  own.setDimpost("cm");
  // Cut to 16 bits this number would be 41 and overwrite dimasz; it has to be refused instead.
  own.SetDimVarDouble(65536 + 41, 9);
  EXPECT_EQ(itemsOf(own), "DSTYLE { 41 0.5f 3 cm 77 4 } ");
  EXPECT_STREQ(own.dimpost(), "cm");
  EXPECT_EQ(own.dimtad(), 4);
  own.setDimclrt(KyCmColor(250, 3, 3));
  own.setDimdsep('.');
  own.SetDimVarInt(71, 2);
  // The colour comes back as the nearest red the list can express, not as the exact one that was
  // set.
  EXPECT_EQ(own.dimclrt(), KyCmColor(255, 0, 0));
  EXPECT_EQ(own.dimdsep(), '.');
  // The getter doesn't take 2 for switched on, while the merged values do.
  EXPECT_FALSE(own.dimtol());
  EXPECT_TRUE(QvDim::readDimStyleOverrides(own, {drawing->dimstyle()}, nullptr).dimtol);
  // An id that isn't a dimension style gives no values, not even the dimension's own 0.5.
  EXPECT_EQ(QvDim::readDimStyleOverrides(own, {drawing->clayer()}, nullptr).dimasz, 0);
}

TEST_F(Overrides, StrangeListsAreReadWithCare) {
  KyDbAlignedDimension own({}, {}, {}, nullptr, drawing->dimstyle());
  // The name is in small letters, 41 is followed by an integer where a real belongs, "x" and 7.0
  // have no number before them, 140 comes twice and a second pair of braces follows. 65535 for 77
  // is read as -1, and a scale of 1e-12 ends up as 1.
  give(own, 1000, "dstyle", 1002, "{", 1070, 41, 1070, 5, 1000, "x", 1040, 7.0, 1070, 140, 1040, 0.2, 1070,
       140, 1040, 0.3, 1070, 77, 1071, 65535, 1070, 40, 1040, 1e-12, 1070, 3, 1000, "mm", 1070, 279, 1070, 1,
       1070, 277, 1070, 6, 1002, "}", 1002, "{", 1070, 44, 1040, 9.0, 1002, "}");
  const QvDim::EffectiveVariables effective =
      QvDim::readDimStyleOverrides(own, {drawing->dimstyle()}, nullptr);
  own.setDimasz(0.3);
  // Of the repeated 140 the getter takes the first value, 0.2, and the merged reading below the
  // last, 0.3.
  EXPECT_EQ(std::tuple(own.dimasz(), own.dimtxt(), own.dimtad(), own.dimexe()),
            std::tuple(0.3, 0.2, -1, 0.18));
  EXPECT_EQ(std::tuple(effective.dimasz, effective.dimtxt, effective.dimscale, effective.dimexe),
            std::tuple(0.18, 0.3, 1, 0.18));
  EXPECT_EQ(std::tuple(effective.dimpost, effective.dimfit, effective.dimunit), std::tuple("", 4, 8));

  // Without braces the list counts as empty. New ones go right behind the name, and the foreign
  // item after them survives.
  give(own, 1000, "DSTYLE", 1000, "kept");
  own.setDimtad(2);
  EXPECT_EQ(itemsOf(own), "DSTYLE { 77 2 } kept ");
  give(own, 1000, "kept");
  own.setDimtad(2);
  EXPECT_EQ(itemsOf(own), "kept DSTYLE { 77 2 } ");
}

TEST_F(Overrides, ArrowheadsGoByHandleOrWaitUnderTheirName) {
  const KyDbObjectId id = addAligned(), own = addRecord(*drawing, "Pointer", new KyDbBlockTableRecord);
  edit(id, [](KyDbDimension& each) {
    each.setDimblk("_DOT");
    EXPECT_STREQ(each.getDimblk(), "_DOT");
    // Only beside a list of overrides.
    each.recomputeDimBlock();
    EXPECT_TRUE(Picture(each).references.empty());
    // Creates the list of overrides, so the next recompute can turn the waiting name into a block
    // id and clear it.
    each.setDimsah(true);
    each.recomputeDimBlock();
    EXPECT_EQ(QvDim::blockNameFromId(each.dimblk()), "_DOT");
    EXPECT_STREQ(each.getDimblk(), "");
    EXPECT_FALSE(each.getKyDbDimensionImp()->isPending);
    each.setDimblk2("Pointer");
  });
  ASSERT_EQ(shown(id).references.size(), 2u);
  EXPECT_EQ(shown(id).references[0]->blockTableRecord(), dimension(id).dimblk());
  EXPECT_EQ(shown(id).references[1]->blockTableRecord(), own);

  // A handle that names no block leaves the end to DIMBLK, and one of another drawing isn't kept.
  const KyDbDatabase other;
  for (const KyDbObjectId wrong : {drawing->clayer(), other.modelSpace()}) {
    edit(id, [&](KyDbDimension& each) { each.setDimblk2(wrong); });
    EXPECT_EQ(shown(id).references[1]->blockTableRecord(), dimension(id).dimblk());
  }
}

TEST_F(Overrides, BuiltInArrowheadsAreMadeOnce) {
  const struct {
    const char* name;
    double tick;
    size_t references, arrows, lines;
    // What the arrowhead's block holds; of use only where references are expected.
    int32_t entities = 0;
  } cases[] = {{"_closefilled", 0, 0, 2, 3}, {"_CLOSEDFILLED", 0, 0, 0, 3}, {"_CLOSE", 0, 0, 0, 3},
               {"", 0.1, 0, 0, 5},           {"_open", 0.1, 2, 2, 3, 3},    {"_OPEN", 0, 2, 2, 3, 3},
               {"_NONE", 0, 2, 2, 3, 0},     {"_Dot", 0, 2, 2, 3, 2},       {"_INTEGRAL", 0, 2, 2, 3, 5}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    style().dimblkName = each.name, style().dimtsz = each.tick;
    const Picture picture = shown(addAligned());
    EXPECT_EQ(std::tuple(picture.references.size(), picture.arrows.size(), picture.lines.size()),
              std::tuple(each.references, each.arrows, each.lines));
    const auto* block = peekAs<KyDbBlockTableRecord>(
        KrxDbgUtils::getSymbolTableRecordId(drawing->blockTableId(), foldDrawingText(each.name)));
    // -1 stands for no block, which is expected where the picture has no references.
    EXPECT_EQ(block ? block->blockImp()->Count() : -1, each.references ? each.entities : -1);
    for (const KyDbBlockReference* reference : picture.references) EXPECT_EQ(reference->block(), block);
  }
}

TEST_F(Overrides, DotsAreFilledCircles) {
  for (const auto& [name, radius] : {std::pair("_DOT", 0.5), {"_DOTSMALL", 0.125}}) {
    style().dimblkName = name;
    const Picture picture = shown(addAligned());
    ASSERT_FALSE(picture.references.empty());
    const KyDbPolyline* dot = nullptr;
    for (KyDbEntity* each : entitiesOf(*drawing, picture.references[0]->block()->objectId())) {
      if (KyDbPolyline::cast(each)) dot = KyDbPolyline::cast(each);
    }
    ASSERT_TRUE(dot && dot->isClosed());
    // A circle along the middle of the filling, which is so wide that it has no hole.
    KyDbExtents box;
    EXPECT_EQ(dot->getGeomExtents(box), Kyad::eOk);
    // For radius 0.5 the middle line is a circle of 0.25, and a width of 0.5 fills from the centre
    // out to 0.5.
    EXPECT_LT(box.minPoint().distanceTo({-radius / 2, -radius / 2, 0}), 1e-9);
    EXPECT_LT(box.maxPoint().distanceTo({radius / 2, radius / 2, 0}), 1e-9);
    for (const uint32_t half : {0, 1}) {
      double startWidth, endWidth;
      EXPECT_EQ(dot->getWidthsAt(half, startWidth, endWidth), Kyad::eOk);
      EXPECT_EQ(std::pair(startWidth, endWidth), std::pair(radius, radius));
    }
  }
}

}  // namespace
