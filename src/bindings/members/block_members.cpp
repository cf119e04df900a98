/*
 * Describes to scripts a block that can be read, given an origin and filled with entities. Most
 * rows that add something go through add, which names an entity type and the setters that
 * configure it, so a new kind of entity usually needs one row and perhaps a small setter. Where a
 * setter of the engine does not fit, a function or lambda that takes the entity first stands in
 * for it.
 */
#include <cmath>

#include "bindings/entity_rows.h"
#include "bindings/extents.h"
#include "bindings/members/text_members.h"
#include "bindings/new_entities.h"
#include "dimension/kinds/linear.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/figures/point.h"
#include "entities/figures/solid.h"
#include "entities/hatches/hatch.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"

// "BlockTableRecord": a block, through which scripts add entities to a drawing.
namespace js {
namespace {

using Block = KyDbBlockTableRecord;

KyDbObjectId insertBlock(Block& self, KyGePoint3d position, QvStringA name, double scale,
                         SizeOrNone rotation) {
  // The name is looked up in the block's own drawing, which need not be the current one. A block
  // without a drawing finds nothing and gets a null id.
  const KyDbObjectId block = findBlockTableRecordId(name, self.database());
  // A block that contained a reference to itself would have no end, so its own name is refused
  // like an unknown one.
  if (block.isNull() || block == self.objectId()) return {};
  return addReference(self, position, block, scale, rotation);
}

// Closing takes the position from the alignment point.
void describeAttribute(KyDbAttributeDefinition& definition, double height, QvStringA prompt, QvStringA tag,
                       QvStringA text, KyGePoint3d position) {
  definition.setHeight(height);
  definition.setPrompt(prompt.c_str());
  definition.setTag(tag.c_str());
  definition.setTextString(text);
  definition.setPosition(position);
  definition.setAlignmentPoint(position);
}

// The index is a template argument, so that each corner becomes a setter of its own that takes
// just a point, as a list of setters needs.
template <uint16_t Index>
void setCorner(KyDbSolid& solid, KyGePoint3d corner) {
  solid.setPointAt(Index, corner);
}

template <class Entity, auto... Setters>
constexpr auto add = addNew<Block, Entity, Setters...>;

constexpr auto addLine = add<KyDbLine, &KyDbLine::setStartPoint, &KyDbLine::setEndPoint>;
// Without further setters this makes a full ellipse; addEllipseArc appends the start and end
// angles.
template <auto... Angles>
constexpr auto addEllipse = add<KyDbEllipse, &KyDbEllipse::setCenter, &KyDbEllipse::setMajorAxis,
                                &KyDbEllipse::setRadiusRatio, Angles...>;

// Counter-clockwise from the first point to the second, clockwise for a negative angle. Where there is no
// such arc, it stays as it was.
void setIncludedAngle(KyDbArc& arc, KyGePoint3d start, KyGePoint3d end, double angle) {
  // Written as a negated comparison so that NaN is turned away too. At a full turn, a quarter of
  // the angle is a right angle, whose tangent has no bound.
  if (!(std::abs(angle) < kgeTurn)) return;
  const KyGeVector3d chord = end - start;
  // The arc's middle lies off the middle of the chord by half the chord's length times the tangent
  // of a quarter of the angle. From (0, 0) to (2, 0) with half a turn the offset is (0, -1), so
  // the arc runs through (1, -1); with minus half a turn it runs through (1, 1). The perpendicular
  // ignores z, so the arc bends in the direction of the xy plane.
  const KyGeVector3d sagitta = KyGeVector3d(chord.y, -chord.x, 0) / 2 * std::tan(angle / 4);
  arc.computeArc(start, start + chord / 2 + sagitta, end);
}

// The measured points and the dimension line are common to both kinds; the rotated one appends its
// rotation.
template <class Linear, auto... More>
constexpr auto addLinear =
    add<Linear, &Linear::setXLine1Point, &Linear::setXLine2Point, &Linear::setDimLinePoint, More...>;

constexpr MethodRow blockMethods[] = {
    {"getBoundingBox", method<[](const Block& self) { return cornersOf(self, true); }>},
    {"addArc", nothing},
    {"addArc2", add<KyDbArc, &KyDbArc::computeArc>},
    {"addArc3", add<KyDbArc, setIncludedAngle>},
    {"addAttributeDef", add<KyDbAttributeDefinition, describeAttribute>},
    {"addCircle", add<KyDbCircle, &KyDbCircle::setCenter, &KyDbCircle::setRadius>},
    {"addCustomObject", nothing},
    {"addDimAligned", addLinear<KyDbAlignedDimension>},
    {"addDimAngular", addAngular<Block>},
    {"addDimDiametric", addDiametric<Block>},
    {"addDimRadial", addRadial<Block>},
    {"addDimRotated", addLinear<KyDbRotatedDimension, setOrNone<&KyDbRotatedDimension::setRotation>>},
    {"addEllipse", addEllipse<>},
    {"addEllipseArc", addEllipse<&KyDbEllipse::setStartAngle, &KyDbEllipse::setEndAngle>},
    {"addEntity", method<addCopy<Block>>},
    {"addHatch", add<KyDbHatch,
                     [](KyDbHatch& hatch, int32_t type, QvStringA name) {
                       hatch.setPattern(static_cast<KyDbHatch::HatchPatternType>(type), name.c_str());
                     }>},
    {"addImage", method<addImage<Block>>},
    {"addImage2", method<addSquareImage<Block>>},
    {"addImageMark", always<0>},
    {"addLine", addLine},
    {"addLines", nothing},
    {"addMText",
     add<KyDbMText, &KyDbMText::setLocation, &KyDbMText::setContents, setOrNone<&KyDbMText::setWidth>>},
    {"addPoint", add<KyDbPoint, &KyDbPoint::setPosition>},
    {"addPolyline", nothing},
    {"addPolyline2", nothing},
    {"addRay", addLine},
    {"addSolid", add<KyDbSolid, setCorner<0>, setCorner<1>, setCorner<2>, setCorner<3>>},
    {"addSpline", nothing},
    {"addText", add<KyDbText, setLettering,
                    [](KyDbText& text, SizeOrNone degrees, TextHorizontalMode horizontal,
                       TextVerticalMode vertical) { setTurnAndModes(text, degrees, horizontal, vertical); }>},
    {"addXline", add<KyDbLine,
                     [](KyDbLine& line, KyGePoint3d base, KyGeVector3d direction) {
                       line.setStartPoint(base);
                       // The line is finite and as long as the direction vector: base (1, 1) with
                       // direction (3, 0) ends at (4, 1).
                       line.setEndPoint(base + direction);
                     }>},
    {"insertBlock", method<insertBlock>},
    {"getAllEntity", method<[](const Block& self) { return self.blockImp()->entityIds(); }>},
};
constexpr AccessorRow blockAccessors[] = {
    property<&Block::origin, &Block::setOrigin>("origin"),
};

// Nothing else can name this constant, as it sits in an unnamed namespace, so it takes effect
// through its construction alone.
const Definition block{"BlockTableRecord",
                       {.methods = blockMethods, .accessors = blockAccessors, .engineClass = Block::desc}};

}  // namespace
}  // namespace js
