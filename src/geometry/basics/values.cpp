/*
 * Carries out the longer operations of the vector, point and matrix types. Most turns, scalings
 * and mirrorings of points and vectors build a matrix and apply it through `transformBy`. Matrices
 * that keep a point or plane in place are made in two steps: first the linear part, then the
 * translation that puts the fixed point back. Planes pass through `frameOf` to get an origin and
 * axes. Input without a direction or an inverse is mostly answered with the identity, zero or the
 * unchanged value, not with an error.
 */
#include "geometry/basics/values.h"

#include <algorithm>
#include <cfloat>
#include <numbers>

#include "geometry/basics/kernel_plane.h"
#include "geometry/basics/kernel_vectors.h"
#include "geometry/figures/line_intersection.h"

// Initialized at compile time, so code that runs before `main` can already read it.
constinit KyGeTol KyGeContext::gTol;

namespace {

// A matrix is singular when its determinant is smaller than this.
constexpr double kSingular = 1e-300;

// Brings an angle between -2 pi and 2 pi to where `angle()` counts, from 0 up to 2 pi; 0 for no number.
double inFullTurn(double angle) {
  constexpr double fullTurn = 2 * std::numbers::pi;
  if (angle < 0) angle += fullTurn;
  // A tiny negative angle such as -1e-20 is rounded to a full turn when raised, and comes back as
  // 0 here.
  return angle < fullTurn ? angle : 0;
}

// `linear`, which moves nothing yet, moved so that it takes `from` to `to`.
KyGeMatrix3d moved(KyGeMatrix3d linear, const KyGePoint3d& from, const KyGePoint3d& to) {
  // `linear * from` is where the point lands without a translation; the difference to `to` is what
  // is still lacking.
  return linear.setTranslation(to - linear * from);
}

// The rotation about a unit axis, its angle given by cosine and sine.
KyGeMatrix3d turnAbout(const KyGeVector3d& axis, double cosine, double sine, const KyGePoint3d& center) {
  const auto turned = [&](const KyGeVector3d& v) {
    // Only the part across the axis turns; the part along it is kept. This holds for a unit axis
    // only, as a longer one would stretch `along`.
    const KyGeVector3d along = axis * axis.dotProduct(v);
    return along + (v - along) * cosine + axis.crossProduct(v) * sine;
  };
  const KyGeMatrix3d turn(turned(KyGeVector3d::kXAxis), turned(KyGeVector3d::kYAxis),
                          turned(KyGeVector3d::kZAxis), {});
  return moved(turn, center, center);
}

// The three principal planes are known by their value.
KgePlane frameOf(const KyGePlane& plane) {
  // The constants also fix the axes. Computed from a normal along Y, they would be -X and Z, while
  // `kgeZXPlane` has Z and X.
  if (plane == KyGePlane::kXYPlane) return kgeXYPlane;
  if (plane == KyGePlane::kYZPlane) return kgeYZPlane;
  return plane == KyGePlane::kZXPlane ? kgeZXPlane : plane.getKgePlane();
}

// Moves each point by `step` for each unit of its height above the plane.
KyGeMatrix3d movedByHeight(const KgePlane& plane, const KyGeVector3d& step) {
  const KyGeVector3d& up = plane.normal();
  // A world axis rises above the plane by its coordinate of `up`, so its image is the axis plus
  // that many steps. The plane's origin has height 0 and stays.
  const KyGeMatrix3d linear(KyGeVector3d::kXAxis + step * up.x, KyGeVector3d::kYAxis + step * up.y,
                            KyGeVector3d::kZAxis + step * up.z, {});
  return moved(linear, plane.origin(), plane.origin());
}

}  // namespace

KyGeVector2d& KyGeVector2d::rotateBy(double angle) { return transformBy(KyGeMatrix2d::rotation(angle)); }

KyGeVector2d& KyGeVector2d::mirror(const KyGeVector2d& line) {
  // Taking away the part across the line once would put the vector on the line; twice puts it on
  // the other side.
  const KyGeVector2d across = line.perpVector().normal();
  return *this -= across * (2 * dotProduct(across));
}

KyGePoint2d& KyGePoint2d::rotateBy(double angle, const KyGePoint2d& center) {
  return transformBy(KyGeMatrix2d::rotation(angle, center));
}

