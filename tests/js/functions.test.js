'use strict';
const assert = require('node:assert');
const crypto = require('node:crypto');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const test = require('node:test');
const { run } = require('./separate.js');

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'functions-'));
test.after(() => fs.rmSync(folder, { recursive: true }));

const start = ['{info               Qv2dNode start', '{always 7.0(2026-10-21 11:16 0)'];

test('a script that ends by itself leaves a complete log', () => {
  for (const script of ['', 'process.exit(0)', 'qv.stopAll()', 'qv.stopAll("3")']) {
    assert.deepStrictEqual(run(script), { status: 0, signal: null, stdout: '', log: start }, script);
  }
  assert.deepStrictEqual(run('throw new Error("mine")').log, start);
});

test('only the direct functions leave lines, and after the engine has stopped too', () => {
  const { log } = run(`
    qv.log('queued');
    for (const name of ['log_error', 'log_warning', 'qvlog_direct']) qv[name](name + ' é \\ud800');
    qv.log_error(5);
    qv.log_error();
    qv.stopAll(0);
    qv.log_error('stopped');`);
  const lines = ['log_error', 'log_warning', 'qvlog_direct'].map((name) => `{info ${name} é \ufffd`);
  assert.deepStrictEqual(log.filter((line) => !start.includes(line)), [...lines, '{info ', '{info stopped']);
});

test('stopAll ends the process with its status', () => {
  const rows = [[3, 3], [2.9, 2], [256, 1], [-1, 255]];
  for (const [argument, status] of rows) {
    assert.strictEqual(run(`qv.stopAll(${argument}); console.log('alive')`).status, status, String(argument));
  }
  const { status, stdout } = run(`process.on('exit', () => console.log('handler')); qv.killProcess(5)`);
  assert.deepStrictEqual([status, stdout], [0, '']);
});

test('every function works after the engine has stopped', () => {
  const { stdout } = run(`
    qv.stopAll();
    const file = qv.getTempPath() + 'text';
    console.log(JSON.stringify([qv.writeFile(file, 'é'), qv.readFile(file), qv.getFileMd5(file).length,
      qv.getVersionInformation(), qv.isValidDwgModule(), qv.init('x'), new qv.Point(1, 2).add(1, 1).x]));`);
  assert.deepStrictEqual(JSON.parse(stdout), [true, 'é', 32, '{"virsion":"7.0(2026-10-21 11:16 0)"}', false, false, 2]);
});

test('files', () => {
  const qv = require('Qv2DNode');
  const file = path.join(folder, '文件 é');
  const content = 'a\0b 中文\n';
  assert.strictEqual(qv.writeFile(file, content), true);
  assert.strictEqual(fs.readFileSync(file, 'utf8'), content);
  assert.strictEqual(qv.readFile(file), 'a');
  assert.strictEqual(qv.getFileMd5(file), crypto.createHash('md5').update(content).digest('hex'));
  assert.strictEqual(qv.getTempPath(), os.tmpdir() + '/');

  assert.strictEqual(qv.writeFile(folder, 'x'), false);
  const unused = path.join(folder, 'unused');
  for (const args of [[unused], [unused, 5], [5, 'x'], []]) assert.strictEqual(qv.writeFile(...args), false);
  assert.strictEqual(fs.existsSync(unused), false);
  for (const args of [[unused], [5], []]) {
    assert.strictEqual(qv.readFile(...args), '');
    assert.strictEqual(qv.getFileMd5(...args), '');
  }
});

test('qvsleep', () => {
  const { qvsleep } = require('Qv2DNode');
  const started = process.hrtime.bigint();
  for (const argument of [undefined, '100000', -1, NaN, Infinity, 0.5]) qvsleep(argument);
  assert.ok(process.hrtime.bigint() - started < 50e9); // the text names 100 s
  qvsleep(20.9);
  assert.ok(process.hrtime.bigint() - started >= 20e6);
});
