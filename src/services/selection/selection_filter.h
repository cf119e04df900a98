#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "database/values/result_buffer.h"

class KyDbEntity;

// One item of a filter, or the start or end of a group.
struct CQvLogicTreeNode {
  enum Kind : uint8_t { kOr = 1, kAnd = 2, kItem = 3, kEnd = 4 };
  static constexpr size_t kRoot = SIZE_MAX;

  Kind kind = kItem;
  int16_t type = 0, number = 0;          // the type of the node in the chain, and its value for a colour
  std::vector<std::u32string> patterns;  // as `searchedCharacters` gives them
  mutable std::unordered_map<QvStringA, bool> answers;  // whether a name matches, for those that were met
  size_t group = kRoot;  // the index at which the group begins that contains this item, or this whole group
  size_t end = 0;        // for the start of a group: the index of its end
};

// Tests entities by a filter, which comes as a chain of values. Each value is an item with a type:
//
//   5020  the type of entity, by its DXF name
//   8     the name of the layer
//   2     the name of the block to which a reference leads
//   62    the index of the colour
//   -3    an application that has extended data: its name is the next item
//   -4    "<OR" and "OR>", or "<AND" and "AND>", around a group of items
//
// Items of other types always hold. Names are lists of patterns with "*" and "?", separated by commas, in any
// letter case of any alphabet. An entity passes when all items and groups hold; in a group with "<OR" one is
// enough.
class CQvLogicTree {
 public:
  virtual ~CQvLogicTree() = default;

  // Takes a filter, which may be null and isn't needed afterwards. With `rejectLocked` entities on locked
  // layers don't pass. False when a group isn't closed rightly.
  bool init(const resbuf* filter, bool rejectLocked);
  bool isTrue(KyDbObjectId id) const;
  bool passesAll() const { return nodes_.empty() && !rejectsLocked_; }

 private:
  bool holds(size_t item, const KyDbEntity& entity) const;

  // The items in the order of the chain, and not as a tree, so that deep groups need no recursion.
  std::vector<CQvLogicTreeNode> nodes_;
  bool rejectsLocked_ = false;
};

// The form of `CQvLogicTree` that outside modules know. Before `Init` every entity passes.
class KrxDbgSelSetFilter {
 public:
  KrxDbgSelSetFilter() = default;
  KrxDbgSelSetFilter(const KrxDbgSelSetFilter&) = delete;
  KrxDbgSelSetFilter& operator=(const KrxDbgSelSetFilter&) = delete;

  bool Init(const resbuf* filter) { return tree_.init(filter, false); }
  bool IsTure(KyDbObjectId id) const { return tree_.isTrue(id); }

 private:
  CQvLogicTree tree_;
};
