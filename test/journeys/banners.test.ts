/*
 * Draws a web banner by hand, derives two more sizes from it and checks the exported files. The
 * steps share one artist and one document, so their order matters: drawLayout puts the parts where
 * PARTS expects them, adapt copies them and finds each copy by the same places plus an offset, and
 * slice marks what deliver exports. Both ways of saving end in an archive, from which names,
 * picture sizes, the link and the weight are read.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, type Point, takeSeat } from './artist';
import { archiveAfter } from './deliver';
import { expectPiece, LONG } from './pieces';

const NAME = 'Regatta';
const NIGHT = '2b2456';
const BOOKING = 'https://regatta.example/berths';

/** What a banner is made of, front to back, and where it is pressed in the first one. */
const PARTS = {
  button: [50, 178],
  title: [150, 80],
  hills: [500, 230],
  sun: [690, 110],
  sky: [950, 20],
} as const satisfies Record<string, Point>;

/** The fields of the Properties panel that change for each part. */
type Layout = Record<keyof typeof PARTS, Record<string, string>>;

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it(
  'banners of three sizes come from one layout and are light enough for the web',
  async () => {
    await hand.startForWeb(NAME, { Width: '970', Height: '250' });
    // Must come before any drawing, because `seen` turns document points into canvas positions
    // with the scale and middle stored here. The point is the middle of the 970 by 250 banner.
    await hand.look(100, '485,125');
    await drawLayout();
    await hand.look(60, '485,125');
    // The copy lands 290 lower, 40 below the first banner, and ends up covering 0 to 300 across.
    // It has to be narrowed before the next copy is placed at 340, since it starts out 970 wide.
    await adapt('Rectangle', [0, 290], [300, 250], {
      button: { X: '20', Y: '150' },
      title: { 'Font size': '56', X: '20', Y: '30' },
      hills: { X: '0', Y: '190', W: '300', H: '60' },
      sun: { X: '170', Y: '95', W: '110', H: '110' },
      sky: { X: '0', Y: '0', W: '300', H: '250' },
    });
    await adapt('Skyscraper', [340, 290], [160, 600], {
      button: { X: '10', Y: '500', W: '140', H: '34' },
      title: { 'Font size': '31', X: '10', Y: '30' },
      hills: { X: '0', Y: '440', W: '160', H: '160' },
      sun: { X: '20', Y: '310', W: '120', H: '120' },
      sky: { X: '0', Y: '0', W: '160', H: '600' },
    });
    await slice([50, 178], 'Book', { URL: BOOKING, Alt: 'Book a berth' });
    // This point lies on bare sky, 10,120 within the second banner. The sky covers its whole
    // artboard, so the slice takes in the full 300 by 250. The next one does the same for the
    // skyscraper.
    await slice([10, 410], 'Rectangle');
    await slice([350, 560], 'Skyscraper');
    await hand.press('Control+Shift+a');
    await hand.save(NAME);
    await expectPiece(hand, NAME, '0,0 970,750');
    await deliver();
  },
  LONG,
);

async function drawLayout(): Promise<void> {
  const { page, press, click, seen, pen, box, fill, stroke, set, letters, write } = hand;
  const keepInPlace = (point: string) => page.getByRole('radio', { name: point }).click();
  await box('0,0 970,250', { angle: 90, stops: 'f7a55c 0, d9607a 55, 4b3a86 100' });
  await stroke(null);
  await box('600,40 780,220', 'ffe3a1', 'l');
  await pen('0,190 130,176 260,196 420,172 560,198 700,178 840,200 970,180 970,250 0,250');
  await fill(NIGHT);
  // `write` types its point into X and Y, which refer to this reference point. The label's Y of
  // 178 is therefore its vertical middle, the same as that of the button from 156 to 200.
  await keepInPlace('Middle left');
  await letters('Bebas Neue', 72);
  await write('REGATTA WEEK', '40,80');
  await fill('ffffff');
  await box('40,156 220,200', 'ffd166');
  // Half of the button's height of 44, which makes its ends round.
  await set({ 'Corner radius': '22' });
  await letters('Montserrat', 18);
  await write('Book a berth', '71,178');
  await fill(NIGHT);
  // The X and Y values that adapt types for the parts are those of top left corners.
  await keepInPlace('Top left');
  // The label and its button are one.
  await press('Alt+Control+2', 'Control+Shift+a', 'v');
  // The first press hits the button left of its label, which starts at 71; the second, with Shift,
  // adds the label.
  await click(...seen([50, 178]));
  await page.keyboard.down('Shift');
  await click(...seen([100, 178]));
  await page.keyboard.up('Shift');
  await press('Control+g');
}

