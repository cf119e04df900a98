'use strict';
const assert = require('node:assert');
const fs = require('node:fs');
const path = require('node:path');
const { test } = require('node:test');

const root = path.join(__dirname, '../..');
const listed = (name) => fs.readFileSync(path.join(root, 'CMakeLists.txt'), 'utf8').match(`set\\(${name} ([^)]*)`)[1].split(/\s+/);
const rooms = [...listed('rooms'), ...listed('addon_rooms')];
const rank = (room) => rooms.indexOf(room);

function filesIn(folder) {
  return fs.readdirSync(path.join(root, 'src', folder), { withFileTypes: true })
    .flatMap((entry) => (entry.isDirectory() ? filesIn(`${folder}/${entry.name}`) : `${folder}/${entry.name}`));
}

function mayInclude(file, from, to) {
  if (rank(to) <= rank(from)) return true;
  if (file.endsWith('.h') || (from === 'view' && to === 'services')) return false;
  return rank(from) >= rank('entities') && rank(to) <= rank('files');
}

test('no room includes one that it may not know', () => {
  const forbidden = rooms.flatMap((room) => filesIn(room).flatMap((file) => {
    const includes = [...fs.readFileSync(path.join(root, 'src', file), 'utf8').matchAll(/#include "(\w+)\/.*"/g)];
    return includes.filter(([, to]) => !mayInclude(file, room, to)).map(([line]) => `${file}: ${line}`);
  }));
  assert.deepStrictEqual(forbidden, []);
});
