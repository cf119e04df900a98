/*
 * Answers rectangle, turned rectangle, fence and polygon queries over the units of one index. A
 * rectangle query builds an Area, walk takes the units whose boxes overlap its bounds from the
 * tree, and Area then tests each candidate exactly. A new stamp opens a query, and decided units
 * are passed over until the next one, so an entity isn't reported twice. As stamp_ and candidates_
 * are shared by the queries, a visitor or callback must not start another stamped query on the
 * same index while one is running.
 */
#include "display/frames/view_data.h"
#include "display/units/unit_blocks.h"

namespace {

using Unit = QvGraphUnit;

// Angles up to this size count as upright in areaOf.
constexpr double kNoAngle = 1e-10;

// Sums and turns of this stay finite.
double withinReach(double coordinate) { return std::clamp(coordinate, -1e305, 1e305); }

// Empty when a coordinate is no number.
QvRect rectOf(double x0, double y0, double x1, double y1) {
  // std::clamp passes NaN through, so it has to be caught here. The empty rectangle then finds
  // nothing.
  if (std::isnan(x0) || std::isnan(y0) || std::isnan(x1) || std::isnan(y1)) return QvRect::nothing();
  // An infinite side becomes 1e305, so a rectangle without an end still works.
  return QvRect::between({withinReach(x0), withinReach(y0)}, {withinReach(x1), withinReach(y1)});
}

bool isShown(const Unit& unit) { return unit.kind() == Unit::kDrawn && !unit.isHidden(); }

std::vector<KyGePoint2d> inPlane(const KyArray<KyGePoint3d>& points) {
  std::vector<KyGePoint2d> plane;
  for (const KyGePoint3d& point : points) plane.push_back(point.convertXYPlanar2d());
  return plane;
}

// No hits give null rather than an empty result. The result points back to the index, so the index
// has to outlive it.
std::unique_ptr<SpaceDataForGet> resultOf(SpaceData::Units units, SpaceData& index) {
  if (units.empty()) return nullptr;
  return std::make_unique<SpaceDataForGet>(SpaceDataForGet{std::move(units), &index});
}

}  // namespace

// The rectangle of a query, upright or turned, with the exact tests of one unit.
class SpaceData::Area {
 public:
  // The matrix leads from logic coordinates to those of the rectangle.
  Area(const QvViewData& view, const QvRect& rect, const KyGeMatrix2d* matrix = nullptr)
      : bounds(rect), rect_(rect), isTurned_(matrix), vertexRect_(view, rect, matrix) {
    // An upright area keeps the default matrix_, which the tests of two-point units apply all the
    // same.
    if (matrix) matrix_ = *matrix;
  }

  // Turns both corners by -angle, where the rectangle is upright. With (0, 0), (3, 1) and 45
  // degrees the second corner becomes (2.83, -1.41). Turned back, the four corners are (0, 0), (2,
  // 2), (3, 1) and (1, -1), so bounds runs from 0 to 3 in x and from -1 to 2 in y.
  static Area turned(const QvViewData& view, double x0, double y0, double x1, double y1, double angle) {
    if (rectOf(x0, y0, x1, y1).isEmpty() || !std::isfinite(angle)) return {view, QvRect::nothing()};
    const KyGeMatrix2d back = KyGeMatrix2d::rotation(-angle);
    const auto corner = [&](double x, double y) {
      return back * KyGePoint2d(withinReach(x), withinReach(y));
    };
    Area area(view, QvRect::between(corner(x0, y0), corner(x1, y1)), &back);
    // The transpose of a pure rotation is its inverse, so this leads back to logic coordinates,
    // which the tree search needs.
    area.bounds = area.rect_.mapped(back.transpose());
    return area;
  }

  // For drawn units a box wholly inside settles it without looking at vertices. The other kinds
  // are tested as the segment between the two corners of their box.
  bool isCrossedBy(const Unit& unit) const {
    if (!unit.kind() || unit.isHidden()) return false;
    if (unit.kind() == Unit::kDrawn) return holdsBoxOf(unit) || vertexRect_.isCrossedBy(unit);
    return segmentCrossesRect(matrix_ * unit.box().min(), matrix_ * unit.box().max(), rect_);
  }

