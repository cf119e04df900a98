#include "geometry/kernel/curves_intersect.h"

#include <algorithm>
#include <array>
#include <limits>

#include "geometry/basics/kernel_vectors.h"
#include "geometry/basics/root.h"
#include "geometry/figures/segments.h"
#include "geometry/kernel/kernel_arc.h"

namespace {

// Looks at points in the frame in which an ellipse is the unit circle.
class CircleFrame {
 public:
  explicit CircleFrame(const KgeEllipArc& ellipse)
      : center_(ellipse.center()),
        x_(ellipse.majorAxis() / ellipse.majorRadius()),
        y_(ellipse.minorAxis() / ellipse.minorRadius()) {}

  KyGeVector2d seen(const KyGeVector2d& v) const { return {v.dotProduct(x_), v.dotProduct(y_)}; }
  KyGeVector2d seen(const KyGePoint2d& point) const { return seen(point - center_); }
  // How fast |seen|² grows with the distance of the seen point from the ellipse.
  double growth(const KyGeVector2d& seen) const { return 2 * (x_ * seen.x + y_ * seen.y).length(); }

 private:
  KyGePoint2d center_;
  KyGeVector2d x_, y_;
};

template <class Add>
void findCommonPoints(const KgeEllipArc& ellipse, const KgeLinear& line, double tolerance, const Add& add) {
  // The points start + along * t for t between `from` and `to`.
  const KyGeInterval range = line.getInterval();
  const KyGePoint2d start = line.evalPoint(range.lower);
  KyGeVector2d along = range.isUpperBounded ? line.evalPoint(range.upper) - start : line.step();
  const double length = kgeNormalizeGetLength2d(along, 0);
  constexpr double infinity = std::numeric_limits<double>::infinity();
  const double from = line.typeCode() == KgeType::line ? -infinity : 0;
  const double to = line.typeCode() == KgeType::lineSeg ? length : infinity;

  const CircleFrame frame(ellipse);
  const KyGeVector2d seen = frame.seen(start), step = frame.seen(along);
  const double speed = step.length(), fromCenter = std::abs(seen.crossProduct(step)) / speed;
  // How far the line reaches into the ellipse. Negative when it misses it.
  const double depth = (1 - fromCenter) * speed * ellipse.majorRadius() * ellipse.minorRadius();
  const double rounding = roundingAt({start, ellipse.center()});
  if (!(depth >= -std::max(tolerance, rounding))) return;
  // A chord up to 1e-5 radii is a touch.
  constexpr double kTouch = 2.5e-11;
  const double halfChordSqrd = (1 - fromCenter) * (1 + fromCenter);
  const bool isTouch = halfChordSqrd <= kTouch || depth <= rounding;
  const double half = isTouch ? 0 : std::sqrt(halfChordSqrd) / speed;
  const double middle = -seen.dotProduct(step) / step.lengthSqrd();
  for (const double crossing : {middle - half, middle + half}) {
    const double onCurve = std::clamp(crossing, from, to);
    if (std::abs(onCurve - crossing) <= tolerance) add(start + along * onCurve);
  }
}

// Angles closer than this are one.
constexpr double kSameAngle = 1e-11;

// The way of an ellipse past another one. Its height over the other, at each of its eccentric angles, is
// |seen|² - 1: 0 where they meet, negative inside.
class Passage {
 public:
  // Ellipses that miss each other by no more than `tolerance` still touch. Those that overlap by no more than
  // `rounding` do no more than that.
  Passage(const KgeEllipArc& ellipse, const KgeEllipArc& other, double tolerance, double rounding)
      : tolerance_(tolerance),
        rounding_(rounding),
        frame_(other),
        center_(frame_.seen(ellipse.center())),
        x_(frame_.seen(ellipse.majorAxis() * ellipse.majorRadius())),
        y_(frame_.seen(ellipse.minorAxis() * ellipse.minorRadius())),
        meanBend_(4 * center_.lengthSqrd() + 2 * (x_.lengthSqrd() + y_.lengthSqrd()) - 4),
        bendWave_(6 * center_.dotProduct(x_), 6 * center_.dotProduct(y_)) {}

