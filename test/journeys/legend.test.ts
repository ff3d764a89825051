/*
 * Draws a map legend through the user interface and proves that its signs, patterns and texts
 * still follow their styles. The steps build on each other: signs become symbols, tiles become
 * pattern swatches, swatches fill the fields, and one text frame labels the signs. Only then are
 * the styles changed, and the saved, reopened and exported results checked. The helpers share the
 * artist of the running test and leave drawings, selection and locks behind for the next step, so
 * their order matters.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, takeSeat } from './artist';
import { exportAs } from './deliver';
import { expectPiece, LONG } from './pieces';

const NAME = 'Map Legend';
const BLUE = '2c5f8a';
const RED = 'a8432e';
const PLACES = ['Spring', 'Station', 'Mast', 'Peak', 'Cave', 'Mill', 'Slipway', 'Lock', 'Quarry', 'Well'];
const STATES = ['open', 'private', 'winter', 'closed', 'ruined', 'planned'];
/** From a sign to the next one, in millimeters. */
const [COLUMN, ROW] = [32, 16];

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat('mm');
});
afterEach(() => hand.leave());

it(
  'a legend of 60 symbols and 12 patterns hangs on its styles, and is changed in one place',
  async () => {
    const { press, look } = hand;
    await newDocument();
    // The middle of an A4 page, half of 210 by 297. The view is set again after reopening, since
    // the pointer and the picture depend on it.
    await look(90, '105,148.5');
    await drawSigns();
    await makeSymbols();
    await makePatterns();
    await fillFields();
    await writeEntries();
    await changeStyles();
    await press("Control+'");
    await hand.save(NAME);
    await hand.reopen(NAME);
    await look(90, '105,148.5');
    await expectPiece(hand, NAME, '0,0 210,297');

    const svg = (await exportAs(hand, 'svg', NAME)).toString();
    expect(svg.match(/<pattern /g)).toHaveLength(12);
    // Blue was the first color of the Sign style. It must be gone from the export and red present,
    // or some sign or pattern has lost its tie to the style.
    expect([svg.includes(BLUE), svg.includes(RED)]).toEqual([false, true]);
  },
  LONG,
);

async function newDocument(): Promise<void> {
  const { page, press, answer, snapToGrid } = hand;
  await press('Control+n');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('option', { name: /^A4/ }).click();
  await answer('Create');
  await snapToGrid('10 mm', '10');
}

/** Six grounds in the first row and ten marks in the first column, each copied along the other way. */
async function drawSigns(): Promise<void> {
  const { press, pull, pen, box, stroke, set } = hand;
  // The first ground gives the style its look. The other five stand 32 mm apart, at 44, 76, 108,
  // 140 and 172, and take their look from the style afterwards.
  await box('12,30 20,38', BLUE, 'l');
  await stroke(null);
  await newStyle('Sign');
  await pull('m', '44,30 52,38');
  await pull('m', '76,30 84,38');
  await set({ 'Corner radius': '2mm' });
  for (const ground of [
    '112,30 116,34 112,38 108,34',
    '140,30 148,30 148,35 144,38 140,35',
    '172,32 176,30 180,32 180,38 172,38',
  ])
    await pen(ground);
  await press('Control+a');
  await applyStyle('Sign');
  // Ten places need nine copies: the rows start at 30, 46 and so on down to 174.
  await copy(`${ROW}mm`, 'down', PLACES.length - 1);
  // Locks the grounds, so that the next Control+a takes the marks alone. Without it the Mark style
  // would be laid over the grounds too.
  await press('Control+a', 'Control+2');

  await box('14,32 18,36', 'ffffff', 'l');
  await newStyle('Mark');
  await pull('m', '14,49 18,51');
  await pull('m', '15,64 17,68');
  await pull('l', '14,81 18,83');
  for (const mark of [
    '16,96 18,100 14,100',
    '14,112 18,112 16,116',
    '14,128 18,132 14,132',
    '14,144 18,144 14,148 18,148',
    '15,160 18,160 17,164 14,164',
    '16,176 18,178 16,180 14,178',
  ])
    await pen(mark);
  await press('Control+a');
  await applyStyle('Mark');
  await copy(`${COLUMN}mm`, 'across', STATES.length - 1);
  // Unlocks the grounds again, because a symbol is made of a ground and its mark together.
  await press('Alt+Control+2', 'Control+Shift+a');
}

