'use strict';
const assert = require('node:assert');
const test = require('node:test');
const qv = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');

const { Attribute, BlockReference, Database, Line, Matrix, PointEntity, RasterImage, RasterImageDef, Resbuf, Solid } = qv;
const objectOf = (id) => new qv.Draw().objectIdToObject(id);
const entitiesOf = (block) => block.getAllEntity().map(objectOf);
const namesIn = (table) => table.getAll().map((id) => objectOf(id).name);

// With the block "door": a line on the layer "wood", and the definition of an attribute.
function drawingWithDoor() {
  const [drawing, door] = [new Database(), new Database()];
  door.getLayerTable().add('wood');
  objectOf(door.modelSpace().addLine([0, 0], [2, 0])).layer = 'wood';
  door.modelSpace().addAttributeDef(2.5, 'Number?', 'NO', '7', [1, 1]);
  assert.strictEqual(drawing.insert('door', door), true);
  door.free();
  return drawing;
}

test('drawings are inserted and merged by layer', () => {
  const source = drawingWithDoor();
  source.modelSpace().addCircle([0, 0], 1);
  source.currentlyLayerName = 'wood';
  source.modelSpace().insertBlock([0, 0], 'door', 1, 0);
  const drawing = new Database();
  const layers = new Resbuf();
  layers.addString('wood');
  layers.addLong(5);
  checkMethods(drawing, [
    ['marge', [source], false], ['marge', [source, ['wood']], false], ['marge', [drawing, layers], false],
    ['insert', ['a'], false], ['insert', ['a', drawing], false], ['insert', [source, 'a'], false],
    ['marge', [source, layers], true], ['marge', [source, new Resbuf()], true], ['insert', ['图', new Database()], true],
  ]);
  assert.deepStrictEqual(entitiesOf(drawing.modelSpace()).map((each) => each.objtype).sort(),
    ['BlockReference', 'BlockReference', 'Circle']);
  assert.deepStrictEqual(namesIn(drawing.getBlockTable()), ['*Model_Space', 'door', '图']);
});

test('a block adds points, solids, images and references', () => {
  const drawing = drawingWithDoor();
  const space = drawing.modelSpace();
  checkState(objectOf(space.addPoint(1, 2)), { objtype: 'PointEntity', position: [1, 2, 0] });
  checkMethods(objectOf(space.addSolid([0, 0], [1, 0], [0, 1], [2, 3])), [['getPointAt', [3], [2, 3, 0]]]);
  checkMethods(objectOf(space.addImage([1, 1], [2, 0], [0, 3], 0)), [['getOrientation', [], [[1, 1, 0], [2, 0, 0], [0, 3, 0]]]]);
  checkMethods(objectOf(space.addImage2([1, 1], 4, 0)), [['getOrientation', [], [[1, 1, 0], [4, 0, 0], [0, 4, 0]]]]);
  const reference = objectOf(space.insertBlock([5, 5], 'door', 2, Math.PI / 2));
  checkMethods(reference, [
    ['getBlockName', [], 'door'],
    ['getGeomExtents', [], [[5, 5, 0], [5, 9, 0]]],
    ['intersectWith', [new Line(0, 6, 9, 7), 0], [[5, 6.555555556, 0]]],
  ]);
  checkState(objectOf(reference.explode()[0]), { endPoint: [5, 9, 0], layer: 'wood' });
  checkMethods(space, [['insertBlock', [[0, 0], 'gate', 1, 0], 0], ['addSolid', [[0, 0], [1, 0], [0, 1]], 0]]);
  checkMethods(objectOf(reference.blockTableRecordId), [['insertBlock', [[0, 0], 'door', 1, 0], 0]]);
});

test('a reference is placed, and takes only blocks of its own drawing', () => {
  const [drawing, other] = [drawingWithDoor(), drawingWithDoor()];
  const reference = objectOf(drawing.modelSpace().insertBlock([0, 0], 'door', 1, 0));
  const door = reference.blockTableRecordId;
  checkMethods(reference, [
    ['setPosition', [1, 2, 3], 'eOk'], ['setPosition', [], 'eInvalidInput'], ['position', [], [1, 2, 3]],
    ['setBlockName', ['gate'], 'eInvalidInput'], ['setBlockName', ['*Model_Space'], 'eOk'], ['getBlockName', [], '*Model_Space'],
  ]);
  checkProperties(reference, [
    ['blockTableRecordId', door, door], ['blockTableRecordId', other.modelSpace().objectID, door],
    ['scaleFactors', [2, 3], [2, 3, 0]], ['scaleFactors', 5, [2, 3, 0]], ['rotation', 7, 7], ['attributeCount', 3, 0],
  ]);
  const loose = new BlockReference([10, 20], door);
  checkMethods(loose, [['position', [], [10, 20, 0]], ['createAttribute', [], false], ['setBlockName', ['door'], 'eInvalidInput']]);
  loose.blockTransform = reference.blockTransform;
  checkState(loose, { scaleFactors: [2, 3, 1], rotation: 0.716814693, blockTransform: 'Matrix' });
  loose.blockTransform = new Matrix();
  checkState(loose, { scaleFactors: [1, 1, 1], rotation: 0 });
});

