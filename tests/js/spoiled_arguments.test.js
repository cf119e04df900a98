'use strict';
const assert = require('node:assert');
const { execFileSync } = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const test = require('node:test');
const engine = require('Qv2DNode');
const { Scene, draw } = require('./scene.js');
const { run } = require('./separate.js');
const { classes } = require('./surface.js');

// Each constructor, method, accessor and function gets a well-formed call in which one argument at a time is spoiled.
// None may throw or take long. What it leaves is drawn, selected from and saved: the save fails, or the file opens.

process.chdir(fs.mkdtempSync(`${os.tmpdir()}/spoiled-`));
const files = new engine.BackstageConvert();
const mostSeconds = /asan/.test(process.env.LD_PRELOAD) ? 30 : 1;
const numbers = [NaN, Infinity, -Infinity, 1e308, 5e-324, 0, -1, 2 ** 31];
const megabyte = `${'x'.repeat(1023)} `.repeat(1024);
const stranger = new Scene(new engine.Database());
const replaced = (args, place, value) => args.map((each, index) => (index === place ? value : each));

function newScene() {
  files.openFile('');
  const scene = new Scene(draw.currentDatabase());
  scene.space.addLine([0, 0], [30, 30]);
  return scene;
}
newScene();
files.writeFile('small.qvweb');

function wrongIds(scene) {
  const erased = scene.subject('Line');
  erased.erase();
  const gone = new Scene(new engine.Database());
  const dead = gone.argument('id');
  gone.drawing.free();
  return (scene.wrongIds = [erased.objectID, scene.drawing.zeroLayerId, scene.space.objectID, stranger.argument('blockId'), dead]);
}

// What may stand in the place of a value like this one.
function spoiled(value, isId, scene) {
  if (typeof value === 'string') return ['', megabyte];
  if (Array.isArray(value)) return [...numbers.map((number) => [number, ...value.slice(1)]), value.map(() => 1e308)];
  if (value instanceof engine.Point || value instanceof engine.Vector) return spoiled([value.x, value.y, value.z]);
  if (isId) return [0, -1, NaN, ...(scene.wrongIds ?? wrongIds(scene))];
  return typeof value === 'number' ? numbers : [NaN, ''];
}

// Every way to hand a class something: `call(subject, args)`, with well-formed arguments for a scene.
function* usesOf(name) {
  const { constructorKinds, methods, accessors } = classes[name];
  const use = (member, kinds, call) => {
    const mayChange = !/^(get|Get|at[A-Z])/.test(member.name);
    return { ...member, kinds, call, mayChange, argumentsIn: (scene) => scene.arguments(kinds) };
  };
  yield use({ name: 'new', from: name }, constructorKinds, (_, args, scene) => scene.space.addEntity(new engine[name](...args)));
  for (const method of methods) yield use(method, method.kinds, (subject, args) => subject[method.name](...args));
  for (const accessor of accessors) {
    const kinds = [/Id$/.test(accessor.name) ? 'id' : 'value'];
    yield { ...use(accessor, kinds, (subject, [value]) => { subject[accessor.name] = value; }),
      argumentsIn: (scene) => [scene.subject(name)[accessor.name]] };
  }
}

// Whatever follows a call may take ten times as long: it draws all that the calls before have left.
function quickly(what, work, limit = 10 * mostSeconds) {
  const before = process.cpuUsage().user;
  work();
  const seconds = (process.cpuUsage().user - before) / 1e6;
  assert.ok(seconds <= limit, `${what} took ${seconds} s`);
}

function show(what) {
  quickly(`drawing after ${what}`, () => new engine.Select().crossingSelect([-100, -100], [100, 100]));
}

function saveAndOpen(what) {
  if (!files.writeFile('spoiled.qvweb')) return;
  assert.ok(files.openFile('spoiled.qvweb'), `the file doesn't open after ${what}`);
}

const replacesTheDrawing = /^(openFile|readDwgFile)$/;
// What all entities do alike is tried on one of each family.
const isCommon = ({ from }) => /^(typed|QvObject|QvEntity|dimension)$/.test(from);
const representatives = /^(Line|Text|BlockReference|RotatedDimension|LayerTableRecord)$/;

