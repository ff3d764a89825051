/*
 * Draws a technical sheet of a flange, front view beside section, and compares the finished piece
 * through expectPiece. Each step draws in page millimeters and ends by pressing Control+2, which
 * keeps its work out of the next step's Control+a. Stroke, fill and arrowheads carry over from one
 * shape to the next, so a step that needs another look must change it. Hatching comes first and
 * thus lies under the outlines.
 */
import { afterEach, beforeEach, it } from 'vitest';
import { type Artist, points, takeSeat } from './artist';
import { expectPiece, LONG } from './pieces';

const NAME = 'Bearing Flange';
const INK = '1d2b44';
const AXIS = 'c8413b';

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat('mm');
});
afterEach(() => hand.leave());

it(
  'a flange is drawn to scale, cut, hatched and measured in millimeters',
  async () => {
    const { press, look } = hand;
    await newDocument();
    await look(115, '148.5,105');
    await drawHatching();
    await drawOutlines();
    await drawAxes();
    await drawDimensions();
    // Alt+Control+2 brings back what the steps had put away, so that the whole drawing moves
    // together. The title block is drawn afterwards and keeps its place.
    await press('Alt+Control+2', 'Control+a');
    await move('20 mm', '-8 mm', 'OK');
    await press('Control+2');
    await fillTitleBlock();
    await press("Control+'");
    await hand.save(NAME);
    await hand.reopen(NAME);
    await look(115, '148.5,105');
    await expectPiece(hand, NAME, '0,0 297,210');
  },
  LONG,
);

async function newDocument(): Promise<void> {
  const { page, press, answer, snapToGrid } = hand;
  await press('Control+n');
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('option', { name: /^A4/ }).click();
  await dialog.getByRole('radio', { name: 'Landscape' }).click();
  await answer('Create');
  await snapToGrid('10 mm', '10');
}

/** The cut faces of the section: one hatching line and its copies, seen through both faces at once. */
async function drawHatching(): Promise<void> {
  const { press, pull, pen, stroke } = hand;
  // The line runs 83 mm across and 83 mm up, so at 45 degrees, and spans the height of both faces.
  await pull('\\', '84,138 167,55');
  await stroke(INK, '0.5 pt');
  await move('4 mm', '0', 'Copy');
  // With the original and the first copy this makes 24 lines. The last one is shifted by 23 x 4 =
  // 92 mm, enough to reach the far corner of the lower face.
  await press(...Array(22).fill('Control+d'));
  await press('Control+a', 'Control+g', 'Control+2');
  // The two faces leave 82 to 108 free between them, the bore of 26 mm.
  await pen('165,55 177,55 177,73 195,73 195,82 165,82');
  await pen('165,108 195,108 195,117 177,117 177,135 165,135');
  // The faces are joined into one shape before the hatching is brought back, so that a single mask
  // shows it through both.
  await press('Control+a', 'Control+8', 'Alt+Control+2', 'Control+a', 'Control+7', 'Control+2');
}

/**
 * OK moves the selection itself, while Copy leaves it in place and moves a duplicate.
 */
async function move(horizontal: string, vertical: string, button: 'OK' | 'Copy'): Promise<void> {
  await hand.choose('Object', 'Transform', 'Move...');
  const dialog = hand.page.getByRole('dialog');
  await dialog.getByLabel('Horizontal').fill(horizontal);
  await dialog.getByLabel('Vertical').fill(vertical);
  await hand.answer(button);
}

async function drawOutlines(): Promise<void> {
  const { press, pull, pen, fill, stroke, set } = hand;
  await pull('m', '45,55 125,135');
  await fill(null);
  await stroke(INK, '1.4 pt');
  await set({ 'Corner radius': '10mm' });
  // Circles are given by opposite corners of their box: 63 to 107 is the 44 mm hub and 72 to 98
  // the 26 mm bore, both around 85,95. The other four are the 8 mm holes.
  for (const circle of [
    '63,73 107,117',
    '72,82 98,108',
    '51,61 59,69',
    '111,61 119,69',
    '51,121 59,129',
    '111,121 119,129',
  ])
    await pull('l', circle);
  // The section uses the heights of the front view: 55 to 135 for the plate and 73 to 117 for the
  // hub.
  await pen('165,55 177,55 177,73 195,73 195,117 177,117 177,135 165,135');
  await pull('\\', '165,82 195,82');
  await pull('\\', '165,108 195,108');
  await press('Control+a', 'Control+2');
}

