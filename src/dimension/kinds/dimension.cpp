/*
 * Runs the life of a dimension whose picture lies in a block: its variables, text place, grips,
 * drawing, copying and filing. A change sets isPending, and drawing, exploding and measuring bring
 * the block up to date before they use it. A variable is read from the dimension's overrides first
 * and from its style after that. Where the dimension takes on a block, claimBlock or shareBlock
 * records whether it may later be treated as its own. A plain clone borrows the block of its
 * source until joinedDrawing decides about it.
 */
#include "dimension/kinds/dimension.h"

#include <cmath>
#include <optional>

#include "database/drawing/drawing_copy.h"
#include "database/drawing/guards.h"
#include "database/objects/writable.h"
#include "database/tables/box_sources.h"
#include "database/tables/dimension_style.h"
#include "database/tables/object_names.h"
#include "dimension/kinds/effective_variables.h"
#include "dimension/kinds/overrides.h"
#include "dimension/layout/block_ownership.h"
#include "dimension/layout/placement.h"
#include "dimension/layout/plane_geometry.h"
#include "display/world/traits.h"
#include "foundation/scoped.h"

using Kyad::ErrorStatus;

namespace {

// The value of a variable that the dimension doesn't override: that of its style, or nothing without a style.
template <class Value>
Value ofStyle(const KyDbDimension& dimension, Value (KyDbDimStyleTableRecord::*get)(int) const, int code) {
  const auto* style = peekLive<KyDbDimStyleTableRecord>(dimension.dimensionStyle());
  return style ? (style->*get)(code) : Value();
}

void setOverride(KyDbDimension& dimension, int code, QvGroupCode type, resbuf value) {
  dimension.assertWriteEnabled();
  qvSetCode(value, type);
  QvDim::storeOverride(dimension, code, value);
}

// How the text position is filed. (0, 0, 0) stands for none, unless the second flag says that the text was
// put there.
enum TextFlag : int8_t { kAtDefault = 1, kAtOrigin = 2 };
bool isOrigin(const KyGePoint3d& point) { return point.x == 0 && point.y == 0 && point.z == 0; }

// A number that takes a byte in drawing files, and a whole number in all other filers.
void smallField(QvFields& f, int8_t& value) {
  if (f.filer().filerType() == KyDb::kFileFiler) return f.Int8(value);
  f.As<&QvFields::Int>(value);
}

}  // namespace

// A dimension made in code has no picture yet. One from a file is taken to bring its block along,
// so it starts as finished.
KyDbDimensionImp::KyDbDimensionImp() : isPending(!getArxData().readingFile) {}
KyDbDimensionImp::~KyDbDimensionImp() = default;

// Fills the first places of points(), so there may be fewer values than places but not more. Four
// values for an arc length dimension leave its two leader points alone.
void KyDbDimensionImp::setPoints(std::initializer_list<KyGePoint3d> values) {
  const std::vector<KyGePoint3d*> places = points();
  for (size_t i = 0; i < values.size(); ++i) *places[i] = values.begin()[i];
}

bool KyDbDimensionImp::hasTextPlace() const {
  // A place at the origin counts only if the text isn't at its default position. A place elsewhere
  // counts whatever the flag says.
  return textPlace && (!usesDefaultTextPosition || !isOrigin(*textPlace));
}

void KyDbDimensionImp::kindFields(QvFields& f) {
  for (KyGePoint3d* point : points()) f.Point3d(*point);
}

void KyDbDimensionImp::singleField(QvFields& f, float& value) { f.As<&QvFields::Real>(value); }

double KyDbDimensionImp::turned(double angle, const KyGeMatrix3d& transform) {
  constexpr double kRoundingOfSine = 1e-15;
  const KyGeVector3d before = QvDim::directionOf(angle), after = transform * before;
  // A direction that doesn't turn keeps its angle to the last bit, without a trip through atan2.
  // Along the x axis, a mirror gives (-1, 0): the cross product is 0 but the dot product is
  // negative, so the angle is computed anew. A quarter turn has dot product 0 and is caught by its
  // cross product of 1. The tolerance grows with the length, so even scaling alone changes
  // nothing.
  const bool stays = before.dotProduct(after) >= 0 &&
                     std::abs(before.crossProduct(after).z) <= kRoundingOfSine * after.length();
  return stays ? angle : QvDim::foldAngle(std::atan2(after.y, after.x));
}

