'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { BackstageConvert, Database, Draw } = require('Qv2DNode');
const { run } = require('./separate.js');

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'files-'));
test.after(() => fs.rmSync(folder, { recursive: true }));
const converter = new BackstageConvert();
const draw = new Draw();

// The scale of linetypes tells one drawing from another; 1 is that of an empty one.
const scale = () => draw.currentDatabase().lineTypeScale;
function save(name, itsScale) {
  const file = path.join(folder, name);
  draw.currentDatabase().lineTypeScale = itsScale;
  assert.strictEqual(converter.writeFile(file), true);
  return file;
}

test('arguments of openFile, writeFile and initSet', () => {
  const file = save('文件 1.qvweb', 5);
  for (const args of [[file], [file, 0], [file, 64.5], [file, 1, true], [file, 0, false]]) {
    assert.strictEqual(converter.openFile(''), false);
    assert.strictEqual(scale(), 1);
    assert.strictEqual(converter.openFile(...args), true, String(args));
    assert.strictEqual(scale(), 5);
  }
  draw.currentDatabase().lineTypeScale = 6;
  for (const args of [[], [5], [file, '0'], [file, 0, 'x'], [file, 0, true, 1]]) {
    assert.strictEqual(converter.openFile(...args), false, String(args));
  }
  assert.strictEqual(scale(), 6);
  assert.deepStrictEqual([converter.writeFile(), converter.writeFile(5), converter.writeFile(file, 1, 2)],
    [false, false, true]);
  assert.deepStrictEqual([converter.initSet(), converter.initSet(5), converter.initSet('')], [false, false, true]);
});

test('a file that could not be opened is safe from the drawing that is there instead', () => {
  const good = save('good.qvweb', 5);
  const whole = fs.readFileSync(good);
  fs.writeFileSync(`${folder}/second.qvweb`, 'damaged too');
  const rows = [['cut.qvweb', whole.subarray(0, -20), 1], ['drawing.qvdwg', 'a text', 1], ['picture.png', 'PNG', 5],
    ['picture.bmp', 'BM', 5], ['other.dwg', 'a drawing', 1], ['no extension', 'a text', 5]];
  for (const [name, content, scaleAfterwards] of rows) {
    const file = path.join(folder, name);
    fs.writeFileSync(file, content);
    fs.rmSync(`${folder}/link.qvweb`, { force: true });
    fs.symlinkSync(name, `${folder}/link.qvweb`);
    assert.strictEqual(converter.openFile(good), true);

    assert.strictEqual(converter.openFile(file), false, name);
    assert.strictEqual(scale(), scaleAfterwards, name);
    for (const next of ['second.qvweb', 'missing.qvweb']) {
      assert.strictEqual(converter.openFile(`${folder}/${next}`), false);
    }
    draw.currentDatabase().lineTypeScale = 7;
    for (const target of [`${folder}/second.qvweb`, file, `${folder}/link.qvweb`, `${folder}/../${path.basename(folder)}/${name}`]) {
      assert.strictEqual(converter.writeFile(target), false, target);
    }
    assert.deepStrictEqual(fs.readFileSync(file), Buffer.from(content));
    assert.strictEqual(converter.writeFile(`${folder}/copy.qvweb`), true, 'elsewhere there is nothing to lose');
    assert.strictEqual(converter.openFile(''), false);
    assert.strictEqual(converter.writeFile(`${folder}/link.qvweb`), true, name);
  }

  // Whatever the drawing has written itself is its own, also where a damaged file was moved out of the way.
  for (const name of ['new.qvweb', 'second.qvweb']) {
    const created = path.join(folder, name);
    assert.strictEqual(converter.openFile(created), false);
    fs.rmSync(created, { force: true });
    assert.deepStrictEqual([converter.writeFile(created), converter.writeFile(created)], [true, true], name);
  }
});

