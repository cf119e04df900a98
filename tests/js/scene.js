'use strict';
const engine = require('Qv2DNode');
const { classes } = require('./surface.js');

// A well-formed argument of each kind that surface.js names, and an object of each class to call it on.

const draw = new engine.Draw();
const objectOf = (id) => draw.objectIdToObject(id);
const points = [[0, 0], [40, 5], [25, 30], [-5, 20], [12, 9]];

const tables = {
  BlockTable: (drawing) => drawing.getBlockTable(),
  DimStyleTable: (drawing) => drawing.getDimStyleTable(),
  LayerTable: (drawing) => drawing.getLayerTable(),
  LinetypeTable: (drawing) => drawing.getLineTypeTable(),
  TextStyleTable: (drawing) => drawing.getTextStyleTable(),
};

// For entities that their constructors leave empty.
const fillings = {
  Polyline: (polyline) => points.forEach((point, index) => polyline.addVertexAt(point, index % 2 / 2, 1, index)),
  MText: (text) => Object.assign(text, { contents: 'two\\Plines', textHeight: 3, width: 20 }),
  AttributeDefinition: (text) => Object.assign(text, { tag: 'TAG', textString: 'value', isInvisible: false }),
  RasterImage: (image) => image.setOrientation(...points.slice(0, 3)),
};

function recordPath(pen) {
  points.forEach((point, index) => (index ? pen.pathLineTo(point) : pen.pathMoveTo(point)));
  return pen;
}

// Those that only a path can fill. The current drawing keeps the original.
const drawn = {
  Spline: () => recordPath(new engine.Draw()).drawPathToSpline(),
  Hatch: () => {
    const pen = recordPath(new engine.Draw());
    pen.addPatternDefinition('lines', constants.pattern);
    return pen.drawPathToHatch('lines', 1);
  },
};

const constants = {
  number: 0.5, one: 1, index: 0, flag: true, text: 'name', numbers: [0.25, 0.5], outline: points.flat(),
  color: [10, 20, 30], colors: [[10, 20, 30], '#FF0000'], dashes: '2 -1', pattern: '((45 0 0 0 4 2 -1))',
  file: 'small.qvweb', handle: '12D', decimals: 271, arrowSize: 41, suffix: 3, arrowBlock: 342,
  textVariable: 'CLAYER', realVariable: 'PDSIZE', wholeVariable: 'PDMODE', pointVariable: 'INSBASE',
};

function smallDrawing() {
  const drawing = new engine.Database();
  drawing.modelSpace().addCircle([1, 1], 2);
  drawing.modelSpace().addAttributeDef(2, 'prompt', 'TAG', 'value', [0, 0]);
  return drawing;
}

class Scene {
  constructor(drawing) {
    this.drawing = drawing;
    this.space = drawing.modelSpace();
    this.originals = {};
    this.count = 0;
  }

  // `place` tells the arguments of one call apart.
  argument(kind, place) {
    if (kind in constants) return constants[kind];
    if (kind === 'point') return points[place];
    if (kind === 'id') return this.space.addLine(points[0], points[1]);
    if (kind === 'blockId') return (this.blockId ??= this.newBlock());
    if (kind === 'block') return this.argument('blockId') && 'block';
    if (kind === 'Database') return (Scene.source ??= smallDrawing());
    return this.loose(kind);
  }

  arguments(kinds) {
    return kinds.map((kind, place) => this.argument(kind, place));
  }

  newBlock() {
    this.drawing.insert('block', this.argument('Database'));
    return this.drawing.getBlockTable().getAll().find((id) => objectOf(id).name === 'block');
  }

  loose(name) {
    if (name in drawn) return objectOf(drawn[name]()).clone();
    const object = new engine[name](...this.arguments(classes[name].constructorKinds));
    fillings[name]?.(object);
    return object;
  }

  // A new one in the drawing, wherever the class can stand in one.
  subject(name) {
    if (name === 'Database') return this.drawing;
    if (name === 'BlockTableRecord') return this.space;
    if (name === 'Draw') return recordPath(new engine.Draw());
    if (name in tables) return tables[name](this.drawing);
    if (/^(Layer|Linetype)TableRecord$/.test(name)) return this.usedRecord(name);
    if (name === 'TextStyleTableRecord') return objectOf(this.drawing.currentlyTextStyleId);
    if (name === 'DimStyleTableRecord') return this.firstOf(name);
    if (name === 'QvEntity' || !('layer' in (this.originals[name] ??= this.loose(name)))) return this.loose(name);
    return objectOf(this.space.addEntity(this.originals[name]));
  }

  // For a class that nothing else leads to.
  firstOf(name) {
    for (let handle = 1; handle < 400; ++handle) {
      const object = objectOf(this.drawing.handleToObjectId(handle.toString(16).padStart(3, '0')));
      if (object?.objtype === name) return object;
    }
    throw new Error(`the drawing has no ${name}`);
  }

  // With a line that shows it.
  usedRecord(name) {
    const isLayer = name === 'LayerTableRecord';
    const record = objectOf(tables[name.replace('Record', '')](this.drawing).add(`record ${++this.count}`));
    if (!isLayer) {
      record.numDashes = 2;
      [2, -1].forEach((length, index) => record.setDashLengthAt(index, length));
    }
    this.subject('Line')[isLayer ? 'layerId' : 'linetypeId'] = record.objectID;
    return record;
  }
}

module.exports = { Scene, draw };
