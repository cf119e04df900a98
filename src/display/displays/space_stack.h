#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "database/tables/block_record.h"
#include "display/appearance/display_parameters.h"

// How high each entity of a space lies in its display. Draw order numbers can't say that by themselves: they
// may go beyond what a display can tell apart, several entities may have the same one, and what a block holds
// must fit in before the next entity. So the entities share the depths of the display in their order, and
// those that show blocks get more.
//
// It stays as it was when the display was drawn. A new entity on top finds room there; when one comes in
// between, or too many come, everything has to be drawn anew.
class QvSpaceStack {
 public:
  explicit QvSpaceStack(const KyDbBlockTableRecord& space);

  // None when there is no room for the entity.
  std::optional<QvDepths> depthsOf(const KyDbEntity& entity);
  // For a display that shows the space in the depths of one entity: which part of them this one gets.
  QvDepths shareOf(const KyDbEntity& entity);

 private:
  struct Level {
    QvStackPlace place;
    double depth;
  };

  double entitiesIn(const KyDbEntity& entity);

  std::vector<Level> levels_;  // the lowest first
  static constexpr double kLowest = 1;
  double step_ = 1, stepInBlocks_ = 1, end_ = kLowest;
  std::unordered_map<KyDbObjectId, double> sizes_;  // how many entities a block shows
};
