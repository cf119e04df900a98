/*
 * Draws the arrowheads of dimensions, and makes the blocks of the built-in ones where a drawing
 * lacks them. A table of shapes of size 1 is built once and searched by name; a shape found there
 * becomes a block, which dimensions then insert scaled and turned. ensureArrowBlocks settles which
 * block, if there is one, stands at each end, and drawArrowhead takes such an answer and adds a
 * block reference, a tick or a filled triangle. The block must therefore be there before the
 * arrowhead is drawn.
 */
#include "dimension/layout/arrowheads.h"

#include <algorithm>
#include <vector>

#include "database/tables/object_names.h"
#include "dimension/layout/block_ownership.h"
#include "foundation/numbers.h"

namespace QvDim {

namespace {

// A sixth as the pictures of dimensions have always had it, with these digits only.
constexpr double kSixth = 0.1666666666667;

// A built-in arrowhead of size 1. Its entities come in the order of these members.
struct Shape {
  // In capitals, because findShape folds only the name that it looks for.
  const char* name;
  std::vector<Segment> lines = {};
  // Either empty or four corners, in zigzag order: the last two run the same way as the first two.
  // A triangle repeats its last corner.
  std::vector<KyGePoint3d> solid = {};
  double circleRadius = 0;
  double dotRadius = 0;                 // filled
  // Optional, since 0 is a start too: it means a line from the tip.
  std::optional<double> axisFrom = {};  // where on the X axis the line to -1 starts
  bool isTick = false;
  bool hasLineColor = false;  // the dot has the color of the dimension line, not that of the block
};

// The turn is counter-clockwise around the origin, where the tip lies: at(-1, 0, 45) is about
// (-0.71, -0.71).
KyGePoint3d at(double x, double y, double degrees = 0) {
  return KyGePoint3d(x, y, 0).rotateBy(radiansOf(degrees), KyGeVector3d::kZAxis);
}

// Gives one line fewer than there are points. A closed outline has to repeat its first point at
// the end.
std::vector<Segment> path(const std::vector<KyGePoint3d>& points) {
  std::vector<Segment> lines;
  for (size_t i = 1; i < points.size(); ++i) lines.push_back({points[i - 1], points[i]});
  return lines;
}

std::vector<Shape> makeShapes() {
  const KyGePoint3d tip, low = at(-1, -kSixth), high = at(-1, kSixth);
  const std::vector<Segment> triangle = path({tip, low, high, tip});
  // Each leg has length 1 and leaves the axis by this angle, so the opening is twice as wide:
  // open(45) spans 90 degrees.
  const auto open = [&](double degrees) {
    return std::vector<Segment>{{tip, at(-1, 0, -degrees)}, {tip, at(-1, 0, degrees)}};
  };
  // One half of the curve, as two lines of length 0.25: bend is about (-0.13, -0.22), tail about
  // (-0.34, -0.34). Multiplied by -1 they give the other half, beyond the tip.
  const KyGePoint3d bend = at(-0.25, 0, 60), tail = bend + at(-0.25, 0, 30).asVector();
  return {
      {.name = "_NONE", .isTick = true},
      {.name = "_CLOSED", .lines = triangle, .axisFrom = 0},
      {.name = "_DOT", .dotRadius = 0.5, .axisFrom = -0.5},
      {.name = "_CLOSEDBLANK", .lines = triangle},
      {.name = "_OBLIQUE", .lines = path({at(-0.5, -0.5), at(0.5, 0.5)}), .axisFrom = 0, .isTick = true},
      {.name = "_ARCHTICK",
       .solid = {at(0.5, -0.0625, 45), at(0.5, 0.0625, 45), at(-0.5, -0.0625, 45), at(-0.5, 0.0625, 45)},
       .axisFrom = 0,
       .isTick = true},
      {.name = "_OPEN", .lines = {{tip, low}, {high, tip}}, .axisFrom = 0},
      {.name = "_ORIGIN", .circleRadius = 0.5, .axisFrom = 0},
      {.name = "_OPEN90", .lines = open(45), .axisFrom = 0},
      {.name = "_OPEN30", .lines = open(15), .axisFrom = 0},
      {.name = "_DOTBLANK", .circleRadius = 0.5, .axisFrom = -0.5},
      {.name = "_DOTSMALL", .dotRadius = 0.125, .axisFrom = 0, .hasLineColor = true},
      {.name = "_BOXFILLED",
       .solid = {at(-0.5, 0.5), at(0.5, 0.5), at(-0.5, -0.5), at(0.5, -0.5)},
       .axisFrom = -0.5},
      {.name = "_BOXBLANK",
       .lines = path({at(-0.5, 0.5), at(0.5, 0.5), at(0.5, -0.5), at(-0.5, -0.5), at(-0.5, 0.5)})},
      {.name = "_DATUMFILLED", .solid = {at(0, 0.5), at(0, -0.5), at(-1, 0), at(-1, 0)}},
      {.name = "_DATUMBLANK", .lines = path({at(0, 0.5), at(0, -0.5), at(-1, 0), at(0, 0.5)})},
      {.name = "_INTEGRAL",
       .lines = {{tip, bend}, {bend, tail}, {tip, bend * -1}, {bend * -1, tail * -1}},
       .axisFrom = 0,
       .isTick = true},
  };
}

// The result points into a constant table that lives as long as the program, so it may be kept.
// Null for an empty or unknown name.
const Shape* findShape(const QvStringA& name) {
  static const std::vector<Shape> shapes = makeShapes();
  if (name.empty()) return nullptr;
  const QvStringA capitals = foldDrawingText(name);
  const auto found = std::ranges::find(shapes, capitals.bytes(), &Shape::name);
  return found != shapes.end() ? &*found : nullptr;
}

void drawShape(BlockWriter& block, const Shape& shape, uint16_t lineColor) {
  const Look byBlock;
  for (const Segment& line : shape.lines) block.addLineToBlock(byBlock, line);
  if (!shape.solid.empty()) {
    block.addSolidToBlock(byBlock, {shape.solid[0], shape.solid[1], shape.solid[2], shape.solid[3]});
  }
  if (shape.circleRadius > 0) block.addCircleToBlock(byBlock, {}, shape.circleRadius);
  if (shape.dotRadius > 0) {
    // Two half circles, as wide as the dot's radius.
    const double width = shape.dotRadius, middle = width / 2;
    const PolylineVertex dot[] = {{{-middle, 0}, 1, width, width}, {{middle, 0}, 1, width, width}};
    block.addPolylineToBlock(shape.hasLineColor ? Look{lineColor} : byBlock, dot, true);
  }
  if (shape.axisFrom) block.addLineToBlock(byBlock, {at(*shape.axisFrom, 0), at(-1, 0)});
}

KyDbObjectId findBlock(const QvStringA& name, const BlockWriter& dimension) {
  return KrxDbgUtils::getSymbolTableRecordId(dimension.database().blockTableId(), name);
}

Arrowhead chooseArrowhead(const QvStringA& ownName, const BlockWriter& dimension,
                          const EffectiveVariables& variables) {
  const QvStringA& name = variables.dimsah && !ownName.empty() ? ownName : variables.dimblkName;
  // Without a block and not named, the arrowhead is left to DIMTSZ: drawArrowhead makes it a tick
  // or the filled triangle.
  if (name.empty() || name == "_closefilled") return {};
  // Built-in names come first. Any other is looked up as it is spelled, then folded.
  KyDbObjectId block = createArrowBlock(name, dimension, variables);
  if (block.isNull()) block = findBlock(name, dimension);
  if (block.isNull()) block = findBlock(foldDrawingText(name), dimension);
  // The dimension's own block as its arrowhead would stand in itself.
  if (block == dimension.block().objectId()) block.setNull();
  // Named even when no block was found, which keeps drawArrowhead from putting the filled triangle
  // in its place.
  return {block, true};
}

}  // namespace

KyDbObjectId createArrowBlock(const QvStringA& name, const BlockWriter& dimension,
                              const EffectiveVariables& variables) {
  const Shape* shape = findShape(name);
  if (!shape) return {};
  // A block that the drawing already has is taken as it is, so the variables matter only when one
  // is made.
  if (const KyDbObjectId known = findBlock(shape->name, dimension); !known.isNull()) return known;
  KyDbBlockTableRecord* record = addBlock(dimension.database(), shape->name);
  if (!record) return {};
  BlockWriter block(*record, dimension.layer());
  drawShape(block, *shape, variables.dimclrd.colorIndex());
  return record->objectId();
}

std::array<Arrowhead, 2> ensureArrowBlocks(const BlockWriter& dimension,
                                           const EffectiveVariables& variables) {
  return {chooseArrowhead(variables.dimblk1Name, dimension, variables),
          chooseArrowhead(variables.dimblk2Name, dimension, variables)};
}

void drawArrowhead(BlockWriter& dimension, const Arrowhead& arrowhead, const KyGePoint3d& tip,
                   double direction, Look look, const EffectiveVariables& variables) {
  const double size = variables.scaled(variables.dimasz), tick = variables.scaled(variables.dimtsz);
  const KyGeVector3d ahead = directionOf(direction), left = ahead.perpVector();
  if (!arrowhead.block.isNull()) {
    // The blocks have size 1, so the arrow size is their scale. At size zero nothing is drawn, not
    // even a tick.
    if (!isZero(size)) dimension.addBlockRefToBlock(look, tip, size, direction, arrowhead.block);
  } else if (!isZero(tick)) {
    // The stroke crosses the tip at 45 degrees to the dimension line. With a tick of 1 it is about
    // 2.83 long.
    dimension.addLineToBlock(look, {tip - (ahead + left) * tick, tip + (ahead + left) * tick});
  } else if (!arrowhead.isNamed) {
    const KyGePoint3d base = tip - ahead * size;
    // Half the base: for size 3 the triangle is 3 long and 1 wide.
    const KyGeVector3d half = left * (size * kSixth);
    dimension.addSolidToBlock({look.colorIndex, dimension.currentLineWeight()},
                              {tip, base - half, base + half, base + half});
  }
}

bool isTickArrowBlock(const QvStringA& name) {
  const Shape* shape = findShape(name);
  return shape && shape->isTick;
}

}  // namespace QvDim
