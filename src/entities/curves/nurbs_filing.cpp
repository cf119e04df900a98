/*
 * Passes a 2D NURBS through a filer by way of a plain record, with one list of field calls for
 * both directions. The writer fills the record from the curve, checks the lengths and files it.
 * The reader fills the record from the filer, sets the definition and then, given fit points,
 * either fits the curve anew or attaches them to the stored definition. A change to the order of
 * the calls changes both directions at once, and data filed earlier no longer reads back.
 */
#include "entities/curves/nurbs_filing.h"

#include <limits>

namespace {

// What is filed, in its order.
struct Record {
  int32_t degree = 3;
  bool isRational = false, isPeriodic = false;
  // `unused` is written as 0 and ignored after reading, but it has to be filed: it holds the place
  // between the knot tolerance and the knots.
  double knotTol = 0, unused = 0;
  KyArray<double> knots;
  KyArray<KyGePoint2d> controlPoints;
  KyArray<double> weights;
  KyArray<KyGePoint2d> fitPoints;
  double pointTol = 1e-6, vectorTol = 1e-6;
  bool tangentsGiven = false;
  KyGeVector2d startTangent, endTangent;
};

// Decides how wide the count before each list is. Reader and writer must decide alike, or the
// fields after the count are read from the wrong place.
bool hasLongCounts(const KyDbDwgFiler& filer) {
  const KyDb::FilerType type = filer.filerType();
  return type == KyDb::kCopyFiler || type == KyDb::kUndoFiler || type == KyDb::kReferencesFiler;
}

void field(QvFields& f, double& value) { f.Double(value); }

// Filed as a 3D point with height 0; the z that is read is dropped.
void field(QvFields& f, KyGePoint2d& point) {
  KyGePoint3d filed = point;
  f.Point3d(filed);
  point = filed.convertXYPlanar2d();
}

void field(QvFields& f, KyGeVector2d& vector) {
  KyGeVector3d filed = vector;
  f.Vector3d(filed);
  vector.set(filed.x, filed.y);
}

// Takes memory as the values arrive, whatever the count says.
template <class Value>
void field(QvFields& f, KyArray<Value>& list) {
  int32_t count = list.length();
  hasLongCounts(f.filer()) ? f.Long(count) : f.As<&QvFields::Int16>(count);
  // A negative count runs no pass, and the first failure of the filer ends the loop, so a wrong
  // count can't keep it going past the data.
  for (int32_t i = 0; i < count && f.status() == Kyad::eOk; ++i) {
    if (f.reading()) list.append({});
    field(f, list[i]);
  }
}

Kyad::ErrorStatus fields(QvFields f, Record& record) {
  f.As<&QvFields::Int8>(record.degree);
  f.Bool(record.isRational);
  f.Bool(record.isPeriodic);
  f.Double(record.knotTol);
  f.Double(record.unused);
  field(f, record.knots);
  field(f, record.controlPoints);
  field(f, record.weights);
  field(f, record.fitPoints);
  f.Double(record.pointTol);
  f.Double(record.vectorTol);
  f.Bool(record.tangentsGiven);
  field(f, record.startTangent);
  field(f, record.endTangent);
  return f.status();
}

}  // namespace

Kyad::ErrorStatus dwgInNurbCurve2d(KyDbDwgFiler* filer, KyGeNurbCurve2d& curve) {
  Record record;
  // Emptied before reading, so that a failure leaves an empty curve and not the old one.
  curve = KyGeNurbCurve2d();
  const Kyad::ErrorStatus status = fields({*filer, QvFields::kRead}, record);
  if (status != Kyad::eOk) return status;
  curve.set(record.degree, record.knots, record.controlPoints, record.weights, record.isPeriodic);
  if (record.fitPoints.length() < 2) return Kyad::eOk;

  const KyGeTol tol(record.vectorTol, record.pointTol);
  // A new fit would differ from the collaborator's curve in the last digits.
  const bool keepsCurve = filer->filerType() == KyDb::kShareFiler && curve.numControlPoints() > 0;
  if (!keepsCurve &&
      curve.setFitData(record.fitPoints, record.startTangent, record.endTangent, tol, false, true)
          .hasFitData())
    return Kyad::eOk;
  // Comes here when the stored curve is to be kept or no fit was found. The fit data is attached
  // to a copy of the kernel's curve, whose definition stays as it was filed.
  KgeNurbCurve stored = curve.kernelCurve();
  stored.setFitData({record.fitPoints.begin(), record.fitPoints.end()}, record.startTangent,
                    record.endTangent, tol, false);
  curve = KyGeNurbCurve2d(std::move(stored));
  return Kyad::eOk;
}

Kyad::ErrorStatus dwgOutNurbCurve2d(KyDbDwgFiler* filer, const KyGeNurbCurve2d& curve) {
  Record record;
  KyGeTol tol;
  curve.getDefinitionData(record.degree, record.isRational, record.isPeriodic, record.knots,
                          record.controlPoints, record.weights, record.knotTol);
  curve.getFitData(record.fitPoints, tol, record.tangentsGiven, record.startTangent, record.endTangent);
  record.pointTol = tol.equalPoint();
  record.vectorTol = tol.equalVector();
  // A NURBS has more knots than control points or weights, so the knots speak for those lists too.
  // 32,768 fit points are refused for a file before anything is written; 32,767 still pass.
  const int32_t longest = std::max(record.knots.length(), record.fitPoints.length());
  if (longest > std::numeric_limits<int16_t>::max() && !hasLongCounts(*filer)) return Kyad::eInvalidInput;
  return fields({*filer, QvFields::kWrite}, record);
}