KyGePoint2d& KyGePoint2d::scaleBy(double factor, const KyGePoint2d& center) {
  return transformBy(KyGeMatrix2d::scaling(factor, center));
}

KyGePoint2d& KyGePoint2d::mirror(const KyGeLine2d& line) {
  return transformBy(KyGeMatrix2d::mirroring(line));
}

double KyGeVector2d::angle() const {
  // `atan2` would pass on the sign of a zero.
  if (y == 0 && x >= 0) return 0;
  // For y = -0.0 and a negative x, `atan2` gives -pi, which is raised to pi here.
  return inFullTurn(std::atan2(y, x));
}

double KyGeVector2d::angleTo(const KyGeVector2d& v) const {
  // The lower bound prevents a division by 0. A zero vector thus gives a right angle, whereas the
  // 3D `angleTo` gives 0.
  const double lengths = std::max(length() * v.length(), double{FLT_MIN});
  // Rounding can carry the cosine of parallel vectors just past 1, where `acos` has no value.
  return std::acos(std::clamp(dotProduct(v) / lengths, -1.0, 1.0));
}

KyGeVector2d KyGeVector3d::convert2d(const KyGePlane& plane) const {
  // The order z, x follows the axes of `kgeZXPlane`. Every plane other than these two is read as
  // the XY plane, slanted ones included.
  if (plane == KyGePlane::kYZPlane) return {y, z};
  if (plane == KyGePlane::kZXPlane) return {z, x};
  return {x, y};
}

KyGeVector3d& KyGeVector3d::rotateBy(double angle, const KyGeVector3d& axis) {
  return transformBy(KyGeMatrix3d::rotation(angle, axis));
}

KyGeVector3d& KyGeVector3d::mirror(const KyGeVector3d& planeNormal) {
  // With v = p + h, where p lies in the plane and h along the normal, the mirrored vector is p - h
  // = 2p - v.
  return *this = orthoProject(planeNormal) * 2 - *this;
}

double KyGeVector3d::scaledLength() const { return std::hypot(std::hypot(x, y), z); }

double KyGeVector3d::normalizeGetLength(double limit) {
  const double before = length();
  // Written this way round, a length that is no number leaves the vector as it is, too.
  if (!(before > limit)) return 0;
  *this /= before;
  return before;
}

KyGeVector3d& KyGeVector3d::setLength(double newLength) {
  // Far below `kNoLength`, so that even very short vectors reach the new length. The zero vector
  // stays zero, and a negative length reverses the direction.
  constexpr double kNoDirection = 1e-300;
  normalizeGetLength(kNoDirection);
  return *this *= newLength;
}

KyGeVector3d KyGeVector3d::orthoProject(const KyGeVector3d& planeNormal) const {
  const KyGeVector3d unit = planeNormal.normal();
  return *this - unit * dotProduct(unit);
}

KyGeVector3d KyGeVector3d::project(const KyGeVector3d& planeNormal, const KyGeVector3d& direction) const {
  bool onPlane = false;
  KyGePoint3d projected;
  // The vector is taken for a point and the plane goes through the origin, so the place where the
  // line meets the plane is the projected vector.
  KyGeUtils::intersectLinePlane(KyGePoint3d::kOrigin, planeNormal, asPoint(), direction, onPlane, projected,
                                KyGeContext::gTol);
  return projected.asVector();
}

double KyGeVector3d::angleTo(const KyGeVector3d& v) const {
  KyGeVector3d a = *this, b = v;
  if (a.normalizeGetLength(KyGe::kNoLength) == 0 || b.normalizeGetLength(KyGe::kNoLength) == 0) return 0;
  // Unlike an arc cosine, this stays accurate for angles near 0 and pi.
  return std::atan2(a.crossProduct(b).length(), a.dotProduct(b));
}

double KyGeVector3d::angleTo(const KyGeVector3d& v, const KyGeVector3d& reference) const {
  constexpr double kNoTurn = 1e-10;
  // The product isn't normalized, so the threshold depends on the lengths of all three vectors.
  // From X to Y with the reference -Z it is -1, and the quarter turn becomes three quarters.
  const bool isClockwise = crossProduct(v).dotProduct(reference) < -kNoTurn;
  return isClockwise ? inFullTurn(-angleTo(v)) : angleTo(v);
}

