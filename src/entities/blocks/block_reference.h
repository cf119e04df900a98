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
// coordinates. A reference whose block is null, erased or no block has the base point (0, 0, 0), no box and
// no pieces but its attributes.
//
// Three things that take more than a few lines have files of their own: block_drawing.cpp draws the block,
// block_pieces.cpp takes it apart, and block_crossings.cpp finds where it meets other entities.
class KyDbBlockReference : public QvWithFields<KyDbEntity> {
 public:
  KY_RUNTIME_CLASS(KyDbBlockReference)
  KyDbBlockReference() = default;
  KyDbBlockReference(const KyGePoint3d& position, KyDbObjectId block) : position_(position), block_(block) {}

  // Block, position, factors and rotation are stored as they are given. The attributes stay where they are.
  KyDbObjectId blockTableRecord() const { return block_; }
  virtual Kyad::ErrorStatus setBlockTableRecord(KyDbObjectId block) { return store(block_, block); }
  KyGePoint3d position() const { return position_; }
  virtual Kyad::ErrorStatus setPosition(const KyGePoint3d& position) { return store(position_, position); }
  KyGeScale3d scaleFactors() const { return scale_; }
  virtual Kyad::ErrorStatus setScaleFactors(const KyGeScale3d& factors) { return store(scale_, factors); }
  double rotation() const { return rotation_; }
  virtual Kyad::ErrorStatus setRotation(double angle) { return store(rotation_, angle); }
  // The block, for looking only; null unless it is a live one.
  const KyDbBlockTableRecord* block() const;

