'use strict';
// Draws a bracket with a hole, dimensions it, saves it, opens it again, and shows what its dimensions say. The file
// is left for you in the current folder: ./run examples/dimensioned_part.js [FILE]
const { BackstageConvert, Draw } = require('Qv2DNode');

const file = process.argv[2] ?? 'dimensioned_part.qvweb';
const files = new BackstageConvert();
const draw = new Draw();
const objectOf = (id) => draw.objectIdToObject(id);

const part = draw.currentDatabase().modelSpace();
const outline = [[10, 50], [60, 50], [100, 20], [100, 0], [0, 0], [0, 40]];
outline.slice(1).forEach((corner, i) => part.addLine(outline[i], corner));
part.addArc3([10, 50], [0, 40], Math.PI / 2);
part.addCircle([35, 25], 9);

const length = objectOf(part.addDimRotated([0, 0], [100, 0], [50, -10], 0));

// Variables go by their group codes: in a style for all dimensions, on one dimension for that one alone.
const [DIMSCALE, DIMTP, DIMTM, DIMTOL, DIMDEC, DIMTDEC, DIMDSEP] = [40, 47, 48, 71, 271, 272, 278];
const style = objectOf(length.getDimensionStyle());
style.name = 'Bracket'; // one of its own: copies of the dimensions would follow another drawing's "Standard"
style.setDimVarDouble(DIMSCALE, 20); // the size of texts, arrowheads and gaps: with 1 a text is 0.1 high
style.setDimVarInt(DIMDEC, 1);
style.setDimVarInt(DIMTDEC, 1);
style.setDimVarInt(DIMDSEP, '.'.charCodeAt(0));
length.setDimVarInt(DIMTOL, 1);
length.setDimVarDouble(DIMTP, 0.2);
length.setDimVarDouble(DIMTM, 0.2);
part.addDimRotated([0, 0], [10, 50], [-18, 25], Math.PI / 2);
part.addDimAligned([60, 50], [100, 20], [86, 43]);

// The line of a radius or a diameter turns towards its text.
objectOf(part.addDimRadial([10, 40], [0, 40], 0)).setTextPosition([-4, 56]);
const hole = objectOf(part.addDimDiametric([44, 25], [26, 25], 0));
hole.setTextPosition([48, 38]);
hole.dimensionText = '<> H7'; // "<>" stands for the measurement
objectOf(part.addDimAngular([88, 16], [60, 50], [100, 0], '')).centerPoint = [100, 20];

// Saving gives every dimension its picture: a block of lines, arrowheads and one text.
if (!files.writeFile(file) || !files.openFile(file)) {
  throw new Error(`${file} failed; the log in ${require('node:os').tmpdir()}/QvNode says why`);
}
const dimensions = draw.currentDatabase().modelSpace().getAllEntity().map(objectOf).filter((each) => each.getDimBlockId);
console.table(dimensions.map((dimension) => {
  const pieces = objectOf(dimension.getDimBlockId()).getAllEntity().map(objectOf);
  return { kind: dimension.objtype, text: pieces.find((piece) => piece.objtype === 'MText').contents };
}));