/** Copies the first artboard with all that is on it, and gives the copy another size. */
async function adapt(name: string, [x, y]: Point, [w, h]: Point, layout: Layout): Promise<void> {
  const { page, press, click, drag, seen, set } = hand;
  await press('Control+Shift+a', 'Shift+o');
  await click(...seen([800, 15]));
  await page.keyboard.down('Alt');
  await drag(...seen([800, 15]), ...seen([800 + x, 15 + y]));
  await page.keyboard.up('Alt');
  // Keeps the corner of the copy where the drag has put it while the width and height change.
  await page.getByRole('radio', { name: 'Top left' }).click();
  await set({ Name: name, W: String(w), H: String(h) });
  await press('v');
  for (const [part, fields] of Object.entries(layout)) {
    const [left, top] = PARTS[part as keyof Layout];
    await press('Control+Shift+a');
    // The parts of the copy still have the first banner's layout until their turn comes, so the
    // old place plus the offset finds them: the rectangle's button is pressed at 50,468.
    await click(...seen([left + x, top + y]));
    await set(fields);
  }
}

/** What the object at a place covers becomes a picture of its own. */
async function slice(place: Point, name: string, fields: Record<string, string> = {}): Promise<void> {
  const { page, press, click, choose, seen } = hand;
  await press('Control+Shift+a');
  await click(...seen(place));
  await choose('Object', 'Slice', 'Create from Selection');
  await choose('Object', 'Slice', 'Slice Options...');
  const dialog = page.getByRole('dialog', { name: 'Slice Options' });
  for (const [label, value] of Object.entries({ Name: name, ...fields }))
    await dialog.getByLabel(label, { exact: true }).fill(value);
  await press('Enter');
  await dialog.waitFor({ state: 'detached' });
}

async function deliver(): Promise<void> {
  const { page, press, click, choose, answer, seen } = hand;
  // The first banner is a page whose button is a link.
  await press('Control+Shift+a', 'v');
  await click(...seen([500, 20]));
  await press('Alt+Shift+Control+s');
  const dialog = page.getByRole('dialog', { name: 'Save for Web' });
  await dialog.getByLabel('Slice', { exact: true }).selectOption('All slices');
  await dialog.getByLabel('Preset').selectOption('PNG, 128 colors, dithered');
  // Waits until the dialog describes the PNG result before saving.
  await dialog.getByText(/^PNG-8\s.*colors/).waitFor();
  const linked = await archiveAfter(page, () => answer('Save'));
  await dialog.waitFor({ state: 'detached' });
  expect(linked.get(`${NAME}.html`)!.toString()).toContain(`<a class="cell" href="${BOOKING}"`);

  // The others are pictures.
  await page.getByRole('button', { name: 'Artboard Tool' }).click({ button: 'right' });
  await page.getByRole('menuitemradio', { name: 'Slice Selection Tool' }).click();
  await click(...seen([10, 410]));
  await page.keyboard.down('Shift');
  await click(...seen([350, 560]));
  await page.keyboard.up('Shift');
  const pictures = await archiveAfter(page, () => choose('File', 'Save Selected Slices'));
  // A PNG file begins with 8 bytes of signature, then 4 of length and 4 of type for its first
  // chunk, so the width stands at byte 16 and the height at byte 20.
  const sizes = [...pictures].map(([name, file]) => [name, file.readUInt32BE(16), file.readUInt32BE(20)]);
  expect(sizes).toEqual([
    ['Rectangle.png', 300, 250],
    ['Skyscraper.png', 160, 600],
  ]);

  const weigh = (files: Buffer[]) => files.reduce((sum, file) => sum + file.length, 0);
  // The first banner is weighed as a whole, its page together with all its pictures, while the
  // other two are single files. Each of the three has to stay below 40,000 bytes.
  for (const banner of [[...linked.values()], ...[...pictures.values()].map(file => [file])])
    expect(weigh(banner)).toBeLessThan(40_000);
}
