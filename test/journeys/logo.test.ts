/*
 * Draws a sailing boat by combining simple shapes, spreads it over four artboards, recolors three
 * of the copies and checks the exported files. Each drawing step locks what is finished or leaves
 * a single object, because combining takes everything that isn't locked. The steps share the
 * artist of the running test and have to run in this order: the color ways need the complete logo,
 * and the export needs the artboard names.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, points, takeSeat } from './artist';
import { archiveAfter, likeness } from './deliver';
import { expectPiece, LONG } from './pieces';

const NAME = 'Halyard';
const INK = '123c4a';
const SAIL = 'fff4dc';

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it(
  'a logo is cut out of circles, recolored and delivered in every format',
  async () => {
    await hand.startForWeb(NAME, { Width: '400', Height: '400', Artboards: '4' });
    await hand.look(150, '200,200');
    await drawBoat();
    await drawWaves();
    await writeName();
    await hand.look(60, '200,200');
    await makeColorWays();
    await hand.save(NAME);
    // Four artboards of 400 stand two by two with a gap of 20, which makes 820 each way.
    await expectPiece(hand, NAME, '0,0 820,820');
    await deliver();
  },
  LONG,
);

/** Combines all that isn't locked by a button of the Properties panel. */
async function combine(way: 'Minus Front' | 'Intersect'): Promise<void> {
  await hand.press('Control+a');
  const button = hand.page.getByRole('tabpanel', { name: 'Properties' }).getByRole('button', { name: way });
  await button.click();
  // Only one object is left.
  await button.waitFor({ state: 'hidden' });
}

async function drawBoat(): Promise<void> {
  const { page, press, pull, box, fill, stroke, click, seen, choose } = hand;
  await box('80,40 320,280', '1c7c8c', 'l');
  await stroke(null);
  // The round background is locked, or it would be drawn into the first combination.
  await press('Control+2');
  // Where two circles meet is a sail, which mast and boom cut in two.
  await box('55,55 255,255', SAIL, 'l');
  // Circles of radius 100 with centers 90 apart overlap between x 145 and 255, a pointed shape
  // around the mast at 200.
  await pull('l', '145,55 345,255');
  await combine('Intersect');
  await pull('\\', '200,50 200,270');
  await stroke(SAIL, '6');
  // A stroke has no area to cut with, so the mast is first turned into a shape.
  await choose('Object', 'Path', 'Outline Stroke');
  await page.getByText('Line Properties').waitFor({ state: 'hidden' });
  await pull('m', '130,205 270,260');
  await combine('Minus Front');
  // Cutting left one object. It is taken apart, so that the click at 225,150, right of the gap the
  // mast left from 197 to 203, paints one sail and not both.
  await press('Alt+Shift+Control+8', 'Control+Shift+a', 'v');
  await click(...seen([225, 150]));
  await fill('f4a259');
  await press('Control+a', 'Control+2');

  await box('125,170 275,252', 'd1495b', 'l');
  await stroke(null);
  // Covers the ellipse down to 212, just below its middle, and leaves the lower half as the hull.
  await pull('m', '110,160 290,212');
  await combine('Minus Front');
  await press('Control+2');
}

async function drawWaves(): Promise<void> {
  const { pull, box } = hand;
  await box('60,236 340,300', INK);
  // Seven circles, 40 wide, fill the width from 60 to 340. Their centers lie on the upper edge at
  // 236, so each bites a hollow 20 deep out of the water.
  for (const [x, y] of points('60,216 100,216 140,216 180,216 220,216 260,216 300,216'))
    await pull('l', `${x},${y} ${x + 40},${y + 40}`);
  await combine('Minus Front');
  // The same circle as the background, which trims the water to its round edge.
  await pull('l', '80,40 320,280');
  await combine('Intersect');
}