test('a model space keeps what it holds under another name, and a drawing isn\'t saved without it', () => {
  const file = path.join(folder, 'renamed.qvweb');
  converter.openFile('');
  const plate = draw.currentDatabase().modelSpace();
  plate.addLine([0, 0], [1, 1]);
  plate.name = 'Plate';
  assert.strictEqual(converter.writeFile(file), true);
  assert.strictEqual(converter.openFile(file), true);
  const reopened = draw.currentDatabase().modelSpace();
  assert.deepStrictEqual([reopened.name, reopened.getAllEntity().length], ['Plate', 1]);
  assert.deepStrictEqual([reopened.erase(), converter.writeFile(file)], [true, false]);
  assert.deepStrictEqual([reopened.erase(false), converter.writeFile(file)], [true, true]);
});

test('the log says what could not be opened or saved', () => {
  const file = path.join(folder, 'damaged.qvweb');
  fs.writeFileSync(file, 'a text');
  const { log } = run(`
    const converter = new qv.BackstageConvert();
    converter.openFile('');
    converter.openFile('${file}');
    converter.writeFile('${file}');
    converter.writeFile('${folder}/a.dwg');
    converter.openFile('${folder}/plan.bak');
    converter.writeFile('${folder}/plan.bak');`);
  const module = `DWG and DXF drawings need the module "${path.dirname(fs.realpathSync(process.execPath))}/QvDwg.so"`;
  assert.deepStrictEqual(log.slice(2).filter((line) => !line.includes(' at byte ')), [
    `QvFileOpt::readFile decode error, "${file}"`, 'ReadFile failed', file,
    `"${file}" couldn't be read, so no other drawing is written over it`, module,
    `saveAs error:3,${folder}/a.dwg`, `"${folder}/plan.bak" isn't opened: "bak" is no extension of a drawing`,
    'ReadFile failed', `${folder}/plan.bak`,
    `"${folder}/plan.bak" would be a DWG drawing, since "bak" is no extension of a drawing; ${module}`,
    `saveAs error:3,${folder}/plan.bak`].map((line) => `{error ${line}`));
});

test('a module reads and writes DWG and DXF drawings', () => {
  const calls = path.join(folder, 'calls');
  fs.writeFileSync(`${folder}/status.dwg`, 'status 72');
  fs.writeFileSync(`${folder}/page.dwf`, 'page 38');
  const standIns = path.join(path.dirname(require.resolve('Qv2DNode')), '../stand_in');
  const { stdout } = run(`
    const converter = new qv.BackstageConvert();
    const drawing = () => new qv.Draw().currentDatabase();
    const tell = (...answers) => console.log(answers.join(' '));
    tell(qv.isValidDwgModule(), qv.init('${standIns}'), qv.isValidDwgModule());
    drawing().lineTypeScale = 5;
    tell(...['a.dwg', 'a.DXF', 'a'].map((name) => converter.writeFile('${folder}/' + name)));
    for (const [name, ...args] of [['a.dwg'], ['a.DXF', 1], ['a'], ['status.dwg'], ['page.dwf']]) {
      tell(name, converter.openFile('${folder}/' + name, ...args), drawing().lineTypeScale,
        drawing().GetSysVarLong('DWGCODEPAGE'));
    }
    qv.stopAll(0);
    tell(qv.isValidDwgModule(), converter.openFile('${folder}/a.dwg'));`, { STAND_IN_CALLS: calls });
  assert.deepStrictEqual(stdout.trim().split('\n'), ['false false true', 'true true true', 'a.dwg true 5 39',
    'a.DXF true 5 39', 'a false 5 39', 'status.dwg false 1 39', 'page.dwf true 1 38', 'false false']);
  assert.deepStrictEqual(fs.readFileSync(calls, 'utf8').trim().split('\n'), ['write a.dwg 33 0', 'write a.DXF 33 1',
    'write a 33 0', 'read a.dwg 64 0 - 0x301c0 reading', 'read a.DXF 64 0 - 0x1 reading',
    'read status.dwg 64 0 - 0x301c0 reading', 'import page.dwf reading', 'end'].map((call) => `IQvDwg ${call}`));
});

