'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { Attribute, AttributeDefinition, Draw, MText, Text } = require('Qv2DNode');
const { checkMethods, checkProperties, checkState } = require('./cases.js');
const { run } = require('./separate.js');

const draw = new Draw();
const space = () => draw.currentDatabase().modelSpace();
const single = (number) => Math.round(Math.fround(number) * 1e9) / 1e9;

test('a text is made from seven values or from three', () => {
  checkState(new Text(1, 2, 3, '中é𝄞', 2.5, 90, 1, 2, 0.8), {
    position: [1, 2, 0], alignmentPoint: [1, 2, 0], textString: '中é𝄞', height: 2.5, rotation: single(Math.PI / 2),
    horizontalMode: 1, verticalMode: 2, widthFactor: single(0.8),
  });
  checkState(new Text([1, 2], 'a', 2.5, 90), { alignmentPoint: [1, 2, 0], rotation: 0, verticalMode: 1 });
  const text = new Text('a', [0, 0], 2.5);
  checkState(text, { textString: '', height: 1 });
  checkProperties(text, [['horizontalMode', -1, 5], ['horizontalMode', 2.9, 2], ['verticalMode', 4, 3],
    ['rotation', 90, 90], ['oblique', 0.5, 0.5], ['position', [1, 2, 3], [1, 2, 0]], ['textString', 5, '']]);
});

test('a block adds texts where they were asked for', () => {
  const text = draw.objectIdToObject(space().addText([10, 20], 'abc', 2, 180, 2, 9));
  checkState(text, { objtype: 'Text', alignmentPoint: [10, 20, 0], height: 2, horizontalMode: 2, verticalMode: 3 });
  assert.ok(text.position.x > 11 && Math.abs(text.position.y - 22) < 1e-5);
  assert.strictEqual(space().addText([0, 0], 'abc', 2, 0, 0), 0);

  const notes = draw.objectIdToObject(space().addMText([1, 2], 'one 二\\Pthree', 0));
  checkMethods(notes, [['getAllText', [], ['one 二', 'three']]]);
  checkProperties(notes, [['contents', 'a b', 'a b'], ['width', 0.5, 0.5], ['attachment', 0, 24],
    ['direction', [0, 1], [1, 0, 0]], ['location', [0.1, 0, 3], [0.1, 0, 3]], ['textHeight', 0.1, single(0.1)]]);
  notes.textHeight = 1;
  checkMethods(notes, [['getAllText', [], ['a', 'b']]]);
  checkMethods(Object.assign(new MText(), { contents: 'a' }), [['getAllText', [], []]]);
});

const ordersOf = (list) => (list.length < 2 ? [list] : list.flatMap((first) => (
  ordersOf(list.filter((other) => other !== first)).map((rest) => [first, ...rest]))));

test('a text keeps its place when its alignment changes, whatever is told first', () => {
  const place = ({ x, y }) => [Math.round(x * 1e6) / 1e6, Math.round(y * 1e6) / 1e6];
  const texts = {
    added: (...modes) => draw.objectIdToObject(space().addText([500, 300], 'Room 12', 5, 0, ...modes)),
    loose: (...modes) => new Text([500, 300], 'Room 12', 5, 0, ...modes, 1),
    definition: (horizontalMode, verticalMode) => Object.assign(
      draw.objectIdToObject(space().addAttributeDef(5, '', 'NO', '12', [500, 300])), { horizontalMode, verticalMode }),
  };
  for (const [kind, make] of Object.entries(texts)) {
    for (const before of [[0, 0], [0, 1], [1, 2]]) {
      for (const [horizontalMode, verticalMode] of [[0, 0], [0, 1], [1, 0], [2, 3], [3, 0], [5, 0]]) {
        const isLeft = horizontalMode + verticalMode === 0, isFitted = horizontalMode > 2;
        const change = { horizontalMode, verticalMode };
        const check = (order, values, expected) => {
          const text = make(...before), note = `${kind}, from ${before}: ${order.map((key) => `${key} ${values[key]}`)}`;
          for (const key of order) text[key] = values[key];
          const resident = kind === 'loose' ? draw.objectIdToObject(space().addEntity(text)) : text;
          for (const [key, value] of Object.entries(expected)) assert.deepStrictEqual(place(resident[key]), value, note);
          if (!values.position) checkState(resident, { height: 5, widthFactor: 1, rotation: 0 });
        };
        const anchor = isLeft ? 'position' : 'alignmentPoint';
        for (const order of ordersOf(Object.keys(change))) check(order, change, { [anchor]: [500, 300] });
        for (const alignmentPoint of [[750, 120], [0, 0]]) {
          const moved = { ...change, position: [700, 100], alignmentPoint };
          const expected = isFitted ? { position: [700, 100], alignmentPoint } : { [anchor]: moved[anchor] };
          for (const order of ordersOf(Object.keys(moved))) check(order, moved, expected);
        }
      }
    }
  }
});

