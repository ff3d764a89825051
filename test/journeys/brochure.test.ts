/*
 * Plays a small print job: a PDF made by the browser is opened, one price and the picture are
 * replaced, and the logo is put on a photo of a box. The pictures have flat, known colors, so
 * single pixels on the canvas tell whether each step worked. The saved file is then searched for
 * the prices and the exported PDF for its color spaces. `brochure` fixes the layout that the
 * clicks in the test aim at, so the two must change together.
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, takeSeat } from './artist';
import { photo, pick, receive } from './client-files';
import { colorAt, contentOf, savedFile } from './pieces';

const NAME = 'Bakery';
/**
 * Resolved like a package import, so the font is found wherever the package is installed.
 */
const FONT = createRequire(import.meta.url).resolve('@fontsource/lora/files/lora-latin-400-normal.woff2');

/** One of its faces is lit. */
const BOX = {
  '#33363a': '0,0 600,0 600,400 0,400',
  '#e8e0d2': '200,80 440,120 440,320 200,360',
};

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it('a brochure that exists only as a PDF gets new prices, another picture and its logo on a photographed box', async () => {
  const { page, press, choose, answer, click, seen, look, set } = hand;
  await receive(`${NAME}.pdf`, await brochure());
  await receive('loaf.jpg', await photo(page, [840, 400], { '#2f6f4f': '0,0 840,0 840,400 0,400' }));
  await receive('box.jpg', await photo(page, [600, 400], BOX));
  await press('Control+o');
  await pick(page, `${NAME}.pdf`);
  await hand.shows(`${NAME}.pdf`);
  await look(100, '210,297.5');

  // One unit of the SVG in `brochure` is one point on the page, so its numbers serve as click
  // targets. The old price starts at x 340 on the baseline 390.
  await click(...seen([350, 386]), 2);
  await press('Control+a');
  await page.keyboard.type('4.50');
  await press('Escape', 'v');

  // Inside the picture, which runs from y 96 to 296. The new one is 840 by 400, the same
  // proportions as 420 by 200.
  await click(...seen([210, 200]));
  await hand.panel('Links');
  await page.getByRole('button', { name: 'Relink...' }).click();
  await pick(page, 'loaf.jpg');
  await page.getByText('840 × 400 px').waitFor();
  await hand.panel('Links');

  await choose('File', 'Place...');
  await pick(page, 'box.jpg');
  await page.getByText('600 × 400 px').waitFor();
  // X and Y are the center here: the photo covers 30 to 210 across and 440 to 560 down, at 0.3 of
  // its pixel size.
  await set({ W: '180', H: '120', X: '120', Y: '500' });
  // The yellow disc above the red shape, which begins near y 42. The second click, with Shift,
  // adds the red shape itself.
  await click(...seen([56, 32]));
  await page.keyboard.down('Shift');
  await click(...seen([56, 52]));
  await page.keyboard.up('Shift');
  // The original logo stays in the header, and the pasted copy goes on the box.
  await press('Control+g', 'Control+c', 'Control+v');
  await page.keyboard.down('Shift');
  // A dark corner of the photo, so the box joins the copy of the logo in the selection.
  await click(...seen([40, 450]));
  await page.keyboard.up('Shift');
  await choose('Object', 'Mockup', 'Make');
  await choose('Object', 'Mockup', 'Detect Surface');
  await press('Control+Shift+a');
  // The face of the box, the yellow of the logo on it, and the new picture.
  await expect.poll(() => colorAt(hand, [94, 468])).toMatch(/^2[23]\d,2[12]\d,2[01]\d$/);
  await expect.poll(() => colorAt(hand, [126, 474])).toMatch(/^2\d\d,1\d\d,\d\d$/);
  expect(await colorAt(hand, [300, 110])).toMatch(/^4[5-9],11\d,[78]\d$/);

  await hand.save(NAME);
  const texts = JSON.stringify(await contentOf(savedFile(NAME)));
  expect(texts).toContain('4.50');
  expect(texts).not.toContain('4.20');

  await choose('File', 'Export', 'Export As...');
  await page.getByRole('dialog').last().getByLabel('Format').selectOption('pdf');
  await answer('Export');
  await page.getByLabel('PDF preset').selectOption('Press Ready');
  const download = page.waitForEvent('download');
  await answer('Export PDF');
  const pdf = (await buffer(await (await download).createReadStream())).toString('latin1');
  expect(pdf).toContain('/OutputIntent');
  expect(pdf).toContain('/DeviceCMYK');
  // The pictures came in as RGB, so they must have been converted on the way out.
  expect(pdf).not.toContain('/DeviceRGB');
});

/** What the client still has: a page printed by another program, in a font that ours has, too. */
async function brochure(): Promise<Buffer> {
  const page = await hand.page.context().newPage();
  const font = (await readFile(FONT)).toString('base64');
  const scan = await photo(page, [420, 200], { '#7a5a3a': '0,0 420,0 420,200 0,200' });
  await page.setContent(`<style>
    @font-face { font-family: Lora; src: url(data:font/woff2;base64,${font}) }
    @page { size: 420pt 595pt; margin: 0 }
    body { margin: 0; font: 14px Lora }
    svg { display: block; width: 420pt; height: 594pt }
  </style>
  <svg viewBox="0 0 420 594">
    <rect width="420" height="96" fill="#7d2b1f"/>
    <circle cx="56" cy="48" r="21" fill="#f2c14e"/>
    <path d="M42 56c4-18 24-18 28 0z" fill="#7d2b1f"/>
    <image href="data:image/jpeg;base64,${scan.toString('base64')}" y="96" width="420" height="200"/>
    <text x="34" y="390">Farmhouse loaf</text><text x="340" y="390">4.20</text>
    <text x="34" y="412">Rye with walnuts</text><text x="340" y="412">5.10</text>
  </svg>`);
  // Without this wait the page could be printed before Lora is ready, in another font.
  await page.evaluate(() => document.fonts.ready);
  const file = await page.pdf({ preferCSSPageSize: true, printBackground: true });
  await page.close();
  return file;
}
