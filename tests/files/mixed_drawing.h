/*
 * The constructor does the whole job: it adds the shared records, then gives each block up to two
 * turns of add() and model space the number asked for. A turn of add() takes the next kind and
 * passes its main entities through append(), which dresses them, puts them into the block and
 * notes their ids, so that later entities can refer to earlier ones. All choices come from one
 * seeded generator, so adding, dropping or moving a draw changes everything drawn after it for the
 * same seed. The drawing is held by reference and has to outlive the object.
 */
#pragma once

#include <random>
#include <string>
#include <vector>

#include "database/objects/image_definition.h"
#include "database/objects/multiline_style.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/extensions/custom_entity.h"
#include "entities/extensions/proxy_entity.h"
#include "entities/figures/multiline.h"
#include "entities/figures/point.h"
#include "entities/figures/region.h"
#include "entities/figures/solid.h"
#include "entities/pictures/ole_frame.h"
#include "entities/pictures/wipeout.h"
#include "entities/polylines/polyline.h"
#include "entities/texts/attribute.h"
#include "files/drawings.h"

// Fills a drawing at random with blocks that contain each other and with entities that own others or refer to
// something. Names come from a small stock, so those of two drawings clash. Each object gets a number of its
// own in its extended data, from `firstMark` on.
class MixedDrawing {
 public:
  // The modulus of the switch in add(): cases 0 to 11, and 12 for the default. A new case needs a
  // higher count here, or its turn doesn't come.
  static constexpr int kKinds = 13;

  // The kinds of entities take turns, so model space has all of them when it has as many.
  MixedDrawing(KyDbDatabase& drawing, uint32_t seed, int32_t firstMark, int inModelSpace = kKinds)
      : drawing_(drawing), random_(seed), nextMark_(firstMark), nextKind_(below(kKinds)) {
    // Must come first: the entities pick from the lists filled here, and anyOf() on an empty list
    // would divide by zero.
    addRecords();
    for (const KyDbObjectId block : blocks_) {
      for (int count = below(3); count > 0; --count) add(block);
    }
    // The kind runs on from the blocks. If it stands at 9, thirteen turns count 9 to 21, which
    // gives the kinds 9 to 12 and then 0 to 8.
    for (; inModelSpace > 0; --inModelSpace) add(drawing.modelSpace());
  }

  // 0 without one.
  static int32_t markOf(const KyDbObject& object) {
    // The first link holds the application's name, so the number that marked() wrote is in the
    // second.
    const resbuf* data = object.getConstXData("MARK");
    return data ? data->next->value.longValue : 0;
  }

 private:
  // From 0 to limit - 1; the limit must not be 0.
  int below(size_t limit) { return static_cast<int>(random_() % limit); }
  KyDbObjectId anyOf(const std::vector<KyDbObjectId>& ids) { return ids[below(ids.size())]; }
  // Multiples of 0.25 from 0 to 19.75 (79 / 4.0). The braces make sure that x is drawn before y.
  KyGePoint3d point() { return {below(80) / 4.0, below(80) / 4.0, 0}; }

  template <class T>
  T* marked(T* object) {
    object->setXData(QvResbufChain(Qv::kyutBuildList(1001, "MARK", 1071, nextMark_++, 0)).get());
    return object;
  }

