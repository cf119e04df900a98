/*
 * Takes a block reference apart into free entities that look as the reference shows them. A walk
 * goes over the block and then over the attributes: each wanted source is cloned, carried through
 * the block's transform and coloured, and visible attributes turn into plain texts. Callers either
 * hand the pieces out or append them to a block. There a nested reference must be appended first
 * and only then given the clip, since the clip hangs in its extension dictionary.
 */
#include "entities/blocks/block_pieces.h"

#include <utility>

#include "database/drawing/guards.h"
#include "database/objects/dictionary.h"
#include "database/tables/block_record.h"
#include "dimension/kinds/dimension.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/curves/curve.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"
#include "geometry/basics/plane_matrices.h"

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
  text->recordGraphicsModified(false);  // it lies where the attribute does
  return text;
}

using Outline = KyArray<KyGePoint2d>;

// Beyond which side of an edge a point lies, by its sign.
double sideOf(const KyGePoint2d& point, const KyGePoint2d& start, const KyGePoint2d& end) {
  // Positive to the left of the way from start to end: for (0,0), (2,0) and the point (0,1) it is
  // 2. The value grows evenly with the distance from the edge, which commonPart needs to find a
  // crossing.
  return (end - start).crossProduct(point - start);
}

const KyGePoint2d& cornerOf(const Outline& outline, int32_t index) {
  return outline[index % outline.length()];
}

// Compares every edge with the corner after it. Corners in a straight line count for neither side,
// so fewer than three points, or points all on one line, yield false. narrowClip relies on that
// before commonPart reads convex[2].
bool isConvex(const Outline& outline) {
  bool turnsLeft = false, turnsRight = false;
  for (int32_t i = 0; i < outline.length(); ++i) {
    const double side = sideOf(cornerOf(outline, i + 2), outline[i], cornerOf(outline, i + 1));
    turnsLeft |= side > 0;
    turnsRight |= side < 0;
  }
  return turnsLeft != turnsRight;
}

// The part that lies within both outlines; a mere point when there is none.
Outline commonPart(Outline outline, const Outline& convex) {
  // Its sign makes the inner side of an edge positive, whichever way round the outline runs. Its
  // size falls out of the quotient below.
  const double inside = sideOf(convex[2], convex[0], convex[1]);
  for (int32_t edge = 0; edge < convex.length(); ++edge) {
    const KyGePoint2d &start = convex[edge], &end = cornerOf(convex, edge + 1);
    Outline rest;
    for (int32_t i = 0; i < outline.length(); ++i) {
      const KyGePoint2d &from = outline[i], &to = cornerOf(outline, i + 1);
      const double a = sideOf(from, start, end) * inside, b = sideOf(to, start, end) * inside;
      if (a >= 0) rest.append(from);
      // Where the signs differ, a - b can't be zero. With a = 3 and b = -1 the crossing lies 3/4
      // of the way to the next corner.
      if ((a < 0) != (b < 0)) rest.append(from + (to - from) * (a / (a - b)));
    }
    outline = rest;
  }
  while (outline.length() < 3) outline.append(convex[0]);
  return outline;
}

}  // namespace

// The clip is built from transform_, so the class must go on declaring transform_ before clip_:
// members are initialised in that order.
KyDbBlockReference::Pieces::Pieces(const KyDbBlockReference& reference, bool applyClip)
    : reference_(reference),
      transform_(reference.blockTransform(false)),
      clip_(applyClip ? reference.InitFilter(transform_) : nullptr) {}

bool KyDbBlockReference::Pieces::becomesPiece(const KyDbEntity& source) {
  return source.visibility() == KyDb::kVisible && source.isA() != KyDbAttributeDefinition::desc();
}

bool KyDbBlockReference::Pieces::isCurveOrReference(const KyDbEntity& entity) {
  return entity.isA() == KyDbBlockReference::desc() || KyDbCurve::cast(&entity);
}

void KyDbBlockReference::Pieces::eachShown(const KyDbBlockReference& reference, const KyGeMatrix3d& placement,
                                           const QvFilter* clip, const Wanted& isWanted,
                                           const Wanted& visit) {
  for (const KyDbEntity& source : QvLiveEntities(reference.block())) {
    if (!becomesPiece(source) || !isWanted(source)) continue;
    if (clip && !clip->TestEntity(&source, placement, false)) continue;
    if (!visit(source)) return;
  }
}

