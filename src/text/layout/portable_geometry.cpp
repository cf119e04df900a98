/*
 * Compares, measures and transforms the points, vectors and 4x4 matrices that the header declares.
 * Products, transpose and inverse build a fresh matrix through `matrixOf`, so a result may be
 * assigned to one of its own operands. Scalings, rotations and plane axes all go through
 * `setCoordSystem`, which writes the images of the axes as columns. Comparisons take a tolerance
 * that defaults to the shared `gTol`, while most divisions are guarded by fixed limits.
 */
#include "text/layout/portable_geometry.h"

#include <algorithm>

namespace QvCodeGe {

namespace {

// Lengths and weights up to this are never divided by.
constexpr double kLeastDivisor = 1e-10;

bool haveLength(const GeVector3d& a, const GeVector3d& b, const GeTol& tol) {
  return !a.isZeroLength(tol) && !b.isZeroLength(tol);
}

template <class Entry>
GeMatrix3d matrixOf(Entry entry) {
  GeMatrix3d matrix;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) matrix(row, column) = entry(row, column);
  }
  return matrix;
}

}  // namespace

// One object serves all callers. It is returned by reference, so changing it changes each
// comparison that relies on the default argument.
GeTol& GeTol::gTol() {
  static GeTol tolerance;
  return tolerance;
}

GeVector3d GeVector3d::transformBy(const GeMatrix3d& matrix) const { return matrix * *this; }

double GeVector3d::angleTo(const GeVector3d& v) const {
  if (length() <= kLeastDivisor || v.length() <= kLeastDivisor) return 0;
  // Rounding can push the quotient just past 1 for parallel vectors, and `acos` would then give
  // NaN.
  return std::acos(std::clamp(dotProduct(v) / (length() * v.length()), -1.0, 1.0));
}

GeVector3d GeVector3d::normalize(const GeTol& tol) const {
  return length() > tol.vector ? *this / length() : *this;
}

GeVector3d& GeVector3d::setLength(double newLength) {
  return length() > kLeastDivisor ? *this *= newLength / length() : *this;
}

GeVector3d GeVector3d::perpVector() const {
  // The cross product with Z vanishes for vectors along Z, so X is tried next. Only a vector with
  // practically no length fails both and gets the Y axis.
  for (const GeVector3d& axis : {kZAxis, kXAxis}) {
    const GeVector3d across = axis.crossProduct(*this);
    if (!across.isZeroLength()) return across.normalize();
  }
  return kYAxis;
}

bool GeVector3d::isParallelTo(const GeVector3d& v, const GeTol& tol) const {
  // Opposite directions count as parallel too.
  return haveLength(*this, v, tol) && crossProduct(v).isZeroLength(tol);
}

bool GeVector3d::isPerpendicularTo(const GeVector3d& v, const GeTol& tol) const {
  return haveLength(*this, v, tol) && std::abs(dotProduct(v)) <= tol.vector;
}

bool GeVector3d::isCodirectionalTo(const GeVector3d& v, const GeTol& tol) const {
  // With a tolerance of 1e-10 this accepts angles up to about 1.4e-5 radians, since the cosine
  // falls by half the squared angle.
  return haveLength(*this, v, tol) && normalize(tol).dotProduct(v.normalize(tol)) > 1 - tol.vector;
}

GePoint3d& GePoint3d::setToProduct(const GeMatrix3d& matrix, const GePoint3d& point) {
  return become(matrix * point);
}

GeMatrix3d GeMatrix3d::operator*(const GeMatrix3d& right) const {
  return matrixOf([&](int row, int column) {
    double sum = 0;
    for (int k = 0; k < 4; ++k) sum += (*this)(row, k) * right(k, column);
    return sum;
  });
}

GePoint3d GeMatrix3d::operator*(const GePoint3d& point) const {
  const double* last = (*this)[3];
  const double w = last[0] * point.x + last[1] * point.y + last[2] * point.z + last[3];
  return (getCsOrigin() + *this * point.asVector()) / (std::abs(w) <= kLeastDivisor ? 1 : w);
}

// Translation and last row play no part, so directions don't move with the origin.
GeVector3d GeMatrix3d::operator*(const GeVector3d& v) const {
  return column(0) * v.x + column(1) * v.y + column(2) * v.z;
}

bool GeMatrix3d::isEqualTo(const GeMatrix3d& other, const GeTol& tol) const {
  return std::equal(entries_.begin(), entries_.end(), other.entries_.begin(),
                    [&tol](double a, double b) { return std::abs(a - b) <= tol.point; });
}

