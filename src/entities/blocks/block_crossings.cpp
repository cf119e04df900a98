#include <optional>
#include <utility>

#include "database/tables/block_record.h"
#include "database/tables/box_measurement.h"
#include "database/tables/live_entities.h"
#include "entities/blocks/block_pieces.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"
#include "foundation/log.h"

// Where another entity meets a block reference.

using Kyad::ErrorStatus;

namespace {

// Rays and construction lines in a block meet nothing.
bool canCross(const KyDbEntity& entity) { return !KyDbRay::cast(&entity) && !KyDbXline::cast(&entity); }

// In x and y, by more than `margin`.
bool overlap(const KyDbExtents& a, const KyDbExtents& b, double margin = 0) {
  const KyGeVector3d aPastB = a.maxPoint() - b.minPoint(), bPastA = b.maxPoint() - a.minPoint();
  return aPastB.x > margin && aPastB.y > margin && bPastA.x > margin && bPastA.y > margin;
}

}  // namespace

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
    if (!Pieces::isCurveOrReference(source) || !canCross(source) || !Pieces::becomesPiece(source) ||
        isFarOff(source, pieces.transform()))
      return false;
    const Pieces::Piece piece = pieces.place(Pieces::Piece(static_cast<KyDbEntity*>(source.clone())), source);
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
