'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const qv = require('Qv2DNode');
const { checkMethods, checkProperties, checkState, plain } = require('./cases.js');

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
  layers.addString('wood', 8);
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

// All that still refers to an erased block or layer shows what came under its name.
test('what comes takes the place of what was erased', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'blocks-'));
  const [draw, files] = [new qv.Draw(), new qv.BackstageConvert()];
  const door = new Database();
  const wood = objectOf(door.getLayerTable().add('wood'));
  wood.linetypeObjectId = door.getLineTypeTable().add('dashed');
  wood.colorIndex = 3;
  door.currentlyLayerName = 'wood';
  for (const x of [1, 2]) door.modelSpace().addLine([x, 0], [x, 9]);
  const source = new Database();
  source.insert('door', door);
  source.modelSpace().insertBlock([0, 0], 'door', 1, 0);
  files.openFile('');
  draw.currentDatabase().marge(door, new Resbuf());
  assert.ok(files.writeFile(`${folder}/door.qvweb`));
  const ways = {
    insert: (drawing) => drawing.insert('door', door),
    InsertBlock: () => draw.InsertBlock(`${folder}/door.qvweb`, 'door'),
    marge: (drawing) => drawing.marge(source, new Resbuf()),
    addEntity: (drawing) => drawing.modelSpace().addEntity(entitiesOf(source.modelSpace())[0]),
  };
  for (const [name, bring] of Object.entries(ways)) {
    files.openFile('');
    const drawing = draw.currentDatabase();
    drawing.marge(drawingWithDoor(), new Resbuf());
    const reference = objectOf(drawing.modelSpace().insertBlock([0, 0], 'door', 1, 0));
    const line = objectOf(drawing.modelSpace().addLine([0, 0], [1, 1]));
    line.layer = 'wood';
    for (const each of [objectOf(reference.blockTableRecordId), drawing.getLayerTable().getAt('wood')]) each.erase();
    assert.ok(bring(drawing), name);
    assert.deepStrictEqual(namesIn(drawing.getBlockTable()), ['*Model_Space', 'door'], name);
    assert.deepStrictEqual(entitiesOf(objectOf(reference.blockTableRecordId)).map((each) => each.objtype), ['Line', 'Line'], name);
    assert.strictEqual(line.layer, 'wood', name);
    checkState(drawing.getLayerTable().getAt('wood'), { colorIndex: 3, linetype: 'dashed' });
  }
  fs.rmSync(folder, { recursive: true });
});

test('boxes follow all that is shown, also what comes back or comes late', () => {
  const drawing = new Database(), space = drawing.modelSpace();
  const blockWith = (name, width) => {
    const content = new Database();
    content.modelSpace().addLine([0, 0], [width, 1]);
    drawing.insert(name, content);
    return drawing.getBlockTable().getAll().map(objectOf).find((each) => each.name === name);
  };
  const right = () => space.getBoundingBox()[1].x;
  const part = blockWith('part', 7), house = blockWith('house', 1);
  space.addLine([0, 0], [5, 0]);
  house.insertBlock([0, 0], 'part', 1, 0);
  for (const [x, name] of [[100, 'part'], [20, 'house']]) space.insertBlock([x, 0], name, 1, 0);
  assert.strictEqual(right(), 107);
  part.erase();
  assert.strictEqual(right(), 21);
  blockWith('part', 50);
  assert.strictEqual(right(), 150);

  // This one makes its picture only when it is measured.
  part.addDimRadial([0, 0, 5], [3, 4, 5], 1);
  for (const width of [60, 400, 900]) {
    part.addLine([0, 0], [width, 5]);
    assert.strictEqual(right(), 100 + width);
  }

});

