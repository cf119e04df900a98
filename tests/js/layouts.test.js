'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { BackstageConvert, Draw, Resbuf, Select } = require('Qv2DNode');
const { saveSheets } = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/sheet_file.node'));

const draw = new Draw();
const files = new BackstageConvert();

function show(layout) {
  assert.ok(draw.currentDatabase().SetSysVarString('CLAYOUTNAME', layout));
}

function at(point) {
  const select = new Select();
  select.selectAtPoint(point, new Resbuf(), 0.1);
  return select.asEntityName();
}

test('a script selects on the layouts of a drawing, also after it has saved that', (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'layouts-'));
  t.after(() => fs.rmSync(folder, { recursive: true }));
  const [first, second] = ['first', 'second'].map((name) => path.join(folder, `${name}.qvweb`));
  assert.ok(saveSheets(first));

  const bounds = [];
  for (const file of [first, second]) {
    assert.ok(files.openFile(file));
    bounds.push(draw.getDatabaseBound());
    show('Plan');
    const [whole] = at([125, 100]), [withoutWalls] = at([300, 130]);
    assert.ok(whole && withoutWalls && whole !== withoutWalls);
    assert.deepStrictEqual(at([100, 130]), [whole]);
    assert.deepStrictEqual(at([325, 100]), []);
    assert.ok(draw.objectIdToObject(whole));
    show('Detail');
    assert.strictEqual(at([0, 30]).length, 1);
    assert.strictEqual(at([-60, -50]).length, 1);
    assert.deepStrictEqual(at([30, 0]), []);
    assert.ok(files.writeFile(second));

    const line = draw.currentDatabase().modelSpace().addLine([0, -20], [100, -20]);
    show('Plan');
    assert.deepStrictEqual(at([325, 90]), [withoutWalls]);
    show('Model');
    assert.deepStrictEqual(at([50, -20]), [line]);
  }
  assert.deepStrictEqual(bounds[1], bounds[0], 'those of model space, though a sheet was current');
});

test('a hatch explodes also while a layout is current that nobody has seen', (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'layouts-'));
  t.after(() => fs.rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'sheets.qvweb');
  assert.ok(saveSheets(file) && files.openFile(file));
  draw.pathMoveTo([0, 0]);
  for (const corner of [[9, 0], [9, 9]]) draw.pathLineTo(corner);
  const hatch = draw.objectIdToObject(draw.drawPathToHatch());
  show('Plan');
  assert.strictEqual(hatch.explode().length, 1);
});