double KyGeVector3d::angleOnPlane(const KyGePlane& plane) const {
  // Measuring towards the X axis as seen from below equals measuring from it as seen from above:
  // the Y axis gives pi / 2. Other planes have no angle and give 0.
  return plane == KyGePlane::kXYPlane ? angleTo(kXAxis, -kZAxis) : 0;
}

KyGePoint2d KyGePoint3d::convert2d(const KyGePlane& plane) const {
  const KyGeVector2d v = asVector().convert2d(plane);
  return {v.x, v.y};
}

KyGePoint3d& KyGePoint3d::rotateBy(double angle, const KyGeVector3d& axis, const KyGePoint3d& center) {
  return transformBy(KyGeMatrix3d::rotation(angle, axis, center));
}

KyGePoint3d& KyGePoint3d::scaleBy(double factor, const KyGePoint3d& center) {
  return transformBy(KyGeMatrix3d::scaling(factor, center));
}

KyGePoint3d& KyGePoint3d::mirror(const KyGePlane& plane) {
  return transformBy(KyGeMatrix3d::mirroring(plane));
}

KyGePoint3d KyGePoint3d::orthoProject(const KyGePlane& plane) const {
  return project(plane, frameOf(plane).normal());
}

KyGePoint3d KyGePoint3d::project(const KyGePlane& plane, const KyGeVector3d& direction) const {
  return KyGeMatrix3d::projection(plane, direction) * *this;
}

KyGePoint3d& KyGePoint3d::transformBy_new(const KyGeMatrix3d& matrix) {
  // Needs the old coordinates, so it must come before `transformBy` overwrites them.
  const double divisor = matrix(3, 0) * x + matrix(3, 1) * y + matrix(3, 2) * z + matrix(3, 3);
  return transformBy(matrix) /= divisor;
}

KyGeMatrix2d KyGeMatrix2d::inverse() const {
  const auto column = [this](int i) { return KyGeVector3d((*this)(0, i), (*this)(1, i), (*this)(2, i)); };
  // The whole 3 by 3 matrix, translation included, fills the linear part of a 3D matrix whose own
  // translation is zero. A singular one therefore gives the identity here as well.
  const KyGeMatrix3d inverted = KyGeMatrix3d(column(0), column(1), column(2), {}).inverse();
  KyGeMatrix2d result;
  for (int row = 0; row < 3; ++row) {
    for (int i = 0; i < 3; ++i) result(row, i) = inverted(row, i);
  }
  return result;
}

KyGeMatrix2d KyGeMatrix2d::rotation(double angle, const KyGePoint2d& center) {
  if (!std::isfinite(angle)) return {};
  const double c = std::cos(angle), s = std::sin(angle);
  // The last entry of each row keeps `center` in place. A quarter turn about (1, 0) has the
  // translation (1, -1): the center goes to (0, 1) and back to (1, 0).
  return {c, -s, center.x - center.x * c + center.y * s, s, c, center.y - center.x * s - center.y * c};
}

KyGeMatrix2d& KyGeMatrix2d::setTranslation(const KyGeVector2d& v) {
  (*this)(0, 2) = v.x;
  (*this)(1, 2) = v.y;
  return *this;
}

void KyGeMatrix2d::getCoordSystem(KyGePoint2d& origin, KyGeVector2d& xAxis, KyGeVector2d& yAxis) const {
  xAxis = column(0);
  yAxis = column(1);
  origin = {column(2).x, column(2).y};
}

// Under uneven scaling the larger factor counts: 2 along x and 3 along y give 3.
double KyGeMatrix2d::scale() const { return std::max(kgeLength2d(column(0)), kgeLength2d(column(1))); }

KyGeMatrix3d KyGeMatrix3d::inverse() const {
  KyGeMatrix3d inverted;
  // When this fails, `inverted` is still the identity it began as.
  inverse(inverted, kSingular);
  return inverted;
}

