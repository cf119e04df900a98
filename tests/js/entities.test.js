'use strict';
const assert = require('node:assert');
const test = require('node:test');
const { Arc, BlockTableRecord, Circle, Database, Draw, Ellipse, LayerTableRecord, Line, Point, Polyline, QvEntity } = require('Qv2DNode');
const { checkMethods, checkProperties, checkState, plain } = require('./cases.js');

const objectOf = (id) => new Draw().objectIdToObject(id);
const turn = 2 * Math.PI;
const unitArc = { center: [0, 0, 0], radius: 1, startAngle: 0, endAngle: 1.570796327 };
const line = (startPoint, endPoint) => ({ startPoint, endPoint });
const circle = (center, radius) => ({ center, radius });

test('a block adds entities and lists them, the newest first', () => {
  const drawing = new Database();
  const block = drawing.modelSpace();
  const source = new Line(0, 0, 10, 0);
  const ids = [];
  for (const [method, args, expected] of [
    ['addLine', [[0, 0], [10, 0, 5]], line([0, 0, 0], [10, 0, 5])],
    ['addLine', [0, 0, 0, 10, 0, 0], line([0, 0, 0], [10, 0, 0])],
    ['addLine', [0, 0, 10, 0]],
    ['addLine', [[0, 0]]],
    ['addRay', [new Point(1, 2, 3), [4, 5]], line([1, 2, 3], [4, 5, 0])],
    ['addXline', [[1, 2, 3], [1, 1, 1]], line([1, 2, 3], [2, 3, 4])],
    ['addCircle', [5, 5, 0, 2.5], circle([5, 5, 0], 2.5)],
    ['addCircle', [5, 5, 2.5]],
    ['addCircle', [[5, 5], '2.5']],
    ['addArc2', [[0, 0], [1, 1], [2, 0]], { center: [1, 0, 0], radius: 1, startAngle: 0, endAngle: 3.141592654 }],
    ['addArc2', [[0, 0], [1, 0], [2, 0]], unitArc],
    ['addArc3', [[2, 0], [0, 2], turn / 4], { ...unitArc, radius: 2 }],
    ['addArc3', [[0, 2], [2, 0], 3 * turn / 4], { ...unitArc, radius: 2, startAngle: 1.570796327, endAngle: 6.283185307 }],
    ['addArc3', [[0, 2], [2, 0], turn], unitArc],
    ['addEntity', [source], line([0, 0, 0], [10, 0, 0])],
    ['addEntity', [source], line([0, 0, 0], [10, 0, 0])],
    ['addEntity', [new LayerTableRecord()]],
    ['addEntity', [new QvEntity()]],
    ['addEntity', [{}]],
    ['addImageMark', [[0, 0], 1, 1, 'a', 'b', true]],
  ]) {
    const id = block[method](...args);
    if (expected) {
      checkState(objectOf(id), expected);
      ids.unshift(id);
    } else {
      assert.strictEqual(id, 0, method);
    }
    assert.deepStrictEqual(block.getAllEntity(), ids, method);
  }
  checkState(source, { objectID: 0, ...line([0, 0, 0], [10, 0, 0]) });
  for (const id of ids.splice(0, 2)) objectOf(id).erase();
  checkMethods(block, [
    ['getAllEntity', [], ids],
    ['addArc', [[0, 0], 1, 0, 1], undefined],
    ['getBoundingBox', [], [[-2, -2, 0], [10, 7.5, 5]]],
  ]);
  checkProperties(block, [['origin', [1, 2], [1, 2, 0]], ['origin', 5, [1, 2, 0]]]);

  checkMethods(new BlockTableRecord(), [
    ['addLine', [[0, 0], [1, 1]], 0],
    ['addEntity', [source], 0],
    ['getAllEntity', [], []],
    ['getBoundingBox', [], []],
  ]);
});

test('constructors take flat points by the number of their arguments', () => {
  for (const [entity, expected] of [
    [new Line(), line([0, 0, 0], [0, 0, 0])],
    [new Line(0, 0, 10, 0), line([0, 0, 0], [10, 0, 0])],
    [new Line([0, 0, 1], [10, 0, 2]), line([0, 0, 1], [10, 0, 2])],
    [Line([0, 0, 1], [10, 0, 2], 0, 0), line([0, 0, 0], [10, 0, 0])],
    [new Line(0, 0, 10), line([0, 0, 0], [0, 0, 0])],
    [new Arc(), unitArc],
    [new Arc(0, 0, 5, 0, 3), { center: [0, 0, 0], radius: 5, startAngle: 0, endAngle: 3 }],
    [new Arc([0, 0, 1], 5, 7, -1), { center: [0, 0, 1], radius: 5, startAngle: 0.716814693, endAngle: 5.283185307 }],
    [new Arc([0, 0], 5), unitArc],
    [new Circle(1, 2, 3), circle([1, 2, 0], 3)],
    [new Circle(1, 2, 3, 4), circle([1, 2, 3], 4)],
    [new Circle('1', 2), circle([0, 0, 0], 1)],
  ]) checkState(entity, expected);
});

