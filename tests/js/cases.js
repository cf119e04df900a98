'use strict';
const assert = require('node:assert');
const { Point, Vector } = require('Qv2DNode');

// Coordinates stand for points and vectors, class names for other objects; numbers lose their rounding errors.
function plain(value) {
  if (typeof value === 'number') return Math.round(value * 1e9) / 1e9 + 0;
  if (Array.isArray(value)) return value.map(plain);
  if (value instanceof Point || value instanceof Vector) return plain([value.x, value.y, value.z]);
  return value && value.objtype ? value.objtype : value;
}

// Each row: a method, its arguments and the answer.
exports.checkMethods = (object, rows) => {
  for (const [name, args, answer] of rows) {
    assert.deepStrictEqual(plain(object[name](...args)), answer, `${name}(${JSON.stringify(plain(args))})`);
  }
};

// Each row: a property, the value that it is given and what it holds afterwards.
exports.checkProperties = (object, rows) => {
  for (const [name, value, after] of rows) {
    object[name] = value;
    assert.deepStrictEqual(plain(object[name]), after, `${name} = ${JSON.stringify(plain(value))}`);
  }
};

// Whatever `expected` names.
exports.checkState = (object, expected) => {
  const state = Object.fromEntries(Object.keys(expected).map((name) => [name, plain(object[name])]));
  assert.deepStrictEqual(state, expected);
};

exports.plain = plain;