void KyDbDimension::setTextAndStyle(const char* text, KyDbObjectId style) {
  data().dimensionText = text;
  data().dimensionStyle = QvKeptId(style);
}

ErrorStatus KyDbDimension::setTextPosition(const KyGePoint3d& point) {
  // The origin is kept as no place at all, so it can't be chosen as a position here.
  return store(data().textPlace, isOrigin(point) ? std::nullopt : std::optional(point));
}

// Grips and snaps.

bool KyDbDimensionImp::IsMoveText() const {
  const auto* style = peekLive<KyDbDimStyleTableRecord>(dimensionStyle.id());
  return style && style->dimtmove() != 0;
}

KyDbDimensionImp::Points KyDbDimensionImp::withTextAndLine(Points grips, const KyGePoint3d& linePoint) const {
  const bool hasTextGrip = IsMoveText();
  if (hasTextGrip) grips.push_back(textPosition());
  // Where both grips would fall on one spot, the text grip alone is offered. With an empty list,
  // the text at (1, 1, 0) and the line point at (4, 1, 0), the text gets index 0 and the line
  // index 1.
  if (!hasTextGrip || linePoint != textPosition()) grips.push_back(linePoint);
  return grips;
}

ErrorStatus KyDbDimension::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  points.appendAll(data().grips());
  return Kyad::eOk;
}

ErrorStatus KyDbDimension::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  if (!indices.isEmpty()) data().moveGrip(indices[0], offset);
  return Kyad::eOk;
}

ErrorStatus KyDbDimension::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                          const KyGeMatrix3d&, QvPointArray& points, QvIntegerArray&) const {
  const KyDbDimensionImp::Points ends = data().snapPoints();
  // A kind without snap points is an error in each mode; one that has some accepts other modes and
  // adds nothing.
  if (ends.empty()) return Kyad::eInvalidInput;
  if (mode != KyDb::kSnapEnd) return Kyad::eOk;
  points.appendAll(ends);
  return Kyad::eOk;
}

// Variables.

double KyDbDimension::GetDimVarDouble(int code) const {
  // An override wins even if its value is 0, since the pointer is tested and not the number.
  const resbuf* value = QvDim::findOverride(*this, code, kRealValue);
  return value ? value->value.real : ofStyle(*this, &KyDbDimStyleTableRecord::GetDimVarDouble, code);
}

int32_t KyDbDimension::GetDimVarInt(int code) const {
  const resbuf* value = QvDim::findOverride(*this, code, kShortValue);
  return value ? QvDim::wholeValue(*value) : ofStyle(*this, &KyDbDimStyleTableRecord::GetDimVarInt, code);
}

KyDbObjectId KyDbDimension::GetDimVarObjectId(int code) const {
  const resbuf* value = QvDim::findOverride(*this, code, kTextValue);
  return value ? QvDim::idOfHandle(value->value.string, database())
               : ofStyle(*this, &KyDbDimStyleTableRecord::GetDimVarObjectId, code);
}

QvStringA KyDbDimension::GetDimVarString(int code) const {
  const resbuf* value = QvDim::findOverride(*this, code, kTextValue);
  return value ? value->value.string : ofStyle(*this, &KyDbDimStyleTableRecord::GetDimVarString, code);
}

void KyDbDimension::SetDimVarDouble(int code, double value) {
  setOverride(*this, code, kRealCode, qvVariableNode(value));
}

// A value that doesn't survive 16 bits is dropped without notice: 40000 turns into -25536,
// differs, and a former override stays.
void KyDbDimension::SetDimVarInt(int code, int32_t value) {
  // An override has 16 bits, as the style's variables do.
  if (value == static_cast<int16_t>(value)) setOverride(*this, code, kShortCode, qvVariableNode(value));
}

