'use strict';
// Draws a plate with four holes on layers of its own, saves it, opens it again, moves a hole, and shows what the
// file holds. The file is left for you in the current folder: ./run examples/first_drawing.js [FILE]
const { BackstageConvert, Draw } = require('Qv2DNode');

const file = process.argv[2] ?? 'first_drawing.qvweb';
const files = new BackstageConvert(); // opens and saves the current drawing
const draw = new Draw(); // reaches it, and turns ids into objects

function must(done, what) {
  if (!done) throw new Error(`${what} failed; the log in ${require('node:os').tmpdir()}/QvNode says why`);
}

// The current drawing is empty at the start.
let drawing = draw.currentDatabase();
const layers = drawing.getLayerTable();
for (const [name, color] of [['outline', '#FFFFFF'], ['holes', '#FF0000'], ['centre lines', '#00A0FF']]) {
  draw.objectIdToObject(layers.add(name)).color = color;
}

const plate = drawing.modelSpace();
function add(layer, id) {
  draw.objectIdToObject(id).layer = layer;
}
const corners = [[10, 0], [90, 0], [100, 10], [100, 50], [90, 60], [10, 60], [0, 50], [0, 10]];
for (let i = 0; i < corners.length; i += 2) {
  add('outline', plate.addLine(corners[i], corners[i + 1]));
  const [from, to] = [corners[i + 1], corners[(i + 2) % corners.length]];
  add('outline', plate.addArc3(from, to, Math.PI / 2)); // a rounded corner
}
for (const center of [[15, 15], [85, 15], [85, 45], [15, 45]]) add('holes', plate.addCircle(center, 5));
add('centre lines', plate.addLine([-5, 30], [105, 30]));

must(files.writeFile(file), `saving ${file}`);

// Open it again and move the last hole.
must(files.openFile(file), `opening ${file}`);
drawing = draw.currentDatabase();
const objects = () => drawing.modelSpace().getAllEntity().map((id) => draw.objectIdToObject(id));
const hole = objects().find((entity) => entity.layer === 'holes');
hole.center = [50, 30];
must(files.writeFile(file), `saving ${file}`);

must(files.openFile(file), `opening ${file}`);
drawing = draw.currentDatabase();
console.log(`${file} holds`);
console.table(objects().map((entity) => ({
  kind: entity.constructor.name,
  layer: entity.layer,
  size: Number((entity.radius ?? entity.getDistAtParam(entity.getEndParam())).toFixed(2)),
})));
