#include "view/regeneration.h"

#include "database/objects/object_pointer.h"
#include "view/document.h"
#include "view/document_manager.h"

void Qv::Regen(KyApDocument* application, KyDbObjectId layoutId) {
  QvDocArx* document = application ? application->docObject() : ActiveArxDoc();
  if (!document) return;
  if (layoutId.isNull()) layoutId = document->GetCurLayoutId();
  const auto* layout = peekAs<KyDbLayout>(layoutId);
  QvLayoutViewportComponent* component = KyDbLayoutImp::GetViewprotComponent(layoutId, true);
  if (!component) return;
  component->CreateDisplayHandle();
  QvDisplayHandle* display = document->DispalyTable().FindDisplay(layoutId);
  if (!display) return;
  display->viewData.setPaperSpace(!layout->IsModelSpace());
  display->viewData.ReCalcData();
}
