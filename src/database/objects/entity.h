#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "database/objects/object.h"
#include "database/values/color.h"
#include "database/values/extents.h"
#include "geometry/basics/array.h"
#include "geometry/basics/kernel_box.h"
#include "geometry/basics/values.h"

class KyDbEntity;
class KyDbEntityImp;
struct QvDisplayHandle;
struct QvSimpleTessellation;
struct QvTessellatedData;
struct QvTessellation;

using QvPointArray = KyArray<KyGePoint3d>;
using QvIntegerArray = KyArray<int32_t>;
// Entities that an operation has made. They aren't in a drawing, and the caller owns them.
using QvNewEntities = KyArray<void*>;

// Stands for a part of an entity in the signatures of outside modules. It is empty, since only whole entities
// are highlighted.
class KyDbFullSubentPath {};

// Everything that can be drawn. Only curves have a linetype, a linetype scale, a lineweight and a thickness.
// For other entities the getters give fixed answers and the setters store nothing.
class KyDbEntity : public KyDbObject {
 public:
  KY_RUNTIME_CLASS(KyDbEntity)
  KyDbEntity();

  KyCmColor color() const;
  uint16_t colorIndex() const;
  virtual Kyad::ErrorStatus setColor(const KyCmColor& color, bool doSubents = true);
  virtual Kyad::ErrorStatus setColorIndex(uint16_t index, bool doSubents = true);

  KyDbObjectId layerId() const;
  // The layer's name; null when it can't be read. Valid until the layer changes.
  const char* layer() const;
  virtual Kyad::ErrorStatus setLayer(KyDbObjectId layer, bool doSubents = true);
  // eInvalidInput, and nothing changed, when the entity's drawing has no such layer.
  Kyad::ErrorStatus setLayer(const char* name, bool doSubents = true);

  virtual KyDbObjectId linetypeId() const { return {}; }
  const char* linetype() const;
  QvStringA linetypeEx() const;
  virtual Kyad::ErrorStatus setLinetype(KyDbObjectId linetype, bool doSubents = true);
  Kyad::ErrorStatus setLinetype(const char* name, bool doSubents = true);
  virtual double linetypeScale() const { return 1.0; }
  virtual Kyad::ErrorStatus setLinetypeScale(double scale, bool doSubents = true);
  virtual KyDb::LineWeight lineWeight() const { return KyDb::kDefaultWeight; }
  virtual Kyad::ErrorStatus setLineWeight(KyDb::LineWeight weight, bool doSubents = true);

  KyDb::Visibility visibility() const;
  virtual Kyad::ErrorStatus setVisibility(KyDb::Visibility value, bool doSubents = true);
  KyGeVector3d normal() const;
  virtual Kyad::ErrorStatus setNormal(const KyGeVector3d& normal);
  // Whether the normal points straight up or down.
  bool is2d() const;
  KyDbObjectId textStyle() const;
  Kyad::ErrorStatus setTextStyle(KyDbObjectId style);
  int32_t DrawOrder() const;
  void SetDrawOrder(int32_t order);  // 0 means none: the next opening of the drawing gives another number
  virtual double thickness() const { return 0.0; }
  virtual Kyad::ErrorStatus setThickness(double thickness);
  // Gives the entity the current layer, linetype, text style, colour and lineweight of a drawing, by default
  // of its own.
  void applyDatabaseCurrentyProperties(KyDbDatabase* database = nullptr);

  // Geometry. Arrays keep what they hold, and results are appended. An entity that has no such thing answers
  // eUnsupported or eInvalidInput.

