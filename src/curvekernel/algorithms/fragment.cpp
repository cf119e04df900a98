#include "curvekernel/algorithms/fragment.h"

#include <optional>

#include "curvekernel/algorithms/pair.h"
#include "curvekernel/curves/line.h"
#include "geometry/figures/curve_boxes.h"

namespace {

using Piece = QvBaseExGeoBoolCurve;
using Path = QvBaseExGeoBoolPath;

KgeBox2d boxOf(const QvBaseCurve& curve, double margin) {
  QvBaseGeoExtents extents;
  curve.extendExtents(0, false, &extents, nullptr);
  KgeBox2d box;
  box.min = {extents.xmin, extents.ymin};
  box.max = {extents.xmax, extents.ymax};
  return grownBy(box, margin);
}

// Makes a curve give up what lies outside its range, or every piece of a long spline would hold all of it. A
// piece that is too short for that is right as it is.
void trimToRange(QvCurvePtr& curve) { curve->trimmedTo(curve->startParam(), curve->endParam(), curve); }

// The tolerance, but no less than what the curves can be crossed to: parameters count as an end from 1e-9 on.
double workingTolerance(const QvBaseExGeoPathArray& paths, double tolerance) {
  tolerance = std::max(QvBase::kTiny, tolerance);
  for (const Path& path : paths) {
    for (const Piece& piece : path.pieces) {
      const double size = piece.curve->isBounded() ? boxOf(*piece.curve, 0).longestSide() : 0;
      if (size < QvBase::kInfinite)
        tolerance = std::max({tolerance, 2 * QvBase::kTiny * size, 2 * qvBaseRoundingOf(*piece.curve)});
    }
  }
  return tolerance;
}

// Finds where pieces meet, and notes it in both.
class CutSearch {
 public:
  explicit CutSearch(double tolerance) : tolerance_(tolerance) {}

  int meetItself(Piece& piece) {
    onFirst_.removeAll();
    const int status = piece.curve->selfIntersectParams(&onFirst_, tolerance_);
    for (const double t : onFirst_) record(piece, snapped(piece, t));
    return status;
  }

  int meet(Piece& first, Piece& second, bool areNeighbours) {
    if (const int status = QvQxPair::intersectCurves(first.curve.get(), second.curve.get(), &onFirst_,
                                                     &onSecond_, tolerance_))
      return status;
    for (int i = 0; i < onFirst_.count() && onFirst_.count() == onSecond_.count(); ++i) {
      const double s = snapped(first, onFirst_[i]), t = snapped(second, onSecond_[i]);
      if (areNeighbours && s == first.curve->endParam() && t == second.curve->startParam()) continue;
      record(first, s);
      record(second, t);
    }
    return kQvOk;
  }

 private:
  bool areOne(const Piece& piece, double s, double t) const {
    return qvBaseCurveCollapseShortSpan(piece.curve.get(), s, tolerance_, &t);
  }

  double snapped(const Piece& piece, double t) const {
    for (const double end : {piece.curve->endParam(), piece.curve->startParam()}) {
      if (areOne(piece, end, t)) return end;
    }
    return t;
  }

  void record(Piece& piece, double t) const {
    const auto above = std::upper_bound(piece.cuts.begin(), piece.cuts.end(), t);
    if (above != piece.cuts.begin() && areOne(piece, above[-1], t)) return;
    if (above != piece.cuts.end() && areOne(piece, *above, t)) return;
    piece.cuts.insert(above, t);
  }

