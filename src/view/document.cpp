/*
 * Connects a drawing with the view that shows it. The document registers itself as the drawing's
 * window; from then on the drawing has it show layouts and views, and reports writes and
 * deletions, which are passed on to the refresh of entities. Showing adjusts the display's view
 * data, writes the outcome back to a view record and regenerates when needed. `installDocuments`
 * hooks this into the core, which otherwise reaches documents only through interfaces.
 */
#include "view/document.h"

#include "database/layouts/view_record.h"
#include "database/objects/object_pointer.h"
#include "database/tables/block_record.h"
#include "foundation/code_page.h"
#include "foundation/kernel_data.h"
#include "view/document_manager.h"
#include "view/entity_refresh.h"
#include "view/layout_viewport.h"
#include "view/regeneration.h"
#include "view/space_building.h"

namespace {

// Tells a view record what the display really shows.
void storeView(const QvViewData& view, KyDbObjectId record) {
  // The middle is found in the view's own units and then converted: for a view of 800 by 600 it is
  // the drawing's point under (400, 300).
  const double width = view.GetVxlong(), height = view.GetVylong(), angle = view.GetViewAng();
  const KyGePoint2d middle = view.VToD({width / 2, height / 2, 0}).convertXYPlanar2d();
  KyDbAbstractViewTableRecordImp::SetData(record, view.VlongToDlong(width), view.VlongToDlong(height), middle,
                                          &angle);
}

// Looks up the active document at each call, so the working drawing follows every change of it.
class ActiveDrawing : public WorkingDrawing {
 public:
  KyDbDatabase* database() const override {
    QvDocArx* document = Qv::ActiveArxDoc();
    return document ? document->DataBase() : nullptr;
  }
};

}  // namespace

// The view is made before the members of this class exist, so its constructor may keep the
// reference but not use the drawing through it.
QvDocArx::QvDocArx()
    : QvDocBase(std::make_unique<QvViewArx>(*this)), application_(std::make_unique<KyApDocumentImp>(*this)) {
  DataBase()->GetInteriorData()->SetDocument(application_.get());
  DataBase()->GetInteriorData()->setWindow(this);
}
QvDocArx::~QvDocArx() {
  // Otherwise `Qv::ActiveArxDoc` would go on answering a document that is gone.
  if (getActiveDocBase() == this) setActiveDocBase(nullptr);
}

int32_t QvDocArx::CreateView(int32_t width, int32_t height, const std::string& name, void* window, bool flag,
                             int32_t a, int32_t b, stuCreateQvDrawParam* param) {
  const int32_t result = GetView()->create(width, height, name, window, flag, a, b, param);
  if (QvLayoutViewportComponent* model = GetModelSpaceViewprotComponent()) model->CreateDisplayHandle();
  QvLayoutViewportComponent* current = KyDbLayoutImp::GetViewprotComponent(GetCurLayoutId(), result != 0);
  if (current && result != 0) current->CreateDisplayHandle();
  return result;
}

QvDisplayHandle* QvDocArx::DisplayHandle() {
  // A display that the table names as current goes before the one of the current layout.
  QvDisplayHandle* chosen = DispalyTable().currentDisplay();
  return chosen ? chosen : DispalyTable().FindDisplay(GetCurLayoutId());
}

bool QvDocArx::IsModelSpace() {
  const auto* layout = peekAs<KyDbLayout>(GetCurLayoutId());
  return !layout || layout->IsModelSpace();
}

QvLayoutViewportComponent* QvDocArx::GetModelSpaceViewprotComponent() {
  return KyDbLayoutImp::GetViewprotComponent(DataBase()->modelSpaceLayoutId(), true);
}

bool QvDocArx::IsNeedWordDrawWaitDisplayEntity() { return !isDisplayUpToDate(*this); }
void QvDocArx::WordDrawWaitDisplayEntity() { upToDateDisplay(*this); }

void QvDocArx::makeStale() {
  // A drawing pass must not lose the display it is filling.
  if (QvDrawingPass::isRunning()) return;
  DispalyTable().forEachDisplay([](KyDbObjectId, QvDisplayHandle& display) { ::makeStale(display); });
  // Nothing needs to wait any longer, since every display here has to be drawn whole. With
  // `isDrawn_` false, changes are not followed until `noteDrawn` comes again.
  DataBase()->GetInteriorData()->getEntityUpDisplayManager()->clear();
  isDrawn_ = false;
}

void QvDocArx::written(KyDbObject& object, bool withEvents) { followWrite(*this, object, withEvents); }
void QvDocArx::deleting(KyDbObject& object) { followDeletion(*this, object); }

