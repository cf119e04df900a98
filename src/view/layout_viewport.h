#pragma once

#include "database/layouts/layout.h"

class QvDocArx;

// Shows a layout in the document of its drawing, which owns the display. There is none before the drawing has
// a document.
class QvLayoutViewport final : public QvLayoutViewportComponent {
 public:
  using QvLayoutViewportComponent::QvLayoutViewportComponent;
  ~QvLayoutViewport() override { QvLayoutViewport::ClearDisplayHandle(); }

  void CreateDisplayHandle() override;
  void ClearDisplayHandle() override;
  void* DisplayHandle() const override;

 private:
  QvDocArx* document() const;
};
