'use strict';
// "marge" and "insert" of lines on 50 layers, beside `structuredClone` of the same content as plain objects: a
// million should take less time than that. Ten times the lines, or the blocks, should take at most twenty times
// as long. Each turn has a process of its own, and processor time counts.
const { execFileSync } = require('node:child_process');

const layerOf = (i) => `layer ${i % 50}`;

function seconds(work) {
  const start = process.cpuUsage();
  if (!work()) throw new Error('it failed');
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1e6;
}

function lines({ Database }, count) {
  const drawing = new Database();
  const space = drawing.modelSpace();
  for (let i = 0; i < count; i++) {
    if (i % (count / 50) === 0) {
      drawing.getLayerTable().add(layerOf(i / (count / 50)));
      drawing.currentlyLayerName = layerOf(i / (count / 50));
    }
    space.addLine(i % 1000, i / 1000, 0, i % 1000 + 1, i / 1000 + 1, 0);
  }
  return drawing;
}

// Anonymous ones, whose names are all taken where they go.
function blocks({ Database }, count) {
  const [drawing, part] = [new Database(), new Database()];
  part.modelSpace().addLine([0, 0], [1, 1]);
  for (let i = 0; i < count; i++) {
    drawing.insert(`*U${i}`, part);
    drawing.modelSpace().insertBlock([i, 0], `*U${i}`, 1, 0);
  }
  return drawing;
}

function turn(way, content, count) {
  if (way === 'structuredClone') {
    const plain = Array.from({ length: count }, (_, i) => ({
      kind: 'line', layer: layerOf(i), start: [i % 1000, i / 1000, 0], end: [i % 1000 + 1, i / 1000 + 1, 0],
    }));
    return seconds(() => structuredClone(plain));
  }
  const qv = require('Qv2DNode');
  const source = { lines, blocks }[content](qv, count);
  const drawing = content === 'blocks' ? blocks(qv, count) : new qv.Database();
  return seconds(() => (way === 'marge' ? drawing.marge(source, new qv.Resbuf()) : drawing.insert('all', source)));
}

if (process.argv[2]) {
  console.log(turn(process.argv[2], process.argv[3], Number(process.argv[4])));
} else {
  const time = (...args) => Number(execFileSync(process.execPath, [__filename, ...args.map(String)], { encoding: 'utf8' }));
  const yardstick = time('structuredClone', 'lines', 1e6);
  const rows = {};
  for (const way of ['marge', 'insert']) {
    for (const [content, count] of [['lines', 1e6], ['blocks', 1e5]]) {
      const [tenth, whole] = [time(way, content, count / 10), time(way, content, count)];
      rows[`${way} ${count} ${content}`] = {
        seconds: whole.toFixed(2),
        'times a tenth of them': (whole / tenth).toFixed(1),
        ...(content === 'lines' && { 'of structuredClone': (whole / yardstick).toFixed(2) }),
      };
    }
  }
  console.table(rows);
}
