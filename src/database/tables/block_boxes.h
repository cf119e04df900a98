#pragma once

#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/runtime/status.h"
#include "database/tables/held_box.h"
#include "geometry/basics/kernel_box.h"

class KyDbBlockTableRecordImp;
class KyDbEntity;
class QvBoxMeasurement;

// The boxes that a block keeps of what it shows.
class QvBlockBoxes {
 public:
  explicit QvBlockBoxes(const KyDbBlockTableRecordImp& block) : block_(block) {}

  // As the operations of `KyDbBlockTableRecord` that have the same names.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache);
  KgeBox2d wholeBox();

  // Keeps a box that a drawing file has for the block. With null all kept boxes are forgotten.
  void setExtents(const KyDbExtents* extents);
  // For an entity that has come into the block and isn't closed yet.
  void noteArrival(KyDbObjectId entity);
  // An entity has changed, or something by which it was measured. See `QvBoxSources`.
  void noteChange(KyDbObjectId entity);

 private:
  // A box that was measured once, and what tells whether it is still right.
  template <class Box>
  struct Kept {
    Box box;
    // `KyDbDatabaseImp::editsSeenBy` when the box was measured. None if something was left out of it, which
    // makes it good only for the measurement that found it, see `QvBoxMeasurement`.
    std::optional<uint32_t> keptAt;
    uint64_t measurement = 0;
    bool isBeingMeasured = false;

    void forget() {
      keptAt.reset();
      measurement = 0;
    }
  };
  // What `box_` was last measured from.
  struct Followed {
    QvHeldBox all;
    size_t count = 0;
    uint32_t changesOfAll = 0;
  };

  using Measured = std::unordered_map<KyDbObjectId, std::optional<KyDbExtents>>;

  // The kept box, measured anew if it isn't right any more. Null when the block is being measured already, or
  // too many others are.
  template <class Box, class Measure>
  const Box* bringUpToDate(Kept<Box>& kept, const Measure& measure);
  void noteArrivedPictures() const;
  uint32_t edits() const;
  uint32_t changesOfAll() const;
  std::optional<KyDbExtents> measure(const KyDbEntity& entity, bool useCache);
  std::optional<KyDbExtents> measureAll(bool useCache);
  bool measureChanged(std::optional<KyDbExtents>& all, Measured& known);
  KgeBox2d measureWhole() const;

  const KyDbBlockTableRecordImp& block_;
  // No extents when the block shows nothing. The exact box has its heights, and is kept apart: texts count
  // for less in the other, which mustn't depend on what was measured before.
  Kept<std::optional<KyDbExtents>> box_, exactBox_;
  Kept<KgeBox2d> wholeBox_;
  std::unique_ptr<Followed> followed_;  // null if the next measurement has to look at all entities
  std::vector<KyDbObjectId> changed_;   // what it has to look at otherwise
  bool hasHeights_ = false;
};