  const double tolerance_;
  QvBaseDoubleArray onFirst_, onSecond_;
};

// Shortens the path to its first cut, and appends the parts after that, the last one first.
int cutPath(Path& path, QvBaseExGeoPathArray& parts) {
  // The pieces from the last cut back to where the search is, in that order.
  std::vector<Piece> after;
  const auto finishPart = [&] {
    if (after.empty()) return;
    parts.push_back(path.withoutPieces());
    parts.back().pieces.assign(std::make_move_iterator(after.rbegin()),
                               std::make_move_iterator(after.rend()));
    after.clear();
  };
  const auto takePiece = [&](QvCurvePtr curve, uint64_t tag) {
    if (curve->curveType() == kQvNurbs) trimToRange(curve);
    after.push_back({std::move(curve), tag, {}});
  };
  for (auto piece = path.pieces.rbegin(); piece != path.pieces.rend(); ++piece) {
    QvBaseCurve& curve = *piece->curve;
    const bool isCutAtStart = !piece->cuts.empty() && piece->cuts.front() <= curve.startParam();
    for (auto t = piece->cuts.rbegin(); t != piece->cuts.rend() && *t > curve.startParam(); ++t) {
      if (*t < curve.endParam()) {
        QvCurvePtr rest = curve.clone();
        if (const int status = rest->moveStartTo(*t)) return status;
        if (const int status = curve.moveEndTo(*t)) return status;
        takePiece(std::move(rest), piece->tag);
      }
      finishPart();
    }
    takePiece(std::move(piece->curve), piece->tag);
    if (isCutAtStart && piece + 1 != path.pieces.rend()) finishPart();
  }
  path.pieces.assign(std::make_move_iterator(after.rbegin()), std::make_move_iterator(after.rend()));
  return kQvOk;
}

// Twice the area, seen from the loop's own start: seen from a far origin it would drown in rounding.
double signedAreaOf(const Path& loop) {
  KyGePoint3d start;
  loop.pieces.front().curve->startPoint(&start);
  double sum = 0;
  for (const Piece& piece : loop.pieces) {
    const QvCurvePtr moved = piece.curve->clone();
    moved->translate(-start.asVector());
    moved->addSignedArea(&sum);
  }
  return sum;
}

// Finds the region around a hole, by a ray from the hole's edge: the region whose outline it crosses an odd
// number of times, and of several the one that it leaves first. A ray that touches an outline or runs through
// the end of a piece can't tell, and another one is tried.
class RegionSearch {
 public:
  RegionSearch(const std::vector<QvBaseExGeoPathArray>& regions, double tolerance)
      : regions_(regions), tolerance_(tolerance), outlines_(regions.size()) {
    std::vector<KgeBox2d> boxes(regions.size());
    for (size_t i = 0; i < regions.size(); ++i) {
      for (const Piece& piece : regions[i].front().pieces) boxes[i].add(boxOf(*piece.curve, tolerance));
    }
    boxes_ = QvCurveBoxes(std::move(boxes), QvCurveBoxes::kLoose);
  }

  // The index of the region; -1 when there is none.
  int regionAround(const Path& hole) {
    for (int attempt = 1; attempt < 50; ++attempt) {
      for (const Piece& piece : hole.pieces) {
        double t;
        KyGePoint3d start;
        KyGeVector3d direction;
        if (qvBaseCurveRandomInnerPoint(piece.curve.get(), &t, &start, &direction)) continue;
        qvBaseVecRandomTurn(direction);
        if (qvBaseVecNormalize(direction)) continue;
        if (const std::optional<int> region = nearestAround({start, direction}, piece.edge)) return *region;
      }
    }
    return -1;
  }

 private:
  struct Crossings {
    int count = 0;
    double nearest = DBL_MAX;
    // One of them is a touch, or at the end of a piece.
    bool isDoubtful = false;
    // The outline belongs to the region on the other side of the hole's edge.
    bool isAcross = false;
  };

  // What one ray from an edge tells; nothing when it can't tell.
  std::optional<int> nearestAround(const QvBaseGeoRay& ray, int edge) {
    KgeBox2d place;
    place.add(ray.basePoint().convertXYPlanar2d());
    boxes_.overlapping(place, candidates_);
    int best = -1;
    double nearest = DBL_MAX;
    for (const int32_t region : candidates_) {
      const Crossings crossings = crossOutline(region, ray, edge);
      if (crossings.isAcross) continue;
      if (crossings.isDoubtful) return std::nullopt;
      if (crossings.count % 2 == 0 || crossings.nearest >= nearest) continue;
      best = region;
      nearest = crossings.nearest;
    }
    return best;
  }

