'use strict';
const assert = require('node:assert');
const test = require('node:test');
const { mkdtempSync, rmSync } = require('node:fs');
const { tmpdir } = require('node:os');
const { BackstageConvert, Database, Draw, Resbuf } = require('Qv2DNode');

// Drawings take blocks over from each other, whole and layer by layer, while blocks and layers are erased,
// emptied and renamed. A block of one name has the same parts everywhere, so whatever a drawing has been through,
// it must show all that it was asked to take over, and nothing twice.

const objectOf = (id) => new Draw().objectIdToObject(id);
const entitiesOf = (block) => block.getAllEntity().map(objectOf);
const blockOf = (reference) => objectOf(reference.blockTableRecordId);
const layers = ['0', 'walls', 'doors', 'notes'];
const names = ['handle', 'door', 'house'];

// A point's x tells it from all others. Each block holds points on all layers, and the block before it on two.
function modelOf(level) {
  const drawing = new Database();
  if (level > 0) assert.ok(drawing.insert(names[level - 1], modelOf(level - 1)));
  for (const [i, layer] of layers.entries()) {
    drawing.getLayerTable().add(layer);
    drawing.currentlyLayerName = layer;
    drawing.modelSpace().addPoint(level * 10 + i, 0);
    if (level > 0 && i % 2 === 0) drawing.modelSpace().insertBlock([0, 0], names[level - 1], 1, 0);
  }
  return drawing;
}

// The points that an entity shows; of some layers only, where these are given.
function shownBy(entity, chosen) {
  if (entity.objtype === 'PointEntity') return [entity.position.x];
  const block = blockOf(entity);
  if (!block?.name) return ['nothing']; // erased, or was when the reference was copied
  const parts = entitiesOf(block).filter((part) => !chosen || part.layer === '0' || chosen.includes(part.layer));
  return parts.flatMap((part) => shownBy(part, chosen));
}

function checkCopy(copy, source, chosen, what) {
  const shown = new Set(shownBy(copy));
  for (const point of shownBy(source, chosen)) assert.ok(shown.has(point), `${what}: ${point} is missing`);
  assert.ok(layers.includes(copy.layer), `${what}: the layer "${copy.layer}"`);
}

function checkBlocks(drawing, what) {
  for (const block of drawing.getBlockTable().getAll().map(objectOf)) {
    if (block.name === '*Model_Space') continue;
    const points = entitiesOf(block).filter((part) => part.objtype === 'PointEntity').map((part) => part.position.x);
    assert.strictEqual(new Set(points).size, points.length, `${what}: "${block.name}" holds ${points}`);
  }
}

