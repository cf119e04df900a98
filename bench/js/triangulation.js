'use strict';
// Filling one ring, against the package earcut. Aim: at most twice its time, and n log n.
const path = require('node:path');
const { makeRing, triangulate } = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/triangulator.node'));

// The best of as many turns as fit into a second, in milliseconds.
function best(work) {
  let least = Infinity;
  for (const end = performance.now() + 1000; performance.now() < end;) {
    const start = performance.now();
    work();
    least = Math.min(least, performance.now() - start);
  }
  return least;
}

import(require.resolve('earcut')).then(({ default: earcut }) => {
  const rows = {};
  ['star', 'comb', 'band'].forEach((name, kind) => {
    for (const count of [1000, 30000]) {
      const ring = makeRing(kind, count);
      if (triangulate(ring) !== 3 * (count - 2)) throw new Error(`the ${name} is not filled`);
      const engine = best(() => triangulate(ring)), other = best(() => earcut(ring));
      rows[`${name} ${count}`] = { 'engine ms': engine.toFixed(3), 'earcut ms': other.toFixed(3), ratio: (engine / other).toFixed(2) };
    }
  });
  console.table(rows);
});
