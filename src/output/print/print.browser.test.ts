import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { disc, solid, words } from '../../../test/documents/parts';
import { drawing, type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog } from '../../../test/fixtures/open-app';
import { slowEffect } from '../../../test/fixtures/slow-effect';
import { unlikePixels } from '../../../test/fixtures/unlike-pixels';
import { bytesToBase64 } from '../../base/bytes';
import { plug } from '../../base/plug';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { BlendMode, Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Rect } from '../../core/geometry/types';
import { textOutlineItems } from '../../core/text/text-outlines';
import { PATTERN_DEFAULTS, patternPaint } from '../../engines/paint/pattern-definitions';
import { svgWriterHooks } from '../../io/export-hooks';
import { installIO } from '../../io/install';
import type { PrintPage } from '../../io/print/print-pages';
import { normalizePrintSettings } from '../../io/print/print-settings';
import { installPatternPaints } from '../../paint/patterns/install';
import type { App } from '../../shell/app/app';
import { installOutputCommands } from '../output-commands';
import { buildPrintRoot } from './build-print-root';
import { inkPixels } from './ink-pixels';
import { printPageList } from './print-page-list';
import { printPlates, printSheets } from './print-plates';
import { PrintPreview } from './print-preview';
import { parseSafely } from './safe-markup';

let app: App;

beforeEach(async () => {
  app = await openApp(each => {
    installIO(each);
    installOutputCommands(each);
  });
  const paint = (color: string) => ({ fill: { type: 'solid', color } as const });
  app.addDocument(
    drawing(
      rectPath('a', 0, 0, 300, 200, paint('#2060c0')),
      rectPath('b', 200, 100, 300, 200, { ...paint('#ffcc00'), opacity: 0.5 }),
      rectPath('black', 100, 50, 60, 400, {
        fill: { type: 'solid', color: '#231f20', cmyk: { c: 0, m: 0, y: 0, k: 100 } },
      }),
    ),
  );
});
afterEach(() => {
  app.destroy();
  vi.restoreAllMocks();
});

const SHEET = { w: 236, h: 276 };

/** Draws a sheet at the size of the preview and returns the pixels within its border. */
function sheetPicture(
  page: PrintPage,
  draw: (context: CanvasRenderingContext2D, sheet: Rect) => void,
): ImageData {
  const canvas = Object.assign(document.createElement('canvas'), { width: 260, height: 300 });
  const context = canvas.getContext('2d')!;
  const scale = Math.min(SHEET.w / page.w, SHEET.h / page.h);
  const [w, h] = [page.w * scale, page.h * scale];
  const sheet = { x: (260 - w) / 2, y: (300 - h) / 2, w, h };
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, 260, 300);
  draw(context, sheet);
  return context.getImageData(sheet.x + 2, sheet.y + 2, w - 4, h - 4);
}