test('a module that throws harms no file, and one that refuses to start says so', () => {
  const plan = path.join(folder, 'plan.dwg'), kept = path.join(folder, 'throws.dwg');
  const standIns = path.join(path.dirname(require.resolve('Qv2DNode')), '../stand_in');
  const script = `
    const converter = new qv.BackstageConvert();
    qv.init('${standIns}');
    console.log(converter.openFile('${plan}'), converter.writeFile('${plan}'), converter.writeFile('${kept}'),
      converter.writeFile('${folder}/good.dwg'), qv.isValidDwgModule());`;
  fs.writeFileSync(plan, 'throw 7');
  fs.writeFileSync(kept, 'old');
  const throwing = run(script);
  assert.strictEqual(throwing.stdout, 'false false false true true\n');
  assert.deepStrictEqual([fs.readFileSync(plan, 'utf8'), fs.readFileSync(kept, 'utf8')], ['throw 7', 'old']);
  assert.ok(throwing.log.some((line) => line.includes('no licence')));

  for (const failure of ['refuse', 'throw']) {
    const { stdout, log } = run(script, { STAND_IN_FAILS: failure });
    assert.strictEqual(stdout, 'false false false false false\n');
    assert.ok(log.some((line) => /Can't use the module ".*QvDwg.so": its Init refused/.test(line)), log.join('\n'));
    assert.ok(!log.some((line) => line.includes('need the module')));
  }
});

test('what setters accept is all there after a save, and they refuse what files have no room for', () => {
  const file = path.join(folder, 'limits.qvweb');
  const drawing = draw.currentDatabase();
  Object.assign(draw.objectIdToObject(drawing.getLineTypeTable().add('many')), { numDashes: 10000 });
  [[0, 0], [4, 0], [4, 4]].forEach((point, index) => (index ? draw.pathLineTo(point) : draw.pathMoveTo(point)));
  const numbers = (count) => Array(count).fill(1);
  const define = (count) => draw.addPatternDefinition('limits', `((0 0 0 0 1 ${numbers(count).join(' ')}))`);
  assert.deepStrictEqual([define(128), define(127)], [false, true]);
  const hatch = draw.objectIdToObject(draw.drawPathToHatch('limits', 1));
  for (const [name, ...args] of [['addPatternDefinition', 0, 0, 0, 0, 1], ['setGradientColors', numbers(127)]]) {
    assert.deepStrictEqual([hatch[name](...args, numbers(128)), hatch[name](...args, numbers(127))],
      ['eInvalidInput', 'eOk'], name);
  }
  assert.strictEqual(hatch.setGradientColors(numbers(128), []), 'eInvalidInput');
  const weights = [70000, 7, -4, 25].map((weight) => drawing.SetSysVarLong('CELWEIGHT', weight));
  assert.deepStrictEqual(weights, [false, false, false, true]);

  assert.strictEqual(converter.writeFile(file), true);
  const opened = new Database();
  assert.strictEqual(opened.readDwgFile(file), true);
  const linetype = opened.getLineTypeTable().getAt('many');
  assert.deepStrictEqual([linetype.numDashes, linetype.getDashLengthAt(9999)], [10000, -1]);
  const saved = draw.objectIdToObject(opened.handleToObjectId(hatch.handle));
  assert.deepStrictEqual([0, 1].map((index) => saved.getPatternDefinitionAt(index)[5].length), [127, 127]);
  assert.deepStrictEqual(saved.getGradientColors().map(({ length }) => length), [127, 127]);
  assert.strictEqual(opened.GetSysVarLong('CELWEIGHT'), 25);
});

test('a path that goes on behind a zero character names no file', () => {
  const file = path.join(folder, 'shortened.qvweb');
  const { stdout, log } = run(`
    const cut = '${file}\\0.txt';
    console.log(new qv.BackstageConvert().writeFile(cut), qv.writeFile(cut, 'text'));
    new qv.BackstageConvert().openFile('${file}');`);
  assert.strictEqual(stdout, 'false false\n');
  assert.deepStrictEqual(log.filter((line) => line.includes(file)).slice(0, 3), [
    `{error The path "${file}" goes on behind a zero character`,
    `{error The path "${file}" goes on behind a zero character`,
    `{error Can't read "${file}": No such file or directory`,
  ]);
});
