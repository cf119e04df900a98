'use strict';
const assert = require('node:assert');
const test = require('node:test');
const engine = require('Qv2DNode');
const { Scene, draw } = require('./scene.js');
const { checkMethods, checkState } = require('./cases.js');
const { classes } = require('./surface.js');

// Points with a coordinate that is no number: nobody would see an entity that has one.

const nowhere = [['12,5', '20'], [1, undefined], [Infinity, 0], new engine.Point(0, NaN)];
const scene = new Scene(draw.currentDatabase());
const values = ({ x, y, z }) => [x, y, z];
const entities = () => scene.space.getAllEntity().length;

// Every call that hands such a point on, at each place where one is taken.
function* callsWith(kinds, points = () => nowhere) {
  for (const [place, kind] of kinds.entries()) {
    if (kind !== 'point') continue;
    for (const point of points(scene.argument(kind, place))) yield scene.arguments(kinds).map((each, index) => (index === place ? point : each));
  }
}

const isOfDrawings = ({ accessors }) => accessors.some((accessor) => accessor.name === 'objectID');
const onlyAsks = /^(get|pointInPolygon|worldCoord|docCoord|path)/;

test('they become part of nothing in a drawing', () => {
  for (const [name, members] of Object.entries(classes)) {
    if (name !== 'Draw' && !isOfDrawings(members)) continue;
    for (const args of callsWith(members.constructorKinds)) {
      assert.strictEqual(scene.space.addEntity(new engine[name](...args)), 0, `new ${name}`);
    }
    for (const method of members.methods.filter((each) => !onlyAsks.test(each.name))) {
      for (const args of callsWith(method.kinds)) {
        const subject = scene.subject(name);
        const before = entities();
        const answer = subject[method.name](...args);
        assert.ok(!answer || answer === 'eInvalidInput', `${name}.${method.name} answers ${answer}`);
        assert.strictEqual(entities(), before, `${name}.${method.name}`);
      }
    }
    const subject = scene.subject(name);
    for (const accessor of members.accessors) {
      const before = subject[accessor.name];
      if (before?.objtype !== 'Point') continue;
      for (const point of nowhere) {
        subject[accessor.name] = point;
        assert.deepStrictEqual(values(subject[accessor.name]), values(before), `${name}.${accessor.name}`);
      }
    }
  }
});

test('points may lack a height, which is 0 then', () => {
  const flat = ([x, y]) => [[x, y, undefined], [x, y, NaN]];
  const isTaken = (answer) => (typeof answer === 'number' ? answer > 0 : answer);
  for (const [name, members] of Object.entries(classes)) {
    if (name !== 'Draw' && !isOfDrawings(members)) continue;
    for (const args of callsWith(members.constructorKinds, flat)) {
      assert.notStrictEqual(scene.space.addEntity(new engine[name](...args)), 0, `new ${name}`);
    }
    for (const method of members.methods.filter((each) => !onlyAsks.test(each.name))) {
      for (const args of callsWith(method.kinds, flat)) {
        const [answer, usual] = [args, scene.arguments(method.kinds)].map((each) => scene.subject(name)[method.name](...each));
        assert.deepStrictEqual(isTaken(answer), isTaken(usual), `${name}.${method.name}`);
      }
    }
    const subject = scene.subject(name);
    for (const accessor of members.accessors) {
      subject[accessor.name] = [3, 4, 0];
      const usual = subject[accessor.name];
      if (usual?.objtype !== 'Point') continue;
      subject[accessor.name] = [5, 6, 0];
      subject[accessor.name] = [3, 4, undefined];
      assert.deepStrictEqual(values(subject[accessor.name]), values(usual), `${name}.${accessor.name}`);
    }
  }
  assert.notStrictEqual(draw.drawPoint(1, 2, NaN), 0);
  assert.notStrictEqual(draw.drawPoint(Object.assign(new engine.Point(1, 2), { z: NaN })), 0);
});

