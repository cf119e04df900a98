#include "curvekernel/algorithms/meeting_search.h"

#include "curvekernel/algorithms/iterations.h"
#include "curvekernel/curves/curve_pieces.h"
#include "curvekernel/curves/nurbs.h"
#include "foundation/allowance.h"
#include "foundation/log.h"

// Both curves are cut into pieces that lie within the hull of a few control points (curve_pieces.h). For two
// pieces there are these cases:
//
//  - Their hulls are apart. Then they don't meet.
//  - All ways that one piece takes lead to the same side of all that the other takes. Then they cross once at
//    most, and a few of Newton's steps lead to that place.
//  - Both are as good as straight, and no crossing was found. Then they touch once at most, or run together.
//  - Anything else is still unclear. The larger piece is halved, and both halves are looked at.
//
// So no crossing hides between the places where a search begins. Where the curves run together all along a
// piece, that is noticed early (`runAlong`), or halving would go on there without end.

namespace {

// How many pairs of pieces a search may look at. That many take a fifth of a second.
constexpr double kMostWork = 3e5;
// With very uneven weights rounding may keep a piece from getting smaller. After this many halvings it counts
// as a point.
constexpr int kMostHalvings = 60;

KyGePoint2d seen(const KyGePoint3d& p) { return {p.x, p.y}; }

// Whether a gap wider than `margin` parts the hulls, measured along an axis.
bool arePartedAcross(const KyGeVector2d& axis, const QvCurvePiece& a, const QvCurvePiece& b, double margin) {
  double lowA = 0, highA = 0, lowB = DBL_MAX, highB = -DBL_MAX;
  for (const KyGePoint2d& p : a.hull()) {
    const double height = axis.dotProduct(p - a.points[0]);
    lowA = std::min(lowA, height);
    highA = std::max(highA, height);
  }
  for (const KyGePoint2d& p : b.hull()) {
    const double height = axis.dotProduct(p - a.points[0]);
    lowB = std::min(lowB, height);
    highB = std::max(highB, height);
  }
  return highA + margin < lowB || highB + margin < lowA;
}

// Whether the hulls are surely apart. The gaps are looked for across the axes, and across both pieces.
bool areParted(const QvCurvePiece& a, const QvCurvePiece& b, double margin) {
  return arePartedAcross({1, 0}, a, b, margin) || arePartedAcross({0, 1}, a, b, margin) ||
         arePartedAcross(a.along.perpVector(), a, b, margin) ||
         arePartedAcross(b.along.perpVector(), a, b, margin);
}

// Whether all ways that one piece takes lead to the same side of all that the other takes. Steps no longer
// than `none` have no direction.
bool canCrossOnlyOnce(const QvCurvePiece& a, const QvCurvePiece& b, double none) {
  double side = 0;
  for (int i = 1; i < a.count; ++i) {
    const KyGeVector2d step = a.points[i] - a.points[i - 1];
    if (step.lengthSqrd() <= none * none) continue;
    for (int k = 1; k < b.count; ++k) {
      const KyGeVector2d other = b.points[k] - b.points[k - 1];
      if (other.lengthSqrd() <= none * none) continue;
      const double turn = step.crossProduct(other);
      if (!(turn * side >= 0) || turn == 0) return false;
      side = turn;
    }
  }
  return side != 0;
}

// Where two segments come nearest, as parts of them.
std::pair<double, double> nearestOfChords(const QvCurvePiece& a, const QvCurvePiece& b) {
  const KyGePoint2d &p = a.points[0], &q = b.points[0];
  const KyGeVector2d u = a.points[a.count - 1] - p, v = b.points[b.count - 1] - q;
  const auto footOn = [](const KyGePoint2d& start, const KyGeVector2d& way, const KyGePoint2d& point) {
    const double lengthSqrd = way.lengthSqrd();
    return lengthSqrd > 0 ? std::clamp(way.dotProduct(point - start) / lengthSqrd, 0.0, 1.0) : 0;
  };
  std::pair<double, double> best;
  double least = DBL_MAX;
  const auto offer = [&](double x, double y) {
    const double distance = ((p + u * x) - (q + v * y)).lengthSqrd();
    if (!(distance < least)) return;
    least = distance;
    best = {x, y};
  };
  if (const double area = u.crossProduct(v); area != 0) {
    const double x = std::clamp((q - p).crossProduct(v) / area, 0.0, 1.0);
    offer(x, footOn(q, v, p + u * x));
  }
  for (const double end : {0.0, 1.0}) {
    offer(end, footOn(q, v, p + u * end));
    offer(footOn(p, u, q + v * end), end);
  }
  return best;
}

// Whether a piece is as good as a point, and whether it is as good as straight.
bool isPoint(const QvCurvePiece& piece, double size) {
  return piece.size <= size || piece.halvings >= kMostHalvings;
}
bool isStraight(const QvCurvePiece& piece, double width) { return piece.isForward && piece.width <= width; }

bool isBentLittle(const QvCurvePiece& piece) { return isStraight(piece, piece.size / 8); }

// Finds where a spline passes a point most closely, by a look at only those spans that come near.
class PlaceSearch {
 public:
  PlaceSearch(const QvBaseNurbsCurve& curve, const KyGePoint3d& point, double tol)
      : curve_(curve), point_(point), nearest_(tol) {
    place_.count = 1;
    place_.weighted[0] = {point, 1};
    place_.measure();
  }

