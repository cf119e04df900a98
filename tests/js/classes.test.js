'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const path = require('node:path');
const test = require('node:test');
const engine = require('Qv2DNode');
const { classes, functions: functionNames } = require('./surface.js');

const classNames = Object.keys(classes);
// These leave out what every other class has in common.
const withoutType = /^(Ray|XLine|Draw|TextStyleTableRecord|.*Iter)$/;

test('every class and function is exported under its name, in order', () => {
  assert.deepStrictEqual(Object.keys(engine), [...classNames, ...functionNames]);
  for (const name of Object.keys(engine)) assert.strictEqual(engine[name].name, name);
});

for (const [name, { methods, accessors }] of Object.entries(classes)) {
  test(`${name} has exactly its members`, () => {
    const names = (members) => members.map((member) => member.name);
    const object = new engine[name]();
    const own = Object.getOwnPropertyNames(engine[name].prototype).filter((key) => key !== 'constructor');
    assert.deepStrictEqual(own, names(methods));
    assert.deepStrictEqual(Object.getOwnPropertyNames(object).sort(), names(accessors).sort());
    for (const { name: method, isEmpty } of methods) {
      if (isEmpty) assert.strictEqual(object[method]([1, 2], 1), undefined, method);
    }
  });
}

test('the documents name every member, where its class or family is described', () => {
  const page = fs.readFileSync(path.join(__dirname, '../../docs/javascript.md'), 'utf8');
  const namesIn = (text) => [...text.matchAll(/`(\w+)[`(]/g)].map((match) => match[1]);
  const described = new Map();
  for (const section of page.split(/^#+ /m)) {
    const [heading, ...lines] = section.split('\n');
    const rows = lines.filter((line) => line.startsWith('| `'));
    // The iterators have a second column of names.
    const members = rows.flatMap((row) => namesIn(/Iter`/.test(heading) ? row : row.split('|')[1]));
    for (const title of [heading, ...namesIn(heading)]) described.set(title, members);
  }
  const families = { typed: 'Nearly every class', curve: 'Every curve', dimension: 'Every dimension', record: 'Every record' };
  assert.deepStrictEqual(described.get('Functions').sort(), [...functionNames].sort());
  const everyMember = (name) => [...classes[name].methods, ...classes[name].accessors];
  const known = new Set(classNames.flatMap(everyMember).map((member) => member.name));
  for (const name of classNames) {
    assert.ok(described.has(name), `${name} has no section`);
    for (const { name: member, from } of everyMember(name)) {
      const section = described.get(families[from] ?? from) ?? described.get(name);
      assert.ok(section.includes(member), `${name}.${member} isn't described`);
    }
    assert.deepStrictEqual(described.get(name).filter((member) => !known.has(member)), [], `${name} has none of these`);
  }
});

test('an object knows its class, and no class inherits from another', () => {
  for (const name of classNames) {
    const object = new engine[name](NaN, 'x');
    assert.strictEqual(object.objtype, withoutType.test(name) ? undefined : name);
    assert.strictEqual(Object.getPrototypeOf(engine[name].prototype), Object.prototype);
    if (object.objtype) {
      object.objtype = 'other';
      assert.strictEqual(object.objtype, name);
    }
  }
});

test('a class makes the same object without "new", whatever the receiver', () => {
  const { Point } = engine;
  for (const point of [Point(1, 2, 3, 4), Point.call({}, [1, 2, 3]), Reflect.construct(Point, [1, 2, 3])]) {
    assert.ok(point instanceof Point);
    assert.deepStrictEqual([point.x, point.y, point.z], [1, 2, 3]);
  }
  class Mine extends Point {
    constructor() { super(3, 4); }
    far() { return this.distanceTo(0, 0); }
  }
  assert.strictEqual(new Mine().far(), 5);
});

test('methods refuse other receivers, accessors answer nothing', () => {
  const { Point, Vector } = engine;
  const point = new Point(1, 2, 3);
  // Newer versions of V8 tell an accessor only whose it is: first when it is set, then always.
  const version = parseInt(process.versions.v8), knowsReceiver = version < 14;
  for (const other of [{}, 5, 'text', null, undefined, new Vector(), Object.create(point), new Proxy(point, {})]) {
    assert.throws(() => point.distanceTo.call(other, 0, 0), TypeError);
    assert.strictEqual(Reflect.get(point, 'x', other), knowsReceiver ? 0 : 1);
    if (knowsReceiver) assert.strictEqual(Reflect.get(new Vector(1, 2, 3), 'x', {}), undefined);
    Reflect.set(point, 'x', version < 13 ? 9 : 1, other);
  }
  assert.strictEqual(point.x, 1);
});
