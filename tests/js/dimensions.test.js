'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const test = require('node:test');
const engine = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');

const { AlignedDimension, BackstageConvert, Database, Draw, OrdinateDimension, QvEntity, Resbuf } = engine;
const objectOf = (id) => new Draw().objectIdToObject(id);
const single = (number) => Math.round(Math.fround(number) * 1e9) / 1e9;
const [a, b, c, d, e] = [[1, 2, 0], [3, 4, 0], [5, 6, 1], [7, 8, 0], [9, 1, 0]];
const textOf = (dimension) =>
  objectOf(dimension.getDimBlockId()).getAllEntity().map(objectOf).find((each) => each.objtype === 'MText').contents;

const common = `getTextPosition setTextPosition usingDefaultTextPosition useDefaultTextPosition useSetTextPosition
  recomputeDimBlock getDimVarInt setDimVarInt getDimVarDouble setDimVarDouble getDimVarString setDimVarString
  getDimVarObjectId setDimVarObjectId getDimBlockId setDimBlockId getDimBlockPosition setDimBlockPosition
  getDimensionStyle setDimensionStyle getDimBlockScale setDimBlockScale dimBlockRotation elevation dimensionText
  textRotation textAttachment horizontalRotation`;

// Each kind: the arguments of its form, all its accessors with what they hold then, and its own methods.
const kinds = {
  AlignedDimension: [[a, b, c], { oblique: 0, xLine1Point: a, xLine2Point: b, dimLinePoint: c }],
  RotatedDimension: [[0.5, a, b, c], { oblique: 0, rotation: 0.5, xLine1Point: a, xLine2Point: b, dimLinePoint: c }],
  DiametricDimension: [[a, b, 0.1], { chordPoint: a, farChordPoint: b, leaderLength: single(0.1) }],
  RadialDimension: [[a, b, 2],
    { center: a, chordPoint: b, extArcStartAngle: 0, extArcEndAngle: single(2 * Math.PI), leaderLength: 2 }],
  RadiaDimensionLarge: [[a, b, c, d, 0.5], { jogAngle: 0.5, extArcStartAngle: 0, extArcEndAngle: 0 },
    `getCenter setCenter getChordPoint setChordPoint getOverrideCenter setOverrideCenter getJogPoint setJogPoint
     setOverrideCenterPP setJogPointPP setTextPositionPP`],
  TwoLineAngularDimension: [[a, b, c, d, e],
    { arcPoint: e, xLine1End: b, xLine1Start: a, xLine2End: d, xLine2Start: c, extArcOn: false }],
  ThreePtAngularDimension: [[a, b, c, d],
    { extArcOn: false, arcPoint: d, xLine1Point: b, xLine2Point: c, centerPoint: a }],
  ArcDimension: [[a, b, c, d],
    { isPartial: false, arcStartParam: 0, arcEndParam: 1, hasLeader: 0, arcSymbolType: 0, arcPoint: d }],
  OrdinateDimension: [[true, a, b, '', 0], {},
    `isUsingXAxis isUsingYAxis useXAxis useYAxis getOrigin setOrigin getDefiningPoint setDefiningPoint
     getLeaderEndPoint setLeaderEndPoint`],
};

function membersOf(object) {
  const names = [];
  for (const name in object) names.push(name);
  return names;
}

test('the nine kinds have exactly their members, and keep their values through a file', (context) => {
  const folder = fs.mkdtempSync(`${os.tmpdir()}/qv2d-test-`);
  context.after(() => fs.rmSync(folder, { recursive: true }));
  const files = new BackstageConvert();
  const space = () => new Draw().currentDatabase().modelSpace();
  const inherited = membersOf(new QvEntity());
  for (const [name, [args, state, methods = '']] of Object.entries(kinds)) {
    const made = new engine[name](...args);
    const expected = [...inherited, ...Object.keys(state), ...`${common} ${methods}`.trim().split(/\s+/)];
    assert.deepStrictEqual(membersOf(made).sort(), expected.sort(), name);
    checkState(made, state);
    space().addEntity(made);
  }
  assert.ok(files.writeFile(`${folder}/all.qvweb`) && files.openFile(`${folder}/all.qvweb`));
  const read = space().getAllEntity().map(objectOf);
  assert.deepStrictEqual(read.map((each) => each.objtype).sort(), Object.keys(kinds).sort());
  for (const each of read) checkState(each, kinds[each.objtype][1]);
  assert.strictEqual(read.filter((each) => each.getDimBlockId() !== 0).length, 6);
  files.openFile('');
});