  // The order matters: the linetype needs the text style, and the layers and the multiline style
  // need the linetype.
  void addRecords() {
    auto* shapes = new KyDbTextStyleTableRecord;
    // The record's name is the same for both files, so two drawings can hold different styles
    // under one name.
    shapes->setFileName(below(2) ? "gas.shx" : "water.shx");
    styles_ = {drawing_.textstyle(), addRecord(drawing_, "*UQV0", marked(shapes))};
    auto* linetype = new KyDbLinetypeTableRecord;
    linetype->setNumDashes(1);
    linetype->setTextAt(0, "x");
    linetype->setShapeStyleAt(0, styles_[1]);
    linetype_ = addRecord(drawing_, below(2) ? "pipe" : "cable", marked(linetype));
    layers_ = {drawing_.zeroLayerId()};
    for (const char* name : {"A", below(2) ? "B" : "C"}) {
      auto* layer = new KyDbLayerTableRecord;
      layer->setLinetypeObjectId(linetype_);
      layers_.push_back(addRecord(drawing_, name, marked(layer)));
    }
    for (const char* name : {"*U1", below(2) ? "*U2" : "*D1", "door", below(2) ? "window" : "part"}) {
      auto* block = new KyDbBlockTableRecord;
      block->setOrigin(point());
      blocks_.push_back(addRecord(drawing_, name, marked(block)));
    }
    // Left out of layers_, so that dressed() can't give it to an entity.
    onlyKept_ = addRecord(drawing_, "kept", new KyDbLayerTableRecord);
    auto* picture = new KyDbRasterImageDef;
    // Path and content are drawn apart, so two drawings may have the same path with different
    // bytes.
    picture->setSourceFileName(below(2) ? "a/logo.png" : "b/logo.jpg");
    picture->setBase64String(below(2) ? "data:image/png;base64,AAEC" : "data:image/png;base64,AwQF");
    picture_ = setAt(qvImageDictionary(drawing_, true), "logo", picture);
    auto* style = new KyDbMlineStyle;
    int32_t index;
    style->setName(below(2) ? "wall" : "road");
    style->addElement(index, 0.5, KyCmColor(1, 2, 3), linetype_);
    multilineStyle_ = setAt(drawing_.mLStyleDictionaryId(), style->name(), style);
  }

  // With a layer, and with references in its extended data.
  template <class T>
  T* dressed(T* entity) {
    marked(entity)->setLayer(anyOf(layers_));
    // The first entity has nothing to refer to; of the later ones about a third get links.
    if (entities_.empty() || below(3) > 0) return entity;
    QvResbufChain links(Qv::kyutBuildList(1001, "LINKS", kIdValue, anyOf(layers_).asOldId(), 0));
    // The list has two links so far, application and layer. The one for an entity is hung behind
    // them, because its name must be filled in by a call of its own. The entity can't pick itself,
    // as append() notes it later.
    resbuf* name = links->next->next = Qv::kyutNewRb(330);
    Qv::kydbGetAdsName(name->value.name, anyOf(entities_));
    entity->setXData(links.get());
    return entity;
  }

  template <class T>
  KyDbObjectPointer<T> append(KyDbObjectId block, T* entity) {
    entities_.push_back(addEntity(drawing_, dressed(entity), block));
    return KyDbObjectPointer<T>(entities_.back(), KyDb::kForWrite);
  }

  // In the drawing, but in no block.
  KyDbObjectId loose(KyDbEntity* entity) {
    // Not noted in entities_, so no link leads to a loose entity; its id goes to the caller alone.
    drawing_.addKyDbObject(dressed(entity));
    entity->close();
    return entity->objectId();
  }
  KyDbObjectId looseLine() { return loose(new KyDbLine(point(), point())); }

  void addReference(KyDbObjectId block) {
    // The block picked may be the one that the reference lies in, so blocks can contain
    // themselves, directly or through others.
    const auto reference = append(block, new KyDbBlockReference(point(), anyOf(blocks_)));
    reference->setRotation(below(7));
    reference->setScaleFactors({below(2) ? 2.0 : -2.0, 2, 1});
    for (int count = below(3); count > 0; --count) {
      const KyDbObjectPointerBase<KyDbAttribute> attribute(
          new KyDbAttribute(point(), "7", "NO", anyOf(styles_)));
      attribute->setInvisible(false);
      reference->appendAttribute(dressed(attribute.object()));
    }
    if (below(2)) return;
    const KyDbObjectPointer<KyDbSpatialFilter> clip(reference->createSpatialFilter(), KyDb::kForWrite);
    // The first point stays below 20 on both axes, so the second is at least 10.25 away from it
    // each way.
    clip->setBoundary({point().convertXYPlanar2d(), {30, 30}});
  }

