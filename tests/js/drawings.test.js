'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const test = require('node:test');
const v8 = require('node:v8');
const vm = require('node:vm');
const { BackstageConvert, BlockReference, Database, Draw, Matrix, Point, QvEntity, QvObject, Resbuf } = require('Qv2DNode');

v8.setFlagsFromString('--expose-gc');
const collectGarbage = vm.runInNewContext('gc');
const draw = new Draw();
const common = new Database();
const xyz = ({ x, y, z }) => [x, y, z];

// What an object answers of itself.
const facts = (object) => [object.objectID !== 0, object.handle !== '', object.database?.objtype, object.isErase(),
  object.isKindOf('KyDbObject')];
const gone = [false, false, undefined, false, false];
const standsInDrawing = [true, true, 'Database', false, true];

test('a drawing of its own is there from the first use on', () => {
  const drawing = new Database('ignored');
  for (const [method, kind] of [['getBlockTable', 'KyDbBlockTable'], ['getDimStyleTable', 'KyDbDimStyleTable'],
    ['getLayerTable', 'KyDbLayerTable'], ['getLineTypeTable', 'KyDbLinetypeTable'],
    ['getTextStyleTable', 'KyDbTextStyleTable'], ['modelSpace', 'KyDbBlockTableRecord'],
    ['currentSpace', 'KyDbBlockTableRecord']]) {
    assert.ok(drawing[method]().isKindOf(kind), method);
  }
  assert.strictEqual(drawing.currentSpace().objectID, drawing.modelSpace().objectID);
  assert.notStrictEqual(new Database().modelSpace().objectID, drawing.modelSpace().objectID);
  assert.deepStrictEqual(drawing.getUselessLayer(), []);
});

test('current settings', () => {
  const drawing = new Database();
  // Each row: property, value to begin with, what is assigned, what it is then.
  for (const [name, first, assigned, then = assigned] of [
    ['currentlyLayerName', '0', 'none such', '0'],
    ['currentlyLineTypeName', 'ByLayer', 'Continuous'],
    ['currentlyLineTypeName', 'Continuous', 5, 'Continuous'],
    ['currentlyTextStyle', 'Standard', 'standard', 'Standard'],
    ['currentlyDimstyleName', 'Standard', 'none such', 'Standard'],
    ['currentlyLineTypeScale', 1, 2.5],
    ['lineTypeScale', 1, 0.5],
    ['currentlyColorIndex', 256, 1],
    ['currentlyTrueColor', '255,0,0', '#010203', '1,2,3'],
    ['currentlyTrueColor', '1,2,3', {}, '1,2,3'],
  ]) {
    assert.strictEqual(drawing[name], first, name);
    drawing[name] = assigned;
    assert.strictEqual(drawing[name], then, name);
  }
  drawing.insbase = [1, 2];
  assert.deepStrictEqual(xyz(drawing.insbase), [1, 2, 0]);
  const { zeroLayerId, currentlyTextStyleId } = drawing;
  drawing.zeroLayerId = drawing.currentlyTextStyleId = 7;
  assert.deepStrictEqual([drawing.zeroLayerId, drawing.currentlyTextStyleId], [zeroLayerId, currentlyTextStyleId]);
  assert.ok(draw.objectIdToObject(zeroLayerId).isKindOf('KyDbLayerTableRecord'));
});

test('variables by name and type', () => {
  const drawing = new Database();
  for (const [type, name, value, then = value] of [['String', 'USERS1', '中é'], ['Double', 'USERR1', 2.5],
    ['Long', 'USERI1', -70000.5, -70000], ['Point', 'INSBASE', [1, 2, 3]]]) {
    assert.strictEqual(drawing[`SetSysVar${type}`](name, value), true, name);
    const read = drawing[`GetSysVar${type}`](name);
    assert.deepStrictEqual(type === 'Point' ? xyz(read) : read, then);
    assert.strictEqual(drawing[`SetSysVar${type}`](name), false);
    assert.strictEqual(drawing[`SetSysVar${type}`]('NONESUCH', value), false);
  }
  assert.strictEqual(drawing.GetSysVarLong('NONESUCH'), 0);
  assert.strictEqual(drawing.GetSysVarString('USERR1'), '');
  assert.deepStrictEqual(xyz(drawing.GetSysVarPoint('NONESUCH')), [0, 0, 0]);
});

