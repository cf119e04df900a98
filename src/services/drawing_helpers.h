#pragma once

#include "entities/curves/curve.h"
#include "entities/texts/mtext.h"

class KyDbBlockTableRecord;

// Shortcuts for the bindings and for outside modules.
namespace Qv {

// Makes a text and adds it to a block, which must be open for write; null for no block. The text is open
// afterwards. If it isn't in a drawing, it belongs to the caller.
KyDbMText* AddMText(KyDbBlockTableRecord* owner, const char* contents, const KyGePoint3d& location,
                    double width, double height, double rotation, const KyGeVector3d& direction,
                    int attachment, int flowDirection, double lineSpacingFactor,
                    KyDb::LineSpacingStyle lineSpacingStyle);

// Whether a layer can be deleted: no live entity is on it, and it is neither the current layer, nor "0" or
// "Defpoints". True also when there is no such layer. Without a drawing the working one is meant.
bool isUselessLayer(const QvStringA& name, const KyDbDatabase* database = nullptr);

// If the name is that of model space, gives it the usual letter case.
void ProcBlockRecordName(QvStringA& name);

// The point at that distance and angle from `point`, at the same height. `result` may be the same array as
// `point`.
void kyutPolar(const double point[3], double angle, double distance, double result[3]);

// As the curve's own operations of these names, but curves that are made of a polyline keep its heights.
Kyad::ErrorStatus getOffsetCurvesExSupportZValue(const KyDbCurve* curve, double distance,
                                                 QvNewEntities& curves, const KyGePoint3d& side);
Kyad::ErrorStatus getSplitCurvesSupportZValue(const KyDbCurve* curve, const KyArray<double>& params,
                                              QvNewEntities& curves);
Kyad::ErrorStatus getSplitCurvesSupportZValue(const KyDbCurve* curve, const QvPointArray& points,
                                              QvNewEntities& curves);

}  // namespace Qv
