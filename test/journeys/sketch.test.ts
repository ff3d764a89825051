/*
 * Turns a generated picture of a pencil sketch into vector lines, exports them as EPS, then makes
 * a poster around them and exports it as PDF. Both exports are read back as text to see that lines
 * stayed lines. The poster is built over the traced house in the same document, so the EPS has to
 * be taken first.
 */
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, takeSeat } from './artist';
import { photo, pick, receive } from './client-files';
import { exportAs } from './deliver';

/** Paper under a lamp, and a house in soft pencil. */
const SKETCH = {
  '#e9e4da': '0,0 600,0 600,600 0,600',
  '#cfc9bd': '0,400 600,500 600,600 0,600',
  '#3c3c42':
    '150,250 300,120 450,250 438,256 300,137 162,256zM180,250 192,250 192,448 408,448 408,250 420,250 420,460 180,460zM270,460 270,340 330,340 330,460 320,460 320,350 280,350 280,460',
};

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it('a pencil sketch becomes lines for an engraver and a lettered poster', async () => {
  const { page, press, choose, answer, click, seen } = hand;
  await receive('sketch.jpg', await photo(page, [600, 600], SKETCH));
  await hand.startForWeb('House', { Width: '600', Height: '800' });
  await hand.look(80, '300,400');
  await choose('File', 'Place...');
  await pick(page, 'sketch.jpg');
  const properties = page.getByRole('tabpanel', { name: 'Properties' });
  await properties.getByLabel('Trace preset').selectOption('Sketch');
  await properties.getByRole('button', { name: 'Trace Image' }).first().click();
  // The paper and its shadow are gone.
  await properties.getByText(/^[1-9] paths? · .* · 1 color$/).waitFor();
  // Expanding comes after the wait for a result of one to nine paths in a single color, which
  // leaves just the pencil.
  await properties.getByRole('button', { name: 'Expand', exact: true }).click();
  await choose('Object', 'Path', 'Simplify...');
  await page.getByText(/Current: \d+ pts/).waitFor();
  await answer('OK');

  const eps = (await exportAs(hand, 'eps', 'House', ['Preview', 'none'])).toString('latin1');
  expect(eps).toMatch(/^%!PS-Adobe-3\.0 EPSF/);
  expect(eps).toMatch(/%%BoundingBox: 0 0 600 800/);
  // Counts lines that end in the operators l and c, for straight and curved segments; more than 20
  // shows that the house is there as paths.
  expect(eps.match(/ [lc]$/gm)!.length).toBeGreaterThan(20);
  expect(eps).not.toMatch(/ImageType/);

  await press('Control+2');
  await hand.box('0,640 600,800', 'ffd9a0');
  await hand.stroke(null);
  await choose('Object', 'Arrange', 'Send to Back');
  await choose('Effect', 'Texture', 'Grain...');
  await answer('OK');
  await press('Control+2', 't');
  // The point lies within the strip drawn from 640 to 800, so the words stand on it.
  await click(...seen([60, 760]));
  await page.keyboard.insertText('Open house');
  await press('Escape');
  await hand.picture();
  await choose('File', 'Export', 'Export As...');
  await page.getByRole('dialog').last().getByLabel('Format').selectOption('pdf');
  await answer('Export');
  // Listening starts before the click, or a quick download could be missed.
  const download = page.waitForEvent('download');
  await answer('Export PDF');
  // Latin-1 turns each byte into one character, so binary parts of the PDF can't upset the search.
  const pdf = (await buffer(await (await download).createReadStream())).toString('latin1');
  expect(pdf).toContain('/MediaBox [0 0 600 800');
  // Nothing but the grain is a picture.
  expect(pdf.match(/\/Subtype \/Image\b/g)!.length).toBeLessThan(3);
});
