'use strict';
// A sheet with every kind of entity that a script can make. The file and the picture that it names are left for you
// in the current folder: ./run examples/sheet.js [FILE]
const fs = require('node:fs');
const path = require('node:path');
const qv = require('Qv2DNode');

const draw = new qv.Draw();
const objectOf = (id) => draw.objectIdToObject(id);
const add = (entity) => objectOf(draw.drawEntity(entity));
const box = (x1, y1, x2, y2) => [[x1, y1], [x2, y1], [x2, y2], [x1, y2]];
const polar = ([x, y], radius, angle) => [x + radius * Math.cos(angle), y + radius * Math.sin(angle)];

// What follows stands on this layer and takes its colour and linetype.
function onLayer(name, color, linetype = '') {
  draw.setColor(color);
  draw.setLinetype(linetype);
  draw.addLayer(name);
  draw.setLayer(name);
  draw.setColor(256);
  draw.setLinetype('');
}

// A third number is the bulge of the segment that begins at the point.
function trace(corners) {
  corners.forEach(([x, y, bulge = 0], index) => draw[index ? 'pathLineToEx' : 'pathMoveToEx']([x, y], 0, 0, bulge));
  draw.pathMakeClosed();
}

function outline(corners) {
  trace(corners);
  return objectOf(draw.drawPathToPolyline());
}

// Makes a block of what `fill` adds to a drawing of its own.
function defineBlock(drawing, name, fill) {
  const part = new qv.Database();
  fill(part.modelSpace(), part);
  drawing.insert(name, part);
  part.free();
}

// `values` has the text of each attribute under its tag.
function place(name, position, degrees, values) {
  const reference = objectOf(draw.drawBlockReference(position, name, 1, degrees));
  reference.createAttribute();
  for (let i = 0; i < reference.attributeCount; ++i) {
    const attribute = reference.attributeItem(i);
    Object.assign(attribute, { textString: values[attribute.tag], isInvisible: false });
  }
}

function drawFlange() {
  const center = [75, 135];
  onLayer('outline', 7);
  for (const radius of [45, 26, 15]) draw.drawCircle(center, radius);
  for (let i = 0; i < 6; ++i) draw.drawBlockReference(polar(center, 36, i * Math.PI / 3), 'bolt', 1, i * 60);

  // The section, above and below the bore.
  const halves = [1, -1].map((side) => [[165, 15], [205, 15], [205, 26], [183, 26, -0.414 * side], [179, 30], [179, 45], [165, 45]]
    .map(([x, y, bulge]) => [x, 135 + side * y, bulge]));
  halves.forEach(outline);
  for (const x of [165, 205]) draw.drawLine([x, 120], [x, 150]);
  onLayer('sections', 8);
  for (const half of halves) {
    trace(half);
    draw.drawPathToHatch('STEEL', 1);
  }

  onLayer('axes', 1, 'CENTER');
  draw.drawLine([24, 135], [215, 135]);
  draw.drawLine([75, 84], [75, 186]);
  draw.drawArc(center, 36, 0.2, 2 * Math.PI - 0.2);
  draw.drawPoint(...center);
}

// Sets the sizes of the current dimension style, and answers its id. Only a dimension leads to it.
function setDimensionStyle() {
  const [DIMSCALE, DIMDEC, DIMDSEP] = [40, 271, 278];
  const dimension = objectOf(draw.drawDimAligned([0, 0], [1, 0], [0, 1]));
  const style = objectOf(dimension.getDimensionStyle());
  dimension.erase();
  style.name = 'sheet'; // in another drawing "Standard" has other sizes
  style.setDimVarDouble(DIMSCALE, 30);
  style.setDimVarInt(DIMDEC, 0);
  style.setDimVarInt(DIMDSEP, '.'.charCodeAt(0));
  return style.objectID;
}

function drawDimensions() {
  const style = setDimensionStyle();
  onLayer('dimensions', 4);
  draw.drawDimRotated([165, 90], [205, 109], [185, 81], 0);
  draw.drawDimAligned([165, 90], [165, 180], [150, 135]);
  objectOf(draw.drawDimRadial([75, 135], [30, 135], 0)).setTextPosition([30, 168]);
  const bore = objectOf(draw.drawDimDiametric([90, 135], [60, 135], 0));
  bore.setTextPosition([122, 105]);
  bore.dimensionText = '<> H7';
  add(new qv.ThreePtAngularDimension([75, 135], [111, 135], polar([75, 135], 36, Math.PI / 3), polar([75, 135], 55, 0.5)));
  add(new qv.TwoLineAngularDimension([232, 150], [262, 150], [232, 150], [255, 173], [262, 162]));

  // These three show a block only when they are given one.
  add(new qv.OrdinateDimension(true, [205, 161], [205, 175], '', style));
  add(new qv.ArcDimension([75, 135], [120, 135], [75, 180], [112, 172]));
  add(new qv.RadiaDimensionLarge([75, 135], [120, 135], [90, 140], [100, 138], 0.7));
}

