'use strict';
const assert = require('node:assert');
const test = require('node:test');
const { Point, Vector, Matrix } = require('Qv2DNode');

const entries = [0, 1, 2, 3].flatMap((row) => [0, 1, 2, 3].map((column) => [row, column]));
function plain(value) {
  if (value instanceof Matrix) return { matrix: entries.map((entry) => value.get(...entry)) };
  if (value instanceof Point) return { point: [value.x, value.y, value.z] };
  if (value instanceof Vector) return { vector: [value.x, value.y, value.z] };
  return value;
}
const point = (x, y, z) => ({ point: [x, y, z] });
const vector = (x, y, z) => ({ vector: [x, y, z] });
const affine = (...rows) => ({ matrix: [...rows, 0, 0, 0, 1] });
const identity = plain(new Matrix());

const close = (a, b) => Math.abs(a - b) < 1e-12;
function assertSame(actual, expected, message) {
  const kind = expected && typeof expected === 'object' && Object.keys(expected)[0];
  if (!kind) return assert.strictEqual(actual, expected, message);
  assert.ok(actual[kind] && actual[kind].every((value, i) => close(value, expected[kind][i])),
    `${message}: ${JSON.stringify(actual)} instead of ${JSON.stringify(expected)}`);
}

// Each row: method, arguments, answer, and the object afterwards where the method changes it.
function check(make, rows) {
  for (const [name, args, answer, after] of rows) {
    const object = make();
    const call = `${name}(${args.map((value) => JSON.stringify(plain(value)))})`;
    const result = object[name](...args);
    assertSame(plain(result), answer, call);
    assertSame(plain(object), after || plain(make()), `the object after ${call}`);
    assert.notStrictEqual(result, object);
  }
}

test('what constructors make of their arguments', () => {
  const rows = [
    [new Point(), point(0, 0, 0)],
    [new Point(1, 2), point(1, 2, 0)],
    [new Point(1, 2, 'x'), point(1, 2, 0)],
    [new Point([1, 2, 3]), point(1, 2, 3)],
    [new Point(new Point(1, 2, 3)), point(1, 2, 3)],
    [new Point(7), point(0, 0, 0)],
    [new Point([7]), point(0, 0, 0)],
    [new Point('1,2'), point(0, 0, 0)],
    [new Point(new Vector(1, 2, 3)), point(0, 0, 0)],
    [new Vector(1, 2, 3, 4), vector(1, 2, 3)],
    [new Vector(1, 2), vector(0, 0, 0)],
    [new Vector([1, 2, 3]), vector(0, 0, 0)],
    [new Vector(new Vector(1, 2, 3)), vector(0, 0, 0)],
    [new Matrix(2, [1], new Matrix()), identity],
  ];
  for (const [object, expected] of rows) assertSame(plain(object), expected, 'new object');
});

test('coordinates take numbers and nothing else', () => {
  for (const object of [new Point(1, 2, 3), new Vector(1, 2, 3)]) {
    object.x = 5;
    object.y = '6';
    object.z = undefined;
    assert.deepStrictEqual([object.x, object.y, object.z], [5, 2, 3]);
  }
});

const moved = new Matrix().translation(5, 0, 0);

test('Point', () => {
  check(() => new Point(1, 2, 3), [
    ['distanceTo', [1, 2], 3],
    ['distanceTo', [[1, 2, 5]], 2],
    ['distanceTo', ['x'], 0],
    ['add', [[1, 1, 1]], point(2, 3, 4)],
    ['add', [[1]], point(2, 3, 4)],
    ['add', [], point(0, 0, 0)],
    ['sum', [new Vector(1, 1, 1)], point(0, 1, 2)],
    ['sumVector', [new Point(1, 1, 1)], point(0, 1, 2)],
    ['sumVector', [[1, 1, 1]], point(0, 0, 0)],
    ['isEqualTo', [new Point(1, 2, 3.00000001)], true],
    ['isEqualTo', [[1, 2, 3]], false],
    ['transformBy', [moved], true, point(6, 2, 3)],
    ['transformBy', [{}], false],
    ['transformBy', [new Point(1, 1, 1)], false],
  ]);
});

