/*
 * Holds a block's place in the world as position, turn, factors and normal, and derives the
 * transform from them and the block's base point. Attributes carry world coordinates of their own,
 * so moving, turning and mirroring change the place first and then send the same change through
 * the attributes; setBlockTransform alone leaves them where they are. Boxes and grips are worked
 * out on demand. The clip is no member: it hangs in a dictionary below the extension dictionary
 * and is looked up when asked for.
 */
#include "entities/blocks/block_reference.h"

#include <cmath>
#include <numbers>
#include <optional>

#include "database/drawing/drawing_copy.h"
#include "database/objects/dictionary_entry.h"
#include "database/runtime/engine_switches.h"
#include "database/tables/block_record.h"
#include "database/tables/box_sources.h"
#include "database/tables/live_entities.h"
#include "display/shapes/clip_filter.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/texts/attribute.h"
#include "geometry/basics/plane_matrices.h"

using Kyad::ErrorStatus;

namespace {

constexpr const char* kSortMark = "QvWebSortDrawEntity";
constexpr const char* kOtherBlockName = "_TzBlockName";
constexpr double kPi = std::numbers::pi;

// In the order in which getGripPoints hands the box's points out; moveGripPointsAt gets the same
// numbers back.
enum BoxGrip { kLowerCorner, kUpperCorner, kCenter };
bool hasBoxGrips() { return Qv::GetArxDataFlag() & 1; }

double angleOf(const KyGeVector3d& direction) {
  return direction.angleTo(KyGeVector3d::kXAxis, -KyGeVector3d::kZAxis);
}

ErrorStatus transformBox(KyDbExtents box, const KyGeMatrix3d& transform, KyDbExtents& extents) {
  if (!box.transformBy(transform)) return Kyad::eUnsupported;
  extents = box;
  return Kyad::eOk;
}

// A turn leaves a rounding in the factors. This takes it out of those that have few digits, such as 1 or 2.5.
double withoutRounding(double factor) {
  constexpr double kRounding = 1e-14;
  // A float keeps about seven digits, so 2.5 with an error of 4e-16 goes back to 2.5, while 0.1
  // differs from its float by more than 1e-9 and stays as it is.
  const double single = static_cast<float>(factor);
  return std::abs(factor - single) < kRounding * std::abs(single) ? single : factor;
}

// Whether the matrix is a turn and two factors, as far as x and y go.
bool keepsRightAngles(const KyGeMatrix3d& transform) {
  constexpr double kNoSlant = 1e-9;
  KyGePoint2d origin;
  KyGeVector2d x, y;
  transform.convertToLocalXYPlane().getCoordSystem(origin, x, y);
  // With the lengths in the bound, the test is one of the angle alone, whatever the factors. A
  // zero axis fails the test for area.
  const double area = x.length() * y.length();
  return std::isfinite(area + origin.x + origin.y) && area > 0 &&
         std::abs(x.dotProduct(y)) <= kNoSlant * area;
}

void takeOver(const KyDbAttributeDefinition& definition, KyDbAttribute& attribute) {
  attribute.setVisibility(definition.visibility());
  attribute.setColor(definition.color());
  attribute.setLayer(definition.layerId());
  copyLettering(definition, attribute);
  if (!*definition.textStringConst()) attribute.setTextString(definition.tagConst());
  attribute.setTag(definition.tagConst());
  attribute.setInvisible(definition.isInvisible());
}

}  // namespace

const KyDbBlockTableRecord* KyDbBlockReference::block() const {
  return peekLive<KyDbBlockTableRecord>(block_);
}

