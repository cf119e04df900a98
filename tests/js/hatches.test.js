'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { BackstageConvert, Database, Draw, Hatch, Point, QvEntity, Resbuf, Select } = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');
const { saveHatch } = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/hatch_file.node'));

const objectOf = (id) => new Draw().objectIdToObject(id);

test('a hatch has these members and no others', () => {
  const namesOf = (object) => [...Object.getOwnPropertyNames(Object.getPrototypeOf(object)), ...Object.getOwnPropertyNames(object)];
  const inherited = namesOf(new QvEntity());
  assert.deepStrictEqual(namesOf(new Hatch()).filter((name) => !inherited.includes(name)).sort(),
    `addPatternDefinition addPatternDefinitionEx appendLoop clearPatternDefinition evaluateHatch getGradientColors
    getLoopAt getPatternDefinitionAt getPolylines isGradient isHatch isSolid loadPatternDefinition loopTypeAt
    loopTypeIsPolyline numPatternDefinitions removeAllLoop removeLoopAt scalePattern setGradientColors setLoopAt
    elevation gradientAngle gradientName gradientOneColorMode gradientType hatchObjectType hatchStyle numLoops
    patternAngle patternDouble patternName patternScale atternSpace patternType shadeTintValue`.split(/\s+/).sort());
});

test('pattern, gradient and settings of a new hatch', () => {
  const hatch = new Hatch(1, 2);
  checkMethods(hatch, [
    ['isSolid', [], true],
    ['getLoopAt', [0], [0, [], []]],
    ['getLoopAt', [], undefined],
    ['getPatternDefinitionAt', [0], [0, 0, 0, 0, 0, []]],
    ['addPatternDefinition', [0, 0, 0, 0, 1], undefined],
    ['addPatternDefinition', [0.1, 0.1, 0, 0, 1, []], 'eOk'],
    ['addPatternDefinition', [1, 2, 3, 4, 5, 0.5, -0.25], 'eOk'],
    ['getPatternDefinitionAt', [0], [0.1, 0.1, 0, 0, 1, []]],
    ['scalePattern', [2], true],
    ['getPatternDefinitionAt', [1], [1, 4, 6, 8, 10, [1, -0.5]]],
    ['addPatternDefinitionEx', ['NET', 1], undefined],
    ['numPatternDefinitions', [], 2],
    ['clearPatternDefinition', [], 'eOk'],
    ['numPatternDefinitions', [], 0],
    ['setGradientColors', [['#010203', [4, 5, 6]], 0, 0.5], 'eOk'],
    ['setGradientColors', ['#010203', [0]], undefined],
    ['getGradientColors', [], [['1,2,3', '4,5,6'], [0, 0.5]]],
    ['evaluateHatch', [true], false],
    ['evaluateHatch', [], undefined],
  ]);
  checkProperties(hatch, [
    ['patternName', '砖', '砖'], ['patternType', -1, 'kCustomDefined'], ['patternType', 0.9, 'kUserDefined'],
    ['gradientName', 'CURVED', 'CURVED'], ['gradientType', 3, 'kUserDefinedGradient'],
    ['gradientOneColorMode', true, false], ['gradientOneColorMode', 1, true], ['patternDouble', 7, 1],
    ['hatchStyle', 1, 'kOuter'], ['hatchObjectType', 1, 'kGradientObject'], ['numLoops', 3, 0],
    ['elevation', 2, 2], ['elevation', new Point(1, 2, 3), 3], ['elevation', 'x', 3],
  ]);
  checkState(hatch, { patternName: '砖', gradientName: 'CURVED' });
  checkMethods(hatch, [['isGradient', [], true], ['isHatch', [], false], ['isSolid', [], false]]);
});

test('far from the origin a pattern holds together as it does there', () => {
  const draw = new Draw();
  const patterns = {  // with as few digits as some lists have, and how many sides meet
    COMBS: [[0, 120, 60].map((degrees) =>
      `(${degrees} 0 0 0.1875 0.10825 ${degrees === 60 ? '-0.25 0.125' : '0.125 -0.25'})`), 3],
    STARS: [['0 0 0', '60 0 0', '120 0.0625 0.108253'].map((line) =>
      `(${line} 0 0.216506 0.125 -0.125)`), 2],
  };
  for (const [name, [lines, sharing]] of Object.entries(patterns)) {
    draw.addPatternDefinition(name, lines.join(' '));
    for (const [x, y] of [[0, 0], [2010.2, 9020.4], [500010.2, 5500020.4]]) {
      for (const [dx, dy] of [[0, 0], [4, 0], [4, 4], [0, 4]]) draw.pathLineTo([x + dx, y + dy]);
      const sides = objectOf(draw.drawPathToHatch(name, 1)).explode().map(objectOf);
      const corners = sides.flatMap(({ startPoint, endPoint }) => [startPoint, endPoint]);
      const isInside = (p) => Math.max(Math.abs(p.x - x - 2), Math.abs(p.y - y - 2)) < 1.9;
      const inner = corners.filter(isInside);
      assert.ok(inner.length > 900);
      for (const corner of inner) {
        const near = corners.filter((each) => Math.hypot(each.x - corner.x, each.y - corner.y) < 1e-3);
        assert.strictEqual(near.length, sharing, `${name} ${corner.x}, ${corner.y}`);
      }
    }
  }
});

