// How a multiline text moves: its fragments go with it, and what it says of sizes grows with it.
#include <cmath>

#include "database/tables/text_style_record.h"
#include "entities/texts/format_lengths.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "entities/texts/text_axes.h"
#include "entities/texts/text_mirror.h"

Kyad::ErrorStatus KyDbMText::transformBy(const KyGeMatrix3d& transform) {
  KyDbMTextImp& data = *getKyDbMTextImp();
  const bool wasStale = data.isUpTextFragment();
  assertWriteEnabled();
  data.SetIsUpTextFragment(wasStale);
  data.InnerTransformBy(transform, this);
  if (data.isEmptyTextFragment()) data.SetIsUpTextFragment(true);
  return Kyad::eOk;
}

template <class Change>
void KyDbMTextImp::changePlaces(Change change) {
  change(location);
  for (KyDbMTextFragment& fragment : fragments) {
    change(fragment.position);
    for (KyGePoint3d& point : fragment.linePoints) change(point);
  }
}

void KyDbMTextImp::InnerTransformBy(const KyGeMatrix3d& transform, KyDbMText* text) {
  const KyGeMatrix2d matrix = transform.convertToLocalXYPlane();
  if (onlyMoves(matrix)) return changePlaces([&](KyGePoint3d& point) { point.transformBy(transform); });

  const KyGeVector3d before = normal();
  const bool stoodUpright = is2d() && before.z > 0;
  // A mirroring turns what lay over upright again. Any other mirrored text would have to be read from behind:
  // it stays readable, in the box that the matrix gives it.
  const bool liesOver = is2d() && !stoodUpright && !kgeMirrorsPlane(matrix);
  QvTextAxes axes = QvTextAxes::ofPlaced(*this, rotation, matrix, liesOver);
  if (!axes.exist()) {
    location.transformBy(transform);
    return SetIsUpTextFragment(true);
  }
  if (axes.areMirrored() && axes.areReadBackward()) axes.reverse();

  // The layout of a stretched text isn't quite the stretched layout, and a middle needs one: whether there
  // was one before must make no difference.
  const KyDbTextStyleTableRecordImp* record = textStyleOf(style);
  if (record && isUpTextFragment() && !(stoodUpright && axes.keepShape())) RecomputeMText(text, 0, false);

  KyGePoint2d from = location.convertXYPlanar2d(), to = matrix * from;
  const bool keepsPlaces = stoodUpright && !axes.areMirrored() && !axes.areSlanted();
  if (record && !fragments.empty() && !keepsPlaces) {
    from = getOCSPostion().convertXYPlanar2d();
    const KyGePoint2d middle = middleOfFragments(*record);
    to = matrix * (planeOfText(before, from) * middle) -
         planeOfText(normal()) * axes.carriedReadable(middle - from);
  }
  changePlaces([&](KyGePoint3d& point) {
    const KyGePoint2d after = to + axes.carriedReadable(point.convertXYPlanar2d() - from);
    point.set(after.x, after.y, (transform * point).z);
  });
  takeShape(axes);
  // Indentations and tab stops count from the left.
  const std::string& codes = contents.bytes();
  const bool countsFromLeft = codes.find("\\p") != codes.npos || codes.find('\t') != codes.npos;
  if (record && !fragments.empty() && axes.backward && !countsFromLeft) alignAcross(*record, text);
}

// Lines that began at one side of their box end there.
void KyDbMTextImp::alignAcross(const KyDbTextStyleTableRecordImp& record, KyDbMText* text) {
  const KyGePoint2d middle = middleOfFragments(record);
  attachment = static_cast<uint8_t>(attachmentAcross(attachment));
  RecomputeMText(text, 0, false);
  InnerTransformBy(KyGeMatrix3d::translation(middle - middleOfFragments(record)), text);
}

// The middle of the box that lies along the lines of the text.
KyGePoint2d KyDbMTextImp::middleOfFragments(const KyDbTextStyleTableRecordImp& record) const {
  const KyGeMatrix2d turn = KyGeMatrix2d::rotation(rotation);
  const QvExtents box = boxOfFragments(record, turn.inverse(), true, false);
  return turn * (box.minPoint() + (box.maxPoint() - box.minPoint()) / 2);
}

void KyDbMTextImp::takeShape(const QvTextAxes& axes) {
  const KyDbTextStyleTableRecordImp* record = textStyleOf(style);
  const bool isDownward = flowDirection < KyDbMText::kByStyle ? flowDirection != KyDbMText::kLeftToRight &&
                                                                    flowDirection != KyDbMText::kRightToLeft
                                                              : record && record->isVertical;
  const QvTextGrowth growth =
      isDownward ? QvTextGrowth{axes.length, axes.height} : QvTextGrowth{axes.height, axes.length};
  if (growth.changesSizes()) contents = grownContents(contents, growth, record ? record->xScale : 1);
  width = static_cast<float>(width * growth.length);
  textHeight = static_cast<float>(textHeight * growth.height);
  for (KyDbMTextFragment& fragment : fragments) {
    fragment.height = static_cast<float>(fragment.height * growth.height);
    fragment.widthFactor = static_cast<float>(fragment.widthFactor * growth.widening());
  }
  direction.rotateBy(axes.turn, KyGeVector3d::kZAxis);
  rotation = turnedBy(rotation, axes.turn);
}