  WindowState stateOf(const Unit& unit) const {
    if (!unit.kind()) return kNotInside;
    if (unit.isHidden()) return kHidden;
    // Both box tests are shortcuts, one for a sure yes and one for a sure no. Only units that
    // neither settles have their vertices read.
    const bool isInside =
        unit.kind() == Unit::kDrawn
            ? holdsBoxOf(unit) || (!isLeftBy(unit) && vertexRect_.holds(unit))
            : rect_.holds(matrix_ * unit.box().min()) && rect_.holds(matrix_ * unit.box().max());
    return isInside ? kInside : kNotInside;
  }

  // The states of those units of a chain that count, up to the first that isn't inside.
  template <class Counts>
  QvWindowsSelectResult judgeChain(const Unit& member, const Counts& counts) const {
    // Starts at member.first, so each member of a chain gets the same answer. The flags cover only
    // the units up to the first one outside: for inside, outside, hidden, someEmpty stays false.
    QvWindowsSelectResult result;
    for (const Unit* unit = member.first; unit && !result.someOutside; unit = unit->next) {
      if (!counts(*unit)) continue;
      const WindowState state = stateOf(*unit);
      (state == kInside   ? result.someInside
       : state == kHidden ? result.someEmpty
                          : result.someOutside) = true;
    }
    return result;
  }
  QvWindowsSelectResult judgeChain(const Unit& member) const {
    return judgeChain(member, [](const Unit&) { return true; });
  }

  // Only turned() converts this. An Area built directly with a matrix keeps the rectangle's own
  // coordinates here, so it serves for tests of single units but not for walk.
  QvRect bounds;  // in logic coordinates

 private:
  bool holdsBoxOf(const Unit& unit) const {
    if (!isTurned_) return rect_.holds(unit.box());
    // Turning an infinite box could give NaN corners, so such a unit is left to the vertex test.
    // The turned box can be larger than the unit, so false here means undecided, not outside.
    return std::isfinite(unit.width + unit.height) && rect_.holds(unit.box().mapped(matrix_));
  }

  // Whether the unit certainly reaches out of the rectangle, by its box alone: what it shows reaches all four
  // sides. The margin is more than all rounding of the box.
  bool isLeftBy(const Unit& unit) const {
    // A turned rectangle has other axes than the box, so touching all four box sides proves
    // nothing there.
    if (isTurned_ || !unit.has(Unit::kFillsBox)) return false;
    // For a unit of 100 by 50 the first part is 0.00015. The second part grows with the distance
    // from the origin, as rounding does.
    const double margin =
        1e-6 * (unit.width + unit.height) + 1e-14 * (kLogicSquare.x1 + std::abs(unit.x) + std::abs(unit.y));
    return !rect_.widened(margin).holds(unit.box());
  }

  QvRect rect_;
  KyGeMatrix2d matrix_;
  bool isTurned_;
  QvVertexRect vertexRect_;
};

// Over the units whose boxes overlap the rectangle, until the visitor answers false, which is then the
// answer.
template <class Visit>
bool SpaceData::walk(const QvRect& rect, const Visit& visit) {
  // Comes before the test for empty, so that even a query without candidates leaves no old
  // decisions standing.
  NextQueryStamp();
  if (rect.isEmpty()) return true;
  // The candidates are a member that is read during the visits, so a nested walk would replace the
  // list under the loop.
  tree_.find(rect, candidates_);
  return std::all_of(candidates_.begin(), candidates_.end(), [&](Unit* unit) { return visit(*unit); });
}

// When the counter wraps round to 0, all stamps are cleared and counting restarts at 1. Otherwise
// a unit stamped long ago could pass for decided in a new query.
void SpaceData::NextQueryStamp() {
  if (++stamp_ != 0) return;
  stamp_ = 1;
  forEachUnit([](Unit& unit) {
    unit.stamp = 0;
    return true;
  });
}

