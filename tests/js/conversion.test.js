'use strict';
const assert = require('node:assert');
const path = require('node:path');
const test = require('node:test');
const { inspect } = require('node:util');
const engine = path.dirname(require.resolve('Qv2DNode'));
const read = require(path.join(engine, '../addons/conversions.node'));
const { Point, Vector } = read;

const xyz = (value) => (value && value.objtype ? [value.x, value.y, value.z] : value);
// Each row: function, arguments, answer.
function check(rows) {
  for (const [name, args, expected] of rows) {
    assert.deepStrictEqual(xyz(read[name](...args)), expected, `${name} ${inspect(args)}`);
  }
}

test('numbers are cut off towards zero, other types refused', () => {
  check([
    ['int32', [2.9], 2],
    ['int32', [-2.9], -2],
    ['int32', ['2'], undefined],
    ['int32', [], undefined],
    ['int32', [NaN], 0],
    ['int32', [Infinity], 0],
    ['uint32', [-1], 2 ** 32 - 1],
    ['uint32', [2 ** 32 + 5], 5],
    ['int64', [2 ** 40 + 0.5], 2 ** 40],
    ['numbers', [[1, 'a', 2]], [1, 2]],
    ['numbers', [[]], []],
    ['numbers', [1, 2, 'a', 3], [1, 2]],
    ['numbers', ['a'], undefined],
    ['numbers', [new Array(2 ** 32 - 1)], undefined],
  ]);
});

test('a missing truth value is no argument, but false when assigned', () => {
  check([
    ['bool', [undefined], undefined],
    ['bool', [1], undefined],
    ['bool', [true], true],
    ['assignedBool', [undefined], false],
    ['assignedBool', [null], undefined],
  ]);
});

test('points and vectors', () => {
  check([
    ['point', [[1, 2]], [1, 2, 0]],
    ['point', [['1', 2, 3, 4]], [1, 2, 3]],
    ['point', [[1]], undefined],
    ['point', [new Point(1, 2, 3)], [1, 2, 3]],
    ['point', [new Vector(1, 2, 3)], undefined],
    ['point', [new Proxy(new Point(1, 2, 3), {})], undefined],
    ['point', [1, 2], [1, 2, 0]],
    ['point', [1], undefined],
    ['point', ['12', 3], undefined],
    ['point2d', [1, 2, 3], [1, 2, 0]],
    ['point2d', [[1, 2, 3]], [1, 2, 0]],
    ['point2d', [1], undefined],
    ['vector', [[2]], [2, 2, 2]],
    ['vector', [[]], undefined],
    ['vector', [[1, 2]], [1, 2, 0]],
    ['vector', [new Vector(1, 2, 3)], [1, 2, 3]],
    ['vector', [new Point(1, 2, 3)], undefined],
    ['scale', [1, 2, 3], [1, 2, 3]],
    ['afterPoint', [1, 2, 3, 4], 4],
    ['afterPoint', [[1, 2], 4], 4],
    ['afterPoint', [1, 2, 3], undefined],
    ['afterPoint2d', [1, 2, 3], 3],
  ]);
});

test('colours: red, green, blue, method, alpha', () => {
  const rows = [
    ['#FF8000', [255, 128, 0, 3, 255]],
    ['#fff', [0, 15, 255, 3, 255]],
    ['# 1', [0, 0, 0, 3, 255]],
    ['#FFFFFFFFFF', [255, 255, 255, 3, 255]],
    ['1,2,3,4', [1, 2, 3, 3, 4]],
    ['300, -1,x', [44, 255, 0, 3, 255]],
    ['1,2', [0, 0, 0, 3, 255]],
    ['7', undefined],
    ['07', [255, 255, 255, 3, 255]],
    [[300, 0, 0], [44, 0, 0, 3, 255]],
    [['1', 2, 3, 4, 5], [1, 2, 3, 3, 4]],
    [[5], [0, 0, 255, 3, 255]],
    [[], [255, 255, 255, 3, 255]],
    [[1, 2], [255, 255, 255, 3, 255]],
    [0, [255, 255, 255, 2, 255]],
    [256.9, [255, 255, 255, 1, 255]],
    [true, undefined],
    [{}, undefined],
  ];
  for (const [value, expected] of rows) check([['assignedColor', [value], expected], ['color', [value], expected]]);
  check([
    ['color', [1, 2], undefined],
    ['color', [1, 2, 3], [1, 2, 3, 3, 255]],
    ['color', [1, 2, 3, 4, 5], [1, 2, 3, 3, 4]],
    ['color', [], undefined],
    ['afterColor', [1, 2, 3, 4, 5], 5],
    ['afterColor', ['07', 5], 5],
    ['colorText', [255, 128, 0], '255,128,0'],
  ]);
});

