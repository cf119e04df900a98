#pragma once

#include "entities/polylines/polyline.h"

// New polylines made from one: its offsets and its pieces. They are appended, and are open even where they
// end at their start. With `withHeights` their vertices take heights from the source; otherwise they lie at
// 0.
//
// The curve of the polyline, in which coincident vertices are one, does the work: offsets and cuts come from
// the curve kernel. Here the results become polylines again. Pieces find their widths and heights by the
// vertex from which each place of the curve came; offsets have no widths, and take the heights of the nearest
// places.

// Offsets by the distance to the side of the point, or with `flip` to the other side. eInvalidInput when
// nothing is left.
Kyad::ErrorStatus offsetPolyline(const KyDbPolylineImp& polyline, double distance, QvNewEntities& curves,
                                 const KyGePoint3d& sidePoint, bool flip, bool withHeights);
// Offsets the curve that `getGePolyline` makes with the last three arguments, at height 0.
Kyad::ErrorStatus offsetPolylineOnce(const KyDbPolylineImp& polyline, double distance, QvNewEntities& curves,
                                     const KyGePoint3d& sidePoint, bool flip, double angleTolerance,
                                     double pointTolerance, bool reversed);

// Cut the polyline into pieces, which keep the widths. A cut at an end gives a piece of two equal vertices.
// eInvalidInput, with nothing appended, when a cut lies beyond an end.
Kyad::ErrorStatus splitPolylineAtParams(const KyDbPolylineImp& polyline, const KyArray<double>& params,
                                        QvNewEntities& curves, bool withHeights);
Kyad::ErrorStatus splitPolylineAtPoints(const KyDbPolylineImp& polyline, const QvPointArray& points,
                                        QvNewEntities& curves, bool withHeights);
