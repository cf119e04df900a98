/*
 * Keeps the order in which the entities of a block cover each other, as a number for each: the
 * higher lies in front, and handles decide between equal ones. 0 means that an entity has no
 * number yet. New entities count upwards, while replacements and pieces are squeezed in as
 * fractions above the number of what they replace. The sorted `stack_` is built at the first need
 * and then has to follow each change of a number, since its entries contain the numbers. For a
 * file, `QvStackForFile` shifts numbers for a while, so that the order survives single precision.
 */
#include "database/tables/draw_order.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <limits>
#include <optional>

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
template <class Number>
Number numberAbove(Number below, double wanted) {
  // The conversion may round the wanted number down to `below` or less; then the next number that
  // the type can hold is taken. As floats, 1 and a wanted 1.00000001 give about 1.00000012.
  return std::max(static_cast<Number>(wanted),
                  std::nextafter(below, std::numeric_limits<Number>::infinity()));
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
    // Ids without a live entity drop out, so the answer may be shorter than `ids`.
    if (const auto* entity = peekLive<KyDbEntity>(id)) places.emplace_back(QvStackPlace::of(*entity), id);
  }
  std::sort(places.begin(), places.end());
  std::vector<KyDbObjectId> sorted;
  sorted.reserve(places.size());
  for (const auto& [place, id] : places) sorted.push_back(id);
  return sorted;
}

QvStackPlace QvStackPlace::of(const KyDbEntity& entity) {
  return {entity.entityImp()->DrawOrderDouble(), entity.imp()->handle()};
}