function drawPipework() {
  onLayer('outline');
  draw.drawLine([232, 150], [262, 150]);
  draw.drawLine([232, 150], [255, 173]);
  draw.drawEllipse([250, 115], 18, 0, 0.45);
  draw.drawEllipseArc([250, 105], [18, 0], 0.45, Math.PI, 2 * Math.PI);
  for (const x of [232, 268]) draw.drawLine([x, 105], [x, 115]);

  onLayer('hot water', 6, 'HOT WATER');
  for (const [from, to] of [[20, 62], [78, 122]]) draw.drawLine([from, 55], [to, 55]);
  onLayer('fittings', 3);
  place('valve', [70, 55], 0, { NUMBER: 'V-1' });
  place('valve', [130, 55], 0, { NUMBER: '阀门-2' });
  [[138, 55], [148, 60], [150, 42], [120, 32], [90, 38]].forEach((point, i) => draw[i ? 'pathLineTo' : 'pathMoveTo'](point));
  draw.drawPathToSpline();

  // A filled ring: the first loop is its hole.
  const circle = (radius) => [0, 1, 2, 3].map((i) => [...polar([75, 28], radius, i * Math.PI / 2), Math.tan(Math.PI / 8)]);
  trace(circle(4));
  draw.pathMakeExclude();
  trace(circle(9));
  draw.drawPathToHatch('SOLID', 1);

  // An arrow, by the widths of its segments.
  const arrow = objectOf(draw.drawPolyline());
  for (const vertex of [[[24, 30], 0, 1, 1], [[48, 30], 0, 5, 0], [[60, 30], 0, 0, 0]]) arrow.addVertexAt(...vertex);
}

function drawFrame(picture) {
  onLayer('frame', 7);
  outline(box(5, 5, 292, 205)).constantWidth = 0.7;
  place('title', [182, 5], 0, { PART: 'Flange DN 30', NAME: '法兰盘' });
  draw.drawImage([266, 9], 22, 22, 0, picture);
  onLayer('notes', 2);
  draw.drawText([12, 194], 'Weld neck flange  对焊法兰', 5);
  draw.drawMText([182, 70], '{\\LNotes}\\P1. Sizes in mm, %%p0.2 unless stated.\\P2. Thread G{\\A1;\\H0.7x;\\S1/2;}, 未注圆角 R4.', 3.5, 105, 0, 1);
}

// Into the current drawing. `picture` is the path of a file that it makes.
function drawSheet(picture) {
  fs.writeFileSync(picture, Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'));
  const drawing = draw.currentDatabase();
  draw.addTextStyle('narrow', 'simplex.shx', 'hztxt.shx', 0.9);
  draw.setTextStyle('narrow');
  draw.addLinetype('CENTER', '12 -5 4 -5');
  draw.addLinetypeEx('HOT WATER', '14 -1 ("T=HW" "S=1" "X=-7" "Y=-1.5" "L=-7")', 'narrow');
  draw.addPatternDefinition('STEEL', '((45 0 0 0 2))');

  const bolt = (block) => {
    block.addCircle([0, 0], 2.5);
    for (let i = 0; i < 6; ++i) block.addLine(polar([0, 0], 5, i * Math.PI / 3), polar([0, 0], 5, (i + 1) * Math.PI / 3));
  };
  defineBlock(drawing, 'bolt', bolt);
  defineBlock(drawing, 'valve', (block, part) => {
    defineBlock(part, 'bolt', bolt);
    block.insertBlock([0, 10], 'bolt', 0.6, 0);
    block.addLine([0, 0], [0, 7]);
    for (const x of [-8, 8]) block.addSolid([x, -4], [x, 4], [0, 0], [0, 0]);
    block.addAttributeDef(3, 'Which valve?', 'NUMBER', 'V-0', [-5, -10]);
  });
  defineBlock(drawing, 'title', (block) => {
    for (const [from, to] of [[[0, 0], [0, 30]], [[0, 30], [110, 30]], [[80, 0], [80, 30]], [[0, 15], [80, 15]]]) block.addLine(from, to);
    block.addAttributeDef(5, 'Which part?', 'PART', '', [4, 20]);
    block.addAttributeDef(6, '名称?', 'NAME', '', [4, 4]);
  });

  drawFlange();
  drawPipework();
  drawDimensions();
  drawFrame(picture);
}

module.exports = { drawSheet, setDimensionStyle };

if (require.main === module) {
  const file = path.resolve(process.argv[2] ?? 'sheet.qvweb');
  drawSheet(`${file}.png`);
  if (!new qv.BackstageConvert().writeFile(file)) throw new Error(`saving failed; the log in ${qv.getTempPath()}QvNode says why`);
  console.log(`${file} holds ${draw.currentDatabase().modelSpace().getAllEntity().length} entities`);
}