void QvDocArx::clear() {
  isDrawn_ = false;
  GetViewArx()->ClearBlockRecordSpaces();
  DispalyTable().Clear();
  services_.externalReferences().clear();
}

// The view may have got another size while other layouts were shown. What was in its middle stays there.
Kyad::ErrorStatus QvDocArx::showLayout(KyDbObjectId layout, bool regenerate) {
  QvDisplayHandle* display = DispalyTable().FindDisplay(layout);
  if (!display) return Kyad::eUnsupported;
  QvViewData& view = display->viewData;
  bool changed = false;
  const int32_t width = GetView()->width(), height = GetView()->height();
  if (view.GetVxlong() != width || view.GetVylong() != height) {
    // From 800 by 600 to 1000 by 600, x is -100 and y is 0, so the corners are (-100, 0) and (900,
    // 600), still around (400, 300). They are converted while the view has its old size, which
    // `setViewSize` then replaces.
    const double x = (view.GetVxlong() - width) / 2, y = (view.GetVylong() - height) / 2;
    const KyGePoint3d corner = view.VToD({x, y, 0}), opposite = view.VToD({x + width, y + height, 0});
    view.setViewSize(width, height, changed);
    view.ZoomW(corner, opposite, changed);
    storeView(view, DataBase()->getCurrentViewportId());
  }
  // Nothing says how a block was last seen, so one that is opened for editing is shown whole.
  const bool isBlockEdit = layout == DataBase()->GetInteriorData()->getBlockEditLayoutId();
  // The block is taken from the current space, so the layout must have been made current before
  // this.
  const auto* block = isBlockEdit ? peekAs<KyDbBlockTableRecord>(GetCurLayoutBlockTableRecordId()) : nullptr;
  KyDbExtents all;
  // Without a block or extents, or if the zoom fails, the view stays as it was.
  if (block && block->getGeomExtents(all) == Kyad::eOk && view.ZoomW(all.minPoint(), all.maxPoint(), changed))
    storeView(view, DataBase()->getCurrentViewportId());
  if (regenerate || changed) Qv::Regen(KyApDoc(), 0, layout);
  return Kyad::eOk;
}

Kyad::ErrorStatus QvDocArx::showView(const KyDbAbstractViewTableRecord& record) {
  const KyDbAbstractViewTableRecordImp& shown = *record.getAbstractViewTableRecordImp();
  QvDisplayHandle* display = DispalyTable().FindDisplay(shown.layout);
  if (!display) return Kyad::eUnsupported;
  QvViewData& view = display->viewData;
  // A display keeps its angle, so the window turns.
  const double turn = shown.viewTwist() - view.GetViewAng();
  // Half the diagonal, turned. For a view of 40 by 20 and a quarter turn, (20, 10) becomes (-10,
  // 20), and the window is 20 by 40.
  const KyGeVector2d half = KyGeVector2d(shown.width() / 2, shown.height() / 2).rotateBy(turn);
  bool changed = false;
  if (!view.ZoomW(shown.centerPoint() - half, shown.centerPoint() + half, changed)) return Kyad::eUnsupported;
  storeView(view, record.objectId());
  if (changed && shown.isAutoRegenWhenClose) Qv::Regen(KyApDoc(), 0, shown.layout);
  return Kyad::eOk;
}

KyDbDatabase* QvDocArx::referencedDrawing(const QvStringA& path) {
  return services_.externalReferences().readDatabase(path);
}

// The cast is unchecked, so only a `QvDocArx` may ever be made the active document.
QvDocArx* Qv::ActiveArxDoc() { return static_cast<QvDocArx*>(getActiveDocBase()); }

void Qv::SetActiveDoc(QvDocBase* document) {
  setActiveDocBase(document);
  if (document) setDefaultCodePage(ActiveArxDoc()->DataBase()->getCodePage());
}

QvDocArx* documentOf(const KyDbDatabase& database) {
  const KyApDocument* document = database.GetDocument();
  return document ? document->docObject() : nullptr;
}

QvDocArx* documentOrActive(const KyApDocument* document) {
  return document ? document->docObject() : Qv::ActiveArxDoc();
}

void installDocuments() {
  installEntityDisplay();
  // Static, because the core keeps its address after this function returns.
  static ActiveDrawing active;
  coreSeams().working = &active;
  coreSeams().makeLayoutViewport = [](KyDbLayoutImp& layout, KyDbObjectId viewRecord,
                                      KyDbObjectId layoutBackground, KyDbObjectId dwgBackground) {
    return std::make_unique<QvLayoutViewport>(&layout, viewRecord, nullptr, layoutBackground, dwgBackground);
  };
}