test('a block adds a hatch without loops', () => {
  const block = new Database().modelSpace();
  assert.strictEqual(block.addHatch('SOLID'), 0);
  const hatch = objectOf(block.addHatch(2, 'NET'));
  checkState(hatch, { objtype: 'Hatch', patternType: 'kCustomDefined', patternName: 'NET', numLoops: 0 });
  hatch.erase();
  checkState(hatch, { patternType: 'kPreDefined', hatchStyle: 'kNormal', hatchObjectType: undefined, patternName: '' });
  checkMethods(hatch, [['isSolid', [], undefined]]);
});

test('the loops of a hatch from a file can be read and removed', (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'hatches-'));
  t.after(() => fs.rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'hatch.qvweb');
  assert.ok(saveHatch(file) && new BackstageConvert().openFile(file));
  const hatch = objectOf(new Draw().currentDatabase().modelSpace().getAllEntity()[0]);
  checkState(hatch, { numLoops: 3, elevation: 5, patternAngle: 0.25, patternScale: 2, atternSpace: 3,
    gradientAngle: 0.75, shadeTintValue: 0.125 });
  checkMethods(hatch, [
    ['getLoopAt', [0], [0, [], []]],
    ['getLoopAt', [1], [18, [[4, 2, 0], [7, 2, 0], [6, 5, 0]], [0.5, 0, -0.25]]],
    ['loopTypeIsPolyline', [1], false],
    ['removeLoopAt', [3], 'eNotApplicable'],
    ['removeLoopAt', [0], 'eOk'],
    ['loopTypeAt', [1], 16],
    ['removeAllLoop', [], 'eOk'],
    ['loopTypeAt', [0], 0],
  ]);
});

test('the styles of islands work for loops that no script could mark', () => {
  const draw = new Draw(), select = new Select();
  const square = (half, x = 0) => {
    draw.pathMoveTo([x - half, -half]);
    for (const corner of [[x + half, -half], [x + half, half], [x - half, half]]) draw.pathLineTo(corner);
  };
  const isFilledAt = (x) => select.selectAtPoint([x, 0.1], new Resbuf(), 0.01) === 0;
  // From the outermost square to the one in the middle, and in another one beside them.
  const places = [9, 7, 5, 1, 25];
  for (const [sizes, isOutermost] of [[[10, 8, 6, 3], true], [[3, 6, 8, 10], true], [[6, 10, 3, 8], true], [[3, 6, 8, 10], false]]) {
    for (const [style, filled] of [[0, [1, 0, 1, 0, 1]], [1, [1, isOutermost ? 0 : 1, isOutermost ? 0 : 1, isOutermost ? 0 : 1, 1]], [2, [1, 1, 1, 1, 1]]]) {
      new BackstageConvert().openFile('');
      square(3, 25);
      for (const half of sizes) {
        draw.pathMakeExclude(isOutermost);
        square(half);
      }
      const hatch = draw.objectIdToObject(draw.drawPathToHatch());
      hatch.hatchStyle = style;
      assert.deepStrictEqual(places.map((x) => Number(isFilledAt(x))), filled, `${sizes} ${isOutermost} ${style}`);
      assert.deepStrictEqual(hatch.getGeomExtents().map(({ x }) => x), [-10, 28]);
      assert.strictEqual(hatch.loopTypeAt(0) & 1, 0, 'what is stored stays');
    }
  }

  // Two islands that overlap, of which one is an L.
  new BackstageConvert().openFile('');
  square(3, -2);
  draw.pathMakeExclude(true);
  for (const corner of [[-1, -3], [5, -3], [5, 3], [4, 3], [4, -2], [-1, -2]]) draw.pathLineTo(corner);
  draw.pathMakeExclude(true);
  square(10);
  draw.addPatternDefinition('FINE', '((0 0.01 0.01 0 0.05))');
  const hatch = draw.objectIdToObject(draw.drawPathToHatch('FINE', 1));
  hatch.hatchStyle = 1;
  const length = hatch.explode().map(objectOf).reduce((sum, line) => sum + line.getDistAtParam(1), 0);
  assert.ok(Math.abs(length * 0.05 - (400 - 36 - 9)) < 0.5, `${length * 0.05} is exploded`);
  hatch.patternName = 'SOLID';
  assert.deepStrictEqual([-7, -4, 0, 3, 4.5, 7].map(isFilledAt), [true, false, false, true, false, true]);
});
