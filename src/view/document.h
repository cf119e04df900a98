#pragma once

#include <memory>
#include <utility>

#include "display/displays/display.h"
#include "view/host_services.h"
#include "view/view.h"

class KyApDocument;

// What display code knows of a document: its view, what is displayed there, and how.
class QvDocBase {
 public:
  explicit QvDocBase(std::unique_ptr<QvViewBase> view) : view_(std::move(view)) { view_->document_ = this; }
  virtual ~QvDocBase() = default;
  QvDocBase(const QvDocBase&) = delete;
  QvDocBase& operator=(const QvDocBase&) = delete;

  QvViewBase* GetView() const { return view_.get(); }
  QvDispalyTable& DispalyTable() { return displays_; }
  // The display of the current layout. Null until that layout was shown, so whoever zooms must ask.
  virtual QvDisplayHandle* DisplayHandle() = 0;
  virtual void onPaintEvent() = 0;

  bool isBrowse() const { return browse_; }
  void setBrowse(bool browse) { browse_ = browse; }
  bool isMapbox() const { return mapBox_; }
  void setMabBox(bool mapBox) { mapBox_ = mapBox; }
  // How draw orders are counted: 2 for maps, else 1.
  int32_t getDrawOrderPoroc() const { return mapBox_ ? 2 : 1; }
  bool getIsBlackWhiteDisplay() const { return blackWhite_; }
  void setBlackWhiteDisplay(bool on) { blackWhite_ = on; }

 private:
  std::unique_ptr<QvViewBase> view_;
  QvDispalyTable displays_;
  bool browse_ = false, mapBox_ = false, blackWhite_ = false;
};

// A drawing with the view that shows it.
class QvDocArx : public QvDocBase, private DrawingWindow {
 public:
  QvDocArx();
  ~QvDocArx() override;

  // Gives the view its size, and model space its display. The rest is for the view's window: 1 when that was
  // made, else 0.
  int32_t CreateView(int32_t width, int32_t height, const std::string& name = {}, void* window = nullptr,
                     bool flag = true, int32_t a = 0, int32_t b = 0, stuCreateQvDrawParam* param = nullptr);

  KyDbDatabase* DataBase() { return services_.workingDatabase(); }
  KyDbHostApplicationServices& AppServices() { return services_; }
  KyApDocument* KyApDoc() const { return application_.get(); }
  QvViewArx* GetViewArx() const { return static_cast<QvViewArx*>(GetView()); }
  QvDisplayHandle* DisplayHandle() override;
  void onPaintEvent() override {}

  KyDbObjectId GetCurLayoutId() { return DataBase()->currentLayoutId(); }
  KyDbObjectId GetCurLayoutBlockTableRecordId() { return DataBase()->currentSpaceId(); }
  // True also when there is no current layout.
  bool IsModelSpace();
  // Null without a model space.
  QvLayoutViewportComponent* GetModelSpaceViewprotComponent();

  // Whether anything of the current layout waits to be drawn.
  bool IsNeedWordDrawWaitDisplayEntity();
  // Draws what waits.
  void WordDrawWaitDisplayEntity();
  // Comes when something of the drawing was drawn: from then on the drawing tells of all its changes.
  void noteDrawn() { isDrawn_ = true; }

 private:
  // What the drawing asks of its window; see `DrawingWindow`.
  void clear() override;
  Kyad::ErrorStatus showLayout(KyDbObjectId layout, bool regenerate) override;
  Kyad::ErrorStatus showView(const KyDbAbstractViewTableRecord& record) override;
  // Blocks that are drawn by instance are drawn anew when someone next asks the display.
  void RebuildBlockRecordSpaces() override { GetViewArx()->ClearBlockRecordSpaces(); }
  KyDbDatabase* referencedDrawing(const QvStringA& path) override;
  void makeStale() override;
  void written(KyDbObject& object, bool withEvents) override;
  void deleting(KyDbObject& object) override;

  std::unique_ptr<KyApDocument> application_;  // outlives the drawing, which tells it of its end
  KyDbHostApplicationServices services_;
};

namespace Qv {

// The document that functions work on when they are given none. Null when there is none.
QvDocArx* ActiveArxDoc();
// Null for none. Text that comes without a code page is read in that of the active document's drawing.
void SetActiveDoc(QvDocBase* document);

}  // namespace Qv

// The document of a drawing, and that of an application's document, or for null the active one. They answer
// null when there is none.
QvDocArx* documentOf(const KyDbDatabase& database);
QvDocArx* documentOrActive(const KyApDocument* document);

// Gives drawings what this room has for them: displays of layouts and entities, and the working drawing.
// Comes before the first document.
void installDocuments();
