/*
 * Normalizes circular arcs and cuts them into chords. An arc made from two angles starts in the
 * first turn and may end in the second, and both the box and the cutting count on this range.
 * Cutting settles the step, puts down the exact start, then the vertices at multiples of the step,
 * from the table or computed, and at last the exact end.
 */
#include "display/shapes/chords.h"

#include <array>

#include "geometry/basics/turns.h"

namespace {

constexpr double kDegree = kgeTurn / 360;
// What the way from degrees to radians and back may have lost.
constexpr double kSameDegrees = 1e-9;

const KyGeVector2d& roundedDirection(int degrees) {
  static const auto kDirections = [] {
    const auto rounded = [](double value) { return std::round(value * 1e6) / 1e6; };
    std::array<KyGeVector2d, 361> directions;
    for (int i = 0; i <= 360; ++i)
      directions[i] = {rounded(std::cos(i * kDegree)), rounded(std::sin(i * kDegree))};
    return directions;
  }();
  return kDirections[degrees];
}

bool takesTables(QvChords kind, bool keepsStep, double degrees, double startDegrees) {
  const bool isInSecondTurn = degrees > 360;
  switch (kind) {
    case QvChords::kPlain:
      return keepsStep;
    case QvChords::kPatterned:
      return keepsStep && !isInSecondTurn;
    case QvChords::kDispersed:
      // Cutting off the fraction must not lead back before the start: with a start of 10.2 and a
      // vertex at 10.5 degrees, the table would give 10, so the vertex is computed instead.
      return isInSecondTurn || std::trunc(degrees) >= startDegrees;
    case QvChords::kCentreLine:
      return keepsStep && isInSecondTurn;
  }
  return false;
}

void appendBetween(const QvDisplayArc& arc, double step, QvChords kind, bool keepsStep,
                   std::vector<KyGePoint2d>& points) {
  const double from = arc.start / kDegree, to = arc.end / kDegree;
  // Starts at the first multiple beyond the start and stops short of the end, as the caller adds
  // both: from 10 to 30 by 5 gives 15, 20 and 25.
  for (double count = std::floor((from + kSameDegrees) / step) + 1; count * step < to - kSameDegrees;
       ++count) {
    const double degrees = count * step;
    const int whole = static_cast<int>(degrees > 360 ? degrees - 360 : degrees);
    points.push_back(takesTables(kind, keepsStep, degrees, from)
                         ? arc.center + roundedDirection(whole) * arc.radius
                         : arc.at(degrees * kDegree));
  }
}

// Bounds the vertices of one turn to about 36000 and keeps the step above zero for an arc without
// sweep.
constexpr double kFinestStep = 0.01;

}  // namespace

double intoFirstTurn(double angle) {
  if (angle >= 0 && angle <= kgeTurn) return angle;
  angle = std::fmod(angle, kgeTurn);
  return angle < 0 ? angle + kgeTurn : angle;
}

QvDisplayArc QvDisplayArc::between(const KyGePoint2d& center, double radius, double start, double end) {
  const double span = end - start, first = intoFirstTurn(start);
  if (!std::isfinite(span)) return {center, radius, start, NAN};
  if (span >= kgeTurn) return {center, radius, first, first + kgeTurn};
  if (span >= 0 && first == start) return {center, radius, start, end};
  // An end before the start is reached in the next turn: 350 to 10 degrees has a span of -340,
  // which becomes 20, so the arc ends at 370.
  return {center, radius, first, first + intoFirstTurn(span)};
}

QvDisplayArc QvDisplayArc::circle(const KyGePoint2d& center, double radius) {
  return {center, radius, 0, kgeTurn};
}

bool QvDisplayArc::isCircle() const { return end >= start + kgeTurn; }

bool QvDisplayArc::sweeps(double angle) const {
  return isCircle() || intoFirstTurn(angle - start) <= end - start;
}

QvRect QvDisplayArc::box() const {
  if (isCircle()) return QvRect::between(center, center).widened(radius);
  QvRect box = QvRect::between(at(start), at(end));
  constexpr KyGeVector2d kAxes[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
  for (int quarter = 1; quarter < 8 && quarter * (kgeTurn / 4) <= end; ++quarter) {
    if (quarter * (kgeTurn / 4) >= start) box.add(center + kAxes[quarter % 4] * radius);
  }
  return box;
}

double appendChords(const QvDisplayArc& arc, double step, QvChords kind, std::vector<KyGePoint2d>& points) {
  if (!arc.isFinite()) return step;
  const double sweep = (arc.end - arc.start) / kDegree;
  // A sweep of 40 degrees is short of ten steps of 5, so the step becomes 4.
  const bool keepsStep = kind == QvChords::kDispersed || sweep + kSameDegrees >= 10 * step;
  step = std::max(kFinestStep, keepsStep ? step : sweep / 10);
  const KyGePoint2d first = arc.at(arc.start);
  points.push_back(first);
  appendBetween(arc, step, kind, keepsStep, points);
  points.push_back(arc.isCircle() ? first : arc.at(arc.end));
  return step;
}