bool KyGeMatrix3d::inverse(KyGeMatrix3d& out, double tol) const {
  const double determinant = det();
  // On failure `out` isn't touched. A determinant that is no number fails as well.
  if (!(std::abs(determinant) >= tol)) return false;
  // These are copies, so `out` may be this very matrix. Its last row isn't written and must
  // already be right.
  const KyGeVector3d x = column(0), y = column(1), z = column(2), origin = column(3);
  const KyGeVector3d rows[] = {y.crossProduct(z), z.crossProduct(x), x.crossProduct(y)};
  for (int row = 0; row < 3; ++row) {
    for (int i = 0; i < 3; ++i) out(row, i) = rows[row][i] / determinant;
    out(row, 3) = -rows[row].dotProduct(origin) / determinant;
  }
  return true;
}

bool KyGeMatrix3d::inverse_new(KyGeMatrix3d& out) const {
  // The copy lets `out` be this matrix, since cofactors are still read while it is being filled.
  const KyGeMatrix3d m = *this;
  const auto cofactor = [&m](int row, int column) {
    // Counts on from the left-out row and column, wrapping after the fourth. Shifting three rows
    // round doesn't change a determinant's sign, so only `row + column` decides it below.
    const auto entry = [&](int i, int j) { return static_cast<float>(m((row + i) % 4, (column + j) % 4)); };
    const float minor = entry(1, 1) * (entry(2, 2) * entry(3, 3) - entry(2, 3) * entry(3, 2)) -
                        entry(1, 2) * (entry(2, 1) * entry(3, 3) - entry(2, 3) * entry(3, 1)) +
                        entry(1, 3) * (entry(2, 1) * entry(3, 2) - entry(2, 2) * entry(3, 1));
    return (row + column) % 2 == 0 ? minor : -minor;
  };
  float determinant = 0;
  for (int i = 0; i < 4; ++i) determinant += static_cast<float>(m(0, i)) * cofactor(0, i);

  // A smaller determinant counts as 0 in single precision.
  const bool isRegular = std::abs(determinant) > 2e-37f;
  for (int row = 0; row < 4; ++row) {
    for (int i = 0; i < 4; ++i) {
      // Row and column are swapped for the inverse. A singular matrix is passed on itself, rounded
      // to single precision, where `inverse` would give the identity.
      out(row, i) = isRegular ? cofactor(i, row) / determinant : static_cast<float>(m(row, i));
    }
  }
  return isRegular;
}

KyGeMatrix3d KyGeMatrix3d::inverse_new() const {
  KyGeMatrix3d inverted;
  inverse_new(inverted);
  return inverted;
}

KyGeMatrix3d KyGeMatrix3d::rotation(double angle, const KyGeVector3d& axis, const KyGePoint3d& center) {
  const KyGeVector3d unit = axis.normal();
  // An angle that is no number fails these comparisons, so it gives the identity just as a huge
  // angle or a missing axis does.
  const bool turns = std::abs(angle) >= DBL_EPSILON && std::abs(angle) <= 1e10 && unit.lengthSqrd() > 0;
  return turns ? turnAbout(unit, std::cos(angle), std::sin(angle), center) : KyGeMatrix3d();
}

KyGeMatrix3d KyGeMatrix3d::planeToWorld(const KyGeVector3d& normal) {
  KyGeVector3d z = normal.normal();
  // A damaged normal must not take the whole plane into one point.
  if (!(z.lengthSqrd() > 0)) z = KyGeVector3d::kZAxis;
  // Close to the Z axis a cross product with Z would be too short to give a direction, so Y takes
  // its place. The normal Z itself gives X and Y. Another limit would turn the frames of normals
  // in between.
  const bool isNearZ = std::abs(z.x) < 1.0 / 64 && std::abs(z.y) < 1.0 / 64;
  const KyGeVector3d x = (isNearZ ? KyGeVector3d::kYAxis : KyGeVector3d::kZAxis).crossProduct(z).normal();
  return {x, z.crossProduct(x), z, {}};
}

KyGeMatrix3d KyGeMatrix3d::planeToWorld(const KyGePlane& plane) {
  const KgePlane frame = frameOf(plane);
  // The axes are zero then, and a matrix made of them would take everything into one point.
  if (frame.normal().isZeroLength()) return {};
  return {frame.uAxis(), frame.vAxis(), frame.normal(), frame.origin()};
}

KyGeMatrix3d KyGeMatrix3d::mirroring(const KyGePlane& plane) {
  const KgePlane frame = frameOf(plane);
  // A point at height 3 moves by -6 along the normal and ends at -3.
  return movedByHeight(frame, frame.normal() * -2);
}

