/*
 * Drives the drawing program through a whole picture book page, from an empty A4 sheet to a
 * print-ready PDF. The helpers share `hand`, which `beforeEach` sets anew, and paint from back to
 * front: sky, hills, tree, title, story, owl. Their order matters, because each works on the
 * selection and the current colors that the one before has left. The finished page is saved,
 * reopened and compared as a picture, then exported, and the page boxes are read from the bytes of
 * the PDF.
 */
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, points, takeSeat } from './artist';
import { expectPiece, LONG } from './pieces';

const NAME = 'The Paper Boat';
const NIGHT = '1c2a5e';
const MOON = 'fff3c4';
const PAPER = 'fdf1d6';
const STORY = [
  'Every night, when the last window had gone dark, the owl folded a boat from yesterday’s newspaper and set it down on the hills. They were as good as water: one wave behind the other, each a little paler than the last.',
  '“Where are we sailing?” asked the mouse, who had no ticket.',
  '“To where the moon keeps its butter,” said the owl, and the mouse asked nothing more. When the paper was soft with dew, they could read the morning in it.',
].join('\n');

let hand: Artist;

beforeEach(async () => {
  // Seated with millimeters, so the coordinates in this file are millimeters from the top left
  // corner of the page.
  hand = await takeSeat('mm');
});
afterEach(() => hand.leave());

it(
  'a page of a picture book is painted, told in two columns around a picture, and sent to the printer',
  async () => {
    const { page, press, look } = hand;
    await newDocument();
    // The middle of the page: half of 297 by 210.
    await look(105, '148.5,105');
    await paintSky();
    await paintHills();
    await paintTree();
    await writeTitle();
    await writeStory();
    await drawOwl();
    await press("Control+'");
    await hand.save(NAME);
    await hand.reopen(NAME);
    await look(105, '148.5,105');
    await expectPiece(hand, NAME, '0,0 297,210');

    await hand.choose('File', 'Export', 'Export As...');
    const dialog = page.getByRole('dialog').last();
    await dialog.getByLabel('Format').selectOption('pdf');
    await hand.answer('Export');
    await dialog.getByLabel('PDF preset').selectOption('Press Ready');
    // The wait starts before the click, as a download that begins earlier than the wait would be
    // missed.
    const download = page.waitForEvent('download');
    await hand.answer('Export PDF');
    // In latin1 each byte becomes one character, so the binary streams in the PDF can't upset the
    // search for the plain text of the boxes.
    const pdf = (await buffer(await (await download).createReadStream())).toString('latin1');
    const [trim, bleed] = ['TrimBox', 'BleedBox'].map(name => {
      const [left, bottom, right, top] = new RegExp(`/${name} ?\\[([^\\]]+)`)
        .exec(pdf)![1]
        .trim()
        .split(' ')
        .map(Number);
      // PDF lengths are points, 72 to the inch of 25.4 mm. Dividing by 7.2 gives tenths of a
      // millimeter, which are rounded and then divided by 10: 841.89 points become 2970 and then
      // 297.
      return [right - left, top - bottom].map(length => Math.round((length * 25.4) / 7.2) / 10);
    });
    // The bleed box is larger by 3 mm on either side: 297 + 2 × 3 = 303 and 210 + 2 × 3 = 216.
    expect({ trim, bleed }).toEqual({ trim: [297, 210], bleed: [303, 216] });
  },
  LONG,
);

async function newDocument(): Promise<void> {
  const { page, press, answer, snapToGrid } = hand;
  await press('Control+n');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('option', { name: /^A4/ }).click();
  await dialog.getByRole('radio', { name: 'Landscape' }).click();
  // Only the top bleed is typed in, but the export at the end expects 3 mm on all four sides.
  await dialog.getByLabel('Top').fill('3');
  await press('Tab');
  await answer('Create');
  await snapToGrid('10 mm', '10');
}

/** The moon is a mesh with a light and a dark side. */
async function paintSky(): Promise<void> {
  const { press, box, fill, stroke, click, seen } = hand;
  // The sky covers the bleed too, from 3 mm outside one corner to 3 mm outside the other.
  await box('-3,-3 300,213', { angle: 90, stops: `f9c98b 0, 5a6fb0 55, ${NIGHT} 100` });
  await stroke(null);
  // Locks what is finished. The helpers rely on this: a later Control+a must find the new objects
  // only.
  await press('Control+2');
  await box('206,16 250,60', MOON, 'l');
  await press('u');
  // With the mesh tool, each click sets a point in the moon, and the fill after it colors that
  // point alone: white toward the upper left, orange toward the lower right.
  await click(...seen([221, 31]));
  await fill('ffffff');
  await click(...seen([238, 48]));
  await fill('f2b25c');
  await press('Control+2');
}