bool GeMatrix3d::isZero(const GeTol& tol) const {
  return isEqualTo(matrixOf([](int, int) { return 0.0; }), tol);
}

// Leaves out one row and one column, and takes the triple product of the remaining rows as their
// determinant. For (3, 1) it reads columns 0, 2 and 3 of rows 0 to 2, with a positive sign.
double GeMatrix3d::cofactor(int row, int column) const {
  const auto minorRow = [&](int i) {
    const double* entries = (*this)[i < row ? i : i + 1];
    return GeVector3d(entries[column > 0 ? 0 : 1], entries[column > 1 ? 1 : 2], entries[column > 2 ? 2 : 3]);
  };
  const double minor = minorRow(0).dotProduct(minorRow(1).crossProduct(minorRow(2)));
  return (row + column) % 2 == 0 ? minor : -minor;
}

double GeMatrix3d::det() const {
  double sum = 0;
  for (int column = 0; column < 4; ++column) sum += (*this)(3, column) * cofactor(3, column);
  return sum;
}

GeMatrix3d GeMatrix3d::inverse() const {
  constexpr double kLeastDeterminant = 1e-300;  // below it, the quotients may not be finite
  const double determinant = det();
  if (std::abs(determinant) < kLeastDeterminant) return {};
  // Row and column are swapped on purpose: the inverse is the transposed matrix of cofactors over
  // the determinant. `isSingular` is far stricter: a scaling by 1e-4 has determinant 1e-12 and
  // counts as singular, yet is inverted here.
  return matrixOf([&](int row, int column) { return cofactor(column, row) / determinant; });
}

GeMatrix3d GeMatrix3d::transpose() const {
  return matrixOf([this](int row, int column) { return (*this)(column, row); });
}

// Leaves the last row alone.
GeMatrix3d& GeMatrix3d::setColumn(int i, const GeVector3d& v) {
  for (unsigned row = 0; row < 3; ++row) entries_[4 * row + i] = v[row];
  return *this;
}

void GeMatrix3d::getCoordSystem(GePoint3d& origin, GeVector3d& xAxis, GeVector3d& yAxis,
                                GeVector3d& zAxis) const {
  origin = getCsOrigin(), xAxis = column(0), yAxis = column(1), zAxis = column(2);
}

GeMatrix3d& GeMatrix3d::setCoordSystem(const GePoint3d& origin, const GeVector3d& xAxis,
                                       const GeVector3d& yAxis, const GeVector3d& zAxis) {
  // Starting from a translation resets the last row to 0, 0, 0, 1, whatever the matrix held
  // before.
  return *this = translation(origin.asVector()).setColumn(0, xAxis).setColumn(1, yAxis).setColumn(2, zAxis);
}

GeMatrix3d GeMatrix3d::scaling(double factor, const GePoint3d& center) {
  // This origin keeps the center fixed: with factor 2 and center x = 3 it is -3, and 2 * 3 - 3 =
  // 3.
  return GeMatrix3d().setCoordSystem(center * (1 - factor), {factor, 0, 0}, {0, factor, 0}, {0, 0, factor});
}

GeMatrix3d GeMatrix3d::rotation(double angle, const GeVector3d& axis, const GePoint3d& center) {
  const GeVector3d unit = axis.normalize();
  const double cosine = std::cos(angle), sine = std::sin(angle);
  // Rodrigues' formula; the axis needs a length for it to be a rotation.
  const auto turned = [&](const GeVector3d& v) {
    return v * cosine + unit.crossProduct(v) * sine + unit * (unit.dotProduct(v) * (1 - cosine));
  };
  GeMatrix3d turn;
  turn.setCoordSystem({}, turned(GeVector3d::kXAxis), turned(GeVector3d::kYAxis), turned(GeVector3d::kZAxis));
  if (center == GePoint3d::kOrigin) return turn;
  // Read from the right: moves the center to the origin, turns, and moves it back.
  return translation(center.asVector()) * turn * translation(-center.asVector());
}

GeMatrix3d GeMatrix3d::planeToWorld(const GeVector3d& normal) {
  constexpr double kNearXAxis = 0.9;  // there the Y axis gives a safer cross product
  const GeVector3d z = normal.normalize();
  const GeVector3d x =
      (std::abs(z.x) < kNearXAxis ? GeVector3d::kXAxis : GeVector3d::kYAxis).crossProduct(z).normalize();
  // The axes are orthonormal and right-handed, which lets `worldToPlane` use the transpose as
  // inverse. For the normal (0, 0, 1), y becomes (1, 0, 0).
  return GeMatrix3d().setCoordSystem({}, x, z.crossProduct(x), z);
}

}  // namespace QvCodeGe
