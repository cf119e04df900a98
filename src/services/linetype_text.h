#pragma once

#include "database/tables/linetype_record.h"
#include "foundation/tolerance.h"

// Linetypes from list texts. Both make a record in no drawing, which the caller owns. Items that make no
// sense are skipped; null when none is left, or more than a record takes.

// Lengths of dashes; gaps are negative.
KyDbLinetypeTableRecord* createLinetypeFromDashList(const QvStringA& name, const QvStringA& dashes,
                                                    double scale);

// Lengths, and groups for texts and shapes in that style: `1 -0.5 ("T=HW" "L=-0.5")`. In a group T is the
// text or I the shape's number, L the length, X and Y the offset, S the scale, and R or A the angle in
// degrees, from the line or from the X axis. Without a style name the text is one for
// `Qv::CreateLinetypeRecord`. Null also without a name, and when the drawing lacks the style.
KyDbLinetypeTableRecord* createLinetypeFromDefinition(const QvStringA& name, const QvStringA& definition,
                                                      const QvStringA& styleName, KyDbDatabase* database);

constexpr bool isNearZero(const double& value, const double& tolerance) {
  return QvT::IsZero(value, tolerance);
}
