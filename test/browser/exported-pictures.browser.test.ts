import { afterAll, beforeAll, expect, test } from 'vitest';
import { renderRegion } from '../../src/raster/render-region';
import type { App } from '../../src/shell/app/app';
import { canvasPicture, galleryDocument } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { openApp } from '../fixtures/open-app';
import { installFeatures } from '../fixtures/whole-program';

let app: App;

beforeAll(async () => {
  app = await openApp(installFeatures);
});
afterAll(() => app.destroy());

/** So large that a picture is drawn in pieces. */
const SCALE = 2100 / WIDTH;

test.each(gallery)('%s has no seams in large pictures', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  const area = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  // Between shapes that share a border, the paper shines through on the canvas and in previews, but not in files.
  const options = { scale: SCALE, background: '#ffffff', isPreview: true };
  const picture = await renderRegion(doc, area, options);
  const shown = canvasPicture(doc, { scale: SCALE, textHints: true });
  const { width, height } = shown;
  const [a, b] = [shown, picture].map(
    canvas => canvas.getContext('2d')!.getImageData(0, 0, width, height).data,
  );
  let unlike = 0;
  for (let i = 0; i < a.length; i++) if (Math.abs(a[i] - b[i]) > 16) unlike++;
  // Browsers smooth a few edges differently near the border of what they draw.
  expect(unlike / a.length).toBeLessThan(1e-4);
});
