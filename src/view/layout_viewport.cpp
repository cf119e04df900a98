/*
 * Gives a layout its display in the document's display table, and lays out its paper and saved
 * view. `CreateDisplayHandle` makes the display, lets `layPaper` bring the sheet and the view
 * record up to date with the plot settings, and then zooms to that record with `showSavedView`.
 * The display is looked up by the layout's id whenever it is needed, so no pointer to it is kept
 * here.
 */
#include "view/layout_viewport.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "database/layouts/view_record.h"
#include "view/document.h"

namespace {

using Plot = KyDbPlotSettingsImp;

// How many units of the layout one of the paper takes.
double plotScaleOf(const Plot& plot) {
  constexpr double kInchesInAMillimetre = 0.03937007874015748, kSmallest = 1e-6;
  const double custom =
      plot.customPrintScale.y * (plot.plotPaperUnits == Plot::kInches ? kInchesInAMillimetre : 1);
  const double scale = plot.useStandardScale ? plot.stdScale : custom;
  // Zero, negative and tiny scales become 1. One that isn't finite is passed on, and `paperOf`
  // then falls back to the usual paper.
  return std::isfinite(scale) && scale < kSmallest ? 1 : scale;
}

// The layout's origin is the lower left corner of what can be printed, moved by the plot origin. A sheet
// without a size that is usable has the usual paper.
QvPaperData paperOf(const Plot& plot) {
  constexpr double kSmallestPaper = 10;
  const int turns = plot.plotRotation >= Plot::kUpright && plot.plotRotation <= Plot::kThreeQuarters
                        ? plot.plotRotation
                        : Plot::kUpright;
  const Plot::Corners& given = plot.plotPaperMargins;
  std::array margins{given.first.x, given.first.y, given.second.x, given.second.y};
  // Moves the margins on by one side for each quarter turn: left 1, bottom 2, right 3, top 4
  // become 4, 1, 2, 3 after one.
  std::rotate(margins.begin(), margins.end() - turns, margins.end());
  const double scale = plotScaleOf(plot);
  for (double& margin : margins) margin *= scale;
  const auto [left, bottom, right, top] = margins;
  double width = scale * plot.plotPaperSize.x, height = scale * plot.plotPaperSize.y;
  if (turns % 2 == 1) std::swap(width, height);
  // With a scale of 2, a left margin of 5 and a plot origin of 3, x is -10 - 6 = -16.
  const KyGePoint3d origin(-left - scale * plot.plotOrigin.x, -bottom - scale * plot.plotOrigin.y, 0);
  // Written as "not at least", so that a NaN fails too. The sum isn't finite as soon as one of its
  // parts isn't.
  if (!(std::min(plot.plotPaperSize.x, plot.plotPaperSize.y) >= kSmallestPaper) ||
      !std::isfinite(origin.x + origin.y + width + height + right + top))
    return {};
  return {origin, width, height, left, right, top, bottom};
}

}  // namespace

bool showSavedView(const QvLayoutViewportComponent& component) {
  constexpr double kLeast = 1e-6;
  auto* display = static_cast<QvDisplayHandle*>(component.DisplayHandle());
  const auto* saved = peekAs<KyDbAbstractViewTableRecord>(component.ActiveViewRecordId());
  if (!display || !saved) return false;
  const KyDbAbstractViewTableRecordImp& view = *saved->getAbstractViewTableRecordImp();
  // A saved view without width or height still gives a rectangle to zoom to.
  const KyGeVector2d half(std::max(kLeast, view.width() / 2), std::max(kLeast, view.height() / 2));
  bool changed = false;
  if (!display->viewData.ZoomW(view.centerPoint() - half, view.centerPoint() + half, changed)) return false;
  display->viewData.SetViewAng(view.viewTwist());
  return true;
}

void QvLayoutViewport::CreateDisplayHandle() {
  QvDocArx* document = this->document();
  if (!document) return;
  // Has to be asked before the next line, which makes the display.
  const bool isNew = !DisplayHandle();
  document->DispalyTable().GetOrCreateDisplay(GeLayoutId(), document->GetView()->surface());
  // `layPaper` stands first so that it runs for a new display too. If the display was there and
  // the paper is the same, its current view stays.
  if (layPaper() || isNew) showSavedView(*this);
}

bool QvLayoutViewport::layPaper() {
  auto* background = peekAs<KyDbLayoutBackground>(LayoutBackgroundId());
  if (layout_.IsModelSpace() || !background) return false;
  const QvPaperData paper = paperOf(layout_);
  if (paper_ == paper) return false;
  paper_ = paper;
  background->SetPaperData(paper.origin, paper.width, paper.height, paper.left, paper.right, paper.top,
                           paper.bottom);
  // Measured after the new paper is set, so that the saved view is centred on the new sheet and as
  // large as it.
  KyDbExtents box;
  background->getGeomExtents(box);
  const KyGeVector3d diagonal = box.maxPoint() - box.minPoint();
  KyDbAbstractViewTableRecordImp::SetData(ActiveViewRecordId(), diagonal.x, diagonal.y,
                                          (box.minPoint() + diagonal / 2).convertXYPlanar2d(), nullptr);
  return true;
}

void QvLayoutViewport::ClearDisplayHandle() {
  if (QvDocArx* document = this->document()) document->DispalyTable().ReleaseDisplay(GeLayoutId());
}

void QvLayoutViewport::ReCreateDisplayHandle() {
  QvDocArx* document = this->document();
  if (!document) return;
  QvDispalyTable& displays = document->DispalyTable();
  // Asked before the display is released, as the lookup finds nothing afterwards. Without the
  // first test, a missing display would equal a missing current one.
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
  // A document that was set goes before the one that belongs to the drawing; with neither the
  // answer is null.
  const KyDbDatabase* drawing = layout_.database();
  return document_ || !drawing ? document_ : documentOf(*drawing);
}