test('a text that was moved by both points stays where it stands', () => {
  for (const modes of [[0, 0], [1, 0]]) {
    const text = draw.objectIdToObject(space().addText([500, 300], 'Room 12', 5, 0, ...modes));
    text.alignmentPoint = text.position = [700, 100];
    text[modes[0] ? 'alignmentPoint' : 'position'] = [800, 200];
    text.horizontalMode = 1 - modes[0];
    checkState(text, { [modes[0] ? 'position' : 'alignmentPoint']: [800, 200, 0] });
  }
});

test('a text is aligned anew when it gets another style', () => {
  const textStyleId = draw.addTextStyle2('face', 'Arial', 1);
  for (const modes of [[1, 1], [3, 0], [5, 0]]) {
    const text = draw.objectIdToObject(space().addText([500, 300], 'Room 12', 5, 0, ...modes));
    Object.assign(text, { position: [500, 300], alignmentPoint: [700, 300], textStyleId });
    const box = text.getGeomExtents();
    text.height = text.height;
    assert.deepStrictEqual(text.getGeomExtents(), box);
  }
});

test('a multiline text that is as wide as it measures keeps its lines', () => {
  for (const contents of ['a few words', 'one line\\Pand a longer one', 'room of m\\S2^;', 'a {\\H0.7x;word}']) {
    const text = draw.objectIdToObject(draw.drawMText([300, 200], contents, 2.5, 0, 0, 2));
    const lines = text.getAllText(), [low, high] = text.getGeomExtents();
    for (const more of [0.5, 0.1, 0.001, 0]) {
      text.width = high.x - low.x + more;
      assert.deepStrictEqual(text.getAllText(), lines);
    }
    text.width *= 0.99;
    assert.notDeepStrictEqual(text.getAllText(), lines);
  }
  const indented = draw.objectIdToObject(draw.drawMText([300, 200], '\\pi0,r20;seven words stand in here', 2.5, 60, 0, 2));
  assert.deepStrictEqual(indented.getAllText(), ['seven words stand in', 'here']);
});

test('a text is measured as it is seen', () => {
  const face = draw.addTextStyle2('face', 'syadobe.otf', 1);
  const unseen = [['\uFEFFNr\u200B. 7\r', 'Nr. 7'], ['Ausstellungs\u00ADfläche', 'Ausstellungsfläche']];
  for (const [told, seen] of unseen) {
    for (const add of [(text) => space().addText([0, 0], text, 3, 0, 0, 0), (text) => space().addMText([0, 0], text, 0)]) {
      for (const textStyleId of [draw.currentDatabase().currentlyTextStyleId, face]) {
        const [text, other] = [told, seen].map((words) => Object.assign(draw.objectIdToObject(add(words)), { textStyleId }));
        assert.deepStrictEqual(text.getGeomExtents(), other.getGeomExtents(), seen);
        assert.strictEqual(text.textString ?? text.contents, told);
      }
    }
  }
  const [line, spaced] = ['Nr.\t7\n', 'Nr. 7 '].map((text) => draw.objectIdToObject(space().addText([0, 0], text, 3, 0, 2, 0)));
  assert.deepStrictEqual(line.getGeomExtents(), spaced.getGeomExtents());
  const path = draw.objectIdToObject(draw.drawMText([0, 0], 'C:\\\u200BProjekt', 3, 0, 0, 1));
  assert.deepStrictEqual(path.getAllText(), ['C:\\\u200BProjekt'], 'no code comes about');
});

