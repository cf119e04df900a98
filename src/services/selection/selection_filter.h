#pragma once

#include <string>
#include <vector>

#include "database/values/result_buffer.h"

class KyDbEntity;

// One item of a filter.
struct CQvLogicTreeNode {
  enum Kind : uint8_t { kOr = 1, kAnd = 2, kItem = 3, kEnd = 4 };
  static constexpr size_t kRoot = SIZE_MAX;

  Kind kind = kItem;
  int16_t type = 0, number = 0;       // as the chain had them
  std::vector<std::string> patterns;  // drawing text, in capitals
  size_t group = kRoot;  // where the group opens that it is a part of; an end stands for its group
  size_t end = 0;        // where a group ends
};

// A filter that is ready to test entities. Items test the type (5020), the layer (8), the block (2), the
// colour (62) and the applications of extended data (-3); all others pass. Texts are lists of patterns with
// "*" and "?", in any letter case. All items must hold, but for those between "<OR" and "OR>" (-4).
class CQvLogicTree {
 public:
  virtual ~CQvLogicTree() = default;

  // False when groups don't close as they open. Keeps nothing of the chain, which may be null.
  bool init(const resbuf* filter, bool rejectLocked);
  bool isTrue(KyDbObjectId id) const;
  bool passesAll() const { return nodes_.empty() && !rejectsLocked_; }

 private:
  bool holds(size_t item, const KyDbEntity& entity) const;

  // In the order of the chain, so that no depth of groups needs a stack.
  std::vector<CQvLogicTreeNode> nodes_;
  bool rejectsLocked_ = false;
};

// The same for applications. Before `Init` everything passes.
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
