'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const qv = require('Qv2DNode');
const { checkMethods, checkProperties, checkState, plain } = require('./cases.js');

const files = new qv.BackstageConvert();
const objectOf = (id) => new qv.Draw().objectIdToObject(id);
const space = () => new qv.Draw().currentDatabase().modelSpace();
function newDraw() {
  files.openFile('');
  return new qv.Draw();
}
const trace = (draw, points) => points.forEach((point) => draw.pathLineTo(point));
const triangle = [[0, 0], [4, 0], [0, 3]];
const accessorsOf = (object) => Object.getOwnPropertyNames(object);

test('"Draw" has its methods and accessors, and each object its own properties', () => {
  const draw = qv.Draw();
  assert.strictEqual(Object.keys(qv.Draw.prototype).length, 73);
  assert.deepStrictEqual(accessorsOf(draw).sort(),
    ['dimStyle', 'drawColor', 'layer', 'lineWeight', 'lineWidth', 'linetype', 'textStyle']);
  checkProperties(draw, [['lineWeight', 211, 211], ['lineWeight', 'x', 211], ['lineWeight', 26, -3],
    ['drawColor', '#010203', '1,2,3'], ['layer', '墙', '墙'], ['lineWidth', -2, -2], ['dimStyle', 'ISO', 'ISO']]);
  checkMethods(draw, [['setLineWeight', [26], true], ['setLineWeight', ['25'], false], ['setColor', [4, 5, 6], undefined],
    ['setColor', [1, 2], undefined], ['setLinetype', ['none'], true], ['setTextStyle', [], false],
    ['worldCoord2Doc', [10, 20], [0, 0, 0]], ['addDimStyle', [...'abcde'], 0], ['getConvertPath', [], '']]);
  checkState(draw, { lineWeight: 0, drawColor: '4,5,6', linetype: 'none' });
  checkState(new qv.Draw(), { lineWeight: 0, lineWidth: 0, drawColor: '255,255,255', layer: '', dimStyle: '' });
});

test('records are made once, and revived', () => {
  const draw = newDraw();
  const dashed = draw.addLinetype('dashed', '(1, -0.5)');
  checkState(objectOf(dashed), { name: 'dashed', numDashes: 2 });
  draw.setLinetype('dashed');
  draw.setColor(256);
  const layer = draw.addLayer('walls');
  checkState(objectOf(layer), { colorIndex: 7, linetype: 'dashed' });
  checkState(objectOf(draw.addTextStyle('a', 'txt.shx', 'hztxt.shx', 0.5)), { fileName: 'txt.shx', scale: 0.5 });
  for (const factor of [0.05, NaN]) checkState(objectOf(draw.addTextStyle2(`b${factor}`, 'Serif', factor)), { scale: 1 });
  checkMethods(draw, [['addLayer', ['walls'], layer], ['addLayer', [''], 0], ['addLinetype', ['dashed', '9'], dashed],
    ['addLinetype', ['empty', ''], 0], ['addTextStyle', ['c', 'txt.shx', '', 1], 0], ['addLinetypeEx', ['d', '', 'a'], true],
    ['addLinetypeEx', ['d', '1'], false], ['addLinetypeEx', ['hot', '1 ("T=HW" "L=-1")', 'a'], true]]);
  checkState(objectOf(draw.addLinetype('hot', '')), { numDashes: 2 });

  objectOf(layer).erase();
  assert.strictEqual(draw.addLayer('walls'), layer);
  objectOf(layer).erase();
  const live = draw.addLayer('other');
  objectOf(live).name = 'walls';
  assert.strictEqual(draw.addLayer('walls'), live);
});

