'use strict';
// One drawing with everything, used as a service would use it.
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const { after, beforeEach, test } = require('node:test');
const qv = require('Qv2DNode');
const { drawSheet, setDimensionStyle } = require('../../examples/sheet.js');
const { classes } = require('./surface.js');

const codings = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/codings.node'));
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'sheet-'));
const file = path.join(folder, 'sheet.qvweb');
const files = new qv.BackstageConvert();
const draw = new qv.Draw();
const objectOf = (id) => draw.objectIdToObject(id);
const current = () => draw.currentDatabase();

const upTo = (count) => Array.from({ length: count }, (_, index) => index);
const dimVars = {
  getDimVarInt: [71, 77, 271, 278], getDimVarDouble: [40, 41, 140, 147], getDimVarString: [3], getDimVarObjectId: [340, 342],
};

// The arguments with which each method only reads; none for the others.
function readingCalls(object, { name, kinds, isEmpty }) {
  if (isEmpty || !/^(get|is|num|using|position|attributeItem|loopType)/.test(name) || name === 'getAllEntity') return [];
  if (kinds.length === 0) return [[]];
  if (kinds[0] !== 'index') return (dimVars[name] ?? []).map((code) => [code]);
  const count = name.includes('Pattern') ? object.numPatternDefinitions()
    : object.numVerts ?? object.numLoops ?? object.attributeCount ?? object.numDashes ?? 4;
  return upTo(count).map((index) => [index]);
}

function plain(value, identity) {
  if (value?.objtype === 'Matrix') return upTo(16).map((i) => value.get(i >> 2, i & 3));
  if (value?.objtype === 'Resbuf') return upTo(value.count).map((i) => [value.itemDataType(i), value.atDouble(i), plain(value.atPoint(i))]);
  if (value?.isErase) return describe(value, identity);
  if (Array.isArray(value)) return value.map((each) => plain(each, identity));
  return typeof value === 'object' && value ? Object.fromEntries(Object.entries(value).map(([key, each]) => [key, plain(each)])) : value;
}

// All that a script can read of an object, and of those that it refers to. Handles and the names of anonymous
// blocks are its `identity`, which a copy doesn't share.
function describe(object, identity) {
  const { accessors, methods } = classes[object.constructor.name];
  const all = { kind: object.constructor.name };
  const note = (key, name, value) => {
    const isId = /(Id|DimensionStyle)$/.test(name) && value;
    all[key] = plain(isId ? objectOf(value) : value, identity);
  };
  // Every drawing begins with a standard style, so one that was renamed gets another handle when it is opened.
  const hasHandle = identity && all.kind !== 'DimStyleTableRecord';
  for (const { name } of accessors) {
    if (name !== 'objectID' && name !== 'database' && (hasHandle || name !== 'handle')) note(name, name, object[name]);
  }
  for (const method of methods) {
    for (const args of readingCalls(object, method)) note(`${method.name}(${args})`, method.name, object[method.name](...args));
  }
  if (!identity && all.name?.startsWith('*')) delete all.name;
  if (object.getAllEntity) all.entities = describeAll(object, identity);
  return all;
}

// Sorted, since their order turns round with each opening.
function describeAll(block, identity) {
  return block.getAllEntity().map((id) => describe(objectOf(id), identity)).map((each) => [JSON.stringify(each), each])
    .sort(([a], [b]) => (a > b) - (a < b)).map(([, each]) => each);
}

function handlesIn(corner, opposite) {
  const select = new qv.Select();
  select.crossingSelect(corner, opposite);
  return select.asEntityName().map((id) => objectOf(id).handle).sort();
}
const selections = (factor = 1) => upTo(30).map((i) => [50 * (i % 6), 42 * Math.floor(i / 6)])
  .map(([x, y]) => handlesIn([x * factor, y * factor], [(x + 49) * factor, (y + 41) * factor]));

function saveAndOpen() {
  assert.ok(files.writeFile(file) && files.openFile(file));
}

