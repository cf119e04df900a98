#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "display/appearance/build_limits.h"
#include "display/units/box_tree.h"
#include "display/units/graph_unit.h"
#include "geometry/basics/array.h"

class QvViewData;
class SpaceData;

// The units that a query has found, in no order. Good until the index changes.
struct SpaceDataForGet {
  QvGraphUnit* GetFirstGraphUnit() const { return units.front(); }

  std::vector<QvGraphUnit*> units;  // never empty
  SpaceData* index = nullptr;
};

// What a test of a whole display has met. It only sets.
struct QvWindowsSelectResult {
  bool someOutside = false, someInside = false, someEmpty = false;
};

// All that is drawn in one display: its graph units, found by place, with their vertices and clip records.
// Coordinates are logic ones, but have no bounds. Corners come in any order, unless a `QvRect` holds them.
class SpaceData {
 public:
  using stuGraphUnit = QvGraphUnit;
  using Units = std::vector<stuGraphUnit*>;
  using HitCallback = std::function<void(stuGraphUnit*)>;
  using ExitCheck = std::function<bool()>;

  enum GetFlag {
    kCrossing = 1,  // some part of a unit lies in the rectangle
    kWindow = 2,    // all that is visible of its entity does
    kExtents = 3,   // its box overlaps the rectangle
  };
  enum WindowState : int32_t { kHidden = -1, kNotInside = 0, kInside = 1 };

  // The part of the plane that frames look at. What lies outside is a static object.
  static constexpr QvRect kLogicSquare{0, 0, 1 << 30, 1 << 30};

  explicit SpaceData(const QvViewData& viewData);
  ~SpaceData();
  SpaceData(const SpaceData&) = delete;
  SpaceData& operator=(const SpaceData&) = delete;

