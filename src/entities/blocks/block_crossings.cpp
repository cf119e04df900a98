/*
 * Finds the points where another entity meets the curves that a block reference shows.
 * `intersectWith` wraps the test of one curve against the other entity in a callback and gives it
 * to a `Crossings`, which walks the block and goes down into nested references, multiplying the
 * placements on the way. Boxes rule out distant pieces first; what remains is copied, moved into
 * the world and tested there, and points that a clip hides are dropped. The caller's array is
 * touched only after a search that didn't give up.
 */
#include <cmath>
#include <utility>
#include <vector>

#include "database/tables/block_record.h"
#include "database/tables/box_measurement.h"
#include "database/tables/live_entities.h"
#include "entities/blocks/block_pieces.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/polylines/polyline_intersection.h"
#include "foundation/log.h"
#include "geometry/basics/plane_matrices.h"
#include "geometry/figures/curve_boxes.h"
#include "geometry/figures/point_runs.h"

// Where another entity meets what a block reference shows.

using Kyad::ErrorStatus;

namespace {

using Curve = std::unique_ptr<KyDbEntity>;

// Strict comparisons make a shared edge count as no overlap: x ranges 0 to 2 and 2 to 4 give true,
// as 2 < 2 fails. Boxes wholly apart give true as well.
bool onlyTouch(const KgeBox2d& a, const KgeBox2d& b) {
  return !(a.min.x < b.max.x && b.min.x < a.max.x && a.min.y < b.max.y && b.min.y < a.max.y);
}

// The box, larger by what rounding and the tolerances of the crossings may take.
KgeBox2d withMargin(const KgeBox2d& box) {
  const double farthest = std::max(box.min.asVector().length(), box.max.asVector().length());
  // The margin grows with the distance from the origin, as rounding does: a corner 1e6 away gives
  // 1e-6 + 1e-3. Where that distance isn't finite, only the fixed part is added.
  return grownBy(box, 1e-6 + (std::isfinite(farthest) ? 1e-9 * farthest : 0));
}

// Whether circles stay circles. This can be strict: what is nearly round is met as well as an ellipse.
bool staysRound(const KyGeMatrix3d& placement) {
  return isSimilarity(placement.convertToLocalXYPlane(), 1e-9);
}

Curve arcLike(const KyGeCircArc2d& arc) {
  double start = 0, end = 0;
  arc.getAbsoluteAngles(start, end);
  return std::make_unique<KyDbArc>(arc.center(), arc.radius(), start, end);
}

// The same arc as an ellipse of ratio 1, for placements that would stretch it. The major axis lies
// along X, so the arc's absolute angles serve unchanged as the ellipse's.
Curve ellipseLike(const KyGeCircArc2d& arc) {
  double start = 0, end = 0;
  arc.getAbsoluteAngles(start, end);
  return std::make_unique<KyDbEllipse>(arc.center(), KyGeVector3d::kZAxis, KyGeVector3d(arc.radius(), 0, 0),
                                       1, start, end);
}

// Null stands for a curve that couldn't be placed; `meet` passes over it, so callers needn't
// check.
Curve placed(Curve curve, const KyGeMatrix3d& placement) {
  return curve && curve->placeBy(placement) == Kyad::eOk ? std::move(curve) : nullptr;
}

}  // namespace

// One search for the points where another entity meets a reference. It leaves the drawing as it is.
class KyDbBlockReference::Crossings {
 public:
  using Meet = std::function<ErrorStatus(const KyDbEntity& piece, QvPointArray& points)>;

  Crossings(const KyDbEntity& other, const KgeBox2d& otherBox, Meet meet)
      : isOtherCircle_(KyDbCircle::cast(&other)),
        otherBox_(otherBox),
        near_(withMargin(otherBox)),
        meet_(std::move(meet)) {}

  const QvPointArray& points() const { return points_; }
  bool gaveUp() const { return gaveUp_; }

  // The placement leads from the reference's block into the world.
  void search(const KyDbBlockReference& reference, const KyGeMatrix3d& placement, bool isNested = false) {
    const KyDbBlockTableRecord* block = reference.block();
    if (!block || isFarOff(block->wholeBox(), placement)) return;
    const QvDescent descent(*block);
    // Too deep a nesting fails the whole search, whereas a descent refused for another reason
    // merely leaves out this reference.
    gaveUp_ |= descent.isTooDeep();
    if (!descent) return;
    const std::unique_ptr<QvFilter> clip = reference.InitFilter(placement);
    KyArray<KyGePoint2d> boundary;
    const bool isClipped = clip && clip->GetClipBoundary(boundary, false);
    // Stays on the stack while nested references are searched, so their points must pass this clip
    // too.
    if (isClipped) clips_.push_back({{boundary.begin(), boundary.end()}, clip->isInverted()});

    int32_t met = 0;
    Pieces::eachShown(reference, placement, clip.get(), Pieces::isCurveOrReference,
                      [&](const KyDbEntity& source) {
                        // Entities directly in the outermost block aren't counted. The count runs
                        // on through all nested references together.
                        gaveUp_ |= isNested && ++lookedAt_ > kMostNestedEntities;
                        if (!gaveUp_ && meets(source, placement)) ++met;
                        // The limit holds for each reference by itself, and a nested one counts as
                        // a single piece however many points it gave. Reaching it is no failure:
                        // the points found so far are kept.
                        return !gaveUp_ && met < kMostPieces;
                      });
    if (isClipped) clips_.pop_back();
  }

