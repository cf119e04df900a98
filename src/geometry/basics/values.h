#pragma once

#include <cmath>

#include "foundation/tolerance.h"
#include "geometry/basics/tolerances.h"

// The values that geometry passes around: points, vectors, scales, matrices, tolerances. Angles are in
// radians. Matrices are row-major with the translation in the last column and act on columns: m * point.

// How far apart two values may be and still count as equal.
class KyGeTol {
 public:
  constexpr KyGeTol() = default;
  constexpr explicit KyGeTol(double both) : equalVector_(both), equalPoint_(both) {}
  constexpr KyGeTol(double equalVector, double equalPoint)
      : equalVector_(equalVector), equalPoint_(equalPoint) {}

  constexpr double equalVector() const { return equalVector_; }
  constexpr double equalPoint() const { return equalPoint_; }
  constexpr void setEqualVector(double value) { equalVector_ = value; }
  constexpr void setEqualPoint(double value) { equalPoint_ = value; }
  constexpr void setEqual(double both) { equalVector_ = equalPoint_ = both; }

 private:
  double equalVector_ = 1e-7;
  double equalPoint_ = 1e-7;
};

struct KyGeContext {
  // Read by every operation that isn't given a tolerance. Only `KyGeTolTmpSet` changes it.
  static KyGeTol gTol;

  static constexpr KyGeTol gZeroTol{0};
  static constexpr KyGeTol gLowTol{1e-5};
  static constexpr KyGeTol gMidiumTol{1e-10};
  static constexpr KyGeTol gHightTol{1e-12};
};

// Replaces `gTol` for a scope. A value that isn't positive leaves its half alone, at the end too. A copy puts
// the same values back once more.
class KyGeTolTmpSet {
 public:
  explicit KyGeTolTmpSet(double equalVector = -1, double equalPoint = -1)
      : saved_(equalVector > 0 ? KyGeContext::gTol.equalVector() : -1,
               equalPoint > 0 ? KyGeContext::gTol.equalPoint() : -1) {
    apply({equalVector, equalPoint});
  }
  virtual ~KyGeTolTmpSet() { apply(saved_); }
  KyGeTolTmpSet(const KyGeTolTmpSet&) = default;

 private:
  static void apply(const KyGeTol& tol) {
    if (tol.equalVector() > 0) KyGeContext::gTol.setEqualVector(tol.equalVector());
    if (tol.equalPoint() > 0) KyGeContext::gTol.setEqualPoint(tol.equalPoint());
  }

  const KyGeTol saved_;
};

// A range of curve parameters. A bound counts only when its flag is set.
struct KyGeInterval {
  double upper = 0;
  double lower = 0;
  double tolerance = KyGeContext::gTol.equalPoint();
  bool isUpperBounded = false;
  bool isLowerBounded = false;

  double lowerBound() const { return lower; }
  double upperBound() const { return upper; }
  // Leaves tolerance and flags alone.
  KyGeInterval& set(double newLower, double newUpper) {
    lower = newLower;
    upper = newUpper;
    return *this;
  }
};

class KgePlane;

// A plane by four numbers. The three principal planes are known by their value, which is no plane equation.
class KyGePlane {
 public:
  double a = 1, b = 1, c = 0, d = 0;

  static const KyGePlane kXYPlane, kYZPlane, kZXPlane;

  // Declared in full by geometry/basics/kernel_plane.h.
  KgePlane getKgePlane() const;

  constexpr KyGePlane() = default;
  constexpr KyGePlane(double a, double b, double c, double d) : a(a), b(b), c(c), d(d) {}
  friend constexpr bool operator==(const KyGePlane& p, const KyGePlane& q) {
    return KyGe::isSameNumber(p.a, q.a) && KyGe::isSameNumber(p.b, q.b) && KyGe::isSameNumber(p.c, q.c) &&
           KyGe::isSameNumber(p.d, q.d);
  }
};
inline constexpr KyGePlane KyGePlane::kXYPlane{1, 1, 0, 0};
inline constexpr KyGePlane KyGePlane::kYZPlane{0, 1, 1, 0};
inline constexpr KyGePlane KyGePlane::kZXPlane{1, 0, 1, 0};

namespace KyGe {

// Some operations take one, for callers who are used to it. None writes it.
enum ErrorCondition { kOk };

constexpr bool isWithin(double difference, double tolerance) {
  return difference <= (tolerance > kNoLength ? tolerance : kNoLength);
}

// What points and vectors share: the operators that follow from the compound ones, and being transformed.
// `Vector` is what moves a `Value`.
template <class Value, class Vector, class Matrix>
class Coordinates {
 public:
  Value& transformBy(const Matrix& matrix) { return self() = matrix * self(); }
  Value& setToProduct(const Matrix& matrix, const Value& value) { return self() = matrix * value; }
  constexpr Value& setToProduct(const Value& value, double factor) { return self() = value * factor; }
  constexpr Value& setToSum(const Value& value, const Vector& vector) { return self() = value + vector; }