// A window asks about the whole entity in any case.
bool SpaceData::TestUnitInRect(const Area& area, Unit& unit, GetFlag kind, bool wholeEntity) const {
  if (isDecided(unit)) return false;
  if (kind == kWindow) {
    // Decided before the verdict, because the other members of the chain would only get the same
    // one, be it yes or no.
    if (wholeEntity) decide(unit);
    const QvWindowsSelectResult result = area.judgeChain(unit);
    // Hidden units don't spoil a window, but a chain with nothing except hidden units isn't
    // selected.
    return result.someInside && !result.someOutside;
  }
  // For kExtents it is enough to be a candidate, so the exact shape isn't tested.
  const bool isHit = kind == kExtents || (kind == kCrossing && area.isCrossedBy(unit));
  // Unlike a window, a miss decides nothing here, since another unit of the same entity may still
  // cross the area.
  if (isHit && wholeEntity) decide(unit);
  return isHit;
}

// The filter drops no units here. Units of the filtered kind are reported one by one, while the
// others count once for their whole entity. Hits are appended, so the answer is also true when the
// caller's list already held some.
bool SpaceData::select(const Area& area, Units& hits, GetFlag kind, uint32_t kindFilter) {
  walk(area.bounds, [&](Unit& unit) {
    if (!TestUnitInRect(area, unit, kind, kind == kWindow || unit.kind() != kindFilter)) return true;
    // Room is made at the first hit, so a query that finds nothing allocates nothing for the list.
    if (hits.empty()) hits.reserve(candidates_.size());
    hits.push_back(&unit);
    return true;
  });
  return !hits.empty();
}

// Judges each unit by itself, also for a window, and decides none, so several units of one entity
// can be reported. Here the filter does drop the other kinds, and 0 lets all through.
bool SpaceData::selectSubEntities(const Area& area, Units& hits, GetFlag kind, uint32_t kindFilter) {
  walk(area.bounds, [&](Unit& unit) {
    if (kindFilter && unit.kind() != kindFilter) return true;
    if (kind == kWindow ? area.stateOf(unit) == kInside : TestUnitInRect(area, unit, kind, false))
      hits.push_back(&unit);
    return true;
  });
  return !hits.empty();
}

bool SpaceData::SelectInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                             uint32_t kindFilter) {
  return select({viewData_, rectOf(x0, y0, x1, y1)}, hits, kind, kindFilter);
}

bool SpaceData::SelectInRotatedRect(double x0, double y0, double x1, double y1, double angle, Units& hits,
                                    GetFlag kind, uint32_t kindFilter) {
  return select(Area::turned(viewData_, x0, y0, x1, y1, angle), hits, kind, kindFilter);
}

bool SpaceData::SelectSubEntitiesInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                                        uint32_t kindFilter) {
  return selectSubEntities({viewData_, rectOf(x0, y0, x1, y1)}, hits, kind, kindFilter);
}

bool SpaceData::SelectSubEntitiesInRotatedRect(double x0, double y0, double x1, double y1, double angle,
                                               Units& hits, GetFlag kind, uint32_t kindFilter) {
  return selectSubEntities(Area::turned(viewData_, x0, y0, x1, y1, angle), hits, kind, kindFilter);
}

SpaceData::Area SpaceData::areaOf(double x0, double y0, double x1, double y1, double angle) const {
  // The upright form allows the quick rejection by box. A NaN angle fails this comparison and goes
  // to turned(), which makes an empty area of it.
  return std::abs(angle) <= kNoAngle ? Area(viewData_, rectOf(x0, y0, x1, y1))
                                     : Area::turned(viewData_, x0, y0, x1, y1, angle);
}

std::unique_ptr<SpaceDataForGet> SpaceData::GetFastSelectData(double x0, double y0, double x1, double y1,
                                                              GetFlag kind, double angle,
                                                              uint32_t kindFilter) {
  Units hits;
  select(areaOf(x0, y0, x1, y1, angle), hits, kind, kindFilter);
  return resultOf(std::move(hits), *this);
}

std::unique_ptr<SpaceDataForGet> SpaceData::GetSubEntityData(double x0, double y0, double x1, double y1,
                                                             GetFlag kind, double angle,
                                                             uint32_t kindFilter) {
  Units hits;
  selectSubEntities(areaOf(x0, y0, x1, y1, angle), hits, kind, kindFilter);
  return resultOf(std::move(hits), *this);
}