test('text returns as it came', () => {
  const units = Array.from({ length: 0xffff }, (_, i) => String.fromCharCode(i + 1)).join('');
  for (const text of ['', 'plain', 'a\\b', 'é中文', '\ud83d\ude00', 'lone \ud800 and \udc00', units]) {
    assert.strictEqual(read.drawingText(text), text);
  }
  check([
    ['drawingText', ['a\0b'], 'a'],
    ['drawingText', [5], undefined],
    ['drawingText', [new String('a')], undefined],
    ['drawingTextLength', ['中é'], 4],
    ['drawingTextLength', ['\ud83d'], 7],
    ['utf8', ['é中\ud83d\ude00\0b'], 'é中\ud83d\ude00'],
    ['utf8', ['\ud800'], '\ufffd'],
  ]);
});

test('enumerations: names outwards, numbers inwards', () => {
  check([
    ['statusName', [0], 'eOk'],
    ['statusName', [5], 'eInvalidOpenState'],
    ['statusName', [6], 'Other Error'],
    ['statusName', [-1], 'Other Error'],
    ['attachmentPoint', [9.9], 9],
    ['attachmentPoint', [0], 24],
    ['attachmentPoint', [-1], 24],
    ['attachmentPoint', [2 ** 32 + 1], 24],
    ['gradientType', [NaN], 1],
    ['gradientType', [-0.5], 0],
    ['attachmentPoint', ['9'], undefined],
    ['gradientType', [0.5], 0],
    ['gradientType', [-3], 1],
    ['lineWeight', [211], 211],
    ['lineWeight', [-1.5], -1],
    ['lineWeight', [14], -3],
  ]);
});

test('lists of colours and points', () => {
  check([
    ['colors', [['#010203', '1,2', {}, 7]], ['1,2,3', '0,0,0', '0,0,0', '255,255,255']],
    ['colors', ['#010203'], undefined],
  ]);
  const points = (value) => read.points(value)?.map(xyz);
  assert.deepStrictEqual(points([1, 2, 3, 4, 5]), [[1, 2, 0], [3, 4, 0]]);
  assert.deepStrictEqual(points([1, 2, 3, 'x', 5, 6]), [[1, 2, 0]]);
  assert.strictEqual(points(1), undefined);
});

test('what the script throws while it is read reaches the script', () => {
  const mine = new Error('mine');
  const trap = { valueOf: () => { throw mine; } };
  const list = new Proxy([], {});
  for (const name of ['point', 'vector', 'color']) {
    assert.throws(() => read[name]([1, trap, 3]), mine, name);
    assert.throws(() => read[name]([1, Symbol('s'), 3]), TypeError, name);
    assert.strictEqual(read[name](list), undefined, name);
  }
  assert.throws(() => read.numbers(Object.defineProperty([], 0, { get: trap.valueOf })), mine);
  assert.throws(() => new Point([trap, 1]), mine);

  let depth = 0;
  const again = { valueOf: () => (++depth, read.point([again, 1])) };
  assert.throws(() => read.point([again, 1]), RangeError);
  assert.ok(depth > 10);
});

test('a fault of ours ends in the zero value', () => {
  assert.strictEqual(read.fail('reason'), 0);
});
