#include <cmath>
#include <optional>
#include <string>
#include <utility>

#include "database/drawing/guards.h"
#include "database/objects/dictionary.h"
#include "database/tables/block_record.h"
#include "database/tables/box_measurement.h"
#include "database/tables/live_entities.h"
#include "dimension/dimension.h"
#include "display/shapes/clip_filter.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/curves/curve.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "entities/extensions/proxy_entity.h"
#include "entities/figures/multiline.h"
#include "entities/polylines/polyline.h"
#include "entities/texts/attribute.h"
#include "foundation/log.h"

// Taking a block reference apart, and intersecting it by its pieces.

using Kyad::ErrorStatus;

namespace {

using Piece = std::unique_ptr<KyDbEntity>;

Piece textOf(const KyDbAttribute& attribute) {
  auto text = std::make_unique<KyDbText>();
  text->setLayer(attribute.layerId());
  text->setColor(attribute.color());
  text->setVisibility(attribute.visibility());
  text->setNormal(attribute.normal());
  copyLettering(attribute, *text);
  text->mirrorInX(attribute.isMirroredInX());
  text->mirrorInY(attribute.isMirroredInY());
  return text;
}

bool isCurveOrReference(const KyDbEntity& entity) {
  return entity.isA() == KyDbBlockReference::desc() || KyDbCurve::cast(&entity);
}

// Rays and construction lines in a block meet nothing.
bool canCross(const KyDbEntity& entity) {
  return isCurveOrReference(entity) && !KyDbRay::cast(&entity) && !KyDbXline::cast(&entity);
}

// In x and y, by more than `margin`.
bool overlap(const KyDbExtents& a, const KyDbExtents& b, double margin = 0) {
  const KyGeVector3d aPastB = a.maxPoint() - b.minPoint(), bPastA = b.maxPoint() - a.minPoint();
  return aPastB.x > margin && aPastB.y > margin && bPastA.x > margin && bPastA.y > margin;
}

}  // namespace

// Makes the pieces of one reference.
class KyDbBlockReference::Pieces {
 public:
  using Wanted = std::function<bool(const KyDbEntity& source)>;
  // The source is null for the text of an attribute. False ends the walk.
  using Take = std::function<bool(Piece piece, const KyDbEntity* source)>;

  // With `applyClip`, `walk` leaves out what the clip hides.
  explicit Pieces(const KyDbBlockReference& reference, bool applyClip = false)
      : reference_(reference),
        transform_(reference.blockTransform(false)),
        clip_(applyClip ? reference.InitFilter(transform_) : nullptr) {}

  const KyGeMatrix3d& transform() const { return transform_; }

  static bool becomesPiece(const KyDbEntity& source) {
    return source.visibility() == KyDb::kVisible && source.isA() != KyDbAttributeDefinition::desc() &&
           source.isA() != KyDbMline::desc();
  }

  void walk(const Wanted& isWanted, bool withAttributes, const Take& take) const {
    for (const KyDbEntity& source : QvLiveEntities(reference_.block())) {
      if (!becomesPiece(source) || !isWanted(source)) continue;
      if (clip_ && !clip_->TestEntity(&source, transform_, false)) continue;
      Piece piece = place(qvCloneWithOwned(source), source);
      if (piece && !take(std::move(piece), &source)) return;
    }
    bool goesOn = withAttributes;
    reference_.attributes_.each([&](const KyDbEntity& entity) {
      const auto& attribute = static_cast<const KyDbAttribute&>(entity);
      if (goesOn && !attribute.isInvisible()) goesOn = take(textOf(attribute), nullptr);
    });
  }

  // Carries a copy of an entity of the block into the world. Null when it can't go there.
  Piece place(Piece copy, const KyDbEntity& source) const {
    if (!copy || move(*copy) != Kyad::eOk) return nullptr;
    // It would show the piece at its place in the block.
    copy->clearODDrawingOpenGLData();
    if (takesColorOfReference(source)) copy->setColor(reference_.color());
    if (auto* dimension = KyDbDimension::cast(copy.get())) {
      dimension->SetUpDimBlock(KyDbDimension::cast(&source)->getKyDbDimensionImp()->isPending);
    }
    return copy;
  }

