'use strict';
const fs = require('node:fs');
const net = require('node:net');
const os = require('node:os');
const test = require('node:test');
const v8 = require('node:v8');
const vm = require('node:vm');
const zlib = require('node:zlib');
const engine = require('Qv2DNode');

// Every member of every class is called with whatever a script can lay hands on, as receiver and as argument.
// Nothing is expected of the answers: the process must live, and the sanitizers must have nothing to say.

v8.setFlagsFromString('--expose-gc');
const collectGarbage = vm.runInNewContext('gc');
process.chdir(fs.mkdtempSync(`${os.tmpdir()}/hostile-`));

// Node.js keeps pointers of its own in objects like these.
const { port1 } = new MessageChannel();
const socket = new net.Socket();
const server = net.createServer().listen(0);
const nodeObjects = [port1, server._handle, new vm.Script('1'), zlib.createGzip()._handle, vm.createContext({}),
  new v8.Serializer(), fs.opendirSync('.'), new net.BlockList(), process.binding('fs').statValues];
for (const object of [...nodeObjects]) {
  for (const key of Reflect.ownKeys(object)) {
    const value = Object.getOwnPropertyDescriptor(object, key).value;
    if (value && typeof value === 'object') nodeObjects.push(value);
  }
}

// Whatever stands in a small drawing.
const draw = new engine.Draw();
const drawing = new engine.Database();
const space = drawing.modelSpace();
const entities = [space.addLine([0, 0], [1, 1]), space.addCircle([0, 0], 1), space.addArc2([0, 0], [1, 1], [2, 0])];
const first = space.objectID;
const inDrawing = Array.from({ length: entities[2] - first + 20 }, (_, i) => draw.objectIdToObject(first - 20 + i))
  .filter(Boolean);

const classes = Object.values(engine).filter(({ name }) => /^[A-Z]/.test(name));
const ours = classes.map((Class) => new Class());
const thrower = { valueOf() { throw new Error('mine'); }, toString() { throw new Error('mine'); } };
const sparse = [];
sparse.length = 2 ** 32 - 1;
const values = [...nodeObjects, ...ours, ...inDrawing.slice(-5), first, ...classes, undefined, null, true, 0, -1, 1.5,
  NaN, Infinity, -1e308, 2 ** 31, 2 ** 32, 10n, Symbol('s'), '', 'text', '\ud800', 'a\0b', '\\U+4E2D', '#', ',,', {}, [],
  [1], [1, 2], [1, 2, 3, 4], [[]], [NaN, '\udfff', thrower], [thrower], thrower, sparse, new Proxy([1, 2], {}),
  new Proxy(new engine.Point(), {}), Object.create(new engine.Point()), new Float64Array(3), Buffer.alloc(9), new Date(),
  () => 1, Promise.resolve(), new WeakMap(), Object.create(null), globalThis];

function attempt(work) {
  try {
    work();
  } catch (error) {
    if (!(error instanceof TypeError) && error.message !== 'mine') throw error;
  }
}

// Up to `most` arguments, another combination every time.
let turn = 0;
const pick = () => values[(turn = (turn * 31 + 17) % 1000003) % values.length];
const someArguments = (most) => Array.from({ length: turn % (most + 1) }, pick);

function callAll(Class) {
  for (const value of values) {
    attempt(() => new Class(value));
    attempt(() => Class(value, pick()));
    attempt(() => Reflect.construct(Class, someArguments(8), pick()));
  }
  for (const object of [new Class(), ...inDrawing.filter((each) => each instanceof Class)]) callMembers(Class, object);
  collectGarbage();
}

function callMembers(Class, object) {
  for (const name of Object.getOwnPropertyNames(Class.prototype)) {
    if (name === 'constructor') continue;
    const method = Class.prototype[name];
    for (const value of values) {
      attempt(() => method.call(value, pick()));
      attempt(() => object[name](value));
      attempt(() => object[name](pick(), value, pick()));
      attempt(() => object[name](...someArguments(8)));
    }
  }
  for (const name of Object.getOwnPropertyNames(object)) {
    for (const value of values) {
      attempt(() => Reflect.get(object, name, value));
      attempt(() => Reflect.set(object, name, pick(), value));
      attempt(() => { object[name] = value; });
    }
  }
}

for (const Class of classes) test(Class.name, () => callAll(Class));
test('all of them once the engine has stopped', () => {
  engine.stopAll(0);
  classes.forEach(callAll);
});

test.after(() => {
  port1.close();
  server.close();
  socket.destroy();
});