test('a whole number is kept as it is, or not at all', () => {
  const drawing = new Database();
  const line = draw.objectIdToObject(drawing.modelSpace().addLine([0, 0], [1, 1]));
  const list = new Resbuf();
  line.setxDataLong('APP', 5);
  drawing.SetSysVarLong('USERI1', 5);
  line.colorIndex = line.lineWeight = drawing.currentlyColorIndex = 5;
  const kept = () => [line.getxDataLong('APP'), drawing.GetSysVarLong('USERI1'), list.count,
    line.colorIndex, line.lineWeight, drawing.currentlyColorIndex];
  for (const number of [2 ** 32, -(2 ** 31) - 1, 2 ** 32 + 7, NaN, Infinity]) {
    const answers = [line.setxDataLong('APP', number), drawing.SetSysVarLong('USERI1', number), list.addLong(number)];
    assert.deepStrictEqual(answers, [false, false, false]);
    line.colorIndex = line.lineWeight = line.color = drawing.currentlyColorIndex = number;
    assert.deepStrictEqual(kept(), [5, 5, 0, 5, 5, 5], number);
  }
  for (const number of [2 ** 31 - 1, -(2 ** 31), 0xFF3366CC, 2 ** 32 - 1]) {
    assert.ok(line.setxDataLong('APP', number) && drawing.SetSysVarLong('USERI1', number) && list.addLong(number));
    assert.deepStrictEqual(kept().slice(0, 2), [number | 0, number | 0]);
    assert.strictEqual(list.atLong(list.count - 1), number | 0);
  }
  assert.ok(list.addLong(0xFFFF, 70));
  assert.strictEqual(list.atLong(list.count - 1), -1);
  // These are no bits: a colour or a count without a sign would become another one.
  const linetype = draw.objectIdToObject(drawing.getLineTypeTable().add('dashes'));
  linetype.numDashes = 2;
  linetype.numDashes = line.colorIndex = 2 ** 31;
  assert.deepStrictEqual([linetype.numDashes, line.colorIndex], [2, 5]);
});

test('a drawing reads files', () => {
  const path = `${os.tmpdir()}/read by a drawing ${process.pid}.QVWEB`;
  draw.currentDatabase().modelSpace().addLine([0, 0], [1, 1]);
  assert.ok(new BackstageConvert().writeFile(path));
  const drawing = new Database();
  drawing.modelSpace().addCircle([0, 0], 1);
  assert.strictEqual(drawing.readDwgFile(path), true);
  fs.unlinkSync(path);
  assert.deepStrictEqual(drawing.modelSpace().getAllEntity().map((id) => draw.objectIdToObject(id).objtype), ['Line']);
  for (const other of [path, `${path}.dwg`, 5, undefined]) assert.strictEqual(drawing.readDwgFile(other), false);
});

test('objects by number and by handle', () => {
  const space = common.modelSpace();
  const again = draw.objectIdToObject(space.objectID);
  assert.notStrictEqual(again, space);
  assert.deepStrictEqual([again.objectID, again.handle], [space.objectID, space.handle]);
  assert.strictEqual(draw.objectIdToHandle(space.objectID), space.handle);
  assert.strictEqual(common.handleToObjectId(space.handle), space.objectID);
  assert.strictEqual(common.handleToObjectId('FFFF'), 0);
  for (const id of [0, -1, 2 ** 32 - 1, 2 ** 32, space.objectID + 0.5, String(space.objectID), undefined]) {
    assert.strictEqual(draw.objectIdToObject(id), undefined);
    assert.strictEqual(draw.objectIdToHandle(id), '');
  }
  space.objectID = space.handle = space.database = 1;
  assert.deepStrictEqual(facts(space), standsInDrawing);
});