KyGeMatrix3d KyDbBlockReference::blockTransform(bool flat) const {
  const KyDbBlockTableRecord* shown = block();
  KyGePoint3d base = shown ? shown->origin() : KyGePoint3d(), position = position_;
  if (flat) base.z = position.z = 0;

  const KyGeVector3d up = normal();
  const bool isPlain = up.x == 0 && up.y == 0 && up.z == 1;
  KyGeMatrix3d turn = KyGeMatrix3d::rotation(rotation_, up);
  // Puts the block into its tilted plane first, then turns it about the normal.
  if (!isPlain) turn = kgeMatrixProduct3d(turn, KyGeMatrix3d::planeToWorld(up));
  KyGeMatrix3d transform(turn.getCsXAxis().asVector() * scale_.sx, turn.getCsYAxis().asVector() * scale_.sy,
                         turn.getCsZAxis().asVector() * scale_.sz, position);
  // Makes the base point land on the position. With base (2,0), position (10,5), factor 3 and no
  // turn, the shift is (10,5) - (6,0) = (4,5), and the base goes to (6,0) + (4,5) = (10,5).
  if (base != KyGePoint3d::kOrigin)
    transform.setTranslation(position.asVector() - transform * base.asVector());
  return transform;
}

ErrorStatus KyDbBlockReference::setBlockTransform(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  // Refused before anything changes. A slanted matrix can't be written as a turn and two factors.
  if (!keepsRightAngles(transform)) return Kyad::eInvalidInput;
  // No tilted plane shows what the matrix does.
  if (!is2d()) setNormal(KyGeVector3d::kZAxis);
  position_ = transform * (block() ? block()->origin() : KyGePoint3d());
  // x gets a positive factor, so a mirroring shows in the sign of y.
  takeAxes(transform, 1);
  scale_.sz = 1;
  return Kyad::eOk;
}

// Splits a matrix into turn and factors within the plane of the current normal, which must be set
// before. The x axis must not come out with zero length, as its length is a divisor; sz is left to
// the caller.
void KyDbBlockReference::takeAxes(const KyGeMatrix3d& transform, double signOfX) {
  KyGePoint2d origin;
  KyGeVector2d x, y;
  kgeMatrixProduct3d(KyGeMatrix3d::worldToPlane(normal()), transform)
      .convertToLocalXYPlane()
      .getCoordSystem(origin, x, y);
  // The sign picks between two equal descriptions. For x = (-2,0) and y = (0,3), a negative sign
  // gives no turn and the factors -2 and 3; a positive one gives half a turn and the factors 2 and
  // -3.
  const double factor = std::copysign(x.length(), signOfX);
  rotation_ = (x / factor).angle();
  scale_.set(withoutRounding(factor), withoutRounding(x.crossProduct(y) / factor), scale_.sz);
}

// Looks only at where the x axis goes, so it takes the matrix for a turn about z with one factor
// for all directions. A mirroring doesn't show in the result; placeBy adds it.
void KyDbBlockReference::follow(const KyGeMatrix3d& transform) {
  const KyGeVector3d xAxis = transform * KyGeVector3d::kXAxis;
  const double turn = angleOf(xAxis * 10);
  position_.transformBy(transform);
  // Seen from below, a turn runs the other way.
  rotation_ += kgeFacesDown(normal()) ? -turn : turn;
  scale_ *= withoutRounding(xAxis.length());
}

ErrorStatus KyDbBlockReference::transformBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  follow(transform);
  changeAttributes([&](KyDbAttribute& attribute) { attribute.transformBy(transform); });
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::placeBy(const KyGeMatrix3d& transform) {
  assertWriteEnabled();
  const KyGeMatrix3d wanted = kgeMatrixProduct3d(transform, blockTransform(false));
  const bool mirrors = kgeMirrorsPlane(transform);
  // takeAxes divides by the length of the x axis; a matrix that leaves none of it in the plane
  // goes the simpler way below.
  if (is2d() && std::hypot(wanted(0, 0), wanted(1, 0)) > 0) {
    position_.transformBy(transform);
    // Mirrored in y and turned round, a block looks as if it were mirrored in x: it turns by less than that.
    takeAxes(wanted, mirrors && transform(0, 0) < 0 ? -scale_.sx : scale_.sx);
    scale_.sz *= withoutRounding((transform * KyGeVector3d::kZAxis).length());
  } else {
    follow(transform);
    if (mirrors) scale_ *= KyGeScale3d(1, -1, 1);
  }
  changeAttributes([&](KyDbAttribute& attribute) { qvPlaceCopy(attribute, transform); });
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  assertWriteEnabled();
  if (first == second) return Kyad::eInvalidInput;
  position_.transformBy(KyGeMatrix3d::mirroring(first, second));
  // The mirrored block is shown from behind: the normal flips and the factors keep their signs.
  // This comes before the turn, whose rule is chosen by the new normal.
  setNormal({normal().x, normal().y, -normal().z});
  // The line is read upwards, so both orders of the points give one axis. For a level line they
  // differ by pi, which the doubling makes a full turn.
  const double axis = angleOf(second.y < first.y ? first - second : second - first);
  // With the normal now down and an upright line, axis is pi/2 and nothing is added, since the
  // plane's own x axis already points to the left. A level line adds pi.
  rotation_ += normal().z == -1 ? 2 * (kPi / 2 - axis) : 2 * (axis + kPi / 2);
  changeAttributes([&](KyDbAttribute& attribute) { attribute.Mirror(first, second); });
  return Kyad::eOk;
}

