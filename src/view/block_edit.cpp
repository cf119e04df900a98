/*
 * Ends the editing of a block, with or without going back to the former layout. Both ways first
 * empty the layout that showed the block, switch off the view's mark and clear the display; only
 * finishing also resets the block's graph units and the dynamic display.
 */
#include "view/block_edit.h"

#include "database/tables/block_record.h"
#include "view/control_document.h"

namespace {

// Answers the block that it showed.
KyDbObjectId emptyEditLayout(KyDbDatabase& database) {
  const KyDbObjectId id = database.GetInteriorData()->getBlockEditLayoutId();
  const QvIdListDirectWriteObject writable(id);
  auto* layout = KyDbLayout::cast(writable.GetObjectA());
  if (!layout) return {};
  const KyDbObjectId block = layout->getBlockTableRecordId();
  // The block's id has to be read before this, as the layout no longer has it afterwards.
  layout->setBlockTableRecordId({});
  if (QvDocArx* document = documentOf(database)) document->GetViewArx()->blockEditMark.isEnabled = false;
  if (QvLayoutViewportComponent* component = KyDbLayoutImp::GetViewprotComponent(id, false))
    component->ClearDisplayHandle();
  return block;
}

}  // namespace

bool finishBlockEdit(QvBlockEdit* edit) {
  // The null pointer marks the edit as ended even if the layout can't be changed below, so a
  // second call does nothing.
  KyDbDatabase* database = std::exchange(edit->database, nullptr);
  if (!database) return false;
  resetBlockGraphUnits(edit, emptyEditLayout(*database));
  if (KyDbLayoutManager(database).setCurrentLayoutId(edit->returnLayout.id(), true) != Kyad::eOk)
    return false;
  if (auto* document = dynamic_cast<COcxDoc*>(documentOf(*database))) document->dynamicDisplay.reset();
  return true;
}

bool cancelBlockEdit(QvBlockEdit* edit) {
  KyDbDatabase* database = std::exchange(edit->database, nullptr);
  if (database) emptyEditLayout(*database);
  return database;
}

void resetBlockGraphUnits(QvBlockEdit*, KyDbObjectId id) {
  const auto* block = peekAs<KyDbBlockTableRecord>(id);
  for (const QvIdRecord* each = block ? block->blockImp()->firstEntity() : nullptr; each; each = each->next)
    static_cast<KyDbEntity*>(each->object)->entityImp()->ResetGraphUnit();
}
