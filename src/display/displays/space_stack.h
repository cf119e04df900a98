#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "database/tables/block_record.h"
#include "display/appearance/display_parameters.h"

// How high each entity of a space lies in its display. Draw order numbers can't say that by themselves: they
// may go beyond what a display can tell apart, several entities may have the same one, and what a block holds
// must fit in before the next entity. So the entities share the depths of the display in their order, and
// those that show blocks get more.
class QvSpaceStack {
 public:
  explicit QvSpaceStack(const KyDbBlockTableRecord& space);

  // Gives new entities, and those with new numbers, their places among the others, which stay where they are.
  // False when there is no room: then everything has to be drawn anew.
  bool takeIn(std::span<KyDbEntity* const> entities);

  // The depths of an entity that is in the stack.
  QvDepths depthsOf(const KyDbEntity& entity) const;
  // For a display that shows the space in the depths of one entity: which part of them this one gets.
  QvDepths shareOf(const KyDbEntity& entity) const;

 private:
  // What an entity shows fills only half of the way to the next level. The rest is for those that come in
  // between.
  struct Level {
    QvStackPlace place;
    double depth;
  };
  using Levels = std::vector<Level>;

  Levels::const_iterator find(const QvStackPlace& place) const;
  double entitiesIn(const KyDbEntity& entity);

  static constexpr double kLowest = 1;
  Levels levels_;              // the lowest first
  mutable size_t latest_ = 0;  // the level that was asked for last
  double step_ = 1, stepInBlocks_ = 1, end_ = kLowest;
  std::unordered_map<KyDbObjectId, double> sizes_;  // how many entities a block shows
};