 private:
  ErrorStatus move(KyDbEntity& copy) const {
    if (auto* nested = KyDbBlockReference::cast(&copy)) {
      return nested->transformByexplode(transform_, reference_.scaleFactors());
    }
    if (auto* dimension = KyDbDimension::cast(&copy)) return moveDimension(*dimension);
    if (auto* polyline = KyDbPolyline::cast(&copy)) fitWidthsAndBulges(*polyline);
    const auto* proxy = KyDbProxyEntity::cast(&copy);
    const auto* shownBy = proxy ? &proxy->getProxyEntityImp()->GetEnttityIds() : copy.getPreViewEntity();
    if (!shownBy) return copy.transformBy(transform_);
    for (const KyDbObjectId id : *shownBy) move(*QvWritable<KyDbEntity>(id));
    return Kyad::eOk;
  }

  // When it is laid out again, its text and arrowheads are as large as they were in the block.
  ErrorStatus moveDimension(KyDbDimension& dimension) const {
    const double scale = dimension.dimscale();
    if (scale > 1e-9) dimension.setDimscale(scale * std::abs(reference_.scaleFactors().sx));
    return dimension.transformByExplode(transform_);
  }

  // A polyline's own transform moves nothing but its vertices.
  void fitWidthsAndBulges(KyDbPolyline& polyline) const {
    polyline.sclaeWidth(std::abs(reference_.scaleFactors().sx));
    const bool isMirrored = kgeMirrorsPlane(transform_);
    if (!isMirrored) return;
    for (QvPolylineVertex& vertex : polyline.getKyDbPolylineImp()->changeVertices()) vertex.flipBulge();
  }

  bool takesColorOfReference(const KyDbEntity& source) const {
    const KyCmColor color = source.color();
    return color.isByBlock() || (color.isByLayer() && source.layerId() == source.database()->zeroLayerId());
  }

  const KyDbBlockReference& reference_;
  const KyGeMatrix3d transform_;
  const std::unique_ptr<QvFilter> clip_;
};

// One search for the points where another entity meets a reference. It leaves the drawing as it is.
class KyDbBlockReference::Crossings {
 public:
  using Meet = std::function<ErrorStatus(const KyDbEntity& piece, KyDbPointArray& points)>;

  // Without a box the other entity may be anywhere.
  Crossings(std::optional<KyDbExtents> otherBox, Meet meet) : otherBox_(otherBox), meet_(std::move(meet)) {}

  const KyDbPointArray& points() const { return points_; }
  bool gaveUp() const { return gaveUp_; }

  void search(const KyDbBlockReference& reference, bool isNested = false) {
    KyDbExtents box;
    if (reference.getGeomExtents(box) != Kyad::eOk || (otherBox_ && !overlap(box, *otherBox_))) return;
    const QvDescent descent(*reference.block());
    gaveUp_ |= descent.isTooDeep();
    if (!descent) return;
    const Pieces pieces(reference);
    int32_t met = 0;
    for (const KyDbEntity& source : QvLiveEntities(reference.block())) {
      gaveUp_ |= isNested && ++lookedAt_ > kMostNestedEntities;
      if (!gaveUp_ && meets(pieces, source)) ++met;
      if (gaveUp_ || met == kMostPieces) return;
    }
  }

 private:
  static constexpr int32_t kMostPieces = 100, kMostNestedEntities = 1'000'000;

  bool meets(const Pieces& pieces, const KyDbEntity& source) {
    if (!canCross(source) || !Pieces::becomesPiece(source) || isFarOff(source, pieces.transform()))
      return false;
    const Piece piece = pieces.place(Piece(static_cast<KyDbEntity*>(source.clone())), source);
    if (!piece) return false;
    const int32_t before = points_.length();
    KyDbExtents box;
    if (const auto* nested = KyDbBlockReference::cast(piece.get())) {
      search(*nested, true);
    } else if (!otherBox_ || (piece->getGeomExtents(box) == Kyad::eOk && overlap(box, *otherBox_))) {
      if (meet_(*piece, points_) != Kyad::eOk) points_.setLogicalLength(before);
    }
    return points_.length() > before;
  }

  // Spares most of the copies. What rounding could decide is left to the piece itself.
  bool isFarOff(const KyDbEntity& source, const KyGeMatrix3d& transform) const {
    KyDbExtents box;
    if (!otherBox_) return false;
    if (source.getGeomExtents(box) != Kyad::eOk || !box.transformBy(transform)) return true;
    return !overlap(box, *otherBox_, -1e-6 * box.minPoint().distanceTo(box.maxPoint()));
  }

  // Boxes of blocks that contain each other are kept only for as long as one of these lives.
  const QvBoxMeasurement measurement_;
  const std::optional<KyDbExtents> otherBox_;
  const Meet meet_;
  KyDbPointArray points_;
  int32_t lookedAt_ = 0;
  bool gaveUp_ = false;
};