async function makeSymbols(): Promise<void> {
  const { page, press, sweep } = hand;
  const dialog = page.getByRole('dialog', { name: 'New Symbol' });
  await press('v');
  for (const [row, place] of PLACES.entries()) {
    for (const [column, state] of STATES.entries()) {
      // The swept square leaves 2 mm around the 8 mm sign. For Peak in winter, row 3 and column 2,
      // it runs from 74,76 to 86,88 around a sign from 76,78 to 84,86, and touches no neighbor.
      const [x, y] = [10 + column * COLUMN, 28 + row * ROW];
      await sweep(`${x},${y} ${x + 12},${y + 12}`);
      await press('F8');
      await dialog.getByLabel('Name').fill(`${place}, ${state}`);
      await press('Enter');
      // The next sweep must not start while the dialog is still open.
      await dialog.waitFor({ state: 'detached' });
    }
  }
  await press('Control+a', 'Control+2');
}

/** Tiles are drawn beside the page, on land and on water, and thrown away when the patterns are made. */
async function makePatterns(): Promise<void> {
  const { page, press, pull, pen, box, fill, choose, sweep } = hand;
  await box('220,200 224,204', 'e3edd3');
  await newStyle('Land');
  // Five copies make six tiles of land, 10 mm apart. The copy of that row, made next, stays
  // selected, so the fill after it turns only the lower row into water.
  await copy('10mm', 'across', 5);
  await press('Control+a');
  await copy('10mm', 'down', 1);
  await fill('d5e6ee');
  await newStyle('Water');
  // With the grounds locked, the Sign style below reaches only the six marks drawn on the upper
  // row, which are then copied to the lower one.
  await press('Control+a', 'Control+2');
  await pull('m', '221,201 223,203');
  await pull('l', '231,201 233,203');
  await pull('m', '240,201 244,202');
  await pull('m', '251,200 252,204');
  await pull('l', '260,201 264,203');
  await pen('270,200 274,200 270,204');
  await press('Control+a');
  // Marks in the patterns wear the same style as the signs, so the later change of color has to
  // reach into the pattern tiles as well.
  await applyStyle('Sign');
  await copy('10mm', 'down', 1);
  await press('Alt+Control+2', 'Control+Shift+a', 'v');
  const done = page.getByRole('button', { name: 'Done', exact: true });
  for (const y of [198, 208]) {
    // Runs x through 218, 228 and on to 268, six tiles in each of two rows. Each sweep of 8 mm
    // encloses a 4 mm tile with 2 mm to spare.
    for (let x = 218; x < 270; x += 10) {
      await sweep(`${x},${y} ${x + 8},${y + 8}`);
      await choose('Object', 'Pattern', 'Make');
      await done.click();
      // Pattern editing has to be over before the next tile can be swept.
      await done.waitFor({ state: 'hidden' });
    }
  }
  await sweep('215,195 285,225');
  await press('Delete');
}

async function fillFields(): Promise<void> {
  const { page, press, pull, click, seen } = hand;
  // Making the patterns unlocked everything. The symbols are locked again, or the Control+a below
  // would copy them along with the fields.
  await press('Control+a', 'Control+2');
  await pull('m', '12,206 38,218');
  await copy(`${COLUMN}mm`, 'across', 5);
  await press('Control+a');
  await copy('24mm', 'down', 1);
  await press('v');
  await hand.panel('Swatches');
  const swatches = page
    .getByRole('dialog', { name: 'Swatches' })
    .getByRole('option', { name: /^New Pattern/ });
  for (let field = 0; field < 12; field++) {
    // A point 2 mm inside the field. Field 7 is column 1 of row 1, so the click lands on 46,232,
    // within the field from 44,230 to 70,242. Swatch and field share the same number.
    await click(...seen([14 + (field % 6) * COLUMN, 208 + Math.floor(field / 6) * 24]));
    await swatches.nth(field).click();
  }
  await hand.panel('Swatches');
  await press('Control+a', 'Control+2');
}

