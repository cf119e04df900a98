/*
 * Lets scripts add entities to a block and ask for its extents and contents. Most rows go through
 * `add`: the script's arguments are fed to a new entity's setters in order, and `append` hands the
 * entity to the block and answers with its id. Copies and images take `appendWithAll` instead,
 * which also calls `qvBringAlong` once the block has accepted the entity. Rows whose work takes
 * the block by plain reference open it for writing, so `method` turns away coordinates that are
 * NaN or infinite before an entity is made.
 */
#include <cmath>

#include "bindings/entity_rows.h"
#include "bindings/extents.h"
#include "bindings/object_wrapper.h"
#include "bindings/text_members.h"
#include "database/drawing/drawing_copy.h"
#include "database/runtime/globals.h"
#include "database/tables/block_record.h"
#include "dimension/angular.h"
#include "dimension/linear.h"
#include "dimension/radial.h"
#include "entities/blocks/block_reference.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/figures/point.h"
#include "entities/figures/solid.h"
#include "entities/hatches/hatch.h"
#include "entities/pictures/raster_image.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"
#include "services/object_names.h"

// "BlockTableRecord": a block, through which scripts add entities to a drawing.
namespace js {
namespace {

// Null, and the entity deleted, when the block refuses it.
KyDbObjectId append(KyDbBlockTableRecord& self, std::unique_ptr<KyDbEntity> entity) {
  // The holder owns the entity from here on, and the id is read while it still holds it. The
  // status of appending is not looked at: a refused entity has no id, so the script gets the null
  // one.
  const KyDbObjectPointerBase<KyDbEntity> held(entity.release());
  self.appendAcDbEntity(held.object());
  return held->objectId();
}

// The same for one that may refer to other drawings, or is a clone of `original`.
KyDbObjectId appendWithAll(KyDbBlockTableRecord& self, std::unique_ptr<KyDbEntity> entity,
                           const KyDbEntity* original = nullptr) {
  // Unlike in `append`, the pointer may be null here, because `addEntity` passes on the result of
  // a cast.
  const KyDbObjectPointerBase<KyDbEntity> held(entity.release());
  if (held && self.appendAcDbEntity(held.object()) == Kyad::eOk) qvBringAlong(*held, original);
  return held ? held->objectId() : KyDbObjectId();
}

// A copy of any entity. One that stands in a drawing lacks no setting, whatever it has left open.
KyDbObjectId addEntity(KyDbBlockTableRecord& self, QvJSObject* source) {
  // The source stays open until the function returns, since `appendWithAll` hands it on as the
  // original of the clone.
  const Opened<KyDbEntity> entity(source, Open::read);
  if (!entity) return {};
  // True for an entity that is in no drawing yet, false for one that is. It has to be set before
  // the next line, where the appending happens.
  const Scoped takesSettings(getArxData().defaultsOnAdd, entity->isNewObject());
  return appendWithAll(self, std::unique_ptr<KyDbEntity>(KyDbEntity::cast(entity->clone())), &*entity);
}

// `u` and `v` are the edges of the picture from `origin`, so they carry its size and its turn
// together.
KyDbObjectId addImage(KyDbBlockTableRecord& self, KyGePoint3d origin, KyGeVector3d u, KyGeVector3d v,
                      KyDbObjectId definition) {
  auto image = std::make_unique<KyDbRasterImage>();
  image->setOrientation(origin, u, v);
  image->setImageDefId(definition);
  return appendWithAll(self, std::move(image));
}

// With size 5 the edges are (5, 0, 0) and (0, 5, 0): a square parallel to the XY plane, unturned.
KyDbObjectId addSquareImage(KyDbBlockTableRecord& self, KyGePoint3d origin, double size,
                            KyDbObjectId definition) {
  return addImage(self, origin, {size, 0, 0}, {0, size, 0}, definition);
}

// The name is looked up in the drawing that this block belongs to. The answer is the null id when
// the block is in no drawing or the name is unknown.
KyDbObjectId insertBlock(KyDbBlockTableRecord& self, KyGePoint3d position, QvStringA name, double scale,
                         double rotation) {
  if (!self.database()) return {};
  const KyDbObjectId block = KrxDbgUtils::getSymbolTableRecordId(self.database()->blockTableId(), name);
  // A block that contained a reference to itself would nest without end.
  if (block.isNull() || block == self.objectId()) return {};
  auto reference = std::make_unique<KyDbBlockReference>(position, block);
  // One factor serves the three axes.
  reference->setScaleFactors(KyGeScale3d(scale));
  reference->setRotation(rotation);
  return append(self, std::move(reference));
}

// Closing takes the position from the alignment point.
void describeAttribute(KyDbAttributeDefinition& definition, double height, QvStringA prompt, QvStringA tag,
                       QvStringA text, KyGePoint3d position) {
  // The order of the parameters after the definition is the order of the script's arguments to
  // "addAttributeDef".
  definition.setHeight(height);
  definition.setPrompt(prompt.c_str());
  definition.setTag(tag.c_str());
  definition.setTextString(text);
  definition.setPosition(position);
  definition.setAlignmentPoint(position);
}

// The index is a template argument so that each corner is a setter of its own that takes one
// point; "addSolid" lists four of them and so reads four points.
template <uint16_t Index>
void setCorner(KyDbSolid& solid, KyGePoint3d corner) {
  solid.setPointAt(Index, corner);
}

// Whatever the setters say, the entity joins the block.
template <class Entity, auto... Setters>
KyDbObjectId addNew(KyDbBlockTableRecord& self, Step<Setters>... steps) {
  // The steps run in the order of `Setters`, which is also the order of the script's arguments:
  // "addCircle" takes the centre first, then the radius.
  return append(self, makeThrough<Entity>(steps...));
}
// Turns an entity class and its setters into a callback for a row. A setter may be a member
// function of the engine, a function of this file or a lambda that takes several arguments at
// once.
template <class Entity, auto... Setters>
constexpr auto add = method<addNew<Entity, Setters...>>;

// Serves "addRay" too, which therefore makes a finite line between its two points.
constexpr auto addLine = add<KyDbLine, &KyDbLine::setStartPoint, &KyDbLine::setEndPoint>;
// Without `Angles` the ellipse keeps the range it begins with; "addEllipseArc" passes the setters
// of the start and end angle, read after the ratio.
template <auto... Angles>
constexpr auto addEllipse = add<KyDbEllipse, &KyDbEllipse::setCenter, &KyDbEllipse::setMajorAxis,
                                &KyDbEllipse::setRadiusRatio, Angles...>;

// Counter-clockwise from the first point to the second, clockwise for a negative angle. Where there is no
// such arc, it stays as it was.
void setIncludedAngle(KyDbArc& arc, KyGePoint3d start, KyGePoint3d end, double angle) {
  // Written as a negation so that NaN is turned away as well: comparing it gives false. A full
  // turn has no single arc through two different points, and the tangent below would grow without
  // bound.
  if (!(std::abs(angle) < kgeTurn)) return;
  const KyGeVector3d chord = end - start;
  // Leads from the middle of the chord to the middle of the arc; its length is half the chord
  // times tan(angle / 4). From (0, 0) to (2, 0) with angle pi it is (0, -1), so the arc passes (1,
  // -1), counter-clockwise. With -pi it is (0, 1), and the arc passes (1, 1). An angle of 0 puts
  // the three points on one line.
  const KyGeVector3d sagitta = KyGeVector3d(chord.y, -chord.x, 0) / 2 * std::tan(angle / 4);
  arc.computeArc(start, start + chord / 2 + sagitta, end);
}

// What is in `More` is read after the three points, so "addDimRotated" takes its rotation as the
// fourth argument.
template <class Linear, auto... More>
constexpr auto addLinear =
    add<Linear, &Linear::setXLine1Point, &Linear::setXLine2Point, &Linear::setDimLinePoint, More...>;
using Angular = KyDb3PointAngularDimension;
using Diametric = KyDbDiametricDimension;
using Radial = KyDbRadialDimension;

// Rows with `nothing` keep the method callable: the script gets undefined and the block stays
// unchanged. "getBoundingBox" and "getAllEntity" take the block as const and so open it just for
// reading.
constexpr MethodRow blockMethods[] = {
    {"getBoundingBox", method<[](const KyDbBlockTableRecord& self) { return cornersOf(self, true); }>},
    {"addArc", nothing},
    {"addArc2", add<KyDbArc, &KyDbArc::computeArc>},
    {"addArc3", add<KyDbArc, setIncludedAngle>},
    {"addAttributeDef", add<KyDbAttributeDefinition, describeAttribute>},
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
                       // Sets the pattern alone; this row gives the hatch no boundary.
                       hatch.setPattern(static_cast<KyDbHatch::HatchPatternType>(type), name.c_str());
                     }>},
    {"addImage", method<addImage>},
    {"addImage2", method<addSquareImage>},
    {"addImageMark", function<[] { return 0; }>},
    {"addLine", addLine},
    {"addLines", nothing},
    {"addMText", add<KyDbMText, &KyDbMText::setLocation, &KyDbMText::setContents, &KyDbMText::setWidth>},
    {"addPoint", add<KyDbPoint, &KyDbPoint::setPosition>},
    {"addPolyline", nothing},
    {"addPolyline2", nothing},
    {"addRay", addLine},
    {"addSolid", add<KyDbSolid, setCorner<0>, setCorner<1>, setCorner<2>, setCorner<3>>},
    {"addSpline", nothing},
    {"addText", add<KyDbText, setLettering,
                    [](KyDbText& text, double degrees, TextHorizontalMode horizontal,
                       TextVerticalMode vertical) { setTurnAndModes(text, degrees, horizontal, vertical); }>},
    {"addXline", add<KyDbLine,
                     [](KyDbLine& line, KyGePoint3d base, KyGeVector3d direction) {
                       // The line is finite, as long as `direction`: base (1, 1, 0) with direction
                       // (3, 0, 0) ends at (4, 1, 0).
                       line.setStartPoint(base);
                       line.setEndPoint(base + direction);
                     }>},
    {"insertBlock", method<insertBlock>},
    {"getAllEntity", method<[](const KyDbBlockTableRecord& self) { return self.blockImp()->entityIds(); }>},
};
// Reading opens the block for reading, assigning opens it for writing; an origin with a coordinate
// that is not finite is ignored.
constexpr AccessorRow blockAccessors[] = {
    property<&KyDbBlockTableRecord::origin, &KyDbBlockTableRecord::setOrigin>("origin"),
};

// Its constructor enters it in the class table while the add-on loads, so nothing here has to be
// called.
const Definition block{
    "BlockTableRecord",
    {.methods = blockMethods, .accessors = blockAccessors, .engineClass = KyDbBlockTableRecord::desc}};

}  // namespace
}  // namespace js
