'use strict';
// Writes a title and a few formatted notes, measures both, and draws a frame around them. The file is left for you
// in the current folder: ./run examples/text.js [FILE]
const { BackstageConvert, Draw } = require('Qv2DNode');

const file = process.argv[2] ?? 'text.qvweb';
const draw = new Draw();
const sheet = draw.currentDatabase().modelSpace();

// Height 5, not turned, centred over its point.
const title = draw.objectIdToObject(sheet.addText([40, 4], 'Flange 法兰 %%c80', 5, 0, 1, 0));

// Lines are broken at a width of 80. Each note hangs from its number.
const notes = draw.objectIdToObject(sheet.addMText([0, 0], [
  '\\pi-6,l6;1.\tDrill {\\Lfour} holes %%c8{\\H0.6x;\\S+0.1^-0.0;} at 45%%d to the axes, and chamfer both sides.',
  '2.\tThread G\\S1#2; as {\\C1;marked}. Сталь, Ra 1.6 µm.',
].join('\\P'), 80));
notes.textHeight = 2.5;

const boxes = [title, notes].map((text) => text.getGeomExtents());
console.table(boxes.map(([min, max], i) => ({
  text: ['title', 'notes'][i], width: Number((max.x - min.x).toFixed(2)), height: Number((max.y - min.y).toFixed(2)),
})));
console.log('The notes are drawn in these pieces:', notes.getAllText().filter(Boolean));

const around = (axis) => boxes.flat().map((corner) => corner[axis]);
const [left, right] = [Math.min(...around('x')) - 3, Math.max(...around('x')) + 3];
const [bottom, top] = [Math.min(...around('y')) - 3, Math.max(...around('y')) + 3];
const corners = [[left, bottom], [right, bottom], [right, top], [left, top]];
corners.forEach((corner, i) => sheet.addLine(corner, corners[(i + 1) % 4]));

if (!new BackstageConvert().writeFile(file)) throw new Error(`saving ${file} failed`);
