'use strict';
// Draws a grid of posts and a wall, and asks what lies where: ./run examples/selecting.js
const { Draw, Resbuf, Select } = require('Qv2DNode');

const draw = new Draw();
const space = draw.currentDatabase().modelSpace();
for (let x = 0; x <= 40; x += 10) {
  for (let y = 0; y <= 20; y += 10) space.addCircle([x, y], 1);
}
const wall = space.addLine([-5, 15], [45, 15]);

const select = new Select();
function show(question) {
  const kinds = select.asEntityName().map((id) => draw.objectIdToObject(id).objtype); // the members' ids
  console.log(`${question}: ${kinds.join(', ') || 'nothing'}`);
}

select.windowSelect([5, 5], [25, 25], 0, 0); // takes exactly four arguments, or five with a filter as the third
show('wholly inside the window');
select.crossingSelect([5, 5], [25, 25]);
show('inside it or crossing it');

const lines = new Resbuf();
lines.addString('LINE', 5020); // by type; 8 is the layer, 2 the block, and "*" and "?" are wildcards
select.crossingSelect([5, 5], [25, 25], lines);
show('of these, the lines');

select.fenceSelect([0, -5, 0, 17]); // x and y of each point
show('along the fence');

// A selection sees every change at once.
draw.objectIdToObject(wall).endPoint = [10, 15];
select.selectAtPoint([30, 15], new Resbuf(), 0.5);
show('where the wall was');
