/*
 * Puts together the fields of objects by hand, reads them and checks that each value lands in its
 * member and that writing gives the same bytes back. The strings hold the fields in the order of
 * the file, so a field moved, left out or given another width shifts all that follow. Complete
 * fields go through from(), which also tries a clone; older versions and false counts use
 * readInto() directly. Sheets are tested through a real file instead, and the last test copies
 * lists too long for small counters.
 */
#include <gtest/gtest.h>

#include "files/handmade_file.h"
#include "files/mixed_drawing.h"
#include "files/records.h"
#include "files/records/filer.h"
#include "files/sheet_drawing.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "platform/temporary_folder.h"

// The fields of blocks, pictures and their kin, written down by hand.
namespace {

const auto reals = HandmadeFile::reals;
const auto text = HandmadeFile::text;
// byte, word and whole give one, two and four bytes, and the width matters as much as the value.
// word cuts its value to 16 bits, so word(-1) is two bytes FF, which the multiline below reads
// back as -1.
std::string byte(int value) { return std::string(1, static_cast<char>(value)); }
std::string word(int value) { return HandmadeFile::number(static_cast<uint16_t>(value)); }
std::string whole(int32_t value) { return HandmadeFile::number(value); }

const std::string kNoId(8, '\0'), kObject = byte(0);
// The length 4 is given because the literal holds zeros, at which the string would end otherwise.
// The constants build on those above them, so their order counts. No byte before the 7F may have
// that value, since the viewport test cuts the string there.
const std::string kEntity = kObject + std::string("\xFF\0\0\3", 4) + reals({1}) + whole(0) + whole(-3) +
                            reals({0, 0, 1}) + whole(17) + "\x7F\4" + HandmadeFile::number(0.f) + "\4" +
                            HandmadeFile::number(17.f) + byte(0);
// The part that attributes and their definitions have in common; tag, flags and prompt come after
// it.
const std::string kText =
    kEntity + reals({1, 2, 0, 3, 4, 0, 0.25, 0.5, 2, 1.5}) + text("7") + byte(0x21) + byte(1);
const std::string kNoDrawingData = word(0) + word(0);
// Both lists have their count in front: one boundary point {6, 7} and one vertex {8, 9, 10}.
// Brightness, contrast and fade get 11, 12 and 13, so a mix-up between neighbours shows.
const std::string kImage = kEntity + reals({1, 2, 3, 4, 0, 0, 0, 5, 0}) + kNoId + whole(2) + whole(1) +
                           reals({6, 7}) + whole(1) + reals({8, 9, 10}) + whole(5) + whole(11) + whole(12) +
                           whole(13) + reals({640, 480});

class EntityBytes : public Records {
 protected:
  // Reads the bare fields, with no file around them. Afterwards in stands where reading stopped,
  // so callers can check that nothing is left. What the version in head leaves out must be missing
  // from fields too.
  Kyad::ErrorStatus readInto(KyDbObject& object, const std::string& fields) {
    QvFileFiler filer(startReading(fields), 1, nullptr);
    return object.dwgIn(&filer);
  }
  // Gives only the object's own fields, without head or index, so the result can be compared with
  // a handmade string.
  static std::string fieldsOf(const KyDbObject& object, KyDbDatabase& drawing) {
    QvFileWriteStreamMemory stream;
    QvFileWrite file(drawing, stream);
    QvFileFiler filer(file, 1);
    object.dwgOut(&filer);
    return std::string(stream.bytes());
  }
  // It and its clone write the same bytes again.
  template <class T>
  std::unique_ptr<T> from(const std::string& fields) {
    auto object = std::make_unique<T>();
    // EXPECT and not ASSERT, which can't be used in a function that returns a value.
    EXPECT_EQ(readInto(*object, fields), Kyad::eOk);
    // Bytes left over would mean that a field was skipped or read too short, even if the status is
    // good.
    EXPECT_EQ(in.left(), 0);
    EXPECT_EQ(fieldsOf(*object, source), fields) << T::desc()->name();
    EXPECT_EQ(fieldsOf(*std::unique_ptr<KyDbObject>(object->clone()), source), fields) << T::desc()->name();
    return object;
  }
};

TEST_F(EntityBytes, PointsSolidsAndRegions) {
  const auto point = from<KyDbPoint>(kEntity + reals({1, 2, 3, 0.5}));
  EXPECT_TRUE(point->position() == KyGePoint3d(1, 2, 3) && point->ecsRotation() == 0.5);
  // Four corners of three numbers each: the corner with index 2 begins at 7 and the one with index
  // 3 at 10.
  const std::string corners = kEntity + reals({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
  KyGePoint3d third, fourth;
  from<KyDbSolid>(corners)->getPointAt(2, third);
  from<KyDbTrace>(corners)->getPointAt(3, fourth);
  EXPECT_TRUE(third.x == 7 && fourth.x == 10);
  const KyGeRegion::Contour* contour;
  // After a leading 1 come the number of contours, 2, and then each contour with its own count:
  // the first has no points, the second has two. An empty contour keeps its place, so index 1 is
  // the one with points.
  const auto region =
      from<KyDbQvRegion>(kEntity + whole(1) + whole(2) + whole(0) + whole(2) + reals({1, 2, 3, 4, 5, 6}));
  ASSERT_TRUE(region->getContour(1, contour));
  EXPECT_EQ((*contour)[1], KyGePoint3d(4, 5, 6));
}

TEST_F(EntityBytes, ReferencesAttributesAndClips) {
  const auto reference = from<KyDbBlockReference>(kEntity + reals({1, 2, 3, 4, -5, 6, 0.1}));
  EXPECT_TRUE(reference->position().y == 2 && reference->scaleFactors().sy == -5 &&
              reference->rotation() == 0.1);
  // The flags are bits: 6 is 2 + 4 and makes the attribute constant and verifiable, while the 9 of
  // the definition below is 1 + 8, invisible and preset. Between them the two cover all four
  // flags.
  const auto attribute = from<KyDbAttribute>(kText + text("NO") + byte(6) + kNoDrawingData);
  EXPECT_STREQ(attribute->tagConst(), "NO");
  EXPECT_TRUE(!attribute->isInvisible() && attribute->isConstant() && attribute->isVerifiable() &&
              !attribute->isPreset());
  const auto definition =
      from<KyDbAttributeDefinition>(kText + text("NO") + byte(9) + text("Number?") + kNoDrawingData);
  EXPECT_STREQ(definition->promptConst(), "Number?");
  EXPECT_TRUE(definition->isInvisible() && definition->isPreset());

  // A matrix written row by row with x at the end of the first row, which is why it is found at
  // (0, 3) below.
  const auto shift = [](double x) { return reals({1, 0, 0, x, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}); };
  const std::string older = kObject + reals({0, 0, 1}) + byte(1) + byte(0) + reals({2, 3, 4, 5, 6}) +
                            byte(0) + whole(2) + reals({7, 8, 9, 10}) + shift(11) + shift(12);
  const auto clip = from<KyDbSpatialFilter>(older + byte(1));
  EXPECT_TRUE(clip->frontClipEnabled() && !clip->backClipDistEnabled() && !clip->isEnabled() &&
              clip->isFilterInverted());
  EXPECT_TRUE(clip->frontClipDist() == 2 && clip->backClipDist() == 3 && clip->origin().x == 4);
  EXPECT_TRUE(clip->inverseblockmat()(0, 3) == 11 && clip->clipboundmat()(0, 3) == 12);
  // Fields of version 7 have neither the leading byte of kObject nor the last byte, which tells
  // whether the clip is inverted. The same clip is read into again, and it must still be inverted
  // afterwards.
  head.entityFileVersion = 7;
  EXPECT_EQ(readInto(*clip, older.substr(kObject.size())), Kyad::eOk);
  EXPECT_TRUE(clip->isFilterInverted());
}

TEST_F(EntityBytes, PicturesAndFrames) {
  EXPECT_STREQ(from<KyDbRasterImageDef>(kObject + text("a.png"))->sourceFileName(), "a.png");
  const auto image = from<KyDbRasterImage>(kImage);
  EXPECT_TRUE(image->clipBoundaryType() == image->kPoly && image->clipBoundary()[0].y == 7 &&
              image->isSetDisplayOpt(image->kClip));
  EXPECT_TRUE(image->brightness() == 11 && image->contrast() == 12 && image->fade() == 13 &&
              image->getImageSize().x == 640);
  // A wipeout has the fields of an image; its vertices are the second of the two lists.
  EXPECT_EQ(from<KyDbWipeout>(kImage)->getKyDbRasterImageImp()->vertices()[0].z, 10);

  // The twelve reals are four corners. The second, {4, 0, 0}, is the lower right one and the
  // third, {0, 3, 0}, the upper left one.
  const auto frame =
      from<KyDbOle2Frame>(kEntity + byte(1) + whole(2) + byte(3) + byte(4) + word(5) + word(6) +
                          reals({0, 0, 0, 4, 0, 0, 0, 3, 0, 4, 3, 0}) + text("Sheet") + word(7) +
                          text("name") + text("path") + word(8) + word(9) + byte(1) + whole(10) + word(11));
  KyRectangle3d at;
  frame->position(at);
  EXPECT_TRUE(at.lowRight == KyGePoint3d(4, 0, 0) && at.upLeft == KyGePoint3d(0, 3, 0));
  EXPECT_STREQ(frame->getLinkPath(), "path");
  // The numbers 2 to 11 are listed in the order of the file, so a wrong entry points to the field
  // that was misread.
  EXPECT_EQ(std::vector<int64_t>({frame->unhandled_unknown0(), frame->unhandled_unknown1(),
                                  frame->unhandled_unknown2(), frame->unhandled_himetricWidth(),
                                  frame->unhandled_himetricHeight(), frame->getType(), frame->outputQuality(),
                                  frame->drawAspect(), frame->itemId(), frame->adviseType()}),
            std::vector<int64_t>({2, 3, 4, 5, 6, 7, 8, 9, 10, 11}));
}

TEST_F(EntityBytes, MultilinesAndCustomEntities) {
  // The word 2 is the number of vertices. The first has no segments; the second, at {4, 5, 6}, has
  // one with two segment parameters, 7 and 8, and one fill parameter, 9.
  const auto line = from<KyDbMline>(kEntity + kNoId + word(-1) + reals({2.5}) + byte(1) + byte(0) + byte(1) +
                                    word(2) + reals({1, 2, 3}) + whole(0) + reals({4, 5, 6}) + whole(1) +
                                    whole(2) + reals({7, 8}) + whole(1) + reals({9}));
  KyMLSegments segments;
  // With two vertices the indexes end at 1, so 2 is refused.
  EXPECT_EQ(line->getParametersAt(2, segments), Kyad::eInvalidInput);
  ASSERT_EQ(line->getParametersAt(1, segments), Kyad::eOk);
  EXPECT_TRUE(segments.at(0).segmentParameters[1] == 8 && segments[0].fillParameters[0] == 9);
  EXPECT_TRUE(line->justification() == -1 && line->closedMline() && !line->supressStartCaps() &&
              line->vertexAt(1).x == 4);

  // Here and in the flags below the length is given, because the literals hold zeros.
  const std::string red("\0\0\xFF\3", 4);
  const auto style =
      from<KyDbMlineStyle>(kObject + text("about") + text("wall") + std::string("\0\0\1\0\0\0\1", 7) + red +
                           byte(1) + reals({1, 2}) + whole(1) + reals({0.5}) + red + kNoId);
  EXPECT_STREQ(style->name(), "wall");
  EXPECT_TRUE(style->startRoundCap() && style->endInnerArcs() && style->filled() && style->endAngle() == 2 &&
              style->numElements() == 1);

  const std::string start = kEntity + whole(1) + text("valve");
  // A count of entries, then for each its key, its type and its value. The type decides how many
  // bytes the value takes, so a wrong one would spoil all entries after it.
  const auto custom = from<KyDbCustomEntity>(
      start + whole(4) + text("a") + whole(5001) + reals({1.5}) + text("b") + whole(5010) + whole(70000) +
      text("c") + whole(5005) + text("x") + text("d") + whole(5009) + reals({1, 2, 3}));
  KyDbCustomEntityDwgFiler values(custom->getMap());
  int32_t number = 0;
  KyGePoint3d point;
  EXPECT_TRUE(values.GetLong("b", number) && number == 70000 && values.GetPoint("d", point) && point.z == 3);
  // The key exists but holds the real 1.5, which isn't handed out as a whole number.
  EXPECT_FALSE(values.GetLong("a", number));
  // The later of two keys counts, an id becomes a number, and other types go.
  readInto(*custom, start + whole(3) + text("a") + whole(5010) + whole(1) + text("s") + whole(5003) +
                        text("a") + whole(-8000) + whole(2));
  // Three entries went in: "a" with 1, "s" of type 5003 without a value, and "a" again as an id
  // with 2. One is left, of type 5010 with the value 2.
  EXPECT_EQ(fieldsOf(*custom, source), start + whole(1) + text("a") + whole(5010) + whole(2));
}

TEST_F(EntityBytes, Viewports) {
  // Turns digits into bytes, so "101" becomes 1, 0, 1. The string is taken by value and changed in
  // place.
  const auto flags = [](std::string digits) {
    for (char& digit : digits) digit -= '0';
    return digits;
  };
  // The numbers count up from 1 to 37 in the order of the file, except for the render mode. A
  // wrong value in the comparison thus tells which field was taken instead.
  const std::string own = reals({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}) + flags("1") + kNoId +
                          reals({16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31}) +
                          flags("101") + reals({32, 33}) + flags("01001") + whole(34) + flags("10") +
                          reals({35}) + flags("0110") + text("mono") + word(40000) + reals({36, 37}) +
                          flags("0");
  const auto v = from<KyDbViewport>(kEntity + own + reals({38}) + word(39));
  KyGePoint3d origin;
  KyGeVector3d x, y;
  v->getUcs(origin, x, y);
  // Of a point or vector only the first number is compared. The centre begins at 3, the target at
  // 6 and the direction at 9, as each takes three.
  EXPECT_EQ(
      std::vector({v->height(),
                   v->width(),
                   v->centerPoint().x,
                   v->viewTarget().x,
                   v->viewDirection().x,
                   v->viewHeight(),
                   v->viewCenter().x,
                   v->twistAngle(),
                   origin.x,
                   x.x,
                   y.x,
                   v->snapBasePoint().x,
                   v->snapIncrement().x,
                   v->gridIncrement().x,
                   v->lensLength(),
                   v->frontClipDistance(),
                   v->backClipDistance(),
                   v->snapAngle(),
                   v->brightness(),
                   v->contrast(),
                   v->customScale()}),
      std::vector<double>({1, 2, 3, 6, 9, 12, 13, 15, 16, 19, 22, 25, 27, 29, 31, 32, 33, 35, 36, 37, 38}));
  // The sixteen flags in the order of the file: the groups 1, 101, 01001, 10, 0110 and 0 of the
  // fields above, put together.
  EXPECT_EQ(std::string({v->isNonRectClipOn(), v->isFrontClipOn(), v->isBackClipOn(), v->isFrontClipAtEyeOn(),
                         v->isPerspectiveOn(), v->isUcsFollowModeOn(), v->isUcsIconVisible(),
                         v->isUcsIconAtOrigin(), v->isFastZoomOn(), v->isSnapOn(), v->isSnapIsometric(),
                         v->isGridOn(), v->hiddenLinesRemoved(), v->isLocked(), v->isOn(), v->isValid()}),
            flags("1101010011001100"));
  // 40000 is more than a signed 16-bit number can hold, so the render mode has to be read as
  // unsigned.
  EXPECT_TRUE(v->circleSides() == 34 && v->renderMode() == 40000 && v->standardScale() == 39);
  EXPECT_STREQ(v->plotStyleSheet(), "mono");

  // The first files have no scales, and entities that end with their draw order.
  head.entityFileVersion = 1;
  KyDbViewport old;
  // Takes kEntity without its first byte and without all that begins at the 7F. find counts from
  // the start of the string, so the size of the part dropped in front has to be subtracted from
  // the length.
  EXPECT_EQ(readInto(old, kEntity.substr(kObject.size(), kEntity.find('\x7F') - kObject.size()) + own),
            Kyad::eOk);
  EXPECT_EQ(in.left(), 0);
  EXPECT_TRUE(old.contrast() == 37 && !old.isValid() && old.customScale() == 1 && old.standardScale() == 2);
}

TEST(Sheets, ComeBackFromAFile) {
  KyDbDatabase drawing, reopened;
  addSheets(drawing);
  // Numbers that are not finite must come through a file as well. Bodies are compared as bytes,
  // where NAN equals itself.
  KyDbViewport* broken = newViewport({0, NAN}, INFINITY, {0, 0}, 1);
  addEntity(drawing, broken, addSheet(drawing, "Broken").block);
  const std::string body = bodyOf(drawing);
  const TemporaryFolder folder;
  // Twice, since reading turns the order of a block's entities round.
  for (KyDbDatabase* saved : {&drawing, &reopened}) {
    ASSERT_EQ(QvFileOpt::saveAs(saved, folder / "a.qvweb", nullptr, {}), Kyad::eOk);
    // Emptied only after saving, because in the second round reopened is itself the drawing that
    // is saved.
    reopened.ReInit();
    ASSERT_EQ(QvFileOpt::readFile(folder / "a.qvweb", &reopened), Kyad::eOk);
  }
  EXPECT_EQ(bodyOf(reopened), body);

  KyDbLayoutManager(&reopened).setCurrentLayout("Detail");
  const auto entities = entitiesOf(reopened, reopened.currentSpaceId());
  ASSERT_EQ(entities.size(), 2U);
  // One of the two is the viewport and the other its clipping entity, in either order. The flag
  // serves as an index: if the viewport is first, !isFirst is 0 and isFirst is 1.
  const bool isFirst = KyDbViewport::cast(entities[0]);
  EXPECT_EQ(KyDbViewport::cast(entities[!isFirst])->nonRectClipEntityId(), entities[isFirst]->objectId());
}

TEST_F(EntityBytes, CountsTakeNoMemory) {
  KyDbQvRegion region;
  // A negative number of points is no error: the contour is still counted.
  EXPECT_EQ(readInto(region, kEntity + whole(1) + whole(1) + whole(-5)), Kyad::eOk);
  EXPECT_EQ(region.getContourCount(), 1);
  // Counts far beyond the three numbers that follow have to end in an error status when the data
  // run out.
  EXPECT_NE(readInto(region, kEntity + whole(1) + whole(INT32_MAX) + whole(INT32_MAX) + reals({1, 2, 3})),
            Kyad::eOk);
  KyDbCustomEntity custom;
  EXPECT_NE(readInto(custom, kEntity + whole(1) + text("") + whole(INT32_MAX)), Kyad::eOk);
}

TEST_F(EntityBytes, CopiesHoldLongListsAndDocuments) {
  KyDbWipeout wipeout;
  // More vertices than a signed 16-bit count could hold, whose limit is 32767.
  wipeout.setVertices(QvPointArray().setLogicalLength(40000));
  EXPECT_EQ(fieldsOf(*std::unique_ptr<KyDbObject>(wipeout.clone()), source), fieldsOf(wipeout, source));
  // One length just below the signed 16-bit limit, one at it, and one beyond what even an unsigned
  // 16-bit number holds.
  for (const size_t length : {32766, 32767, 70000}) {
    kds_binary document(length, 1);
    // The last byte differs from the others, so a copy that is cut short or filled up can't pass
    // for the whole.
    document.back() = 2;
    KyDbOle2Frame frame;
    frame.SetInnerAryBinData({document});
    EXPECT_EQ(std::unique_ptr<KyDbObject>(frame.clone())->GetInnerAryBinData(), std::vector({document}));
  }
  KyDbMline line;
  // The file keeps the number of vertices in a word, which ends at 65535, so the next vertex must
  // be refused.
  for (int i = 0; i < 65535; ++i) line.appendSeg({});
  EXPECT_EQ(line.appendSeg({}), Kyad::eInvalidInput);
}

}  // namespace