  // The points by which a user drags the entity. The other two arrays stay as they are.
  virtual Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                          QvIntegerArray& geomIds) const;
  Kyad::ErrorStatus gripPoints(QvPointArray& points) const {
    QvIntegerArray osnapModes, geomIds;
    return getGripPoints(points, osnapModes, geomIds);
  }
  virtual Kyad::ErrorStatus getGripBasePointsIndex(QvIntegerArray& indices) const;
  virtual Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset);
  virtual Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const;
  // A box, in the plane that the matrix leads to, outside of which the entity surely draws nothing. By this
  // box entities are left out of a search or a drawing. `getGeomExtents` may give a smaller one. Empty when
  // nothing is drawn, and infinite when it isn't known.
  KgeBox2d wholeBox(const KyGeMatrix2d& toPlane = {}) const;
  virtual Kyad::ErrorStatus getArea(double& area) const;
  virtual Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform);
  // Moves the entity to where a block reference with this matrix would show it, mirrored and stretched in the
  // same way. To be called through `qvPlaceCopy`.
  virtual Kyad::ErrorStatus placeBy(const KyGeMatrix3d& transform) { return transformBy(transform); }
  virtual Kyad::ErrorStatus explode(QvNewEntities& entities) const;
  virtual Kyad::ErrorStatus getOsnapPoints(int32_t mode, int64_t marker, const KyGePoint3d& pick,
                                           const KyGePoint3d& last, const KyGeMatrix3d& view,
                                           QvPointArray& points, QvIntegerArray& geometryIds) const;
  virtual Kyad::ErrorStatus Mirror(const KyGePoint3d& first, const KyGePoint3d& second);
  // `extendFlags` says which ends may be lengthened: 1 and 2 are the start and the end of this entity, 4 and
  // 8 those of the other.
  virtual Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type, QvPointArray& points,
                                          int64_t thisMarker = 0, int64_t otherMarker = 0,
                                          int32_t extendFlags = 15) const;
  virtual Kyad::ErrorStatus intersectWith(const KyDbEntity* other, KyDb::Intersect type,
                                          const KyGePlane& plane, QvPointArray& points,
                                          int64_t thisMarker = 0, int64_t otherMarker = 0,
                                          int32_t extendFlags = 15) const;
  virtual KyGeMatrix3d blockTransform(bool) const { return {}; }

  // Display.
  virtual bool cloneMeForDragging() { return true; }
  virtual Kyad::ErrorStatus highlight(const KyDbFullSubentPath& = {}, bool = false);
  virtual Kyad::ErrorStatus unhighlight(const KyDbFullSubentPath& = {}, bool = false);
  virtual const std::vector<KyDbObjectId>* getPreViewEntity() const { return nullptr; }
  void callUpdateGraphics();
  void startTempDisableUpdateGraphics();
  void endTempDisableUpdateGraphics();

  // References that drawing files store apart from the fields. `GetInnerId` is a block, `GetInnerListId` are
  // objects that the entity owns, and `GetInnerFileListId` are others that it refers to.
  virtual KyDbObjectId GetInnerId() const { return {}; }
  virtual void SetInnerId(KyDbObjectId) {}
  virtual std::vector<KyDbObjectId> GetInnerListId() const { return {}; }
  virtual void SetInnerListId(std::vector<KyDbObjectId>) {}
  virtual std::vector<KyDbObjectId> GetInnerFileListId() const { return {}; }
  virtual void SetInnerFileListId(std::vector<KyDbObjectId>) {}

  // Give a copy what the fields don't hold; `source` is of the same class. `copyOwnedFrom` comes first, see
  // `qvCopyOwned`, and `copyAll` copies entities that the source owns. `finishCopy` comes when the copy is in
  // its drawing, with everything else that the mapping copies. The mapping may be null.
  using CopyAll = std::function<std::vector<KyDbObjectId>(const std::vector<KyDbObjectId>&)>;
  virtual void copyOwnedFrom(const KyDbEntity& source, const CopyAll& copyAll);
  virtual void finishCopy(const KyDbEntity& /*source*/, const KyDbCloneIdMapping*) {}
  // The last step, when all that the copy refers to is in its drawing. In another drawing styles of the same
  // names may differ, and what `source` makes by its own has to look the same here.
  virtual void keepLooks(const KyDbEntity& /*source*/, const KyDbCloneIdMapping&) {}
  // What the entity refers to elsewhere than in its fields and its extended data. Copies bring it along.
  virtual std::vector<KyDbObjectId> furtherReferences() const { return {}; }
  // Called when the entity has been added to a drawing and has got its id.
  virtual void joinedDrawing() {}

  bool isPropertiesWindowCustom() const;
  void setPropertiesWindowCustom(bool custom);

  // Ready-made drawing data, see tessellated_data.h. An empty list counts as data too.
  void clearODDrawingOpenGLData();
  // The entity deletes `pieces`.
  void internalSetOpenGLData(std::vector<QvTessellation>* pieces);
  void convertToSimplifyData2d();
  bool isEmptyODDrawingEntity() const;
  // Read and write the data. Files of an older version than `minimumVersion` have none for this kind of
  // entity.
  Kyad::ErrorStatus dwgInFieldsForExDrawingEntity(KyDbDwgFiler* filer, int32_t minimumVersion);
  Kyad::ErrorStatus dwgOutFieldsForExDrawingEntity(KyDbDwgFiler* filer, int32_t minimumVersion) const;
  // Draw the data, and make lines of it. False when there is no data.
  bool worldDrawForODDrawingEntity(KyGiWorldDraw* draw, int32_t mode, double deviation) const;
  bool explodeForODDrawingEntity(QvNewEntities& entities, const KyGeMatrix3d* transform, bool triangles,
                                 bool lines) const;

  // Deletes an entity that is open for write. After eOk it doesn't exist any more, so call this through
  // `KyDbObjectPointer::clear`. After a failure it is only erased.
  Kyad::ErrorStatus clear() override;
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override;
  void OnObjectCloseEvent() override;
  void OnObjectAttributeModiftEvent(uint32_t flags) override;
  void objectClose(const KyDbObject* object) override;

  KyDbEntityImp* entityImp() const;

 protected:
  explicit KyDbEntity(std::unique_ptr<KyDbEntityImp> imp);
  void familyFields(QvFields& f) override;
  // What `wholeBox` gives without ready-made drawing data. By default it is the box of `getGeomExtents`;
  // kinds that draw beyond that override this.
  virtual KgeBox2d boxOfShape(const KyGeMatrix2d& toPlane) const;
};