test('a block adds five kinds, and builds nothing until it is asked', () => {
  const drawing = new Database();
  const block = drawing.modelSpace();
  for (const [method, args, text] of [
    ['addDimAligned', [[0, 0], [3, 4], [0, 5]], '5,00'],
    ['addDimRotated', [[0, 0], [3, 4], [5, 2], Math.PI / 2], '4,00'],
    ['addDimAngular', [[2, 2], [1, 0], [0, 1], '<>!'], '90%%d!'],
    ['addDimRadial', [[1, 1], [4, 5], 1], 'R5,00'],
    ['addDimDiametric', [[1, 1], [4, 5], 1], '%%c5,00'],
  ]) {
    assert.strictEqual(block[method](...args.slice(0, -1)), 0);
    const dimension = objectOf(block[method](...args));
    checkMethods(dimension, [['recomputeDimBlock', [1], 'eOk'], ['getDimBlockId', [], 0], ['recomputeDimBlock', [false], 'eOk']]);
    assert.strictEqual(textOf(dimension), `\\A1;${text}`);
  }
});

test('a new dimension keeps the style that is current when it is added, however it is added', () => {
  const draw = new Draw(), drawing = draw.currentDatabase(), space = drawing.modelSpace();
  const foreign = objectOf(new Database().modelSpace().addDimAligned(a, b, c));
  objectOf(foreign.getDimensionStyle()).name = 'Large';
  const large = objectOf(space.addEntity(foreign)).getDimensionStyle();
  const ways = () => [
    space.addDimAligned(a, b, c), space.addDimRotated(a, b, c, 0), space.addDimRadial(a, b, 1),
    space.addDimDiametric(a, b, 1), space.addDimAngular(a, b, c, ''),
    draw.drawDimAligned(a, b, c), draw.drawDimRotated(a, b, c, 0), draw.drawDimRadial(a, b, 1),
    draw.drawDimDiametric(a, b, 1), draw.drawDimAngular(a, b, c, ''),
    ...Object.entries(kinds).flatMap(([name, [args]]) =>
      [space.addEntity(new engine[name](...args)), draw.drawEntity(new engine[name](...args))]),
  ];
  drawing.currentlyDimstyleName = 'Large';
  const made = ways();
  drawing.currentlyDimstyleName = 'Standard';
  const copy = space.addEntity(objectOf(made[2]));
  for (const id of [...made, copy]) assert.strictEqual(objectOf(id).getDimensionStyle(), large, objectOf(id).objtype);
  assert.notStrictEqual(objectOf(space.addDimRadial(a, b, 1)).getDimensionStyle(), large);
});

test('a copy in another drawing shows what the original shows', () => {
  const [DIMSCALE, DIMDEC, DIMDSEP] = [40, 271, 278];
  const draw = new Draw(), space = draw.currentDatabase().modelSpace();
  const source = () => {
    const drawing = new Database(), first = objectOf(drawing.modelSpace().addDimAligned([0, 0], [1, 0], [0, 1]));
    const style = objectOf(first.getDimensionStyle());
    first.erase();
    style.setDimVarDouble(DIMSCALE, 30);
    style.setDimVarInt(DIMDEC, 1);
    style.setDimVarInt(DIMDSEP, '.'.charCodeAt(0));
    return [drawing, objectOf(drawing.modelSpace().addDimAligned([0, 0], [100, 0], [50, 20]))];
  };
  const mergedThrough = (list) => {
    const target = new Database();
    target.marge(source()[0], list);
    return target.modelSpace().getAllEntity()[0];
  };
  const onLayers = new Resbuf();
  onLayers.addString('0', 8);
  const inserted = new Database();
  inserted.insert('part', source()[0]);
  const ways = {
    'addEntity': space.addEntity(source()[1]),
    'addEntity of a clone': space.addEntity(source()[1].clone()),
    'drawEntity': draw.drawEntity(source()[1]),
    'drawEntity of a clone': draw.drawEntity(source()[1].clone()),
    'marge': mergedThrough(new Resbuf()),
    'marge by layers': mergedThrough(onLayers),
    'insert': inserted.getBlockTable().getAll().map(objectOf).find(({ name }) => name === 'part').getAllEntity()[0],
  };
  for (const [way, id] of Object.entries(ways)) {
    const copy = objectOf(id);
    copy.getGeomExtents(); // whoever looks gets a picture
    assert.match(textOf(copy), /100\.0$/, way);
  }
});

