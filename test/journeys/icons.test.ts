/*
 * Draws a set of eight weather icons with the grid, copying, aligning, rotating and clipping, then
 * undoes and redoes all of it and compares the reopened result as a picture. Each helper draws one
 * kind of thing, places it through `on`, and mostly locks it at the end, so that Control+a in the
 * next helper finds only what is new. The tiles must come first, as the others lie on top of them.
 */
import { afterEach, beforeEach, it } from 'vitest';
import { type Artist, type Point, points, takeSeat } from './artist';
import { expectPiece, LONG } from './pieces';

const NAME = 'Weather';
const SUN = 'ffd54a';
const WHITE = 'ffffff';
const DROP = 'c9e4ff';

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

/** Eight artboards of 128 by 128, 32 apart, in two rows. */
it(
  'an icon set is drawn on the grid, copied from artboard to artboard, aligned, all undone and redone',
  async () => {
    const { page, press, look } = hand;
    await newDocument();
    await press('Alt+Control+0');
    // The middle of all artboards: four of 128 and three gaps of 32 make 608, two and one gap make
    // 288.
    await look(160, '304,144');
    // Turns to the stroke, sets it to none and turns back to the fill, so the shapes that follow
    // have no outline.
    await press('x', '/', 'x');
    await layTiles();
    await drawClouds();
    await drawMoonAndSunset();
    await drawRays();
    await drawRain();
    await drawWind();
    await press("Control+'");
    await repeat('Undo', 'Control+z');
    await press('Control+a');
    // With everything undone, selecting all finds nothing, which this heading confirms.
    await page.getByRole('heading', { name: 'No Selection' }).waitFor();
    await repeat('Redo', 'Control+Shift+z');
    await hand.save(NAME);
    await hand.reopen(NAME);
    await press('Alt+Control+0');
    await look(160, '304,144');
    await expectPiece(hand, NAME, '0,0 608,288');
  },
  LONG,
);

/** Presses a key until its entry of the Edit menu has nothing left to do. */
async function repeat(entry: string, key: string): Promise<void> {
  const { page, press } = hand;
  let isDone = false;
  while (!isDone) {
    // Forty presses at a time, as opening the menu to check after each one would be slow. Presses
    // beyond the last step must do nothing.
    await press(...Array(40).fill(key));
    await page.getByRole('menubar').getByRole('menuitem', { name: 'Edit', exact: true }).click();
    isDone = await page.getByRole('menuitem', { name: new RegExp(`^${entry}`) }).isDisabled();
    await press('Escape');
  }
}

/** The corner of an artboard, in reading order from 0. */
const cornerOf = (artboard: number): Point => [(artboard % 4) * 160, Math.floor(artboard / 4) * 160];

/** Points that are measured from the corner of an artboard. */
function on(artboard: number, text: string): string {
  const [left, top] = cornerOf(artboard);
  return points(text)
    .map(([x, y]) => `${left + x},${top + y}`)
    .join(' ');
}

/** One tile for all artboards, which then get their own colors. */
async function layTiles(): Promise<void> {
  const { press, box, fill, set, click, seen } = hand;
  await box('0,0 128,128', '3d9bf5');
  await set({ 'Corner radius': '28' });
  // The tile is cut, not copied, because pasting on all artboards puts one on the first as well.
  await press('Control+x', 'Alt+Control+Shift+v', 'v');
  const colors = ['53acf7', '5b7fb8', '86b4e6', '4b4f86', '37b0a8', '262b66', 'f0736a'];
  for (const [i, color] of colors.entries()) {
    // Artboard 0 keeps the blue of the first tile, so the colors start at artboard 1.
    const [x, y] = cornerOf(i + 1);
    await press('Control+Shift+a');
    await click(...seen([x + 64, y + 64]));
    await fill(color);
  }
  await press('Control+a', 'Control+2');
}

/** The first cloud is put in the middle of its artboard, and copied to the next ones. */
async function drawClouds(): Promise<void> {
  const { page, press, pull, pen, box, fill, set, drag, seen } = hand;
  await box('44,44 84,84', SUN, 'l');
  await pull('l', on(1, '64,20 104,60'));
  // Both suns are locked now, so the group below holds just the two circles and the bar of the
  // cloud.
  await press('Control+a', 'Control+2');
  await box(on(1, '32,52 64,84'), WHITE, 'l');
  await pull('l', on(1, '48,36 96,84'));
  await pull('m', on(1, '24,64 112,96'));
  await set({ 'Corner radius': '16' });
  await press('Control+a', 'Control+g');
  await page.getByRole('combobox', { name: 'Align to' }).selectOption('artboard');
  // The cloud spans 24 to 112, with its middle at 68, and moves 4 to the left to be centered at
  // 64.
  await page.getByRole('button', { name: 'Horizontal Align Center' }).click();
  await press('v');
  await page.keyboard.down('Alt');
  for (const artboard of [2, 3, 4]) {
    // Alt leaves the cloud in place and drags a copy, so each round can start from the same point.
    // The copies land 12 higher, which makes room below them.
    const [from, to] = [on(1, '64,72'), on(artboard, '64,60')].flatMap(points);
    await drag(...seen(from), ...seen(to));
  }
  await page.keyboard.up('Alt');

  await pen(on(4, '68,68 48,96 64,96 56,120 84,84 68,84 76,68'));
  await fill(SUN);
  await box(on(3, '36,92 44,100'), WHITE, 'l');
  for (const [x, y] of points('60,92 84,92 48,104 72,104'))
    await pull('l', on(3, `${x},${y} ${x + 8},${y + 8}`));
}

