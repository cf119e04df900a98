'use strict';
// Draws a small plan with every command of "Draw", saves it, opens it again and says what it holds.
// ./run examples/floor_plan.js [FILE.qvweb]
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const { BackstageConvert, Circle, Draw } = require('Qv2DNode');

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'plan-'));
const file = process.argv[2] || path.join(folder, 'plan.qvweb');
const files = new BackstageConvert();
const draw = new Draw();

function useLayer(name, colorIndex) {
  draw.setColor(colorIndex);
  draw.addLayer(name);
  draw.setLayer(name);
}
function trace(points) {
  draw.pathMoveTo(points[0]);
  for (const point of points.slice(1)) draw.pathLineTo(point);
}
const box = (x1, y1, x2, y2) => [[x1, y1], [x2, y1], [x2, y2], [x1, y2]];

// A door is a drawing of its own, which the plan takes in as a block.
const doorFile = path.join(folder, 'door.qvweb');
draw.drawLine(0, 0, 0, 9);
draw.drawArc(0, 0, 9, 0, Math.PI / 2);
files.writeFile(doorFile);
files.openFile('');
draw.InsertBlock(doorFile, 'door');

draw.addTextStyle('notes', 'txt.shx', 'hztxt.shx', 0.8);
draw.setTextStyle('notes');
draw.addLinetype('DASHED', '2 -1');
draw.addLinetypeEx('HOT WATER', '12 -1 ("T=HW" "S=2" "X=-4" "Y=-1" "L=-5")', 'notes');
draw.addPatternDefinition('MASONRY', '((45 0 0 0 1.5))');

useLayer('walls', 7);
for (const outline of [box(0, 0, 100, 60), box(3, 3, 97, 57)]) {
  trace(outline);
  draw.pathMakeClosed();
  draw.drawPathToPolyline();
}
trace(box(3, 3, 97, 57));
draw.pathMakeExclude();
trace(box(0, 0, 100, 60));
draw.drawPathToHatch('MASONRY', 1);
draw.drawBlockReference([20, 3], 'door', 1, 0);

useLayer('furniture', 3);
draw.drawCircle(70, 35, 8);
draw.drawEntity(new Circle(70, 21, 3));
draw.drawEllipse([25, 40], 10, 0, 0.5);
draw.drawEllipseArc([25, 40], [13, 0], 0.6, 0, Math.PI);
draw.drawPoint(70, 35);
trace([[40, 10], [46, 18], [52, 12], [58, 20]]);
draw.drawPathToSpline();
// These two begin empty.
const shelf = draw.objectIdToObject(draw.drawPolyline());
for (const corner of [[85, 57], [85, 50], [97, 50]]) shelf.addVertexAt(corner);
draw.erase(draw.drawSpline());
const picture = draw.objectIdToObject(draw.drawImage([6, 18], 8, 6, 0, 'view.png'));
draw.drawImage2([6, 26], 6, picture.imageDefId);

useLayer('pipes', 1);
draw.setLinetype('HOT WATER');
draw.drawLine(3, 53, 85, 53);
draw.setLinetype('DASHED');
draw.drawLine(90, 50, 90, 3);
draw.setLinetype('');

useLayer('notes', 2);
draw.drawText([42, 44], 'Living room', 3);
draw.drawMText([104, 58], 'Ground floor\\PAll sizes in decimetres', 2.5, 30, 0, 1);
const width = draw.objectIdToObject(draw.drawDimAligned([0, 0], [100, 0], [50, -8]));
const DIMSCALE = 40; // the size of texts, arrowheads and gaps, for all dimensions of the style
const style = draw.objectIdToObject(width.getDimensionStyle());
style.name = 'Floor plan'; // one of its own, by which the dimensions go in other drawings too
style.setDimVarDouble(DIMSCALE, 20);
draw.drawDimRotated([0, 0], [0, 60], [-8, 30], Math.PI / 2);
draw.drawDimRadial([70, 35], [78, 35], 4);
draw.drawDimDiametric([67, 21], [73, 21], 4);
draw.drawDimAngular([12, 12], [20, 0], [0, 20], '');

if (!files.writeFile(file) || !files.openFile(file)) throw new Error(`${file} did not come back`);
const counts = {};
for (const id of draw.currentDatabase().modelSpace().getAllEntity().reverse()) {
  const { layer, objtype } = draw.objectIdToObject(id);
  counts[layer] ??= {};
  counts[layer][objtype] = (counts[layer][objtype] ?? 0) + 1;
}
console.log(counts);
console.log('bounds:', draw.getDatabaseBound().map(Math.round).join(' '));
fs.rmSync(folder, { recursive: true });
