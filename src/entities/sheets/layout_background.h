#pragma once

#include "database/objects/entity.h"

// A sheet of paper, as it lies in the coordinates of its layout.
struct QvPaperData {
  KyGePoint3d origin;  // the lower left corner
  double width = 297, height = 210;
  double left = 14, right = 14, top = 18, bottom = 18;  // the margins

  bool operator==(const QvPaperData&) const = default;
};

// The paper behind a layout. It draws nothing: the view paints it. Nothing of it is filed, and changes need
// no open.
class KyDbLayoutBackground : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbLayoutBackground)

  void SetPaperData(const KyGePoint3d& origin, double width, double height, double left, double right,
                    double top, double bottom) {
    paper_ = {origin, width, height, left, right, top, bottom};
  }
  void GetPaperData(QvPaperData& paper) const { paper = paper_; }
  // Scales the paper until the window would just fit between its margins, and centres the paper on the
  // window. Nothing changes for a window without size, or one for which no paper could be scaled.
  void FitToWindow(double x1, double y1, double x2, double y2);

  // The box of the paper, a tenth larger on each side.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;

 private:
  QvPaperData paper_;
};