// Boxes.

ErrorStatus KyDbBlockReference::getGeomExtents(KyDbExtents& extents, bool useCache) const {
  const KyDbBlockTableRecord* shown = block();
  if (!shown) QvBoxSources::noteRead(block_);  // it may come back
  KyDbExtents box;
  const ErrorStatus status = shown ? shown->getGeomExtents(box, useCache) : Kyad::eUnsupported;
  return status == Kyad::eOk ? transformBox(box, blockTransform(false), extents) : status;
}

KgeBox2d KyDbBlockReference::boxOfShape(const KyGeMatrix2d& toPlane) const {
  KgeBox2d box;
  // The block goes into the world first and then into the plane; attributes are in the world
  // already and need toPlane alone.
  if (const KyDbBlockTableRecord* shown = block())
    box = kgeMapped(shown->wholeBox(), toPlane * blockTransform(false).convertToLocalXYPlane());
  attributes_.each([&](const KyDbEntity& entity) {
    const auto& attribute = static_cast<const KyDbAttribute&>(entity);
    if (!attribute.isInvisible() && attribute.visibility() == KyDb::kVisible)
      box.add(attribute.wholeBox(toPlane));
  });
  return box;
}

ErrorStatus KyDbBlockReference::geomExtentsBestFit(KyDbExtents& extents, const KyGeMatrix3d& transform,
                                                   bool useCache) const {
  KyDbExtents box;
  const ErrorStatus status = getGeomExtents(box, useCache);
  return status == Kyad::eOk ? transformBox(box, transform, extents) : status;
}

ErrorStatus KyDbBlockReference::getGeomExtentsImp(KyDbExtents& extents, bool quick) const {
  constexpr int32_t kMostForQuick = 300;
  const KyDbBlockTableRecord* shown = block();
  if (shown && shown->isFromExternalReference()) return Kyad::eInvalidInput;
  if (!shown || (quick && shown->blockImp()->Count() > kMostForQuick)) return Kyad::eUnsupported;
  std::optional<KyDbExtents> all;
  for (const KyDbEntity& entity : QvLiveEntities(shown)) {
    // A reference inside its own block would ask for its own box here; the box then covers what
    // came before it.
    if (&entity == this) break;
    KyDbExtents own;
    if (KyDbAttributeDefinition::cast(&entity) || entity.visibility() != KyDb::kVisible) continue;
    if (entity.getGeomExtents(own, true) == Kyad::eOk) qvJoin(all, own);
  }
  return all ? transformBox(*all, blockTransform(false), extents) : Kyad::eUnsupported;
}

// Grips.

std::vector<KyDbAttribute*> KyDbBlockReference::attributesWithGrips() const {
  std::vector<KyDbAttribute*> shown;
  attributes_.each([&shown](KyDbEntity& entity) {
    auto& attribute = static_cast<KyDbAttribute&>(entity);
    if (!attribute.isInvisible() && *attribute.textStringConst()) shown.push_back(&attribute);
  });
  return shown;
}