test('each command draws what its class makes with the same properties', () => {
  const draw = newDraw();
  draw.addLayer('walls');
  draw.addLinetype('dashed', '1 -1');
  const textStyleId = draw.addTextStyle2('notes', 'Serif', 1);
  draw.currentDatabase().insert('door', new qv.Database());
  Object.assign(draw, { layer: 'walls', linetype: 'dashed', textStyle: 'notes', lineWeight: 25, drawColor: 3 });
  const definition = objectOf(draw.drawImage([0, 0], 1, 1, 0, 'view.png')).imageDefId;

  const [a, b, c] = [[1, 2], [7, 3], [4, 9]];
  const door = draw.InsertBlock('', 'door');
  const same = (name, command, ...args) => [command, args, new qv[name](...args)];
  const image = (u, v) => {
    const made = Object.assign(new qv.RasterImage(), { imageDefId: definition });
    made.setOrientation(a, u, v);
    return made;
  };
  // Each row: the command, its arguments, the same by its constructor, and what that leaves to setters.
  for (const [command, args, made, settings] of [
    same('Line', 'drawLine', 0, 0, 10, 5),
    same('Line', 'drawLine'),
    same('Arc', 'drawArc', 1, 2, 3, 0.5, 2),
    same('Circle', 'drawCircle', a, 3),
    same('Ellipse', 'drawEllipse', a, 4, 1, 0.5),
    same('PointEntity', 'drawPoint', a),
    same('Polyline', 'drawPolyline', 'x'),
    same('Spline', 'drawSpline'),
    same('Text', 'drawText', a, 'wall', 2, 30, 1, 2, 0.8),
    same('AlignedDimension', 'drawDimAligned', a, b, c),
    same('DiametricDimension', 'drawDimDiametric', a, b, 2),
    ['drawDimRadial', [a, b, 2], new qv.RadialDimension(), { center: a, chordPoint: b, leaderLength: 2 }],
    ['drawDimRotated', [a, b, c, 0.5], new qv.RotatedDimension(0.5, a, b, c)],
    ['drawDimAngular', [a, b, c, 'right'], new qv.ThreePtAngularDimension([0, 0], b, c, a), { dimensionText: 'right' }],
    ['drawEllipseArc', [a, [4, 1], 0.5, 0.25, 2], new qv.Ellipse(a, 4, 1, 0.5), { startAngle: 0.25, endAngle: 2 }],
    ['drawImage', [a, 2, 3, Math.PI / 2, 'view.png'], image([0, 2], [-3, 0])],
    ['drawImage2', [a, 3, definition], image([3, 0], [0, 3])],
    ['drawBlockReference', [a, 'door', 2, 90], new qv.BlockReference(a, door), { scaleFactors: [2, 2, 2], rotation: Math.PI / 2 }],
    ['drawBlockReference', [a, 'door', 0, 0], new qv.BlockReference(a, door)],
    ['drawMText', [a, 'two\\Plines', 2, 30, 0.5, 5], new qv.MText(),
      { location: a, contents: 'two\\Plines', textHeight: 2, width: 30, rotation: 0.5, attachment: 5 }],
  ]) {
    const drawn = objectOf(draw[command](...args));
    const other = objectOf(space().addEntity(Object.assign(made, { textStyleId }, settings)));
    Object.assign(other, { layer: 'walls', linetype: 'dashed', lineWeight: 25, colorIndex: 3 });
    assert.deepStrictEqual(plain(drawn.getGeomExtents()), plain(other.getGeomExtents()), command);
    for (const name of accessorsOf(drawn).filter((each) => !/^(objectID|handle|drawOrder)$/i.test(each))) {
      assert.deepStrictEqual(plain(drawn[name]), plain(other[name]), `${command}: ${name}`);
    }
    checkState(drawn, { layer: 'walls', colorIndex: 3 });
    assert.strictEqual(draw.compareObject(drawn.objectID, other.objectID), 0, command);
  }

  const count = space().getAllEntity().length;
  checkMethods(draw, [['drawLine', ['x'], 0], ['drawBlockReference', [a, 'none', 1, 0], 0],
    ['drawBlockReference', [a, space().name, 1, 0], 0], ['drawMText', [a, 'x', 1, 1, 0], 0], ['drawEntity', [new qv.Point()], 0]]);
  assert.strictEqual(space().getAllEntity().length, count);
});

test('a copy gets the properties but keeps its weight, and brings along what it needs', () => {
  const draw = newDraw();
  const other = new qv.Database();
  other.insert('door', new qv.Database());
  const line = Object.assign(objectOf(other.modelSpace().addLine([0, 0], [1, 1])), { lineWeight: 50 });
  draw.setColor(2);
  checkState(objectOf(draw.drawEntity(line)), { colorIndex: 2, lineWeight: 50, endPoint: [1, 1, 0] });
  draw.drawEntity(objectOf(other.modelSpace().insertBlock([0, 0], 'door', 1, 0)));
  assert.ok(draw.drawBlockReference([0, 0], 'door', 1, 0));
});

test('closed paths with bulges have the length and area of the formulas', () => {
  const draw = newDraw();
  let seed = 1;
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
  for (let turn = 0; turn < 50; turn++) {
    const count = 4 + turn % 9;
    const vertices = Array.from({ length: count }, (_, i) => {
      const angle = 2 * Math.PI * i / count, radius = 9 + random();
      return { x: radius * Math.cos(angle), y: radius * Math.sin(angle), bulge: 0.3 * random() - 0.15 };
    });
    let length = 0, area = 0;
    vertices.forEach(({ x, y, bulge }, i) => {
      const next = vertices[(i + 1) % count], angle = 4 * Math.atan(bulge);
      const radius = Math.hypot(next.x - x, next.y - y) / 2 / Math.sin(angle / 2);
      length += radius * angle;
      area += (x * next.y - next.x * y + radius * radius * (angle - Math.sin(angle))) / 2;
      draw.pathLineToEx([x, y], -1, -1, bulge);
    });
    draw.pathMakeClosed();
    const polyline = objectOf(draw.drawPathToPolyline());
    assert.ok(Math.abs(polyline.getDistAtParam(polyline.getEndParam()) - length) < 1e-9 && Math.abs(polyline.getArea() - area) < 1e-8, `${turn}`);
  }
});

