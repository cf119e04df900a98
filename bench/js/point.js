'use strict';
// What the checks of the bindings cost: a "Point" against one written by hand without any, and a number of an entity
// in a drawing against a coordinate of that point. Aim: at most 1.5 times as long.
// ./run bench/js/point.js
const path = require('node:path');
const engine = require('Qv2DNode');
const plain = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/plain_point.node'));

const draw = new engine.Draw();
const circle = draw.objectIdToObject(draw.drawCircle(0, 0, 2.5));
const reading = (object, name) => `const p = ${object}; let sum = 0; for (let i = 0; i < n; i++) sum += p.${name}; return sum;`;
const getter = reading('new Point(1, 2.5, 3)', 'y');

// The code by hand, and ours where it differs.
const cases = {
  construct: ['let p; for (let i = 0; i < n; i++) p = new Point(i, 2, 3); return p;'],
  getter: [getter],
  method: [reading('new Point(1, 2, 3)', 'distanceTo(4, 5, i)')],
  'getter of an entity': [getter, reading('circle', 'radius')],
};
const calls = 200000;

for (const [name, codes] of Object.entries(cases)) {
  // The best of many turns, each class through code of its own.
  const sides = [plain, engine].map(({ Point }, index) => (
    { Point, work: new Function('Point', 'circle', 'n', codes[index] ?? codes[0]), best: Infinity }));
  for (let turn = 0; turn < 50; turn++) {
    for (const side of sides) {
      const start = process.hrtime.bigint();
      side.work(side.Point, circle, calls);
      side.best = Math.min(side.best, Number(process.hrtime.bigint() - start) / calls);
    }
  }
  const [byHand, ours] = sides.map(({ best }) => best);
  console.log(`${name}: ${ours.toFixed(1)} ns, by hand ${byHand.toFixed(1)} ns, ratio ${(ours / byHand).toFixed(2)}`);
}
