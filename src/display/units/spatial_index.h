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

// The spatial index of a display: all that is drawn in it, found by place. It holds the graph units, their
// vertices (`pools`) and their clip records. Coordinates are logic ones, and have no bounds. Corners come in
// any order, unless a `QvRect` holds them.
//
// An entity of the space has a chain of units, and is linked to the last one. A selection answers with one
// unit for each entity. What always holds:
//   - A unit keeps its address until its chain is removed.
//   - Every inserted unit stands in the tree of boxes. Static objects, which lie outside the logic square,
//     also stand in a list of their own: frames show them from there.
//   - The memory of removed units is used again only when neither the tree nor that list names them.
//
// The life of a unit:
//
//   newGraphUnit -> setDrawnUnitData or setSelectUnitData -> insertUnit -> removeUnitChain
//                                                         -> releaseUnit, if it isn't inserted
//
// A query takes a new stamp. The tree gives the units whose boxes overlap the rectangle; one that lies wholly
// inside is a hit, and of any other the vertices are tested. As soon as an entity is decided the first unit
// of its chain gets the stamp, and its other units are passed over.
class SpaceData {
 public:
  using stuGraphUnit = QvGraphUnit;
  using Units = std::vector<stuGraphUnit*>;
  using HitCallback = std::function<void(stuGraphUnit*)>;
  using ExitCheck = std::function<bool()>;

  // When a unit is a hit.
  enum GetFlag {
    kCrossing = 1,  // some part of it lies in the rectangle
    kWindow = 2,    // all that is visible of its entity lies in the rectangle
    kExtents = 3,   // its box overlaps the rectangle
  };
  enum WindowState : int32_t { kHidden = -1, kNotInside = 0, kInside = 1 };

  // The part of the plane that frames look at. What lies outside is a static object.
  static constexpr QvRect kLogicSquare{0, 0, 1 << 30, 1 << 30};

  explicit SpaceData(const QvViewData& viewData);
  ~SpaceData();
  SpaceData(const SpaceData&) = delete;
  SpaceData& operator=(const SpaceData&) = delete;