  // The matrix from the block into the world. With `flat`, position and base point count as at height 0.
  KyGeMatrix3d blockTransform(bool flat) const override;
  // eInvalidInput, and nothing changed, when the matrix shears or flattens x and y.
  virtual Kyad::ErrorStatus setBlockTransform(const KyGeMatrix3d& transform);
  // Moves, turns and scales the reference by what the matrix does to the X axis, so that it is neither
  // mirrored nor scaled unevenly.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // Follows a matrix that mirrors or stretches too. Where it would slant the block, only the block's X axis
  // follows exactly.
  Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) override;
  // Mirrors the reference by turning its normal over.
  Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second) override;

  // The box around the box of the block as it lies in the world. Attributes don't count. eUnsupported when
  // the block has no box.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // The box around that of `getGeomExtents` after a further transform.
  Kyad::ErrorStatus geomExtentsBestFit(KyDbExtents& extents, const KyGeMatrix3d& transform,
                                       bool useCache = true) const;

  // The position and the attributes that show. With bit 1 of `Qv::GetArxDataFlag`: the lower and the upper
  // corner of the box, which scale, and its centre.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                   const KyGePoint3d& last, const KyGeMatrix3d& view, QvPointArray& points,
                                   QvIntegerArray& geometryIds) const override;

  // The block's entities in world coordinates, without those that the clip hides, and a text for each
  // attribute that shows. References among them stay whole.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  // Adds the pieces to a block of the drawing. References among them keep their clips, and get the clip of
  // this reference too, so that nothing need be left out. eInvalidInput when there is no such block.
  Kyad::ErrorStatus explodeInto(KyDbObjectId block, bool applyClip, KyArray<KyDbObjectId>& ids) const;
  // Adds the pieces to the block that holds this reference, with nothing left out.
  Kyad::ErrorStatus addExplode(KyArray<KyDbObjectId>& ids);
  // The points where the curves that the reference shows, also those of blocks in the block, meet the other
  // entity. Of each block only the first 100 entities that have such points give them. What a clip hides
  // meets nothing, and no curve of the reference is extended. eInvalidInput when there is no point, for
  // another reference, and for too much nested in a block.
  using KyDbEntity::intersectWith;
  Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                  int64_t thisMarker = 0, int64_t otherMarker = 0,
                                  int32_t extendFlags = 15) const override;

  // Attributes.
  const QvOwnedEntities& attributes() const { return attributes_; }
  // An iterator, which the caller deletes. Null when there are no attributes.
  KyDbObjectIterator* attributeIterator() const;
  // See `QvOwnedEntities::add`.
  Kyad::ErrorStatus appendAttribute(KyDbAttribute* attribute);
  // Makes an attribute for each definition of the block, in the order in which these were added.
  // eAlreadyInDatabase when there are some already.
  Kyad::ErrorStatus createAttribute();
  Kyad::ErrorStatus appendAttributeEx(KyDbObjectId definition, const KyGeMatrix3d* transform);
  void eraseAllAttribute();
  // Gives the target copies of the attributes, in place of its own. eInvalidInput when there are none, or
  // either reference is in no drawing.
  Kyad::ErrorStatus copyAttribute(KyDbBlockReference* target) const;
  // False when there are no attributes.
  bool deepCloneAttribute(KyDbBlockReference* target, KyDbCloneIdMapping& mapping) const;

  // The id of the clip, which stands in the extension dictionary. Null without one.
  KyDbObjectId getSpatialFilter() const;
  // The clip, or a new one where there is none. Null for a reference in no drawing.
  KyDbObjectId createSpatialFilter();
  // False when there is nothing to copy, and when this reference has a clip already.
  bool copySpatialFilter(const KyDbBlockReference* other);
  bool copySpatialFilter(KyDbObjectId filter);
  // The clip's boundary in the coordinates of the block. Without a clip the points stay as they are.
  void getKyDbSpatialFilterBoundary(KyArray<KyGePoint2d>& points, bool& inverted) const;
  // Kept for those who set it: every drawing looks for the clip.
  bool isReFindFilter() const { return reFindsFilter_; }
  Kyad::ErrorStatus setReFindFilter(bool on);

  // Draws the block's entities that are neither invisible nor frozen nor clipped away, then the attributes,
  // and with XCLIPFRAME the clip's frame. A block that is being drawn already is left out, and so is what
  // lies more than 256 blocks deep. Once a display holds all that blocks may give it, further references show
  // a frame. False without a block, and for a world draw that isn't the engine's.
  bool worldDraw(KyGiWorldDraw* draw) override { return worldDrawImp(draw, nullptr); }
  // Draws the reference with this transform in place of its own, unless it is null.
  bool worldDrawImp(KyGiWorldDraw* draw, const KyGeMatrix3d* transform);
  // Whether the block is drawn once for all its references. That takes a view with displays for blocks, which
  // then sets the switch.
  bool isInstanceworldDraw() const;
  static bool drawsBlockInstances;
  // Kept for those who set it: every block is drawn from back to front.
  bool isSortDrawEntity() const;
  void setSortDrawEntity(bool on);
  // The name of the block of another drawing that is meant, where the block stands for that drawing.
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
  // The box of the whole block, with the attributes that show.
  KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const override;

  bool worldDrawForDragDisplay(KyGiWorldDraw* draw);
  // Adds a diagonal of the box, by which selections find a reference whose block is drawn once for all.
  bool worldDrawSelectInstance(KyGiWorldDraw* draw);
  bool CreateBlockReferenceDisplayTable_worldDraw(KyGiWorldDrawImp*) { return false; }
  // The clip, for a block that is placed by this matrix. Null when there is none that is enabled.
  std::unique_ptr<QvFilter> InitFilter(const KyGeMatrix3d& placement) const;
  // Appends the clip's closed boundary in the coordinates of the drawing.
  bool getClipPoints(KyArray<KyGePoint2d>& points) const;

  // The box around the block's entities, whatever their layers. A quick one gives up on more than 300.
  Kyad::ErrorStatus getGeomExtentsImp(KyDbExtents& extents, bool quick) const;
  QvOwnedEntities& getListAttribate() { return attributes_; }
  bool copyAtrributeImp(KyDbBlockReference* target) const;
  // A copy in no drawing, whose attributes stand in the drawing of this reference.
  KyDbBlockReference* KoClone() const;

  // The maps say which entity of the block a piece was made from.
  Kyad::ErrorStatus explodeImp(QvNewEntities& pieces, std::map<KyDbBlockReference*, KyDbObjectId>* references,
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

  // Changes position, rotation and factors as `transformBy` does.
  void follow(const KyGeMatrix3d& transform);
  // Takes rotation and the factors of x and y from what the block is to look like in the XY plane.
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
  KyGeScale3d scale_{1};
  bool reFindsFilter_ = true;
};