// The link from an entity to what its last drawing left in the display.
class QvEntityDisplayDataControl : public KyDbObjectImp {
 public:
  using KyDbObjectImp::KyDbObjectImp;

  KyDbEntity* GetEntity() const { return static_cast<KyDbEntity*>(object()); }
  // The last graph unit of the entity's chain; null when it has none.
  void* graphUnits() const { return graphUnits_; }
  void SetGraphUnit(void* last) { graphUnits_ = last; }
  // `ResetGraphUnit` only forgets the graph units. `ClearGraphUnit` also takes them out of a display, by
  // default the one that shows the entity.
  void ResetGraphUnit() { graphUnits_ = nullptr; }
  void ClearGraphUnit(QvDisplayHandle* display = nullptr);
  // Draws the entity anew at once, if its space is drawn.
  void UpDisplay();

 private:
  void* graphUnits_ = nullptr;
};

// The data that every entity has. Nothing here checks that it may be written.
class KyDbEntityImp : public QvEntityDisplayDataControl {
 public:
  KyDbEntityImp();

  KyDbEntity* getKyDbEntity() const { return static_cast<KyDbEntity*>(object()); }

  KyCmColor color() const { return color_; }
  uint16_t colorIndex() const { return color_.colorIndex(); }
  Kyad::ErrorStatus setColor(const KyCmColor& color, bool /*doSubents*/ = true) {
    return keep(color_, color);
  }
  Kyad::ErrorStatus setColorIndex(uint16_t index, bool /*doSubents*/ = true) {
    return color_.setColorIndex(index);
  }
  KyDbObjectId layerId() const { return layer_; }
  const char* layer() const;
  Kyad::ErrorStatus setLayer(KyDbObjectId layer, bool /*doSubents*/ = true) { return keep(layer_, layer); }
  Kyad::ErrorStatus setLayer(const char* name, bool doSubents = true);
  KyGeVector3d normal() const { return normal_; }
  Kyad::ErrorStatus setNormal(const KyGeVector3d& normal) { return keep(normal_, normal); }
  bool is2d() const { return normal_.is2d(); }
  KyDb::Visibility visibility() const { return has(kInvisible) ? KyDb::kInvisible : KyDb::kVisible; }
  Kyad::ErrorStatus setVisibility(KyDb::Visibility value, bool /*doSubents*/ = true) {
    seInVisibility(value == KyDb::kInvisible);
    return Kyad::eOk;
  }
  bool isInVisibility() const { return has(kInvisible); }
  void seInVisibility(bool isInvisible) { set(kInvisible, isInvisible); }
  QvEntityDisplayDataControl* GetDisplayDataControl() { return this; }
  // Entities with higher numbers are drawn later. Fractions are for entities that were put between two
  // others. An open drawing has them in double precision, so that there is room between any two; files have
  // single precision, see `QvStackForFile`.
  double DrawOrderDouble() const { return drawOrder_; }
  float DrawOrderFloat() const { return static_cast<float>(drawOrder_); }
  int32_t DrawOrder() const;
  void SetDrawOrder(int32_t order) { SetDrawOrderDouble(order); }
  void SetDrawOrderDouble(double order);
  QvStringA textStyleEx() const;

