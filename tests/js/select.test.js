'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { BackstageConvert, Database, Draw, Resbuf, Select } = require('Qv2DNode');
const { checkMethods } = require('./cases.js');

const draw = new Draw();
const files = new BackstageConvert();

function filterOf(text, code) {
  const filter = new Resbuf();
  filter.addString(text, code);
  return filter;
}

// A new drawing with a line from (0, 0) to (10, 10) and a circle of radius 2 about (20, 0).
function begin() {
  files.openFile('');
  const space = draw.currentDatabase().modelSpace();
  return { space, line: space.addLine([0, 0], [10, 10]), circle: space.addCircle([20, 0], 2) };
}

test('the first drawing is selected from like any other', () => {
  const line = draw.currentDatabase().modelSpace().addLine([0, 0], [10, 10]);
  const select = new Select();
  assert.strictEqual(select.selectAtPoint([5, 6.6]), 0);
  assert.deepStrictEqual(select.asEntityName(), [line]);
  assert.strictEqual(select.selectAtPoint([5, 6.7]), 2);
});

test('each way to select, with the arguments that it takes', () => {
  const { line, circle } = begin();
  const circles = filterOf('circle', 5020), nothing = filterOf('none', 8);
  const low = [-1, -3], high = [23, 11], half = [21, 11];
  const refused = null;
  for (const [method, args, status, found] of [
    ['allSelect', [], 0, [circle, line]],
    ['allSelect', [circles], 0, [circle]],
    ['allSelect', [nothing], 1, []],
    ['allSelect', [circles, 1], 0, [circle, line]],
    ['allSelect', [3], 2, refused],
    ['filterOnlySelect', [circles], 0, [circle]],
    ['filterOnlySelect', [circles, circles], 1, refused],
    ['windowSelect', [low, high, 0, 0], 0, [line, circle]],
    ['windowSelect', [low, half, 0, 0], 0, [line]],
    ['windowSelect', [low, high, circles, 0, 0], 0, [circle]],
    ['windowSelect', [[50, 50], [60, 60], 0, 0], 2, []],
    ['windowSelect', [low, high], 1, refused],
    ['windowSelect', [-1, -3, 23, 11], 1, refused],
    ['windowSelect', [low, high, 0, 0, 0], 1, refused],
    ['crossingSelect', [low, half], 0, [line, circle]],
    ['crossingSelect', [low, half, circles], 0, [circle]],
    ['crossingSelect', [low, half, 'no filter'], 0, [line, circle]],
    ['crossingSelect', [[19, -1], [21, 1]], 2, []],
    ['crossingSelect', [[NaN, 0], high], 2, []],
    ['crossingSelect', [[-Infinity, -Infinity], [Infinity, Infinity]], 0, [line, circle]],
    ['crossingSelect', [low], 2, refused],
    ['fenceSelect', [[0, 10, 10, 0, 20, 0, 7]], 0, [line, circle]],
    ['fenceSelect', [[0, 10, 10, 0, 20, 0], circles], 0, [circle]],
    ['fenceSelect', [[0, 10]], 1, []],
    ['fenceSelect', [[]], 2, []],
    ['fenceSelect', [3], 1, refused],
    ['selectAtPoint', [[5, 5]], 0, [line]],
    ['selectAtPoint', [[21.9, 0], circles], 0, [circle]],
    ['selectAtPoint', [[5, 5], new Resbuf(), 1], 0, [line]],
    ['selectAtPoint', [5, 5], 1, refused],
    ['select', [0, low, half], 0, [line]],
    ['select', [1, low, half, circles], 0, [circle]],
    ['select', [2, [0, 10], [10, 0]], 0, [line]],
    ['select', [5, low, low], 0, [circle, line]],
    ['select', [7, low, high], 1, []],
    ['select', [8, low, high], 1, refused],
    ['select2', [0, low, high, nothing, circles], 0, [circle]],
    ['select2', [0, low, high, 0, circles], 1, refused],
    ['select2', [0, low, high, circles], 1, refused],
    ['boxSelect', [low, high, 0, 0], 1, []],
    ['selectByPolygon', [[-9, -9, 90, 0, 0, 90]], 1, []],
    ['windowPolygonSelect', [[]], 2, []],
    ['lastSelect', [], 1, []],
    ['previousSelect', [circles], 1, []],
    ['currentSelect', [], 0, refused],
  ]) {
    const select = new Select();
    select.createEmptySet();
    select.addEntityID(circle);
    select.addEntityID(circle);
    const what = `${method}(${JSON.stringify(args)})`;
    assert.strictEqual(select[method](...args), status, what);
    assert.deepStrictEqual(select.asEntityName(), found ?? [circle, circle], what);
    assert.strictEqual(select.lastStatus(), found ? status : 0, what);
  }
});