test('lines, arcs and circles are changed by their properties', () => {
  const drawing = new Database();
  const block = drawing.modelSpace();
  const center = new Point(1, 2, 3);
  for (const [entity, rows] of [
    [new Line(1, 1, 2, 2), [['startPoint', [5, 6], [5, 6, 0]], ['endPoint', center, [1, 2, 3]], ['endPoint', 7, [1, 2, 3]]]],
    [new Arc(), [
      ['center', [1, 2, 3], [0, 0, 0]], ['center', center, [1, 2, 3]], ['radius', 5, 5], ['radius', '6', 5],
      ['startAngle', 1, 1], ['endAngle', -turn / 4, 4.71238898],
    ]],
    [new Circle(), [['center', [1, 2], [1, 2, 0]], ['radius', 5, 5], ['radius', '6', 5]]],
  ]) {
    const inDrawing = objectOf(block.addEntity(entity));
    assert.strictEqual(inDrawing.objtype, entity.objtype);
    checkProperties(entity, rows);
    checkProperties(inDrawing, rows);
  }
});

test('curves answer questions', () => {
  checkMethods(new Line(0, 0, 10, 0), [
    ['getArea', [], 0],
    ['getClosestPointTo', [[15, 5]], [10, 0, 0]],
    ['getClosestPointTo', [5], undefined],
    ['getClosestPointTo', ['5'], undefined],
    ['getDistAtParam', [0.5], 5],
    ['getDistAtPoint', [4, 0], 4],
    ['getEndParam', [], 1],
    ['getEndPoint', [], [10, 0, 0]],
    ['getFirstDerivByParam', [0.5], [10, 0, 0]],
    ['getFirstDerivByParam', [[5, 0]], [0, 0, 0]],
    ['getFirstDerivByPt', [[5, 0]], [10, 0, 0]],
    ['getFirstDerivByPt', [5], [0, 0, 0]],
    ['getParamAtDist', [5], 0.5],
    ['getParamAtPoint', [[5, 0]], 0.5],
    ['getParamAtPoint', [[5, 1]], 0],
    ['getPointAtDist', [4], [4, 0, 0]],
    ['getPointAtParam', [0.4], [4, 0, 0]],
    ['getPointAtParam', ['0.4'], [0, 0, 0]],
    ['getStartParam', [], 0],
    ['getStartPoint', [], [0, 0, 0]],
    ['getSamplePoints', [0.1], [[0, 0, 0], [10, 0, 0]]],
    ['splitCurvesByParams', [], []],
    ['splitCurvesByParams', [[]], []],
    ['splitCurvesByParams', ['0.5'], []],
    ['splitCurvesByPts', [[5, 0]], undefined],
    ['getOffsetCurvesEx', [2], []],
  ]);
  assert.strictEqual(new Circle(0, 0, 1).getArea(), Math.PI);
});

test('offsets and pieces of curves belong to the script', () => {
  const source = new Line(0, 0, 10, 0);
  checkState(source.getOffsetCurvesEx(2, 5, 5)[0], line([0, 2, 0], [10, 2, 0]));
  for (const params of [[[0.2, 0.5]], [0.5, 0.2]]) {
    const pieces = source.splitCurvesByParams(...params);
    assert.deepStrictEqual(pieces.map((piece) => [piece.objectID, piece.startPoint.x, piece.endPoint.x]),
      [[0, 0, 2], [0, 2, 5], [0, 5, 10]]);
  }
});

test('the point alone tells the side of an offset', () => {
  const square = new Polyline();
  for (const corner of [[0, 0], [100, 0], [100, 100], [0, 100]]) square.addVertexAt(corner);
  square.isClosed = true;
  for (const curve of [square, new Circle(50, 50, 50), new Arc(50, 50, 50, 0, 3), new Ellipse([50, 50], [40, 0], 0.8), new Line(0, 0, 100, 0)]) {
    const boxes = (distance) => curve.getOffsetCurvesEx(distance, [50, 40]).map((each) => plain(each.getGeomExtents()));
    assert.strictEqual(boxes(10).length, 1);
    assert.deepStrictEqual(boxes(-10), boxes(10), curve.objtype);
    for (const distance of [NaN, Infinity]) assert.deepStrictEqual(boxes(distance), [], curve.objtype);
  }
});

test('a copy of a solid line on a dashed layer is solid', () => {
  const drawing = new Database();
  const layer = drawing.getLayerTable().getAt('0');
  drawing.getLineTypeTable().add('dashed');
  layer.linetype = 'dashed';
  drawing.currentlyLineTypeName = 'Continuous';
  const solid = objectOf(drawing.modelSpace().addLine([0, 0], [1, 1]));
  drawing.currentlyLineTypeName = 'ByLayer';
  for (const space of [drawing.modelSpace(), new Database().modelSpace()]) {
    assert.strictEqual(objectOf(space.addEntity(solid.clone())).linetype, 'Continuous');
  }
});

