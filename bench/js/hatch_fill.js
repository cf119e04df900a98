'use strict';
// Solid fills against the package "earcut". That makes one triangle for each vertex, the engine two.
const path = require('node:path');
require('Qv2DNode');
const ours = require(path.join(path.dirname(require.resolve('Qv2DNode')), '../addons/hatch_fill.node'));

// The noise is half the distance between two vertices.
function ring(count) {
  let seed = 1;
  const noise = () => ((seed = (seed * 48271) % 2147483647) / 2147483647 - 0.5) * 2000 * Math.PI / count;
  return Array.from({ length: count }, (_, i) => {
    const angle = 2 * Math.PI * i / count;
    const radius = 1000 + 150 * Math.sin(7 * angle) + noise();
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  }).flat();
}

function timeOf(work) {
  const start = process.cpuUsage();
  work();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}
const best = (turns, measure, points) => Math.min(...Array.from({ length: turns }, () => measure(points)));

import(require.resolve('earcut')).then(({ default: earcut }) => {
  for (const [name, count, aim] of [['fill', 1000, 4], ['fill', 30000, 2], ['appendDrawAndSelect', 30000, 4]]) {
    const turns = Math.round(300000 / count);
    const [time, theirs] = [ours[name], (points) => timeOf(() => earcut(points))].map((measure) => best(turns, measure, ring(count)));
    console.log(`${name}, ${count} vertices: ${time.toFixed(2)} ms, earcut ${theirs.toFixed(2)} ms, ` +
      `ratio ${(time / theirs).toFixed(2)} (aim ${aim})`);
  }

  // Whether the allocator hands pages back between two turns is chance, and would hide how the work grows.
  ours.keepFreedMemory();
  for (const name of ['fill', 'appendDrawAndSelect']) {
    const [few, many] = [3000, 30000].map((count) => best(30, ours[name], ring(count)));
    console.log(`${name}: ten times the vertices take ${(many / few).toFixed(1)} times as long (aim 15)`);
  }
});