  friend constexpr Value operator+(Value value, const Vector& vector) { return value += vector; }
  friend constexpr Value operator-(Value value, const Vector& vector) { return value -= vector; }
  friend constexpr Value operator*(Value value, double factor) { return value *= factor; }
  friend constexpr Value operator/(Value value, double divisor) { return value /= divisor; }
  friend bool operator==(const Value& a, const Value& b) { return a.isEqualTo(b, KyGeContext::gTol); }

 private:
  constexpr Value& self() { return static_cast<Value&>(*this); }
};

}  // namespace KyGe

class KyGeLine2d;
class KyGeMatrix2d;
class KyGeMatrix3d;
class KyGePoint2d;
class KyGePoint3d;

class KyGeVector2d : public KyGe::Coordinates<KyGeVector2d, KyGeVector2d, KyGeMatrix2d> {
 public:
  double x = 0, y = 0;

  static const KyGeVector2d kIdentity, kXAxis, kYAxis;

  constexpr KyGeVector2d() = default;
  constexpr KyGeVector2d(double x, double y) : x(x), y(y) {}
  constexpr KyGeVector2d& set(double newX, double newY) { return *this = {newX, newY}; }
  constexpr double& operator[](int axis) { return axis == 0 ? x : y; }
  constexpr double operator[](int axis) const { return axis == 0 ? x : y; }
  // The translation by this vector.
  operator KyGeMatrix2d() const;

  constexpr KyGeVector2d& operator+=(const KyGeVector2d& v) { return set(x + v.x, y + v.y); }
  constexpr KyGeVector2d& operator-=(const KyGeVector2d& v) { return set(x - v.x, y - v.y); }
  constexpr KyGeVector2d& operator*=(double factor) { return set(x * factor, y * factor); }
  constexpr KyGeVector2d& operator/=(double divisor) { return set(x / divisor, y / divisor); }
  constexpr KyGeVector2d operator-() const { return {-x, -y}; }
  constexpr KyGeVector2d& negate() { return *this = -*this; }
  constexpr KyGeVector2d perpVector() const { return {-y, x}; }
  constexpr KyGeVector2d& turnLeft() { return *this = perpVector(); }
  KyGeVector2d& rotateBy(double angle);
  // Mirrors the vector in the line with this direction.
  KyGeVector2d& mirror(const KyGeVector2d& line);

  constexpr double dotProduct(const KyGeVector2d& v) const { return x * v.x + y * v.y; }
  constexpr double crossProduct(const KyGeVector2d& v) const { return x * v.y - y * v.x; }
  constexpr double lengthSqrd() const { return dotProduct(*this); }
  double length() const { return std::sqrt(lengthSqrd()); }
  // The unit vector in this direction; the zero vector when this one has no length, whatever `gTol` says.
  KyGeVector2d normal(const KyGeTol& = {}) const {
    const double now = length();
    return now <= KyGe::kNoLength ? KyGeVector2d() : *this / now;
  }
  KyGeVector2d& normalize(const KyGeTol& = {}) { return *this = normal(); }
  KyGeVector2d& normalize(const KyGeTol&, KyGe::ErrorCondition&) { return normalize(); }

  // Counter-clockwise from the X axis, from 0 up to 2 pi; 0 for the zero vector.
  double angle() const;
  // The angle between both vectors, from 0 to pi whatever the sense; pi / 2 when either is the zero vector.
  double angleTo(const KyGeVector2d& v) const;

  // Compares the square of the difference, with `equalPoint`.
  constexpr bool isEqualTo(const KyGeVector2d& v, const KyGeTol& tol) const {
    return KyGe::isWithin((*this - v).lengthSqrd(), tol.equalPoint());
  }
  bool isZeroLength(const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsZero(length(), tol.equalVector());
  }
  bool isUnitLength(const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsEqual(length(), 1, tol.equalVector());
  }
  // Opposite vectors are neither parallel nor codirectional.
  bool isParallelTo(const KyGeVector2d& v, const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsZero(angleTo(v), tol.equalVector());
  }
  bool isCodirectionalTo(const KyGeVector2d& v, const KyGeTol& tol = KyGeContext::gTol) const {
    return isParallelTo(v, tol);
  }
  // Compares the plain dot product, so long vectors must be more exactly perpendicular than short ones.
  bool isPerpendicularTo(const KyGeVector2d& v, const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsZero(dotProduct(v), tol.equalVector());
  }
  bool isParallelTo(const KyGeVector2d& v, const KyGeTol& tol, KyGe::ErrorCondition&) const {
    return isParallelTo(v, tol);
  }
  bool isCodirectionalTo(const KyGeVector2d& v, const KyGeTol& tol, KyGe::ErrorCondition&) const {
    return isCodirectionalTo(v, tol);
  }
  bool isPerpendicularTo(const KyGeVector2d& v, const KyGeTol& tol, KyGe::ErrorCondition&) const {
    return isPerpendicularTo(v, tol);
  }
};
constexpr KyGeVector2d operator*(double factor, const KyGeVector2d& v) { return v * factor; }
inline constexpr KyGeVector2d KyGeVector2d::kIdentity{0, 0};
inline constexpr KyGeVector2d KyGeVector2d::kXAxis{1, 0};
inline constexpr KyGeVector2d KyGeVector2d::kYAxis{0, 1};