void KyDbDimension::SetDimVarObjectId(int code, KyDbObjectId value) {
  // A handle of another drawing would name a stranger.
  if (database() && KrxDbgUtils::getObjectDatabase(value) != database()) value.setNull();
  setOverride(*this, code, kHandleInDataCode, qvVariableNode(QvDim::handleOf(value)));
  // Without a drawing the handle leads nowhere, so the id itself is kept for overridingRecord to
  // find.
  if (!database()) data().overridingRecords.emplace_back(value);
}

void KyDbDimension::SetDimVarString(int code, const QvStringA& value) {
  setOverride(*this, code, kTextCode, qvVariableNode(value));
}

QvDimensionVariables& KyDbDimension::texts() const {
  if (!data().texts) data().texts = std::make_unique<QvDimensionVariables>();
  return *data().texts;
}

KyCmColor KyDbDimension::variable(int code, KyCmColor QvDimensionVariables::*) const {
  KyCmColor color;
  color.setColorIndex(static_cast<uint16_t>(GetDimVarInt(code)));
  return color;
}

const char* KyDbDimension::variable(int code, QvStringA QvDimensionVariables::*lent) const {
  // The text is parked in the dimension so that the pointer outlives this call. It is good until
  // the same variable is read again.
  return (texts().*lent = GetDimVarString(code)).c_str();
}

KyDbObjectId KyDbDimension::findArrowBlock(QvStringA name, QvStringA QvDimensionVariables::*pending) {
  assertWriteEnabled();
  const KyDbObjectId block =
      database() ? KrxDbgUtils::getSymbolTableRecordId(database()->blockTableId(), name) : KyDbObjectId();
  // A name that was found isn't pending any more and is stored as empty. One that wasn't is kept
  // for resolvePendingNames, and the store isn't made just to hold an empty text.
  if (!block.isNull()) name.clear();
  if (data().texts || !name.empty()) texts().*pending = std::move(name);
  return block;
}