ErrorStatus KyDbBlockReference::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  if (hasBoxGrips()) {
    KyDbExtents box;
    if (getGeomExtents(box) != Kyad::eOk) return Kyad::eOk;
    const KyGePoint3d min = box.minPoint(), max = box.maxPoint();
    for (const KyGePoint3d& grip : {min, max, min + (max - min) / 2}) points.append(grip);
    return Kyad::eOk;
  }
  // The caller's list may already hold points. A failure takes back only what was added here.
  const int32_t before = points.length();
  points.append(position_);
  for (const KyDbAttribute* attribute : attributesWithGrips()) {
    QvPointArray own;
    attribute->gripPoints(own);
    if (own.isEmpty()) {
      points.setLogicalLength(before);
      return Kyad::eUnsupported;
    }
    points.append(own[0]);
  }
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  assertWriteEnabled();
  if (indices.isEmpty()) return Kyad::eOk;
  const int32_t grip = indices[0];
  if (hasBoxGrips()) {
    moveBoxGrip(grip, offset);
  } else if (grip == 0) {
    moveWithAttributes(offset);
  } else if (const auto shown = attributesWithGrips(); grip > 0 && grip <= std::ssize(shown)) {
    // Grip 0 of the attribute is the one that getGripPoints handed out.
    QvWritable<KyDbAttribute>(shown[grip - 1]->objectId())->moveGripPointsAt({0}, offset);
  }
  return Kyad::eOk;
}

void KyDbBlockReference::moveWithAttributes(const KyGeVector3d& offset) {
  position_ += offset;
  changeAttributes([&](KyDbAttribute& attribute) {
    attribute.setPosition(attribute.position() + offset);
    attribute.setAlignmentPoint(attribute.alignmentPoint() + offset);
  });
}

void KyDbBlockReference::moveBoxGrip(int32_t grip, const KyGeVector3d& offset) {
  KyDbExtents box;
  if (getGeomExtents(box) != Kyad::eOk) return;
  if (grip == kCenter) moveWithAttributes(offset);
  if (grip != kLowerCorner && grip != kUpperCorner) return;
  const KyGePoint3d moved = grip == kLowerCorner ? box.minPoint() : box.maxPoint();
  const KyGePoint3d fixed = grip == kLowerCorner ? box.maxPoint() : box.minPoint();
  // Only the distance from the fixed corner counts, not the direction: dragged from 10 to 15 away,
  // the whole reference grows by 1.5 about that corner. A length near zero would give no usable
  // factor.
  const double before = moved.distanceTo(fixed), after = (moved + offset).distanceTo(fixed);
  if (before > KyGe::kNoLength && after > KyGe::kNoLength)
    transformBy(KyGeMatrix3d::scaling(after / before, fixed));
}

ErrorStatus KyDbBlockReference::getOsnapPoints(int32_t mode, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                               const KyGeMatrix3d&, QvPointArray& points,
                                               QvIntegerArray&) const {
  if (mode == KyDb::kSnapInsertion) points.append(position_);
  return Kyad::eOk;
}

// Attributes.

void KyDbBlockReference::changeAttributes(const std::function<void(KyDbAttribute&)>& change) {
  attributes_.change([&change](KyDbEntity& attribute) { change(static_cast<KyDbAttribute&>(attribute)); });
}

// Null if there are no attributes; otherwise the caller owns the iterator.
KyDbObjectIterator* KyDbBlockReference::attributeIterator() const {
  return attributes_.ids().empty() ? nullptr : new KyDbObjectIterator(attributes_.ids());
}

ErrorStatus KyDbBlockReference::appendAttribute(KyDbAttribute* attribute) {
  assertWriteEnabled();
  return attributes_.add(attribute);
}