/** One text whose frame has a cell beside each sign. */
async function writeEntries(): Promise<void> {
  const { page, press, choose, drag, set, seen } = hand;
  await press('t');
  await drag(...seen([22, 32]), ...seen([204, 180]));
  // Goes through the states of one place before the next place, which is the order in which the
  // cells are filled, row by row.
  await page.keyboard.insertText(
    PLACES.flatMap(place => STATES.map(state => `${place}, ${state}`)).join('\n'),
  );
  await press('Escape');
  await page.getByRole('radio', { name: 'Top left' }).click();
  // The gutters below only work out for this exact size, so it is typed in after the drag.
  await set({ X: '22mm', Y: '32mm', W: '182mm', H: '148mm' });
  await choose('Type', 'Area Type Options');
  const dialog = page.getByRole('dialog').last();
  // The first value of each pair is for rows, the second for columns. Ten rows in 148 mm with nine
  // gutters of 12 leave 4 mm each, a step of 16; six columns in 182 mm with five gutters of 10
  // leave 22 mm each, a step of 32. These are the steps of the signs.
  for (const [label, values] of Object.entries({ Number: ['10', '6'], Gutter: ['12mm', '10mm'] }))
    for (const [i, value] of values.entries()) await dialog.getByLabel(label).nth(i).fill(value);
  await hand.answer('OK');
  await dialog.getByText('Inset Spacing').waitFor({ state: 'detached' });

  await choose('Window', 'Type', 'Paragraph Styles');
  const create = page.getByRole('button', { name: /^Create New Style/ });
  await create.click({ modifiers: ['Alt'] });
  await page.getByLabel('Style Name').fill('Entry');
  // Also confirms the dialog that the click with Alt opened.
  await enterLetters('Source Serif 4', { Size: '7.5', Leading: '9' });
}

/** What looks like a sign gets another color, and with it all that follows the style. */
async function changeStyles(): Promise<void> {
  const { page, press, pull, fill } = hand;
  await page.getByRole('option', { name: 'Entry' }).dblclick();
  // No sizes are given, so those of the style stay as they were.
  await enterLetters('Inter');
  await press('Control+Shift+a');

  // A helper beside the page, which is 210 mm wide. It takes on the style, is painted red and
  // serves to redefine the style; deleting it leaves the red to the objects that follow the style.
  await pull('m', '220,206 228,214');
  await applyStyle('Sign');
  await fill(RED);
  await hand.panel('Graphic Styles');
  await page.getByRole('button', { name: 'Graphic Styles panel menu' }).click();
  await page.getByRole('menuitem', { name: 'Redefine Graphic Style' }).click();
  await hand.panel('Graphic Styles');
  await press('Delete');
}

/** Fills the open Style Options dialog. */
async function enterLetters(family: string, sizes: Record<string, string> = {}): Promise<void> {
  const dialog = hand.page.getByRole('dialog', { name: 'Paragraph Style Options' });
  await dialog.getByRole('tab', { name: 'Basic Character Formats' }).click();
  const formats = dialog.getByRole('tabpanel');
  await formats.getByLabel('Font Family').selectOption(family);
  for (const [label, value] of Object.entries(sizes))
    await formats.getByLabel(label, { exact: true }).fill(value);
  await dialog.getByRole('button', { name: 'OK' }).click();
  await dialog.waitFor({ state: 'detached' });
}

async function newStyle(name: string): Promise<void> {
  const { page, press, panel } = hand;
  // The style takes its look from the selected object, so callers paint that object first.
  await panel('Graphic Styles');
  await page.getByRole('button', { name: /^New Graphic Style/ }).click();
  await page.getByLabel('Style Name').fill(name);
  await press('Enter');
  await page.getByLabel('Style Name').waitFor({ state: 'detached' });
  await panel('Graphic Styles');
}

async function applyStyle(name: string): Promise<void> {
  await hand.panel('Graphic Styles');
  await hand.page.getByRole('option', { name, exact: true }).click();
  await hand.panel('Graphic Styles');
}

/** Copies the selection several times, each as far from the one before. */
async function copy(distance: string, way: 'across' | 'down', times: number): Promise<void> {
  const { page, press, choose, answer } = hand;
  await choose('Object', 'Transform', 'Move...');
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Horizontal').fill(way === 'across' ? distance : '0');
  await dialog.getByLabel('Vertical').fill(way === 'down' ? distance : '0');
  await answer('Copy');
  // The dialog makes the first copy and Control+d repeats it: nine times means one dialog and
  // eight repeats. One time gives an empty list and no key press; zero would throw, as an array
  // can't have a negative length.
  await press(...Array(times - 1).fill('Control+d'));
}
