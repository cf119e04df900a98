#include "entities/blocks/block_pieces.h"

#include <cmath>
#include <utility>

#include "database/drawing/guards.h"
#include "database/objects/dictionary.h"
#include "database/tables/block_record.h"
#include "database/tables/live_entities.h"
#include "dimension/dimension.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/extensions/proxy_entity.h"
#include "entities/figures/multiline.h"
#include "entities/polylines/polyline.h"
#include "entities/texts/attribute.h"

// Taking a block reference apart.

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

}  // namespace

KyDbBlockReference::Pieces::Pieces(const KyDbBlockReference& reference, bool applyClip)
    : reference_(reference),
      transform_(reference.blockTransform(false)),
      clip_(applyClip ? reference.InitFilter(transform_) : nullptr) {}

bool KyDbBlockReference::Pieces::becomesPiece(const KyDbEntity& source) {
  return source.visibility() == KyDb::kVisible && source.isA() != KyDbAttributeDefinition::desc() &&
         source.isA() != KyDbMline::desc();
}

bool KyDbBlockReference::Pieces::isCurveOrReference(const KyDbEntity& entity) {
  return entity.isA() == KyDbBlockReference::desc() || KyDbCurve::cast(&entity);
}

void KyDbBlockReference::Pieces::walk(const Wanted& isWanted, bool withAttributes, const Take& take) const {
  for (const KyDbEntity& source : QvLiveEntities(reference_.block())) {
    if (!becomesPiece(source) || !isWanted(source)) continue;
    if (clip_ && !clip_->TestEntity(&source, transform_, false)) continue;
    if (const auto* dimension = KyDbDimension::cast(&source)) dimension->updatePicture();
    Piece piece = place(qvCloneWithOwned(source), source);
    if (piece && !take(std::move(piece), &source)) return;
  }
  bool goesOn = withAttributes;
  reference_.attributes_.each([&](const KyDbEntity& entity) {
    const auto& attribute = static_cast<const KyDbAttribute&>(entity);
    if (goesOn && !attribute.isInvisible()) goesOn = take(textOf(attribute), nullptr);
  });
}

Piece KyDbBlockReference::Pieces::place(Piece copy, const KyDbEntity& source) const {
  if (!copy || move(*copy) != Kyad::eOk) return nullptr;
  // It would show the piece at its place in the block.
  copy->clearODDrawingOpenGLData();
  if (takesColorOfReference(source)) copy->setColor(reference_.color());
  if (auto* dimension = KyDbDimension::cast(copy.get())) {
    dimension->SetUpDimBlock(KyDbDimension::cast(&source)->getKyDbDimensionImp()->isPending);
  }
  return copy;
}

ErrorStatus KyDbBlockReference::Pieces::move(KyDbEntity& copy) const {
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
ErrorStatus KyDbBlockReference::Pieces::moveDimension(KyDbDimension& dimension) const {
  const double scale = dimension.dimscale();
  if (scale > 1e-9) dimension.setDimscale(scale * std::abs(reference_.scaleFactors().sx));
  return dimension.transformByExplode(transform_);
}

// A polyline's own transform moves nothing but its vertices.
void KyDbBlockReference::Pieces::fitWidthsAndBulges(KyDbPolyline& polyline) const {
  polyline.sclaeWidth(std::abs(reference_.scaleFactors().sx));
  const bool isMirrored = kgeMirrorsPlane(transform_);
  if (!isMirrored) return;
  for (QvPolylineVertex& vertex : polyline.getKyDbPolylineImp()->changeVertices()) vertex.flipBulge();
}

bool KyDbBlockReference::Pieces::takesColorOfReference(const KyDbEntity& source) const {
  const KyCmColor color = source.color();
  return color.isByBlock() || (color.isByLayer() && source.layerId() == source.database()->zeroLayerId());
}

ErrorStatus KyDbBlockReference::explode(KyDbVoidPtrArray& entities) const {
  return explodeImp(entities, nullptr, nullptr, false, true);
}

ErrorStatus KyDbBlockReference::explodeImp(KyDbVoidPtrArray& pieces,
                                           std::map<KyDbBlockReference*, KyDbObjectId>* references,
                                           std::map<void*, KyDbObjectId>* sources, bool curvesOnly,
                                           bool applyClip) const {
  const Pieces maker(*this, applyClip);
  const auto isWanted = [&](const KyDbEntity& source) {
    return !curvesOnly || Pieces::isCurveOrReference(source);
  };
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