// Searches the tree side by side in logic coordinates and tests the units in small ones, so both
// lists must keep the same indexes as the fence. An entity met by several sides is added once, at
// the first of them.
bool SpaceData::SelectAlongFence(std::span<const KyGePoint2d> fence, Units& hits) {
  // Farther than any drawing, and near enough for products of two coordinates.
  constexpr double kFar = 1e100;
  std::vector<KyGePoint2d> logic, small;
  for (const KyGePoint2d& given : fence) {
    // Returns before any search, so the answer then tells only of hits that the caller passed in.
    if (std::isnan(given.x) || std::isnan(given.y)) return !hits.empty();
    const KyGePoint2d point(std::clamp(given.x, -kFar, kFar), std::clamp(given.y, -kFar, kFar));
    logic.push_back(viewData_.pointInLogic(point));
    small.push_back(viewData_.pointInSmall(point));
  }
  NextQueryStamp();
  // Written as i + 1 so that an empty fence doesn't wrap below zero. A single point has no side
  // and finds nothing.
  for (size_t i = 0; i + 1 < fence.size(); ++i) {
    const auto size = [](const KyGePoint2d& p) { return std::abs(p.x) + std::abs(p.y); };
    // Takes the end nearer to the origin. With ends of size 10 and 1e100, the farther one would
    // give a margin of about 3.6e85, and the search would return practically every unit.
    const double rounding =
        16 * DBL_EPSILON * (kLogicSquare.x1 + std::min(size(logic[i]), size(logic[i + 1])));
    tree_.findAlong(logic[i], logic[i + 1], rounding, candidates_);
    for (Unit* unit : candidates_) {
      if (!isShown(*unit) || isDecided(*unit) || !GraphUnitPolygonTest(*unit, {&small[i], 2})) continue;
      decide(*unit);
      hits.push_back(unit);
    }
  }
  return !hits.empty();
}

// Asks exit once before the search and again after each candidate. False means that it stopped the
// query; hits reported until then stand.
bool SpaceData::GetFastSelectDataForFastExitWhenMessage(double x0, double y0, double x1, double y1,
                                                        GetFlag kind, const ExitCheck& exit,
                                                        const HitCallback& hit, bool wholeEntity,
                                                        uint32_t kindFilter) {
  const Area area(viewData_, rectOf(x0, y0, x1, y1));
  return !exit() && walk(area.bounds, [&](Unit& unit) {
    if ((!kindFilter || unit.kind() == kindFilter) && TestUnitInRect(area, unit, kind, wholeEntity))
      hit(&unit);
    return !exit();
  });
}

// Without a new stamp this continues the previous query, and entities decided there aren't
// reported again.
bool SpaceData::SelectStaticObjectsInRect(const QvRect& rect, const HitCallback& hit, bool newStamp) {
  if (newStamp) NextQueryStamp();
  if (rect.isEmpty()) return true;
  const Area area(viewData_, rectOf(rect.x0, rect.y0, rect.x1, rect.y1));
  for (Unit* unit : GetStaticObjectList()) {
    // These units come from a list and not from the tree, so the overlap of boxes is checked by
    // hand first.
    if (rect.overlaps(unit->box()) && TestUnitInRect(area, *unit, kCrossing, true)) hit(unit);
  }
  return true;
}

// Runs from the back of staticObjects_ to its front and leaves out units without a kind.
SpaceData::Units SpaceData::GetStaticObjectList() const {
  Units units;
  std::copy_if(staticObjects_.rbegin(), staticObjects_.rend(), std::back_inserter(units),
               [](const Unit* unit) { return unit->kind() != 0; });
  return units;
}

// Unlike the selections, this empties both lists first. Overlapping boxes are enough, and no
// vertices are tested.
bool SpaceData::CollectDisplayUnits(double x0, double y0, double x1, double y1, Units& units,
                                    Units& virtualUnits, bool) {
  units.clear();
  virtualUnits.clear();
  const QvRect rect = rectOf(x0, y0, x1, y1);
  // False means that the rectangle lies off the logic square. True says nothing about whether
  // units were found.
  return rect.overlaps(kLogicSquare) && walk(rect.cutTo(kLogicSquare), [&](Unit& unit) {
           if (!unit.has(Unit::kStatic)) (unit.has(Unit::kVirtual) ? virtualUnits : units).push_back(&unit);
           return true;
         });
}