ErrorStatus KyDbBlockReference::createAttribute() {
  assertWriteEnabled();
  // Erased attributes don't stand in the way; live ones would be doubled.
  if (!attributes_.liveIds().empty()) return Kyad::eAlreadyInDatabase;
  if (isNewObject()) return Kyad::eNotInDrawing;
  if (!block()) return Kyad::eNotOpened;
  const KyGeMatrix3d transform = blockTransform(false);
  // The list of entities turns round whenever the drawing is saved and opened, this order doesn't.
  for (const KyDbObjectId id : block()->blockImp()->getOrderDrawEntity()) appendAttributeEx(id, &transform);
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::appendAttributeEx(KyDbObjectId definitionId, const KyGeMatrix3d* transform) {
  const auto* definition = peekLive<KyDbAttributeDefinition>(definitionId);
  if (!definition) return Kyad::eNotOpened;
  if (!database()) return Kyad::eNotInDrawing;
  // The layer id is taken over as it is and means something only within one drawing.
  if (definition->database() != database()) return Kyad::eInvalidInput;
  const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute);
  takeOver(*definition, *attribute);
  if (transform) qvPlaceCopy(*attribute, *transform);
  const ErrorStatus status = appendAttribute(attribute.object());
  attribute->recordGraphicsModified(false);
  return status;
}

void KyDbBlockReference::eraseAllAttribute() {
  assertWriteEnabled();
  // Erased before the list is cleared: afterwards nothing here leads to the attributes.
  attributes_.change([](KyDbEntity& attribute) { attribute.erase(); });
  attributes_.clear();
}

ErrorStatus KyDbBlockReference::copyAttribute(KyDbBlockReference* target) const {
  // Copying onto itself would erase the attributes before they are copied.
  if (!target || target == this || !database() || !target->database()) return Kyad::eInvalidInput;
  target->eraseAllAttribute();
  return copyAtrributeImp(target) ? Kyad::eOk : Kyad::eInvalidInput;
}

bool KyDbBlockReference::copyAtrributeImp(KyDbBlockReference* target) const {
  KyDbDatabase* drawing = target->database() ? target->database() : database();
  if (!drawing || attributes_.liveIds().empty()) return false;
  qvCopyOwned(*this, *target, *drawing);
  if (drawing != database()) target->changeAttributes([](KyDbAttribute& copy) { qvBringAlong(copy); });
  return true;
}

bool KyDbBlockReference::deepCloneAttribute(KyDbBlockReference* target, KyDbCloneIdMapping& mapping) const {
  if (!target || !target->database() || attributes_.liveIds().empty()) return false;
  qvCopyOwned(*this, *target, *target->database(), &mapping);
  return true;
}

KyDbBlockReference* KyDbBlockReference::KoClone() const {
  return static_cast<KyDbBlockReference*>(qvCloneWithOwned(*this).release());
}

void KyDbBlockReference::SetInnerListId(std::vector<KyDbObjectId> ids) {
  // The entries are cast to KyDbAttribute without a check elsewhere, so nothing else may get in.
  attributes_.assign(std::move(ids), KyDbAttribute::desc());
}

// No dimension may refill the block from now on.
void KyDbBlockReference::objectClose(const KyDbObject* object) {
  KyDbEntity::objectClose(object);
  if (auto* shown = peekAs<KyDbBlockTableRecord>(block_))
    shown->blockImp()->dimensionUse.wasReferenced = true;
}

// The clip.

KyDbObjectId KyDbBlockReference::getSpatialFilter() const {
  const KyDbObjectId filters = qvFindEntry(extensionDictionary(), kFilters);
  const KyDbObjectId filter = qvFindEntry(filters, kSpatial);
  // An erased dictionary may still lead to its entries, so each step of the way is checked.
  const bool isThere = !extensionDictionary().isObjectEraseSataus() && !filters.isObjectEraseSataus();
  return isThere && peekLive<KyDbSpatialFilter>(filter) ? filter : KyDbObjectId();
}

KyDbObjectId KyDbBlockReference::makeFilterDictionary() {
  if (createExtensionDictionary() != Kyad::eOk) return {};
  reFindsFilter_ = true;
  // An erased extension dictionary has to come back first, or getSpatialFilter would go on
  // answering null.
  return qvFindOrAddEntry<KyDbDictionary>(qvRevive(extensionDictionary()), kFilters);
}