void KyDbBlockReference::Pieces::walk(const Wanted& isWanted, bool withAttributes, const Take& take) const {
  bool goesOn = true;
  eachShown(reference_, transform_, clip_.get(), isWanted, [&](const KyDbEntity& source) {
    // The copy would measure what it shows anew, at its own place.
    if (const auto* dimension = KyDbDimension::cast(&source)) dimension->updatePicture();
    Piece piece = place(qvCloneWithOwned(source));
    // A source that can't be copied or placed is passed over and the walk goes on. The answer is
    // also kept in goesOn, so a stop here leaves out the attributes too.
    return goesOn = !piece || take(std::move(piece), &source);
  });
  goesOn &= withAttributes;
  reference_.attributes_.each([&](const KyDbEntity& entity) {
    const auto& attribute = static_cast<const KyDbAttribute&>(entity);
    if (!goesOn || attribute.isInvisible()) return;
    Piece text = textOf(attribute);
    passColorOn(*text);
    goesOn = take(std::move(text), nullptr);
  });
}

Piece KyDbBlockReference::Pieces::place(Piece copy) const {
  if (!copy || qvPlaceCopy(*copy, transform_) != Kyad::eOk) return nullptr;
  passColorOn(*copy);
  return copy;
}

void KyDbBlockReference::Pieces::passColorOn(KyDbEntity& piece) const {
  const KyDbBlockTableRecord* block = reference_.block();
  const bool isOnLayerZero = block && piece.layerId() == block->database()->zeroLayerId();
  // A piece with a colour of its own keeps it. The reference's colour goes over as it is, even if
  // that is again by layer or by block.
  if (piece.color().isByBlock() || (piece.color().isByLayer() && isOnLayerZero)) {
    // Their own setters would lay out dimensions and multiline texts anew.
    if (auto* text = KyDbMText::cast(&piece)) {
      text->getKyDbMTextImp()->recolor(reference_.color());
    } else {
      piece.entityImp()->setColor(reference_.color());
    }
  }
  if (piece.isA() == KyDbBlockReference::desc()) return;  // its attributes ask it themselves
  for (const KyDbObjectId id : piece.GetInnerListId()) {
    if (auto* part = peekAs<KyDbEntity>(id)) passColorOn(*part);
  }
}

ErrorStatus KyDbBlockReference::explode(QvNewEntities& entities) const {
  return explodeImp(entities, nullptr, nullptr, false, true);
}