class KyGePoint2d : public KyGe::Coordinates<KyGePoint2d, KyGeVector2d, KyGeMatrix2d> {
 public:
  double x = 0, y = 0;

  static const KyGePoint2d kOrigin;

  constexpr KyGePoint2d() = default;
  constexpr KyGePoint2d(double x, double y) : x(x), y(y) {}
  constexpr KyGePoint2d& set(double newX, double newY) { return *this = {newX, newY}; }
  constexpr double& operator[](int axis) { return axis == 0 ? x : y; }
  constexpr double operator[](int axis) const { return axis == 0 ? x : y; }
  constexpr KyGeVector2d asVector() const { return {x, y}; }
  constexpr KyGePoint3d Point3d() const;

  constexpr KyGePoint2d& operator+=(const KyGeVector2d& v) { return set(x + v.x, y + v.y); }
  constexpr KyGePoint2d& operator-=(const KyGeVector2d& v) { return set(x - v.x, y - v.y); }
  constexpr KyGePoint2d& operator*=(double factor) { return set(x * factor, y * factor); }
  constexpr KyGePoint2d& operator/=(double divisor) { return set(x / divisor, y / divisor); }
  constexpr KyGeVector2d operator-(const KyGePoint2d& from) const { return {x - from.x, y - from.y}; }

  KyGePoint2d& rotateBy(double angle, const KyGePoint2d& center = kOrigin);
  KyGePoint2d& scaleBy(double factor, const KyGePoint2d& center = kOrigin);
  KyGePoint2d& mirror(const KyGeLine2d& line);

  double distanceTo(const KyGePoint2d& p) const { return (*this - p).length(); }
  bool isEqualTo(const KyGePoint2d& p, const KyGeTol& tol) const {
    return KyGe::isWithin(distanceTo(p), tol.equalPoint());
  }
};
inline constexpr KyGePoint2d KyGePoint2d::kOrigin{0, 0};

class KyGeVector3d : public KyGe::Coordinates<KyGeVector3d, KyGeVector3d, KyGeMatrix3d> {
 public:
  double x = 0, y = 0, z = 0;

  static const KyGeVector3d kIdentity, kXAxis, kYAxis, kZAxis;

  constexpr KyGeVector3d() = default;
  constexpr KyGeVector3d(double x, double y, double z) : x(x), y(y), z(z) {}
  constexpr KyGeVector3d(const KyGeVector2d& v) : x(v.x), y(v.y) {}
  constexpr KyGeVector3d& set(double newX, double newY, double newZ) { return *this = {newX, newY, newZ}; }
  constexpr double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr KyGePoint3d asPoint() const;
  // The two coordinates of a principal plane, in its own order; x and y for any other plane.
  KyGeVector2d convert2d(const KyGePlane& plane) const;

  constexpr KyGeVector3d& operator+=(const KyGeVector3d& v) { return set(x + v.x, y + v.y, z + v.z); }
  constexpr KyGeVector3d& operator-=(const KyGeVector3d& v) { return set(x - v.x, y - v.y, z - v.z); }
  constexpr KyGeVector3d& operator*=(double factor) { return set(x * factor, y * factor, z * factor); }
  constexpr KyGeVector3d& operator/=(double divisor) { return set(x / divisor, y / divisor, z / divisor); }
  constexpr KyGeVector3d operator-() const { return {-x, -y, -z}; }
  constexpr KyGeVector3d& negate() { return *this = -*this; }
  // A quarter turn about the Z axis.
  constexpr KyGeVector3d perpVector() const { return {-y, x, z}; }
  KyGeVector3d& rotateBy(double angle, const KyGeVector3d& axis);
  KyGeVector3d& mirror(const KyGeVector3d& planeNormal);