  Crossings crossOutline(int region, const QvBaseGeoRay& ray, int edge) {
    const std::vector<Piece>& pieces = regions_[region].front().pieces;
    if (!outlines_[region]) {
      std::vector<KgeBox2d> boxes;
      for (const Piece& piece : pieces) boxes.push_back(boxOf(*piece.curve, tolerance_));
      outlines_[region] = std::make_unique<QvCurveBoxes>(std::move(boxes), QvCurveBoxes::kChain);
    }
    const KyGeVector2d along(ray.direction().x, ray.direction().y),
        spread(std::abs(along.x), std::abs(along.y));
    const auto isInTheWay = [&](const KgeBox2d& box) {
      const KyGeVector2d half = (box.max - box.min) / 2;
      const KyGeVector2d toMiddle = box.min + half - ray.basePoint().convertXYPlanar2d();
      return std::abs(along.crossProduct(toMiddle)) <= spread.x * half.y + spread.y * half.x &&
             along.dotProduct(toMiddle) >= -spread.dotProduct(half);
    };
    Crossings crossings;
    outlines_[region]->any(isInTheWay, [&](int32_t i) {
      crossings.isAcross |= pieces[i].edge == edge;
      cross(*pieces[i].curve, ray, crossings);
      return crossings.isAcross;
    });
    return crossings;
  }

  static void cross(const QvBaseCurve& curve, const QvBaseGeoRay& ray, Crossings& crossings) {
    QvBaseDoubleArray onRay, onCurve;
    crossings.isDoubtful |= QvQxPair::intersectCurves(&ray, &curve, &onRay, &onCurve, QvBase::kTiny) != kQvOk;
    for (int i = 0; i < onRay.count(); ++i) {
      KyGePoint3d p;
      KyGeVector3d deriv;
      curve.evalPointAndDeriv(onCurve[i], &p, &deriv);
      ++crossings.count;
      crossings.nearest = std::min(crossings.nearest, onRay[i]);
      crossings.isDoubtful |= onCurve[i] == curve.startParam() || onCurve[i] == curve.endParam() ||
                              std::abs(qvBaseVecTriple(deriv.normal(), ray.direction())) <= QvBase::kSmall;
    }
  }

  const std::vector<QvBaseExGeoPathArray>& regions_;
  const double tolerance_;
  QvCurveBoxes boxes_;
  // The boxes of the pieces of each region's outline, once they are asked for.
  std::vector<std::unique_ptr<QvCurveBoxes>> outlines_;
  std::vector<int32_t> candidates_;
};

}  // namespace

int QvBaseExGeoBool::addCurve(QvCurvePtr curve, uint64_t tag) {
  if (!current_ || !curve) return kQvBadArgument;
  // A ray could neither be cut nor reversed.
  if (curve->curveType() == kQvRay) {
    const QvBaseGeoLine& ray = *qvBaseAsLine(curve.get());
    curve = std::make_unique<QvBaseGeoXline>(ray.basePoint(), ray.direction(), 0);
  }
  for (int index = 0, status = kQvOk; status == kQvOk;) {
    QvCurvePtr piece;
    if (curve->isDegenerate()) break;
    status = curve->nextSimpleCurve(&index, curve, &piece);
    if (status && status != kQvNothing) return status;
    if (piece->isDegenerate()) continue;
    if (index > 1 || status == kQvOk) trimToRange(piece);
    current_->pieces.push_back({std::move(piece), tag, {}});
  }
  return kQvOk;
}

int QvBaseExGeoBool::flushPath() {
  if (current_ && !current_->pieces.empty()) paths_.push_back(std::move(*current_));
  current_.reset();
  return kQvOk;
}

QvBaseExGeoFragment::QvBaseExGeoFragment(double tolerance, QvBaseCurveVisitor* sink)
    : QvBaseExGeoBool(tolerance, sink) {
  qvRandom.seed(0);
}

int QvBaseExGeoFragment::beginPath(uint32_t isClosedInput, uint32_t isLoopClosed, uint64_t tag) {
  current_.reset(new Path{{}, isClosedInput, isLoopClosed, tag});
  return kQvOk;
}

