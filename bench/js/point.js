'use strict';
// What the checks of the bindings cost: a "Point" against one written by hand without any.
// ./run bench/js/point.js
const path = require('node:path');
const engine = require('Qv2DNode');
const plain = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/plain_point.node'));

const cases = {
  construct: 'let p; for (let i = 0; i < n; i++) p = new Point(i, 2, 3); return p;',
  getter: 'const p = new Point(1, 2.5, 3); let sum = 0; for (let i = 0; i < n; i++) sum += p.y; return sum;',
  method: `const p = new Point(1, 2, 3); let sum = 0;
           for (let i = 0; i < n; i++) sum += p.distanceTo(4, 5, i); return sum;`,
};
const calls = 200000;

for (const [name, code] of Object.entries(cases)) {
  // The best of many turns, each class through code of its own.
  const sides = [plain, engine].map(({ Point }) => ({ Point, work: new Function('Point', 'n', code), best: Infinity }));
  for (let turn = 0; turn < 50; turn++) {
    for (const side of sides) {
      const start = process.hrtime.bigint();
      side.work(side.Point, calls);
      side.best = Math.min(side.best, Number(process.hrtime.bigint() - start) / calls);
    }
  }
  const [byHand, ours] = sides.map(({ best }) => best);
  console.log(`${name}: ${ours.toFixed(1)} ns, by hand ${byHand.toFixed(1)} ns, ratio ${(ours / byHand).toFixed(2)}`);
}