  void addMultiline(KyDbObjectId block) {
    const auto line = append(block, new KyDbMline);
    line->setStyle(multilineStyle_);
    line->appendSeg(point());
    line->setParametersAt(0, {{{1, 2}, {3}}});
    peekAs<KyDbProxyEntity>(line->getKyDbMlineImp()->CreateProxyEntity())->SetInnerListId({looseLine()});
  }

  void addKeptRecord(KyDbObjectId block) {
    const auto proxy = append(block, new KyDbProxyEntity);
    KyDbProxyEntityImp& kept = *proxy->getProxyEntityImp();
    kept.SetProxyClass("Stranger", -2);
    // The record names the layer by its handle, not by an object id.
    kept.SetQvCustomEntityData({{onlyKept_.peek()->imp()->handle()}, {1, 2, 3}}, {looseLine()});
    kept.ownedByRecord().assign({looseLine()});
  }

  void addCustom(KyDbObjectId block) {
    const auto custom = append(block, new KyDbCustomEntity);
    custom->setTypeName("valve");
    KyDbCustomEntityDwgFiler values(custom->getMap());
    values.SetPoint("at", point());
    values.SetString("size", "DN 50");
    custom->SetInnerListId({looseLine(), looseLine()});
  }

  void add(KyDbObjectId block) {
    const uint8_t document[] = {1, 2, 3};
    switch (nextKind_++ % kKinds) {
      case 0:
        append(block, new KyDbLine(point(), point()))->setLinetype(below(2) ? linetype_ : KyDbObjectId());
        return;
      // References have two of the thirteen turns, so they come twice in a round.
      case 1:
      case 7:
        return addReference(block);
      case 2:
        append(block, new KyDbPoint(point()));
        append(block, new KyDbSolid(point(), point(), point()));
        append(block, new KyDbTrace(point(), point(), point(), point()));
        return;
      case 3:
        append(block, new KyDbRasterImage)->setImageDefId(picture_);
        return;
      case 4:
        return addMultiline(block);
      case 5:
        append(block, new KyDbProxyEntity)
            ->SetInnerListId({looseLine(), loose(new KyDbBlockReference(point(), anyOf(blocks_)))});
        return;
      case 6:
        return addKeptRecord(block);
      case 8:
        return addCustom(block);
      case 9:
        append(block, new KyDbWipeout)->setVertices({point(), point(), point()});
        append(block, new KyDbQvRegion)->addContour({point(), point(), point()});
        return;
      case 10:
        append(block, new KyDbOle2Frame)->setCompoundDocument(document, sizeof document);
        return;
      case 11:
        append(block, new KyDbAttributeDefinition)->setTag("NO");
        // Stands in the block by itself, unlike the attributes that addReference() hangs on a
        // reference.
        append(block, new KyDbAttribute);
        return;
      default:
        append(block, new KyDbCircle(point().convertXYPlanar2d(), 3));
        const auto polyline = append(block, new KyDbPolyline);
        // A bulge is the tangent of a quarter of the arc's angle: 0.5 bends the first segment by
        // about 106 degrees, 0 keeps the others straight.
        for (const double bulge : {0.5, 0.0, 0.0}) polyline->addVertexAt(point(), bulge);
    }
  }

  KyDbDatabase& drawing_;
  // Has to stand before nextKind_, whose initial value is drawn from it.
  std::mt19937 random_;
  int32_t nextMark_;
  int nextKind_;
  std::vector<KyDbObjectId> layers_, styles_, blocks_, entities_;
  KyDbObjectId linetype_, picture_, multilineStyle_;
  KyDbObjectId onlyKept_;  // a layer that only kept records refer to
};