test('Vector', () => {
  const other = new Vector(1, 1, 1);
  const zero = vector(0, 0, 0);
  check(() => new Vector(1, 2, 3), [
    ['add', [other], vector(2, 3, 4), vector(2, 3, 4)],
    ['add', [[1, 1, 1]], zero],
    ['sub', [other], vector(0, 1, 2), vector(0, 1, 2)],
    ['angle', [new Vector(-2, 1, 0)], Math.PI / 2],
    ['angleTo', [new Vector()], 0],
    ['angleToXyPlan', [1], undefined],
    ['rotateByXyPlan', [], undefined],
    ['crossProduct', [other], vector(-1, 2, -1)],
    ['isEqualTo', [new Vector(1, 2, 3)], 1],
    ['isEqualTo', [other], 0],
    ['isZeroLength', [], false],
    ['length', [], Math.sqrt(14)],
    ['makeXAxis', [], true, vector(1, 0, 0)],
    ['makeYAxis', [], true, vector(0, 1, 0)],
    ['makeZAxis', [], true, vector(0, 0, 1)],
    ['mult', [2], vector(2, 4, 6), vector(2, 4, 6)],
    ['mult', ['2'], zero],
    ['negate', [], vector(-1, -2, -3), vector(-1, -2, -3)],
    ['rotateBy', [Math.PI / 2, new Vector(0, 0, 1)], vector(-2, 1, 3), vector(-2, 1, 3)],
    ['rotateBy', [Math.PI / 2], zero],
    ['transformBy', [moved], vector(1, 2, 3)],
  ]);
  check(() => new Vector(3, 0, 4), [['normalize', [], vector(0.6, 0, 0.8), vector(0.6, 0, 0.8)]]);
  check(() => new Vector(), [['normalize', [], zero], ['isZeroLength', [], true]]);
});

test('Matrix', () => {
  const doubled = affine(2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0);
  const turned = affine(0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0);
  const make = () => {
    const matrix = new Matrix();
    matrix.scaling(2);
    return matrix;
  };
  const doubledAndMoved = affine(2, 0, 0, 10, 0, 2, 0, 0, 0, 0, 2, 0);
  const movedAndDoubled = affine(2, 0, 0, 5, 0, 2, 0, 0, 0, 0, 2, 0);
  check(make, [
    ['det', [], 8],
    ['get', [1.9, 1.2], 2],
    ['get', [4, 0], 0],
    ['get', [0, -1], 0],
    ['get', [1], 0],
    ['set', [0, 3, 5], true, movedAndDoubled],
    ['set', [0, 4, 5], false],
    ['set', [2 ** 31, 0, 5], false],
    ['set', [0, 3], false],
    ['invert', [], true, affine(0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 0.5, 0)],
    ['isEqualTo', [make()], true],
    ['isEqualTo', [moved], false],
    ['isScaledOrtho', [], false],
    ['isSingular', [], false],
    ['isUniScaledOrtho', [], false],
    ['postMultBy', [moved], doubledAndMoved, doubledAndMoved],
    ['preMultBy', [moved], movedAndDoubled, movedAndDoubled],
    ['postMultBy', [[1]], identity],
    ['rotation', [Math.PI / 2, [0, 0, 1]], true, turned],
    ['rotation', [Math.PI / 2, new Vector(0, 0, 1), [1, 0]], true, affine(0, -1, 0, 1, 1, 0, 0, -1, 0, 0, 1, 0)],
    ['rotation', [Math.PI / 2, 0, 0, 1], false],
    ['rotation', [Math.PI / 2, 0, 1], false],
    ['rotation', [Math.PI / 2], false],
    ['scaling', [2, [1, 0]], true, affine(2, 0, 0, -1, 0, 2, 0, 0, 0, 0, 2, 0)],
    ['scaling', [2, [1, 0], 3], false],
    ['scaling', [], false],
    ['setToIdentity', [], true, identity],
    ['translation', [1, 2], affine(1, 0, 0, 1, 0, 1, 0, 2, 0, 0, 1, 0)],
    ['translation', [], identity],
    ['transposeIt', [], doubled],
  ]);
});