test('members are read, added and removed', () => {
  const { space, line, circle } = begin();
  const erased = space.addLine([0, 0], [1, 1]);
  draw.objectIdToObject(erased).erase();
  const select = new Select();
  checkMethods(select, [
    ['lastStatus', [], 2], ['asEntityID', [], [0, 0]], ['addEntityID', [line], true], ['getLength', [], 0],
    ['item', [0], undefined], ['itemid', [0], 0],
    ['createEmptySet', [], 0], ['addEntityID', [line], true], ['addEntityID', [circle], true],
    ['addEntityID', [erased], true], ['addEntityID', [draw.currentDatabase().zeroLayerId], true],
    ['addEntityID', [123456789], true], ['addEntityID', ['x'], false],
    ['addEntityName', [-1, 77], true], ['addEntityName', [1], false], ['removeEntityName', [5, 2 ** 31], true],
    ['memberEntityID', [line], true], ['memberEntityName', [1, 1], true], ['asEntityName', [], [line, circle]],
    ['removeEntityID', [line], true], ['itemid', [0], circle], ['item', [0], 'Circle'],
    ['item', [1], undefined], ['item', [-1], undefined], ['itemid', [], 0],
    ['setAllowSingleOnly', [true], false], ['setAllowSingleOnly', [true, false], true],
    ['setAllAtPickBox', [1], false], ['setSelectSubEntitys', [true], true], ['getSubEntitys', [], []],
  ]);
  assert.strictEqual(select.count, 1);
  assert.notDeepStrictEqual(select.asEntityID(), [0, 0]);

  begin();
  checkMethods(select, [['getLength', [], 1], ['itemid', [0], 0], ['item', [0], undefined]]);
});

test('many members are removed one by one, in any order', () => {
  const { space } = begin();
  const lines = Array.from({ length: 50 }, (_, x) => space.addLine([x, 0], [x, 1]));
  const select = new Select();
  select.createEmptySet();
  const members = [...lines, ...lines.slice(20, 40), ...lines];
  members.forEach((id) => select.addEntityID(id));
  const check = () => {
    assert.strictEqual(select.count, members.length);
    assert.deepStrictEqual(members.map((_, i) => select.itemid(i)), members);
  };
  for (let i = 0; i < 70; i++) {
    const id = lines[i * 37 % 50];
    select.removeEntityID(id);
    members.splice(members.indexOf(id), 1);
    if (i % 10 === 9) check();
    if (i === 40) assert.deepStrictEqual(select.asEntityName(), members);
  }
  select.addEntityID(lines[0]);
  members.push(lines[0]);
  check();
  while (select.count) select.removeEntityID(select.itemid(0));
  assert.deepStrictEqual(select.asEntityName(), []);
});

test('a selection sees every edit, and every form of opening', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'select-'));
  const file = path.join(folder, 'far.qvweb');
  const select = new Select();
  const kindsAt = (point) => {
    select.selectAtPoint(point, new Resbuf(), 0.01);
    return select.asEntityName().map((id) => draw.objectIdToObject(id).objtype);
  };
  const { circle } = begin();
  assert.deepStrictEqual(kindsAt([22, 0]), ['Circle']);
  draw.objectIdToObject(circle).center = [5e5, 4e6 + 0.1];
  assert.deepStrictEqual(kindsAt([22, 0]), []);
  assert.ok(files.writeFile(file));
  for (const more of [[], [0], [0, true]]) {
    assert.ok(files.openFile(file, ...more));
    assert.deepStrictEqual(kindsAt([5e5, 4e6 + 2.1]), ['Circle']);
    assert.deepStrictEqual(kindsAt([5e5, 4e6 + 2]), []);
    draw.currentDatabase().modelSpace().addLine([5e5, 4e6], [5e5, 4e6 + 3]);
    assert.deepStrictEqual(kindsAt([5e5, 4e6 + 2.1]), ['Circle', 'Line']);
  }
  files.openFile(path.join(folder, 'missing.qvweb'));
  assert.deepStrictEqual(kindsAt([5, 5]), []);
  fs.rmSync(folder, { recursive: true });
});

