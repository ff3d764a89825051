/*
 * Writes a picture of each document for people to look at and checks nothing itself. Three
 * renderings stand side by side: the program's own canvas, the browser's rendering of the exported
 * SVG, and that of resvg. The SVG is saved next to the picture under the same name.
 */
import { beforeAll, test } from 'vitest';
import { commands } from 'vitest/browser';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { installFeatures } from '../../src/install';
import { svgDocument } from '../../src/io/svg/writer/svg-document';
import { canvasPicture, type Gallery, galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { openApp } from '../fixtures/open-app';
import { SVG_RENDERERS } from '../fixtures/svg-renderers';

/**
 * Modules are loaded at once, because the list of tests must be complete before they run. Those
 * without `documents` add nothing.
 */
const modules = import.meta.glob<{ documents?: Gallery }>('../documents/*.ts', { eager: true });
const gallery = Object.values(modules).flatMap(({ documents = {} }) => Object.entries(documents));
beforeAll(async () => {
  await openApp(installFeatures);
});
test.each(gallery)('%s', async (name, nodes) => {
  const doc = await galleryDocument(nodes());
  await artworkSettled(doc);
  const svg = svgDocument(doc, { rect: { x: 0, y: 0, w: WIDTH, h: HEIGHT } });
  const c = Object.assign(document.createElement('canvas'), {
    width: WIDTH * SCALE * 3,
    height: HEIGHT * SCALE,
  });
  const g = c.getContext('2d')!;
  g.drawImage(canvasPicture(doc), 0, 0);
  g.putImageData(await SVG_RENDERERS.browser(svg, WIDTH * SCALE), WIDTH * SCALE, 0);
  g.putImageData(await SVG_RENDERERS.resvg(svg, WIDTH * SCALE), 2 * WIDTH * SCALE, 0);
  // A data URL has its base64 content after the first comma, and base64 itself contains none.
  await commands.writeFile(`tmp-look/${name}.png`, c.toDataURL('image/png').split(',')[1], 'base64');
  await commands.writeFile(`tmp-look/${name}.svg`, svg);
});