test('erased objects come back, copies stand in no drawing', () => {
  const layer = draw.objectIdToObject(common.zeroLayerId);
  assert.strictEqual(layer.erase(1), false);
  assert.strictEqual(layer.isErase(), false);
  assert.strictEqual(layer.erase(), true);
  assert.deepStrictEqual(facts(layer), [true, true, 'Database', true, false]);
  assert.strictEqual(layer.erase(), false);
  assert.strictEqual(layer.clone(), undefined);
  assert.strictEqual(draw.objectIdToObject(layer.objectID).isErase(), true);
  assert.strictEqual(layer.erase(false), true);
  assert.deepStrictEqual(facts(layer), standsInDrawing);

  const copy = layer.clone();
  assert.deepStrictEqual(facts(copy), [false, false, undefined, true, true]);
  assert.ok(copy.isKindOf('KyDbLayerTableRecord') && !copy.isKindOf('LayerTableRecord'));
  for (const empty of [new QvObject(), new QvEntity(1)]) assert.deepStrictEqual(facts(empty), gone);
});

test('nothing that a script still holds reaches a drawing that is gone', () => {
  const drawing = new Database();
  const borrowed = drawing.modelSpace().database;
  borrowed.lineTypeScale = 5;
  borrowed.free();
  assert.strictEqual(borrowed.lineTypeScale, 1, 'a drawing of its own');
  assert.strictEqual(drawing.lineTypeScale, 5);

  const layer = draw.objectIdToObject(drawing.zeroLayerId);
  const { objectID } = layer;
  const stale = layer.database;
  const copy = layer.clone();
  const list = new Resbuf();
  list.addObjectId(objectID);
  drawing.free();
  for (let i = 0; i < 50; ++i) new Database().modelSpace();
  assert.deepStrictEqual(facts(layer), gone);
  assert.strictEqual(layer.erase(true), false);
  assert.strictEqual(draw.objectIdToObject(objectID), undefined);
  assert.strictEqual(list.atObjectId(0), 0);
  assert.strictEqual(stale.lineTypeScale, 1);
  assert.strictEqual(drawing.lineTypeScale, 1);
  assert.ok(copy.isKindOf('KyDbLayerTableRecord'), 'what is in no drawing stays');
});

test('a script may end the drawing while its arguments are read', () => {
  const drawing = new Database();
  drawing.lineTypeScale = 5;
  const ending = { valueOf: () => (drawing.free(), collectGarbage(), 1) };
  assert.strictEqual(drawing.SetSysVarPoint('INSBASE', [ending, 2]), true);
  assert.deepStrictEqual(xyz(drawing.insbase), [1, 2, 0]);
  assert.strictEqual(drawing.lineTypeScale, 1);
  drawing.insbase = [3, ending];
  assert.deepStrictEqual(xyz(drawing.insbase), [3, 1, 0]);
});

test('a drawing stays while a script holds anything of it or goes through its ids', () => {
  const make = () => new Database().modelSpace();
  const unused = make().objectID;
  const [library, space, ids] = [make().addLine([0, 0], [1, 1]), make(), make().database.getLayerTable().getAll()];
  const copy = draw.objectIdToObject(make().addLine([0, 0], [1, 1])).clone();
  const reference = new BlockReference([0, 0], make().objectID);
  const moved = copy.clone();
  moved.layerId = make().database.zeroLayerId;
  for (let i = 0; i < 5000; ++i) {
    make();
    draw.objectIdToHandle(library);
  }
  collectGarbage();
  make();
  const used = { library, space: space.objectID, ids: ids[0], copy: copy.layerId, moved: moved.layerId,
    reference: reference.blockTableRecordId };
  for (const [name, id] of Object.entries(used)) assert.notStrictEqual(draw.objectIdToHandle(id), '', name);
  assert.strictEqual(draw.objectIdToHandle(unused), '', 'the others end');
});

test('drawings with much in them end before they pile up, also when they are filled late', () => {
  const megabyte = 'x'.repeat(2 ** 20);
  const spaces = (count) => Array.from({ length: count }, () => new Database().modelSpace());
  const filled = (count) => spaces(count).map((space) => space.addMText([0, 0], megabyte, 0));
  for (const atOnce of [1, 50]) {
    const ids = [];
    while (ids.length < 300) ids.push(...filled(atOnce));
    const living = ids.filter((id) => draw.objectIdToHandle(id) !== '').length;
    assert.ok(living < 250, `${living} are still there`);
  }
  const large = Array.from({ length: 8 }, () => {
    collectGarbage();
    return new Database().modelSpace().addMText([0, 0], megabyte.repeat(40), 0);
  });
  const isThere = large.map((id) => draw.objectIdToHandle(id) !== '');
  assert.deepStrictEqual(isThere.slice(-5), Array(5).fill(true), 'a script may compare the last few');
  assert.ok(isThere.includes(false), 'all are still there');
});