void KyDbDimension::resolvePendingNames() {
  // The setters below count as changes and would mark the picture out of date right after
  // recomputeDimBlock made it, so the old flag is put back at the end.
  const Scoped asItIs(data().isPending, data().isPending);
#define KY_BLOCK_NAME(name) \
  if (*getDim##name()) setDim##name(getDim##name());
  KY_DIMENSION_VARIABLES(KY_NO_VARIABLE, KY_BLOCK_NAME)
#undef KY_BLOCK_NAME
}

// The block.

void KyDbDimension::setDimBlockId(const KyDbObjectId& block) {
  store(data().dimBlockId, QvKeptId(block));
  // The private drawing is let go unless the new block comes from it.
  if (KrxDbgUtils::getObjectDatabase(block) != data().privateDatabase.get()) data().privateDatabase.reset();
  // Modules for other formats read their files through the setters.
  if (getArxData().readingFile) return QvDim::claimBlock(data());
  // A block named by a caller may show in other places, so the dimension doesn't treat it as its
  // own.
  QvDim::shareBlock(block);
}

void KyDbDimension::SetInnerFileListId(std::vector<KyDbObjectId> ids) {
  if (ids.size() != 2) return;
  data().dimBlockId = QvKeptId(ids[0]);
  data().dimensionStyle = QvKeptId(ids[1]);
  QvDim::claimBlock(data());
}

ErrorStatus KyDbDimension::recomputeDimBlock(bool forceUpdate, bool cloneBlock) {
  // Found out before write access is asked for, since a call that changes nothing takes it as
  // kChangeUnmarked.
  const bool changes = forceUpdate || cloneBlock || data().needsBlock(database());
  if (!changes) {
    assertWriteEnabledEx(KyDb::kChangeUnmarked, false);
  } else {
    assertWriteEnabled(true, true, true, true, false);
  }
  if (cloneBlock) return takeCopyOfBlock();
  const ErrorStatus status = data().updateDimBlock(database(), this, forceUpdate);
  if (status == Kyad::eOk && database()) resolvePendingNames();
  return status;
}

ErrorStatus KyDbDimension::takeCopyOfBlock() {
  const KyDbObjectId copy = KrxDbgUtils::cloneBlockRecord(dimBlockId(), nullptr);
  if (!copy.isValid()) return Kyad::eInvalidInput;
  data().dimBlockId = QvKeptId(copy);
  QvDim::claimBlock(data());
  SetUpDimBlock(false);
  return Kyad::eOk;
}

// Clears stylesSeen too, so the picture no longer counts as made for a look.
void KyDbDimension::SetUpDimBlock(bool isPending) {
  data().isPending = isPending;
  data().stylesSeen.reset();
}

// Any change leaves the block out of date. Operations that move the block along with the dimension take
// `isPending` back afterwards. A picture that was made for a look is outdated even then: no edit of a style
// has the number 0.
void KyDbDimension::modified(const KyDbObject*) {
  data().isPending = true;
  if (data().stylesSeen) data().stylesSeen = 0;
}

void KyDbDimension::updatePicture() const {
  data().updateForLook(database(), const_cast<KyDbDimension&>(*this));
}

bool KyDbDimension::worldDraw(KyGiWorldDraw* draw) {
  updatePicture();
  if (dimBlockId().isNull()) return true;
  // These guards are declared out here so that they last until the block is drawn. Inside the
  // branch they would be undone before that.
  std::optional<KyGiSubEntityTraitsImpNoTratisDatabase> unresolved;
  std::optional<QvSubEntityIdPush> inPath;
  std::optional<QvPointsAsDots> withDots;  // those at what it measures are no signs of their own
  if (KyGiSubEntityTraitsImp* traits = draw->getSubEntityTraitsImp()) {
    if (!database()) unresolved.emplace(traits);
    inPath.emplace(traits, objectId());
    withDots.emplace(traits);
    noteStyles(*traits);
  }
  const KyGeMatrix3d transform = blockTransform();
  return QvPlacedBlock(*this).worldDrawImp(draw, &transform);
}

KyDbObjectId KyDbDimension::styleInUse() const {
  // A dimension without a style goes by the current one of its drawing; outside a drawing the id
  // stays null.
  return dimensionStyle().isNull() && database() ? database()->dimstyle() : dimensionStyle();
}

void KyDbDimension::noteStyles(KyGiSubEntityTraitsImp& traits) const {
  if (!data().stylesSeen || !database()) return;
  traits.noteRead(styleInUse());
  // Here a new current style changes the picture as well, so the record of the system variables is
  // noted too.
  if (dimensionStyle().isNull()) traits.noteRead(database()->GetInteriorData()->sysVarUndoObjectId());
}

ErrorStatus KyDbDimension::explode(QvNewEntities& entities) const {
  updatePicture();
  // A missing block is no failure here and adds no entities, whereas getGeomExtents reports
  // eInvalidInput for it.
  return dimBlockId().isNull() ? Kyad::eOk : QvPlacedBlock(*this).explode(entities);
}

ErrorStatus KyDbDimension::getGeomExtents(KyDbExtents& extents, bool) const {
  if (database()) QvBoxSources::noteRead(database()->dimStyleTableId());
  updatePicture();
  return dimBlockId().isNull() ? Kyad::eInvalidInput : QvPlacedBlock(*this).getGeomExtents(extents, true);
}

KgeBox2d KyDbDimension::boxOfShape(const KyGeMatrix2d& toPlane) const {
  updatePicture();
  return dimBlockId().isNull() ? KgeBox2d() : QvPlacedBlock(*this).wholeBox(toPlane);
}

// Copies and files.

KyDbObject* KyDbDimension::clone() const {
  auto* copy = static_cast<KyDbDimension*>(KyDbEntity::clone());
  if (!copy) return nullptr;
  QvDim::eachHandleOverride(*this, [&](const resbuf& handle) {
    copy->data().overridingRecords.emplace_back(overridingRecord(handle.value.string));
  });
  if (data().privateDatabase || dimBlockId().isNull()) return copy;
  // The source and its copies hold the same flag. If it has been set by the time a copy joins a
  // drawing, joinedDrawing gives up the block, which may no longer show what was copied.
  if (!data().isRefilled) data().isRefilled = std::make_shared<bool>(false);
  copy->data().isRefilled = data().isRefilled;
  copy->data().dimBlockId = data().dimBlockId;
  copy->data().isPending = data().isPending;
  copy->data().stylesSeen = data().stylesSeen;
  copy->data().hasNewChordPoint = data().hasNewChordPoint;
  return copy;
}

ErrorStatus KyDbDimension::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  const ErrorStatus status = KyDbEntity::deepClone(clone, mapping);
  KyDbDimension* copy = status == Kyad::eOk ? cast(clone) : nullptr;
  if (!copy || copy->dimBlockId().isNull()) return status;
  // Within one drawing both dimensions may now name the same block, so ownedBlock must not give it
  // to either.
  if (copy->database() == database()) QvDim::shareBlock(dimBlockId());
  copy->finishCopy(*this, &mapping);
  return status;
}

