#include "database/tables/draw_order.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <unordered_set>

#include "database/ids/handle_table.h"
#include "database/objects/entity.h"
#include "database/objects/id_mapping.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/live_entities.h"
#include "foundation/configuration.h"
#include "foundation/constants.h"

namespace {

// The number nearest to the wanted one that lies above another.
float numberAbove(float below, double wanted) {
  return std::max(static_cast<float>(wanted), std::nextafter(below, std::numeric_limits<float>::infinity()));
}

// 0 for negative numbers. Files may hold some that are beyond any whole number.
uint32_t wholeNumberOf(const KyDbEntityImp& entity) {
  return static_cast<uint32_t>(std::max(entity.DrawOrder(), 0));
}

}  // namespace

std::vector<KyDbObjectId> qvFromTheBack(const std::vector<KyDbObjectId>& ids) {
  std::vector<std::pair<QvStackPlace, KyDbObjectId>> places;
  places.reserve(ids.size());
  for (const KyDbObjectId id : ids) {
    if (const auto* entity = peekLive<KyDbEntity>(id)) places.emplace_back(QvStackPlace::of(*entity), id);
  }
  std::sort(places.begin(), places.end());
  std::vector<KyDbObjectId> sorted;
  sorted.reserve(places.size());
  for (const auto& [place, id] : places) sorted.push_back(id);
  return sorted;
}

QvStackPlace QvStackPlace::of(const KyDbEntity& entity) {
  return {entity.entityImp()->DrawOrderFloat(), entity.imp()->handle()};
}