void qvStackInPlaceOf(const KyDbEntity& whole, QvPieces pieces) {
  double last = whole.entityImp()->DrawOrderDouble();
  if (last == 0) return;
  std::stable_sort(pieces.begin(), pieces.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  // Keeps all pieces less than 1 above the whole: three pieces for an entity at 5 get 5.25, 5.5
  // and 5.75.
  const double step = 1 / static_cast<double>(pieces.size() + 1);
  for (const auto& [place, piece] : pieces) {
    last = numberAbove(last, last + step);
    piece->entityImp()->SetDrawOrderDouble(last);
  }
}

void KyDbBlockTableRecordImp::numberDrawOrder(KyDbEntityImp& entity) {
  if (entity.DrawOrderDouble() != 0) {
    drawOrders_ = std::max(drawOrders_, wholeNumberOf(entity));
    return noteNumber(entity, 0);
  }
  if (drawOrders_ > kMostDrawOrder && QvInIData::Instance()->draw_order_mode == 0) drawOrders_ = 0;
  entity.SetDrawOrderDouble(++drawOrders_);
}

void KyDbBlockTableRecordImp::noteNumber(const KyDbEntityImp& entity, double before) {
  highest_ = std::max(highest_, entity.DrawOrderDouble());
  if (!stack_) return;
  // The old place is found only by the old number, so the caller has to pass it.
  stack_->erase({before, entity.handle()});
  stack_->insert({entity.DrawOrderDouble(), entity.handle()});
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
  // With a count the entities are numbered against the order of `entityIds`, so its first one ends
  // in front. Without one, the present order stays.
  std::vector<KyDbObjectId> ids = count > 0 ? entityIds() : getOrderDrawEntity();
  if (count > 0) std::reverse(ids.begin(), ids.end());
  const double all = count > 0 ? count : static_cast<double>(ids.size());
  // Twice `kMostDrawOrder` entities get steps of 1 / 2.2, so the last number is about 0.91 times
  // `kMostDrawOrder`. The bound holds only if `count` isn't less than the number of entities.
  const double step = all > kMostDrawOrder ? 1 / (std::ceil(all / kMostDrawOrder) * 1.1) : 1;
  double next = 1;
  for (KyDbObjectId id : ids) {
    static_cast<KyDbEntity*>(id.peek())->entityImp()->SetDrawOrderDouble(next);
    next += step;
  }
  drawOrders_ = static_cast<uint32_t>(next) + 1;
  highest_ = next;
  return Kyad::eOk;
}

// All entities, by their places. Erased ones keep theirs, since they may come back.
QvStack& KyDbBlockTableRecordImp::stack() {
  if (stack_) return *stack_;
  std::vector<QvStackPlace> places;
  for (const QvIdRecord* record = firstEntity(); record; record = record->next)
    places.push_back(QvStackPlace::of(*static_cast<const KyDbEntity*>(record->object)));
  std::sort(places.begin(), places.end());
  stack_ = std::make_unique<QvStack>(places.begin(), places.end());
  return *stack_;
}

KyDbEntity* KyDbBlockTableRecordImp::entityAt(const QvStackPlace& place) const {
  const KyDbHandleTable& handles = *database()->GetInteriorData()->getHandleTable();
  auto* entity = peekAs<KyDbEntity>(handles.findObjectId(place.handle));
  // Null also for an entity that now belongs to another block, whose place here is out of date.
  return entity && entity->ownerId() == objectId() ? entity : nullptr;
}

void KyDbBlockTableRecordImp::setNumber(KyDbEntity& entity, double number) {
  entity.entityImp()->SetDrawOrderDouble(number);
  drawOrders_ = std::max(drawOrders_, wholeNumberOf(*entity.entityImp()));
}

void KyDbBlockTableRecordImp::putInPlaceOf(const KyDbEntity& replaced, Arrivals arrivals) {
  std::stable_sort(arrivals.entities.begin(), arrivals.entities.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<KyDbEntity*> moving;
  for (const auto& [number, id] : arrivals.entities) {
    if (auto* entity = peekAs<KyDbEntity>(id)) moving.push_back(entity);
  }
  if (replaced.ownerId() != objectId()) return putOnTop(moving, arrivals.highestBefore);
  QvStack& stack = this->stack();
  // They must leave before their numbers change, or their old places would remain, and the loop
  // below could take them for entities that lie above.
  for (const KyDbEntity* entity : moving) stack.erase(QvStackPlace::of(*entity));

  const QvStackPlace place = QvStackPlace::of(replaced);
  const double nextWhole = std::floor(place.number) + 1;
  // Collaborators get the numbers in single precision.
  const bool isShared = database()->GetInteriorData()->share().enabled();
  // The gap between neighbouring numbers grows with their size. At 1000, this is about 0.00012 in
  // single precision, where floats lie about 0.00006 apart.
  const double leastStep = (isShared ? FLT_EPSILON : DBL_EPSILON) * (std::abs(place.number) + 1);
  // Where no room is left, those above move as well. The more of them lie below the next whole number, the
  // farther apart they are put, so that each moves seldom, however many come.
  const size_t arrived = moving.size();
  auto above = stack.upper_bound(place);
  for (; above != stack.end(); above = stack.erase(above)) {
    // With one arrival, the first entity above needs a gap of 2 least steps, the second 6 and the
    // third 12, if they lie below the next whole number. From there on `spread` is 1.
    const size_t spread = above->number < nextWhole ? moving.size() - arrived + 1 : 1;
    const double neededSteps = static_cast<double>(spread) * static_cast<double>(moving.size() + 1);
    if (above->number - place.number >= neededSteps * leastStep) break;
    if (KyDbEntity* entity = entityAt(*above)) moving.push_back(entity);
  }
  double next = above == stack.end() ? nextWhole : above->number;
  if (place.number < 0) next = std::min(next, 0.0);  // 0 itself would be no number
  // Two arrivals for an entity at 5, with nothing else below 6, get about 5.33 and 5.67. If the
  // next entity lies at 5.5, a single arrival gets 5.25.
  const double step = (next - place.number) / static_cast<double>(moving.size() + 1);
  double last = place.number;
  for (size_t i = 0; i < moving.size(); ++i) {
    // So that undo and others hear of it. Its own shape stays, so dimensions keep their pictures.
    std::optional<QvWritable<KyDbEntity>> opened;
    if (i >= arrived) opened.emplace(moving[i]->objectId());
    if (opened) (*opened)->assertWriteEnabled(true, true, true, true, false, false);
    const double wanted = place.number + step * static_cast<double>(i + 1);
    last = isShared ? numberAbove(static_cast<float>(last), wanted) : numberAbove(last, wanted);
    setNumber(*moving[i], last);
    stack.insert(QvStackPlace::of(*moving[i]));
  }
}

void KyDbBlockTableRecordImp::putCopiesOnTop(const std::vector<KyDbObjectId>& sources,
                                             const KyDbCloneIdMapping& mapping, double highestBefore) {
  std::vector<KyDbEntity*> copies;
  // The order of the sources decides, so the copies are handed on from the back to the front as
  // their sources lie.
  for (const KyDbObjectId source : qvFromTheBack(sources)) {
    auto* copy = peekAs<KyDbEntity>(mapping.translated(source));
    if (copy && copy->ownerId() == objectId()) copies.push_back(copy);
  }
  putOnTop(copies, highestBefore);
}

// Those that lie right already keep their numbers.
void KyDbBlockTableRecordImp::putOnTop(const std::vector<KyDbEntity*>& entities, double highestBefore) {
  double last = highestBefore;
  for (KyDbEntity* entity : entities) {
    const double own = entity->entityImp()->DrawOrderDouble();
    // From 7.5 on, entities with 3, 12 and 0 get 8, 12 and 13.
    last = own > last ? own : numberAbove(last, std::floor(last) + 1);
    setNumber(*entity, last);
  }
}

QvStackForFile::QvStackForFile(const KyDbBlockTableRecordImp& block) {
  const auto isExact = [](const KyDbEntity& entity) {
    return entity.entityImp()->DrawOrderFloat() == entity.entityImp()->DrawOrderDouble();
  };
  bool areExact = true;
  for (const KyDbEntity& entity : QvLiveEntities(&block)) areExact &= isExact(entity);
  if (areExact) return;
  std::pair<float, KyDbHandle> last(std::numeric_limits<float>::lowest(), {});
  for (const KyDbObjectId id : block.getOrderDrawEntity()) {
    auto* entity = static_cast<KyDbEntity*>(id.peek());
    const double number = entity->entityImp()->DrawOrderDouble();
    std::pair filed(static_cast<float>(number), entity->imp()->handle());
    if (filed < last) filed.first = last.first;
    // Equal floats are enough if the handles rise. If 1.00000001 and 1.00000002 both round to 1
    // and the second handle is the lower, the second is filed as about 1.00000012.
    if (filed < last) filed.first = std::nextafter(last.first, std::numeric_limits<float>::infinity());
    // Where rounding alone gives the right number, the entity is left untouched.
    if (filed.first != static_cast<float>(number)) {
      before_.emplace_back(entity, number);
      entity->entityImp()->SetDrawOrderDouble(filed.first);
    }
    last = filed;
  }
}

QvStackForFile::~QvStackForFile() {
  // Brings back the exact numbers, so this object has to live until the block is filed.
  for (const auto& [entity, number] : before_) entity->entityImp()->SetDrawOrderDouble(number);
}