void KyDbDimension::finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping*) {
  SetUpDimBlock(static_cast<const KyDbDimension&>(source).data().needsBlock(source.database()));
}

void KyDbDimension::keepLooks(const KyDbEntity& source, const KyDbCloneIdMapping& mapping) {
  const QvDim::StyleInUse style{static_cast<const KyDbDimension&>(source).styleInUse(), &mapping};
  if (!data().hasLayout() || !data().needsBlock(database())) return;
  // The picture is made here only if it is still due and the style in the new drawing is set up
  // otherwise. It is then drawn with the source's style, which `style` carries together with the
  // id mapping.
  if (!QvDim::isSetUpOtherwise(*this, style, styleInUse())) return;
  // Whoever copies may have switched these off for the copies.
  const SwitchGuard<&ArxData::defaultsOnAdd, true> withSettings;
  const SwitchGuard<&ArxData::alignTexts, true> aligned;
  data().fillBlock(database(), *this, false, style);
}

std::vector<KyDbObjectId> KyDbDimension::furtherReferences() const {
  const auto* style = peekLive<KyDbDimStyleTableRecord>(styleInUse());
  // A finished picture, or a kind without layout, needs none of these records. A picture that is
  // due will be rebuilt after the copy and then needs the text style and the arrow blocks.
  if (!style || !data().hasLayout() || !data().needsBlock(database())) return {};
  return {style->dimtxsty(), style->dimblk(), style->dimblk1(), style->dimblk2()};
}

void KyDbDimension::joinedDrawing() {
  const bool takesSettings = getArxData().defaultsOnAdd;
  if (takesSettings && dimensionStyle().isNull()) data().dimensionStyle = QvKeptId(database()->dimstyle());
  // Taken out at once, so a second call doesn't judge the block again and later refills don't
  // concern this dimension.
  const auto isRefilled = std::exchange(data().isRefilled, nullptr);
  if (!isRefilled || KrxDbgUtils::getObjectDatabase(dimBlockId()) != database()) return;
  // A refilled block is dropped; an untouched one is used by source and copy alike, so it becomes
  // shared.
  if (*isRefilled) {
    data().dimBlockId = {};
  } else {
    QvDim::shareBlock(dimBlockId());
  }
}

void KyDbDimension::erased(const KyDbObject*, bool erasing) { QvDim::eraseOwnedBlock(data(), erasing); }

void KyDbDimension::objectClose(const KyDbObject* object) {
  KyDbEntity::objectClose(object);
  // Setters called during reading have marked the picture as pending, but the file brought a
  // finished one.
  if (getArxData().readingFile && isWriteEnabled()) SetUpDimBlock(false);
}

void KyDbDimension::blockField(QvFields& f) {
  const KyDb::FilerType type = f.filer().filerType();
  // A deep copy takes only a lasting picture along. Others went by the styles of this drawing, and the copy
  // may come into one with other styles.
  const bool isKept = !data().hasLayout() || (!data().isPending && !data().stylesSeen);
  const bool isCarried =
      type == KyDb::kUndoFiler || type == KyDb::kShareFiler || (type == KyDb::kReferencesFiler && isKept);
  KyDbObjectId block = isCarried && !data().privateDatabase ? dimBlockId() : KyDbObjectId();
  // Filed as a null id even when no block is carried, so writing and reading stay in step.
  f.ObjectId(block);
  if (!f.reading()) return;
  if (type == KyDb::kUndoFiler && data().hasLayout()) {
    data().isPending = true;
    // A dimension with a block of its own keeps and refills that. The recorded one is the same, or was given
    // up for it.
    if (QvDim::ownedBlock(data())) return;
  }
  // What comes from a collaborator comes with a finished picture.
  if (type == KyDb::kShareFiler) SetUpDimBlock(false);
  if (data().privateDatabase) block.setNull();
  data().dimBlockId = QvKeptId(block);
  const bool isOfItsDrawing = database() && KrxDbgUtils::getObjectDatabase(block) == database();
  if (!isOfItsDrawing || data().dimBlockId == data().ownBlock) return;
  // The block that comes with a copy shows nothing else.
  if (type == KyDb::kReferencesFiler) return QvDim::claimBlock(data());
  QvDim::shareBlock(block);
}