beforeEach(() => {
  files.openFile('');
  drawSheet(path.join(folder, 'logo.png'));
  assert.ok(files.writeFile(file)); // which gives the dimensions their pictures
});
after(() => fs.rmSync(folder, { recursive: true }));

test('the sheet has every kind of entity that a script can make', () => {
  const text = JSON.stringify(describeAll(current().modelSpace()));
  const missing = Object.keys(classes).filter((name) => classes[name].accessors.some((each) => each.name === 'layerId'))
    .filter((name) => !text.includes(`"kind":"${name}"`));
  assert.deepStrictEqual(missing, ['QvEntity']);
});

test('every coding keeps all that can be read and selected', () => {
  // Selected first: a dimension that makes no picture gets its style and an empty block when it is first drawn.
  const state = () => [selections(), describe(current().modelSpace(), true), draw.getDatabaseBound()];
  const before = state();
  assert.ok(before[0].flat().length > 80);
  for (const save of ['savePlain', 'saveSnappy', 'saveFastLzma', 'saveSmallLzma', 'saveParts']) {
    assert.ok(codings[save](file), save);
    files.openFile('');
    assert.ok(save === 'saveParts' ? codings.openParts(file) : files.openFile(file), save);
    assert.deepStrictEqual(state(), before, save);
  }
});

test('inserted into another drawing, and merged with it, it is the same', () => {
  const before = describeAll(current().modelSpace());
  const source = new qv.Database();
  assert.ok(source.readDwgFile(file));
  files.openFile('');
  setDimensionStyle(); // of two styles with one name the destination's counts
  assert.ok(current().insert('sheet', source) && current().marge(source, new qv.Resbuf()));
  source.free();
  saveAndOpen();
  const block = current().getBlockTable().getAll().map(objectOf).find(({ name }) => name === 'sheet');
  assert.deepStrictEqual(describeAll(block), before);
  assert.deepStrictEqual(describeAll(current().modelSpace()), before);
});

test('exploded to the last piece it covers the same ground, and is saved as it is', () => {
  const cells = () => selections().map((handles) => handles.length > 0);
  const before = cells();
  for (let pending = current().modelSpace().getAllEntity(); pending.length > 0;) {
    pending = pending.filter((id) => /Reference|Dimension|Polyline|MText|Hatch/.test(objectOf(id).objtype)).flatMap((id) => {
      const pieces = objectOf(id).explode() ?? [];
      if (pieces.length > 0) draw.erase(id);
      return pieces;
    });
  }
  const exploded = describeAll(current().modelSpace(), true);
  assert.ok(exploded.length > 200 && !exploded.some(({ kind }) => kind === 'BlockReference'));
  assert.deepStrictEqual(cells(), before);
  saveAndOpen();
  assert.deepStrictEqual(describeAll(current().modelSpace(), true), exploded);
});

test('scaled as the guide says, it looks as before', () => {
  const [script] = fs.readFileSync(path.join(__dirname, '../../docs/guide.md'), 'utf8').match(/(?<=```js\n)[^`]*metres[^`]*/);
  const scaleBy = (factor) => new Function('require', 'console', script.replace(/'(plan|metres)\.qvweb'/g, JSON.stringify(file))
    .replace('0.001', factor))(require, { log: assert.ok });
  const rounded = (key, value) => (typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value);
  const entities = () => describeAll(current().modelSpace()).map((each) => JSON.stringify(each, rounded)).sort();
  Object.assign(objectOf(draw.drawCircle([75, 135], 20)), { colorIndex: 256, visible: false });
  assert.ok(files.writeFile(file));
  const [before, found] = [entities(), selections().map(({ length }) => length)];
  scaleBy(1);
  assert.deepStrictEqual(entities(), before);
  scaleBy(2);
  assert.deepStrictEqual(selections(2).map(({ length }) => length), found);
  assert.strictEqual(current().lineTypeScale, 2);
});