test("a merge by layers brings a dimension's whole picture", () => {
  const source = new Database(), target = new Database();
  for (const layer of ['sizes', 'lines', 'marks']) source.getLayerTable().add(layer);
  const blockWith = (name, fill) => {
    const content = new Database();
    source.insert(name, content);
    const block = source.getBlockTable().getAll().map(objectOf).find((each) => each.name === name);
    fill(block);
    return block;
  };
  const putOn = (layer, id) => { objectOf(id).layer = layer; };
  blockWith('tick', (block) => putOn('marks', block.addLine([0, 0], [1, 1])));
  const picture = blockWith('picture', (block) => {
    putOn('lines', block.addLine([0, 0], [5, 0]));
    putOn('lines', block.insertBlock([5, 0], 'tick', 1, 0));
  });
  const dimension = objectOf(source.modelSpace().addEntity(new OrdinateDimension(true, a, b, '', 0)));
  dimension.layer = 'sizes';
  dimension.setDimBlockId(picture.objectID);
  const layers = new Resbuf();
  layers.addString('sizes', 8);
  assert.ok(target.marge(source, layers));
  const shown = objectOf(objectOf(target.modelSpace().getAllEntity()[0]).getDimBlockId()).getAllEntity().map(objectOf);
  assert.deepStrictEqual(shown.map((each) => each.objtype).sort(), ['BlockReference', 'Line']);
  const tick = shown.find((each) => each.objtype === 'BlockReference');
  assert.strictEqual(objectOf(tick.blockTableRecordId).getAllEntity().length, 1);
});

const lettersOf = (dimension) => dimension.explode().map(objectOf).find((piece) => piece.objtype === 'MText');

test('a text can be put anywhere, at the origin too, and be given up again', (context) => {
  const folder = fs.mkdtempSync(`${os.tmpdir()}/qv2d-test-`);
  context.after(() => fs.rmSync(folder, { recursive: true }));
  const draw = new Draw(), files = new BackstageConvert();
  const reopened = (dimension) => {
    const { handle } = dimension;
    assert.ok(files.writeFile(`${folder}/text.qvweb`) && files.openFile(`${folder}/text.qvweb`));
    return draw.handleToObject(handle);
  };
  const kinds = {
    radius: ([x, y]) => draw.drawDimRadial([x, y], [x + 5, y], 2),
    diameter: ([x, y]) => draw.drawDimDiametric([x - 5, y], [x + 5, y], 2),
    length: ([x, y]) => draw.drawDimAligned([x - 3, y], [x + 9, y], [x, y]),
  };
  for (const [name, make] of Object.entries(kinds)) {
    const textAt = ([x, y], change) => {
      const dimension = objectOf(make([x, y]));
      const { location } = lettersOf(change(dimension) ?? dimension);
      return [location.x - x, location.y - y].map((each) => Math.round(each * 1e6) / 1e6);
    };
    const [origin, aside] = [[0, 0], [500, 300]];
    const put = (place) => (dimension) => { dimension.setTextPosition(place); dimension.useSetTextPosition(); };
    const putAndSave = (place) => (dimension) => {
      put(place)(dimension);
      const read = reopened(dimension);
      read.dimensionText = '<>'; // a change makes the picture anew
      return read;
    };
    const wanted = textAt(aside, put(aside)), usual = textAt(aside, () => {});
    assert.notDeepStrictEqual(wanted, usual, name);
    assert.deepStrictEqual(textAt(origin, put(origin)), wanted, name);
    assert.deepStrictEqual(textAt(origin, putAndSave(origin)), wanted, name);
    assert.deepStrictEqual(textAt(aside, (dimension) => { dimension.useSetTextPosition(); }), usual, name);
    assert.deepStrictEqual(textAt(aside, (dimension) => {
      dimension.setTextPosition(objectOf(make([700, 700])).getTextPosition()); // which nobody has put anywhere
    }), usual, name);
    assert.deepStrictEqual(textAt(aside, (dimension) => {
      put([530, 320])(dimension);
      dimension.useDefaultTextPosition();
    }), usual, name);
  }
  files.openFile('');
});

