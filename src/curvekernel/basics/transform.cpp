/*
 * Implements mappings made of a 3 x 3 matrix and a translation, and the matrix inversion they
 * need. The matrix is stored by rows, while the axes of a frame are its columns, so a frame maps
 * its own coordinates to the world and `setToInverse` gives the way back. Points get the matrix
 * and then the translation; vectors get the matrix alone.
 */
#include "curvekernel/basics/transform.h"

double qvBaseCofactor3(const double m[9], int row, int column) {
  // Taking the other rows and columns in cyclic order brings the sign with it.
  const auto at = [=](int down, int right) { return m[(row + down) % 3 * 3 + (column + right) % 3]; };
  return at(1, 1) * at(2, 2) - at(1, 2) * at(2, 1);
}

int qvBaseInvert3(const double m[9], double out[9]) {
  double determinant = 0, inverse[9];
  for (int column = 0; column < 3; ++column) determinant += m[column] * qvBaseCofactor3(m, 0, column);
  if (!(std::abs(determinant) >= QvBase::kTiny)) return kQvSingular;
  // Row and column are swapped, since the inverse is the transposed matrix of cofactors over the
  // determinant. Collecting it in `inverse` first lets `out` be the same array as `m`.
  for (int i = 0; i < 9; ++i) inverse[i] = qvBaseCofactor3(m, i % 3, i / 3) / determinant;
  std::copy_n(inverse, 9, out);
  return kQvOk;
}

int QvBaseGeoTransform::transformPoints(const QvBasePointArray& in, QvBasePointArray& out) const {
  if (out.count() < in.count()) return kQvBadArgument;
  // Copies the point first, so both arrays may be the same one.
  for (int i = 0; i < in.count(); ++i) transformPoint(KyGePoint3d(in[i]), out[i]);
  return kQvOk;
}

QvBaseGeoAffine::QvBaseGeoAffine(const QvBaseGeoVector& normal) {
  const QvBaseGeoVector z = normal.normalized();
  constexpr double kUpright = 5e-6;
  if (QvT::IsEqual(z.z, 1, kUpright)) {
    setAxes(KyGeVector3d::kXAxis, KyGeVector3d::kYAxis, z);
    return;
  }
  // Close to the Z axis the cross product with Z gets too short to give a reliable direction, so Y
  // takes its place. The normal (1, 0, 0) isn't steep: x becomes the world's Y and y its Z.
  const bool isSteep = std::abs(z.x) <= 1. / 64 && std::abs(z.y) <= 1. / 64;
  QvBaseGeoVector x = (isSteep ? KyGeVector3d::kYAxis : KyGeVector3d::kZAxis).crossProduct(z);
  // A zero normal gives no X axis, and the matrix stays the identity.
  if (x.normalizeLength() > QvBase::kSmall) setAxes(x, z.cross(x).normalized(), z);
}

QvBaseGeoAffine::QvBaseGeoAffine(const KyGePoint3d& origin, const KyGeVector3d& xAxis,
                                 const KyGeVector3d& yAxis, const KyGeVector3d* zAxis, bool normalize)
    : translation_(origin.asVector()) {
  const KyGeVector3d x = normalize ? xAxis.normal() : xAxis, y = normalize ? yAxis.normal() : yAxis;
  QvBaseGeoVector z = zAxis ? *zAxis : x.crossProduct(y);
  if (zAxis && normalize) z.normalize();
  setAxes(x, y, z);
}

QvBaseGeoAffine::QvBaseGeoAffine(const KyGeMatrix2d& m) {
  set(m(0, 0), m(0, 1), 0, m(1, 0), m(1, 1), 0, 0, 0, 1, m(0, 2), m(1, 2), 0);
}

void QvBaseGeoAffine::set(double m00, double m01, double m02, double m10, double m11, double m12, double m20,
                          double m21, double m22, double tx, double ty, double tz) {
  setAxes({m00, m10, m20}, {m01, m11, m21}, {m02, m12, m22});
  translation_.set(tx, ty, tz);
}

void QvBaseGeoAffine::setAxes(const KyGeVector3d& x, const KyGeVector3d& y, const KyGeVector3d& z) {
  for (int row = 0; row < 3; ++row) {
    m_[3 * row] = x[row];
    m_[3 * row + 1] = y[row];
    m_[3 * row + 2] = z[row];
  }
}

int QvBaseGeoAffine::setToInverse(const QvBaseGeoAffine& other) {
  if (const int status = qvBaseInvert3(other.m_, m_)) return status;
  // The inverse of M * p + t is M^-1 * p - M^-1 * t, so this must follow the line above, which
  // puts the inverted matrix into `m_`.
  return transformVector(-other.translation_, translation_);
}

void QvBaseGeoAffine::inverseTransformPoint(const KyGePoint3d& in, KyGePoint3d& out) const {
  QvBaseGeoAffine back;
  // Inverts the matrix on each call; for many points, one `setToInverse` spares that work.
  qvBaseInvert3(m_, back.m_);
  back.transformPoint(in - translation_, out);
}

int QvBaseGeoAffine::transformPoint(const KyGePoint3d& in, KyGePoint3d& out) const {
  KyGeVector3d turned;
  transformVector(in.asVector(), turned);
  out = turned.asPoint() + translation_;
  return kQvOk;
}

int QvBaseGeoAffine::transformVector(const KyGeVector3d& in, KyGeVector3d& out) const {
  const auto row = [&](int first) { return in.dotProduct({m_[first], m_[first + 1], m_[first + 2]}); };
  // All three products are formed before `out` is written, so it may be the same variable as `in`.
  out = {row(0), row(3), row(6)};
  return kQvOk;
}