bool SpaceData::GetAllDrawnUnits(Units& units) const {
  forEachUnit([&](Unit& unit) {
    if (unit.kind() == Unit::kDrawn) units.push_back(&unit);
    return true;
  });
  return !units.empty();
}

// Goes through all units instead of the tree, because a unit far from the rectangle must make the
// answer no. Without drawn units the answer is yes, unless the area is empty.
bool SpaceData::isAllIn(const Area& area, QvWindowsSelectResult* result) {
  NextQueryStamp();
  return !area.bounds.isEmpty() && forEachUnit([&](Unit& unit) {
    if (unit.kind() != Unit::kDrawn) return true;
    // Saves judging the chain when the box alone shows that the unit is outside. The result isn't
    // touched in this case.
    if (!area.bounds.overlaps(unit.box())) return false;
    if (isDecided(unit)) return true;
    decide(unit);
    const QvWindowsSelectResult met = area.judgeChain(unit);
    if (result) {
      // Flags are only added, so the caller has to start with a cleared result.
      result->someOutside |= met.someOutside;
      result->someInside |= met.someInside;
      result->someEmpty |= met.someEmpty;
    }
    return !met.someOutside;
  });
}

bool SpaceData::IsAllInRect(double x0, double y0, double x1, double y1, QvWindowsSelectResult* result) {
  return isAllIn(areaOf(x0, y0, x1, y1, 0), result);
}

bool SpaceData::IsAllInRotatedRect(double x0, double y0, double x1, double y1, double angle,
                                   QvWindowsSelectResult* result) {
  return isAllIn(areaOf(x0, y0, x1, y1, angle), result);
}

// forEachUnit answers false when the visitor stopped it, which here means a hit, hence the two
// negations. No stamp is used, so this doesn't disturb a running query.
bool SpaceData::AnyDrawnUnitHitsPolygon(const KyGeMatrix2d* matrix, const KyArray<KyGePoint3d>& fence) const {
  const std::vector<KyGePoint2d> points = inPlane(fence);
  return !forEachUnit(
      [&](const Unit& unit) { return !(isShown(unit) && GraphUnitPolygonTest(unit, points, matrix)); });
}

bool SpaceData::HitTestUnitWithPolygon(const Unit& unit, const KyGeMatrix2d* matrix,
                                       const KyArray<KyGePoint3d>& fence) {
  return isShown(unit) && GraphUnitPolygonTest(unit, inPlane(fence), matrix);
}

// Units whose box misses the rectangle are skipped untested, so it should enclose the fence.
bool SpaceData::UnitChainCrossesRect(const QvRect& rect, const KyArray<KyGePoint3d>& fence,
                                     const Unit& member) {
  const std::vector<KyGePoint2d> points = inPlane(fence);
  for (const Unit* unit = member.first; unit; unit = unit->next) {
    if (isShown(*unit) && rect.overlaps(unit->box()) && GraphUnitPolygonTest(*unit, points)) return true;
  }
  return false;
}

bool SpaceData::UnitChainInsideRect(const QvRect& rect, const Unit& member) const {
  // Only the box of the given member is looked at. If that is off the rectangle, the chain can't
  // be wholly inside.
  if (!rect.overlaps(member.box())) return false;
  const QvWindowsSelectResult result = Area(viewData_, rect).judgeChain(member, [](const Unit& unit) {
    return unit.kind() != Unit::kSelectionOnly;
  });
  return result.someInside && !result.someOutside;
}

bool SpaceData::UnitCrossesRect(const QvRect& rect, const Unit& unit) const {
  return Area(viewData_, rect).isCrossedBy(unit);
}

// The rectangle is given in the coordinates that the matrix leads to, not in logic ones.
bool SpaceData::UnitCrossesRotatedRect(const QvRect& rect, const KyGeMatrix2d& matrix,
                                       const Unit& unit) const {
  return Area(viewData_, rect, &matrix).isCrossedBy(unit);
}

SpaceData::WindowState SpaceData::UnitWindowState(const QvRect& rect, const Unit& unit) const {
  return Area(viewData_, rect).stateOf(unit);
}

SpaceData::WindowState SpaceData::UnitRotatedWindowState(const QvRect& rect, const KyGeMatrix2d& matrix,
                                                         const Unit& unit) const {
  return Area(viewData_, rect, &matrix).stateOf(unit);
}