KyGeMatrix3d KyGeMatrix3d::projection(const KyGePlane& plane, const KyGeVector3d& direction) {
  const KgePlane frame = frameOf(plane);
  const double rise = direction.normal().dotProduct(frame.normal());
  // The step loses one unit of height per unit. Along (1, 0, -1) onto the XY plane it is (1, 0,
  // -1), so a point at height 2 moves by (2, 0, -2). A direction parallel to the plane gives the
  // identity.
  return std::abs(rise) > KyGe::kNoLength ? movedByHeight(frame, direction.normal() / -rise) : KyGeMatrix3d();
}

KyGeMatrix3d KyGeMatrix3d::alignCoordSys(const KyGePoint3d& fromOrigin, const KyGeVector3d& fromX,
                                         const KyGeVector3d& fromY, const KyGeVector3d& fromZ,
                                         const KyGePoint3d& toOrigin, const KyGeVector3d& toX,
                                         const KyGeVector3d& toY, const KyGeVector3d& toZ) {
  // The right factor acts first: it turns world coordinates into those of the first system, which
  // the left one then places in the second.
  return kgeMatrixProduct3d({toX, toY, toZ, toOrigin},
                            KyGeMatrix3d(fromX, fromY, fromZ, fromOrigin).inverse());
}

KyGeMatrix3d KyGeMatrix3d::mirroring(const KyGePoint3d& p1, const KyGePoint3d& p2) {
  constexpr KyGeTol kNoAxis(1e-6);
  if (p1.isEqualTo(p2, kNoAxis)) return {};
  // Mirroring at a line in space is a half turn about it; the exact cosine and sine spare it any
  // rounding.
  return turnAbout((p2 - p1).normal(), -1, 0, p1);
}

KyGeMatrix3d KyGeMatrix3d::alignCoordSys(const KyGePoint3d& p1, const KyGePoint3d& p2, const KyGePoint3d& q1,
                                         const KyGePoint3d& q2) {
  const KyGeVector3d from = p2 - p1, to = q2 - q1;
  const KyGeVector3d down = -KyGeVector3d::kZAxis;
  KyGeMatrix3d turn;
  // The angle is measured and applied about the same downward axis, so the two senses agree.
  if (!from.isZeroLength() && !to.isZeroLength()) turn.setToRotation(from.angleTo(to, down), down);

  const KyGeVector3d turned = turn * from;
  KyGeScale3d factors;
  for (int axis = 0; axis < 3; ++axis) {
    // Such an axis keeps its initial factor, as a quotient would be unbounded or flatten it. From
    // (2, 0, 0) to (0, 6, 0), the turned vector is (0, 2, 0) and only y gets a factor, 3.
    const bool isFlat = std::abs(turned[axis]) <= KyGe::kNoLength || std::abs(to[axis]) <= KyGe::kNoLength;
    if (!isFlat) factors[axis] = to[axis] / turned[axis];
  }
  return moved(kgeMatrixProduct3d(factors, turn), p1, q1);
}

KyGeMatrix3d& KyGeMatrix3d::setTranslation(const KyGeVector3d& v) {
  for (int row = 0; row < 3; ++row) (*this)(row, 3) = v[row];
  return *this;
}

void KyGeMatrix3d::getCoordSystem(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis,
                                  KyGeVector3d& zAxis) const {
  xAxis = column(0);
  yAxis = column(1);
  zAxis = column(2);
  origin = getCsOrigin();
}

double KyGeMatrix3d::scale() const {
  return std::max({column(0).length(), column(1).length(), column(2).length()});
}

double KyGeMatrix3d::norm() const {
  double largest = 0;
  // Walks the linear part row by row; the translation doesn't count.
  for (int i = 0; i < 9; ++i) largest = std::max(largest, std::abs((*this)(i / 3, i % 3)));
  return largest;
}

KyGeMatrix3d& KyGeMatrix3d::copyFrom(const KyGeMatrix2d& m) {
  const KyGeVector2d origin = m.translation();
  // Heights are scaled along with the plane instead of staying as they are.
  return *this = {{m(0, 0), m(1, 0), 0},
                  {m(0, 1), m(1, 1), 0},
                  {0, 0, KyGeMatrix2d::getMatrixScale(m)},
                  {origin.x, origin.y, 0}};
}