  std::optional<double> find() {
    const QvCurvePieces& all = curve_.pieces();
    all.boxes.visitOverlapping(grownBy(KgeBox2d(place_.hull()), nearest_),
                               [&](int32_t i) { search(all.pieces[i]); });
    return param_;
  }

 private:
  void search(const QvCurvePiece& piece) {
    if (areParted(place_, piece, nearest_)) return;
    if (!isPoint(piece, 0) && !isBentLittle(piece)) {
      QvCurvePiece left, right;
      piece.halve(left, right);
      search(left);
      return search(right);
    }
    const double length = piece.points[0].distanceTo(piece.points[piece.count - 1]);
    const double along = piece.along.dotProduct(place_.points[0] - piece.points[0]);
    double t =
        length > 0 ? std::lerp(piece.from, piece.to, std::clamp(along / length, 0.0, 1.0)) : piece.from;
    offer(t);
    KyGePoint3d foot;
    double distanceSqrd;
    if (curve_.closestParamFrom(point_, t, &foot, &t, &distanceSqrd)) return;
    offer(t);
    // That search may end a little before the foot. On a curve that runs along the point's way this matters.
    const double reach = nearest_ + QvBase::kSmall;
    for (int i = 0; i < 2 && distanceSqrd <= reach * reach; ++i) {
      KyGeVector3d way;
      if (curve_.evalPointAndDeriv(t, &foot, &way)) return;
      t = std::clamp(t + way.dotProduct(point_ - foot) / way.lengthSqrd(), piece.from, piece.to);
      offer(t);
    }
  }

  void offer(double t) {
    KyGePoint3d p;
    if (curve_.evalPoint(t, &p) || !(p.distanceTo(point_) <= nearest_)) return;
    nearest_ = p.distanceTo(point_);
    param_ = t;
  }

  const QvBaseNurbsCurve& curve_;
  const KyGePoint3d& point_;
  double nearest_;
  std::optional<double> param_;
  QvCurvePiece place_;
};

class MeetingSearch {
 public:
  MeetingSearch(const QvBaseCurve& first, const QvBaseCurve& second, const QvCurvePieces& a,
                const QvCurvePieces& b, double tol)
      : first_(first),
        second_(second),
        a_(a),
        b_(b),
        tol_(tol),
        rounding_(std::max(qvBaseRoundingOf(first), qvBaseRoundingOf(second))),
        fine_(std::max(std::min(tol, QvBase::kTiny), rounding_)),
        slack_(a.margin + b.margin),
        flat_(std::max(fine_, QvBase::kTiny * std::min(a.size, b.size))),
        reach_(0.01 * std::min(a.size, b.size) + std::sqrt(32 * tol * std::max(a.size, b.size))) {}

