/*
 * Paints a control's dynamic display and ends the block or viewport edit its user is in.
 */
#include "view/control_document.h"

#include "view/viewport_edit.h"

void COcxDoc::onPaintEvent() {
  if (dynamicDisplay.isActive) QvDisplay::UpdateDynmicDrawDisplay(this, dynamicDisplay.display.get(), true);
}

bool COcxDoc::endBlockEdit(bool cancel) {
  if (!blockEdit || (!hasNoViewPortEdit() && viewPortEditOf()->isEditing)) return false;
  // Moved out first, so that `blockEdit` is already null while the edit is being ended.
  const std::unique_ptr<QvBlockEdit> ending = std::move(blockEdit);
  cancel ? cancelBlockEdit(ending.get()) : finishBlockEdit(ending.get());
  return true;
}

void COcxDoc::endViewPortEdit(bool cancel) { ::endViewPortEdit(viewPortEditOf(KyApDoc()), cancel); }