test('a reference makes attributes and takes those of scripts', () => {
  const [drawing, other] = [drawingWithDoor(), new Database()];
  const reference = objectOf(drawing.modelSpace().insertBlock([10, 0], 'door', 1, 0));
  const attribute = new Attribute([3, 4], 'oak', 'KIND');
  attribute.layerId = other.getLayerTable().add('labels');
  checkMethods(new BlockReference(), [['appendAttribute', [attribute], false]]);
  checkMethods(reference, [
    ['attributeItem', [0], undefined], ['createAttribute', [], true], ['createAttribute', [], false],
    ['appendAttribute', [new qv.Text()], false], ['appendAttribute', [attribute], true],
    ['attributeItem', [-1], undefined], ['attributeItem', [2], undefined],
  ]);
  other.free();
  checkState(reference.attributeItem(0), { tag: 'NO', textString: '7', alignmentPoint: [11, 1, 0], height: 2.5 });
  checkState(reference.attributeItem(1), { tag: 'KIND', textString: 'oak', layer: 'labels' });
  checkState(attribute, { tag: '', objectID: 0 });
});

test('a reference brings its block into another drawing, and survives its own', () => {
  const [source, drawing] = [drawingWithDoor(), new Database()];
  const reference = objectOf(source.modelSpace().insertBlock([0, 0], 'door', 1, 0));
  reference.createAttribute();
  const copy = objectOf(drawing.modelSpace().addEntity(reference));
  const loose = reference.clone();
  source.free();
  const stranger = drawingWithDoor();
  checkState(copy, { attributeCount: 0 });
  checkState(objectOf(copy.explode()[0]), { endPoint: [2, 0, 0], layer: 'wood' });
  checkState(objectOf(stranger.modelSpace().addEntity(loose)), { blockTableRecordId: 0 });
});

test('points, solids and images by themselves', () => {
  checkState(new PointEntity('a'), { position: [0, 0, 0] });
  checkProperties(new PointEntity(1, 2), [['position', 5, [1, 2, 0]], ['position', [3, 4, 5], [3, 4, 5]]]);
  checkMethods(new Solid([1, 1], [10, 0], [0, 10]), [
    ['getPointAt', [3], [0, 10, 0]], ['getPointAt', [4], false], ['getPointAt', [65536], [1, 1, 0]], ['getPointAt', [], undefined],
    ['setPointAt', [2, 5, 5], 'eOk'], ['setPointAt', [-1, [1, 1]], 'eInvalidInput'], ['setPointAt', [2], undefined],
    ['getPointAt', [2], [5, 5, 0]],
  ]);
  checkMethods(new RasterImage(), [
    ['setOrientation', [0, 0, 0, 10, 0, 0, 0, 5, 0], true], ['setOrientation', [0, 0, 10, 0, 0, 5], undefined],
    ['getOrientation', [], [[0, 0, 0], [10, 0, 0], [0, 5, 0]]],
  ]);
  checkProperties(new RasterImageDef(), [['sourceFileName', 'a\\图.png', 'a\\图.png'], ['sourceFileName', 1, 'a\\图.png']]);
});

test('rays, construction lines and iterators are empty', () => {
  const space = new Database().modelSpace();
  for (const made of [new qv.Ray(1, 2, 3), new qv.XLine()]) {
    assert.strictEqual(made.getStartPoint, undefined);
    checkState(objectOf(space.addEntity(made)), { objtype: 'Line', endPoint: [0, 0, 0] });
  }
  for (const name of Object.keys(qv).filter((each) => each.endsWith('Iter'))) {
    const what = name === 'BlockTableRecordIter' ? 'Entity' : 'Record';
    checkMethods(new qv[name](space), [
      ['start', [], false], ['done', [], true], ['step', [], false], [`get${what}Id`, [], 0], [`get${what}`, [], undefined],
      [`seek${what}Id`, [space.objectID], false], [`seek${what}`, [space], false],
    ]);
  }
});
