#pragma once

#include "dimension/kinds/effective_variables.h"
#include "geometry/basics/values.h"

namespace QvDim {

enum class Kind { kRotated, kAligned, kTwoLineAngular, kDiametric, kRadial, kThreePointAngular };

// What the user is dragging, as `CSetDimDragStatus` says it.
enum DragMode : int32_t {
  kTextDragsLine = 2,
  kTextSlidesOnLine = 3,
  kLastKeepingText = 5,  // in modes 3 to 5 the text stays where the user has put it
};

// What a layout knows of its dimension, and what it settles on the way.
//
//   kind         defPoint        point1       point2       point3       point4
//   linear       dimLinePoint    xLine1Point  xLine2Point
//   two-line     xLine2End       xLine1Start  xLine1End    xLine2Start  arcPoint
//   three-point  arcPoint        xLine1Point  xLine2Point  centerPoint
//   radial       center          center                    chordPoint
//   diametric    farChordPoint   the center                chordPoint
struct DimDrawData {
  Kind kind = Kind::kRotated;
  KyGePoint3d defPoint, point1, point2, point3, point4;
  double rotation = 0, oblique = 0;  // of the dimension line and of the extension lines against it
  double extArcStartAngle = 0, extArcEndAngle = 0;

  KyGePoint3d textPosition;
  bool isTextPositionGiven = false;
  double textRotation = 0;  // 0 leaves it to the layout

  int32_t dimDragMode = 0;
  bool dimDragTextWithLine = true;

  // Whether text and dimension line move together. Otherwise the text stays where it is put.
  bool textFollowsLine(const EffectiveVariables& v) const {
    return dimDragTextWithLine || v.dimtmove == kTakesLineAlong;
  }
};

}  // namespace QvDim