test('sizes and angles that are no number are refused too', () => {
  const before = entities();
  for (const size of [Number('12,5'), Infinity]) {
    const circle = draw.objectIdToObject(draw.drawCircle([0, 0], 2));
    circle.radius = size;
    assert.strictEqual(circle.radius, 2);
    circle.erase();
    const made = [
      draw.drawCircle([0, 0], size), scene.space.addCircle([0, 0], size), draw.drawArc([0, 0], 1, size, 1),
      draw.drawText([0, 0], 'a', size), scene.space.addEntity(new engine.Circle(0, 0, size)),
    ];
    assert.strictEqual(new engine.Polyline().addVertexAt([0, 0], size, 0, 0), 'eInvalidInput');
    draw.pathMoveToEx([0, 0], 0, 0, size);
    draw.pathLineTo([1, 0]);
    made.push(draw.drawPathToPolyline());
    assert.deepStrictEqual(made, [0, 0, 0, 0, 0, 0]);
  }
  assert.strictEqual(entities(), before);
});

test('what a thing may lack counts as 0 when it is missing or no number', () => {
  draw.currentDatabase().insert('symbol', new engine.Database());
  for (const none of [NaN, Infinity, undefined, null]) {
    for (const [id, property] of [
      [draw.drawBlockReference([0, 0], 'symbol', 1, none), 'rotation'], [scene.space.insertBlock([0, 0], 'symbol', 1, none), 'rotation'],
      [draw.drawText([0, 0], 'a', 1, none, 0, 0, 1), 'rotation'], [scene.space.addText([0, 0], 'a', 1, none, 0, 0), 'rotation'],
      [draw.drawMText([0, 0], 'a', 1, none, 0, 1), 'width'], [draw.drawMText([0, 0], 'a', 1, 0, none, 1), 'rotation'],
      [draw.drawDimRadial([0, 0], [1, 0], none), 'leaderLength'], [draw.drawDimRotated([0, 0], [1, 0], [0, 1], none), 'rotation'],
    ]) {
      const thing = draw.objectIdToObject(id);
      assert.strictEqual(thing?.[property], 0, property);
      thing[property] = 1;
      thing[property] = none;
      assert.strictEqual(thing[property], 0, property);
    }
    draw.pathMoveToEx([0, 0], none, none, 0);
    draw.pathLineTo([1, 0]);
    assert.notStrictEqual(draw.drawPathToPolyline(), 0);
    checkState(draw.objectIdToObject(draw.drawText([0, 0], 'a', 1, 90, 1, 0, none)), { horizontalMode: 1 });
  }
  for (const missing of [undefined, null]) {
    const polyline = Object.assign(new engine.Polyline(), { constantWidth: 3 });
    checkMethods(polyline, [['addVertexAt', [[0, 0], 1, missing, missing], 'eOk'], ['getBulgeAt', [0], 1], ['getWidthsAt', [0], [3, 3]],
      ['addVertexAt', [[1, 0], missing, 1, 2], 'eOk'], ['getWidthsAt', [1], [1, 2]]]);
    checkMethods(draw, [['pathMoveToEx', [[0, 0], 1, 1, missing], true], ['pathLineTo', [[1, 0]], true]]);
    checkState(draw.objectIdToObject(draw.drawPathToPolyline()), { numVerts: 2 });
  }
});

test('lists with such a number are refused, and a height that is none is 0', () => {
  const hatch = scene.subject('Hatch');
  for (const none of [NaN, Infinity]) {
    assert.strictEqual(hatch.addPatternDefinition(0, 0, 0, 0, 1, [1, none]), 'eInvalidInput');
    assert.strictEqual(hatch.setGradientColors(['#FF0000', '#00FF00'], [0, none]), 'eInvalidInput');
    hatch.elevation = none;
    assert.strictEqual(hatch.elevation, 0);
  }
});

test('a path with such a point is drawn as nothing, and the next one as usual', () => {
  const square = [[0, 0], [1, 0], [1, 1], [0, 1]];
  for (const method of ['drawPathToPolyline', 'drawPathToSpline', 'drawPathToHatch']) {
    for (const point of nowhere) {
      const before = entities();
      for (const each of [...square, point]) draw.pathLineTo(each);
      assert.strictEqual(draw[method](), 0, method);
      assert.strictEqual(entities(), before);
    }
    for (const each of square) draw.pathLineTo(each);
    assert.notStrictEqual(draw[method](), 0, method);
  }
});