/** Between the last hill and the first one four others are blended. */
async function paintHills(): Promise<void> {
  const { page, press, fill, choose, click, seen } = hand;
  for (const [color, ridge] of [
    ['4a5fa0', '-10,120 50,100 110,112 190,92 307,110'],
    [PAPER, '-10,158 60,144 150,152 230,142 307,152'],
  ]) {
    await press('Control+Shift+a', 'Shift+Backquote');
    for (const point of points(ridge)) await click(...seen(point));
    await page.keyboard.down('Alt');
    // Alt is held for the two lower corners only, which stay sharp while the ridge is curved. They
    // lie at 220, below the bleed that ends at 213, so no lower edge of a hill shows.
    for (const corner of points('307,220 -10,220')) await click(...seen(corner));
    await page.keyboard.up('Alt');
    // A click on the first point of the ridge closes the shape.
    await click(...seen(points(ridge)[0]));
    await press('Escape');
    await fill(color);
  }
  // The sky and the moon are locked, so this takes just the two hills as the ends of the blend.
  await press('Control+a');
  await choose('Object', 'Blend', 'Make');
  await choose('Object', 'Blend', 'Blend Options');
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Spacing').selectOption('Specified Steps');
  await dialog.getByLabel('Steps').fill('4');
  await press('Enter');
  // The dialog has to be gone before the next shortcut, which is meant for the artwork.
  await dialog.waitFor({ state: 'detached' });
  await press('Control+2');
}

async function paintTree(): Promise<void> {
  const { press, stroke, set, sweep } = hand;
  await press('b');
  await takeBrush('Ink Taper');
  await sweep('36,156 38,125 33,95 42,50');
  await stroke('2b2440', '3');
  for (const branch of [
    '35,112 46,100 56,92',
    '35,100 24,88 14,84',
    '38,78 50,68 60,64',
    '36,86 26,70 22,56',
  ]) {
    await press('Control+Shift+a');
    await sweep(branch);
    // Only the weight is set here, down from the 3 of the trunk. The color is still the one given
    // to the trunk.
    await set({ 'Stroke weight': '1.2' });
  }
  // With nothing selected, the change of brush can't fall on the last branch.
  await press('Control+Shift+a');
  await takeBrush('Charcoal');
  await sweep('-4,152 40,142 100,146 150,153');
  await stroke('3f7a5e', '1.5');
  await press('Control+Shift+a');
  await sweep('160,152 220,141 260,141 302,148');
  await press('Control+a', 'Control+2');
}

async function takeBrush(name: string): Promise<void> {
  await hand.panel('Brushes');
  await hand.page.getByRole('option', { name: `${name}, Art Brush` }).click();
  await hand.panel('Brushes');
}

async function writeTitle(): Promise<void> {
  const { page, press, fill, letters, click, seen } = hand;
  await press('Shift+Backquote');
  for (const point of points('66,74 125,44 190,70')) await click(...seen(point));
  await press('Escape', 'Control+Shift+a');
  // The line is still there to write on.
  await letters('Lora', 40);
  // The neighbor after the next of the Type tool is the one for lines.
  await press('t');
  const tools = page.locator('.toolbar [data-tools^="type "]');
  // Runs twice, once for each letter, and each Alt+click moves on by one tool.
  for (const _ of 'ab') await tools.click({ modifiers: ['Alt'] });
  // The first point of the curve, where the title begins.
  await click(...seen([66, 74]));
  await page.keyboard.insertText('The Owl’s Paper Boat');
  await press('Escape');
  await fill(PAPER);
  // X and Y are counted from the top left corner of an object from here on. `writeStory` needs
  // that when it types in the place of its second column.
  await page.getByRole('radio', { name: 'Top left' }).click();
}

/** The second column is led on from the port of the first. */
async function writeStory(): Promise<void> {
  const { press, letters, write, set, drag, click, seen } = hand;
  await press('Control+a', 'Control+2');
  await letters('Lora', 14);
  await write(STORY, '20,162 142,204');
  // The port is at the lower right corner of the first column. Clicking it picks up the text that
  // is left over, and the drag that follows draws the frame it flows into.
  await click(...seen([142, 204]));
  await drag(...seen([155, 162]), ...seen([277, 204]));
  // Typed values make the second column exactly as large as the first: 142 - 20 = 122 wide and 204
  // - 162 = 42 high.
  await set({ X: '155mm', Y: '162mm', W: '122mm', H: '42mm' });
  await press('Control+a', 'Control+2');
}

async function drawOwl(): Promise<void> {
  const { press, pull, pen, box, fill, stroke, choose } = hand;
  // The owl is wider than the gap between the columns, which runs from 142 to 155. It reaches 14
  // mm into the first and 15 mm into the second, so the text has to give way.
  await box('128,162 170,204', NIGHT, 'l');
  await stroke(null);
  await box('139,168 159,196', 'b9793f', 'l');
  await box('142,171 149,178', MOON, 'l');
  // Takes no color of its own, so the second eye gets that of the first. The pupils below work the
  // same way.
  await pull('l', '149,171 156,178');
  await box('144,173 147,176', NIGHT, 'l');
  await pull('l', '151,173 154,176');
  await pen('147,178 151,178 149,182');
  await fill('f2b25c');
  await pen('132,189 166,189 158,199 140,199');
  await fill('ffffff');
  // The story is locked, so the group holds nothing but the owl, and the text wraps around it as
  // one object.
  await press('Control+a', 'Control+g');
  await choose('Object', 'Text Wrap', 'Make');
  await press('Control+Shift+a');
}