  int crossCurves(std::vector<QvMeeting>& meetings) {
    // One look into the larger tree for each piece of the other curve.
    const bool isFirstLarger = a_.pieces.size() > b_.pieces.size();
    const QvCurvePieces &larger = isFirstLarger ? a_ : b_, &smaller = isFirstLarger ? b_ : a_;
    for (const QvCurvePiece& piece : smaller.pieces) {
      larger.boxes.visitOverlapping(grownBy(KgeBox2d(piece.hull()), tol_ + slack_), [&](int32_t i) {
        isFirstLarger ? meet(larger.pieces[i], piece) : meet(piece, larger.pieces[i]);
      });
    }
    return finish(meetings);
  }

  int crossItself(double loopTol, std::vector<QvMeeting>& meetings) {
    loopTol_ = loopTol;
    for (size_t i = 0; i < a_.pieces.size(); ++i) {
      meetItself(a_.pieces[i]);
      a_.boxes.visitOverlapping(grownBy(KgeBox2d(a_.pieces[i].hull()), tol_), [&](int32_t k) {
        if (k > static_cast<int32_t>(i)) meet(a_.pieces[i], a_.pieces[k]);
      });
    }
    return finish(meetings);
  }

 private:
  struct Found : QvMeeting {
    KyGePoint3d point;
    double near;
  };

  bool isSelf() const { return &first_ == &second_; }
  bool isPoint(const QvCurvePiece& piece) const { return ::isPoint(piece, fine_ + slack_); }
  bool isStraight(const QvCurvePiece& piece) const { return isPoint(piece) || ::isStraight(piece, flat_); }

  void meet(const QvCurvePiece& a, const QvCurvePiece& b) {
    if (!work_.spend() || areParted(a, b, tol_ + slack_)) return;
    // Neighbours that meet only once do so where one goes on as the other.
    if (isSelf() && a.to == b.from && (goOnForward(a, b) || canCrossOnlyOnce(a, b, 0))) return;
    const bool areApart = tol_ > fine_ && areParted(a, b, fine_ + slack_);
    if (canCrossOnlyOnce(a, b, fine_)) {
      if (areApart || findCrossing(a, b)) return;
      if (isStraight(a) && isStraight(b)) return findTouch(a, b);
    } else if ((isStraight(a) && isStraight(b)) || (areApart && isBentLittle(a) && isBentLittle(b))) {
      return findTouch(a, b);
    } else if (runAlong(a, b, second_) || runAlong(b, a, first_)) {
      return;
    }
    QvCurvePiece left, right;
    const bool isFirstLarger = isStraight(a) == isStraight(b) ? a.size >= b.size : isStraight(b);
    if (isPoint(b) || (isFirstLarger && !isPoint(a))) {
      a.halve(left, right);
      meet(left, b);
      meet(right, b);
    } else {
      b.halve(left, right);
      meet(a, left);
      meet(a, right);
    }
  }

  void meetItself(const QvCurvePiece& piece) {
    if (!work_.spend() || piece.isForward || isPoint(piece)) return;
    QvCurvePiece left, right;
    piece.halve(left, right);
    meetItself(left);
    meetItself(right);
    meet(left, right);
  }

  // Whether neighbours, taken together, never turn back.
  static bool goOnForward(const QvCurvePiece& a, const QvCurvePiece& b) {
    const KyGeVector2d along = b.points[b.count - 1] - a.points[0];
    const auto goesForward = [&along](const QvCurvePiece& piece) {
      for (int i = 1; i < piece.count; ++i) {
        if (!(along.dotProduct(piece.points[i] - piece.points[i - 1]) >= 0)) return false;
      }
      return true;
    };
    return goesForward(a) && goesForward(b);
  }

