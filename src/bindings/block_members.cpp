#include <cmath>

#include "bindings/extents.h"
#include "bindings/object_wrapper.h"
#include "bindings/text_members.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "dimension/angular.h"
#include "dimension/linear.h"
#include "dimension/radial.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/hatch.h"
#include "entities/line.h"
#include "entities/mtext.h"

// "BlockTableRecord": a block, through which scripts add entities to a drawing.
namespace js {
namespace {

// Null, and the entity deleted, when the block refuses it.
KyDbObjectId append(KyDbBlockTableRecord& self, std::unique_ptr<KyDbEntity> entity) {
  const KyDbObjectPointerBase<KyDbEntity> held(entity.release());
  self.appendAcDbEntity(held.object());
  return held->objectId();
}

// What stands for a record of another drawing: the one of its name in this table, or else a copy.
KyDbObjectId bring(KyDbObjectId id, KyDbObjectId tableId) {
  const auto* source = peekAs<KyDbSymbolTableRecord>(id);
  const auto* known = peekAs<KyDbSymbolTable>(tableId);
  if (!source || !known) return {};
  if (source->database() == known->database()) return id;
  KyDbObjectId sameName;
  if (known->getAt(source->name(), sameName) == Kyad::eOk) return sameName;

  const KyDbObjectPointer<KyDbSymbolTable> table(tableId, KyDb::kForWrite);
  const KyDbObjectPointerBase<KyDbSymbolTableRecord> copy(KyDbSymbolTableRecord::cast(source->clone()));
  if (!table || !copy) return {};
  if (auto* layer = KyDbLayerTableRecord::cast(copy.object())) {
    layer->setLinetypeObjectId(bring(layer->linetypeObjectId(), table->database()->linetypeTableId()));
  }
  table->add(copy.object());
  return copy->objectId();
}

// A copy of any entity.
KyDbObjectId addEntity(KyDbBlockTableRecord& self, QvJSObject* source) {
  const Opened<KyDbEntity> entity(source, Open::read);
  std::unique_ptr<KyDbEntity> copy(entity ? KyDbEntity::cast(entity->clone()) : nullptr);
  if (!copy) return {};
  if (const KyDbDatabase* drawing = self.database()) {
    copy->setLayer(bring(copy->layerId(), drawing->layerTableId()));
    copy->setLinetype(bring(copy->linetypeId(), drawing->linetypeTableId()));
    copy->setTextStyle(bring(copy->textStyle(), drawing->textStyleTableId()));
  }
  return append(self, std::move(copy));
}

// A setter with the arguments for it.
template <auto Set>
struct Step {
  typename SignatureOf<Set>::Arguments arguments;
};
template <auto Set>
bool take(Args& args, Step<Set>& step) {
  return takeAll(args, step.arguments);
}

// A new entity goes through the setters in their order. Whatever they say, it joins the block.
template <class Entity, auto... Setters>
KyDbObjectId addNew(KyDbBlockTableRecord& self, Step<Setters>... steps) {
  auto entity = std::make_unique<Entity>();
  (perform<Setters, typename SignatureOf<Setters>::Result>(steps.arguments, *entity), ...);
  return append(self, std::move(entity));
}
template <class Entity, auto... Setters>
constexpr auto add = method<addNew<Entity, Setters...>>;

constexpr auto addLine = add<KyDbLine, &KyDbLine::setStartPoint, &KyDbLine::setEndPoint>;
template <auto... Angles>
constexpr auto addEllipse = add<KyDbEllipse, &KyDbEllipse::setCenter, &KyDbEllipse::setMajorAxis,
                                &KyDbEllipse::setRadiusRatio, Angles...>;

// Counter-clockwise from the first point to the second, clockwise for a negative angle. Where there is no
// such arc, it stays as it was.
void setIncludedAngle(KyDbArc& arc, KyGePoint3d start, KyGePoint3d end, double angle) {
  if (!(std::abs(angle) < kgeTurn)) return;
  const KyGeVector3d chord = end - start;
  const KyGeVector3d sagitta = KyGeVector3d(chord.y, -chord.x, 0) / 2 * std::tan(angle / 4);
  arc.computeArc(start, start + chord / 2 + sagitta, end);
}

template <class Linear, auto... More>
constexpr auto addLinear =
    add<Linear, &Linear::setXLine1Point, &Linear::setXLine2Point, &Linear::setDimLinePoint, More...>;
using Angular = KyDb3PointAngularDimension;
using Diametric = KyDbDiametricDimension;
using Radial = KyDbRadialDimension;

constexpr MethodRow blockMethods[] = {
    {"getBoundingBox", method<[](const KyDbBlockTableRecord& self) { return cornersOf(self, true); }>},
    {"addArc", nothing},
    {"addArc2", add<KyDbArc, &KyDbArc::computeArc>},
    {"addArc3", add<KyDbArc, setIncludedAngle>},
    {"addCircle", add<KyDbCircle, &KyDbCircle::setCenter, &KyDbCircle::setRadius>},
    {"addCustomObject", nothing},
    {"addDimAligned", addLinear<KyDbAlignedDimension>},
    {"addDimAngular", add<Angular, &Angular::setArcPoint, &Angular::setXLine1Point, &Angular::setXLine2Point,
                          &Angular::setDimensionText>},
    {"addDimDiametric",
     add<Diametric, &Diametric::setChordPoint, &Diametric::setFarChordPoint, &Diametric::setLeaderLength>},
    {"addDimRadial", add<Radial, &Radial::setCenter, &Radial::setChordPoint, &Radial::setLeaderLength>},
    {"addDimRotated", addLinear<KyDbRotatedDimension, &KyDbRotatedDimension::setRotation>},
    {"addEllipse", addEllipse<>},
    {"addEllipseArc", addEllipse<&KyDbEllipse::setStartAngle, &KyDbEllipse::setEndAngle>},
    {"addEntity", method<addEntity>},
    {"addHatch", add<KyDbHatch,
                     [](KyDbHatch& hatch, int32_t type, QvStringA name) {
                       hatch.setPattern(static_cast<KyDbHatch::HatchPatternType>(type), name.c_str());
                     }>},
    {"addImageMark", function<[] { return 0; }>},
    {"addLine", addLine},
    {"addLines", nothing},
    {"addMText", add<KyDbMText, &KyDbMText::setLocation, &KyDbMText::setContents, &KyDbMText::setWidth>},
    {"addPolyline", nothing},
    {"addPolyline2", nothing},
    {"addRay", addLine},
    {"addSpline", nothing},
    {"addText", add<KyDbText, setLettering,
                    [](KyDbText& text, double degrees, TextHorizontalMode horizontal,
                       TextVerticalMode vertical) { setTurnAndModes(text, degrees, horizontal, vertical); }>},
    {"addXline", add<KyDbLine,
                     [](KyDbLine& line, KyGePoint3d base, KyGeVector3d direction) {
                       line.setStartPoint(base);
                       line.setEndPoint(base + direction);
                     }>},
    {"getAllEntity", method<[](const KyDbBlockTableRecord& self) {
       std::vector<KyDbObjectId> entities;
       for (const QvIdRecord* each = self.blockImp()->firstEntity(); each; each = each->next) {
         if (!each->has(QvIdRecord::kErased)) entities.emplace_back(each);
       }
       return entities;
     }>},
};
constexpr AccessorRow blockAccessors[] = {
    property<&KyDbBlockTableRecord::origin, &KyDbBlockTableRecord::setOrigin>("origin"),
};

const Definition block{
    "BlockTableRecord",
    {.methods = blockMethods, .accessors = blockAccessors, .engineClass = KyDbBlockTableRecord::desc}};

}  // namespace
}  // namespace js