async function drawMoonAndSunset(): Promise<void> {
  const { press, pull, pen, box, fill } = hand;
  await box(on(6, '36,36 92,92'), 'ffe9a8', 'l');
  // The same color as the tile of this artboard, so it hides part of the pale disc and leaves a
  // crescent.
  await box(on(6, '56,28 104,76'), '262b66', 'l');
  await pen(on(6, '88,32 92,40 100,44 92,48 88,56 84,48 76,44 84,40'));
  await fill(WHITE);
  await pull('l', on(6, '100,68 104,72'));
  await press('Control+a', 'Control+2');
  await box(on(7, '40,44 88,92'), SUN, 'l');
  // Covers the disc down to its middle at 68. As a clipping mask it then leaves only the upper
  // half of the sun.
  await pull('m', on(7, '40,44 88,68'));
  await press('Control+a', 'Control+7', 'Control+2');
}

/** Two rays that face each other turn about their middle, the center of the sun. */
async function drawRays(): Promise<void> {
  const { page, press, pull, stroke, choose } = hand;
  await pull('\\', '64,20 64,28');
  await stroke(SUN, '7');
  await hand.panel('Stroke');
  await page.getByRole('radio', { name: 'Round Cap' }).click();
  await hand.panel('Stroke');
  // Mirrors the first ray: 20 and 108 are equally far from 64, so the pair turns about the center
  // of the sun.
  await pull('\\', '64,100 64,108');
  await press('Control+a');
  await choose('Object', 'Transform', 'Rotate...');
  await page.getByRole('dialog').getByLabel('Angle', { exact: true }).fill('45');
  await hand.answer('Copy');
  // Repeats the rotated copy twice. With the first copy that makes four pairs, or eight rays 45
  // degrees apart.
  await press('Control+d', 'Control+d');
  for (const ray of ['64,24 64,32', '32,40 36,44', '96,40 92,44']) await pull('\\', on(7, ray));
  await press('Control+a', 'Control+2');
}

/** Of three drops the middle one stands too far left, until they are spaced out. */
async function drawRain(): Promise<void> {
  const { page, press, pull, stroke } = hand;
  await pull('\\', on(2, '48,92 40,108'));
  await stroke(DROP);
  await pull('\\', on(2, '60,92 52,108'));
  await pull('\\', on(2, '88,92 80,108'));
  await press('Control+a');
  // The gaps are 4 and 20 before this and 12 each after it, with the middle drop moved 8 to the
  // right.
  await page.getByRole('button', { name: 'Horizontal Distribute Space' }).click();
  await press('Control+2');
}

/** Gusts end in circles, of which the quarters under these points are deleted. */
async function drawWind(): Promise<void> {
  const { press, pull, fill, stroke, click, seen } = hand;
  await pull('\\', on(7, '20,80 108,80'));
  await stroke(WHITE);
  await pull('\\', on(7, '36,96 92,96'));
  await pull('\\', on(7, '52,112 76,112'));
  const gusts = [
    ['24,56 68,56', '56,32 80,56', '59.5,52.5'],
    ['20,72 96,72', '84,48 108,72', '87.5,68.5 87.5,51.5'],
    ['36,88 76,88', '64,88 88,112', '67.5,91.5'],
  ];
  // Each line ends at the top or bottom of its circle. The first reaches 68,56, the lowest point
  // of a circle around 68,44 with a radius of 12.
  for (const [line, circle, quarters] of gusts) {
    await pull('\\', on(5, line));
    await pull('l', on(5, circle));
    await fill(null);
    for (const quarter of points(on(5, quarters))) {
      await press('Control+Shift+a', 'a');
      // The point lies on the circle halfway along a quarter: 59.5,52.5 is 8.5 to the left of and
      // below the center 68,44. With the tool for parts of a path, Delete takes that quarter and
      // leaves the rest.
      await click(...seen(quarter));
      await press('Delete');
    }
  }
}

async function newDocument(): Promise<void> {
  const { page, press, answer, snapToGrid } = hand;
  await press('Control+n');
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Units').selectOption('px');
  const fields = { 'Document name': NAME, Width: '128', Height: '128', Artboards: '8' };
  for (const [label, value] of Object.entries(fields)) await dialog.getByLabel(label).fill(value);
  await press('Tab');
  // `cornerOf` counts on this spacing and on the four columns, so they have to change together.
  await dialog.getByLabel('Spacing').fill('32');
  await dialog.getByLabel('Columns').fill('4');
  await dialog.getByText('Advanced Options').click();
  await dialog.getByLabel('Color Mode').selectOption('RGB');
  await answer('Create');

  await snapToGrid('32');
}
