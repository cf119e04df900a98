'use strict';
// Draws the outline of a bracket with arcs, offsets it, splits it, and prints lengths and areas:
// ./run examples/outlines.js
const { Draw, Polyline } = require('Qv2DNode');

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
outline.splitCurvesByParams(thirds).forEach((piece, index) => add(`piece ${index + 1}`, piece, false));