// Whether there was anything to spoil.
function spoil(name, use, isText) {
  let scene;
  use.kinds.forEach((kind, place) => {
    const good = use.argumentsIn(scene ?? stranger)[place];
    if ((typeof good === 'string') !== isText) return;
    scene ??= newScene();
    for (const value of spoiled(good, /^id$|Id$/.test(kind), scene)) {
      if (replacesTheDrawing.test(use.name)) scene = newScene();
      const args = replaced(use.argumentsIn(scene), place, value);
      const subject = scene.subject(name);
      const what = `${name}.${use.name} with ${String(value).slice(0, 30)} at ${place}`;
      quickly(what, () => use.call(subject, args, scene), mostSeconds);
      if (use.mayChange) quickly(`exploding after ${what}`, () => subject.explode?.());
    }
  });
  return scene !== undefined;
}

for (const name of Object.keys(classes)) {
  test(name, () => {
    for (const use of usesOf(name)) {
      if (isCommon(use) && !representatives.test(name)) continue;
      // No file holds a text of a megabyte, so those get a drawing of their own.
      for (const isText of [false, true]) {
        if (!spoil(name, use, isText) || !use.mayChange) continue;
        show(`${name}.${use.name}`);
        saveAndOpen(`${name}.${use.name}`);
      }
    }
  });
}

test('the functions of the module', () => {
  const home = draw.getCurrentPath();
  const texts = ['', megabyte, 'a\0b', '\ud800', '.', ...numbers];
  const wellFormed = { log: ['line'], log_error: ['line'], log_warning: ['line'], qvlog_direct: ['line'],
    writeFile: ['note', 'text'], readFile: ['note'], getFileMd5: ['note'], init: [home],
    getVersionInformation: [''], getTempPath: [''], isValidDwgModule: [''] };
  for (const [name, args] of Object.entries(wellFormed)) {
    args.forEach((_, place) => {
      for (const value of texts) quickly(name, () => engine[name](...replaced(args, place, value)), mostSeconds);
    });
  }
  engine.init(home);
  // It would sleep for as long as the others say.
  for (const time of numbers.filter((number) => number < 1 || !Number.isFinite(number))) engine.qvsleep(time);
  for (const [call, status] of [['stopAll(NaN)', 0], ['stopAll(1e308)', 0], ['stopAll(2 ** 31)', 1], ['killProcess(NaN)', 0]]) {
    assert.strictEqual(run(`qv.${call}`).status, status, call);
  }
  newScene();
  saveAndOpen('the functions');
});

// An array that does something when its first element is looked at.
function trap(array, spring) {
  const element = { valueOf: () => (spring(), array[0]) };
  return Object.defineProperty([...array], 0, { get: () => (spring(), typeof array[0] === 'number' ? array[0] : element) });
}

// The places at which a use takes an array.
function arrayPlaces(use) {
  if (!use.kinds.some((kind) => /^(point|numbers|outline|colors?|value)$/.test(kind))) return [];
  const isArray = (value) => Array.isArray(value) || value instanceof engine.Point || value instanceof engine.Vector;
  return use.argumentsIn(stranger).flatMap((value, place) => (isArray(value) ? [place] : []));
}

function* trappedUses() {
  for (const name of Object.keys(classes)) {
    for (const use of usesOf(name)) {
      if (isCommon(use) && !representatives.test(name)) continue;
      // Gets the call ready; what it answers makes it.
      yield* arrayPlaces(use).map((place) => (scene) => {
        const args = use.argumentsIn(scene), subject = scene.subject(name);
        const array = Array.isArray(args[place]) ? args[place] : [1, 2, 3];
        return (spring) => use.call(subject, replaced(args, place, trap(array, spring)), scene);
      });
    }
  }
}

test('an argument ends the drawing while it is read', () => {
  for (const prepare of trappedUses()) {
    prepare(newScene())(() => files.openFile(''));
    const own = new Scene(new engine.Database());
    prepare(own)(() => own.drawing.free());
  }
  saveAndOpen('the traps');
});

// The engine stops once only. So each call is under way when the next one begins, and it stops under all of them.
// That takes a process with a deep stack.
test('an argument stops the engine', (t) => {
  const deep = '--stack-size=5000';
  if (!process.execArgv.includes(deep)) return void execFileSync(process.execPath, [deep, `--test-name-pattern=${t.name}`, __filename]);
  const scene = newScene();
  const calls = [...trappedUses()].map((prepare) => prepare(scene));
  const next = () => {
    if (calls.length === 0) return engine.stopAll(0);
    let isSprung = false;
    const spring = () => isSprung || ((isSprung = true), next());
    calls.pop()(spring);
    return spring();
  };
  next();
  assert.strictEqual(scene.space.addLine([0, 0], [1, 1]), 0);
});