test('a path is used up only by what is drawn of it', () => {
  const draw = newDraw();
  trace(draw, triangle);
  checkMethods(draw, [['pathMoveTo', [5, 5], true], ['pathLineToEx', [1, 1, 0, 0, 1], false], ['drawPathToPolyline', [], 0],
    ['pathLineTo', [5, 5], true], ['drawPathToSpline', [], 0], ['pathMakeExclude', [], undefined], ['drawPathToHatch', [], 0],
    ['pathLineTo', [6, 7], true]]);
  draw.lineWidth = 2;
  checkState(objectOf(draw.drawPathToPolyline()), { numVerts: 3, constantWidth: 2, isClosed: false });
  draw.pathLineToEx([0, 0], 0.5, 0, 0);
  trace(draw, triangle);
  checkState(objectOf(draw.drawPathToPolyline()), { numVerts: 4, constantWidth: 0 });
  trace(draw, triangle);
  const spline = objectOf(draw.drawPathToSpline());
  assert.deepStrictEqual(plain(spline.getClosestPointTo([4, 0])), [4, 0, 0]);
  assert.strictEqual(draw.drawPathToSpline(), 0);
});

test('hatches get the loops and the patterns that were recorded', () => {
  const draw = newDraw();
  for (const args of [[], [false], ['x']]) {
    trace(draw, triangle);
    draw.pathMakeExclude(...args);
  }
  const hatch = objectOf(draw.drawPathToHatch());
  assert.deepStrictEqual([0, 1, 2, 3].map((i) => hatch.loopTypeAt(i)), [2, 18, 2, 0]);
  assert.strictEqual(draw.drawPathToHatch(), 0);

  checkMethods(draw, [['addPatternDefinition', ['P', '(90 1 0 0 1 0.5 -0.25) (1 2 3 4)'], true],
    ['addPatternDefinition', ['P', '((0 0 0 0 1))'], false], ['addPatternDefinition', ['Q', '((1 2 3 4))'], true]]);
  const unscaled = [1.570796327, 1, 0, -1, 0, [0.5, -0.25]];
  for (const [args, patternName, line] of [
    [['P', 2], 'P', [1.570796327, 2, 0, -2, 0, [1, -0.5]]], [['P', 0], 'P', unscaled], [['P', NaN], 'P', unscaled],
    [['P', undefined], 'P', unscaled], [['P', 2, 3], 'P', unscaled],
    [['P', 'x'], 'SOLID'], [['p'], 'SOLID'], [['Q'], 'SOLID'], [['solid'], 'solid'],
  ]) {
    trace(draw, triangle);
    const patterned = objectOf(draw.drawPathToHatch(...args));
    checkState(patterned, { patternName, patternScale: 1 });
    checkMethods(patterned, [['numPatternDefinitions', [], line ? 1 : 0], ...(line ? [['getPatternDefinitionAt', [0], line]] : [])]);
  }
});

test('two points enclose something where arcs join them', () => {
  const draw = newDraw();
  const trace = (radius, there, back) => {
    draw.pathMoveToEx([-radius, 0], 0, 0, there);
    draw.pathLineToEx([radius, 0], 0, 0, back);
  };
  for (const bulges of [[0, 0], [1, -1]]) {
    trace(4, ...bulges);
    assert.strictEqual(draw.drawPathToHatch(), 0);
  }
  trace(4, 1, 1);
  draw.pathMakeExclude(true);
  trace(2, 1, 1);
  draw.pathMakeExclude(false);
  const ring = objectOf(draw.drawPathToHatch());
  assert.deepStrictEqual(ring.getGeomExtents().map(plain), [[-4, -4, 0], [4, 4, 0]]);
  const covers = (x, y) => new qv.Select().crossingSelect([x - 0.1, y - 0.1], [x + 0.1, y + 0.1]) === 0;
  assert.deepStrictEqual([covers(0, 3), covers(0, -3), covers(0, 0), covers(3, 3)], [true, true, false, false]);
});

test('erasing, comparing, bounds and blocks from files', (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'draw-'));
  t.after(() => fs.rmSync(folder, { recursive: true }));
  const draw = newDraw(), file = path.join(folder, '门😀.qvweb');
  assert.strictEqual(draw.getDatabaseBound(), undefined);
  const line = draw.drawLine(1, 2, 3, 4);
  assert.ok(files.writeFile(file));
  checkMethods(draw, [['getDatabaseBound', [], [1, 2, 0, 3, 4, 0]], ['compareObject', [line], -1],
    ['erase', [draw.addLayer('walls')], false], ['erase', [line], true], ['erase', [line], false],
    ['compareObject', [line, line], 9], ['InsertBlock', ['', 'door'], 0], ['InsertBlock', [`${file}.qvweb`, 'door'], 0]]);
  const block = draw.InsertBlock(file, 'door');
  assert.strictEqual(objectOf(block).getAllEntity().length, 1);
  assert.strictEqual(draw.InsertBlock('', 'door'), block);
});
