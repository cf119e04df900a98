#pragma once

#include "entities/polylines/polyline.h"

// New polylines made from one: its offsets and its pieces. They are appended, and are open even where they
// end at their start. With `withHeights` their vertices take heights from the source; otherwise they lie at
// 0.

// To the side of the point, or with `flip` to the other. eInvalidInput when nothing is left.
Kyad::ErrorStatus offsetPolyline(const KyDbPolylineImp& polyline, double distance, KyDbVoidPtrArray& curves,
                                 const KyGePoint3d& sidePoint, bool flip, bool withHeights);
// The same of the curve that `getGePolyline` makes with the last three arguments.
Kyad::ErrorStatus offsetPolylineOnce(const KyDbPolylineImp& polyline, double distance,
                                     KyDbVoidPtrArray& curves, const KyGePoint3d& sidePoint, bool flip,
                                     double angleTolerance, double pointTolerance, bool reversed);

// The pieces keep the widths. A cut at an end gives one of two equal vertices. eInvalidInput, with nothing
// appended, when a cut lies beyond an end.
Kyad::ErrorStatus splitPolylineAtParams(const KyDbPolylineImp& polyline, const KyArray<double>& params,
                                        KyDbVoidPtrArray& curves, bool withHeights);
Kyad::ErrorStatus splitPolylineAtPoints(const KyDbPolylineImp& polyline, const KyDbPointArray& points,
                                        KyDbVoidPtrArray& curves, bool withHeights);
