'use strict';
// The layout of 2,000 multiline texts of 100 words, in the default shape font and in a typeface, beside a script
// that splits at spaces, adds letter widths from a map and keeps each word's place. Times are the processor's.
function seconds(work) {
  const start = process.cpuUsage();
  work();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1e6;
}

let qv;
console.log(`loading the module: ${(1000 * seconds(() => { qv = require('Qv2DNode'); })).toFixed(1)} ms`);

let seed = 1;
const random = (count) => (seed = (seed * 48271) % 2147483647) % count;
const word = () => String.fromCharCode(...Array.from({ length: 2 + random(8) }, () => 97 + random(26)));
const paragraphs = (count, words) => Array.from({ length: count }, () => Array.from({ length: words }, word).join(' '));
const [height, width] = [2.5, 120];
const best = (measure) => Math.min(...Array.from({ length: 5 }, measure));

const widths = new Map(Array.from({ length: 26 }, (_, i) => [String.fromCharCode(97 + i), 0.6 + i / 100]));
function plainLayout(text) {
  const placed = [];
  let x = 0, y = 0;
  for (const each of text.split(' ')) {
    let length = 0;
    for (const letter of each) length += widths.get(letter) * height;
    if (x > 0 && x + length > width) [x, y] = [0, y - height * 5 / 3];
    placed.push({ text: each, x, y });
    x += length + height / 2;
  }
  return placed;
}

// Asking for its pieces lays a text out the first time only.
function engineLayout(texts, prefix = '') {
  const draw = new qv.Draw();
  const space = draw.currentDatabase().modelSpace();
  const entities = texts.map((text) => draw.objectIdToObject(space.addMText([0, 0], prefix + text, width)));
  const ask = () => seconds(() => entities.forEach((entity) => entity.getAllText()));
  return best(() => {
    for (const entity of entities) entity.textHeight = height;
    return ask();
  }) - best(ask);
}

const texts = paragraphs(2000, 100);
const plain = best(() => seconds(() => texts.map(plainLayout)));
const shapes = engineLayout(texts);
console.log(`plain script: ${plain.toFixed(3)} s`);
for (const [name, time] of [['shape font', shapes], ['typeface', engineLayout(texts, '\\fany;')]]) {
  console.log(`${name}: ${time.toFixed(3)} s, ${(time / plain).toFixed(2)} times the script (aim: 1)`);
}
const tenfold = 10 * engineLayout(paragraphs(200, 1000)) / shapes;
console.log(`ten times the words in a text: ${tenfold.toFixed(1)} times as long (aim: 12)`);
