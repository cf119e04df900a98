'use strict';
// "Draw" with layer, linetype and text style set by name, beside a script that keeps the same content as its own
// objects, and "drawLine" beside "addLine". Each turn has a process of its own.
const { execFileSync } = require('node:child_process');

function preparedDraw() {
  const draw = new (require('Qv2DNode').Draw)();
  draw.addLayer('walls');
  draw.addLinetype('dashed', '1 -1');
  draw.addTextStyle2('notes', 'Serif', 1);
  return Object.assign(draw, { layer: 'walls', linetype: 'dashed', textStyle: 'notes' });
}

// Each gives the work for one entity: of ten, seven are lines, two arcs and one a polyline.
const sides = {
  mixed() {
    const draw = preparedDraw();
    return (i, x, y) => {
      if (i % 10 < 7) return draw.drawLine(x, y, x + 1, y + 1);
      if (i % 10 < 9) return draw.drawArc(x, y, 0.5, 0, 2);
      for (let k = 0; k < 8; k++) draw.pathLineTo(x + k, y + k % 2);
      return draw.drawPathToPolyline();
    };
  },
  script() {
    const entities = [], layer = 'walls', linetype = 'dashed';
    return (i, x, y) => {
      if (i % 10 < 7) return entities.push({ kind: 'line', layer, linetype, start: [x, y, 0], end: [x + 1, y + 1, 0] });
      if (i % 10 < 9) return entities.push({ kind: 'arc', layer, linetype, center: [x, y, 0], radius: 0.5, from: 0, to: 2 });
      const points = [];
      for (let k = 0; k < 8; k++) points.push([x + k, y + k % 2]);
      return entities.push({ kind: 'polyline', layer, linetype, points });
    };
  },
  drawLine() {
    const draw = preparedDraw();
    return (i, x, y) => draw.drawLine(x, y, 0, x + 1, y + 1, 0);
  },
  addLine() {
    const block = preparedDraw().currentDatabase().modelSpace();
    return (i, x, y) => block.addLine(x, y, 0, x + 1, y + 1, 0);
  },
};

if (process.argv[2]) {
  const work = sides[process.argv[2]](), count = Number(process.argv[3]), start = process.cpuUsage();
  for (let i = 0; i < count; i++) if (!work(i, i % 1000, i / 1000)) throw new Error('nothing was drawn');
  const { user, system } = process.cpuUsage(start);
  console.log((user + system) / 1000);
} else {
  const best = (side, count) =>
    Math.min(...[1, 2, 3].map(() => Number(execFileSync(process.execPath, [__filename, side, String(count)]))));
  for (const [ours, theirs, aim] of [['mixed', 'script', 1], ['drawLine', 'addLine', 1.3]]) {
    const [few, many] = [1e5, 1e6].map((count) => {
      const [time, beside] = [best(ours, count), best(theirs, count)];
      console.log(`${ours}, ${count}: ${time.toFixed(0)} ms, ${theirs} ${beside.toFixed(0)} ms, ` +
        `ratio ${(time / beside).toFixed(2)} (aim ${aim})`);
      return time;
    });
    console.log(`${ours}: ten times as many take ${(many / few).toFixed(1)} times as long (aim 15)`);
  }
}
