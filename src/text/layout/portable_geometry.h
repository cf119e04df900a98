#pragma once

#include <array>
#include <cmath>

// The layout engine's own points, vectors and matrices. They differ from the public ones in their tolerances
// and in the axes they give a plane.
namespace QvCodeGe {

struct GeTol {
  double point = 1e-10;  // for points, entries of matrices and determinants
  double vector = 1e-10;

  static GeTol& gTol();
};

class GeMatrix3d;
class GeVector3d;

// Three coordinates, with the operations that points and vectors have in common.
template <class Value>
class GeCoordinates {
 public:
  double x, y, z;

  constexpr GeCoordinates(double x = 0, double y = 0, double z = 0) : x(x), y(y), z(z) {}
  Value& set(double newX, double newY, double newZ) {
    x = newX, y = newY, z = newZ;
    return static_cast<Value&>(*this);
  }
  double& operator[](unsigned axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  double operator[](unsigned axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

  Value operator+(const GeCoordinates<GeVector3d>& v) const { return {x + v.x, y + v.y, z + v.z}; }
  Value operator-(const GeCoordinates<GeVector3d>& v) const { return {x - v.x, y - v.y, z - v.z}; }
  Value operator*(double factor) const { return {x * factor, y * factor, z * factor}; }
  Value operator/(double divisor) const { return {x / divisor, y / divisor, z / divisor}; }
  Value& operator+=(const GeCoordinates<GeVector3d>& v) { return become(*this + v); }
  Value& operator-=(const GeCoordinates<GeVector3d>& v) { return become(*this - v); }
  Value& operator*=(double factor) { return become(*this * factor); }
  Value& operator/=(double divisor) { return become(*this / divisor); }
  Value& setToSum(const Value& value, const GeCoordinates<GeVector3d>& v) { return become(value + v); }
  friend bool operator==(const Value& a, const Value& b) { return a.isEqualTo(b); }

 protected:
  Value& become(const Value& value) { return set(value.x, value.y, value.z); }
  bool isWithin(const Value& other, double tolerance) const {
    return std::abs(x - other.x) <= tolerance && std::abs(y - other.y) <= tolerance &&
           std::abs(z - other.z) <= tolerance;
  }
};

class GeVector3d : public GeCoordinates<GeVector3d> {
 public:
  using GeCoordinates::GeCoordinates;
  static const GeVector3d kIdentity, kXAxis, kYAxis, kZAxis;

  using GeCoordinates::operator-;
  GeVector3d operator-() const { return {-x, -y, -z}; }
  GeVector3d& negate() { return become(-*this); }
  GeVector3d& setToProduct(const GeVector3d& v, double factor) { return become(v * factor); }
  // Answers the transformed vector, and leaves this one as it is.
  GeVector3d transformBy(const GeMatrix3d& matrix) const;

  double dotProduct(const GeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
  GeVector3d crossProduct(const GeVector3d& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  double lengthSqrd() const { return dotProduct(*this); }
  double length() const { return std::sqrt(lengthSqrd()); }
  // The angle between the two, from 0 to pi; 0 when either has no length.
  double angleTo(const GeVector3d& v) const;
  // The vector with unit length. One without length stays as it is, here and with `setLength`.
  GeVector3d normalize(const GeTol& tol = GeTol::gTol()) const;
  GeVector3d& normalizeIt(const GeTol& tol = GeTol::gTol()) { return become(normalize(tol)); }
  GeVector3d& setLength(double newLength);
  // A vector of unit length at a right angle to this one.
  GeVector3d perpVector() const;

  bool isEqualTo(const GeVector3d& v, const GeTol& tol = GeTol::gTol()) const {
    return isWithin(v, tol.vector);
  }
  bool isZeroLength(const GeTol& tol = GeTol::gTol()) const {
    return lengthSqrd() <= tol.vector * tol.vector;
  }
  bool isUnitLength(const GeTol& tol = GeTol::gTol()) const {
    return std::abs(lengthSqrd() - 1) <= tol.vector;
  }
  // `isParallelTo` and `isPerpendicularTo` compare cross and dot product as they are, so long vectors must be
  // more exact than short ones. All three answers are false when one of the vectors has no length.
  bool isParallelTo(const GeVector3d& v, const GeTol& tol = GeTol::gTol()) const;
  bool isPerpendicularTo(const GeVector3d& v, const GeTol& tol = GeTol::gTol()) const;
  bool isCodirectionalTo(const GeVector3d& v, const GeTol& tol = GeTol::gTol()) const;
};
inline constexpr GeVector3d GeVector3d::kIdentity{0, 0, 0};
inline constexpr GeVector3d GeVector3d::kXAxis{1, 0, 0};
inline constexpr GeVector3d GeVector3d::kYAxis{0, 1, 0};
inline constexpr GeVector3d GeVector3d::kZAxis{0, 0, 1};

class GePoint3d : public GeCoordinates<GePoint3d> {
 public:
  using GeCoordinates::GeCoordinates;
  static const GePoint3d kOrigin;

  // The point as a vector: no copy, but the same three numbers.
  GeVector3d& asVector() { return reinterpret_cast<GeVector3d&>(*this); }
  const GeVector3d& asVector() const { return reinterpret_cast<const GeVector3d&>(*this); }
  using GeCoordinates::operator-;
  GeVector3d operator-(const GePoint3d& from) const { return {x - from.x, y - from.y, z - from.z}; }
  GePoint3d& setToProduct(const GeMatrix3d& matrix, const GePoint3d& point);
  GePoint3d& transformBy(const GeMatrix3d& matrix) { return setToProduct(matrix, *this); }

  double distanceTo(const GePoint3d& point) const { return (*this - point).length(); }
  double distanceSqrdTo(const GePoint3d& point) const { return (*this - point).lengthSqrd(); }
  bool isEqualTo(const GePoint3d& point, const GeTol& tol = GeTol::gTol()) const {
    return isWithin(point, tol.point);
  }
};
inline constexpr GePoint3d GePoint3d::kOrigin{0, 0, 0};

// Its entries stand row by row, with the translation in the last column.
class GeMatrix3d {
 public:
  static const GeMatrix3d kIdentity;

  double& operator()(int row, int column) { return entries_[4 * row + column]; }
  double operator()(int row, int column) const { return entries_[4 * row + column]; }
  double* operator[](int row) { return &entries_[4 * row]; }
  const double* operator[](int row) const { return &entries_[4 * row]; }

  GeMatrix3d& setToIdentity() { return *this = {}; }
  GeMatrix3d operator*(const GeMatrix3d& right) const;
  GeMatrix3d& operator*=(const GeMatrix3d& right) { return *this = *this * right; }
  GeMatrix3d& postMultBy(const GeMatrix3d& right) { return *this *= right; }
  GeMatrix3d& preMultBy(const GeMatrix3d& left) { return *this = left * *this; }
  GeMatrix3d& setToProduct(const GeMatrix3d& a, const GeMatrix3d& b) { return *this = a * b; }
  // The transformed point, divided by what the last row gives for it unless that is 0.
  GePoint3d operator*(const GePoint3d& point) const;
  GeVector3d operator*(const GeVector3d& v) const;

  bool isEqualTo(const GeMatrix3d& other, const GeTol& tol = GeTol::gTol()) const;
  bool operator==(const GeMatrix3d& other) const { return isEqualTo(other); }
  bool isIdentity(const GeTol& tol = GeTol::gTol()) const { return isEqualTo({}, tol); }
  bool isZero(const GeTol& tol = GeTol::gTol()) const;
  bool isSingular(const GeTol& tol = GeTol::gTol()) const { return std::abs(det()) <= tol.point; }

  double det() const;
  // The identity when the matrix has no inverse.
  GeMatrix3d inverse() const;
  GeMatrix3d& invert() { return *this = inverse(); }
  GeMatrix3d transpose() const;
  GeMatrix3d& transposeIt() { return *this = transpose(); }

  void getCoordSystem(GePoint3d& origin, GeVector3d& xAxis, GeVector3d& yAxis, GeVector3d& zAxis) const;
  GeMatrix3d& setCoordSystem(const GePoint3d& origin, const GeVector3d& xAxis, const GeVector3d& yAxis,
                             const GeVector3d& zAxis);
  GePoint3d getCsOrigin() const { return GePoint3d() + column(3); }
  GeVector3d getCsXAxis() const { return column(0); }
  GeVector3d getCsYAxis() const { return column(1); }
  GeVector3d getCsZAxis() const { return column(2); }
  GeVector3d translation() const { return column(3); }
  GeMatrix3d& setTranslation(const GeVector3d& v) { return setColumn(3, v); }

  static GeMatrix3d translation(const GeVector3d& v) { return GeMatrix3d().setTranslation(v); }
  static GeMatrix3d scaling(double factor, const GePoint3d& center = {});
  static GeMatrix3d rotation(double angle, const GeVector3d& axis, const GePoint3d& center = {});
  // The axes of the plane with this normal. For the Z axis they aren't those of the drawing: x runs along -Y.
  static GeMatrix3d planeToWorld(const GeVector3d& normal);
  static GeMatrix3d worldToPlane(const GeVector3d& normal) { return planeToWorld(normal).transpose(); }

 private:
  GeVector3d column(int i) const { return {entries_[i], entries_[4 + i], entries_[8 + i]}; }
  GeMatrix3d& setColumn(int i, const GeVector3d& v);
  double cofactor(int row, int column) const;

  std::array<double, 16> entries_{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};
inline constexpr GeMatrix3d GeMatrix3d::kIdentity{};

}  // namespace QvCodeGe