 private:
  struct Clip {
    std::vector<KyGePoint2d> boundary;
    bool isInverted;
  };
  static constexpr int32_t kMostPieces = 100, kMostNestedEntities = 1'000'000;

  bool isFarOff(const KgeBox2d& box, const KyGeMatrix3d& placement) const {
    return !boxesOverlap(kgeMapped(box, placement.convertToLocalXYPlane()), near_);
  }

  bool meets(const KyDbEntity& source, const KyGeMatrix3d& placement) {
    const int32_t before = points_.length();
    if (const auto* nested = KyDbBlockReference::cast(&source)) {
      // The nested transform applies first, then the placement of the block around it.
      search(*nested, kgeMatrixProduct3d(placement, nested->blockTransform(false)), true);
    } else if (!isFarOff(source.wholeBox(), placement)) {
      meetCurve(source, placement);
    }
    return points_.length() > before;
  }

  void meetCurve(const KyDbEntity& source, const KyGeMatrix3d& placement) {
    if (const auto* polyline = KyDbPolyline::cast(&source)) return meetSegments(*polyline, placement);
    const auto* arc = KyDbArc::cast(&source);
    const auto* circle = KyDbCircle::cast(&source);
    // A circle of radius 3 scaled by 2 along X alone becomes an ellipse with half axes 6 and 3,
    // which no circle can hold.
    if ((arc || circle) && !staysRound(placement))
      return meet(placed(ellipseLike(arc ? arc->planeCurve() : circle->planeCurve()), placement));
    meet(placed(Curve(static_cast<KyDbEntity*>(source.clone())), placement));
  }

  // Segments are met one by one, so that arcs can become ellipses, and few of a long polyline are looked at
  // closely.
  void meetSegments(const KyDbPolyline& polyline, const KyGeMatrix3d& placement) {
    // Segments are given in the polyline's own plane, so their boxes and curves need this product,
    // and roundness is judged by it too.
    const KyGeMatrix3d ofPlane = kgeMatrixProduct3d(placement, KyGeMatrix3d::planeToWorld(polyline.normal()));
    const bool isRound = staysRound(ofPlane);
    polyline.getKyDbPolylineImp()->forEachSegment([&](const QvPolylineSegment& segment) {
      if (isFarOff(segment.box(), ofPlane) || (segment.from.hasBulge() && !segment.isArc())) return;
      if (!segment.isArc())
        return meet(placed(std::make_unique<KyDbLine>(segment.start, segment.end), ofPlane));
      const KyGeCircArc2d arc = makeWidenedBulgeArc(segment.start, segment.end, segment.bulge);
      meet(placed(isRound ? arcLike(arc) : ellipseLike(arc), ofPlane));
    });
  }

  void meet(const Curve& curve) {
    if (!curve) return;
    // Circles side by side: rounding would decide whether they touch.
    if (isOtherCircle_ && KyDbCircle::cast(curve.get()) && onlyTouch(curve->wholeBox(), otherBox_)) return;
    // A fresh array for each piece: if the test fails, whatever it left there is dropped and the
    // search goes on.
    QvPointArray found;
    if (meet_(*curve, found) != Kyad::eOk) return;
    for (const KyGePoint3d& point : found) {
      if (isShown(point)) points_.append(point);
    }
  }

  bool isShown(const KyGePoint3d& point) const {
    return std::all_of(clips_.begin(), clips_.end(), [&point](const Clip& clip) {
      // Inside an inverted clip both sides are true, so the point is hidden. Without clips every
      // point is shown.
      return isPointInPolygon(clip.boundary, point.x, point.y) != clip.isInverted;
    });
  }

  // Boxes of blocks that contain each other are kept only for as long as one of these lives.
  const QvBoxMeasurement measurement_;
  const bool isOtherCircle_;
  const KgeBox2d otherBox_, near_;
  const Meet meet_;
  std::vector<Clip> clips_;  // in the world, of the references that lead to the one being searched
  QvPointArray points_;
  int32_t lookedAt_ = 0;
  bool gaveUp_ = false;
};

ErrorStatus KyDbBlockReference::intersectWith(const KyDbEntity* other, KyDb::Intersect type,
                                              QvPointArray& points, int64_t thisMarker, int64_t otherMarker,
                                              int32_t extendFlags) const {
  if (!other || KyDbBlockReference::cast(other) || !block()) return Kyad::eInvalidInput;
  // The pieces are never extended, even if the caller asks for it of the reference.
  const auto ofPieces = static_cast<KyDb::Intersect>(type & ~KyDb::kExtendThis);
  // Extended, the other entity can meet pieces far outside its own box, so the box must not rule
  // them out.
  const KgeBox2d otherBox = type & KyDb::kExtendOther ? KgeBox2d::everywhere() : other->wholeBox();
  Crossings crossings(*other, otherBox, [&](const KyDbEntity& piece, QvPointArray& found) {
    return piece.intersectWith(other, ofPieces, found, thisMarker, otherMarker, extendFlags);
  });
  crossings.search(*this, blockTransform(false));
  if (crossings.gaveUp()) {
    Qv::writeLog("intersectWith: the block \"" + ansiToUtf8(block()->name()) + "\" has too much nested in it",
                 Qv::kLogError);
    return Kyad::eInvalidInput;
  }
  points.appendAll(crossings.points());
  // Finding no point gives the same status as unusable input.
  return crossings.points().isEmpty() ? Kyad::eInvalidInput : Kyad::eOk;
}
