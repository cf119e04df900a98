'use strict';
// Selecting by place among a million short lines, arcs and polylines (7 : 2 : 1), against the package flatbush on
// the same boxes. Each turn has a process of its own. Times are those of the processor.
// ./run bench/js/selection.js [COUNT]
const { execFileSync } = require('node:child_process');

const places = {
  'at the origin': { x: 0, y: 0, size: 1000 },
  'far away': { x: 5e5, y: 4e6, size: 1000 },
  'one unit wide': { x: 0, y: 0, size: 1 },
};
const count = Number(process.argv[2] ?? 1e6);

function seeded(state) {
  return () => (state = (Math.imul(state, 1664525) + 1013904223) >>> 0) / 2 ** 32;
}

// Every entity fills a square of this side, and a window holds a hundred of them.
const sideOf = (place) => place.size / Math.sqrt(count);

function forEachSquare(place, howMany, side, seed, visit) {
  const random = seeded(seed), room = place.size - side;
  for (let i = 0; i < howMany; i++) {
    const x = place.x + room * random(), y = place.y + room * random();
    visit(x, y, x + side, y + side, i);
  }
}

function milliseconds(work) {
  const before = process.cpuUsage();
  work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}

// `find` answers a list. Each turn has windows of its own, so that no cache knows them.
function timeWindows(place, side, find) {
  let hits = 0, windows = Infinity;
  for (let turn = 0; turn < 10; turn++) {
    hits = 0;
    windows = Math.min(windows, milliseconds(() =>
      forEachSquare(place, 1000, side, 2 + turn, (x0, y0, x1, y1) => { hits += find(x0, y0, x1, y1).length; })));
  }
  return { windows, hits: hits / 1000 };
}

function engineTurn(place) {
  const { Draw, Polyline, Select } = require('Qv2DNode');
  const draw = new Draw(), space = draw.currentDatabase().modelSpace(), select = new Select(), side = sideOf(place);
  const lines = [];
  forEachSquare(place, count, side, 1, (x0, y0, x1, y1, i) => {
    if (i % 10 < 7) {
      const line = space.addLine(x0, y0, 0, x1, y1, 0);
      if (i % 100 === 0) lines.push([draw.objectIdToObject(line), x0, y0]);
    } else if (i % 10 < 9) {
      space.addArc3(x0, y0 + side / 2, 0, x0 + side / 2, y0, 0, 1.5 * Math.PI);
    } else {
      const polyline = new Polyline();
      [[x0, y0], [x1, y0], [x1, y1], [x0, y1]].forEach((corner) => polyline.addVertexAt(corner));
      space.addEntity(polyline);
    }
  });
  const find = (x0, y0, x1, y1) => {
    select.windowSelect(x0, y0, 0, [x1, y1, 0]);  // it wants four arguments
    return select.asEntityName();
  };
  global.gc();
  const before = process.memoryUsage.rss();
  const first = milliseconds(() => find(place.x, place.y, place.x + side, place.y + side));
  const bytes = (process.memoryUsage.rss() - before) / count;
  const { windows, hits } = timeWindows(place, 11 * side, find);
  const withEdits = milliseconds(() => forEachSquare(place, 10000, 11 * side, 99, (x0, y0, x1, y1, i) => {
    const [line, x, y] = lines[i % lines.length];
    line.startPoint = [x, y + side / 2, 0];
    find(x0, y0, x1, y1);
  }));
  return { first, windows, hits, bytes, edits: withEdits / (10 * windows) };
}

async function flatbushTurn(place) {
  const { default: Flatbush } = await import(require.resolve('flatbush'));
  const side = sideOf(place), index = new Flatbush(count);
  const first = milliseconds(() => {
    forEachSquare(place, count, side, 1, (x0, y0, x1, y1) => index.add(x0, y0, x1, y1));
    index.finish();
  });
  // A box lies in a window when it meets the window's inner part.
  const find = (x0, y0, x1, y1) => index.search(x0 + side, y0 + side, x1 - side, y1 - side);
  return { first, ...timeWindows(place, 11 * side, find) };
}

const turns = { engine: engineTurn, flatbush: flatbushTurn };
if (process.argv[3]) {
  Promise.resolve(turns[process.argv[3]](places[process.argv[4]])).then((row) => console.log(JSON.stringify(row)));
} else {
  const rows = {};
  for (const place of Object.keys(places)) {
    const [engine, other] = Object.keys(turns).map((name) =>
      JSON.parse(execFileSync(process.execPath, ['--expose-gc', __filename, count, name, place], { encoding: 'utf8' })));
    const against = (key) => `${engine[key].toFixed(1)} / ${other[key].toFixed(1)} = ${(engine[key] / other[key]).toFixed(2)}`;
    rows[place] = {
      'first window ms (aim 2)': against('first'), '1,000 windows ms (1.5)': against('windows'), hits: against('hits'),
      'with edits (3)': engine.edits.toFixed(2), 'bytes each (300)': engine.bytes.toFixed(0),
    };
  }
  console.table(rows);
}