int QvBaseExGeoFragment::fragment(int mode) {
  tolerance_ = workingTolerance(paths_, tolerance_);
  if (const int status = intersectAll(mode)) return status;
  QvBaseExGeoPathArray parts;
  for (auto path = paths_.rbegin(); path != paths_.rend(); ++path) {
    if (const int status = cutPath(*path, parts)) {
      paths_.clear();
      return status;
    }
  }
  paths_.insert(paths_.end(), std::make_move_iterator(parts.begin()), std::make_move_iterator(parts.end()));
  return kQvOk;
}

int QvBaseExGeoFragment::intersectAll(int) {
  // All pieces in one row, path after path.
  std::vector<Piece*> pieces;
  std::vector<int32_t> pathOf;
  std::vector<KgeBox2d> boxes;
  for (size_t i = 0; i < paths_.size(); ++i) {
    for (Piece& piece : paths_[i].pieces) {
      pieces.push_back(&piece);
      pathOf.push_back(static_cast<int32_t>(i));
      boxes.push_back(boxOf(*piece.curve, tolerance_));
    }
  }
  const QvCurveBoxes tree(boxes, QvCurveBoxes::kLoose);

  CutSearch search(tolerance_);
  std::vector<std::array<int32_t, 3>> pairs;
  int32_t next = 0;
  for (const Path& path : paths_) {
    // Of nearly equal cuts the first one stays, so the order is fixed: by the other path, then by the pieces.
    pairs.clear();
    for (const int32_t end = next + static_cast<int32_t>(path.pieces.size()); next < end; ++next) {
      tree.visitOverlapping(boxes[next], [&](int32_t other) {
        if (other >= next) pairs.push_back({pathOf[other], next, other});
      });
    }
    std::sort(pairs.begin(), pairs.end());
    for (const auto& [otherPath, first, second] : pairs) {
      const bool areNeighbours = second == first + 1 && pathOf[first] == otherPath;
      if (const int status = first == second ? search.meetItself(*pieces[first])
                                             : search.meet(*pieces[first], *pieces[second], areNeighbours))
        return status;
    }
  }
  return kQvOk;
}

int QvBaseExGeoFragment::buildLoops() {
  if (!sink_) return kQvBadArgument;
  tolerance_ = std::max(QvBase::kTiny, tolerance_);
  if (const int status = walkLoops(paths_, tolerance_)) return status;

  std::vector<QvBaseExGeoPathArray> regions;
  QvBaseExGeoPathArray holes;
  const double least = std::min(QvBase::kTiny, tolerance_ * tolerance_);
  for (; !paths_.empty(); paths_.pop_back()) {
    const double area = signedAreaOf(paths_.back());
    if (area > least) regions.emplace_back().push_back(std::move(paths_.back()));
    if (area < -least) holes.push_back(std::move(paths_.back()));
  }
  // What lies in no region is the outline of the curves against the rest of the plane.
  RegionSearch search(regions, tolerance_);
  for (Path& hole : holes) {
    const int region = search.regionAround(hole);
    if (region >= 0) regions[region].push_back(std::move(hole));
  }
  return emitRegions(regions);
}

int QvBaseExGeoFragment::emitRegions(std::vector<QvBaseExGeoPathArray>& regions) {
  for (QvBaseExGeoPathArray& region : regions) {
    if (const int status = sink_->beginRegion()) return status;
    for (Path& loop : region) {
      if (const int status = emitLoop(loop)) return status;
    }
    if (const int status = sink_->endRegion(0, true, 0)) return status;
  }
  return kQvOk;
}

int QvBaseExGeoFragment::emitLoop(Path& loop) {
  if (const int status = beginSinkLoop()) return status;
  for (Piece& piece : loop.pieces) {
    if (trimOnEmit()) trimToRange(piece.curve);
    if (const int status = sink_->addCurve(std::move(piece.curve), piece.tag)) return status;
  }
  return sink_->endLoop();
}