test('Resbuf', () => {
  const list = new Resbuf(1, 2);
  // Each row: method, arguments, type of the item, how it reads.
  const rows = [
    ['addDouble', [2.5], 5001, 'atDouble', 2.5],
    ['addDouble', [2.5, 8], 5001, 'atDouble', 2.5],
    ['addLong', [3.9], 5010, 'atLong', 3],
    ['addLong', [-4464, 70], 5003, 'atLong', -4464],
    ['addString', ['中é'], 5005, 'atString', '中é'],
    ['addString', ['a', 1004], 5005, 'atString', 'a'],
    ['addAppName', ['APP'], 5005, 'atString', 'APP'],
    ['addPoint', [[1, 2, 3]], 5009, 'atPoint', [1, 2, 3]],
    ['addPoint', [new Point(1, 2), 10], 5009, 'atPoint', [1, 2, 0]],
    ['addPoint', [1, 2, 3, 10], 5009, 'atPoint', [1, 2, 3]],
  ];
  const defaults = { atDouble: 0, atLong: 0, atString: '', atPoint: [0, 0, 0] };
  const read = (method, index) => (method === 'atPoint' ? xyz(list.atPoint(index)) : list[method](index));
  rows.forEach(([add, args, type, at, value], index) => {
    assert.strictEqual(list[add](...args), true, add);
    assert.strictEqual(list.count, index + 1);
    assert.strictEqual(list.itemDataType(index), type, add);
    for (const method of Object.keys(defaults)) {
      assert.deepStrictEqual(read(method, index), method === at ? value : defaults[method], `${method} after ${add}`);
    }
  });
  for (const [add, ...args] of [['addDouble'], ['addDouble', '1'], ['addLong', 1, 'x'], ['addLong', 70000, 70], ['addString', 5],
    ['addPoint', 1, 2], ['addPoint', 1, 2, 3], ['addPoint', new Matrix()], ['addObjectId', 1.5], ['addObjectIdEx', 1]]) {
    assert.strictEqual(list[add](...args), false, add);
  }
  assert.strictEqual(list.count, rows.length);
  assert.strictEqual(list.itemDataType(rows.length), -5001);
  assert.strictEqual(list.itemDataType(), -5001);

  assert.strictEqual(list.remove(rows.length), true);
  assert.strictEqual(list.remove(0), true);
  assert.strictEqual(list.remove('0'), false);
  assert.strictEqual(list.count, rows.length - 1);
  assert.strictEqual(list.printData(), undefined);
  assert.strictEqual(list.removeAll(), true);

  const id = common.zeroLayerId;
  list.addObjectId(id);
  list.addObjectIdEx(id, -8002);
  assert.deepStrictEqual([list.atObjectId(0), list.atObjectId(1), list.atObjectId(2)], [id, id, 0]);
});

test('a copy that outlives its drawing forgets the records it named', () => {
  const converter = new BackstageConvert();
  converter.openFile('');
  const current = () => draw.currentDatabase();
  current().getLayerTable().add('Mine');
  const line = draw.objectIdToObject(current().modelSpace().addLine([0, 0], [3, 4]));
  line.layer = 'Mine';
  const [copy, other] = [line.clone(), line.clone()];
  new Database().modelSpace().database.free();
  other.layerId = common.zeroLayerId;
  assert.strictEqual(copy.layer, 'Mine');

  converter.openFile('');
  current().getLayerTable().add('Other');
  assert.deepStrictEqual([copy.layer, other.layer, xyz(copy.endPoint)], ['', '0', [3, 4, 0]]);
  assert.strictEqual(draw.objectIdToObject(current().modelSpace().addEntity(copy)).layer, '0');
});

test('records take no id of another drawing', () => {
  const layer = new Database().getLayerTable().getAt('0');
  const before = layer.linetypeObjectId;
  layer.linetypeObjectId = common.getLineTypeTable().add('Foreign');
  layer.lineWeight = NaN;
  assert.deepStrictEqual([layer.linetypeObjectId, layer.lineWeight], [before, -3]);
});