  // Making units: this, one of the two that give it data, and then `insertUnit`.
  //
  // Null when the box is empty or not finite, or the clip record leaves nothing of it. `QvRect::everything`
  // makes a unit without a box. Where the parameters' path ends in `owner`, the unit takes it and belongs to
  // `innermost`. A unit that isn't pooled never comes into the index, and is the caller's to release.
  stuGraphUnit* newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, const QvRect& box,
                             KyDbObjectId owner, bool pooled, stuGraphUnit* previous,
                             QvUnitInsertion mode = unitInsertionMode);
  // The same for a segment, which is first cut to the logic square if it meets that.
  stuGraphUnit* newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, KyGePoint2d start,
                             KyGePoint2d end, KyDbObjectId owner, bool pooled, stuGraphUnit* previous,
                             QvUnitInsertion mode = unitInsertionMode);
  // The unit owns the data: a chain of containers, or a range if the flags say so.
  static void setDrawnUnitData(stuGraphUnit& unit, const int32_t* layerOn, void* data, uint32_t flags);
  static void setSelectUnitData(stuGraphUnit& unit, const int32_t* layerOn);
  void insertUnit(stuGraphUnit& unit);
  void addStaticObject(stuGraphUnit& unit);

  // Its id is the next from 1 to 65,536.
  QvShared<QvClipPoints> NewClipPoints();
  // From ids that stand outermost first; null ones are left out. Null when the first is, or there is none.
  QvShared<QvSubEntityPath> NewSubEntityPath(const std::deque<KyDbObjectId>& ids);

  // All units of the chain that this one is in. The entity's link is the caller's to clear.
  void removeUnitChain(stuGraphUnit& unit);
  // For units that were never inserted: this one and those after it, or without a predecessor its whole
  // chain.
  void releaseUnit(stuGraphUnit& unit, bool pooled, stuGraphUnit* predecessor);
  static void releaseUnitData(stuGraphUnit& unit);
  // Empties the index, and clears the link of every entity that has units here.
  bool resetIndex();
  // Maps every box, after the logic coordinates have moved.
  bool rebuildByMatrix(const KyGeMatrix2d& matrix);
  static void setUnitChainVirtual(stuGraphUnit& unit, bool isVirtual);

  QvVBO::PoolRegistry& pools() { return pools_; }
  // Arcs have no vertices until this is asked, or their own draw lists are.
  void writePendingVertices();
  void ReleasePoolsMemory(bool onlyChanged);
  // Adds the bytes in use.
  void CountPoolVertices(uint64_t& total) const;
  void ClearPools();
  bool IsPoolsNeedUpdate() const;
  void SetPoolsDrawState(bool onlyChanged, bool isSmallEnough);
  void resetPoolFrameStamps();
  void resetClipFrameState();

  // Queries. The box of a unit must overlap the rectangle: touching is not enough. A turned rectangle has the
  // given corners, and sides at `angle`. One with a coordinate that is no number holds nothing.

  // One unit for each entity. A hit on a unit of the kind `kindFilter` leaves the entity open to another.
  // Null when nothing is found.
  std::unique_ptr<SpaceDataForGet> GetFastSelectData(double x0, double y0, double x1, double y1, GetFlag kind,
                                                     double angle, uint32_t kindFilter);
  // These append, and answer whether the list holds anything.
  bool SelectInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                    uint32_t kindFilter);
  bool SelectInRotatedRect(double x0, double y0, double x1, double y1, double angle, Units& hits,
                           GetFlag kind, uint32_t kindFilter);
  // Every unit is judged by itself, and only those of the kind `kindFilter` unless that is 0.
  std::unique_ptr<SpaceDataForGet> GetSubEntityData(double x0, double y0, double x1, double y1, GetFlag kind,
                                                    double angle, uint32_t kindFilter);
  bool SelectSubEntitiesInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                               uint32_t kindFilter);
  bool SelectSubEntitiesInRotatedRect(double x0, double y0, double x1, double y1, double angle, Units& hits,
                                      GetFlag kind, uint32_t kindFilter);
  // One visible, drawn unit for each entity that an open fence meets. The fence is in the drawing's
  // coordinates.
  bool SelectAlongFence(std::span<const KyGePoint2d> fence, Units& hits);
  // False when `exit` has stopped it. The callbacks must leave the index alone.
  bool GetFastSelectDataForFastExitWhenMessage(double x0, double y0, double x1, double y1, GetFlag kind,
                                               const ExitCheck& exit, const HitCallback& hit,
                                               bool wholeEntity, uint32_t kindFilter);
  // Crossing, among the static objects. Without a new stamp, what the last query has found is left out.
  bool SelectStaticObjectsInRect(const QvRect& rect, const HitCallback& hit, bool newStamp);
  void NextQueryStamp();

  // Newest first.
  Units GetStaticObjectList() const;
  // What a frame shows of the logic square, without the static objects. False when the rectangle misses it.
  bool CollectDisplayUnits(double x0, double y0, double x1, double y1, Units& units, Units& virtualUnits,
                           bool = false);
  // Appends, and answers whether the list holds anything.
  bool GetAllDrawnUnits(Units& units) const;
  size_t unitCount() const { return unitCount_; }
  bool hasSelectionOnlyUnits() const { return selectionOnlyCount_ > 0; }

  // Whether all that is drawn lies in the rectangle.
  bool IsAllInRect(double x0, double y0, double x1, double y1, QvWindowsSelectResult* result);
  bool IsAllInRotatedRect(double x0, double y0, double x1, double y1, double angle,
                          QvWindowsSelectResult* result);
  // Open fences in small coordinates, or in those to which a matrix leads from there.
  bool AnyDrawnUnitHitsPolygon(const KyGeMatrix2d* matrix, const KyArray<KyGePoint3d>& fence) const;
  static bool HitTestUnitWithPolygon(const stuGraphUnit& unit, const KyGeMatrix2d* matrix,
                                     const KyArray<KyGePoint3d>& fence);
  // Tries those units of the chain whose boxes meet the rectangle.
  static bool UnitChainCrossesRect(const QvRect& rect, const KyArray<KyGePoint3d>& fence,
                                   const stuGraphUnit& unit);
  // Selection-only units don't count.
  bool UnitChainInsideRect(const QvRect& rect, const stuGraphUnit& unit) const;

  // The exact tests of one unit. The matrix leads from logic coordinates to those of the rectangle.
  bool UnitCrossesRect(const QvRect& rect, const stuGraphUnit& unit) const;
  bool UnitCrossesRotatedRect(const QvRect& rect, const KyGeMatrix2d& matrix, const stuGraphUnit& unit) const;
  WindowState UnitWindowState(const QvRect& rect, const stuGraphUnit& unit) const;
  WindowState UnitRotatedWindowState(const QvRect& rect, const KyGeMatrix2d& matrix,
                                     const stuGraphUnit& unit) const;

 private:
  struct Block;
  class Area;

  stuGraphUnit* takeSlot();
  void reclaimRemoved();
  void sweepClips();
  // No range of theirs may be in use.
  void releasePools() { pools_.clear(); }
  Area areaOf(double x0, double y0, double x1, double y1, double angle) const;
  template <class Visit>
  bool forEachUnit(const Visit& visit) const;
  template <class Visit>
  bool walk(const QvRect& rect, const Visit& visit);
  bool select(const Area& area, Units& hits, GetFlag kind, uint32_t kindFilter);
  bool selectSubEntities(const Area& area, Units& hits, GetFlag kind, uint32_t kindFilter);
  bool isAllIn(const Area& area, QvWindowsSelectResult* result);
  bool TestUnitInRect(const Area& area, stuGraphUnit& unit, GetFlag kind, bool wholeEntity) const;
  bool isDecided(const stuGraphUnit& unit) const { return unit.first->stamp == stamp_; }
  void decide(stuGraphUnit& unit) const { unit.first->stamp = stamp_; }

  const QvViewData& viewData_;
  QvVBO::PoolRegistry pools_;

  std::vector<std::unique_ptr<Block>> blocks_;
  size_t slotsTaken_ = 0;
  Units freeSlots_;
  Units removed_;  // their slots wait until neither the tree nor the list below names them
  size_t unitCount_ = 0, selectionOnlyCount_ = 0;

  QvBoxTree tree_;
  Units staticObjects_;  // oldest first
  Units candidates_;
  uint32_t stamp_ = 1;

  std::vector<QvShared<QvClipPoints>> clips_;
  size_t clipsAfterSweep_ = 0;
  uint32_t lastClipId_ = 0;
  std::vector<QvShared<QvSubEntityPath>> lastPath_;  // outermost first
};

// Cuts a segment to the logic square. False when nothing of it lies there. The outcodes tell where its ends
// were: 1 left, 2 right, 4 below, 8 above.
bool clipBoxToGridSpace(KyGePoint2d& start, KyGePoint2d& end, uint32_t& startCode, uint32_t& endCode);
// The same, with whole numbers for an answer.
bool clipSegmentToGridInt(KyGePoint2d start, KyGePoint2d end, std::array<uint32_t, 4>& clipped,
                          uint32_t& startCode, uint32_t& endCode);
