#pragma once

#include "database/layouts/viewport_record.h"

namespace Qv3d {

// The view that a viewport record describes, as an eye that looks at a target.
class KyDbViewportRecordCamera {
 public:
  KyGePoint3d position, target;
  KyGeVector3d up;

  // The direction from the target to the eye; along the Z axis where the record has none.
  static KyGeVector3d direction(const KyDbViewportTableRecord* record);
  static KyGeVector3d upVector(const KyDbViewportTableRecord* record);
  // What is in the middle of the view.
  static KyGePoint3d getTarget(const KyDbViewportTableRecord* record);
  // Where a point lies in the plane of the view, counted from the record's own target.
  static KyGePoint2d calcCenterPoint(const KyDbViewportTableRecord* record, const KyGePoint3d& point);
  // False for a view from straight above. A record without a direction counts as 3-D.
  static bool is3DViewport(const KyDbViewportTableRecord* record);

  void setView(const KyDbViewportTableRecord* record);
  KyGePoint3d getTarget() const { return target; }
  KyGeVector3d getEyeVector() const { return position - target; }
  KyGeVector3d getXVector() const { return up.crossProduct(getEyeVector()); }
  // The axes of the view as they are, none of them normalised.
  KyGeMatrix3d viewToWorldMatrix() const { return {getXVector(), up, getEyeVector(), target}; }
};

}  // namespace Qv3d