test('a multiline text is as high as its pieces, which are white by layer', () => {
  for (const contents of ['m\\S2^ ;', 'm\\S ^2;']) {
    const text = draw.objectIdToObject(draw.drawMText([0, 0], contents, 10, 0, 0, 1));
    text.colorIndex = 256;
    const pieces = text.explode().map((id) => draw.objectIdToObject(id)).filter((piece) => piece.textString.trim());
    const heights = pieces.flatMap((piece) => piece.getGeomExtents().map(({ y }) => y));
    assert.deepStrictEqual(text.getGeomExtents().map(({ y }) => y), [Math.min(...heights), Math.max(...heights)]);
    for (const piece of pieces) checkState(piece, { colorIndex: 256, color: text.color });
  }
  const lowestOf = (contents) => draw.objectIdToObject(draw.drawMText([0, 0], contents, 10, 0, 0, 1)).getGeomExtents()[0].y;
  assert.ok(lowestOf('1\\S1/2;\\P ') < lowestOf('1\\S1/2;'));
});

test('attributes and their definitions are texts with tags and flags', () => {
  const attribute = new Attribute([1, 2], 'value', '标记');
  checkState(attribute, { position: [1, 2, 0], textString: 'value', tag: '标记', height: 3, isInvisible: true });
  checkProperties(attribute, [['isInvisible', 0, true], ['isInvisible', undefined, false], ['isConstant', true, false]]);
  checkState(new Attribute([1, 2], 'value', 3), { tag: '', textString: '' });
  const definition = new AttributeDefinition([1, 2], 'value', 3);
  checkState(definition, { objtype: 'AttributeDefinition', textString: '', prompt: '', isInvisible: true });
  checkProperties(definition, [['prompt', '?', '?'], ['tag', 'T', 'T'], ['isConstant', true, true],
    ['isVerifiable', true, true], ['isPreset', true, true], ['height', 4, 4]]);
});

test("fonts are read when a text needs them, a user's own first", () => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'fonts-'));
  fs.mkdirSync(path.join(folder, 'fonts'));
  fs.copyFileSync(path.join(path.dirname(require.resolve('Qv2DNode')), 'fonts/txt.shx'), `${folder}/fonts/TXT.shx`);
  fs.writeFileSync(`${folder}/fonts/broken.shx`, 'no font');
  // A font keeps its file open.
  const { stdout, log } = run(`
    const fs = require('node:fs');
    const linkOf = (fd) => { try { return fs.readlinkSync('/proc/self/fd/' + fd); } catch { return ''; } };
    const show = () => console.log(fs.readdirSync('/proc/self/fd').map(linkOf).filter((link) => /fonts./.test(link))
      .map((link) => link.startsWith('${folder}') + ' ' + link.split('/').pop()).sort().join());
    const files = new qv.BackstageConvert(), draw = new qv.Draw();
    draw.currentDatabase().modelSpace().addLine([0, 0], [1, 1]);
    if (!files.writeFile('${folder}/a.qvweb') || !files.openFile('${folder}/a.qvweb')) process.exit(1);
    show();
    qv.init('${folder}');
    const add = (contents) => draw.objectIdToObject(draw.currentDatabase().modelSpace().addMText([0, 0], contents, 0));
    for (const contents of ['a中', '\\\\Fbroken;a\\\\Fmissing;b', '\\\\Fbroken.shx;c']) add(contents).getAllText();
    show();
    qv.stopAll(0);`);
  fs.rmSync(folder, { recursive: true });
  assert.strictEqual(stdout, '\nfalse hztxt.shx,true TXT.shx\n');
  assert.deepStrictEqual(log.filter((line) => /font/i.test(line)).map((line) => /broken\.shx/.test(line)), [true]);
});