function liveHistory(seed) {
  let state = seed * 7919 + 1;
  const below = (count) => {
    state = (state * 48271) % 2147483647;
    return state % count;
  };
  const pick = (list) => list[below(list.length)];
  const models = names.map((_, level) => modelOf(level));
  const drawings = [modelOf(2), new Database(), new Database()];
  const blocksOf = (drawing) => drawing.getBlockTable().getAll().map(objectOf).filter((block) => block.name !== '*Model_Space');
  // Where a block or a layer that others use was erased, blocks have other parts than elsewhere.
  const isSound = (drawing) => blocksOf(drawing).flatMap(entitiesOf).every((part) =>
    drawing.getLayerTable().getAt(part.layer) && !shownBy(part).includes('nothing'));
  const sourceFor = (drawing) => pick([models[2], ...drawings].filter((each) => each !== drawing && isSound(each)));
  const done = [];

  const steps = {
    merge(drawing) {
      const source = sourceFor(drawing);
      const chosen = below(4) ? layers.filter(() => below(2)) : [];
      const list = new Resbuf();
      chosen.forEach((layer) => list.addString(layer, pick([8, 1000])));
      const filter = chosen.length ? chosen.filter((layer) => source.getLayerTable().getAt(layer)) : undefined;
      const asked = entitiesOf(source.modelSpace()).filter((each) => !filter || filter.includes(each.layer));
      const before = new Set(drawing.modelSpace().getAllEntity());
      done.push(`merge ${drawings.indexOf(source)} ${chosen}`);
      assert.ok(drawing.marge(source, list));
      const copies = drawing.modelSpace().getAllEntity().filter((id) => !before.has(id)).map(objectOf);
      const placeOf = (each) => each.objtype === 'PointEntity' ? each.position.x : `${blockOf(each)?.name || 'nothing'} ${each.position().x}`;
      for (const each of asked.filter((each) => !shownBy(each).includes('nothing'))) {
        const copy = copies.find((candidate) => placeOf(candidate) === placeOf(each));
        assert.ok(copy, `${done}: an entity is missing`);
        checkCopy(copy, each, filter, done);
      }
    },
    insert(drawing) {
      const level = below(names.length);
      done.push(`insert ${names[level]}`);
      assert.ok(drawing.insert(names[level], models[level]));
      const reference = objectOf(drawing.modelSpace().insertBlock([state, 0], names[level], 1, 0));
      const shown = new Set(shownBy(reference));
      for (const part of entitiesOf(models[level].modelSpace())) {
        for (const point of shownBy(part)) assert.ok(shown.has(point), `${done}: ${point} is missing`);
      }
    },
    addEntity(drawing) {
      const source = sourceFor(drawing);
      const reference = pick(entitiesOf(source.modelSpace()).filter((each) => each.objtype === 'BlockReference'));
      if (!reference || shownBy(reference).includes('nothing')) return;
      done.push(`add ${blockOf(reference)?.name} of ${drawings.indexOf(source)}`);
      checkCopy(objectOf(drawing.modelSpace().addEntity(reference)), reference, undefined, done);
    },
    eraseBlock(drawing) {
      const block = pick(blocksOf(drawing));
      done.push(`erase ${block?.name}`);
      block?.erase();
    },
    emptyBlock(drawing) {
      const block = blocksOf(drawing).find((each) => each.name === 'house');
      done.push(`empty ${block?.name}`);
      if (block) entitiesOf(block).forEach((part) => part.erase());
    },
    renameBlock(drawing) {
      const block = blocksOf(drawing).find((each) => each.name === 'house');
      done.push(`rename ${block?.name}`);
      if (block) block.name = `${block.name}.${state}`;
    },
    eraseLayer(drawing) {
      const layer = objectOf(pick(drawing.getLayerTable().getAll()));
      done.push(`erase layer ${layer.name}`);
      if (layer.name !== '0') layer.erase();
    },
  };
  for (let i = 0; i < 20; ++i) {
    const drawing = pick(drawings);
    done.push(`\n${drawings.indexOf(drawing)}`);
    pick(Object.values(steps))(drawing);
    checkBlocks(drawing, done);
  }
  [...models, ...drawings].forEach((each) => each.free());
}

test('whatever was merged, erased or renamed before, all that is asked for comes', () => {
  for (let seed = 0; seed < (process.env.HISTORIES ?? 60); ++seed) liveHistory(seed);
});

const everything = new Resbuf();
const [DIMSCALE, DIMTXT, DIMDEC] = [40, 140, 271];
const blocksOf = (drawing) => drawing.getBlockTable().getAll().length;
const clear = (drawing) => entitiesOf(drawing.modelSpace()).forEach((each) => each.erase());
// A drawing with dimensions of some size; 1 is that of a new style.
function withDimensions(count, size) {
  const drawing = new Database();
  for (let i = 0; i < count; ++i) drawing.modelSpace().addDimAligned([i, 0], [i + 9, 0], [i, 3]);
  if (size !== 1) objectOf(entitiesOf(drawing.modelSpace())[0].getDimensionStyle()).setDimVarDouble(DIMSCALE, size);
  return drawing;
}

test('however often dimensions are copied, each drawing has the pictures that it shows, and no others', () => {
  const turns = 5, looks = [() => {}, (each) => each.getGeomExtents(), (each) => each.recomputeDimBlock(true)];
  for (const size of [1, 30]) {
    for (const [kind, look] of looks.entries()) {
      const what = `size ${size}, look ${kind}`;
      const seen = (drawing) => entitiesOf(drawing.modelSpace()).forEach(look);
      const drawing = withDimensions(3, size), dimensions = entitiesOf(drawing.modelSpace());
      const isSeen = kind > 0, isLasting = kind === 2 || size !== 1;
      for (let i = 0; i < turns; ++i) {
        dimensions.forEach((each) => { each.xLine2Point = [i, 1]; });
        seen(drawing);
        const target = new Database();
        target.marge(drawing, everything);
        for (const each of dimensions) target.modelSpace().addEntity(each);
        assert.strictEqual(blocksOf(target), isLasting ? 7 : 1, what);
        assert.strictEqual(blocksOf(drawing), isSeen ? 4 : 1, what);
      }
      const other = new Database();
      for (let i = 0; i < turns; ++i) {
        for (const [from, to] of [[drawing, other], [other, drawing]]) {
          seen(from);
          to.marge(from, everything);
          clear(from);
          assert.strictEqual(to.modelSpace().getAllEntity().length, 3);
          assert.strictEqual(blocksOf(from), 1, what);
        }
      }
    }
  }
});

