#pragma once

#include <map>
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

  // Gives new entities, and those with new numbers, their places among the others. Where there is no room
  // left, their neighbours move, and are appended: they have to be drawn anew too. False when everything has
  // to be.
  bool takeIn(std::vector<KyDbEntity*>& entities);

  // The depths of an entity that is in the stack.
  QvDepths depthsOf(const KyDbEntity& entity) const;
  // For a display that shows the space in the depths of one entity: which part of them this one gets.
  QvDepths shareOf(const KyDbEntity& entity) const;

 private:
  // What an entity shows fills only half of the way to the next level. The rest is for those that come in
  // between.
  struct Level {
    QvStackPlace place;
    float depth = 0, room = 0;

    float top() const { return depth + room; }
  };
  // An entity that has no level yet, and how much of the depth it needs in proportion to others.
  struct Arrival {
    QvStackPlace place;
    double weight;
  };
  using Arrivals = std::vector<Arrival>;

  const Level* find(const QvStackPlace& place) const;
  Level* below(const QvStackPlace& place);
  Level* above(const QvStackPlace& place);
  double weightOf(const KyDbEntity& entity) { return step_ + stepInBlocks_ * entitiesIn(entity); }
  double entitiesIn(const KyDbEntity& entity);
  void putOnTop(const Arrivals& arrivals);
  bool putBetween(const Arrivals& arrivals, const Level* low, const Level& high);
  bool spread(const Arrivals& arrivals, Level* low, Level* high, std::vector<KyDbEntity*>& moved);

  static constexpr double kLowest = 1;
  KyDbObjectId space_;
  std::vector<Level> levels_;              // the lowest first
  std::map<QvStackPlace, Level> between_;  // those that came in between later
  mutable size_t latest_ = 0;              // the level that was asked for last
  double step_ = 1, stepInBlocks_ = 1, end_ = kLowest;
  std::unordered_map<KyDbObjectId, double> sizes_;  // how many entities a block shows
};