  // A new unit after `previous`, which may be null. Null when the box is empty or not finite, or the clip
  // record leaves nothing of it. `QvRect::everything` makes a unit without a box. The unit belongs to
  // `owner`. But where the parameters have a path whose outermost reference is `owner`, it takes the path and
  // belongs to `innermost`. A unit that isn't pooled never comes into the index, and is the caller's to
  // release.
  stuGraphUnit* newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, const QvRect& box,
                             KyDbObjectId owner, bool pooled, stuGraphUnit* previous,
                             QvUnitInsertion mode = unitInsertionMode);
  // A new unit for a segment, which is first cut to the logic square if it meets that. Null when the segment
  // isn't finite or the clip record leaves nothing of it.
  stuGraphUnit* newGraphUnit(const CDisplayParam& param, KyDbObjectId innermost, KyGePoint2d start,
                             KyGePoint2d end, KyDbObjectId owner, bool pooled, stuGraphUnit* previous,
                             QvUnitInsertion mode = unitInsertionMode);
  // The unit owns the data: a chain of containers, or a range if the flags say so.
  static void setDrawnUnitData(stuGraphUnit& unit, const int32_t* layerOn, void* data, uint32_t flags);
  static void setSelectUnitData(stuGraphUnit& unit, const int32_t* layerOn);
  void insertUnit(stuGraphUnit& unit);
  void addStaticObject(stuGraphUnit& unit);

  // A new clip record. Ids run from 1 to 65,536, and then from 1 again.
  QvShared<QvClipPoints> NewClipPoints();
  // The path of the given references, which stand outermost first; null ids are left out. Null when there is
  // no id or the first is null.
  QvShared<QvSubEntityPath> NewSubEntityPath(const std::deque<KyDbObjectId>& ids);

  // Removes all units of the chain that this one is in. The entity's link to them is the caller's to clear.
  void removeUnitChain(stuGraphUnit& unit);
  // Gives back units that were never inserted: this one and those after it, or its whole chain where
  // `predecessor` is null.
  void releaseUnit(stuGraphUnit& unit, bool pooled, stuGraphUnit* predecessor);
  static void releaseUnitData(stuGraphUnit& unit);
  // Empties the index, and clears the link of every entity that has units here.
  bool resetIndex();
  // Maps the box of every unit, after the logic coordinates have moved.
  bool rebuildByMatrix(const KyGeMatrix2d& matrix);
  static void setUnitChainVirtual(stuGraphUnit& unit, bool isVirtual);

  QvVBO::PoolRegistry& pools() { return pools_; }
  // Gives arcs their vertices, which they don't have until somebody wants to draw them.
  void writePendingVertices();
  void ReleasePoolsMemory(bool onlyChanged);
  // Adds the bytes that vertices take in the pools.
  void CountPoolVertices(uint64_t& total) const;
  void ClearPools();
  bool IsPoolsNeedUpdate() const;
  void SetPoolsDrawState(bool onlyChanged, bool isSmallEnough);
  void resetPoolFrameStamps();
  void resetClipFrameState();

  // Queries. The box of a unit must overlap the rectangle: touching is not enough. A turned rectangle has the
  // given corners, and sides at `angle`. One with a coordinate that is no number holds nothing.

  // One unit for each entity that is hit. Units of the kind `kindFilter` are an exception: they are found
  // beside another one of their entity. Null when nothing is found.
  std::unique_ptr<SpaceDataForGet> GetFastSelectData(double x0, double y0, double x1, double y1, GetFlag kind,
                                                     double angle, uint32_t kindFilter);
  // Append what `GetFastSelectData` finds, and answer whether the list holds anything.
  bool SelectInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                    uint32_t kindFilter);
  bool SelectInRotatedRect(double x0, double y0, double x1, double y1, double angle, Units& hits,
                           GetFlag kind, uint32_t kindFilter);
  // Every unit that is hit, each judged by itself. Unless `kindFilter` is 0, only units of that kind count.
  std::unique_ptr<SpaceDataForGet> GetSubEntityData(double x0, double y0, double x1, double y1, GetFlag kind,
                                                    double angle, uint32_t kindFilter);
  bool SelectSubEntitiesInRect(double x0, double y0, double x1, double y1, Units& hits, GetFlag kind,
                               uint32_t kindFilter);
  bool SelectSubEntitiesInRotatedRect(double x0, double y0, double x1, double y1, double angle, Units& hits,
                                      GetFlag kind, uint32_t kindFilter);
  // One visible, drawn unit for each entity that an open fence meets. The fence is in the drawing's
  // coordinates.
  bool SelectAlongFence(std::span<const KyGePoint2d> fence, Units& hits);
  // Hands each hit to a callback, and asks `exit` before the first unit and after each whether to stop. False
  // when that has stopped it. The callbacks must leave the index alone.
  bool GetFastSelectDataForFastExitWhenMessage(double x0, double y0, double x1, double y1, GetFlag kind,
                                               const ExitCheck& exit, const HitCallback& hit,
                                               bool wholeEntity, uint32_t kindFilter);
  // Hands the static objects that have a part in the rectangle to a callback, one unit for each entity.
  // Without a new stamp, the entities that the last query has found are left out.
  bool SelectStaticObjectsInRect(const QvRect& rect, const HitCallback& hit, bool newStamp);
  void NextQueryStamp();

  // The static objects, newest first.
  Units GetStaticObjectList() const;
  // The units that a frame shows of a rectangle, without the static objects. False when the rectangle misses
  // the logic square.
  bool CollectDisplayUnits(double x0, double y0, double x1, double y1, Units& units, Units& virtualUnits,
                           bool = false);
  // Appends all units that are drawn, hidden or not, and answers whether the list holds anything.
  bool GetAllDrawnUnits(Units& units) const;
  size_t unitCount() const { return unitCount_; }
  bool hasSelectionOnlyUnits() const { return selectionOnlyCount_ > 0; }

  // Whether all that is drawn lies in the rectangle.
  bool IsAllInRect(double x0, double y0, double x1, double y1, QvWindowsSelectResult* result);
  bool IsAllInRotatedRect(double x0, double y0, double x1, double y1, double angle,
                          QvWindowsSelectResult* result);
  // Whether an open fence meets visible units. It is given in small coordinates, or in those to which the
  // matrix leads from there.
  bool AnyDrawnUnitHitsPolygon(const KyGeMatrix2d* matrix, const KyArray<KyGePoint3d>& fence) const;
  static bool HitTestUnitWithPolygon(const stuGraphUnit& unit, const KyGeMatrix2d* matrix,
                                     const KyArray<KyGePoint3d>& fence);
  // Whether the fence meets a visible unit of the chain whose box overlaps the rectangle.
  static bool UnitChainCrossesRect(const QvRect& rect, const KyArray<KyGePoint3d>& fence,
                                   const stuGraphUnit& unit);
  // Whether all that is visible of the chain lies in the rectangle. Selection-only units don't count.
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
  Units removed_;  // their slots wait until neither `tree_` nor `staticObjects_` names them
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
// Cuts a segment to the logic square as `clipBoxToGridSpace` does, into the whole numbers x, y, x, y. They
// are UINT32_MAX when nothing of it lies there.
bool clipSegmentToGridInt(KyGePoint2d start, KyGePoint2d end, std::array<uint32_t, 4>& clipped,
                          uint32_t& startCode, uint32_t& endCode);
