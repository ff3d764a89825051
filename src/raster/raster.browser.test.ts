import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { createImage } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import { Preferences } from '../core/document/preferences';
import { Editor } from '../core/editor/editor';
import type { Rect } from '../core/geometry/types';
import type { App } from '../shell/app/app';
import { ioContext } from './io-context';
import { preloadImages } from './preload-images';
import { rasterExport } from './raster-export';
import { pictureSize, type RenderOptions, renderRegion } from './render-region';

const red = { type: 'solid', color: '#ff0000' } as const;
const edit = (doc: Document) => new Editor(doc, new Preferences(null));

async function pixels(doc: Document, rect: Rect, options?: RenderOptions): Promise<ImageData> {
  const canvas = await renderRegion(doc, rect, options);
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

const pixelAt = ({ data, width }: ImageData, x: number, y: number) => [
  ...data.slice(4 * (y * width + x), 4 * (y * width + x) + 4),
];

afterEach(() => {
  ioContext.app = undefined;
});

test('a region is drawn at any scale, in pieces that fit together', async () => {
  // The blurred edge crosses the tile border at 2048 pixels, and the second tile contains nothing else.
  const blurred = rectPath('b', 500, 10, 12, 30, { fill: red, effects: [{ type: 'blur', radius: 4 }] });
  const shadow = { type: 'dropShadow', x: 260, y: 0, blur: 0, color: '#ff0000', opacity: 1 };
  const far = rectPath('c', 262, 45, 20, 5, { fill: red, effects: [shadow] });
  const doc = drawing(rectPath('a', 0, 0, 100, 50, { fill: red }), blurred, far);
  const progress = vi.fn();
  const whole = await pixels(doc, { x: -10, y: 0, w: 610, h: 50 }, { scale: 4, onProgress: progress });
  const shares = progress.mock.calls.map(([share]) => share);
  expect([whole.width, whole.height, shares.at(-1)]).toEqual([2440, 200, 1]);
  expect(shares.length).toBeGreaterThan(1);
  expect(shares).toEqual(shares.toSorted((a, b) => a - b));
  expect([pixelAt(whole, 39, 100), pixelAt(whole, 40, 100)]).toEqual([
    [0, 0, 0, 0],
    [255, 0, 0, 255],
  ]);
  expect([pixelAt(whole, 2140, 190)[3], pixelAt(whole, 2160, 190)[3]]).toEqual([255, 255]);
  const part = await pixels(doc, { x: 490, y: 0, w: 40, h: 50 }, { scale: 4 });
  for (let x = 0; x < 160; x += 3)
    expect(pixelAt(part, x, 100)[3], `${x}`).toBeCloseTo(pixelAt(whole, 2000 + x, 100)[3], -0.5);
  expect(await pixels(doc, { x: 0, y: 0, w: 0, h: 0 })).toMatchObject({ width: 1, height: 1 });
});

test('what is changed meanwhile shows everywhere or nowhere', async () => {
  const doc = drawing(rectPath('a', 0, 0, 600, 10, { fill: red }));
  const change = () =>
    doc.transact('Paint', () => doc.update('a', { fill: { type: 'solid', color: '#0000ff' } }));
  const onProgress = vi.fn().mockImplementationOnce(change);
  const picture = await pixels(doc, { x: 0, y: 0, w: 600, h: 10 }, { scale: 4, onProgress });
  expect(pixelAt(picture, 10, 10)).toEqual(pixelAt(picture, 2300, 10));
});

test('pictures that no browser can make are refused', () => {
  expect(pictureSize({ x: 0, y: 0, w: 8192, h: 8192 }, 2)).toEqual({ width: 16384, height: 16384 });
  expect(() => pictureSize({ x: 0, y: 0, w: 16385, h: 1 })).toThrow('The image would be 16385 x 1 pixels');
});

test('files show visible layers, or just the given nodes, as artwork', async () => {
  const doc = drawing(rectPath('a', 0, 0, 10, 10, { fill: red }), rectPath('b', 0, 0, 5, 5));
  const area = { x: 0, y: 0, w: 10, h: 10 };
  const alone = await pixels(doc, area, { ids: ['a'], colorModel: 'grayscale' });
  expect(pixelAt(alone, 2, 2)).toEqual([54, 54, 54, 255]);
  doc.transact('Show outlines', () => doc.update('layer', { outline: true }));
  expect(pixelAt(await pixels(doc, area), 2, 2)).toEqual([255, 255, 255, 255]);
  doc.transact('Make template', () => doc.update('layer', { template: true }));
  expect(pixelAt(await pixels(doc, area), 2, 2)).toEqual([0, 0, 0, 0]);
});

test('without smoothing each pixel is painted or not', async () => {
  const doc = drawing(rectPath('a', 0.3, 0.6, 5, 5, { fill: red }));
  const area = { x: 0, y: 0, w: 10, h: 10 };
  const alphas = async (options: RenderOptions) =>
    new Set((await pixels(doc, area, options)).data.filter((_, i) => i % 4 === 3));
  expect(await alphas({ antialias: false })).toEqual(new Set([0, 255]));
  expect((await alphas({})).size).toBeGreaterThan(2);
  const painted = await pixels(doc, area, { antialias: false, background: '#ffffff' });
  expect(new Set(painted.data.filter((_, i) => i % 4 === 1))).toEqual(new Set([0, 255]));
});

test('drawing can be canceled', async () => {
  const work = new AbortController();
  const onProgress = (done: number) => done && work.abort();
  const options = { signal: work.signal, onProgress };
  const drawn = pixels(drawing(rectPath('a', 0, 0, 5, 5)), { x: 0, y: 0, w: 600, h: 5 }, options);
  await expect(drawn).rejects.toMatchObject({ name: 'AbortError' });
});

test('shapes that share a border let no ground through, while gaps, thin lines and what is see-through stay', async () => {
  const side = 30.37;
  const fill = { type: 'solid', color: '#0000ff' } as const;
  const tiles = Array.from({ length: 40 }, (_, i) =>
    rectPath(`t${i}`, (i % 8) * side, Math.floor(i / 8) * side, side, side, { fill: i % 2 ? red : fill }),
  );
  const gap = [rectPath('a', 0, 200, 99.4, 60, { fill }), rectPath('b', 99.7, 200, 100, 60, { fill })];
  const thin = rectPath('c', 50, 200, 0.7, 60, { fill: red });
  const holed = rectPath('d', 250, 200, 50, 60, { fill, opacity: 0.8 });
  const twice = [0, 1].map(i => rectPath(`e${i}`, 320, 200, 50, 60, { fill, opacity: 0.5 }));
  const doc = drawing(...tiles, ...gap, thin, holed, ...twice);
  const alphas = async (rect: Rect, options?: RenderOptions) =>
    (await pixels(doc, rect, options)).data.filter((_, i) => i % 4 === 3);
  for (const scale of [1, 1.75, 2.3, 9])
    expect(new Set(await alphas({ x: 1, y: 1, w: 240, h: 150 }, { scale }))).toEqual(new Set([255]));
  const onPaper = await pixels(doc, { x: 1, y: 1, w: 240, h: 150 }, { scale: 2.3, background: '#ffffff' });
  expect(onPaper.data.some((value, i) => i % 4 === 1 && value > 2)).toBe(false);
  const onBlack = await pixels(doc, { x: 1, y: 1, w: 28, h: 150 }, { scale: 2.3, background: '#000000' });
  expect(onBlack.data.some((value, i) => i % 4 === 2 && value < 250)).toBe(false);
  const others = { x: 0, y: 190, w: 390, h: 80 };
  expect(await alphas(others)).toEqual(await alphas(others, { isPreview: true }));
});

test('a chart is as dark as its cells, however small these are', async () => {
  const cells = Array.from({ length: 3600 }, (_, i) =>
    rectPath(`c${i}`, 2.69 * (i % 60), 2.15 * Math.floor(i / 60), 2.69, 2.15, { fill: red }),
  );
  const doc = drawing(...cells);
  for (const scale of [0.3, 0.5, 1, 2.3]) {
    const { data } = await pixels(doc, { x: 10, y: 10, w: 140, h: 100 }, { scale });
    expect(new Set(data.filter((_, i) => i % 4 === 3)), `at ${scale}`).toEqual(new Set([255]));
  }
});

test('copies of a picture side by side show no line where its artwork ends within a pixel', async () => {
  const area = { x: 0, y: 0, w: 150.236, h: 50.1 };
  const doc = drawing(rectPath('a', 0, 0, area.w, area.h, { fill: red }));
  const { width, height, data } = await pixels(doc, area, { scale: 300 / 72, fits: true });
  expect([width, height]).toEqual([626, 209]);
  expect(new Set(data.filter((_, i) => i % 4 === 3))).toEqual(new Set([255]));

  // Icons keep their sharp edges regardless of the page size.
  const icon = drawing(rectPath('a', 2, 0, 16, 25, { fill: red }));
  const row = await pixels(icon, { x: 0, y: 0, w: 25, h: 20 }, { scale: 1.5, fits: true });
  expect(new Set(row.data.filter((_, i) => i % 4 === 3))).toEqual(new Set([0, 255]));
});

test('a broken picture holds nothing up, and one of the web not for long', async () => {
  const notify = vi.fn();
  ioContext.app = { notify } as unknown as App;
  const doc = drawing(createImage('photo', 10, 10), rectPath('a', 0, 0, 5, 5, { fill: red }));
  const area = { x: 0, y: 0, w: 10, h: 10 };
  doc.assets.set('photo', { data: 'data:image/png;base64,AAAA' });
  expect(await preloadImages(doc, { areas: [area] })).toBe(true);
  expect(pixelAt(await pixels(doc, area), 2, 2)).toEqual([255, 0, 0, 255]);
  expect(notify).not.toHaveBeenCalled();

  // Only images from the web have a timeout.
  const decode = vi.spyOn(HTMLImageElement.prototype, 'decode').mockReturnValue(new Promise(() => {}));
  doc.assets.set('photo', { data: `${location.origin}/slow.png`, external: true });
  expect(await preloadImages(doc, { areas: [{ ...area, x: 50 }] })).toBe(true);
  expect(await preloadImages(doc, { areas: [area], timeout: 1 })).toBe(false);
  let arrive = () => {};
  decode.mockReturnValue(new Promise(resolve => (arrive = resolve)));
  doc.assets.set('photo', { data: document.createElement('canvas').toDataURL() });
  const isThere = preloadImages(doc, { areas: [area], timeout: 1 });
  setTimeout(arrive, 50);
  expect(await isThere).toBe(true);
  decode.mockRestore();
});

test('image files have the type, resolution and background that were asked for', async () => {
  const editor = edit(drawing(rectPath('a', 10, 10, 10, 10, { fill: red })));
  const rect = { x: 0, y: 0, w: 30, h: 20 };
  const resolution = async (ppi: number) => {
    const file = await rasterExport(editor, { rect, ppi });
    const bytes = new Uint8Array(await file.arrayBuffer());
    const view = new DataView(bytes.buffer);
    return String.fromCharCode(...bytes.slice(37, 41)) === 'pHYs' && [view.getUint32(41), view.getUint32(45)];
  };
  expect([await resolution(72.4), await resolution(150)]).toEqual([false, [5906, 5906]]);
  const photoOf = (ppi: number) =>
    rasterExport(editor, { rect, ppi, format: 'jpeg', background: 'transparent' });
  const photo = await photoOf(300);
  expect([...new Uint8Array(await photo.arrayBuffer()).slice(13, 18)]).toEqual([1, 1, 44, 1, 44]);
  const jpeg = await createImageBitmap(await photoOf(144));
  const context = new OffscreenCanvas(60, 40).getContext('2d')!;
  context.drawImage(jpeg, 0, 0);
  const [r, g, b] = context.getImageData(2, 2, 1, 1).data;
  expect([jpeg.width, r, g, b]).toEqual([60, 255, 255, 255]);
  const selection = rasterExport(editor, { selection: true });
  await expect(selection).rejects.toThrow('Select artwork to export.');
});
