#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "database/tables/layer_record.h"
#include "display/displays/display.h"
#include "view/instances/instance_drawing.h"

class GraphUnitOpt;
class KyDbBlockReference;
class KyDbEntity;
class QvDisplayBlockReocrdSpaces;
class QvDocArx;

// Draws a block once, however many references show it. That is for blocks that are marked so, and only while
// a window shows the drawing. `QvDisplayBlockReocrdSpaces::Rebuild` makes everything in three steps:
//
//   1. It collects the references of the layout, and of all blocks that these lead to.
//   2. It follows every way from the layout down to a block. Each is an instance, with its own matrix,
//      colour, layer and clip.
//   3. It draws the geometry of each block that has instances into a display of the block's own.
//
// A frame then finds the instances in sight, and shows the geometry of their blocks once for each. The
// display of the layout has only a diagonal for each of them; selections ask the geometry
// (instance_selection.h).

// A colour as instances have it: red in the lowest byte and 0xFF in the highest, or one of the words for "by
// block" and "by layer". In mode 0, for a dark background, black becomes white; in mode 1 white becomes
// nearly black.
uint32_t instanceColourWord(const KyCmColor& color, uint32_t mode);
inline constexpr uint32_t kInstanceColourByBlock = 0x1000000, kInstanceColourByLayer = 0x2000000;

// A block reference, as the block that holds it or a viewport shows it.
struct QvDisplayBlockReference {
  KyGeMatrix3d transform;
  uint32_t colorWord = 0;
  const QvLayerDisplay* layerColor = nullptr;
  std::vector<KyGePoint2d> ownClip, viewportClip;  // in the coordinates of its block
  bool isClipInverted = false;
  std::optional<QvRect> extents;
  KyDbObjectId entity, block, layer;
  QvDepths depths;  // for a reference in a block as parts of what that has
};

// One place where a block's geometry is shown.
struct QvDisplayBlockReocrdInstance {
  KyGeMatrix3d transform;  // from the block into the drawing
  uint32_t colorWord = 0;
  const QvLayerDisplay* inheritedLayer = nullptr;  // the one that a colour "by layer" means
  const QvLayerDisplay* layer = nullptr;           // the one that layer "0" stands for
  QvClipPoints* clip = nullptr;
  QvGraphUnit* searchUnit = nullptr;
  QvDisplayBlockReocrdSpace* space = nullptr;
  double size = 1e-7;  // the diagonal of its box
  KyDbObjectId layerId;
  float depth = 0;
  bool isVirtual = false;
};

// Finds instances by their place: a display with one selection-only unit for each.
class QvDisplayBlockReocrdInstanceSearchSpace {
 public:
  // Sorts the instances between two logic points into the draw sets of their spaces.
  void QueryVisibleInstances(const KyGePoint3d& min, const KyGePoint3d& max, const QvViewData& view,
                             QvDisplayBlockReocrdSpaces& spaces);

  std::unique_ptr<QvDisplayHandle> display;  // null until it is built
};

// One block: the references in it, its instances, and its geometry.
class QvDisplayBlockReocrdSpace {
 public:
  using Cancel = std::function<bool()>;
  using Instance = QvDisplayBlockReocrdInstance;
  using SearchSpace = QvDisplayBlockReocrdInstanceSearchSpace;
  explicit QvDisplayBlockReocrdSpace(KyDbObjectId block);
  QvDisplayBlockReocrdSpace(const QvDisplayBlockReocrdSpace&) = delete;
  QvDisplayBlockReocrdSpace& operator=(const QvDisplayBlockReocrdSpace&) = delete;

  // Adds a reference that the block holds. Gives the record that is there already, if any.
  QvDisplayBlockReference* AddReference(const KyDbBlockReference& reference, const QvLayerDisplay* layer);
  // Adds a reference that is seen through a viewport. Each viewport makes another record.
  QvDisplayBlockReference* AddViewportReference(const KyDbBlockReference& reference,
                                                const QvLayerDisplay* layer, uint32_t colorMode,
                                                const KyGeMatrix3d& toPaper, std::vector<KyGePoint2d> clip);
  // Draws all entities of the block but references and attribute definitions. Without `includeAll` only if
  // the block has instances.
  void BuildGeometry(QvDocArx* document, const Cancel& cancel, bool includeAll);
  // Makes units for the instances of one reference of the layout, or for the null id of all.
  void AddSearchUnits(SearchSpace& search, KyDbObjectId reference = {});
  void RemoveReferenceInstances(KyDbObjectId reference, SearchSpace& search);
  // Fills the draw lists. What lies on layer "0" stands in them whether that is on or not.
  void RebuildBuffers(const int32_t* layerZeroOn);