KyDbObjectId KyDbDimension::overridingRecord(const QvStringA& handle) const {
  // The kept ids come first: they work without a database and for records of another drawing.
  for (const QvKeptId record : data().overridingRecords) {
    if (QvDim::handleOf(record.id()) == handle) return record.id();
  }
  return QvDim::idOfHandle(handle, database());
}

// Some overrides name objects by their handles, which mean nothing in another drawing. So a copy carries the
// ids of those objects too: these lead to the copied objects, whose handles then replace the old ones.
void KyDbDimension::overridingRecordFields(QvFields& f) {
  // The new list is built beside the old one, because overridingRecord still searches the old one
  // during the loop. In reading, the overrides must be in place already, as the loop files one id
  // for each handle among them.
  std::vector<QvKeptId> records;
  QvDim::eachHandleOverride(*this, [&](resbuf& handle) {
    KyDbObjectId record = overridingRecord(handle.value.string);
    f.ObjectId(record);
    records.emplace_back(record);
    if (f.reading()) QvDim::replaceText(handle, QvDim::handleOf(record).c_str());
  });
  if (f.reading()) data().overridingRecords = std::move(records);
}

void KyDbDimension::fields(QvFields& f) {
  KyDbDimensionImp& own = data();
  // Drawing files keep the ids of block and style in a list of their own, see `GetInnerFileListId`.
  const bool hasReferences = f.filer().filerType() != KyDb::kFileFiler;
  // One sequence serves for reading and writing, so the order of the calls below is the file
  // format. The locals stand in for fields that are kept in another form, and go back into them
  // after the last read.
  KyGePoint3d textPosition = own.textPosition();
  int8_t textFlags = own.usesDefaultTextPosition ? kAtDefault : 0;
  if (own.textPlace && isOrigin(textPosition)) textFlags |= kAtOrigin;
  KyDbObjectId style = dimensionStyle();
  // A dimension without a style goes by the drawing's current one. Its copy names that style, since it may
  // come into a drawing with another current one.
  const bool isCopied =
      f.filer().filerType() == KyDb::kCopyFiler || f.filer().filerType() == KyDb::kReferencesFiler;
  if (isCopied && !f.reading() && style.isNull() && database() && own.hasLayout())
    style = database()->dimstyle();
  KyGeScale3d scale = own.dimBlockScale;

  f.Point3d(textPosition);
  smallField(f, textFlags);
  own.singleField(f, own.elevation);
  f.String(own.dimensionText);
  own.singleField(f, own.textRotation);
  if (hasReferences) f.ObjectId(style);
  smallField(f, own.textAttachment);
  smallField(f, own.textLineSpacingStyle);
  own.singleField(f, own.textLineSpacingFactor);
  own.singleField(f, own.horizontalRotation);
  if (hasReferences) blockField(f);
  f.Point3d(own.dimBlockPosition);
  own.singleField(f, own.dimBlockRotation);
  f.Scale3d(scale);
  own.kindFields(f);
  if (f.filer().filerType() == KyDb::kReferencesFiler) overridingRecordFields(f);
  if (!f.reading()) return;
  // Flags 1 and 3 mean the default position, 0 and 2 a chosen one. The place is judged apart from
  // that: (0, 0, 0) is none with flags 0 or 1 and a real place with 2 or 3.
  own.usesDefaultTextPosition = (textFlags & ~kAtOrigin) == kAtDefault;
  const bool isPlaced = !isOrigin(textPosition) || (textFlags & kAtOrigin);
  own.textPlace = isPlaced ? std::optional(textPosition) : std::nullopt;
  own.dimensionStyle = QvKeptId(style);
  own.dimBlockScale = scale;
}