KyDbObjectId KyDbBlockReference::createSpatialFilter() {
  const KyDbObjectId filter = getSpatialFilter();
  return filter.isNull() ? qvFindOrAddEntry<KyDbSpatialFilter>(makeFilterDictionary(), kSpatial) : filter;
}

bool KyDbBlockReference::addSpatialFilter(std::unique_ptr<KyDbObject> filter) {
  const KyDbObjectId filters = makeFilterDictionary();
  // A live filter in this place isn't replaced. If the new one is turned down here, it is freed
  // with its pointer.
  return qvFindEntry(filters, kSpatial).isObjectEraseSataus() &&
         !qvAddEntry(filters, kSpatial, std::move(filter)).isNull();
}

bool KyDbBlockReference::copySpatialFilter(const KyDbBlockReference* other) {
  assertWriteEnabled();
  return other && copySpatialFilter(other->getSpatialFilter());
}

bool KyDbBlockReference::copySpatialFilter(KyDbObjectId filterId) {
  const auto* filter = peekLive<KyDbSpatialFilter>(filterId);
  // Also false if this reference has a clip already, by which handOnClip knows that it must
  // narrow. The clone keeps later changes away from the other's filter.
  return filter && getSpatialFilter().isNull() &&
         addSpatialFilter(std::unique_ptr<KyDbObject>(filter->clone()));
}

void KyDbBlockReference::finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping*) {
  copySpatialFilter(static_cast<const KyDbBlockReference&>(source).getSpatialFilter());
}

void KyDbBlockReference::getKyDbSpatialFilterBoundary(KyArray<KyGePoint2d>& points, bool& inverted) const {
  const auto* filter = peekAs<KyDbSpatialFilter>(getSpatialFilter());
  inverted = filter && filter->isFilterInverted();
  // The points stay untouched then, so a caller has to pass them empty to tell.
  if (!filter) return;
  // Reads from right to left: out of the clip's own coordinates, then into the block's. handOnClip
  // adds its step on the left for that reason.
  const KyGeMatrix2d intoBlock =
      kgeMatrixProduct3d(filter->inverseblockmat(), inverseInPlane(filter->clipboundmat()))
          .convertToLocalXYPlane();
  points = filter->getSpatialFilterImp()->outline();
  for (KyGePoint2d& point : points) point.transformBy(intoBlock);
}

ErrorStatus KyDbBlockReference::setReFindFilter(bool on) {
  reFindsFilter_ = on;
  return Kyad::eOk;
}

// Marks in the extended data.

bool KyDbBlockReference::isSortDrawEntity() const { return isHaveExData(kSortMark); }

void KyDbBlockReference::setSortDrawEntity(bool on) {
  if (on) {
    // Only the name is asked for later, so the value 1 doesn't matter; the 0 ends the list of
    // arguments.
    setXData(QvResbufChain(Qv::kyutBuildList(kApplicationCode, kSortMark, kLongCode, 1, 0)).get());
  } else if (isSortDrawEntity()) {
    delXData(kSortMark);
  }
}

QvStringA KyDbBlockReference::getTzBlockName() const {
  const resbuf* application = getConstXData(kOtherBlockName);
  const resbuf* name = application ? application->next : nullptr;
  // The first entry is the application's name, the text follows. Anything else there reads as an
  // empty name.
  return name && name->type == kTextCode ? name->value.string : "";
}

void KyDbBlockReference::setTzBlockName(const QvStringA& name) {
  if (name.empty()) {
    delXData(kOtherBlockName);
  } else {
    setXData(QvResbufChain(Qv::kyutBuildList(kApplicationCode, kOtherBlockName, kTextCode, name.c_str(), 0))
                 .get());
  }
}

void KyDbBlockReference::fields(QvFields& f) {
  // The same calls read and write, so their order is the stored format.
  f.Point3d(position_);
  f.Scale3d(scale_);
  f.Real(rotation_);
  // Files keep block and attributes apart.
  if (f.filer().filerType() != KyDb::kFileFiler) {
    f.HardPointerId(block_);
  } else if (f.reading()) {
    attributes_.clear();
  }
  attributes_.fields(f);
}