async function writeName(): Promise<void> {
  const { page, press, letters, write, fill } = hand;
  await letters('Montserrat', 46);
  await write(NAME.toUpperCase(), '200,330');
  await fill(INK);
  await press('Control+Shift+o');
  await page.getByRole('textbox', { name: 'Font size' }).waitFor({ state: 'hidden' });
}

/** The same logo on each artboard, in colors of its own. */
async function makeColorWays(): Promise<void> {
  const { page, press, choose, click, seen, box } = hand;
  // Cut and not copied, since pasting on all artboards also serves the first one, which would
  // otherwise hold the logo twice. The group lets one click select a whole logo.
  await press('Alt+Control+2', 'Control+a', 'Control+g', 'Control+x');
  await choose('Edit', 'Paste on All Artboards');

  const dialog = page.getByRole('dialog', { name: 'Recolor' });
  const recolor = async (place: string, label: string, value: string) => {
    await press('Control+Shift+a', 'v');
    // The places are one and the same point of the logo on different artboards: 200,70 shifted by
    // 420 across, down or both.
    await click(...seen(points(place)[0]));
    await page.getByRole('button', { name: 'Recolor', exact: true }).click();
    const control = dialog.getByLabel(label, { exact: true });
    if (label.startsWith('Set')) await control.selectOption(value);
    else await control.fill(value);
    await press('Tab');
    await hand.answer('OK');
    await dialog.waitFor({ state: 'detached' });
  };
  // Ink turns light on the second artboard because a ground of ink is laid behind that logo below;
  // the name would vanish on it.
  await recolor('620,70', `New color for #${INK.toUpperCase()}`, `#${SAIL}`);
  await recolor('200,490', 'Set new colors from', '1 color');
  await recolor('620,490', 'Hue Shift', '40');
  await press('Control+Shift+a');
  await box('420,0 820,400', INK);
  await press('Control+Shift+[', 'Control+Shift+a');

  await hand.panel('Artboards');
  const artboards = page.getByRole('listbox', { name: 'Artboards' }).getByRole('option');
  for (const [i, name] of ['Color', 'Reversed', 'One Ink', 'Summer'].entries()) {
    await artboards.nth(i).click();
    await press('F2');
    await page.keyboard.insertText(name);
    await press('Enter');
  }
  await hand.panel('Artboards');
}

async function deliver(): Promise<void> {
  const { page, choose, answer } = hand;
  await choose('File', 'Export', 'Export for Screens');
  const dialog = page.getByRole('dialog', { name: 'Export for Screens' });
  await dialog.getByRole('button', { name: 'iOS' }).click();
  for (const [i, format] of ['SVG', 'PDF'].entries()) {
    await dialog.getByRole('button', { name: 'Add Scale' }).click();
    // The iOS preset fills the first three rows, so the added ones are numbers 4 and 5.
    await dialog.getByLabel(`Format ${i + 4}`, { exact: true }).selectOption(format);
  }
  const files = await archiveAfter(page, () => answer('Export Artboard'));
  const endings = ['.png', '@2x.png', '@3x.png', '.svg', '.pdf'];
  expect([...files.keys()]).toEqual(
    ['Color', 'Reversed', 'One Ink', 'Summer'].flatMap(name => endings.map(ending => name + ending)),
  );
  for (const name of ['Color', 'Reversed']) {
    const [svg, png] = [files.get(`${name}.svg`)!, files.get(`${name}@3x.png`)!];
    // A PNG file stores its width as four bytes from byte 16 on. Three times 400 is 1200.
    expect(png.readUInt32BE(16), 'the width').toBe(1200);
    const { unlike, painted } = await likeness(page, ['png', png], ['svg+xml', svg]);
    expect(unlike).toBeLessThan(0.001);
    // Two blank pictures would be alike as well, so a tenth of the picture at least has to be
    // painted.
    expect(painted).toBeGreaterThan(0.1);
    expect(files.get(`${name}.pdf`)!.toString('latin1')).toContain('/MediaBox [0 0 400 400]');
  }
}
