'use strict';
const assert = require('node:assert');
const test = require('node:test');
const engine = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');

const { Database, Draw } = engine;
const objectOf = (id) => new Draw().objectIdToObject(id);

test('layers and linetypes are added, found and listed by name', () => {
  const drawing = new Database();
  for (const [table, kind] of [[drawing.getLayerTable(), 'Layer'], [drawing.getLineTypeTable(), 'Linetype']]) {
    const before = table.getAll();
    const [b, c, a] = ['~b', '~c', '~a'].map((name) => table.add(name));
    objectOf(b).erase();
    checkMethods(table, [
      ['add', ['~a'], a],
      ['add', ['~b'], b],
      ['add', [''], 0],
      ['add', [5], 0],
      ['has', ['~b'], true],
      ['has', ['~A'], false],
      ['has', [], false],
      ['getAt', ['~a'], `${kind}TableRecord`],
      ['getAt', ['~a', 1], undefined],
      ['getAt', ['~b'], undefined],
      ['getAt', ['~b', false], undefined],
      ['getAt', ['~b', true], `${kind}TableRecord`],
      ['getAt', [], undefined],
      ['getAll', [], [...before, a, c]],
      ['getAll', [true], [...before, a, b, c]],
      ['getAll', ['true'], []],
    ]);
    assert.strictEqual(table.getAt('~c').objectID, c);
    const record = table.getAt('~c');
    checkProperties(record, [['name', '墙 π', '墙 π'], ['name', 5, '墙 π'], ['name', '~a', '墙 π']]);
    assert.strictEqual(table.getAt('墙 π').objectID, c);
  }
});

test('a linetype keeps its letters when a gap changes', () => {
  const [draw, select] = [new Draw(), new engine.Select()];
  draw.addTextStyle('letters', 'txt.shx', 'hztxt.shx', 1);
  draw.addLinetypeEx('heating', '1 -0.2 ("T=HW" "S=0.5" "X=-0.8" "Y=-0.25" "L=-0.8")', 'letters');
  draw.setLinetype('heating');
  draw.drawLine([0, 0], [20, 0]);
  const linetype = draw.currentDatabase().getLineTypeTable().getAt('heating');
  for (const gap of [-0.8, -0.9]) {
    linetype.setDashLengthAt(2, gap);
    assert.strictEqual(linetype.getDashLengthAt(2), gap);
    select.crossingSelect([1.1, 0.05], [1.9, 0.2]);
    assert.strictEqual(select.count, 1, 'the letters are there');
  }
});

test('a table in no drawing takes nothing', () => {
  checkMethods(new engine.LayerTable(), [
    ['add', ['a'], 0],
    ['has', ['a'], false],
    ['getAt', ['a'], undefined],
    ['getAll', [], []],
  ]);
  assert.strictEqual(new engine.TextStyleTable().getAll, undefined);
});

test('layers', () => {
  const drawing = new Database();
  const layer = drawing.getLayerTable().getAt('0');
  const linetypes = drawing.getLineTypeTable();
  const dashed = linetypes.add('dashed');
  const added = objectOf(drawing.getLayerTable().add('new'));
  checkState(added, {
    frozen: false, off: false, locked: false, isPlottable: true, color: '255,255,255', colorIndex: 7, lineWeight: 0,
    linetype: 'Continuous', linetypeObjectId: linetypes.getAt('Continuous').objectID,
  });
  for (const record of [layer, new engine.LayerTableRecord()]) {
    checkProperties(record, [
      ...['frozen', 'off', 'locked', 'isPlottable'].flatMap((flag) => [
        [flag, true, true], [flag, 0, true], [flag, undefined, false], [flag, 1, false],
      ]),
      ['lineWeight', 25.9, 25],
      ['lineWeight', '30', 25],
      ['lineWeight', 26, -3],
      ['lineWeight', -2, -2],
      ['lineWeight', NaN, -3],
      ['color', '#FF0000', '255,0,0'],
      ['color', '1', '255,0,0'],
      ['color', [0, 0, 255], '0,0,255'],
      ['colorIndex', '3', 5],
      ['colorIndex', 65537, 1],
      ['colorIndex', 0, 7],
      ['color', 256, '255,255,255'],
      ['linetypeObjectId', dashed, dashed],
      ['linetype', 'nowhere', 'dashed'],
      ['linetypeObjectId', layer.objectID, layer.objectID],
    ]);
    assert.strictEqual(record.linetype, '');
  }
  checkProperties(layer, [['linetype', 'dashed', 'dashed']]);
  checkProperties(new engine.LayerTableRecord(), [['linetype', 'dashed', '']]);
});

