/*
 * Follows one long job through the program: a DXF plan is opened at a reduced scale, measured, set
 * in perspective, and then a second document becomes a stand with a sign. The steps share the
 * artist in hand and build on the document that the step before left open, so they run in this
 * order. Results are checked against numbers that can be worked out from the input, or by
 * comparing pictures.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, points, takeSeat } from './artist';
import { pick, receive } from './client-files';
import { exportAs } from './deliver';

const NAME = 'Shop';

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat('mm');
});
afterEach(() => hand.leave());

it('a floor plan is measured, drawn over in perspective, and gets a stand cut to size with a sign above it', async () => {
  await receive(
    `${NAME}.dxf`,
    dxf({ Walls: '0,0 8000,0 8000,5000 0,5000', Counter: '1000,2000 3000,2000 3000,2600 1000,2600' }),
  );
  await openPlan();
  await measure();
  await drawOver();
  await cutStand();
  await raiseSign();
});

/** One fiftieth of the shop fits on the screen. */
async function openPlan(): Promise<void> {
  // With the factor 0.02 the plan of 8000 x 5000 mm becomes 160 x 100 mm, and 80,50 is its middle.
  const { page, press, answer, look } = hand;
  await press('Control+o');
  await pick(page, `${NAME}.dxf`);
  await page.getByText('The drawing will be 8000 mm x 5000 mm.').waitFor();
  await page.getByLabel('Scale factor').fill('0.02');
  await answer('OK');
  await hand.shows(`${NAME}.dxf`);
  await look(150, '80,50');
}

async function measure(): Promise<void> {
  const { page, answer, click, seen } = hand;
  await page.getByRole('button', { name: 'Eyedropper Tool' }).click({ button: 'right' });
  await page.getByRole('menuitemradio', { name: 'Dimension Tool' }).click();
  await page.getByRole('button', { name: 'Tool Options…' }).click();
  await page.getByRole('tab', { name: 'Value' }).click();
  await page.getByLabel('Use a drawing scale').check();
  await page.getByLabel('Drawing unit').selectOption('mm');
  // One drawn millimeter stands for 50 real ones, which undoes the factor 0.02 from opening.
  await page.getByLabel('Real length').fill('50');
  await page.getByLabel('Real unit').selectOption('mm');
  await answer('OK');
  for (const point of points('20,60 60,60 40,70')) await click(...seen(point));
  await page.getByText('2000.00 mm').waitFor();
}

/** The plan lies on the ground, where it reads as before, and the counter rises from it. */
async function drawOver(): Promise<void> {
  const { page, press, choose, box, save } = hand;
  const inPerspective = page.getByRole('heading', { name: 'Perspective', exact: true });
  await press('v', 'Control+a', 'Control+g', 'Control+Shift+i');
  await page.getByRole('radio', { name: 'Horizontal Plane' }).click();
  await choose('Object', 'Perspective', 'Attach to Active Plane');
  // The locator is looked up anew at each wait, so it serves for the plan here and for the box
  // below.
  await inPerspective.waitFor();
  await press('Control+Shift+a');
  await page.getByRole('radio', { name: 'Right Plane' }).click();
  await box('90,30 120,50', 'c2402e');
  await inPerspective.waitFor();
  await save(NAME);
}

/** A board with a slot for another one. */
async function cutStand(): Promise<void> {
  const { page, press, answer, look, pull, set } = hand;
  await press('Control+n');
  const dialog = page.getByRole('dialog', { name: 'New Document' });
  await dialog.getByLabel('Units').selectOption('mm');
  for (const [label, value] of Object.entries({ 'Document name': 'Stand', Width: '600', Height: '400' }))
    await dialog.getByLabel(label, { exact: true }).fill(value);
  await answer('Create');
  await hand.shows('Stand');
  await look(50, '300,200');
  await pull('m', '100,150 500,350');
  // The dragged size is rough; these values make it exact. X and Y are the center, so the board
  // reaches from 75 to 525 across and from 100 to 350 down.
  await set({ W: '450', H: '250', X: '300', Y: '225' });
  await press('Control+Shift+a');
  await pull('m', '20,20 60,60');
  // The slot is 18 wide around 200, so 191 to 209, and runs from the board's top edge at 100 to
  // 225, half its height.
  await set({ W: '18', H: '125', X: '200', Y: '162.5' });
  await press('v', 'Control+a');
  await page.getByRole('button', { name: 'Minus Front' }).click();
  await page.getByRole('heading', { name: 'Path', exact: true }).waitFor();
  const file = (await exportAs(hand, 'dxf', 'Stand')).toString();
  // Reads the last polyline in the file, whose vertices are pairs of code 10 for x and code 20 for
  // y.
  const outline = file.slice(file.lastIndexOf('LWPOLYLINE'));
  const corners = [...outline.matchAll(/^ *10\s+(\S+)\s+20\s+(\S+)/gm)].map(([, x, y]) => `${+x},${+y}`);
  // DXF counts y upward, so on a page 400 high the top edge at 100 becomes 300 and the slot's end
  // at 225 becomes 175. Both sides are in text order, which makes the starting corner and
  // direction irrelevant.
  expect(corners.sort()).toEqual('191,175 191,300 209,175 209,300 525,300 525,50 75,300 75,50'.split(' '));
}

async function raiseSign(): Promise<void> {
  const { choose, press, letters, write, fill, picture, save, reopen, look } = hand;
  await letters('Montserrat', 200);
  await write('SHOP', '300,50');
  await fill('c2402e');
  const flat = await picture();
  await choose('Effect', '3D and Materials', 'Extrude');
  await hand.page.getByRole('textbox', { name: 'Depth value' }).waitFor();
  await hand.panel('3D and Materials');
  await press('Control+Shift+a');
  const solid = await picture();
  expect(solid).not.toBe(flat);
  await save('Stand');
  await reopen('Stand');
  // The same view as when the solid was pictured, or the comparison would fail on zoom alone.
  await look(50, '300,200');
  expect(await picture()).toBe(solid);
}

/** A plan in millimeters: closed outlines by the layers that they are on. */
function dxf(outlines: Record<string, string>): string {
  const pairs: unknown[] = [0, 'SECTION', 2, 'HEADER', 9, '$INSUNITS', 70, 4, 0, 'ENDSEC'];
  pairs.push(0, 'SECTION', 2, 'ENTITIES');
  for (const [layer, corners] of Object.entries(outlines)) {
    const all = points(corners);
    // Group codes and values alternate: 8 is the layer, 90 the number of vertices and 70 with 1
    // closes the outline. Walls gives 90, 4 and then four pairs of 10 and 20.
    pairs.push(0, 'LWPOLYLINE', 8, layer, 90, all.length, 70, 1, ...all.flatMap(([x, y]) => [10, x, 20, y]));
  }
  return [...pairs, 0, 'ENDSEC', 0, 'EOF', ''].join('\n');
}
