#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "database/ids/object_iterator.h"
#include "database/objects/owned_entities.h"
#include "database/objects/with_fields.h"

class KyDbAttribute;
class KyDbBlockTableRecord;
class KyDbSpatialFilter;
class KyGiWorldDrawImp;
class QvFilter;

// Shows a block at a place, turned about its normal and scaled. It owns its attributes, which stand in world
// coordinates. One whose block is null, erased or no block has the base point (0, 0, 0), no box and no pieces
// but its attributes.
class KyDbBlockReference : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbBlockReference)
  KyDbBlockReference() = default;
  KyDbBlockReference(const KyGePoint3d& position, KyDbObjectId block) : position_(position), block_(block) {}

  // All are stored as they are given, the factors in single precision. The attributes stay where they are.
  KyDbObjectId blockTableRecord() const { return block_; }
  virtual Kyad::ErrorStatus setBlockTableRecord(KyDbObjectId block) { return store(block_, block); }
  KyGePoint3d position() const { return position_; }
  virtual Kyad::ErrorStatus setPosition(const KyGePoint3d& position) { return store(position_, position); }
  KyGeScale3d scaleFactors() const { return scale_; }
  virtual Kyad::ErrorStatus setScaleFactors(const KyGeScale3d& factors) { return store(scale_, factors); }
  double rotation() const { return rotation_; }
  virtual Kyad::ErrorStatus setRotation(double angle) { return store(rotation_, angle); }
  // For looking only; null unless it is a live block.
  const KyDbBlockTableRecord* block() const;

  // From the block into the world. A flat one takes position and base point at height 0.
  KyGeMatrix3d blockTransform(bool flat) const override;
  // eInvalidInput, and nothing changed, when the matrix shears or flattens x and y.
  virtual Kyad::ErrorStatus setBlockTransform(const KyGeMatrix3d& transform);
  // Goes by what the matrix does to the X axis: it neither mirrors nor scales unevenly.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // Mirrors and stretches too. What would slant the block is only met along its X axis.
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  // Turns the normal over.
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;

  // Around the box of the block as it lies in the world; attributes don't count. eUnsupported without one.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The same after a further transform.
  Kyad::ErrorStatus geomExtentsBestFit(KyDbExtents& extents, const KyGeMatrix3d& transform,
                                       bool useCache = true) const;

  // The position and the attributes that show. With bit 1 of `Qv::GetArxDataFlag`: the lower and the upper
  // corner of the box, which scale, and its centre.
  Kyad::ErrorStatus getGripPoints(KyDbPointArray& points, KyDbIntArray& osnapModes,
                                  KyDbIntArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const KyDbIntArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, KyDbPointArray& points,
                                   KyDbIntArray& geometryIds) const override;

  // The block's entities in world coordinates, without those that the clip hides, and a text for each
  // attribute that shows. References among them stay whole.
  Kyad::ErrorStatus explode(KyDbVoidPtrArray& entities) const override;
  // The same into a block of the drawing. References among the pieces keep their clips, and get that of this
  // one, so that nothing has to be left out. eInvalidInput when there is no such block.
  Kyad::ErrorStatus explodeInto(KyDbObjectId block, bool applyClip, KyArray<KyDbObjectId>& ids) const;
  // Into the one that holds this reference, with nothing left out.
  Kyad::ErrorStatus addExplode(KyArray<KyDbObjectId>& ids);
  // With the curves that it shows, those of blocks in the block too, of which at most 100 in each answer.
  // What a clip hides meets nothing, and no curve is extended. eInvalidInput when there is no point, for
  // another reference, and for too much nested in a block.
  using KyDbEntity::intersectWith;
  Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, KyDbPointArray& points,
                                  int64_t thisMarker = 0, int64_t otherMarker = 0,
                                  int32_t extendFlags = 15) const override;

  // Attributes.
  const QvOwnedEntities& attributes() const { return attributes_; }
  // The caller deletes it. Null when there are none.
  KyDbObjectIterator* attributeIterator() const;
  // See `QvOwnedEntities::add`.
  Kyad::ErrorStatus appendAttribute(KyDbAttribute* attribute);
  // One for each definition of the block; eAlreadyInDatabase when there are attributes already.
  Kyad::ErrorStatus createAttribute();
  Kyad::ErrorStatus appendAttributeEx(KyDbObjectId definition, const KyGeMatrix3d* transform);
  void eraseAllAttribute();
  // In place of the target's own. eInvalidInput when there are none, or either is in no drawing.
  Kyad::ErrorStatus copyAttribute(KyDbBlockReference* target) const;
  // False when there are none.
  bool deepCloneAttribute(KyDbBlockReference* target, KyDbCloneIdMapping& mapping) const;

  // The clip, which stands in the extension dictionary. Null without one.
  KyDbObjectId getSpatialFilter() const;
  // Null for a reference in no drawing.
  KyDbObjectId createSpatialFilter();
  // False when there is nothing to copy, and when this reference has a clip already.
  bool copySpatialFilter(const KyDbBlockReference* other);
  bool copySpatialFilter(KyDbObjectId filter);
  // In the coordinates of the block. Without a clip the points stay as they are.
  void getKyDbSpatialFilterBoundary(KyArray<KyGePoint2d>& points, bool& inverted) const;
  // Kept for those who set it: every drawing looks for the clip.
  bool isReFindFilter() const { return reFindsFilter_; }
  Kyad::ErrorStatus setReFindFilter(bool on);

  // The block's entities that are neither invisible nor frozen nor clipped away, then the attributes, and
  // with XCLIPFRAME the clip's frame. A block that is being drawn already is left out, and so is what lies
  // more than 256 blocks deep. Once a build has had all that blocks may give it, further references show a
  // frame. False without a block, and for a world draw that isn't the engine's.
  bool worldDraw(KyGiWorldDraw* draw) override { return worldDrawImp(draw, nullptr); }
  // A transform takes the place of the reference's own.
  bool worldDrawImp(KyGiWorldDraw* draw, const KyGeMatrix3d* transform);
  // Whether the block is drawn once for all its references. That takes a view with displays for blocks, which
  // then sets the switch.
  bool isInstanceworldDraw() const;
  static bool drawsBlockInstances;
  // The depths of a block's entities have to fit between two of the space.
  static double drawOrderFactorOf(const KyDbBlockTableRecord& block);
  // The block's entities are drawn in their draw order.
  bool isSortDrawEntity() const;
  void setSortDrawEntity(bool on);
  // Which block of another drawing is meant, where the block stands for that drawing.
  QvStringA getTzBlockName() const;
  void setTzBlockName(const QvStringA& name);

  KyDbObjectId GetInnerId() const override { return block_; }
  void SetInnerId(KyDbObjectId block) override { block_ = block; }
  std::vector<KyDbObjectId> GetInnerListId() const override { return attributes_.ids(); }
  void SetInnerListId(std::vector<KyDbObjectId> ids) override;
  void objectClose(const KyDbObject* object) override;
  void joinedDrawing() override { attributes_.claim(); }
  void finishCopy(const KyDbEntity& source, const KyDbCloneIdMapping* mapping) override;

 protected:
  void fields(QvFields& f) override;
  // With the attributes that show.
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

  bool worldDrawForDragDisplay(KyGiWorldDraw* draw);
  // A diagonal of its box, by which a reference is found whose block is drawn elsewhere.
  bool worldDrawSelectInstance(KyGiWorldDraw* draw);
  bool CreateBlockReferenceDisplayTable_worldDraw(KyGiWorldDrawImp*) { return false; }
  // The clip, for the block placed by that matrix. Null when there is none that is enabled.
  std::unique_ptr<QvFilter> InitFilter(const KyGeMatrix3d& placement) const;
  // Appends its closed boundary, as it lies where the reference does.
  bool getClipPoints(KyArray<KyGePoint2d>& points) const;

  // Of the block's own entities, whatever their layers. A quick one gives up on more than 300.
  Kyad::ErrorStatus getGeomExtentsImp(KyDbExtents& extents, bool quick) const;
  QvOwnedEntities& getListAttribate() { return attributes_; }
  bool copyAtrributeImp(KyDbBlockReference* target) const;
  // A copy in no drawing, whose attributes stand in this one's.
  KyDbBlockReference* KoClone() const;

  // The maps say which entity of the block a piece was made from.
  Kyad::ErrorStatus explodeImp(KyDbVoidPtrArray& pieces,
                               std::map<KyDbBlockReference*, KyDbObjectId>* references,
                               std::map<void*, KyDbObjectId>* sources, bool curvesOnly, bool applyClip) const;
  // `take` owns each piece, and ends the walk with false. Without `classes` it gets all kinds.
  Kyad::ErrorStatus explodeImpEx(const std::function<bool(KyDbEntity*)>& take,
                                 const std::set<const KyRxClass*>* classes) const;

 private:
  class Pieces;
  class Crossings;
  class Drawing;
  static constexpr const char* kFilters = "ACAD_FILTER";
  static constexpr const char* kSpatial = "SPATIAL";

  // Position, rotation and factors as `transformBy` has them.
  void follow(const KyGeMatrix3d& transform);
  // Rotation and the factors of x and y, from what the block is to look like in the XY plane.
  void takeAxes(const KyGeMatrix3d& transform, double signOfX);
  void changeAttributes(const std::function<void(KyDbAttribute&)>& change);
  std::vector<KyDbAttribute*> attributesWithGrips() const;
  void moveWithAttributes(const KyGeVector3d& offset);
  void moveBoxGrip(int32_t grip, const KyGeVector3d& offset);
  void handOnClip(KyDbBlockReference& piece) const;
  void narrowClip(KyDbBlockReference& piece, const KyGeMatrix3d& intoPiece) const;
  KyDbObjectId makeFilterDictionary();
  bool addSpatialFilter(std::unique_ptr<KyDbObject> filter);

  KyGePoint3d position_;
  double rotation_ = 0;
  KyDbObjectId block_;
  QvOwnedEntities attributes_{*imp()};
  KyGeVector3dFloat scale_{1};
  bool reFindsFilter_ = true;
};