ErrorStatus KyDbBlockReference::explodeImp(QvNewEntities& pieces,
                                           std::map<KyDbBlockReference*, KyDbObjectId>* references,
                                           std::map<void*, KyDbObjectId>* sources, bool curvesOnly,
                                           bool applyClip) const {
  const Pieces maker(*this, applyClip);
  const auto isWanted = [&](const KyDbEntity& source) {
    return !curvesOnly || Pieces::isCurveOrReference(source);
  };
  QvPieces places;
  maker.walk(isWanted, !curvesOnly, [&](Piece piece, const KyDbEntity* source) {
    KyDbBlockReference* nested = KyDbBlockReference::cast(piece.get());
    // Only the text of an attribute comes without a source, and a text is no reference, so source
    // isn't null here.
    if (references && nested) references->emplace(nested, source->objectId());
    if (sources && source) sources->emplace(piece.get(), source->objectId());
    places.emplace_back(source ? QvStackPlace::of(*source) : QvStackPlace::top(), piece.get());
    pieces.append(piece.release());
    return true;
  });
  qvStackInPlaceOf(*this, std::move(places));
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::explodeImpEx(const std::function<bool(KyDbEntity*)>& take,
                                             const std::set<const KyRxClass*>* classes) const {
  const Pieces maker(*this, true);
  const auto isWanted = [&](const KyDbEntity& source) { return !classes || classes->contains(source.isA()); };
  // The callback receives an owning pointer. Attributes are chosen by their own class, though they
  // arrive as KyDbText.
  maker.walk(isWanted, !classes || classes->contains(KyDbAttribute::desc()),
             [&take](Piece piece, const KyDbEntity*) { return take(piece.release()); });
  return Kyad::eOk;
}

ErrorStatus KyDbBlockReference::addExplode(KyArray<KyDbObjectId>& ids) {
  return explodeInto(ownerId(), false, ids);
}

ErrorStatus KyDbBlockReference::explodeInto(KyDbObjectId block, bool applyClip,
                                            KyArray<KyDbObjectId>& ids) const {
  QvNewEntities made;
  std::map<void*, KyDbObjectId> sources;
  explodeImp(made, nullptr, &sources, false, applyClip);
  if (made.isEmpty()) return Kyad::eOk;
  const KyDbObjectPointer<KyDbBlockTableRecord> owner(block, KyDb::kForWrite);
  const CDisableSetDefValForAddObject asTheyAre;
  KyDbBlockTableRecordImp::Arrivals arrivals{owner ? owner->blockImp()->highestNumber() : 0, {}};
  // Runs even if the block couldn't be opened, so that each piece still passes from the raw list
  // to a smart pointer.
  for (void* each : made) {
    const KyDbObjectPointerBase<KyDbEntity> piece(static_cast<KyDbEntity*>(each));
    const double number = piece->entityImp()->DrawOrderDouble();
    if (!owner || owner->appendAcDbEntity(piece.object()) != Kyad::eOk) continue;
    ids.append(piece->objectId());
    arrivals.entities.emplace_back(number, piece->objectId());
    // The text of an attribute has no entry in sources, so the lookup yields a null id and there
    // is nothing to copy.
    if (const auto* source = peekAs<KyDbEntity>(sources[each])) {
      const QvIdListDirectWriteObject asItIs(piece->objectId());
      Qv::copyExtensionDictionary(source, piece.object());
    }
    // The copied dictionary may hold the nested reference's own clip. handOnClip has to find it
    // there to narrow it, so it comes last.
    if (piece->isA() == desc()) handOnClip(static_cast<KyDbBlockReference&>(*piece));
  }
  if (!owner) return Kyad::eInvalidInput;
  owner->blockImp()->putInPlaceOf(*this, std::move(arrivals));
  return Kyad::eOk;
}

// Gives a nested reference the clip of this one. The boundary stays as it is, and its way into the block
// grows by the step into the piece's own block.
void KyDbBlockReference::handOnClip(KyDbBlockReference& piece) const {
  const KyGeMatrix3d placement = blockTransform(false);
  const std::unique_ptr<QvFilter> clip = InitFilter(placement);
  // The piece already stands in the world, hence the identity, where eachShown needs the
  // placement. An inverted clip is handed on without the test.
  if (!clip || (!clip->isInverted() && clip->TestEntity(&piece, KyGeMatrix3d::kIdentity, true))) return;
  // Runs from this block into the world and on into the piece's block. Without turns, factors or
  // base points, with this reference at (10,0) and the piece at (14,0), the point (5,0) goes to
  // (15,0) and then to (1,0).
  const KyGeMatrix3d intoPiece = kgeMatrixProduct3d(inverseInPlane(piece.blockTransform(false)), placement);
  // The copy is refused if the piece has a clip already; then both must become one.
  if (!piece.copySpatialFilter(getSpatialFilter())) return narrowClip(piece, intoPiece);
  const KyDbObjectPointer<KyDbSpatialFilter> copy(piece.getSpatialFilter(), KyDb::kForWrite);
  if (copy) copy->setInverseblockmat(kgeMatrixProduct3d(intoPiece, copy->inverseblockmat()));
}

// Narrows the clip of a nested reference to what both clips show. One boundary can say that only if neither
// is inverted and one is convex.
void KyDbBlockReference::narrowClip(KyDbBlockReference& piece, const KyGeMatrix3d& intoPiece) const {
  Outline own, outer;
  bool isInverted = false, isOuterInverted = false;
  piece.getKyDbSpatialFilterBoundary(own, isInverted);
  getKyDbSpatialFilterBoundary(outer, isOuterInverted);
  for (KyGePoint2d& point : outer) point.transformBy(intoPiece.convertToLocalXYPlane());
  // commonPart needs its second outline convex. What two outlines share doesn't depend on their
  // order, so they may change places.
  if (!isConvex(outer)) std::swap(own, outer);
  const KyDbObjectPointer<KyDbSpatialFilter> clip(piece.getSpatialFilter(), KyDb::kForWrite);
  if (!clip || isInverted || isOuterInverted || own.length() < 3 || !isConvex(outer)) return;
  clip->setBoundary(commonPart(own, outer));
  // The new boundary is already in the coordinates of the piece's block. The old matrices would
  // move it a second time.
  clip->setInverseblockmat({});
  clip->setClipboundmat({});
}
