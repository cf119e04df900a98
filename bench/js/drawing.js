'use strict';
// A million lines, arcs and circles on 50 layers, made by a script, saved and opened, beside a script that keeps
// the same content as its own objects and saves it as deflated JSON. Each turn has a process of its own, so that
// its peak memory counts.
const { execFileSync } = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const zlib = require('node:zlib');

const count = 1e6;
const layerOf = (i) => `layer ${i % 50}`;

function timed(work) {
  const start = process.hrtime.bigint();
  const result = work();
  return [Number(process.hrtime.bigint() - start) / 1e9, result];
}

function engineTurn(file) {
  const { BackstageConvert, Draw } = require('Qv2DNode');
  const files = new BackstageConvert();
  const draw = new Draw();
  const [make] = timed(() => {
    const drawing = draw.currentDatabase();
    const layers = drawing.getLayerTable();
    for (let i = 0; i < 50; i++) layers.add(layerOf(i));
    const block = drawing.modelSpace();
    for (let i = 0; i < count; i++) {
      if (i % 20000 === 0) drawing.SetSysVarString('CLAYER', layerOf(i / 20000));
      const x = i % 1000, y = i / 1000;
      if (i % 3 === 0) block.addLine(x, y, 0, x + 1, y + 1, 0);
      else if (i % 3 === 1) block.addCircle(x, y, 0, 0.5);
      else block.addArc3(x, y, 0, x + 1, y, 0, 1.5);
    }
  });
  const [save, saved] = timed(() => files.writeFile(file));
  const [open, opened] = timed(() => files.openFile(file));
  const held = draw.currentDatabase().modelSpace().getAllEntity().length;
  if (!saved || !opened || held !== count) throw new Error(`${held} entities came back`);
  return { make, save, open };
}

function scriptTurn(file) {
  let entities = [];
  const [make] = timed(() => {
    for (let i = 0; i < count; i++) {
      const x = i % 1000, y = i / 1000, layer = layerOf(Math.floor(i / 20000));
      if (i % 3 === 0) entities.push({ kind: 'line', layer, start: [x, y, 0], end: [x + 1, y + 1, 0] });
      else if (i % 3 === 1) entities.push({ kind: 'circle', layer, center: [x, y, 0], radius: 0.5 });
      else entities.push({ kind: 'arc', layer, center: [x + 0.5, y, 0], radius: 0.7, from: 1, to: 2.5 });
    }
  });
  const [save] = timed(() => fs.writeFileSync(file, zlib.deflateSync(JSON.stringify(entities))));
  const [open] = timed(() => { entities = JSON.parse(zlib.inflateSync(fs.readFileSync(file)).toString()); });
  return { make, save, open };
}

const turns = { engine: engineTurn, script: scriptTurn };
if (process.argv[2]) {
  const times = turns[process.argv[2]](process.argv[3]);
  console.log(JSON.stringify({ ...times, peak: process.resourceUsage().maxRSS / 1024 }));
} else {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'drawing-'));
  const rows = {};
  for (const name of Object.keys(turns)) {
    const file = path.join(folder, `${name}.qvweb`);
    const row = JSON.parse(execFileSync(process.execPath, [__filename, name, file], { encoding: 'utf8' }));
    rows[name] = {
      'make s': row.make.toFixed(2), 'save s': row.save.toFixed(2), 'open s': row.open.toFixed(2),
      'file MB': (fs.statSync(file).size / 1e6).toFixed(1), 'peak MB': row.peak.toFixed(0),
    };
  }
  fs.rmSync(folder, { recursive: true });
  console.table(rows);
}
