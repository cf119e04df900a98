#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "database/layouts/layout.h"
#include "entities/sheets/layout_background.h"

class QvDocArx;

// Shows a layout as its viewport record says. False without a display, and when the view would not be finite.
bool showSavedView(const QvLayoutViewportComponent& component);

// Shows a layout in a document, which owns the display.
class QvLayoutViewport final : public QvUndisplayedViewport {
 public:
  // Where `document` is null the one of the layout's drawing is meant. There is no display before it has one.
  QvLayoutViewport(const KyDbLayoutImp* layout, KyDbObjectId viewRecord, QvDocArx* document,
                   KyDbObjectId layoutBackground, KyDbObjectId dwgBackground)
      : QvUndisplayedViewport(*layout, viewRecord, layoutBackground, dwgBackground), document_(document) {}
  ~QvLayoutViewport() override { QvLayoutViewport::ClearDisplayHandle(); }

  // A new display shows what the viewport record says. For a sheet that is its paper, which it shows again
  // when that has changed: what is drawn mustn't depend on when somebody first asked.
  void CreateDisplayHandle() override;
  void ClearDisplayHandle() override;
  void ReCreateDisplayHandle() override;
  void* DisplayHandle() const override;

 private:
  QvDocArx* document() const;
  // False when the paper lies there already, and for model space.
  bool layPaper();

  QvDocArx* const document_;
  std::optional<QvPaperData> paper_;
};

// Several components as one. All make and release their displays together. The active one answers for them;
// while none is active the answers are null.
class QvLayoutViewportComposite final : public QvLayoutViewportComponent {
 public:
  using Component = QvLayoutViewportComponent;

  void CreateDisplayHandle() override { tellAll(&Component::CreateDisplayHandle); }
  void ClearDisplayHandle() override { tellAll(&Component::ClearDisplayHandle); }
  void ReCreateDisplayHandle() override { tellAll(&Component::ReCreateDisplayHandle); }
  void* DisplayHandle() const override { return ask(&Component::DisplayHandle); }
  KyDbObjectId ActiveViewRecordId() const override { return ask(&Component::ActiveViewRecordId); }
  KyDbObjectId LayoutBackgroundId() const override { return ask(&Component::LayoutBackgroundId); }
  KyDbObjectId DwgBackgroundId() const override { return ask(&Component::DwgBackgroundId); }
  KyDbObjectId getBlockTableRecordId() const override { return ask(&Component::getBlockTableRecordId); }
  KyDbObjectId GeLayoutId() const override { return ask(&Component::GeLayoutId); }

  std::vector<std::unique_ptr<Component>> children;
  const Component* active = nullptr;

 private:
  void tellAll(void (Component::*operation)()) {
    for (const auto& child : children) (*child.*operation)();
  }
  template <class Answer>
  Answer ask(Answer (Component::*question)() const) const {
    return active ? (active->*question)() : Answer();
  }
};