  const KyDbObjectId block;
  const bool isDrawnByInstance;
  std::multimap<KyDbObjectId, QvDisplayBlockReference> references;
  std::multimap<KyDbObjectId, Instance> instances;  // by the reference of the layout that leads to them
  QvDisplayHandle* display = nullptr;               // the document's; null until the geometry is built
  KyGeMatrix3d smallToDocument;
  QvRect extents;
  bool isCollected = false, hasGeometry = false, areBuffersDirty = true;
  QvBlockInstanceDrawSet onLayer{*this, QvBlockInstanceDrawSet::kOnLayer};
  QvBlockInstanceDrawSet offLayer{*this, QvBlockInstanceDrawSet::kOffLayer};
};

// The blocks that the current layout of a view leads to. Until all is ready, questions and events are
// answered with false and nothing is drawn.
class QvDisplayBlockReocrdSpaces {
 public:
  using Space = QvDisplayBlockReocrdSpace;
  using Cancel = Space::Cancel;
  static bool never() { return false; }  // cancels
  explicit QvDisplayBlockReocrdSpaces(QvDocArx* document) : document_(*document) {}
  virtual ~QvDisplayBlockReocrdSpaces() { Clear(); }

  void Clear();
  // Builds everything for the block of a layout. With `includeAll` blocks that it doesn't show get their
  // geometry too. False when it is cancelled, and when blocks within blocks come to more than
  // `mostPlacements`.
  bool Rebuild(KyDbObjectId space, const Cancel& cancel, bool includeAll);
  size_t mostPlacements = 3'500'000;
  // The block that the last rebuild was for, even one that failed.
  KyDbObjectId spaceId() const { return spaceId_; }
  bool isReady() const { return isReady_; }
  void SetReady(bool isReady) { isReady_ = isReady; }

  Space* GetOrCreateSpace(KyDbObjectId block) { return &spaces_.try_emplace(block, block).first->second; }
  std::map<KyDbObjectId, Space>& spaces() { return spaces_; }
  // Null unless the reference's block has geometry here.
  const Space* geometryOf(KyDbObjectId reference) const;
  // A new clip record. Ids go from 1 to 65,536, and round again.
  QvClipPoints* NewClipRecord();

  // Follow a change of a reference that stands in the layout itself; false for any other entity. When there
  // is no room for its instances, `OnReferenceModified` is false too, and nothing is ready any more.
  bool OnReferenceModified(const KyDbEntity* entity);
  bool OnReferenceRemoved(const KyDbEntity* entity);
  bool OnReferenceVirtualFlag(const KyDbEntity* entity, bool isVirtual);

  // Tests the geometry of the reference's block, placed by the matrix, as `SpaceData` tests units. The
  // rectangle is turned as the view is.
  bool IsBlockReferenceInRect(KyDbObjectId reference, const KyGeMatrix3d& transform, double x1, double y1,
                              double x2, double y2, SpaceData::GetFlag kind,
                              QvWindowsSelectResult* result) const;
  // Whether the open fence meets the geometry of the reference's block. The rectangle holds the fence in the
  // coordinates of the block, and the matrix leads from there to those of the fence.
  bool isBlockReferenceInPolygon(double x1, double y1, double x2, double y2, KyDbObjectId reference,
                                 const KyGeMatrix2d& matrix, const KyArray<KyGePoint3d>& fence) const;

  void SetBuffersDirty(bool isDirty);
  void ReleaseInstanceBuffers();
  // Draws the instances of one frame. The mode is 0 for a dark background and 1 for a light one.
  void DrawInstanceSpaces(QvInstanceRenderer& renderer, const QvViewData& view,
                          const uint32_t& backgroundMode);

 private:
  struct Placing;
  bool isOwnReference(const KyDbEntity* entity) const;
  void CollectReferences(KyDbObjectId block);
  QvDepths depthsInLayout(const KyDbEntity& entity) const;
  void collectThrough(const KyDbEntity& viewport, Space& sheet);
  bool InstantiateSpace(const Space& layout);
  bool instantiateInLayout(const QvDisplayBlockReference& reference);
  bool InstantiateReference(const QvDisplayBlockReference& reference, const Placing& outer);
  QvClipPoints* clipOf(const QvDisplayBlockReference& reference, const KyGeMatrix3d& transform,
                       QvClipPoints* outer);
  void BuildSearchSpace();

  QvDocArx& document_;
  std::map<KyDbObjectId, Space> spaces_;
  KyDbObjectId spaceId_;
  QvDisplayBlockReocrdInstanceSearchSpace search_;
  std::vector<QvShared<QvClipPoints>> clips_;
  size_t placements_ = 0;
  bool isReady_ = false;
};
