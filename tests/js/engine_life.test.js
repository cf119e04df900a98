'use strict';
const assert = require('node:assert');
const path = require('node:path');
const test = require('node:test');
const v8 = require('node:v8');
const vm = require('node:vm');
const folder = path.dirname(require.resolve('Qv2DNode'));
const engine = require(path.join(folder, '../addons/engine_life.node'));
const { Database, Draw } = engine;
const draw = new Draw();
v8.setFlagsFromString('--expose-gc');
const collectGarbage = vm.runInNewContext('gc');

const facts = (object) => [object.objectID, object.handle, object.database, object.isErase(),
  object.isKindOf('KyDbObject'), object.clone(), object.erase(true)];
const gone = [0, '', undefined, false, false, undefined, false];
function hold(drawing) {
  const space = drawing.modelSpace();
  return { drawing, space, objectID: space.objectID, copy: space.clone() };
}
function assertGone({ space, objectID }) {
  assert.deepStrictEqual(facts(space), gone);
  assert.strictEqual(draw.objectIdToObject(objectID), undefined);
  assert.strictEqual(draw.objectIdToHandle(objectID), '');
}

test('the current drawing is borrowed, found again when it was renewed, and lost when it is closed', () => {
  assert.strictEqual(draw.currentDatabase(), undefined);
  assert.strictEqual(draw.handleToObject('018'), undefined);
  engine.openDrawing();
  const borrowed = draw.currentDatabase();
  borrowed.lineTypeScale = 5;
  assert.strictEqual(draw.velkorDatabase().lineTypeScale, 5);
  const handle = draw.objectIdToHandle(borrowed.zeroLayerId);
  const longer = handle.padStart(3, '0');
  assert.strictEqual(draw.handleToObject(longer).handle, handle);
  assert.strictEqual(draw.handleToObjectId(longer), borrowed.zeroLayerId);
  assert.strictEqual(draw.handleToObject(handle), undefined, 'too short');

  const held = hold(borrowed);
  engine.renewDrawing();
  assertGone(held);
  assert.strictEqual(borrowed.lineTypeScale, 1);
  borrowed.lineTypeScale = 6;
  assert.strictEqual(draw.currentDatabase().lineTypeScale, 6);

  engine.closeDrawing();
  assert.strictEqual(borrowed.lineTypeScale, 1, 'now one of its own');
  assert.strictEqual(draw.currentDatabase(), undefined);
});

test('an id among the arguments is null when a later one ends its drawing', () => {
  const drawing = new Database();
  const id = drawing.zeroLayerId;
  assert.strictEqual(engine.idBeforePoint(id, [1, 2]), id);
  const others = [];
  const ending = {
    valueOf() {
      drawing.free();
      for (let i = 0; i < 50; ++i) others.push(new Database().modelSpace());
    },
  };
  assert.strictEqual(engine.idBeforePoint(id, [ending, 2]), 0);
});

test('a stopped engine answers nothing, and a second start doesn\'t bring back what was there', () => {
  engine.openDrawing();
  const all = [hold(draw.currentDatabase()), hold(new Database())];
  for (let i = 0; i < 9; ++i) hold(new Database());  // collected after the stop
  for (const { drawing } of all) drawing.lineTypeScale = 5;

  const stopping = { valueOf: () => (engine.stopEngine(), 1) };
  assert.strictEqual(all[0].drawing.SetSysVarPoint('INSBASE', [stopping, 2]), false);
  for (const held of [...all, { drawing: new Database() }]) {
    assert.strictEqual(held.drawing.modelSpace(), undefined);
    assert.strictEqual(held.drawing.lineTypeScale, 0);
    if (held.space) assertGone(held);
    if (held.copy) assert.deepStrictEqual(facts(held.copy), gone);
  }

  collectGarbage();
  engine.startEngine();
  engine.openDrawing();
  for (const held of all) {
    assertGone(held);
    assert.strictEqual(held.drawing.lineTypeScale, 1);
    assert.ok(held.copy.isKindOf('KyDbBlockTableRecord'));
  }
  assert.ok(draw.currentDatabase().modelSpace().isKindOf('KyDbBlockTableRecord'));
});
