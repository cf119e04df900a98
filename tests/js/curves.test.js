'use strict';
const assert = require('node:assert');
const test = require('node:test');
const { Database, Draw, Ellipse, Polyline, Spline } = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');

const objectOf = (id) => new Draw().objectIdToObject(id);

test('a polyline is filled vertex by vertex', () => {
  const polyline = new Polyline(1, 2, 3);
  checkMethods(polyline, [
    ['addVertexAt', [], 'eInvalidInput'],
    ['addVertexAt', [[0, 0]], 'eOk'],
    ['addVertexAt', [[10, 0], 0.5, 1, 2], 'eOk'],
    ['addVertexAt', [5, 5, 0.5], 'eOk'],
    ['addVertexAt', [[0, 5], 1, 2], 'eOk'],
    ['getWidthsAt', [1], [1, 2]],
    ['getBulgeAt', [1], 0.5],
    ['getPointAt', [2], [5, 5, 0.5]],
    ['getBulgeAt', [3], 0],
    ['getPointAt', [-1], [0, 0, 0]],
    ['getWidthsAt', [9], [0, 0]],
    ['setBulgeAt', [99, 1], 'Other Error'],
    ['setBulgeAt', [1], 'eOk'],
    ['setBulgeAt', [1, 1], 'eOk'],
    ['setPointAt', [2, 10, 5], 'eOk'],
    ['setWidthsAt', [0, 3, 4], 'eOk'],
    ['getWidthsAt', [0], [3, 4]],
    ['removeVertexAt', [4], 'Other Error'],
    ['pointInPolygon', [[12, 2.5]], true],
    ['pointInPolygon', [[12, 0]], false],
    ['pointInPolygon', [[0, 2]], true],
    ['pointInPolygon', [], false],
    ['pointInPolygon', [[NaN, 2]], false],
    ['pointInPolygon', [[Infinity, 2]], false],
    ['getEndParam', [], 5.141592654],
    ['getPointAtDist', [4], [4, 0, 0]],
    ['splitCurvesByParams', [[0.5]], ['Polyline', 'Polyline']],
    ['getOffsetCurvesEx', [1, [5, 1]], ['Polyline']],
    ['removeVertexAt', [3], 'eOk'],
  ]);
  checkProperties(polyline, [
    ['numVerts', 7, 3],
    ['constantWidth', 0.5, 0.5],
    ['isClosed', true, true],
    ['isClosed', 'no', true],
    ['isClosed', undefined, false],
  ]);
  const drawing = new Database();
  const resident = objectOf(drawing.modelSpace().addEntity(polyline));
  checkState(resident, { objtype: 'Polyline', numVerts: 3 });
  checkMethods(resident, [['addVertexAt', [0, 9], 'eOk'], ['getWidthsAt', [3], [0.5, 0.5]]]);
});

test('a point on an outline lies in it, however far away both are', () => {
  for (const far of [0, 5.5e6, 3e9, 1e12]) {
    const corner = (i, share = 1) => [far + share * 1e4 * Math.cos(i / 50), share * 2e4 * Math.sin(i / 50) - far];
    const outline = new Polyline();
    for (let i = 0; i < 314; ++i) outline.addVertexAt(corner(i));
    const answers = (share) => new Set(Array.from({ length: 313 }, (_, i) => {
      const [from, to] = [corner(i, share), corner(i + 1, share)];
      return outline.pointInPolygon([(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]);
    }));
    assert.deepStrictEqual([0.99, 1, 1.01].map(answers), [new Set([true]), new Set([true]), new Set([false])], `${far}`);
  }
});

test('whoever walks along a curve reaches its ends, forwards and backwards', () => {
  const space = new Database().modelSpace(), outline = new Polyline();
  [[0, 0], [700, 0, 0.4], [900, 500], [-300, 200]].forEach((vertex) => outline.addVertexAt(...[vertex.slice(0, 2), vertex[2] ?? 0]));
  const curves = [space.addLine([3, 4], [70, 90]), space.addCircle([3, 4], 7), space.addArc2([10, 0], [0, 10], [-10, 0]),
    space.addEllipse([1, 2], [500, 0, 0], 0.36), space.addEllipseArc([1, 2], [500, 0, 0], 0.02, 1, 6), space.addEntity(outline)];
  const isNear = (p, q) => Math.hypot(p.x - q.x, p.y - q.y) < 1e-6;
  for (const curve of curves.map(objectOf)) {
    const length = curve.getDistAtParam(curve.getEndParam());
    for (const steps of [7, 900, 4321]) {
      let onwards = 0, back = length;
      for (let i = 0; i < steps; ++i) [onwards, back] = [onwards + length / steps, back - length / steps];
      assert.ok(isNear(curve.getPointAtDist(onwards), curve.getEndPoint()), `${curve.objtype} in ${steps} steps`);
      assert.ok(isNear(curve.getPointAtDist(back), curve.getStartPoint()), `${curve.objtype} back in ${steps} steps`);
    }
    for (let i = 1; i < 1000; ++i) {
      const distance = length * i / 1000;
      assert.ok(Math.abs(curve.getDistAtParam(curve.getParamAtDist(distance)) - distance) < 1e-6, `${curve.objtype} at ${distance}`);
    }
  }
});

test('ellipses are made by their constructor and by a block; splines are empty', () => {
  const whole = { startAngle: 0, endAngle: 6.283185307, radiusRatio: 0.5, majorAxis: [10, 0, 0], minorAxis: [0, 5, 0] };
  const drawing = new Database();
  const block = drawing.modelSpace();
  checkState(new Ellipse(1, 2, 10, 0, 0.5), { ...whole, center: [1, 2, 0] });
  checkState(new Ellipse([1, 2, 3], 10, 0, 0.5), { ...whole, center: [1, 2, 3] });
  checkState(new Ellipse(1, 2, 10, 0), { center: [0, 0, 0], majorAxis: [1, 0, 0] });
  checkState(objectOf(block.addEllipse([1, 2], [10, 0, 0], 0.5)), { ...whole, objtype: 'Ellipse', center: [1, 2, 0] });
  assert.strictEqual(block.addEllipseArc([0, 0], [10, 0, 0], 0.5, 0), 0);
  const upper = objectOf(block.addEllipseArc([0, 0], [10, 0, 0], 0.5, 0, Math.PI));
  checkMethods(upper, [['getEndPoint', [], [-10, 0, 0]], ['getArea', [], 78.53981634]]);
  checkProperties(upper, [['majorAxis', [0, 0, 5], [10, 0, 0]], ['startAngle', 7.5, 7.5], ['radiusRatio', 2, 2]]);
  checkMethods(new Spline([0, 0]), [['getFitData', [], undefined], ['getSamplePoints', [1], []]]);
});