test('copied dimensions follow the style of their new drawing, unless somebody has set up their own', () => {
  const heightOf = (dimension) => {
    dimension.getGeomExtents(); // whoever looks gets a picture
    return entitiesOf(objectOf(dimension.getDimBlockId())).find((each) => each.objtype === 'MText').textHeight;
  };
  for (const [size, height, setUp = () => {}] of [
    [1, 4], [30, 3], [1, 4, (each) => each.setDimVarInt(DIMDEC, 0)], [1, 3, (each) => each.setDimVarDouble(DIMSCALE, 30)],
  ]) {
    const part = withDimensions(1, size), [dimension] = entitiesOf(part.modelSpace());
    setUp(dimension);
    const sheet = withDimensions(1, 1), [own] = entitiesOf(sheet.modelSpace()), style = objectOf(own.getDimensionStyle());
    style.setDimVarDouble(DIMTXT, 4);
    sheet.marge(part, everything);
    sheet.insert('part', part);
    const copies = [
      ...entitiesOf(sheet.modelSpace()).filter((each) => each.objectID !== own.objectID),
      ...entitiesOf(objectOf(sheet.getBlockTable().getAll().find((id) => objectOf(id).name === 'part'))),
      objectOf(sheet.modelSpace().addEntity(dimension)), objectOf(sheet.modelSpace().addEntity(dimension.clone())),
    ];
    assert.deepStrictEqual(copies.map((each) => heightOf(each).toFixed(6)), copies.map(() => height.toFixed(6)));
  }
});

test('a layer is the same in both drawings, whatever its name begins with', () => {
  const part = new Database(), sheet = new Database();
  part.getLayerTable().add('*walls');
  const line = objectOf(part.modelSpace().addLine([0, 0], [1, 1]));
  line.layer = '*walls';
  for (let i = 0; i < 3; ++i) {
    sheet.marge(part, everything);
    sheet.modelSpace().addEntity(line);
  }
  assert.deepStrictEqual(sheet.getLayerTable().getAll().map((id) => objectOf(id).name), ['*walls', '0']);
});

test('a file has no anonymous blocks that only renewed or erased ones have shown', () => {
  const folder = mkdtempSync(`${tmpdir()}/`), file = `${folder}/renewed.qvweb`, files = new BackstageConvert();
  const drawing = () => new Draw().currentDatabase();
  const wrap = (name, content) => { // shows the content through a block of its own
    const drawing = new Database();
    drawing.insert(name, content);
    drawing.modelSpace().insertBlock([0, 0], name, 1, 0);
    return drawing;
  };
  const point = new Database();
  point.modelSpace().addPoint(7, 0);
  files.openFile('');
  drawing().insert('*lent', point); // somebody's own name, though nothing shows it yet
  const part = wrap('*U1', wrap('*U2', point));
  for (let i = 0; i < 3; ++i) {
    const known = drawing().getBlockTable().getAll().map(objectOf).find((block) => block.name === 'part');
    known?.erase();
    drawing().insert('part', part);
    if (i === 0) drawing().modelSpace().insertBlock([0, 0], 'part', 1, 0);
    objectOf(drawing().modelSpace().addEntity(entitiesOf(part.modelSpace())[0])).erase();
  }
  assert.ok(files.writeFile(file) && files.openFile(file));
  const names = drawing().getBlockTable().getAll().map((id) => objectOf(id).name);
  assert.deepStrictEqual(names.filter((name) => !name.startsWith('*U')), ['*Model_Space', '*lent', 'part']);
  assert.strictEqual(names.length, 5);
  assert.deepStrictEqual(shownBy(entitiesOf(drawing().modelSpace())[0]), [7]);
  files.openFile('');
  rmSync(folder, { recursive: true });
});

test('a block comes along whose own name begins with a star', () => {
  const [part, sheet, next] = [new Database(), new Database(), new Database()];
  part.modelSpace().addLine([0, 0], [1, 1]);
  assert.ok(sheet.insert('*bolt', part) && next.marge(sheet, new Resbuf()));
  assert.deepStrictEqual(next.getBlockTable().getAll().map((id) => objectOf(id).name), ['*Model_Space', '*bolt']);
});