  // Goes from where the chords cross to where the pieces do. False unless that leads to a crossing in both.
  bool findCrossing(const QvCurvePiece& a, const QvCurvePiece& b) {
    const KyGeVector2d u = a.points[a.count - 1] - a.points[0], v = b.points[b.count - 1] - b.points[0],
                       between = b.points[0] - a.points[0];
    const double chords = u.crossProduct(v);
    if (chords == 0) return false;
    const auto within = [](double part) { return std::clamp(part, 0.0, 1.0); };
    double s = std::lerp(a.from, a.to, within(between.crossProduct(v) / chords));
    double t = std::lerp(b.from, b.to, within(between.crossProduct(u) / chords));
    const auto isLost = [](const QvCurvePiece& piece, double param) {
      const double half = (piece.to - piece.from) / 2;
      return !(param >= piece.from - half && param <= piece.to + half);
    };
    constexpr int kMostSteps = 12;
    double last = DBL_MAX;
    for (int i = 0; i < kMostSteps; ++i) {
      KyGePoint3d p, q;
      KyGeVector3d onFirst, onSecond;
      if (first_.evalPointAndDeriv(s, &p, &onFirst) || second_.evalPointAndDeriv(t, &q, &onSecond))
        return false;
      const KyGeVector3d gap = q - p;
      const double area = qvBaseVecTriple(onFirst, onSecond);
      const double stepFirst = qvBaseVecTriple(gap, onSecond) / area,
                   stepSecond = qvBaseVecTriple(gap, onFirst) / area;
      s += stepFirst;
      t += stepSecond;
      if (isLost(a, s) || isLost(b, t)) return false;
      const double speedFirst = onFirst.length(), speedSecond = onSecond.length();
      const double length = std::max(std::abs(stepFirst) * speedFirst, std::abs(stepSecond) * speedSecond);
      // Where a curve is fast, even the next parameter can be a long way off.
      const double resolution = 4 * DBL_EPSILON * (std::abs(s) * speedFirst + std::abs(t) * speedSecond);
      const double near = std::max(fine_, resolution);
      // Far from the origin the steps end in noise.
      if (length > std::max(rounding_, resolution) && !(length > last / 2 && length <= near)) {
        last = length;
        continue;
      }
      if (!moveInto(a, near / speedFirst, s) || !moveInto(b, near / speedSecond, t)) return false;
      // Where curves run together round a corner, the sides of one cross those of the other there.
      const bool isAtCorner = isAtEnd(a, near / speedFirst, s) && isAtEnd(b, near / speedSecond, t);
      return (isAtCorner && isWithinRun(t)) || add(s, t, near);
    }
    return false;
  }

  // Whether a parameter lies in a piece; one that misses its end by no more than `slack` becomes that end.
  static bool moveInto(const QvCurvePiece& piece, double slack, double& param) {
    const double inside = std::clamp(param, piece.from, piece.to);
    if (!(std::abs(param - inside) <= slack)) return false;
    param = inside;
    return true;
  }

  static bool isAtEnd(const QvCurvePiece& piece, double slack, double param) {
    return param - piece.from <= slack || piece.to - param <= slack;
  }

  void findTouch(const QvCurvePiece& a, const QvCurvePiece& b) {
    // The two sides of a sharp bend touch there, but the curve doesn't meet itself.
    if (isSelf() && !canCrossOnlyOnce(a, b, 0)) return;
    const auto [onA, onB] = nearestOfChords(a, b);
    QvBase2dCurveComputeDist search(&first_, &second_, fine_);
    if (search.run(std::lerp(a.from, a.to, onA), std::lerp(b.from, b.to, onB))) return;
    if (search.distSq <= tol_ * tol_ && !isWithinRun(search.t))
      add(search.s, search.t, std::max(fine_, std::sqrt(search.distSq)));
  }

