'use strict';
const { spawnSync } = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');

// Runs a script with the engine as `qv`, in a process and with a log of its own. Lines of the log have no time.
exports.run = (script, env = {}) => {
  const TMPDIR = fs.mkdtempSync(path.join(os.tmpdir(), 'separate-'));
  const { status, signal, stdout } = spawnSync(process.execPath, ['-e', `const qv = require('Qv2DNode'); ${script}`],
    { env: { ...process.env, TMPDIR, ...env }, encoding: 'utf8' });
  const logs = path.join(TMPDIR, 'QvNode');
  const files = fs.readdirSync(logs).filter((name) => /^velkor_.*\.log$/.test(name));
  const lines = files.flatMap((name) => fs.readFileSync(path.join(logs, name), 'utf8').split('\n').slice(1));
  fs.rmSync(TMPDIR, { recursive: true });
  return { status, signal, stdout, log: lines.map((line) => line.replace(/:time:.*?\}/, ' ')) };
};
