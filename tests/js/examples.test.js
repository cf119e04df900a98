'use strict';
const assert = require('node:assert');
const { execFileSync } = require('node:child_process');
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const { test } = require('node:test');

const root = path.join(__dirname, '../..');

// In a folder of its own, for the files that it leaves.
function printedBy(...args) {
  const cwd = fs.mkdtempSync(path.join(os.tmpdir(), 'example-'));
  const printed = execFileSync(process.execPath, args, { cwd, encoding: 'utf8' });
  fs.rmSync(cwd, { recursive: true });
  return printed;
}

const expected = {
  'blocks.js': /falls into[^]*'Arc'[^]*'Text'.*'V-2'/,
  'dimensioned_part.js': /H7/,
  'first_drawing.js': /'Circle' .* 'holes'/,
  'floor_plan.js': /RasterImage: 2[^}]*Ellipse: 2[^]*walls: \{ BlockReference: 1, Hatch: 1, Polyline: 2 \}/,
  'outlines.js': /the bracket +length 3\d\d\.\d\d +area[^]*9 inwards[^]*9 inwards/,
  'selecting.js': /along the fence: Circle, Circle, Line/,
  'sheet.js': /holds \d\d entities/,
  'text.js': /'title' .* 49\.29/,
};

for (const name of fs.readdirSync(path.join(root, 'examples'))) {
  test(`the example ${name} runs`, () => assert.match(printedBy(path.join(root, 'examples', name)), expected[name]));
}

test('the script of the README prints what stands below it', () => {
  const [, script, printed] = fs.readFileSync(path.join(root, 'README.md'), 'utf8').match(/```js\n([^]*?)```[^]*?```text\n([^]*?)```/);
  assert.strictEqual(printedBy('-e', script), printed);
});
