'use strict';
// Makes a valve in a drawing of its own, inserts it as a block and places it twice, takes one layer of a third
// drawing over, saves, opens again and takes a valve apart. The file is left for you in the current folder:
// ./run examples/blocks.js [FILE]
const { BackstageConvert, Database, Draw, Resbuf } = require('Qv2DNode');

const file = process.argv[2] ?? 'blocks.qvweb';
const files = new BackstageConvert();
const draw = new Draw();

function must(done, what) {
  if (!done) throw new Error(`${what} failed`);
  return done;
}

// The part. Its base point is where it will be held.
const valve = new Database();
const shape = valve.modelSpace();
shape.addSolid([0, -4], [0, 4], [8, 0], [8, 0]);
for (const [from, to] of [[[8, 0], [16, 4]], [[16, 4], [16, -4]], [[16, -4], [8, 0]], [[8, 0], [8, 6]]]) {
  shape.addLine(from, to);
}
shape.addArc3([12, 6], [4, 6], Math.PI / 2);
shape.addAttributeDef(2.5, 'Which valve?', 'NUMBER', 'V-0', [6, -9]);
valve.insbase = [8, 0];

// A third drawing, of which only the pipes are wanted.
const survey = new Database();
for (const [layer, lines] of [
  ['pipes', [[[0, 0], [22, 0]], [[38, 0], [70, 0]], [[70, 0], [70, 18]], [[70, 42], [70, 60]]]],
  ['notes', [[[0, 50], [40, 50]]]],
]) {
  survey.getLayerTable().add(layer);
  survey.currentlyLayerName = layer;
  for (const [from, to] of lines) survey.modelSpace().addLine(from, to);
}

let drawing = draw.currentDatabase();
must(drawing.insert('valve', valve), 'inserting the valve');
for (const [number, position, factors, rotation] of [
  ['V-1', [30, 0], [1, 1, 1], 0],
  ['V-2', [70, 30], [-1.5, 1.5, 1.5], Math.PI / 2], // turned and mirrored
]) {
  const reference = draw.objectIdToObject(must(drawing.modelSpace().insertBlock(position, 'valve', 1, rotation), number));
  reference.scaleFactors = factors.map(Math.abs); // a label that is made in a mirrored valve reads backwards
  must(reference.createAttribute(), `labelling ${number}`);
  Object.assign(reference.attributeItem(0), { textString: number, isInvisible: false });
  reference.scaleFactors = factors;
}
const layers = new Resbuf();
layers.addString('pipes');
must(drawing.marge(survey, layers), 'merging the pipes');
must(files.writeFile(file), `saving ${file}`);

must(files.openFile(file), `opening ${file}`);
drawing = draw.currentDatabase();
const describe = (ids) => ids.map((id) => draw.objectIdToObject(id)).map((entity) => ({
  kind: entity.objtype,
  layer: entity.layer,
  text: entity.attributeItem?.(0).textString ?? entity.textString ?? '',
  'lower left': ['x', 'y'].map((axis) => Number(entity.getGeomExtents()[0]?.[axis].toFixed(1))),
}));
const ids = drawing.modelSpace().getAllEntity();
console.log(`${file} holds`);
console.table(describe(ids));
const mirrored = ids.map((id) => draw.objectIdToObject(id)).find((entity) => entity.scaleFactors?.x < 0);
console.log('and its mirrored valve falls into');
console.table(describe(mirrored.explode()));