  // Calls `add` with the angle of every common point, sometimes twice.
  //
  // The height is a sum of waves with up to two crests a turn, so height'' + 4 * height, its bend, is a wave
  // with one. Where the bend keeps its sign for less than a quarter turn, height / cos 2(angle - middle) has
  // at most one extremum, and the height at most one zero on either side of it. Cut into such pieces, the
  // turn hides no crossing.
  template <class Add>
  void findMeetings(const Add& add) const {
    // Ellipses often touch at the end of an axis, where no cut should be.
    constexpr double kFirst = -0.1;
    std::array<double, 8> cuts;
    size_t count = 0;
    for (int i = 0; i <= 5; ++i) cuts[count++] = kFirst + i * kgeTurn / 5;
    const double highest = bendWave_.length();
    if (std::abs(meanBend_) < highest) {
      const double crest = bendWave_.angle(), toZero = std::acos(-meanBend_ / highest);
      cuts[count++] = foldParam(crest - toZero, kFirst, cuts[5]);
      cuts[count++] = foldParam(crest + toZero, kFirst, cuts[5]);
      std::sort(cuts.begin(), cuts.end());
    }
    Place start = at(cuts[0]);
    for (size_t i = 1; i < count; ++i) {
      const Place end = at(cuts[i]);
      searchPiece(cuts[i - 1], cuts[i], start, end, add);
      start = end;
    }
  }

 private:
  struct Place {
    KyGeVector2d direction;  // the cosine and the sine of the angle
    KyGeVector2d seen;
    double height, slope;
  };
  Place at(double angle) const {
    const KyGeVector2d direction(std::cos(angle), std::sin(angle));
    const KyGeVector2d seen = center_ + x_ * direction.x + y_ * direction.y;
    const KyGeVector2d step = y_ * direction.x - x_ * direction.y;
    return {direction, seen, seen.lengthSqrd() - 1, 2 * seen.dotProduct(step)};
  }
  double bend(const KyGeVector2d& direction) const { return meanBend_ + bendWave_.dotProduct(direction); }

  template <class Add>
  void searchPiece(double low, double high, const Place& start, const Place& end, const Add& add) const {
    const auto addCrossing = [&](double from, double to, double sign) {
      add(findRoot(from, to, kSameAngle, [&](double angle) {
        const Place place = at(angle);
        return std::pair(sign * place.height, sign * place.slope);
      }));
    };
    const double side = start.height < 0 ? -1 : 1;
    if ((end.height < 0) != (start.height < 0)) return addCrossing(low, high, -side);

    // Both ends lie on one side. If the ellipse crosses over in between, it does so around the extremum.
    const KyGeVector2d middle = at((low + high) / 2).direction;
    if (side * bend(middle) < 0) return;
    // The slope of the quotient times the square of its divisor, and the slope of that.
    const auto slopeOfQuotient = [&](const Place& place) {
      const double cosine = middle.dotProduct(place.direction), sine = middle.crossProduct(place.direction);
      const double divisor = cosine * cosine - sine * sine;
      return std::pair(side * (divisor * place.slope + 4 * sine * cosine * place.height),
                       side * divisor * bend(place.direction));
    };
    // Rounding must not hide an extremum at a cut from both pieces.
    constexpr double kRounding = 1e-12;
    if (slopeOfQuotient(start).first > kRounding || slopeOfQuotient(end).first < -kRounding) return;
    const double nearest =
        findRoot(low, high, kSameAngle, [&](double angle) { return slopeOfQuotient(at(angle)); });
    const Place place = at(nearest);
    const double height = side * place.height, growth = frame_.growth(place.seen);
    if (height < -rounding_ * growth) {
      addCrossing(low, nearest, -side);
      addCrossing(nearest, high, side);
    } else if (height <= tolerance_ * growth) {
      add(nearest);
    }
  }

