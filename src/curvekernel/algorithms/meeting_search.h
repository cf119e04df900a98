#pragma once

#include <vector>

#include "curvekernel/curves/base_curve.h"

// A place where two curves meet: a parameter of each.
struct QvMeeting {
  double first, second;
};

// Finds every crossing and touch of two curves, each once, in the order of the curve with the higher type.
// Where the curves run together there are none. Points within `tol` of each other meet; `tol` isn't below the
// rounding of the curves. `kQvFailed`, with a line in the log, when the curves are too tangled.
int findMeetings(const QvBaseCurve& first, const QvBaseCurve& second, double tol,
                 std::vector<QvMeeting>& meetings);
// Finds where a curve meets itself, the lower parameter first. A loop no larger than `loopTol` is none.
int findSelfMeetings(const QvBaseCurve& curve, double tol, double loopTol, std::vector<QvMeeting>& meetings);

// Whether two meetings are the same one, found twice: they are no farther apart than `reach`, and the curves
// don't part between them.
bool isSameMeeting(const QvBaseCurve& first, const QvBaseCurve& second, const QvMeeting& a,
                   const QvMeeting& b, double reach, double tol);

// Whether a curve comes within `tol` of a point, and where it comes nearest.
bool passesPoint(const QvBaseCurve& curve, const KyGePoint3d& point, double tol, double* t);
