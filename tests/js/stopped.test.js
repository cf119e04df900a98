'use strict';
const assert = require('node:assert');
const test = require('node:test');
const qv = require('Qv2DNode');

const draw = new qv.Draw();
const drawing = draw.currentDatabase();
const values = [qv.Point, qv.Vector, qv.Matrix, qv.Resbuf, qv.Select]; // these work without an engine

// Objects of the current drawing, and one of each class that a script makes itself.
function objects() {
  drawing.modelSpace().addLine([0, 0], [10, 10]);
  const found = [];
  for (let handle = 1; handle < 400; ++handle) found.push(draw.handleToObject(handle.toString(16).padStart(3, '0')));
  const classes = Object.values(qv).filter((each) => /^[A-Z]/.test(each.name) && !values.includes(each));
  return [drawing, draw, ...found.filter(Boolean), ...classes.map((Class) => new Class())];
}

function isZero(value, name) {
  if (name === 'getColorRGB') return String(value) === '255,255,255';
  if (name === 'addVertexAt') return value === 'eInvalidInput';
  if (/^(pattern|gradient)Type$|^hatchStyle$/.test(name)) return /^k(PreDefined|Normal)/.test(value);
  if (value === 'eOk') return true; // the status 0
  if (name.startsWith('setDimVar')) return value !== false; // dimensions confirm whatever happened
  if (name === 'textAttachment' || name === 'attachment') return value === 2;
  if (name === 'horizontalMode') return value === 1;
  if (name === 'getDimBlockScale') return value.x === 1 && value.y === 1 && value.z === 1;
  if (/^set(Position|BlockName)$/.test(name)) return value === 'eInvalidInput';
  if (name === 'compareObject') return value === -1;
  if (name === 'getCurrentPath' || name === 'drawColor') return true; // known without an engine
  if (name === 'done') return value; // of an iterator
  if (value instanceof qv.Matrix) return value.isEqualTo(new qv.Matrix());
  if (name === 'getWidthsAt') return String(value) === '0,0';
  if (value instanceof qv.Point || value instanceof qv.Vector) return value.x === 0 && value.y === 0 && value.z === 0;
  if (value instanceof qv.Resbuf) return value.count === 0;
  return !value || value === '0,0,0' || (Array.isArray(value) && value.length === 0);
}

test('once the engine has stopped, every member answers its zero value', () => {
  const all = objects();
  assert.ok(new Set(all.map((object) => object.constructor)).size > 45);
  assert.strictEqual(all.find((object) => object instanceof qv.Line).endPoint.x, 10);
  qv.stopAll(0);
  for (const object of all) {
    for (const name in object) {
      if (name === 'objtype') continue;
      const answer = typeof object[name] === 'function' ? object[name]() : object[name];
      assert.ok(isZero(answer, name), `${object.objtype}.${name}: ${answer}`);
    }
  }
});