test('an angle whose arc runs through a leg is that between the legs', () => {
  const space = new Draw().currentDatabase().modelSpace();
  const read = (dimension) => lettersOf(objectOf(space.addEntity(dimension))).contents;
  for (const [x, y] of [[0, 0], [500000, 5500000]]) {
    for (let degrees = 0; degrees < 360; degrees += 7) {
      const at = (more, radius) => {
        const angle = (degrees + more) * Math.PI / 180;
        return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)];
      };
      for (const onArc of [at(0, 10), at(60, 10), at(0, 5), at(60, 3), at(60.003, 30), at(30, 8)]) {
        const legs = [[at(0, 10), at(60, 10)], [at(60, 10), at(0, 10)]];
        for (const [first, second] of legs) {
          assert.match(read(new engine.ThreePtAngularDimension([x, y], first, second, onArc)), /;60%%d$/);
          assert.match(read(new engine.TwoLineAngularDimension([x, y], first, second, [x, y], onArc)), /;60%%d$/);
        }
      }
      assert.match(read(new engine.ThreePtAngularDimension([x, y], at(0, 10), at(60, 10), at(-9, 8))), /;300%%d$/);
      assert.match(read(new engine.TwoLineAngularDimension([x, y], at(0, 10), [x, y], at(60, 10), at(180, 8))), /;120%%d$/);
    }
  }
});

test('a dimension looks the same wherever it stands, and whatever rounding left of its points', () => {
  const putText = (made, place) => { made.setTextPosition(place); made.useSetTextPosition(); return made; };
  const kinds = {
    aligned: (at) => new AlignedDimension(at(0, 0), at(20, 0), at(10, 5)),
    onExtensionLine: (at) => putText(new AlignedDimension(at(0, 0), at(20, 0), at(10, 5)), at(0, 5)),
    short: (at) => new AlignedDimension(at(0, 0), at(0.4, 0), at(0, 0)),
    rotated: (at, turn) => new engine.RotatedDimension(turn, at(0, 0), at(20, 3), at(10, 8)),
    radial: (at) => new engine.RadialDimension(at(0, 0), at(5, 0), 1),
    diametric: (at) => new engine.DiametricDimension(at(5, 0), at(-5, 0), 1),
    leader: (at) => putText(new engine.RadialDimension(at(0, 0), at(5, 0), 1), at(8, 0)),
    atCenter: (at) => putText(new engine.RadialDimension(at(0, 0), at(5, 0), 1), at(0, 0)),
    angular: (at) => new engine.ThreePtAngularDimension(at(0, 0), at(10, 0), at(0, 10), at(6, 8)),
    straight: (at) => new engine.ThreePtAngularDimension(at(0, 0), at(10, 0), at(-10, 0), at(10, 0)),
    lines: (at) => new engine.TwoLineAngularDimension(at(-9, 0), at(9, 0), at(0, -9), at(0, 9), at(0, 5)),
  };
  const [DIMTIH, DIMTOH, DIMTAD] = [73, 74, 77];
  const shape = (entity, [x, y]) => {
    const points = [entity.startPoint, entity.endPoint, entity.location, entity.center].filter(Boolean);
    const { rotation = 0 } = entity;
    return [...points.flatMap((point) => [point.x - x, point.y - y]), Math.cos(rotation), Math.sin(rotation)];
  };
  let number = 0;
  const noise = (coordinate) => (number++ * 7 % 5 - 2) * 2 ** -52 * coordinate;
  for (const [name, make] of Object.entries(kinds)) {
    for (const variables of [{}, { [DIMTIH]: 1, [DIMTOH]: 1 }, { [DIMTOH]: 1, [DIMTAD]: 0 }, { [DIMTIH]: 1, [DIMTOH]: 1, [DIMTAD]: 2 }]) {
      for (let degrees = 0; degrees < 360; degrees += 15) {
        const turn = degrees * Math.PI / 180, [cos, sin] = [Math.cos(turn), Math.sin(turn)];
        const pictureAt = ([x, y]) => {
          const at = (u, v) => [x + u * cos - v * sin + noise(x), y + u * sin + v * cos + noise(y)];
          const dimension = objectOf(new Database().modelSpace().addEntity(make(at, turn)));
          for (const [code, value] of Object.entries(variables)) dimension.setDimVarInt(Number(code), value);
          return dimension.explode().map(objectOf).flatMap((piece) => shape(piece, [x, y]));
        };
        const wanted = pictureAt([0, 0]);
        for (const place of [[500000, 5500000], [5e8, 5.5e9]]) {
          const found = pictureAt(place);
          assert.ok(found.length === wanted.length && found.every((each, i) => Math.abs(each - wanted[i]) < 1e-3),
            `${name} at ${place}, ${degrees} degrees, ${JSON.stringify(variables)}`);
        }
      }
    }
  }
});