  const double tolerance_, rounding_;
  const CircleFrame frame_;
  const KyGeVector2d center_, x_, y_;
  const double meanBend_;
  const KyGeVector2d bendWave_;
};

// How far beyond its ends an arc still meets others: by the tolerance as a length, or as a part of its own.
double slackOf(const KgeEllipArc& arc, double tolerance) {
  return tolerance * std::max(1.0, arc.majorRadius() * std::min(1.0, arc.endParam() - arc.startParam()));
}

// Whether an arc reaches a point of its whole ellipse.
bool hasPoint(const KgeEllipArc& arc, const KyGePoint2d& point, double tolerance) {
  double param = 0;
  arc.paramOf(point, param);
  const double slack = slackOf(arc, tolerance) / arc.majorRadius();
  return param >= arc.startParam() - slack && param <= arc.endParam() + slack;
}

// Whether two ellipses are the same, whichever of the axes comes first.
bool coincide(const KgeEllipArc& a, const KgeEllipArc& b, double tolerance) {
  const auto areNear = [tolerance](double x, double y) { return std::abs(x - y) < tolerance; };
  const double onMajor = std::abs(a.majorAxis().dotProduct(b.majorAxis())),
               onMinor = std::abs(a.majorAxis().dotProduct(b.minorAxis()));
  const bool isTurned = onMinor > onMajor, isCircle = areNear(a.majorRadius(), a.minorRadius());
  return areNear(a.center().x, b.center().x) && areNear(a.center().y, b.center().y) &&
         areNear(a.majorRadius(), isTurned ? b.minorRadius() : b.majorRadius()) &&
         areNear(a.minorRadius(), isTurned ? b.majorRadius() : b.minorRadius()) &&
         (isCircle || std::max(onMajor, onMinor) > 0.9999999999);
}

template <class Add>
void findCommonPoints(const KgeEllipArc& ellipse, const KgeEllipArc& other, double tolerance,
                      const Add& add) {
  const double rounding =
      roundingAt({ellipse.center(), ellipse.evalPoint(0), other.center(), other.evalPoint(0)});
  Passage(ellipse, other, std::max(tolerance, rounding), rounding).findMeetings([&](double angle) {
    const KyGePoint2d point = ellipse.evalPoint(angle);
    if (hasPoint(other, point, tolerance)) add(point);
  });
}

bool hasUsableRadii(const KgeEllipArc& ellipse, double tolerance) {
  const double a = ellipse.majorRadius(), b = ellipse.minorRadius();
  return std::min(a, b) >= tolerance && std::isfinite(a + b);
}

bool isOn(const KgeEllipArc& arc, const KyGePoint2d& point, double tolerance) {
  const CircleFrame frame(arc);
  const KyGeVector2d seen = frame.seen(point);
  const double limit = std::max(tolerance, roundingAt({point, arc.center()}));
  return std::abs(seen.lengthSqrd() - 1) <= limit * frame.growth(seen) && hasPoint(arc, point, tolerance);
}
bool isOn(const KgeLinear& line, const KyGePoint2d& point, double tolerance) {
  return line.isOn(point, KyGeTol(std::max(tolerance, roundingAt({point, line.pointOnLine()}))));
}

template <class Visit>
void visitEnds(const KgeCurve& curve, const Visit& visit) {
  if (curve.typeCode() == KgeType::line || curve.isClosed(kgeTol)) return;
  const KyGeInterval range = curve.getInterval();
  visit(curve.evalPoint(range.lower));
  if (range.isUpperBounded) visit(curve.evalPoint(range.upper));
}

}  // namespace

template <class Other>
void KgeCurvesIntersect::addCommonPoints(const KgeEllipArc& arc, const Other& other) {
  const double tolerance = tol_.equalPoint();
  findCommonPoints(arc, other, tolerance, [&](const KyGePoint2d& point) {
    const auto isSame = [&](const KyGePoint2d& found) { return found.distanceTo(point) < tolerance; };
    if (hasPoint(arc, point, tolerance) && std::none_of(points().begin(), points().end(), isSame))
      points_[count_++] = point;
  });

  // An end that lies on both curves is itself where they meet. Where the whole curves cross at a small angle,
  // rounding puts their crossing some way off.
  const auto isOnBoth = [&](const KyGePoint2d& point) {
    return isOn(arc, point, tolerance) && isOn(other, point, tolerance);
  };
  const auto addEnd = [&](const KyGePoint2d& end) {
    if (!isOnBoth(end)) return;
    const auto isSame = [&](const KyGePoint2d& found) {
      const KyGeVector2d way = found - end;
      return way.length() <= 2 * slackOf(arc, tolerance) || isOnBoth(end + way / 2);
    };
    KyGePoint2d* const last = points_.data() + count_;
    KyGePoint2d* const same = std::find_if(points_.data(), last, isSame);
    KyGePoint2d* const rest = same == last ? last + 1 : std::remove_if(same + 1, last, isSame);
    *same = end;
    count_ = rest - points_.data();
  };
  visitEnds(arc, addEnd);
  visitEnds(other, addEnd);
}

bool KgeCurvesIntersect::intersect() {
  count_ = 0;
  auto [first, second] = curves_;
  if (!first || !second) return false;
  if (first->typeCode() != KgeType::ellipArc) std::swap(first, second);
  if (first->typeCode() != KgeType::ellipArc) return false;

  const auto& arc = static_cast<const KgeEllipArc&>(*first);
  const double tolerance = tol_.equalPoint();
  if (!hasUsableRadii(arc, tolerance)) return false;
  if (const KgeLinear* line = kgeAsLinear(*second)) {
    const double length =
        line->typeCode() == KgeType::lineSeg ? std::abs(line->length()) : line->step().length();
    if (length > tolerance) addCommonPoints(arc, *line);
  } else if (second->typeCode() == KgeType::circArc || second->typeCode() == KgeType::ellipArc) {
    const auto& other = static_cast<const KgeEllipArc&>(*second);
    if (hasUsableRadii(other, tolerance) && !coincide(arc, other, tolerance)) addCommonPoints(arc, other);
  }
  return count_ > 0;
}

double KgeCurvesIntersect::paramOn(int32_t curveIndex, size_t pointIndex) const {
  double param = 0;
  curves_[curveIndex]->paramOf(points_[pointIndex], param);
  return param;
}
