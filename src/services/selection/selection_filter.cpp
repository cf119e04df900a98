/*
 * Decides whether an entity passes a chain of conditions. `init()` has to come first: it copies
 * the chain into a flat list and links items with their groups by index. `isTrue()` walks that
 * list and jumps to the end of a group once its result is certain, while `holds()` tests single
 * items. Answers for names are kept in the nodes even though `isTrue()` is const, so one tree
 * mustn't be used by several threads at once.
 */
#include "services/selection/selection_filter.h"

#include <algorithm>

#include "database/objects/entity.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "entities/blocks/block_reference.h"
#include "foundation/text.h"

namespace {

using Node = CQvLogicTreeNode;

QvStringA foldedText(const resbuf& item) {
  return qvNodeValue(item.type) == QvNodeValue::kString ? foldDrawingText(item.value.string) : QvStringA();
}

bool matches(const Node& item, const QvStringA& name) {
  // Many entities share a layer or a type, so the patterns are tried once for a name and the
  // answer is kept with the item. `init()` makes new nodes, and with them the old answers go.
  const auto [answer, isNew] = item.answers.try_emplace(name);
  if (isNew) {
    const std::u32string characters = searchedCharacters(name);
    answer->second =
        std::any_of(item.patterns.begin(), item.patterns.end(),
                    [&](const std::u32string& pattern) { return QvT::wildcardMatch(characters, pattern); });
  }
  return answer->second;
}

bool refersToBlock(const Node& item, const KyDbEntity& entity) {
  const auto* reference = KyDbBlockReference::cast(&entity);
  const auto* block = reference ? peekLive<KyDbBlockTableRecord>(reference->blockTableRecord()) : nullptr;
  return block && matches(item, block->name());
}

bool hasDataOf(const Node& application, const KyDbEntity& entity) {
  const QvExtendedData* data = entity.GetInnerExData();
  return data && std::any_of(data->begin(), data->end(), [&](const auto& entry) {
           return !entry.first.empty() && matches(application, entry.first);
         });
}

}  // namespace

// Builds the list aside and takes it over only at the end. After a failure the tree has no items,
// and only the test for locked layers is left.
bool CQvLogicTree::init(const resbuf* filter, bool rejectLocked) {
  nodes_.clear();
  rejectsLocked_ = rejectLocked;
  std::vector<Node> nodes;
  size_t open = Node::kRoot;
  for (const resbuf* item = filter; item; item = item->next) {
    Node node;
    node.type = item->type;
    node.group = open;
    if (item->type == kColorIndexCode) node.number = item->value.shortValue;
    const QvStringA text = foldedText(*item);
    std::vector<std::string> patterns;
    QvT::splitString(text.bytes(), ',', patterns);
    for (const std::string& pattern : patterns)
      node.patterns.push_back(searchedCharacters(QvStringA::fromBytes(pattern)));

    if (item->type == kConditionMark && (text == "<OR" || text == "<AND")) {
      node.kind = text == "<OR" ? Node::kOr : Node::kAnd;
      // This node is appended further down, so the present size is the index it will get. Its own
      // `group` is the one around it, set before `open` changes.
      open = nodes.size();
    } else if (item->type == kConditionMark && (text == "OR>" || text == "AND>")) {
      if (open == Node::kRoot || nodes[open].kind != (text == "OR>" ? Node::kOr : Node::kAnd)) return false;
      nodes[open].end = nodes.size();
      node.kind = Node::kEnd;
      // The end belongs to the group around it, so that `isTrue()` applies the result of the inner
      // group there. For "<OR", two layers and "OR>" at 0 to 3, the layers have the group 0, node
      // 0 has the end 3, and nodes 0 and 3 have the group `kRoot`.
      node.group = open = nodes[open].group;
    }
    nodes.push_back(std::move(node));
  }
  if (open != Node::kRoot) return false;
  nodes_ = std::move(nodes);
  return true;
}

bool CQvLogicTree::isTrue(KyDbObjectId id) const {
  if (rejectsLocked_ && Qv::GetEntityLayerLockValue(id) == 1) return false;
  if (nodes_.empty() || id.isNull()) return true;
  const auto* entity = peekAs<KyDbEntity>(id);
  if (!entity || entity->isErased()) return false;

  // Goes through the items in their order. In a group, the rest is skipped as soon as the result is certain.
  // So at the end of a group `value` is that of the item that decided, or of the last one. An empty group
  // holds.
  bool value = true;
  for (size_t at = 0; at < nodes_.size();) {
    const Node& node = nodes_[at];
    if (node.kind == Node::kOr || node.kind == Node::kAnd) {
      value = true;
      ++at;
      continue;
    }
    if (node.kind == Node::kItem) value = holds(at, *entity);
    if (node.group == Node::kRoot && !value) return false;
    // True decides a group with "<OR", false one with "<AND". If the "<OR" is at 0 and its end at
    // 3, an item at 1 that holds leads straight to 3. There `value` is still true and counts for
    // the outer level.
    const bool decides = node.group != Node::kRoot && value == (nodes_[node.group].kind == Node::kOr);
    at = decides ? nodes_[node.group].end : at + 1;
  }
  return true;
}

bool CQvLogicTree::holds(size_t at, const KyDbEntity& entity) const {
  const Node& item = nodes_[at];
  switch (item.type) {
    case kTypeNameValue:
      return matches(item, entity.isA()->DXF0());
    case kLayerNameCode:
      return matches(item, entity.layer());
    case kBlockNameCode:
      return refersToBlock(item, entity);
    case kColorIndexCode:
      return entity.colorIndex() == item.number;
    case kExtendedDataMark:
      // The name is in the next item, so this reads one ahead. A mark at the end of the chain has
      // no name after it, and holds.
      return at + 1 == nodes_.size() || hasDataOf(nodes_[at + 1], entity);
    default:
      return true;
  }
}