  // Whether a piece lies on the other curve all along.
  bool runAlong(const QvCurvePiece& piece, const QvCurvePiece& near, const QvBaseCurve& other) const {
    const auto isAside = [&](const KyGePoint2d& p) {
      return std::abs(near.along.crossProduct(p - near.points[0])) > near.width + tol_ + slack_;
    };
    // With a wide tolerance, short pieces too would be halved for long.
    const bool isShort = piece.size <= reach_;
    if (isSelf() || (isShort && tol_ <= fine_) || !isBentLittle(piece) || !isBentLittle(near) ||
        isAside(piece.points[0]) || isAside(piece.points[piece.count - 1]))
      return false;
    const QvBaseCurve& own = &other == &second_ ? first_ : second_;
    // Uneven steps, so that curves which only cross again and again aren't taken for one.
    for (const double part : {0.5, 0.03, 0.29, 0.76, 0.98}) {
      KyGePoint3d p, foot;
      double t, distanceSqrd;
      if (own.evalPoint(std::lerp(piece.from, piece.to, part), &p)) return false;
      const double onChord = near.along.dotProduct(seen(p) - near.points[0]) /
                             near.points[0].distanceTo(near.points[near.count - 1]);
      if (other.closestParamFrom(p, std::lerp(near.from, near.to, onChord), &foot, &t, &distanceSqrd) ||
          !(distanceSqrd <= tol_ * tol_))
        return false;
    }
    const QvCurvePiece& onSecond = &other == &second_ ? near : piece;
    return !isShort || isWithinRun((onSecond.from + onSecond.to) / 2);
  }

  // Whether the curves run together on both sides of a place of the second one.
  bool isWithinRun(double t) const {
    KyGePoint3d p;
    KyGeVector3d deriv;
    if (isSelf() || second_.evalPointAndDeriv(t, &p, &deriv)) return false;
    const double step = reach_ / std::max(deriv.length(), rounding_);
    const auto isOnFirst = [&](double param) {
      double onFirst;
      param = std::clamp(param, second_.startParam(), second_.endParam());
      return !second_.evalPoint(param, &p) && passesPoint(first_, p, tol_, &onFirst);
    };
    return isOnFirst(t - step) && isOnFirst(t + step);
  }

  // Notes a meeting, unless its points are too far apart. Where a curve meets itself there must be a loop.
  bool add(double s, double t, double near) {
    KyGePoint3d p, q;
    if (first_.evalPoint(s, &p) || second_.evalPoint(t, &q) || !(p.distanceTo(q) <= 2 * near)) return false;
    if (isSelf() && s > t) std::swap(s, t);
    if (!isSelf() || isLoop(s, t)) found_.push_back({{s, t}, p, near});
    return true;
  }

  // Whether the curve gets away from the crossing on its way from one parameter to the other; a closed one
  // the other way round too.
  bool isLoop(double s, double t) const {
    KyGePoint3d crossing, start, end;
    first_.evalPoint(s, &crossing);
    const auto isAway = [&](double param) {
      KyGePoint3d p;
      return !first_.evalPoint(param, &p) && p.distanceTo(crossing) > loopTol_;
    };
    const double middle = (s + t) / 2, half = (first_.endParam() - first_.startParam()) / 2;
    const bool isClosed =
        !first_.startPoint(&start) && !first_.endPoint(&end) && start.distanceTo(end) <= loopTol_;
    return isAway(middle) &&
           (!isClosed || isAway(middle + half <= first_.endParam() ? middle + half : middle - half));
  }

  int finish(std::vector<QvMeeting>& meetings) {
    meetings.clear();
    if (!work_.isSpent()) takeEachOnce(meetings);
    if (work_.isSpent()) {
      meetings.clear();
      Qv::writeLog("curves are too tangled to be intersected", Qv::kLogError);
      return kQvFailed;
    }
    const bool goesBySecond = first_.curveType() < second_.curveType();
    std::sort(meetings.begin(), meetings.end(), [&](const QvMeeting& a, const QvMeeting& b) {
      return goesBySecond ? a.second < b.second : a.first < b.first;
    });
    return kQvOk;
  }

  // Neighbouring pieces find what lies at their common end twice, and so do those along a touch.
  void takeEachOnce(std::vector<QvMeeting>& meetings) {
    std::sort(found_.begin(), found_.end(),
              [](const Found& a, const Found& b) { return a.point.x < b.point.x; });
    for (auto found = found_.begin(), window = found; found != found_.end() && !work_.isSpent(); ++found) {
      while (found->point.x - window->point.x > reach_) ++window;
      const auto isSame = [&](const Found& other) {
        return std::abs(other.point.y - found->point.y) <= reach_ && work_.spend() &&
               isSameMeeting(first_, second_, other, *found, reach_, std::max(other.near, found->near));
      };
      if (std::none_of(window, found, isSame)) meetings.push_back(*found);
    }
  }