test('texts, dimensions and attributes are found, in the drawing and in its blocks', () => {
  const select = new Select();
  const within = (low, high) => (select.windowSelect(low, high, 0, 0), select.asEntityName());
  for (const [method, ...args] of [
    ['addText', [2, 2], 'Ab', 2, 0, 0, 0],
    ['addMText', [2, 8], 'Ab\\Pc', 9],
    ['addDimAligned', [1, 1], [9, 3], [5, 6]],
    ['addDimRotated', [1, 1], [9, 3], [5, 6], 0],
    ['addDimRadial', [5, 5], [8, 5], 1],
    ['addDimDiametric', [2, 5], [8, 5], 1],
    ['addDimAngular', [6, 6], [9, 2], [2, 9], ''],
  ]) {
    files.openFile('');
    const drawing = draw.currentDatabase(), other = new Database();
    const entity = drawing.modelSpace()[method](...args);
    assert.deepStrictEqual(within([-30, -30], [40, 40]), [entity], method);
    other.modelSpace()[method](...args);
    assert.ok(drawing.insert('part', other));
    const reference = drawing.modelSpace().insertBlock([100, 0], 'part', 1, 0);
    assert.deepStrictEqual(within([70, -30], [140, 40]), [reference], method);
    draw.objectIdToObject(entity).erase();
    assert.deepStrictEqual(within([-30, -30], [40, 40]), [], method);
  }

  const drawing = draw.currentDatabase(), label = new Database();
  label.modelSpace().addAttributeDef(2, 'Number?', 'NO', '7', [1, 1]);
  drawing.insert('label', label);
  const id = drawing.modelSpace().insertBlock([0, 0], 'label', 1, 0), reference = draw.objectIdToObject(id);
  assert.deepStrictEqual(within([0, 0], [9, 9]), [], 'a definition shows nothing in its block');
  reference.createAttribute();
  reference.attributeItem(0).isInvisible = false;
  assert.deepStrictEqual(within([0, 0], [9, 9]), [id]);
  reference.attributeItem(0).textString = 'a longer text than before';
  assert.deepStrictEqual(within([0, 0], [9, 9]), []);
  assert.deepStrictEqual(within([0, -9], [99, 9]), [id]);
});

test('a filter compares characters, in any case of their alphabet', () => {
  files.openFile('');
  const layers = ['Wände', 'Möbel', '道路', '墙1', 'A00B', 'Ελλάς', 'Дом', '𠮷a'];
  for (const layer of layers) {
    draw.addLayer(layer);
    draw.setLayer(layer);
    draw.drawLine([0, 0], [1, 1]);
  }
  const select = new Select();
  const found = (pattern) => {
    select.allSelect(filterOf(pattern, 8));
    return select.asEntityName().map((id) => draw.objectIdToObject(id).layer).reverse().join();
  };
  for (const [pattern, expected] of [
    ['*00*', 'A00B'], ['*缆*', ''], ['W?nde', 'Wände'], ['WÄNDE', 'Wände'], ['墙?', '墙1'], ['??', '道路,墙1,𠮷a'],
    ['?', ''], ['m?bel,道*', 'Möbel,道路'], ['*ä*', 'Wände'], ['ΕΛΛΆΣ', 'Ελλάς'], ['дОМ', 'Дом'], ['*', layers.join()],
  ]) assert.strictEqual(found(pattern), expected, pattern);

  const drawing = draw.currentDatabase(), part = new Database();
  part.modelSpace().addLine([0, 0], [1, 1]);
  assert.ok(drawing.insert('*U7', part));
  const reference = drawing.modelSpace().insertBlock([0, 0], '*U7', 1, 0);
  select.allSelect(filterOf('*', 2));
  assert.deepStrictEqual(select.asEntityName(), [reference]);
});

test('a new drawing finds small things as it does when it is opened again', (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'select-'));
  t.after(() => fs.rmSync(folder, { recursive: true }));
  files.openFile('');
  draw.currentDatabase().SetSysVarLong('PDMODE', 3);
  draw.addLinetype('dashed', '6 -3');
  draw.setLinetype('dashed');
  for (let i = 0; i < 100; ++i) draw.drawLine([i, 0], [i + 40, 60]);
  draw.setLinetype('');
  for (let i = 0; i < 10; ++i) draw.drawPoint([i * 10, -20]);
  const counts = () => {
    const select = new Select();
    select.windowSelect([-5, -25], [95, -15], 0, 0);
    const points = select.count;
    select.fenceSelect([-10, 7, 200, 7]);
    return [points, select.count];
  };
  const before = counts();
  assert.strictEqual(before[0], 10);
  assert.ok(before[1] < 100, 'the fence runs through gaps');
  const file = path.join(folder, 'small.qvweb');
  assert.ok(files.writeFile(file) && files.openFile(file));
  assert.deepStrictEqual(counts(), before);
});
