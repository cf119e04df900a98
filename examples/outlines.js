'use strict';
// Draws the outline of a bracket with arcs, offsets, splits, trims, extends and joins, and prints lengths and areas:
// ./run examples/outlines.js
const { Draw, Line, Polyline } = require('Qv2DNode');

// A bulge is the tangent of a quarter of an arc's angle; positive arcs turn left.
const quarter = Math.tan(Math.PI / 8);
const outline = new Polyline();
for (const [x, y, bulge = 0] of [
  [0, 0], [40, 0], [40, 7, -quarter], [45, 12], [65, 12, -quarter], [70, 7], [70, 0], [90, 0, 1],
  [90, 40], [70, 40], [70, 33, -quarter], [65, 28], [45, 28, -quarter], [40, 33], [40, 40], [0, 40],
]) {
  outline.addVertexAt([x, y], bulge, 0, 0);
}
outline.isClosed = true;

const draw = new Draw();
const space = draw.currentDatabase().modelSpace();
const lengthOf = (curve) => curve.getDistAtParam(curve.getEndParam());

// Offsets and pieces belong to no drawing; a block takes a copy.
function add(name, curve, hasArea) {
  space.addEntity(curve);
  const area = hasArea ? `area ${curve.getArea().toFixed(2)}` : '';
  console.log(name.padEnd(14), `length ${lengthOf(curve).toFixed(2)}`.padEnd(15), area);
}
add('the bracket', outline, true);

// The point tells the side. Nine units inwards nothing is left of the neck, and two outlines remain.
for (const [distance, side, way] of [[3, [-1, 20], 'outwards'], [3, [1, 20], 'inwards'], [9, [1, 20], 'inwards']]) {
  for (const offset of outline.getOffsetCurvesEx(distance, side)) add(`${distance} ${way}`, offset, true);
}

const thirds = [1, 2].map((step) => outline.getParamAtDist((lengthOf(outline) * step) / 3));
const pieces = outline.splitCurvesByParams(thirds);
pieces.forEach((piece, index) => add(`piece ${index + 1}`, piece, false));

// Joined, each piece begins at the last vertex of the one before.
const joined = new Polyline();
for (const piece of pieces) {
  if (joined.numVerts) joined.removeVertexAt(joined.numVerts - 1);
  for (let i = 0; i < piece.numVerts; ++i) joined.addVertexAt(piece.getPointAt(i), piece.getBulgeAt(i), 0, 0);
}
add('joined', joined, false);

// Trimmed, an axis keeps what lies between its crossings with the outline.
const axis = new Line([-10, 20], [130, 20]);
const crossings = axis.intersectWith(outline, 0).map((point) => axis.getParamAtPoint(point));
add('trimmed', axis.splitCurvesByParams(crossings)[1], false);

// Extended, a rib reaches the outline above it. 1 lets the rib grow, but not the outline.
const rib = new Line([20, 20], [20, 30]);
rib.endPoint = rib.intersectWith(outline, 1).find((point) => point.y > 30);
add('extended', rib, false);