  virtual KyDbObjectId textStyle() const { return {}; }
  virtual Kyad::ErrorStatus setTextStyle(KyDbObjectId) { return Kyad::eOk; }
  virtual Kyad::ErrorStatus clear();

  virtual void OnObjectAttributeModiftEvent(uint32_t flags);
  virtual void OnObjectCloseEvent();

  // Ready-made drawing data, see tessellated_data.h. Kinds of entities that can't carry any delete what they
  // are given.
  virtual QvTessellatedData* tessellatedData() const { return nullptr; }
  virtual void setTessellatedData(std::unique_ptr<QvTessellatedData>);
  // Ready-made drawing data in one of its two forms. The entity deletes what the setters give it. A getter
  // answers null when the data has the other form.
  void internalSetOpenGLData(std::vector<QvTessellation>* pieces);
  void internalSetOpenSimplifyData2d(std::vector<QvSimpleTessellation>* pieces);
  std::vector<QvTessellation>* getInternalOpenGLData() const;
  std::vector<QvSimpleTessellation>* getInternalOpenGLSimplifyData2d() const;
  bool isOpenGLSimplify() const { return getInternalOpenGLSimplifyData2d() != nullptr; }
  // Turns full data into simple data. There is no way back, so `false` does nothing.
  void seOpenGLSimplify(bool simple) {
    if (simple) convertToSimplifyData2d();
  }
  void convertToSimplifyData2d();
  void clearODDrawingOpenGLData();
  // Whether the entity can't be drawn without its ready-made data. All others drop the data when their
  // geometry changes, since it is out of date then.
  virtual bool isShownByDataAlone() const { return false; }
  void dropOutdatedData() {
    if (!isShownByDataAlone()) clearODDrawingOpenGLData();
  }

  // The fields that all entities have. They stand after those of `KyDbObject`.
  void fields(QvFields& f);
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) { return QvFields::read(*filer, *this); }
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const { return QvFields::write(*filer, *this); }

 private:
  KyDbObjectId layer_;
  KyGeVector3dFloat normal_{0, 0, 1};
  double drawOrder_ = 0;
  KyCmColor color_;
};

// Keeps the last computed box of an entity, for kinds whose box takes long to compute. They must call
// `dropExtents` when they are modified.
class KyDbEntityImpExtentsCache {
 public:
  using Compute = std::function<Kyad::ErrorStatus(KyDbExtents&, bool useCache)>;
  // A box from the cache lies at height 0.
  Kyad::ErrorStatus ExtentsCache_getGeomExtents(KyDbExtents& extents, bool useCache,
                                                const Compute& compute) const;
  void dropExtents() { box_.reset(); }

 private:
  mutable std::unique_ptr<KyDbExtents> box_;
};

namespace Qv {

// The arguments of `intersectWith` for the call in which the two entities have changed places.
constexpr int32_t ReverseExtendDirection(int32_t bits) { return (bits & 3) << 2 | (bits >> 2 & 3); }
constexpr KyDb::Intersect ReverseIntersectType(KyDb::Intersect type) {
  if (type == KyDb::kExtendThis) return KyDb::kExtendOther;
  if (type == KyDb::kExtendOther) return KyDb::kExtendThis;
  return type;
}

}  // namespace Qv
