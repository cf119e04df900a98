#include "view/layout_viewport.h"

#include "view/document.h"

void QvLayoutViewport::CreateDisplayHandle() {
  QvDocArx* document = this->document();
  if (document) document->DispalyTable().GetOrCreateDisplay(GeLayoutId(), document->GetView()->surface());
}

void QvLayoutViewport::ClearDisplayHandle() {
  if (QvDocArx* document = this->document()) document->DispalyTable().ReleaseDisplay(GeLayoutId());
}

void* QvLayoutViewport::DisplayHandle() const {
  QvDocArx* document = this->document();
  return document ? document->DispalyTable().FindDisplay(GeLayoutId()) : nullptr;
}

QvDocArx* QvLayoutViewport::document() const {
  const KyDbDatabase* drawing = layout_.database();
  return drawing ? documentOf(*drawing) : nullptr;
}