test('the text of an upright dimension reads upwards, also where its points are rounded', () => {
  const draw = new Draw();
  const turn = (id) => Math.round(lettersOf(objectOf(id)).rotation * 180 / Math.PI);
  for (const lean of [0, 1e-9, -1e-9, 0.001, -0.001]) {
    assert.strictEqual(turn(draw.drawDimAligned([lean, 0], [0, 2.5], [-1, 1])), 90, lean);
    assert.strictEqual(turn(draw.drawDimDiametric([lean, 0], [0, 2.5], 0)), 90, lean);
  }
  assert.strictEqual(turn(draw.drawDimRotated([0, 0], [0, 10], [-5, 5], 1.571)), 90);
});

test('the pieces of a dimension have its colour', () => {
  const draw = new Draw();
  for (const color of [1, 256]) {
    draw.setColor(color);
    const dimension = objectOf(draw.drawDimAligned([0, 0], [20, 0], [10, 5]));
    draw.currentDatabase().currentlyColorIndex = 3;
    assert.deepStrictEqual([...new Set(dimension.explode().map((id) => objectOf(id).colorIndex))], [color]);
  }
});

test('a dimension keeps its picture when it makes room for others', () => {
  const draw = new Draw(), stamp = new Database();
  stamp.modelSpace().addDimAligned([0, 0], [20, 0], [10, 5]);
  draw.currentDatabase().insert('stamp', stamp);
  const reference = objectOf(draw.drawBlockReference([0, 0], 'stamp', 1, 0));
  const explode = () => Array.from({ length: 100 }, () => objectOf(reference.explode()[0]));
  const dimensions = explode();
  const pictures = () => dimensions.map((each) => each.getGeomExtents() && objectOf(each.getDimBlockId()).getAllEntity());
  const before = pictures();
  explode();
  assert.deepStrictEqual(pictures(), before);
});

test('a variable takes a value of its type, whatever was set before', () => {
  const dimension = objectOf(new Draw().drawDimAligned([0, 0], [20, 0], [10, 5]));
  const style = objectOf(dimension.getDimensionStyle()).getDimVarObjectId(340);
  checkMethods(dimension, [
    ['setDimVarInt', [140, 3], true],
    ['setDimVarDouble', [140, 2], true],
    ['setDimVarInt', [140, 4], true],
    ['getDimVarDouble', [140], 2],
    ['setDimVarString', [340, 'none'], true],
    ['setDimVarObjectId', [340, style], true],
  ]);
  const { textHeight, textStyleId } = lettersOf(dimension);
  assert.deepStrictEqual([textHeight, textStyleId], [2, style]);
});