test('linetypes', () => {
  const linetype = new engine.LinetypeTableRecord();
  checkState(linetype, { name: '', numDashes: 0, comments: 'Continuous' });
  checkProperties(linetype, [
    ['comments', '- - 墙', '- - 墙'],
    ['comments', '', '- - 墙'],
    ['numDashes', 4.7, 4],
    ['numDashes', 2e9, 4],
    ['numDashes', '2', 4],
  ]);
  checkMethods(linetype, [
    ['setDashLengthAt', [0, 2.5], undefined],
    ['setDashLengthAt', [3], undefined],
    ['setDashLengthAt', [3, '5'], undefined],
    ['setDashLengthAt', [4, 5], undefined],
    ...[[0, 2.5], [1, -1], [2, 1], [3, -1], [4, 0], [-1, 0]].map(([at, length]) => ['getDashLengthAt', [at], length]),
    ['getDashLengthAt', [], 0],
  ]);
  linetype.setDashLengthAt(1, 0);
  assert.strictEqual(linetype.getDashLengthAt(1), 1e-10);
});

test('text styles', () => {
  const standard = objectOf(new Database().currentlyTextStyleId);
  for (const style of [standard, new engine.TextStyleTableRecord()]) {
    checkMethods(style, [
      ['setFont', ['宋体', false, true, 70000, 2, 'x'], 'eOk'],
      ['setFont', ['Arial', false, true, 134], undefined],
      ['setFont', ['Arial', 0, true, 134, 2], undefined],
      ['getFontInfo', [], ['宋体', false, true, 4464, 2]],
      ['isKindOf', ['KyDbTextStyleTableRecord'], true],
    ]);
    checkProperties(style, [
      ['shapeFile', true, true],
      ['vertical', true, true],
      ['vertical', 1, true],
      ['vertical', undefined, false],
      ['textSize', 2.5, 2.5],
      ['textSize', -1, 2.5],
      ['scale', 0.7, 0.7],
      ['obliquingAngle', 0.2, 0.2],
      ['fileName', 'txt.shx', 'txt.shx'],
      ['bigFontFileName', '大字.shx', '大字.shx'],
      ['bigFontFileName', '', ''],
    ]);
    checkState(style, { name: undefined, objtype: undefined, objectID: undefined });
  }
});

test('dimension styles keep their variables by code', () => {
  const drawing = new Database();
  const textStyle = drawing.currentlyTextStyleId;
  for (const style of [objectOf(drawing.handleToObjectId('15')), new engine.DimStyleTableRecord()]) {
    checkMethods(style, [
      ['setDimVarDouble', [140, 0.25], true],
      ['getDimVarDouble', [140.9], 0.25],
      ['setDimVarDouble', [999, 1], true],
      ['getDimVarDouble', [999], 0],
      ['setDimVarDouble', [140], undefined],
      ['setDimVarDouble', [140, '1'], undefined],
      ['setDimVarInt', [71, 1], true],
      ['getDimVarInt', [71], 1],
      ['setDimVarInt', [278, 300], true],
      ['getDimVarInt', [278], 44],
      ['getDimVarInt', [40], 0],
      ['getDimVarInt', ['40'], undefined],
      ['setDimVarString', [3, '毫米'], true],
      ['getDimVarString', [3], '毫米'],
      ['getDimVarString', [5], ''],
      ['setDimVarObjectId', [340, textStyle], true],
      ['getDimVarObjectId', [340], textStyle],
      ['setDimVarObjectId', [340, 0], true],
      ['getDimVarObjectId', [340], 0],
    ]);
    checkState(style, { objtype: 'DimStyleTableRecord' });
  }
});
