'use strict';
// Turns a square about one of its corners and says how far its opposite corner has moved.
const { Matrix, Point, getVersionInformation } = require('Qv2DNode');

const corner = new Point(10, 10, 0);
const opposite = new Point(14, 14, 0);

const turn = new Matrix();
turn.rotation(Math.PI / 6, [0, 0, 1], corner);
const turned = new Point(opposite.x, opposite.y, 0);
turned.transformBy(turn);

console.log('engine', JSON.parse(getVersionInformation()).virsion);
console.log(`(${opposite.x}, ${opposite.y}) moved to (${turned.x.toFixed(3)}, ${turned.y.toFixed(3)})`);
console.log('which is', opposite.distanceTo(turned).toFixed(3), 'away');