ErrorStatus KyDbBlockReference::explode(KyDbVoidPtrArray& entities) const {
  return explodeImp(entities, nullptr, nullptr, false, true);
}

ErrorStatus KyDbBlockReference::explodeImp(KyDbVoidPtrArray& pieces,
                                           std::map<KyDbBlockReference*, KyDbObjectId>* references,
                                           std::map<void*, KyDbObjectId>* sources, bool curvesOnly,
                                           bool applyClip) const {
  const Pieces maker(*this, applyClip);
  const auto isWanted = [&](const KyDbEntity& source) { return !curvesOnly || isCurveOrReference(source); };
  maker.walk(isWanted, !curvesOnly, [&](Piece piece, const KyDbEntity* source) {
    KyDbBlockReference* nested = KyDbBlockReference::cast(piece.get());
    if (references && nested) references->emplace(nested, source->objectId());
    if (sources && source) sources->emplace(piece.get(), source->objectId());
    pieces.append(piece.release());
    return true;
  });
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::explodeImpEx(const std::function<bool(KyDbEntity*)>& take,
                                             const std::set<const KyRxClass*>* classes) const {
  const Pieces maker(*this, true);
  const auto isWanted = [&](const KyDbEntity& source) { return !classes || classes->contains(source.isA()); };
  maker.walk(isWanted, !classes || classes->contains(KyDbAttribute::desc()),
             [&take](Piece piece, const KyDbEntity*) { return take(piece.release()); });
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::addExplode(KyArray<KyDbObjectId>& ids) {
  KyDbVoidPtrArray made;
  std::map<void*, KyDbObjectId> sources;
  explodeImp(made, nullptr, &sources, false, false);
  if (made.isEmpty()) return Kyad::eOk;
  const KyDbObjectPointer<KyDbBlockTableRecord> owner(ownerId(), KyDb::kForWrite);
  const CDisableSetDefValForAddObject asTheyAre;
  for (void* each : made) {
    const KyDbObjectPointerBase<KyDbEntity> piece(static_cast<KyDbEntity*>(each));
    if (!owner || owner->appendAcDbEntity(piece.object()) != Kyad::eOk) continue;
    ids.append(piece->objectId());
    if (const auto* source = peekAs<KyDbEntity>(sources[each])) {
      const QvIdListDirectWriteObject asItIs(piece->objectId());
      Qv::copyExtensionDictionary(source, piece.object());
    }
    if (piece->isA() == desc()) handOnClip(static_cast<KyDbBlockReference&>(*piece));
  }
  return owner ? Kyad::eOk : Kyad::eInvalidInput;
}

// The boundary stays as it is; its way into the block grows by the step into the piece's own.
void KyDbBlockReference::handOnClip(KyDbBlockReference& piece) const {
  const KyGeMatrix3d placement = blockTransform(false);
  const std::unique_ptr<QvFilter> clip = InitFilter(placement);
  if (!clip || (!clip->isInverted() && clip->TestEntity(&piece, KyGeMatrix3d::kIdentity, true))) return;
  if (!piece.copySpatialFilter(getSpatialFilter())) return;
  const KyDbObjectPointer<KyDbSpatialFilter> copy(piece.getSpatialFilter(), KyDb::kForWrite);
  const KyGeMatrix3d intoPiece = kgeMatrixProduct3d(inverseInPlane(piece.blockTransform(false)), placement);
  if (copy) copy->setInverseblockmat(kgeMatrixProduct3d(intoPiece, copy->inverseblockmat()));
}

ErrorStatus KyDbBlockReference::intersectWith(const KyDbEntity* other, KyDb::Intersect type,
                                              KyDbPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                              int32_t extendFlags) const {
  if (!other || KyDbBlockReference::cast(other)) return Kyad::eInvalidInput;
  const auto ofPieces = static_cast<KyDb::Intersect>(type & ~KyDb::kExtendThis);
  KyDbExtents box;
  const bool isBounded = !(type & KyDb::kExtendArg) && other->getGeomExtents(box) == Kyad::eOk;
  Crossings crossings(
      isBounded ? std::optional(box) : std::nullopt, [&](const KyDbEntity& piece, KyDbPointArray& found) {
        return piece.intersectWith(other, ofPieces, found, thisMarker, otherMarker, extendFlags);
      });
  crossings.search(*this);
  if (crossings.gaveUp()) {
    Qv::writeLog("intersectWith: the block \"" + ansiToUtf8(block()->name()) + "\" has too much nested in it",
                 Qv::kLogError);
    return Kyad::eInvalidInput;
  }
  points.appendAll(crossings.points());
  return crossings.points().isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}
