#pragma once

// Which entity of a block lies on top. Each has a draw order number. A new entity gets the next whole number,
// and what is put between two others gets a fraction. Several may have the same number, such as a copy and
// its source; handles then decide, since these stay as they are when a drawing is saved, while the list of
// entities turns round.

#include <compare>
#include <limits>
#include <set>
#include <utility>
#include <vector>

#include "database/ids/handle.h"
#include "database/ids/object_id.h"

class KyDbBlockTableRecordImp;
class KyDbEntity;

// Where an entity lies among those of its block: the larger the higher.
struct QvStackPlace {
  double number = 0;
  KyDbHandle handle;

  static QvStackPlace of(const KyDbEntity& entity);
  static QvStackPlace top() { return {std::numeric_limits<double>::infinity(), {}}; }
  auto operator<=>(const QvStackPlace&) const = default;
};
using QvStack = std::set<QvStackPlace>;
// The live ones among some entities, the ones behind first.
std::vector<KyDbObjectId> qvFromTheBack(const std::vector<KyDbObjectId>& ids);

// Files keep the numbers in single precision. Where that no longer tells the order of a block, some of its
// entities have slightly higher numbers as long as one of these lives.
class QvStackForFile {
 public:
  explicit QvStackForFile(const KyDbBlockTableRecordImp& block);
  ~QvStackForFile();
  QvStackForFile(const QvStackForFile&) = delete;
  QvStackForFile& operator=(const QvStackForFile&) = delete;

 private:
  std::vector<std::pair<KyDbEntity*, double>> before_;
};

// Entities in no drawing, each with the place that it takes among them.
using QvPieces = std::vector<std::pair<QvStackPlace, KyDbEntity*>>;
// Gives the pieces of an entity numbers from its own to the next whole one, so that they take its place in
// whatever block they are added to. Does nothing when it has no number.
void qvStackInPlaceOf(const KyDbEntity& whole, QvPieces pieces);
