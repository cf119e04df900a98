#include "view/layout_viewport.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "database/layouts/view_record.h"
#include "database/tables/block_record.h"
#include "entities/sheets/layout_background.h"
#include "view/document.h"

namespace {

using Plot = KyDbPlotSettingsImp;

// How many units of the layout one of the paper takes.
double plotScaleOf(const Plot& plot) {
  constexpr double kInchesInAMillimetre = 0.03937007874015748, kSmallest = 1e-6;
  const double custom =
      plot.customPrintScale.y * (plot.plotPaperUnits == Plot::kInches ? kInchesInAMillimetre : 1);
  const double scale = plot.useStandardScale ? plot.stdScale : custom;
  return std::isfinite(scale) && scale < kSmallest ? 1 : scale;
}

// The layout's origin is the lower left corner of what can be printed, moved by the plot origin.
void layPaper(const Plot& plot, KyDbLayoutBackground& paper) {
  const int turns = plot.plotRotation >= Plot::kUpright && plot.plotRotation <= Plot::kThreeQuarters
                        ? plot.plotRotation
                        : Plot::kUpright;
  const Plot::Corners& given = plot.plotPaperMargins;
  std::array margins{given.first.x, given.first.y, given.second.x, given.second.y};
  std::rotate(margins.begin(), margins.end() - turns, margins.end());
  const double scale = plotScaleOf(plot);
  for (double& margin : margins) margin *= scale;
  const auto [left, bottom, right, top] = margins;
  double width = scale * plot.plotPaperSize.x, height = scale * plot.plotPaperSize.y;
  if (turns % 2 == 1) std::swap(width, height);
  const KyGePoint3d origin(-left - scale * plot.plotOrigin.x, -bottom - scale * plot.plotOrigin.y, 0);
  if (std::isfinite(origin.x + origin.y + width + height + right + top))
    paper.SetPaperData(origin, width, height, left, right, top, bottom);
}

// What a layout shows at first; nothing for an empty model.
std::optional<KyDbExtents> frameOf(const KyDbLayoutImp& layout, KyDbLayoutBackground* paper) {
  constexpr double kSmallestPaper = 10;
  const auto* block = peekAs<KyDbBlockTableRecord>(layout.blockTableRecordId);
  if (!block) return std::nullopt;
  std::optional<KyDbExtents> frame;
  KyDbExtents box;
  if (block->getGeomExtents(box) == Kyad::eOk) frame = box;
  if (layout.IsModelSpace() || !paper) return frame;

  const KyGePoint2d size = layout.plotPaperSize;
  if (frame && std::isfinite(size.x + size.y)) {
    if (std::min(size.x, size.y) >= kSmallestPaper) {
      layPaper(layout, *paper);
    } else {
      paper->FitToWindow(box.minPoint().x, box.minPoint().y, box.maxPoint().x, box.maxPoint().y);
    }
  }
  paper->getGeomExtents(box);
  qvJoin(frame, box);
  return frame;
}

}  // namespace

void QvLayoutViewport::CreateDisplayHandle() {
  QvDocArx* document = this->document();
  if (!document || DisplayHandle()) return;
  QvViewData& view =
      document->DispalyTable().GetOrCreateDisplay(GeLayoutId(), document->GetView()->surface()).viewData;
  const auto frame = frameOf(layout_, peekAs<KyDbLayoutBackground>(LayoutBackgroundId()));
  bool changed = false;
  if (!frame || !view.ZoomW(frame->minPoint(), frame->maxPoint(), changed)) return;
  const KyGeVector3d diagonal = frame->maxPoint() - frame->minPoint();
  KyDbAbstractViewTableRecordImp::SetData(ActiveViewRecordId(), diagonal.x, diagonal.y,
                                          (frame->minPoint() + diagonal / 2).convertXYPlanar2d(), nullptr);
}

void QvLayoutViewport::ClearDisplayHandle() {
  if (QvDocArx* document = this->document()) document->DispalyTable().ReleaseDisplay(GeLayoutId());
}

void QvLayoutViewport::ReCreateDisplayHandle() {
  QvDocArx* document = this->document();
  if (!document) return;
  QvDispalyTable& displays = document->DispalyTable();
  const bool wasChosen = DisplayHandle() && DisplayHandle() == displays.currentDisplay();
  ClearDisplayHandle();
  CreateDisplayHandle();
  if (wasChosen) displays.SetCurrentDisplay(displays.FindDisplay(GeLayoutId()));
}

void* QvLayoutViewport::DisplayHandle() const {
  QvDocArx* document = this->document();
  return document ? document->DispalyTable().FindDisplay(GeLayoutId()) : nullptr;
}

QvDocArx* QvLayoutViewport::document() const {
  const KyDbDatabase* drawing = layout_.database();
  return document_ || !drawing ? document_ : documentOf(*drawing);
}
