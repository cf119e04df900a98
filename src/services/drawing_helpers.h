#pragma once

#include "entities/curves/curve.h"
#include "entities/texts/mtext.h"

class KyDbBlockTableRecord;

// Short ways for the bindings and for outside modules.
namespace Qv {

// Open, and in the block if there is one, which is open for write. A text that is in no drawing afterwards
// belongs to the caller.
KyDbMText* AddMText(KyDbBlockTableRecord* owner, const char* contents, const KyGePoint3d& location,
                    double width, double height, double rotation, const KyGeVector3d& direction,
                    int attachment, int flowDirection, double lineSpacingFactor,
                    KyDb::LineSpacingStyle lineSpacingStyle);

// Whether the layer could go: no live entity is on it, and it is neither the current one, nor "0" or
// "Defpoints". True also when there is no such layer. By default in the working drawing.
bool isUselessLayer(const QvStringA& name, const KyDbDatabase* database = nullptr);

// Gives the name of model space its usual letter case.
void ProcBlockRecordName(QvStringA& name);

// The point at that distance and angle, at the same height. `result` may be `point`.
void kyutPolar(const double point[3], double angle, double distance, double result[3]);

// As the curve's own operations, but what is made of a polyline keeps its heights.
Kyad::ErrorStatus getOffsetCurvesExSupportZValue(const KyDbCurve* curve, double distance,
                                                 KyDbVoidPtrArray& curves, const KyGePoint3d& side);
Kyad::ErrorStatus getSplitCurvesSupportZValue(const KyDbCurve* curve, const KyArray<double>& params,
                                              KyDbVoidPtrArray& curves);
Kyad::ErrorStatus getSplitCurvesSupportZValue(const KyDbCurve* curve, const KyDbPointArray& points,
                                              KyDbVoidPtrArray& curves);

}  // namespace Qv