test('what all dimensions have', () => {
  const [drawing, other] = [new Database(), new Database()];
  const dimension = objectOf(drawing.modelSpace().addDimAligned([0, 0], [10, 0], [5, 5]));
  const foreign = objectOf(other.modelSpace().addDimAligned([0, 0], [10, 0], [5, 5]));
  for (const each of [dimension, foreign]) each.recomputeDimBlock(true);
  const [style, block] = [dimension.getDimensionStyle(), dimension.getDimBlockId()];
  checkMethods(dimension, [
    ['getDimVarDouble', [140], 0.1],
    ['setDimVarDouble', [140, 2.5], true],
    ['setDimVarDouble', ['a', 1], true],
    ['getDimVarDouble', [140], 2.5],
    ['setDimVarInt', [271, 1.9], true],
    ['getDimVarInt', [271], 1],
    ['setDimVarString', [3, '毫米'], true],
    ['getDimVarString', [3], '毫米'],
    ['getDimVarObjectId', [340], objectOf(style).getDimVarObjectId(340)],
    ['setTextPosition', ['x'], 'eOk'],
    ['setTextPosition', [1, 2], 'eOk'],
    ['getTextPosition', [], [1, 2, 0]],
    ['usingDefaultTextPosition', [], true],
    ['useSetTextPosition', [], 'eOk'],
    ['usingDefaultTextPosition', [], false],
    ['setDimBlockScale', [2, 3], true],
    ['getDimBlockScale', [], [2, 3, 0]],
    ['setDimBlockPosition', ['x'], false],
    ['setDimensionStyle', [foreign.getDimensionStyle()], true],
    ['setDimensionStyle', [block], true],
    ['getDimensionStyle', [], style],
    ['setDimBlockId', [other.modelSpace().objectID], true],
    ['getDimBlockId', [], block],
  ]);
  checkProperties(dimension, [
    ['textAttachment', 0, 24],
    ['textAttachment', 5.9, 5],
    ['textAttachment', '7', 5],
    ['elevation', 0.1, single(0.1)],
    ['dimensionText', '长 <>', '长 <>'],
  ]);
  assert.strictEqual(objectOf(style).getDimVarDouble(140), 0.1);

  dimension.recomputeDimBlock(false);
  const copy = objectOf(other.modelSpace().addEntity(dimension));
  assert.strictEqual(textOf(copy), '\\A1;长 10,0');
  assert.ok(other.getBlockTable().getAll().includes(copy.getDimBlockId()));
  assert.strictEqual(copy.getDimensionStyle(), foreign.getDimensionStyle());

  dimension.erase();
  checkMethods(dimension, [['getDimBlockScale', [], [1, 1, 1]], ['setDimVarInt', [77, 1], true], ['setDimBlockId', [0], false]]);
  assert.strictEqual(dimension.textAttachment, 2);
});

test('the odd members of the kinds', () => {
  checkState(new AlignedDimension([1, 1], [10, 0]), { xLine1Point: [0, 0, 0] });
  checkProperties(new engine.ArcDimension(), [['hasLeader', true, 1], ['hasLeader', 0, 1], ['arcSymbolType', 257, 1]]);
  checkMethods(new engine.RadiaDimensionLarge(a, b, c, d, 0.5), [
    ['getOverrideCenter', [], c],
    ['setJogPoint', [1, 2], 'eOk'],
    ['setJogPointPP', [3, 4], 'Other Error'],
    ['getJogPoint', [], [1, 2, 0]],
    ['setCenter', [], undefined],
  ]);
  checkMethods(new OrdinateDimension(true, a, b, ''), [['isUsingXAxis', [], false]]);
  checkMethods(new OrdinateDimension(true, a, b, '', 0), [
    ['getLeaderEndPoint', [], b],
    ['isUsingXAxis', [], true],
    ['useYAxis', [], 'eOk'],
    ['isUsingXAxis', [], false],
    ['isUsingYAxis', [], true],
    ['setOrigin', ['x'], undefined],
  ]);
});
