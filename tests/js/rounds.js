'use strict';
// Opens, edits, selects from and saves the sheet again and again in one process, and fails when memory or time have
// grown since the first hundreds. It takes minutes, so it is run by hand: ./run tests/js/rounds.js [ROUNDS]
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const { setImmediate } = require('node:timers/promises');
const qv = require('Qv2DNode');
const { drawSheet } = require('../../examples/sheet.js');

require('node:v8').setFlagsFromString('--expose-gc');
const collect = require('node:vm').runInNewContext('gc');

const rounds = Number(process.argv[2] ?? 10000);
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'rounds-'));
const file = path.join(folder, 'sheet.qvweb');
const files = new qv.BackstageConvert();
const draw = new qv.Draw();

// Each round works on what the one before has saved, and leaves as many entities.
function round(number) {
  assert.ok(files.openFile(file));
  const entities = draw.currentDatabase().modelSpace().getAllEntity().map((id) => draw.objectIdToObject(id));
  const first = (kind) => entities.find(({ objtype }) => objtype === kind);
  first('Circle').radius = 10 + number % 7;
  first('MText').contents = `Round ${number % 10}\\P第 ${number % 10} 轮`;
  first('AlignedDimension').dimLinePoint = [150 - number % 5, 135];
  const title = entities.find(({ attributeCount }) => attributeCount === 2);
  title.attributeItem(0).textString = `Flange ${number % 10}`;
  title.explode().forEach((id) => draw.erase(id));
  first('PointEntity').erase();
  draw.drawPoint(number % 100, 100, 0);
  const select = new qv.Select();
  assert.strictEqual(select.crossingSelect([0, 0], [300, 210]), 0);
  assert.ok(select.count > 40 && files.writeFile(file));
}

async function hundred(first) {
  const start = process.cpuUsage();
  for (let number = first; number < first + 100; ++number) round(number);
  const { user, system } = process.cpuUsage(start);
  collect();
  await setImmediate();
  return { rounds: first + 100, ms: (user + system) / 1e5, MB: Math.round(process.memoryUsage.rss() / 1e5) / 10, bytes: fs.statSync(file).size };
}

(async () => {
  drawSheet(path.join(folder, 'logo.png'));
  assert.ok(files.writeFile(file));
  const rows = [];
  for (let done = 0; done < rounds; done += 100) rows.push(await hundred(done));
  fs.rmSync(folder, { recursive: true });
  console.table(rows.filter((row, index) => index < 3 || row.rounds % 1000 === 0));
  const least = (some, key) => Math.min(...some.map((row) => row[key]));
  for (const [key, allowed] of [['MB', 1.1], ['ms', 1.5], ['bytes', 1.1]]) {
    assert.ok(least(rows.slice(-3), key) <= allowed * least(rows.slice(1, 4), key), `${key} has grown`);
  }
})();