/** Dashes and dots, also as small crosses in the holes. */
async function drawAxes(): Promise<void> {
  const { page, press, pull, stroke } = hand;
  await pull('\\', '85,48 85,142');
  await stroke(AXIS, '0.6 pt');
  await strokePanel();
  await page.getByLabel('Dashed Line').check();
  for (const [label, length] of Object.entries({ 'dash 1': 7, 'gap 1': 1, 'dash 2': 1, 'gap 2': 1 })) {
    await page.getByLabel(label).fill(`${length} mm`);
    await page.getByLabel(label).press('Enter');
  }
  // The same call opened the panel above, so calls must come in pairs or the next step would find
  // it the wrong way round.
  await strokePanel();
  for (const line of ['38,95 132,95', '159,95 201,95']) await pull('\\', line);
  for (const [x, y] of points('55,65 115,65 55,125 115,125')) {
    // Each cross reaches 7 mm from the hole's center: for 55,65 the lines run from 48 to 62 and
    // from 58 to 72.
    await pull('\\', `${x - 7},${y} ${x + 7},${y}`);
    await pull('\\', `${x},${y - 7} ${x},${y + 7}`);
  }
  await press('Control+a', 'Control+2');
}

/** Opens the Stroke panel, or closes it. */
const strokePanel = () => hand.panel('Stroke');

async function drawDimensions(): Promise<void> {
  const { page, press, pull, pen, stroke, letters, write, set } = hand;
  const arrowhead = async (end: string, name: string) => {
    await page.getByRole('button', { name: `${end} arrowhead`, exact: true }).click();
    await page.getByRole('option', { name, exact: true }).click();
  };
  await pull('\\', '45,137 45,152');
  await stroke(INK, '0.5 pt');
  await strokePanel();
  // The dashes of the axes would otherwise carry over to the dimension lines.
  await page.getByLabel('Dashed Line').uncheck();
  await strokePanel();
  for (const line of [
    '125,137 125,152',
    '55,56 55,40',
    '115,56 115,40',
    '43,55 30,55',
    '43,135 30,135',
    '165,137 165,162',
    '177,137 177,152',
    '195,119 195,162',
    '197,82 209,82',
    '197,108 209,108',
    '197,73 221,73',
    '197,117 221,117',
  ])
    await pull('\\', line);

  // Ends exactly on the extension lines at 45 and 125, which is why the arrow tips are placed at
  // the ends of the path.
  await pull('\\', '45,150 125,150');
  await strokePanel();
  await arrowhead('Start', 'Triangle');
  await arrowhead('End', 'Triangle');
  await page.getByRole('radio', { name: 'Place arrow tip at end of path' }).click();
  await page.getByLabel('Start scale').fill('250');
  await page.getByLabel('Start scale').press('Enter');
  await strokePanel();
  for (const line of [
    '55,42 115,42',
    '32,55 32,135',
    '165,150 177,150',
    '165,160 195,160',
    '207,82 207,108',
    '219,73 219,117',
  ])
    await pull('\\', line);
  await pen('118,62 132,48 150,48', false);
  await strokePanel();
  // A leader points with its start alone, so the other arrowhead goes; the next leader takes over
  // this look.
  await arrowhead('End', 'None');
  await strokePanel();
  await pen('48,132 38,142 26,142', false);
  await press('Control+a', 'Control+2');

  await letters('Inter', 9);
  // The figures are typed, not measured, so they must be changed along with the shapes: 80 is 125
  // - 45, 60 is 115 - 55, 12 is 177 - 165 and 30 is 195 - 165.
  for (const [text, place] of [
    ['80', '85,147'],
    ['60', '85,39'],
    ['12', '171,147'],
    ['30', '180,157'],
    ['4 × Ø8', '141,45'],
    ['R10', '32,139'],
  ])
    await write(text, place);
  for (const [text, place] of [
    ['80', '29,95'],
    ['Ø26', '204,95'],
    ['Ø44', '216,95'],
  ]) {
    await write(text, place);
    await set({ Rotate: '90' });
  }
  await press('Control+2');
}

async function fillTitleBlock(): Promise<void> {
  const { page, press, pull, stroke, letters, write, fill, choose } = hand;
  await pull('m', '10,10 287,200');
  await fill(null);
  await strokePanel();
  // The start still has the triangle of the leaders; the end was already cleared there.
  await page.getByRole('button', { name: 'Start arrowhead', exact: true }).click();
  await page.getByRole('option', { name: 'None', exact: true }).click();
  await strokePanel();
  await stroke(INK, '1.4 pt');
  await pull('m', '187,172 287,200');
  await pull('\\', '187,186 287,186');
  await pull('\\', '237,186 237,200');
  // Text now hangs from the middle of its left edge: 191 is 4 mm inside the block, and 179 and 193
  // are the middles of its two rows.
  await page.getByRole('radio', { name: 'Middle left' }).click();
  await press('Control+a', 'Control+2');
  await letters('Montserrat', 16);
  await write('Bearing flange', '191,179');
  await letters('Inter', 8);
  await write('EN AW-6082   1 : 1', '191,193');
  await write('All dimensions in mm', '241,193');
  await press('Alt+Control+2');
  // Colors all the words in one go, after they have been made selectable again.
  await choose('Select', 'Object', 'Text Objects');
  await fill(INK);
}