test('a copy in another drawing keeps its layer and linetype', () => {
  const source = new Database();
  const layer = objectOf(source.getLayerTable().add('墙'));
  const linetype = objectOf(source.getLineTypeTable().add('dashed'));
  linetype.numDashes = 2;
  layer.color = '1,2,3';
  layer.linetype = 'dashed';
  const entity = objectOf(source.modelSpace().addLine([0, 0], [10, 0]));
  entity.layer = '墙';
  entity.linetype = 'dashed';

  const target = new Database();
  const copies = [entity, entity].map((each) => objectOf(target.modelSpace().addEntity(each)));
  source.free();
  for (const copy of copies) checkState(copy, { layer: '墙', linetype: 'dashed' });
  checkState(target.getLayerTable().getAt('墙'), { color: '1,2,3', linetype: 'dashed' });
  checkState(target.getLineTypeTable().getAt('dashed'), { numDashes: 2 });
  assert.strictEqual(target.getLayerTable().getAll().length, 2);
});

test('entities', () => {
  const drawing = new Database();
  const other = new Database();
  const layer = drawing.getLayerTable().add('墙');
  const linetype = drawing.getLineTypeTable().add('dashed');
  const block = drawing.modelSpace();
  const entity = objectOf(block.addLine([0, 0], [10, 0]));
  checkState(entity, { layer: '0', linetype: 'ByLayer', colorIndex: 256, lineWeight: -1, linetypeScale: 1, visible: true });
  checkProperties(entity, [
    ['color', '#FF0000', '255,0,0'],
    ['color', [1, 2], '255,255,255'],
    ['colorIndex', 65537, 1],
    ['colorIndex', '2', 1],
    ['layer', '墙', '墙'],
    ['layer', 'nowhere', '墙'],
    ['layerId', 2.5, layer],
    ['layerId', linetype, layer],
    ['linetype', 'dashed', 'dashed'],
    ['linetypeId', linetype, linetype],
    ['linetypeId', other.getLineTypeTable().add('dashed'), linetype],
    ['lineWeight', 26, 26],
    ['linetypeScale', 2.5, 2.5],
    ['visible', 1, true],
    ['visible', undefined, false],
    ['textStyleId', layer, 0],
  ]);
  checkMethods(entity, [
    ['getColorRGB', [], [255, 0, 0]],
    ['getGeomExtents', [], [[0, 0, 0], [10, 0, 0]]],
    ['explode', [], []],
    ['highlight', [], undefined],
    ['intersectWith', [new Line(5, 5, 5, -5), 0], [[5, 0, 0]]],
    ['intersectWith', [new Line(15, 5, 15, -5), 0], []],
    ['intersectWith', [new Line(15, 5, 15, -5), 1], [[15, 0, 0]]],
    ['intersectWith', [new Line(5, 5, 5, -5), 9], []],
    ['intersectWith', [new Line(5, 5, 5, -5)], []],
    ['intersectWith', [new Point(), 0], []],
  ]);
  checkMethods(new QvEntity(), [
    ['getColorRGB', [], [255, 255, 255]],
    ['getGeomExtents', [], []],
    ['explode', [], []],
  ]);
  checkState(new QvEntity(), { color: '0,0,0', colorIndex: 0, layer: '', linetype: '', linetypeScale: 0, visible: false });
});

test('extended data of entities by application, type and place', () => {
  const entity = objectOf(new Database().modelSpace().addLine([0, 0], [10, 0]));
  checkMethods(entity, [
    ['setxDataString', ['应用', '文本'], true],
    ['setxDataLong', ['应用', 5, 1], true],
    ['setxDataLong', ['应用', 6, 2, 'more'], true],
    ['setxDataDouble', ['other', 2.5], true],
    ['setxDataDouble', ['other', '2.5'], false],
    ['setxDataLong', ['other', 5, -1], false],
    ['getxDataString', ['应用'], '文本'],
    ['getxDataLong', ['应用'], 6],
    ['getxDataLong', ['应用', 1], 5],
    ['getxDataLong', ['应用', 1, 'more'], 6],
    ['getxDataLong', ['应用', 2], 0],
    ['getxDataLong', ['应用', '1'], 0],
    ['getxDataDouble', ['other'], 2.5],
    ['getxDataString', ['nobody'], ''],
  ]);
  const count = (...args) => entity.xdata(...args).count;
  assert.deepStrictEqual([count('other'), count('nobody'), count(5), count('other', 'other')], [2, 0, 0, 0]);
  assert.ok(count() > count('应用'));

  // Many values of two types in turns, from the last to the first, and changed once more.
  const places = Array.from({ length: 200 }, (_, i) => i);
  for (const i of [...places].reverse()) entity.setxDataLong('many', 2 * i, i);
  for (const i of places) {
    entity.setxDataString('many', `text ${i}`, i);
    if (i % 3 === 0) entity.setxDataLong('Many', -1, i);
  }
  assert.deepStrictEqual(places.map((i) => entity.getxDataLong('many', i)), places.map((i) => (i % 3 === 0 ? -1 : 2 * i)));
  assert.deepStrictEqual(places.map((i) => entity.getxDataString('many', i)), places.map((i) => `text ${i}`));
  assert.strictEqual(count('many'), 401);
});
