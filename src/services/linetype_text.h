#pragma once

#include "database/tables/linetype_record.h"
#include "foundation/tolerance.h"

// Making linetypes of texts that list their dashes. The records aren't in a drawing, and the caller owns
// them. Items that make no sense are skipped. Null when no item is left, or when there are more than a record
// takes.

// The items are lengths, which are negative for gaps.
KyDbLinetypeTableRecord* createLinetypeFromDashList(const QvStringA& name, const QvStringA& dashes,
                                                    double scale);

// The items are lengths, and groups for texts and shapes in the style `styleName`: `1 -0.5 ("T=HW"
// "L=-0.5")`. In a group T is the text, or I the number of the shape. L is the length, X and Y are the
// offset, and S is the scale. The angle in degrees is R if it counts from the direction of the line, and A if
// it counts from the X axis.
//
// Without a style name `definition` is a text as for `Qv::CreateLinetypeRecord`. Null also without a name for
// the linetype, and when the drawing lacks the style.
KyDbLinetypeTableRecord* createLinetypeFromDefinition(const QvStringA& name, const QvStringA& definition,
                                                      const QvStringA& styleName, KyDbDatabase* database);

constexpr bool isNearZero(const double& value, const double& tolerance) {
  return QvT::IsZero(value, tolerance);
}