void qvStackInPlaceOf(const KyDbEntity& whole, QvPieces pieces) {
  float last = whole.entityImp()->DrawOrderFloat();
  if (last == 0) return;
  std::stable_sort(pieces.begin(), pieces.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  const double step = 1 / static_cast<double>(pieces.size() + 1);
  for (const auto& [place, piece] : pieces) {
    last = numberAbove(last, last + step);
    piece->entityImp()->SetDrawOrderDouble(last);
  }
}

void KyDbBlockTableRecordImp::numberDrawOrder(KyDbEntityImp& entity) {
  const bool isStackRight = stack_ && stackedAt_ == KyDbEntityImp::renumberings;
  if (entity.DrawOrderFloat() != 0) {
    drawOrders_ = std::max(drawOrders_, wholeNumberOf(entity));
  } else {
    if (drawOrders_ > kMostDrawOrder && QvInIData::Instance()->draw_order_mode == 0) drawOrders_ = 0;
    entity.SetDrawOrderDouble(++drawOrders_);
  }
  if (!isStackRight) return;
  stack_->insert({entity.DrawOrderFloat(), entity.handle()});
  stackedAt_ = KyDbEntityImp::renumberings;
}

std::vector<KyDbObjectId> KyDbBlockTableRecordImp::getOrderDrawEntity() const {
  return qvFromTheBack(entityIds());
}

Kyad::ErrorStatus KyDbBlockTableRecordImp::getOrderDrawEntity(
    std::multimap<int32_t, KyDbObjectId>& order) const {
  for (const KyDbObjectId id : getOrderDrawEntity()) order.emplace(peekAs<KyDbEntity>(id)->DrawOrder(), id);
  return Kyad::eOk;
}

// So that the numbers don't grow beyond some thousands, those of many entities are fractions that lie closer
// together.
Kyad::ErrorStatus KyDbBlockTableRecordImp::reconstructionOrderDraw(int32_t count) {
  if (drawOrders_ <= kMostDrawOrder + 1) return Kyad::eOk;
  std::vector<KyDbObjectId> ids = count > 0 ? entityIds() : getOrderDrawEntity();
  if (count > 0) std::reverse(ids.begin(), ids.end());
  const double all = count > 0 ? count : static_cast<double>(ids.size());
  const double step = all > kMostDrawOrder ? 1 / (std::ceil(all / kMostDrawOrder) * 1.1) : 1;
  double next = 1;
  for (KyDbObjectId id : ids) {
    static_cast<KyDbEntity*>(id.peek())->entityImp()->SetDrawOrderDouble(next);
    next += step;
  }
  drawOrders_ = static_cast<uint32_t>(next) + 1;
  return Kyad::eOk;
}

// All entities, by their places. Erased ones keep theirs, since they may come back.
QvStack& KyDbBlockTableRecordImp::stack() {
  if (stack_ && stackedAt_ == KyDbEntityImp::renumberings) return *stack_;
  std::vector<QvStackPlace> places;
  for (const QvIdRecord* record = firstEntity(); record; record = record->next)
    places.push_back(QvStackPlace::of(*static_cast<const KyDbEntity*>(record->object)));
  std::sort(places.begin(), places.end());
  stack_ = std::make_unique<QvStack>(places.begin(), places.end());
  stackedAt_ = KyDbEntityImp::renumberings;
  return *stack_;
}

// Null when it has been deleted since.
KyDbEntity* KyDbBlockTableRecordImp::entityAt(const QvStackPlace& place) const {
  const KyDbHandleTable& handles = *database()->GetInteriorData()->getHandleTable();
  auto* entity = peekAs<KyDbEntity>(handles.findObjectId(place.handle));
  return entity && entity->ownerId() == objectId() ? entity : nullptr;
}

void KyDbBlockTableRecordImp::setNumber(KyDbEntity& entity, float number) {
  entity.entityImp()->SetDrawOrderDouble(number);
  drawOrders_ = std::max(drawOrders_, wholeNumberOf(*entity.entityImp()));
}

void KyDbBlockTableRecordImp::putInPlaceOf(const KyDbEntity& replaced, Arrivals arrivals) {
  std::stable_sort(arrivals.begin(), arrivals.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<KyDbEntity*> moving;
  for (const auto& [number, id] : arrivals) {
    if (auto* entity = peekAs<KyDbEntity>(id)) moving.push_back(entity);
  }
  if (replaced.ownerId() != objectId()) return putOnTop(moving);
  QvStack& stack = this->stack();
  for (const KyDbEntity* entity : moving) stack.erase(QvStackPlace::of(*entity));

  const QvStackPlace place = QvStackPlace::of(replaced);
  auto above = stack.upper_bound(place);
  // Whatever lies above without a larger number has to make room.
  const auto takeThoseUpTo = [&](float number) {
    while (above != stack.end() && above->number <= number) {
      if (KyDbEntity* entity = entityAt(*above)) moving.push_back(entity);
      above = stack.erase(above);
    }
  };
  const size_t arrived = moving.size();
  takeThoseUpTo(place.number);
  const double next = above == stack.end() ? std::floor(place.number) + 1 : above->number;
  const double step = (next - place.number) / static_cast<double>(moving.size() + 1);
  float last = place.number;
  for (size_t i = 0; i < moving.size(); ++i) {
    // So that undo and others hear of it.
    std::optional<QvWritable<KyDbEntity>> opened;
    if (i >= arrived) opened.emplace(moving[i]->objectId());
    if (opened) (*opened)->assertWriteEnabled();
    last = numberAbove(last, place.number + step * static_cast<double>(i + 1));
    takeThoseUpTo(last);
    setNumber(*moving[i], last);
    stack.insert(QvStackPlace::of(*moving[i]));
  }
  stackedAt_ = KyDbEntityImp::renumberings;
}

void KyDbBlockTableRecordImp::putCopiesOnTop(const std::vector<KyDbObjectId>& sources,
                                             const KyDbCloneIdMapping& mapping) {
  std::vector<KyDbEntity*> copies;
  for (const KyDbObjectId source : qvFromTheBack(sources)) {
    auto* copy = peekAs<KyDbEntity>(mapping.translated(source));
    if (copy && copy->ownerId() == objectId()) copies.push_back(copy);
  }
  putOnTop(copies);
}

// Those that lie right already keep their numbers.
void KyDbBlockTableRecordImp::putOnTop(const std::vector<KyDbEntity*>& entities) {
  const std::unordered_set<const KyDbEntity*> moving(entities.begin(), entities.end());
  float last = std::numeric_limits<float>::lowest();
  for (const KyDbEntity& entity : QvLiveEntities(this)) {
    if (!moving.contains(&entity)) last = std::max(last, entity.entityImp()->DrawOrderFloat());
  }
  for (KyDbEntity* entity : entities) {
    const float own = entity->entityImp()->DrawOrderFloat();
    last = own > last ? own : numberAbove(last, std::floor(last) + 1);
    setNumber(*entity, last);
  }
}