  const QvBaseCurve &first_, &second_;
  const QvCurvePieces &a_, &b_;
  // How near the curves come where they touch (`tol_`), and where they cross (`fine_`).
  const double tol_, rounding_, fine_;
  // How far the curves may leave their pieces.
  const double slack_;
  // The width of a piece that counts as straight.
  const double flat_;
  // A length that no touch reaches: curves that stay within `tol_` for longer run together.
  const double reach_;
  double loopTol_ = 0;
  QvAllowance work_{kMostWork};
  std::vector<Found> found_;
};

// The pieces of a curve. Those of a spline are kept with it, others are made in `own`.
const QvCurvePieces& piecesOf(const QvBaseCurve& curve, const KgeBox2d* window,
                              std::optional<QvCurvePieces>& own) {
  const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve);
  return nurbs ? nurbs->pieces() : own.emplace(curve, window);
}

}  // namespace

int findMeetings(const QvBaseCurve& first, const QvBaseCurve& second, double tol,
                 std::vector<QvMeeting>& meetings) {
  std::optional<QvCurvePieces> ownFirst, ownSecond;
  // The one with ends says how much of the other one matters.
  const bool beginsWithFirst = first.isBounded();
  const QvCurvePieces& a = piecesOf(beginsWithFirst ? first : second, nullptr, ownFirst);
  const QvCurvePieces& b = piecesOf(beginsWithFirst ? second : first, &a.box, ownSecond);
  return MeetingSearch(first, second, beginsWithFirst ? a : b, beginsWithFirst ? b : a, tol)
      .crossCurves(meetings);
}

int findSelfMeetings(const QvBaseCurve& curve, double tol, double loopTol, std::vector<QvMeeting>& meetings) {
  std::optional<QvCurvePieces> own;
  const QvCurvePieces& pieces = piecesOf(curve, nullptr, own);
  return MeetingSearch(curve, curve, pieces, pieces, tol).crossItself(loopTol, meetings);
}

bool passesPoint(const QvBaseCurve& curve, const KyGePoint3d& point, double tol, double* t) {
  if (const QvBaseNurbsCurve* nurbs = qvBaseAsNurbs(&curve)) {
    const std::optional<double> place = PlaceSearch(*nurbs, point, tol).find();
    if (place) *t = *place;
    return place.has_value();
  }
  KyGePoint3d nearest;
  double distance;
  return !curve.closestPointTo(point, &nearest, t, &distance) && distance <= tol;
}

// No simple fraction: in the middle of two crossings there is often a third.
static constexpr double kBetween = 0.382;

// Whether a curve that is near a point at two parameters stays there in between, or does so over its seam.
// Otherwise it comes by twice.
static bool isOnePassage(const QvBaseCurve& curve, double a, double b, const KyGePoint3d& point,
                         double near) {
  const auto stays = [&](double from, double to) {
    KyGePoint3d p;
    return !curve.evalPoint(std::lerp(from, to, kBetween), &p) && p.distanceTo(point) <= near;
  };
  const auto [low, high] = std::minmax(a, b);
  return stays(low, high) || (stays(curve.startParam(), low) && stays(high, curve.endParam()));
}

bool isSameMeeting(const QvBaseCurve& first, const QvBaseCurve& second, const QvMeeting& a,
                   const QvMeeting& b, double reach, double tol) {
  KyGePoint3d p, q;
  if (first.evalPoint(a.first, &p) || first.evalPoint(b.first, &q)) return false;
  const double distance = p.distanceTo(q);
  if (distance <= 4 * tol)
    return isOnePassage(first, a.first, b.first, p, 8 * tol) &&
           isOnePassage(second, a.second, b.second, p, 8 * tol);
  if (distance > reach) return false;
  return !first.evalPoint(std::lerp(a.first, b.first, kBetween), &p) &&
         !second.evalPoint(std::lerp(a.second, b.second, kBetween), &q) && p.distanceTo(q) <= 4 * tol;
}