test('a picture counts from when its file comes', () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'late-'));
  fs.utimesSync(folder, 1, 1);  // nothing has come there for long
  const draw = new qv.Draw();
  new qv.BackstageConvert().openFile('');
  const drawing = draw.currentDatabase(), space = drawing.modelSpace();
  const content = new Database();
  content.modelSpace().addLine([0, 0], [1, 1]);
  drawing.insert('symbol', content);
  const logo = objectOf(draw.drawImage([0, 0], 20, 10, 0, path.join(folder, 'logo.png')));
  drawing.getBlockTable().getAll().map(objectOf).find(({ name }) => name === 'symbol').addEntity(logo);
  logo.erase();
  space.insertBlock([0, 0], 'symbol', 1, 0);
  const width = () => space.getBoundingBox()[1].x;
  for (let i = 0; i < 2; ++i) assert.strictEqual(width(), 1);
  fs.writeFileSync(path.join(folder, 'logo.png'), '');
  assert.strictEqual(width(), 20);
  fs.rmSync(folder, { recursive: true });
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

test('a survey in millimetres that is placed in metres lies in its place', () => {
  const [drawing, survey] = [new Database(), new Database()];
  survey.modelSpace().addLine([500123456, 5500654321], [500123456, 5500654322]);
  drawing.insert('survey', survey);
  const [line] = objectOf(drawing.modelSpace().insertBlock([0, 0], 'survey', 0.001, 0)).explode().map(objectOf);
  assert.ok(Math.hypot(line.startPoint.x - 500123.456, line.startPoint.y - 5500654.321) < 1e-8);

  const turned = new BlockReference();
  for (let degrees = 0; degrees < 90; ++degrees) {
    const turn = new Matrix();
    turn.rotation(degrees * Math.PI / 180, [0, 0, 1], [0, 0]);
    turned.blockTransform = turn;
    assert.strictEqual(turned.scaleFactors.x, 1);
  }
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

test('attributes come in the order of their definitions, and can be made anew', () => {
  const file = path.join(os.tmpdir(), `title ${process.pid}.qvweb`);
  const [draw, files, title] = [new qv.Draw(), new qv.BackstageConvert(), new Database()];
  const tags = ['PART', 'NUMBER', 'DATE'];
  for (const tag of tags) title.modelSpace().addAttributeDef(2.5, '', tag, tag, [0, 0]);
  files.openFile('');
  draw.currentDatabase().insert('title', title);
  for (let saves = 0; saves < 3; ++saves) {
    const reference = objectOf(draw.currentDatabase().modelSpace().insertBlock([0, 0], 'title', 1, 0));
    for (let times = 0; times < 2; ++times) {
      assert.ok(reference.createAttribute());
      assert.deepStrictEqual(tags.map((_, i) => reference.attributeItem(i).tag), tags);
      reference.attributeItem(1).erase();
      checkState(reference, { attributeCount: 2 });
      checkState(reference.attributeItem(1), { tag: 'DATE' });
      for (const left of [1, 0]) reference.attributeItem(left).erase();
    }
    assert.ok(files.writeFile(file) && files.openFile(file));
  }
  fs.rmSync(file);
});

test('fitted attributes keep their size', () => {
  for (const horizontalMode of [3, 5]) {
    const [title, drawing] = [new Database(), new Database()];
    const definition = objectOf(title.modelSpace().addAttributeDef(2.5, '', 'NAME', 'Valve', [1, 0]));
    Object.assign(definition, { horizontalMode, verticalMode: 0, alignmentPoint: [21, 0], isInvisible: false });
    drawing.insert('title', title);
    const reference = objectOf(drawing.modelSpace().insertBlock([0, 0], 'title', 1, 0));
    reference.scaleFactors = [1, 3, 1];
    reference.createAttribute();
    const attribute = reference.attributeItem(0);
    const { height, widthFactor } = attribute;
    checkState(objectOf(reference.explode()[0]), { height: plain(height), widthFactor: plain(widthFactor) });
    attribute.textString = 'Valve';
    checkState(attribute, { height: plain(height), widthFactor: plain(widthFactor) });
  }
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