/** Converts a printed page to an image. Images can't refer to external files, so these are embedded. */
async function imageOf(drawing: SVGSVGElement): Promise<HTMLImageElement> {
  for (const image of drawing.querySelectorAll('image')) {
    const bytes = new Uint8Array(await (await fetch(image.href.baseVal)).arrayBuffer());
    image.setAttribute('href', `data:image/png;base64,${bytesToBase64(bytes)}`);
  }
  const picture = new Image();
  picture.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`;
  await picture.decode();
  return picture;
}

describe('what the preview shows is printed', () => {
  test.each([
    {},
    { media: 'letter', scaling: 'fit', marks: { trim: true, colorBars: true } },
    { media: 'a5', scaling: 'custom', scale: 70, anchor: 'tl', offsetX: 30, emulsion: 'down' },
    { media: 'a5', scaling: 'tile', scale: 150 },
    { mode: 'separations', media: 'letter', scaling: 'fit' },
  ])('%j', async changes => {
    const settings = normalizePrintSettings(changes);
    const { doc } = app.editor!;
    const pages = printPageList(doc, settings);
    const { root } = await buildPrintRoot(app, doc, pages, settings);
    const sheets = printSheets(pages, printPlates(app, doc, settings), settings);
    const preview = new PrintPreview(app, () => {});
    for (const [i, sheet] of sheets.entries()) {
      preview.show({ doc, settings, sheet });
      await new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      const shown = sheetPicture(sheet.page, context => {
        // The page mirrors the whole canvas with CSS.
        if (settings.emulsion === 'down') context.setTransform(-1, 0, 0, 1, 260, 0);
        context.drawImage(preview.canvas, 0, 0, 260, 300);
      });
      const image = await imageOf(root.children[i].querySelector('svg')!);
      const printed = sheetPicture(sheet.page, (context, { x, y, w, h }) =>
        context.drawImage(image, x, y, w, h),
      );
      expect(unlikePixels(shown, printed), `sheet ${i}`).toBeLessThan(0.005);
    }
  });
});

test('black ink is printed with the black plate alone', async () => {
  const { doc } = app.editor!;
  const settings = normalizePrintSettings({ mode: 'separations', scaling: 'none' });
  const pages = printPageList(doc, settings);
  const { root } = await buildPrintRoot(app, doc, pages, settings);
  const { rect, x, y, s } = pages[0].tiles[0];
  const inks: number[][] = [];
  for (const sheet of root.querySelectorAll<SVGSVGElement>('.io-print-page > svg')) {
    const canvas = Object.assign(document.createElement('canvas'), { width: pages[0].w, height: pages[0].h });
    const context = canvas.getContext('2d')!;
    context.drawImage(await imageOf(sheet), 0, 0, canvas.width, canvas.height);
    const at = (px: number, py: number) =>
      context.getImageData(x + (px - rect.x) * s, y + (py - rect.y) * s, 1, 1).data[0];
    inks.push([at(130, 100), at(130, 250), at(50, 100)]);
  }
  const [cyan, magenta, yellow, black] = inks;
  for (const [onBlue, onPaper] of [cyan, magenta, yellow]) expect([onBlue, onPaper]).toEqual([255, 255]);
  expect(black.slice(0, 2)).toEqual([0, 0]);
  expect(cyan[2]).toBeLessThan(100);
});

/** Returns the brightness of the darkest pixel on each film. */
async function darkestOnFilms(doc: Document): Promise<number[]> {
  const settings = normalizePrintSettings({ mode: 'separations', scaling: 'none' });
  const { root } = await buildPrintRoot(app, doc, printPageList(doc, settings), settings);
  return Promise.all(
    [...root.querySelectorAll('image')].map(async ({ href }) => {
      const image = Object.assign(new Image(), { src: href.baseVal });
      await image.decode();
      const { width, height } = image;
      const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
      context.drawImage(image, 0, 0);
      return context.getImageData(0, 0, width, height).data.reduce((least, value) => Math.min(least, value));
    }),
  );
}

test('a film shows nothing of an ink that another covers up to the same edge', async () => {
  const inks = { red: '#d02020', blue: '#2040c0' };
  const paint = (swatchId: keyof typeof inks) => ({ fill: { ...solid(inks[swatchId]), swatchId } as Paint });
  const doc = drawing(
    disc(60, 60, 40, paint('red')),
    disc(60, 60, 40, paint('blue')),
    words('Tea', 120, 80, paint('red')),
    words('Tea', 120, 80, paint('blue')),
  );
  const swatches = Object.entries(inks).map(([id, color]) => ({
    ...({ id, name: id, paint: solid(color), spot: true, global: true } as const),
  }));
  doc.transact('Inks', () => doc.updateRoot({ swatches }));
  const [red, blue] = (await darkestOnFilms(doc)).slice(-2);
  expect([red > 245, blue]).toEqual([true, 0]);
});

test('light on black is printed in the inks that it needs, and black beside it stays alone', async () => {
  const doc = drawing(
    rectPath('black', 0, 0, 90, 30, { fill: solid('#000000') }),
    rectPath('light', 0, 0, 60, 30, { fill: solid('#4d4d4d'), blendMode: 'screen' }),
    rectPath('over', 0, 0, 30, 30, { fill: solid('#000000') }),
  );
  doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 90, h: 30 }, { scale: 1 }))!;
  const [over, light, beside] = [15, 45, 75].map(x => [...inks.subarray(4 * (15 * 90 + x)).subarray(0, 4)]);
  expect([over, beside]).toEqual([
    [0, 0, 0, 255],
    [0, 0, 0, 255],
  ]);
  expect(Math.min(...light)).toBeGreaterThan(50);
});

test('light is mixed as on the canvas where no color names its inks, too', async () => {
  const inksOf = async (...nodes: Node[]) => {
    const { inks } = (await inkPixels(app, drawing(...nodes), { x: 0, y: 0, w: 30, h: 30 }, { scale: 1 }))!;
    return [...inks.subarray(4 * (15 * 30 + 15)).subarray(0, 4)];
  };
  const [blue, red, both] = ['#0000ff', '#ff0000', '#ff00ff'].map(color => ({ fill: solid(color) }));
  const light = rectPath('light', 0, 0, 30, 30, { ...red, blendMode: 'screen' });
  expect(await inksOf(rectPath('ground', 0, 0, 30, 30, blue), light)).toEqual(
    await inksOf(rectPath('both', 0, 0, 30, 30, both)),
  );
});

test('half transparent black keeps to its ink over light, and beside it in one group', async () => {
  const light = rectPath('light', 0, 0, 30, 15, { fill: solid('#ff0000'), blendMode: 'screen' });
  const black = { fill: { ...solid('#231f20'), cmyk: { c: 0, m: 0, y: 0, k: 100 } } } as const;
  const group = createGroup([], { id: 'group', opacity: 0.5 });
  const blackAt = async (y: number, ...nodes: (Node | NestedNodes)[]) => {
    const { inks } = (await inkPixels(app, drawing(...nodes), { x: 0, y: 0, w: 30, h: 30 }, { scale: 1 }))!;
    return inks[4 * (30 * y + 15) + 3];
  };
  const half = await blackAt(22, [group, rectPath('black', 0, 0, 30, 30, black), light]);
  expect(half).toBeGreaterThan(120);
  expect(await blackAt(7, light, rectPath('veil', 0, 0, 30, 30, { ...black, opacity: 0.5 }))).toBeCloseTo(
    half,
    -1,
  );
});

test('inks that overprint are all there beneath what is mixed as light', async () => {
  const fill = (c: number, m: number, color: string) =>
    ({ fill: { ...solid(color), cmyk: { c, m, y: 0, k: 0 } } }) as const;
  const doc = drawing(
    rectPath('cyan', 0, 0, 30, 30, fill(100, 0, '#00a0e0')),
    rectPath('magenta', 0, 0, 30, 30, { ...fill(0, 100, '#e0007f'), overprintFill: true }),
    rectPath('light', 0, 0, 30, 30, { fill: solid('#ffffff'), blendMode: 'darken' }),
  );
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 30, h: 30 }, { scale: 1 }))!;
  expect(Math.min(...inks.subarray(0, 2))).toBeGreaterThan(200);
});

const VARNISH = { ...solid('#ffffb3'), cmyk: { c: 0, m: 0, y: 30, k: 0 } } as const;

/** Artwork completely covered by an overprinting varnish. */
function varnished(...nodes: Node[]): Document {
  const fill = { ...VARNISH, swatchId: 'varnish' } as Paint;
  const doc = drawing(...nodes, rectPath('varnish', 0, 0, 30, 30, { fill, overprintFill: true }));
  const swatch = { id: 'varnish', name: 'Varnish', paint: VARNISH, spot: true, global: true } as const;
  doc.transact('Varnish', () => doc.updateRoot({ swatches: [swatch] }));
  return doc;
}

test('a varnish leaves what is mixed as light beneath it on the films, and has no hole there', async () => {
  const artwork = [
    rectPath('ground', 0, 0, 30, 30, { fill: solid('#0000ff') }),
    rectPath('light', 0, 0, 30, 30, { fill: solid('#ff0000'), blendMode: 'screen' }),
  ];
  const plain = await darkestOnFilms(drawing(...artwork));
  expect(await darkestOnFilms(varnished(...artwork))).toEqual([...plain, 0]);
});

test('process inks that stand in for a varnish take none of the same inks away', async () => {
  const fill = { ...solid('#ffff66'), cmyk: { c: 0, m: 0, y: 60, k: 0 } } as Paint;
  const doc = varnished(rectPath('ground', 0, 0, 30, 30, { fill }));
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 30, h: 30 }, { scale: 1 }))!;
  expect(inks[4 * (15 * 30 + 15) + 2] / 255).toBeCloseTo(0.72, 1);
});

test('process inks overprint each other, and knock each other out without a line of them', async () => {
  const ink = (c: number, m: number, y: number) =>
    ({ ...solid('#808080'), cmyk: { c, m, y, k: 0 } }) as Paint;
  const over = { fill: ink(100, 0, 0), overprintFill: true };
  const doc = drawing(
    rectPath('yellow', 0, 0, 20, 20, { fill: ink(0, 0, 100) }),
    rectPath('cyan', 10, 0, 20, 20, over),
    disc(60, 15, 10, { fill: ink(0, 100, 0) }),
    disc(60, 15, 10, { fill: ink(100, 0, 0) }),
  );
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 80, h: 30 }, { scale: 1 }))!;
  expect([...inks.subarray(4 * (10 * 80 + 15)).subarray(0, 4)]).toEqual([255, 0, 255, 0]);
  const magenta = inks.filter((_, i) => i % 4 === 1);
  expect(Math.max(...magenta)).toBeLessThan(10);
});

test('no paper shines through between the cells of a chart, nor are they lined beneath a shadow', async () => {
  const fill = { ...solid('#808080'), cmyk: { c: 0, m: 60, y: 0, k: 40 } } as Paint;
  const cells = Array.from({ length: 100 }, (_, i) =>
    rectPath(`c${i}`, 5.37 * (i % 10), 4.29 * Math.floor(i / 10), 5.37, 4.29, { fill }),
  );
  const shadow = {
    type: 'dropShadow',
    x: 0,
    y: 50,
    blur: 0,
    color: '#000000',
    opacity: 0.4,
    mode: 'multiply',
  };
  const above = rectPath('above', 0, -50, 60, 60, { fill, effects: [shadow] });
  for (const more of [[], [above]]) {
    const doc = drawing(...cells, ...more);
    const { inks } = (await inkPixels(app, doc, { x: 2, y: 12, w: 40, h: 25 }, { scale: 1 }))!;
    const amounts = [1, 3].map(ink => inks.filter((_, i) => i % 4 === ink));
    for (const amount of amounts) expect(Math.max(...amount) - Math.min(...amount)).toBeLessThan(4);
  }
});

test('converted colors multiply with ink values beneath them, and add up with those beside them', async () => {
  const cyan = { fill: { ...solid('#33aadd'), cmyk: { c: 80, m: 0, y: 0, k: 0 } } as Paint };
  const navy = { fill: solid('#3a4a90') };
  const shadow = { type: 'dropShadow', x: 0, y: 40, blur: 0, color: '#3a4a90', opacity: 0.7 };
  const entries: ((mode: BlendMode) => Node | NestedNodes)[] = [
    blendMode => rectPath('over', 0, 0, 80, 30, { ...navy, blendMode }),
    blendMode => rectPath('over', 0, 0, 80, 30, { ...navy, blendMode, overprintFill: true }),
    blendMode => [createGroup([], { id: 'group', blendMode }), rectPath('over', 0, 0, 80, 30, navy)],
    mode => rectPath('casting', 0, -40, 80, 30, { ...navy, effects: [{ ...shadow, mode }] }),
  ];
  for (const entry of entries) {
    const cyanOf = async (mode: BlendMode) => {
      // The disc is on top and has an antialiased edge.
      const doc = drawing(rectPath('ground', 0, 0, 30, 30, cyan), entry(mode), disc(60, 15, 10.3, cyan));
      doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
      const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 80, h: 30 }, { scale: 1 }))!;
      return Array.from({ length: 80 }, (_, x) => inks[4 * (15 * 80 + x)] / 255);
    };
    const row = await cyanOf('multiply');
    expect(row[40]).toBeGreaterThan(0.4);
    expect(row[15]).toBeCloseTo(0.8 + row[40] - 0.8 * row[40], 2);
    // With less ink than opaque colors, the edge of the disc would be surrounded by a light line.
    expect(row.slice(32)).toEqual((await cyanOf('normal')).slice(32));
  }
});

test('black shadows multiply with converted colors beneath them, and leave no light line around those above', async () => {
  const black = { fill: { ...solid('#000000'), cmyk: { c: 0, m: 0, y: 0, k: 100 } } as Paint };
  const gray = { fill: solid('#5a5a5a') };
  const shadow = {
    type: 'dropShadow',
    x: 0,
    y: 40,
    blur: 0,
    color: '#000000',
    opacity: 0.6,
    mode: 'multiply',
  };
  const effects = [shadow];
  const blackOf = async (...entries: (Node | NestedNodes)[]) => {
    const doc = drawing(...entries);
    doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
    const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 80, h: 30 }, { scale: 1 }))!;
    return Array.from({ length: 80 }, (_, x) => inks[4 * (15 * 80 + x) + 3]);
  };
  const ground = rectPath('ground', 0, 0, 30, 30, gray);
  const over = disc(60, 15, 10.3, { fill: solid('#101010') });
  const beneath = await blackOf(ground);
  expect(beneath[15]).toBeGreaterThan(50);
  const casting: (Node | NestedNodes)[] = [
    rectPath('casting', 0, -40, 80, 30, { ...gray, effects }),
    rectPath('casting', 0, -40, 80, 30, { ...black, overprintFill: true, effects }),
    [createGroup([], { id: 'group', effects }), rectPath('casting', 0, -40, 80, 30, gray)],
  ];
  for (const entry of casting) {
    const row = await blackOf(ground, entry, over);
    expect(Math.abs(row[15] - (153 + 0.4 * beneath[15]))).toBeLessThan(2);
    // With less ink than the artwork below, the antialiased edge would be a light line.
    expect(Math.min(...row.slice(32))).toBe(153);
  }
});

test('an object whose fill alone overprints casts the shadow of the whole, beside itself', async () => {
  const inked = (c: number, m: number) => ({ ...solid('#808080'), cmyk: { c, m, y: 0, k: 0 } }) as Paint;
  const shadow = { type: 'dropShadow', x: 8, y: 0, blur: 0, color: '#000000', opacity: 1, mode: 'multiply' };
  const look = { fill: inked(100, 0), overprintFill: true, stroke: inked(0, 100), strokeWidth: 4 };
  const blackOf = async (extra: { blendMode?: 'multiply' }) => {
    const doc = drawing(rectPath('a', 10, 5, 20, 20, { ...look, ...extra, effects: [shadow] }));
    doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
    const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 60, h: 30 }, { scale: 1 }))!;
    return [22, 36].map(x => inks[4 * (15 * 60 + x) + 3]);
  };
  expect(await blackOf({})).toEqual([0, 255]);
  // With Multiply, the shadow is visible through the object, as on the canvas.
  expect(await blackOf({ blendMode: 'multiply' })).toEqual([255, 255]);
});

test('a group whose members overprint casts its shadow on plates without their inks', async () => {
  const magenta = { fill: { ...solid('#808080'), cmyk: { c: 0, m: 100, y: 0, k: 0 } } as Paint };
  const shadow = { type: 'dropShadow', x: 15, y: 0, blur: 0, color: '#000000', opacity: 1, mode: 'multiply' };
  const over = { ...magenta, overprintFill: true };
  const member = rectPath('member', 0, 0, 20, 20, over);
  const doc = drawing(
    rectPath('ground', 0, 0, 60, 30, {
      fill: { ...solid('#808080'), cmyk: { c: 100, m: 0, y: 0, k: 0 } } as Paint,
    }),
    [createGroup([], { id: 'group', effects: [shadow] }), [createGroup([], { id: 'inner' }), member]],
  );
  doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 60, h: 30 }, { scale: 1 }))!;
  const at = (x: number) => [...inks.subarray(4 * (10 * 60 + x)).subarray(0, 4)];
  expect([at(10), at(30), at(50)]).toEqual([
    [255, 255, 0, 0],
    [255, 0, 0, 255],
    [255, 0, 0, 0],
  ]);
});

test('the first plate has slow effects, too', async () => {
  const cyan = { ...solid('#808080'), cmyk: { c: 100, m: 0, y: 0, k: 0 } } as Paint;
  const design = () => drawing(rectPath('a', 0, 0, 9, 9, { fill: cyan, effects: [slowEffect(600, 400)] }));
  const { inks } = (await inkPixels(app, design(), { x: 0, y: 0, w: 60, h: 30 }, { scale: 1 }))!;
  expect(inks[4 * 50]).toBe(255);
  const [doc, settings] = [design(), normalizePrintSettings({ mode: 'separations' })];
  const { root } = await buildPrintRoot(app, doc, printPageList(doc, settings), settings);
  const plate = new Image();
  plate.src = root.querySelector('image')!.getAttribute('href')!;
  await plate.decode();
  const context = document.createElement('canvas').getContext('2d')!;
  context.drawImage(plate, 0, 0);
  expect(context.getImageData(200, 100, 1, 1).data[0]).toBeLessThan(50);
});

test('patterns overprint as their objects do, and knock out otherwise', async () => {
  installPatternPaints(app);
  await import('../../paint/patterns/pattern-artwork');
  const ink = (c: number, m: number) => ({ ...solid('#808080'), cmyk: { c, m, y: 0, k: 0 } }) as Paint;
  const fill = patternPaint('p');
  const doc = drawing(
    rectPath('cyan', 0, 0, 60, 30, { fill: ink(100, 0) }),
    rectPath('over', 0, 0, 30, 30, { fill, overprintFill: true }),
    rectPath('out', 30, 0, 30, 30, { fill }),
  );
  const art = { roots: ['t'], nodes: [rectPath('t', 0, 0, 5, 10, { fill: ink(0, 100) })] };
  const patterns = [{ ...PATTERN_DEFAULTS, width: 10, height: 10, id: 'p', art }];
  doc.transact('Pattern', () => doc.updateRoot({ patterns }));
  const { inks } = (await inkPixels(app, doc, { x: 0, y: 0, w: 60, h: 30 }, { scale: 1 }))!;
  const at = (x: number) => [...inks.subarray(4 * (15 * 60 + x)).subarray(0, 2)];
  expect([at(12), at(17), at(42), at(47)]).toEqual([
    [255, 255],
    [255, 0],
    [0, 255],
    [255, 0],
  ]);
});

test('texts in live objects are printed as outlines, too', async () => {
  const appearance = [{ type: 'fill', fill: solid('#e03131') } as const, { type: 'contents' } as const];
  const doc = drawing(words('Live', 20, 40, { appearance }), words('Plain', 20, 80));
  app.textOutlines = textOutlineItems;
  const settings = normalizePrintSettings({ textMode: 'outlines' });
  const { root, warnings } = await buildPrintRoot(app, doc, printPageList(doc, settings), settings);
  expect([root.querySelectorAll('text').length, warnings]).toEqual([0, []]);
});

test('nothing that a document brings runs when it is printed', async () => {
  const attack = ' onload="window.attacked = true"';
  app.own(plug(svgWriterHooks.attrs, () => attack));
  app.own(plug(svgWriterHooks.head, () => '<script>window.attacked = true</script>'));
  const { doc } = app.editor!;
  const settings = normalizePrintSettings({});
  const { root } = await buildPrintRoot(app, doc, printPageList(doc, settings), settings);
  document.body.append(root);
  expect(root.querySelectorAll('path, rect').length).toBeGreaterThan(1);
  expect(root.innerHTML).not.toMatch(/attacked|script/);
  root.remove();
});

test.each([
  ['<a href="javascript:alert(1)"><path/></a>', '<a><path/></a>'],
  ['<a href="https://example.org/"><path/></a>', '<a href="https://example.org/"><path/></a>'],
  ['<a href="page.html"><path/></a>', '<a><path/></a>'],
  ['<a><set attributeName="href" to="javascript:alert(1)"/></a>', '<a/>'],
  ['<foreignObject><iframe xmlns="http://www.w3.org/1999/xhtml"/></foreignObject>', ''],
  ['<image href="data:image/png;base64,AA" onerror="alert(1)"/>', '<image href="data:image/png;base64,AA"/>'],
  ['<use href="#a"/><use href="https://example.org/#a"/>', '<use href="#a"/><use/>'],
  ['<style>body{display:none}</style>', ''],
  ['<g class="menu p1-tq-ff1"/><g class="io-print-root"/>', '<g class="p1-tq-ff1"/><g class=""/>'],
  [
    '<style>.tq-ff1{font-feature-settings:"liga" 0}</style>',
    '<style>.tq-ff1{font-feature-settings:"liga" 0}</style>',
  ],
])('%s becomes harmless', (markup, expected) => {
  const root = parseSafely(`<svg xmlns="http://www.w3.org/2000/svg">${markup}</svg>`);
  const text = new XMLSerializer().serializeToString(root).replace(/^<svg[^>]*?(\/>|>)|<\/svg>$/g, '');
  expect(text).toBe(expected);
});

test('pages stay until the browser has printed them, and the settings are remembered', async () => {
  const print = vi.spyOn(window, 'print').mockImplementation(() => {});
  const done = app.commands.run('file.print');
  const dialog = page.getByRole('dialog');
  await dialog.getByLabelText('Media size').selectOptions('Custom');
  await dialog.getByLabelText('Media width').fill('5in');
  await dialog.getByLabelText('Copies').fill('2');
  await expect.element(dialog.getByText(/^1 page × 2 copies · 792 × 360 pt · 100%$/)).toBeVisible();
  await pressInDialog('Print');
  await expect.poll(() => print.mock.calls.length).toBe(1);
  const pages = () => document.querySelectorAll('.io-print-page').length;
  expect(pages()).toBe(2);
  window.dispatchEvent(new Event('afterprint'));
  expect(await done).toBe(true);
  expect(pages()).toBe(0);
  expect(document.body.className).not.toContain('io-printing');
  expect(app.prefs.get('printSettings')).toMatchObject({ mediaW: 360, copies: 2 });
});

test('page information names the file', async () => {
  const print = vi.spyOn(window, 'print').mockImplementation(() => {});
  app.editor!.file = { kind: 'download', name: 'Tea.tessary' };
  app.prefs.set('printSettings', normalizePrintSettings({ marks: { pageInfo: true } }));
  const done = app.commands.run('file.print');
  await pressInDialog('Print');
  await expect.poll(() => print.mock.calls.length).toBe(1);
  expect(document.querySelector('.io-print-page')!.textContent).toContain('Tea.tessary  Artboard 1');
  window.dispatchEvent(new Event('afterprint'));
  await done;
});

test('settings that give no page say so, and print nothing', async () => {
  const print = vi.spyOn(window, 'print').mockImplementation(() => {});
  const done = app.commands.run('file.print');
  await page.getByLabelText('Artboard range').fill('7');
  await expect.element(page.getByText('Nothing to print with these settings.')).toBeVisible();
  await pressInDialog('Print');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Nothing to print');
  await pressInDialog('Cancel');
  expect(await done).toBeNull();
  expect(print).not.toHaveBeenCalled();
});