  constexpr double dotProduct(const KyGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
  constexpr KyGeVector3d crossProduct(const KyGeVector3d& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  constexpr double lengthSqrd() const { return dotProduct(*this); }
  // Right even where the square of the length is too large for a number.
  double length() const {
    const double squared = lengthSqrd();
    return squared > 1e300 ? scaledLength() : std::sqrt(squared);
  }
  double scaledLength() const;
  // The unit vector in this direction; the zero vector when this one has no length, whatever `gTol` says.
  KyGeVector3d normal(const KyGeTol& = {}) const {
    const double now = length();
    return now <= KyGe::kNoLength ? KyGeVector3d() : *this / now;
  }
  KyGeVector3d& normalize(const KyGeTol& = {}) { return *this = normal(); }
  KyGeVector3d& normalize(const KyGeTol&, KyGe::ErrorCondition&) { return normalize(); }
  // Makes this a unit vector, and answers the length that it had. A vector not longer than `limit` stays as
  // it is and gives 0.
  double normalizeGetLength(double limit);
  KyGeVector3d& setLength(double newLength);

  // What is left of this vector in the plane with this normal.
  KyGeVector3d orthoProject(const KyGeVector3d& planeNormal) const;
  // What is left of this vector in a plane when it is moved there along `direction`; the zero vector when
  // that lies in the plane.
  KyGeVector3d project(const KyGeVector3d& planeNormal, const KyGeVector3d& direction) const;

  // The angle between both vectors, from 0 to pi whatever the sense; 0 when either is the zero vector.
  double angleTo(const KyGeVector3d& v) const;
  // Counter-clockwise seen from the tip of `reference`, from 0 up to 2 pi.
  double angleTo(const KyGeVector3d& v, const KyGeVector3d& reference) const;
  // Counter-clockwise from the X axis in the XY plane, from 0 up to 2 pi; 0 for any other plane.
  double angleOnPlane(const KyGePlane& plane) const;

  // Compares the square of the difference, with `equalPoint`.
  constexpr bool isEqualTo(const KyGeVector3d& v, const KyGeTol& tol) const {
    return KyGe::isWithin((*this - v).lengthSqrd(), tol.equalPoint());
  }
  bool isZeroLength(const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsZero(length(), tol.equalVector());
  }
  bool isUnitLength(const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsEqual(length(), 1, tol.equalVector());
  }
};
constexpr KyGeVector3d operator*(double factor, const KyGeVector3d& v) { return v * factor; }
inline constexpr KyGeVector3d KyGeVector3d::kIdentity{0, 0, 0};
inline constexpr KyGeVector3d KyGeVector3d::kXAxis{1, 0, 0};
inline constexpr KyGeVector3d KyGeVector3d::kYAxis{0, 1, 0};
inline constexpr KyGeVector3d KyGeVector3d::kZAxis{0, 0, 1};

class KyGePoint3d : public KyGe::Coordinates<KyGePoint3d, KyGeVector3d, KyGeMatrix3d> {
 public:
  double x = 0, y = 0, z = 0;

  static const KyGePoint3d kOrigin;

  constexpr KyGePoint3d() = default;
  constexpr KyGePoint3d(double x, double y, double z) : x(x), y(y), z(z) {}
  constexpr KyGePoint3d(const KyGePoint2d& p) : x(p.x), y(p.y) {}
  constexpr KyGePoint3d& set(double newX, double newY, double newZ) { return *this = {newX, newY, newZ}; }
  constexpr double& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr KyGeVector3d asVector() const { return {x, y, z}; }
  constexpr KyGePoint2d convertXYPlanar2d() const { return {x, y}; }
  // The two coordinates of a principal plane, in its own order; x and y for any other plane.
  KyGePoint2d convert2d(const KyGePlane& plane) const;

  constexpr KyGePoint3d& operator+=(const KyGeVector3d& v) { return set(x + v.x, y + v.y, z + v.z); }
  constexpr KyGePoint3d& operator-=(const KyGeVector3d& v) { return set(x - v.x, y - v.y, z - v.z); }
  constexpr KyGePoint3d& operator*=(double factor) { return set(x * factor, y * factor, z * factor); }
  constexpr KyGePoint3d& operator/=(double divisor) { return set(x / divisor, y / divisor, z / divisor); }
  constexpr KyGeVector3d operator-(const KyGePoint3d& from) const {
    return {x - from.x, y - from.y, z - from.z};
  }

  constexpr double lengthSqrd() const { return asVector().lengthSqrd(); }
  double distanceTo(const KyGePoint3d& p) const { return std::sqrt((*this - p).lengthSqrd()); }
  bool isEqualTo(const KyGePoint3d& p, const KyGeTol& tol) const {
    return KyGe::isWithin(distanceTo(p), tol.equalPoint());
  }

  KyGePoint3d& rotateBy(double angle, const KyGeVector3d& axis, const KyGePoint3d& center = kOrigin);
  KyGePoint3d& scaleBy(double factor, const KyGePoint3d& center = kOrigin);
  KyGePoint3d& mirror(const KyGePlane& plane);
  KyGePoint3d orthoProject(const KyGePlane& plane) const;
  // The point moved onto a plane along `direction`; the point itself when that lies in the plane.
  KyGePoint3d project(const KyGePlane& plane, const KyGeVector3d& direction) const;
  // Transforms the point with perspective: divides by what the last row gives.
  KyGePoint3d& transformBy_new(const KyGeMatrix3d& matrix);
};
inline constexpr KyGePoint3d KyGePoint3d::kOrigin{0, 0, 0};

constexpr KyGePoint3d KyGePoint2d::Point3d() const { return *this; }
constexpr KyGePoint3d KyGeVector3d::asPoint() const { return {x, y, z}; }

// Factors along the three axes.
class KyGeScale3d {
 public:
  double sx = 1, sy = 1, sz = 1;

  static const KyGeScale3d kIdentity;

  constexpr KyGeScale3d() = default;
  constexpr explicit KyGeScale3d(double all) : sx(all), sy(all), sz(all) {}
  constexpr KyGeScale3d(double sx, double sy, double sz) : sx(sx), sy(sy), sz(sz) {}
  constexpr KyGeScale3d& set(double x, double y, double z) { return *this = {x, y, z}; }
  constexpr KyGeScale3d& set(double all) { return set(all, all, all); }
  constexpr double& operator[](int axis) { return axis == 0 ? sx : axis == 1 ? sy : sz; }
  constexpr double operator[](int axis) const { return axis == 0 ? sx : axis == 1 ? sy : sz; }
  operator KyGeMatrix3d() const;

  constexpr KyGeScale3d& operator*=(const KyGeScale3d& s) { return set(sx * s.sx, sy * s.sy, sz * s.sz); }
  constexpr KyGeScale3d& operator*=(double factor) { return *this *= KyGeScale3d(factor); }
  constexpr KyGeScale3d operator*(const KyGeScale3d& s) const { return KyGeScale3d(*this) *= s; }
  constexpr KyGeScale3d operator*(double factor) const { return KyGeScale3d(*this) *= factor; }
  friend constexpr KyGeScale3d operator*(double factor, const KyGeScale3d& s) { return s * factor; }
  friend constexpr bool operator==(const KyGeScale3d& a, const KyGeScale3d& b) {
    return KyGe::isSameNumber(a.sx, b.sx) && KyGe::isSameNumber(a.sy, b.sy) && KyGe::isSameNumber(a.sz, b.sz);
  }
};
inline constexpr KyGeScale3d KyGeScale3d::kIdentity{1, 1, 1};

// A vector or scale in single precision, as objects keep and file them.
class KyGeVector3dFloat {
 public:
  float x = 0, y = 0, z = 0;

  constexpr KyGeVector3dFloat() = default;
  constexpr explicit KyGeVector3dFloat(double all) : KyGeVector3dFloat(all, all, all) {}
  constexpr KyGeVector3dFloat(double x, double y, double z)
      : x(static_cast<float>(x)), y(static_cast<float>(y)), z(static_cast<float>(z)) {}
  constexpr KyGeVector3dFloat(const KyGeVector3d& v) : KyGeVector3dFloat(v.x, v.y, v.z) {}
  constexpr KyGeVector3dFloat(const KyGeScale3d& s) : KyGeVector3dFloat(s.sx, s.sy, s.sz) {}
  constexpr KyGeVector3dFloat& set(double newX, double newY, double newZ) {
    return *this = {newX, newY, newZ};
  }
  constexpr KyGeVector3dFloat& set(double all) { return set(all, all, all); }
  constexpr operator KyGeVector3d() const { return {x, y, z}; }
  constexpr operator KyGeScale3d() const { return {x, y, z}; }

  // Scales this vector itself.
  constexpr KyGeVector3dFloat& operator*(double factor) { return set(x * factor, y * factor, z * factor); }
  KyGeVector3dFloat& rotateBy(double angle, const KyGeVector3d& axis) {
    return *this = KyGeVector3d(*this).rotateBy(angle, axis);
  }
  double angleTo(const KyGeVector3d& v, const KyGeVector3d& reference) const {
    return KyGeVector3d(*this).angleTo(v, reference);
  }
  // Whether the vector lies along the Z axis.
  constexpr bool is2d() const {
    return QvT::IsZero(x, KyGe::kNoTilt) && QvT::IsZero(y, KyGe::kNoTilt) && !QvT::IsZero(z, KyGe::kNoTilt);
  }
};

namespace KyGe {

template <int size, class Matrix>
constexpr Matrix multiplied(const Matrix& a, const Matrix& b) {
  Matrix product;
  for (int row = 0; row < size; ++row) {
    for (int column = 0; column < size; ++column) {
      double sum = a(row, 0) * b(0, column);
      for (int k = 1; k < size; ++k) sum += a(row, k) * b(k, column);
      product(row, column) = sum;
    }
  }
  return product;
}

// What both matrices share. Affine ones end in the row 0 ... 0 1.
template <class Matrix, int size>
class SquareMatrix {
 public:
  constexpr double& operator()(int row, int column) { return entries_[row * size + column]; }
  constexpr double operator()(int row, int column) const { return entries_[row * size + column]; }
  constexpr Matrix& setToIdentity() { return self() = Matrix(); }

  // Compares every entry, with `equalVector`.
  constexpr bool isEqualTo(const Matrix& other, const KyGeTol& tol) const {
    for (int i = 0; i < size * size; ++i) {
      if (!QvT::IsEqual(entries_[i], other.entries_[i], tol.equalVector())) return false;
    }
    return true;
  }
  friend bool operator==(const Matrix& a, const Matrix& b) { return a.isEqualTo(b, KyGeContext::gTol); }

  // A factor that equals the identity within `gTol` is left out. Far from the origin that can move points:
  // use `kgeMatrixProduct2d` or `kgeMatrixProduct3d` where it matters.
  friend Matrix operator*(const Matrix& a, const Matrix& b) {
    if (b == Matrix::kIdentity) return a;
    if (a == Matrix::kIdentity) return b;
    return multiplied<size>(a, b);
  }
  Matrix& operator*=(const Matrix& right) { return self() = self() * right; }
  Matrix& postMultBy(const Matrix& right) { return self() = self() * right; }
  Matrix& preMultBy(const Matrix& left) { return self() = left * self(); }
  Matrix& setToProduct(const Matrix& a, const Matrix& b) { return self() = a * b; }

  constexpr Matrix transpose() const {
    Matrix transposed;
    for (int row = 0; row < size; ++row) {
      for (int column = 0; column < size; ++column) transposed(column, row) = (*this)(row, column);
    }
    return transposed;
  }
  constexpr Matrix& transposeIt() { return self() = transpose(); }

 protected:
  template <class... Entry>
  constexpr explicit SquareMatrix(Entry... entries) : entries_{entries...} {}

  double entries_[size * size];

 private:
  constexpr Matrix& self() { return static_cast<Matrix&>(*this); }
};

}  // namespace KyGe

class KyGeMatrix2d : public KyGe::SquareMatrix<KyGeMatrix2d, 3> {
 public:
  static const KyGeMatrix2d kIdentity;

  constexpr KyGeMatrix2d() : KyGeMatrix2d(1, 0, 0, 0, 1, 0) {}
  // The two upper rows of an affine matrix.
  constexpr KyGeMatrix2d(double m00, double m01, double m02, double m10, double m11, double m12)
      : SquareMatrix(m00, m01, m02, m10, m11, m12, 0.0, 0.0, 1.0) {}

  // The identity when the matrix is singular.
  KyGeMatrix2d inverse() const;
  KyGeMatrix2d& invert() { return *this = inverse(); }
  // Whether the matrix takes areas to no more than `equalVector` of what they were.
  constexpr bool isSingular(const KyGeTol& tol = KyGeContext::gTol) const {
    return QvT::IsZero(column(0).crossProduct(column(1)), tol.equalVector());
  }

  static constexpr KyGeMatrix2d translation(const KyGeVector2d& v) { return {1, 0, v.x, 0, 1, v.y}; }
  static constexpr KyGeMatrix2d scaling(double factor, const KyGePoint2d& center = KyGePoint2d::kOrigin) {
    return {factor, 0, center.x - center.x * factor, 0, factor, center.y - center.y * factor};
  }
  static KyGeMatrix2d rotation(double angle, const KyGePoint2d& center = KyGePoint2d::kOrigin);
  static constexpr KyGeMatrix2d shear(double sx, double sy,
                                      const KyGePoint2d& center = KyGePoint2d::kOrigin) {
    return {1, sx, -sx * center.y, sy, 1, -sy * center.x};
  }
  static KyGeMatrix2d mirroring(const KyGeLine2d& line);
  KyGeMatrix2d& setToTranslation(const KyGeVector2d& v) { return *this = translation(v); }
  KyGeMatrix2d& setToScaling(double factor, const KyGePoint2d& center = KyGePoint2d::kOrigin) {
    return *this = scaling(factor, center);
  }
  KyGeMatrix2d& setToRotation(double angle, const KyGePoint2d& center = KyGePoint2d::kOrigin) {
    return *this = rotation(angle, center);
  }

  constexpr KyGeVector2d translation() const { return column(2); }
  KyGeMatrix2d& setTranslation(const KyGeVector2d& v);
  KyGeMatrix2d& setCoordSystem(const KyGePoint2d& origin, const KyGeVector2d& xAxis,
                               const KyGeVector2d& yAxis) {
    return *this = {xAxis.x, yAxis.x, origin.x, xAxis.y, yAxis.y, origin.y};
  }
  void getCoordSystem(KyGePoint2d& origin, KyGeVector2d& xAxis, KyGeVector2d& yAxis) const;

  // The larger of the factors along the two axes.
  double scale() const;
  // What the matrix does to the X axis: the factor, and the angle it turns by.
  static double getMatrixScale(const KyGeMatrix2d& m) { return m.column(0).length(); }
  static double getMatrixAngle(const KyGeMatrix2d& m) { return m.column(0).angle(); }

 private:
  constexpr KyGeVector2d column(int i) const { return {(*this)(0, i), (*this)(1, i)}; }
};
inline constexpr KyGeMatrix2d KyGeMatrix2d::kIdentity;

constexpr KyGePoint2d operator*(const KyGeMatrix2d& m, const KyGePoint2d& p) {
  return {m(0, 0) * p.x + m(0, 1) * p.y + m(0, 2), m(1, 0) * p.x + m(1, 1) * p.y + m(1, 2)};
}
// Vectors turn and stretch, but don't move.
constexpr KyGeVector2d operator*(const KyGeMatrix2d& m, const KyGeVector2d& v) {
  return {m(0, 0) * v.x + m(0, 1) * v.y, m(1, 0) * v.x + m(1, 1) * v.y};
}
inline KyGeVector2d::operator KyGeMatrix2d() const { return KyGeMatrix2d::translation(*this); }

class KyGeMatrix3d : public KyGe::SquareMatrix<KyGeMatrix3d, 4> {
 public:
  static const KyGeMatrix3d kIdentity;

  constexpr KyGeMatrix3d() : KyGeMatrix3d({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}) {}
  // An affine matrix by its columns: where the three axes and the origin go.
  constexpr KyGeMatrix3d(const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z,
                         const KyGePoint3d& origin)
      : SquareMatrix(x.x, y.x, z.x, origin.x, x.y, y.y, z.y, origin.y, x.z, y.z, z.z, origin.z, 0.0, 0.0, 0.0,
                     1.0) {}
  constexpr double* operator[](int row) { return entries_ + 4 * row; }
  constexpr const double* operator[](int row) const { return entries_ + 4 * row; }

  // The affine inverse; the identity when the matrix is singular.
  KyGeMatrix3d inverse() const;
  KyGeMatrix3d& invert() { return *this = inverse(); }
  // False, with `out` untouched, when the determinant is below `tol`. Never writes the last row of `out`.
  bool inverse(KyGeMatrix3d& out, double tol) const;
  // The inverse of all sixteen entries, in single precision. False when singular: `out` is then this matrix.
  bool inverse_new(KyGeMatrix3d& out) const;
  KyGeMatrix3d inverse_new() const;
  KyGeMatrix3d& invert_new() { return *this = inverse_new(); }

  static constexpr KyGeMatrix3d translation(const KyGeVector3d& v) {
    return {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, v.asPoint()};
  }
  static constexpr KyGeMatrix3d scaling(double fx, double fy, double fz,
                                        const KyGePoint3d& center = KyGePoint3d::kOrigin) {
    return {{fx, 0, 0},
            {0, fy, 0},
            {0, 0, fz},
            {center.x - center.x * fx, center.y - center.y * fy, center.z - center.z * fz}};
  }
  static constexpr KyGeMatrix3d scaling(double factor, const KyGePoint3d& center = KyGePoint3d::kOrigin) {
    return scaling(factor, factor, factor, center);
  }
  // Counter-clockwise seen from the tip of the axis. The identity for a zero axis and for no sensible angle.
  static KyGeMatrix3d rotation(double angle, const KyGeVector3d& axis,
                               const KyGePoint3d& center = KyGePoint3d::kOrigin);
  // The transform to the world from the plane with this normal through the origin, with the axes that
  // drawings agree on.
  static KyGeMatrix3d planeToWorld(const KyGeVector3d& normal);
  static KyGeMatrix3d worldToPlane(const KyGeVector3d& normal) { return planeToWorld(normal).inverse(); }
  static KyGeMatrix3d planeToWorld(const KyGePlane& plane);
  static KyGeMatrix3d worldToPlane(const KyGePlane& plane) { return planeToWorld(plane).inverse(); }
  static KyGeMatrix3d mirroring(const KyGePlane& plane);
  static constexpr KyGeMatrix3d mirroring(const KyGePoint3d& center) { return scaling(-1, center); }
  // The projection onto a plane, along `direction`; the identity when that lies in the plane.
  static KyGeMatrix3d projection(const KyGePlane& plane, const KyGeVector3d& direction);
  // Half a turn about the line through two points; the identity when they are closer than 1e-6.
  static KyGeMatrix3d mirroring(const KyGePoint3d& p1, const KyGePoint3d& p2);
  // Takes p1 to q1 and p2 to q2: a turn about the Z axis, then a factor for each axis.
  static KyGeMatrix3d alignCoordSys(const KyGePoint3d& p1, const KyGePoint3d& p2, const KyGePoint3d& q1,
                                    const KyGePoint3d& q2);
  // Takes one origin with its axes to another.
  static KyGeMatrix3d alignCoordSys(const KyGePoint3d& fromOrigin, const KyGeVector3d& fromX,
                                    const KyGeVector3d& fromY, const KyGeVector3d& fromZ,
                                    const KyGePoint3d& toOrigin, const KyGeVector3d& toX,
                                    const KyGeVector3d& toY, const KyGeVector3d& toZ);
  KyGeMatrix3d& setToTranslation(const KyGeVector3d& v) { return *this = translation(v); }
  KyGeMatrix3d& setToScaling(double fx, double fy, double fz,
                             const KyGePoint3d& center = KyGePoint3d::kOrigin) {
    return *this = scaling(fx, fy, fz, center);
  }
  KyGeMatrix3d& setToScaling(double factor, const KyGePoint3d& center = KyGePoint3d::kOrigin) {
    return *this = scaling(factor, center);
  }
  KyGeMatrix3d& setToRotation(double angle, const KyGeVector3d& axis,
                              const KyGePoint3d& center = KyGePoint3d::kOrigin) {
    return *this = rotation(angle, axis, center);
  }
  KyGeMatrix3d& setToPlaneToWorld(const KyGeVector3d& normal) { return *this = planeToWorld(normal); }
  KyGeMatrix3d& setToWorldToPlane(const KyGeVector3d& normal) { return *this = worldToPlane(normal); }
  KyGeMatrix3d& setToWorldToPlane(const KyGePlane& plane) { return *this = worldToPlane(plane); }
  KyGeMatrix3d& setToMirroring(const KyGePlane& plane) { return *this = mirroring(plane); }
  KyGeMatrix3d& setToMirroring(const KyGePoint3d& center) { return *this = mirroring(center); }
  KyGeMatrix3d& setToProjection(const KyGePlane& plane, const KyGeVector3d& direction) {
    return *this = projection(plane, direction);
  }
  KyGeMatrix3d& setToAlignCoordSys(const KyGePoint3d& fromOrigin, const KyGeVector3d& fromX,
                                   const KyGeVector3d& fromY, const KyGeVector3d& fromZ,
                                   const KyGePoint3d& toOrigin, const KyGeVector3d& toX,
                                   const KyGeVector3d& toY, const KyGeVector3d& toZ) {
    return *this = alignCoordSys(fromOrigin, fromX, fromY, fromZ, toOrigin, toX, toY, toZ);
  }

  constexpr KyGePoint3d translation() const { return getCsOrigin(); }
  KyGeMatrix3d& setTranslation(const KyGeVector3d& v);
  KyGeMatrix3d& setCoordSystem(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                               const KyGeVector3d& yAxis, const KyGeVector3d& zAxis) {
    return *this = {xAxis, yAxis, zAxis, origin};
  }
  void getCoordSystem(KyGePoint3d& origin, KyGeVector3d& xAxis, KyGeVector3d& yAxis,
                      KyGeVector3d& zAxis) const;
  constexpr KyGePoint3d getCsOrigin() const { return column(3).asPoint(); }
  constexpr KyGePoint3d getCsXAxis() const { return column(0).asPoint(); }
  constexpr KyGePoint3d getCsYAxis() const { return column(1).asPoint(); }
  constexpr KyGePoint3d getCsZAxis() const { return column(2).asPoint(); }

  // The determinant of the upper left three rows and columns.
  constexpr double det() const { return column(0).dotProduct(column(1).crossProduct(column(2))); }
  // The largest of the factors along the three axes.
  double scale() const;
  // The largest amount among the nine entries of the upper left three rows and columns.
  double norm() const;
  // The angle from the X axis to where it goes, counter-clockwise about the Z axis, from 0 up to 2 pi.
  double angleXYPlane() const { return column(0).angleOnPlane(KyGePlane::kXYPlane); }
  // Scripts rely on these three: they answer false for every matrix.
  constexpr bool isSingular(const KyGeTol& = {}) const { return false; }
  constexpr bool isScaledOrtho(const KyGeTol& = {}) const { return false; }
  constexpr bool isUniScaledOrtho(const KyGeTol& = {}) const { return false; }

  // What the matrix does to x and y.
  constexpr KyGeMatrix2d convertToLocalXYPlane() const {
    return {entries_[0], entries_[1], entries_[3], entries_[4], entries_[5], entries_[7]};
  }
  // What the matrix does to x and y. Both arguments stay as they are.
  constexpr KyGeMatrix2d convertToLocal(KyGeVector3d& /*normal*/, double& /*elevation*/) const {
    return convertToLocalXYPlane();
  }
  // Makes this the same transform in space; z is scaled as the X axis is.
  KyGeMatrix3d& copyFrom(const KyGeMatrix2d& m);

 private:
  constexpr KyGeVector3d column(int i) const { return {(*this)(0, i), (*this)(1, i), (*this)(2, i)}; }
};
inline constexpr KyGeMatrix3d KyGeMatrix3d::kIdentity;

// The point after the matrix as an affine one: its last row is ignored.
constexpr KyGePoint3d operator*(const KyGeMatrix3d& m, const KyGePoint3d& p) {
  return {m(0, 0) * p.x + m(0, 1) * p.y + m(0, 2) * p.z + m(0, 3),
          m(1, 0) * p.x + m(1, 1) * p.y + m(1, 2) * p.z + m(1, 3),
          m(2, 0) * p.x + m(2, 1) * p.y + m(2, 2) * p.z + m(2, 3)};
}
// Vectors turn and stretch, but don't move.
constexpr KyGeVector3d operator*(const KyGeMatrix3d& m, const KyGeVector3d& v) {
  return {m(0, 0) * v.x + m(0, 1) * v.y + m(0, 2) * v.z, m(1, 0) * v.x + m(1, 1) * v.y + m(1, 2) * v.z,
          m(2, 0) * v.x + m(2, 1) * v.y + m(2, 2) * v.z};
}
inline KyGeScale3d::operator KyGeMatrix3d() const { return KyGeMatrix3d::scaling(sx, sy, sz); }

// Whether a figure with this unit normal lies in the XY plane with its back up.
constexpr bool kgeFacesDown(const KyGeVector3d& normal) { return QvT::IsEqual(normal.z, -1, KyGe::kNoTilt); }

// Whether what ran counter-clockwise in the XY plane runs clockwise afterwards.
template <class Matrix>
constexpr bool kgeMirrorsPlane(const Matrix& m) {
  return m(0, 0) * m(1, 1) < m(0, 1) * m(1, 0);
}

// Products in which no factor is left out.
constexpr KyGeMatrix2d kgeMatrixProduct2d(const KyGeMatrix2d& a, const KyGeMatrix2d& b) {
  return KyGe::multiplied<3>(a, b);
}
constexpr KyGeMatrix3d kgeMatrixProduct3d(const KyGeMatrix3d& a, const KyGeMatrix3d& b) {
  return KyGe::multiplied<4>(a, b);
}
