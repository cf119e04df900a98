/*
 * Answers questions about layouts, layer locks, distances and text boxes by looking at objects in
 * place. The forms that take an id or a plain string find or build an entity first; locks and text
 * boxes are then handled by the form that takes an entity.
 */
#include "services/drawing_queries.h"

#include "database/drawing/database.h"
#include "database/layouts/layout.h"
#include "database/objects/dictionary_entry.h"
#include "database/tables/layer_record.h"
#include "entities/curves/curve.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"

bool KrxDbgUtils::GetAllLayoutName(const KyDbDatabase* database, std::vector<QvStringA>& names,
                                   bool modelFirst) {
  const auto* layouts = database ? peekLive<KyDbDictionary>(database->layoutDictionaryId()) : nullptr;
  if (!layouts) return false;
  QvStringA model;
  for (KyDbDictionaryIterator entry(*layouts); !entry.done(); entry.next()) {
    const auto* layout = peekAs<KyDbLayout>(entry.objectId());
    // The name is written straight into its destination. A new slot is added to `names` just for
    // layouts other than model space, whose name is kept aside because its key can come anywhere
    // in the order.
    if (layout) layout->getLayoutName(layout->IsModelSpace() ? model : names.emplace_back());
  }
  if (modelFirst && !model.empty()) names.insert(names.begin(), model);
  return true;
}

KyDbObjectId KrxDbgUtils::getLayoutId(const KyDbDatabase* database, const char* name) {
  if (!database) database = Qv::kydbCurDwg();
  const KyDbObjectId layout = database ? qvFindEntry(database->layoutDictionaryId(), name) : KyDbObjectId();
  // The dictionary may still have an entry whose layout is erased; that counts as no layout.
  return layout.isObjectEraseSataus() ? KyDbObjectId() : layout;
}

bool KrxDbgUtils::isOnLockedLayer(KyDbObjectId entity) {
  return isOnLockedLayer(peekLive<KyDbEntity>(entity));
}

bool KrxDbgUtils::isOnLockedLayer(const KyDbEntity* entity) {
  const auto* layer = entity ? peekLive<KyDbLayerTableRecord>(entity->layerId()) : nullptr;
  // A missing layer counts as locked, so callers that ask before a change hold back.
  return !layer || layer->isLocked();
}

bool KrxDbgUtils::getNearestDistance(KyDbObjectId id, const KyGePoint3d& point, double& distance) {
  const auto* entity = peekLive<KyDbEntity>(id);
  KyGePoint3d nearest;
  // On failure `distance` keeps its old value, because it is set after both branches have
  // succeeded.
  if (const auto* curve = KyDbCurve::cast(entity)) {
    if (curve->getClosestPointTo(point, nearest) != Kyad::eOk) return false;
  } else {
    KyDbExtents box;
    if (!entity || entity->getGeomExtents(box) != Kyad::eOk) return false;
    // Half the diagonal is added to the lowest corner: a box from (0, 0, 0) to (4, 2, 0) gives (2,
    // 1, 0).
    nearest = box.minPoint() + (box.maxPoint() - box.minPoint()) / 2;
  }
  distance = nearest.distanceTo(point);
  return true;
}

bool KrxDbgUtils::getTextBox(const char* text, double height, double widthFactor, KyDbObjectId textStyle,
                             KyDbExtents& box) {
  // A temporary text at the origin is measured and goes away on return. It is in no drawing, so
  // the style is passed as an id.
  KyDbText measured({}, text, textStyle, height);
  measured.setWidthFactor(widthFactor);
  return getTextEntityBox(&measured, false, box);
}

bool KrxDbgUtils::getTextEntityBox(const KyDbEntity* entity, bool trim, KyDbExtents& box) {
  constexpr int32_t kMode = KyDbTextImp::kBlankIsMeasured;
  // Text of one line is tried first, then text of several. Any other entity, or null, fails both
  // casts and gives false.
  if (const auto* text = KyDbText::cast(entity)) {
    return text->getKyDbTextImp()->calcTextBox(box, text->textStyle(), kMode, trim) == Kyad::eOk;
  }
  const auto* text = KyDbMText::cast(entity);
  return text &&
         text->getKyDbMTextImp()->getGeomExtentsImp(box, text->textStyle(), trim, kMode, true) == Kyad::eOk;
}
