import { expect, test } from 'vitest';
import { BLACK, box, group, HEIGHT, WIDTH, words } from '../../../../test/documents/parts';
import { drawing, type NestedNodes } from '../../../../test/fixtures/drawing';
import { drawPdf } from '../../../../test/fixtures/pdf-renderer';
import { deepEqual } from '../../../base/equal';
import type { Node, Swatch } from '../../../core/document/node';
import type { SolidPaint } from '../../../core/document/paint-types';
import { Preferences } from '../../../core/document/preferences';
import { makeInstance, SYMBOLS_NODE_ID, type SymbolsNode } from '../../../core/document/symbol-records';
import { IDENTITY_MATRIX } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { registerRasterEffect } from '../../../core/render/raster-effects';
import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import { PdfName, PdfRef, PdfStream } from '../../../engines/pdf/objects/values';
import { plateViews } from '../../../output/pdf/plate-views';
import { installFreeformGradients } from '../../../paint/freeform/install-freeform-gradients';
import { registerSymbolKinds, symbolArtwork } from '../../../symbols/symbol-kinds';
import type { PdfWriterOptions } from './pdf-writer-options';
import { writePdfDocument } from './write-pdf-document';

const ORANGE = { type: 'solid', color: '#ff6600' } as const;
const INK: SolidPaint = { ...ORANGE, swatchId: 'ink' };
const TINT: SolidPaint = { type: 'solid', color: '#ffb380', swatchId: 'ink', tint: 0.5 };
const GRAY = PdfName.get('DeviceGray');

const PRESS: PdfWriterOptions = {
  colorSpace: 'cmyk',
  plainBlack: true,
  compress: false,
  spots: new Map([['ink', { name: 'Orange', color: '#ff6600' }]]),
  plates: (view, press) => plateViews({ prefs: new Preferences(null) }, view, press, true),
};
const FLAT: PdfWriterOptions = { ...PRESS, pdfx: 'x1a', flatten: { balance: 75, ppi: 72 } };

async function written(options: PdfWriterOptions, entry: Node | NestedNodes) {
  const doc = drawing(entry);
  const swatches: Swatch[] = [{ id: 'ink', name: 'Orange', spot: true, global: true, paint: ORANGE }];
  doc.transact('Inks', () => doc.updateRoot({ colorMode: 'CMYK', swatches }));
  return (await writePdfDocument(doc, [{ x: 0, y: 0, w: WIDTH, h: HEIGHT }], options)).bytes;
}

/** Returns the inks of the only picture on a page in percent, at these shares of its width. */
async function inksOf(options: PdfWriterOptions, places: number[], entry: Node | NestedNodes) {
  const file = new PdfDocument(await written(options, entry));
  const streams = [...file.entries.keys()].map(num => file.fetch(new PdfRef(num, 0)));
  const [picture, ...others] = streams.filter(
    (value): value is PdfStream =>
      value instanceof PdfStream && !!value.dict.get('Width') && value.dict.get('ColorSpace') !== GRAY,
  );
  const { dict, decoded } = picture;
  // Shadows and their objects are written one after the other.
  expect(others.filter(other => !deepEqual(other.decoded, decoded))).toEqual([]);
  const [, named] = dict.array('ColorSpace') ?? [];
  const names = (Array.isArray(named) ? named : [named]).map(name => (name as PdfName).name);
  const middle = Math.floor(dict.num('Height') / 2) * dict.num('Width');
  return places.map(place => {
    const at = names.length * (middle + Math.floor(place * dict.num('Width')));
    return Object.fromEntries(names.map((name, i) => [name, Math.round(decoded[at + i] / 2.55)]));
  });
}

const NO_INK = { Cyan: 0, Magenta: 0, Yellow: 0, Black: 0, Orange: 0 };
const BLUR = [{ type: 'blur', radius: 2 }];
const outlined = { fill: TINT, stroke: INK, strokeWidth: 10, effects: BLUR };

test.each([
  ['PDF/X-4', PRESS],
  ['flattened', FLAT],
])('blurred artwork keeps the inks of its paints: %s', async (_, options) => {
  expect(await inksOf(options, [0.5], box(20, 20, 60, 60, outlined))).toEqual([{ ...NO_INK, Orange: 50 }]);
  const parts = [box(20, 20, 40, 60, { fill: INK }), box(80, 20, 40, 60, { fill: BLACK })];
  expect(await inksOf(options, [0.25, 0.75], group({ effects: BLUR }, ...parts))).toEqual([
    { ...NO_INK, Orange: 100 },
    { ...NO_INK, Black: 100 },
  ]);
});

test('a shadow within blurred artwork is printed with it, and leaves the inks beneath', async () => {
  const shadow = { type: 'dropShadow', x: 50, y: 0, blur: 1, opacity: 1, color: '#000000', mode: 'multiply' };
  const casting = group({ effects: BLUR }, box(20, 20, 40, 60, { fill: BLACK, effects: [shadow] }));
  const ground = box(0, 0, 180, 120, { fill: INK });
  expect(await inksOf(PRESS, [0.25, 0.75], group({}, ground, casting))).toEqual([
    { ...NO_INK, Black: 100 },
    { ...NO_INK, Black: 100, Orange: 100 },
  ]);
});

test('blurred artwork that overprints leaves the inks beneath it', async () => {
  const over = { fill: TINT, overprintFill: true, effects: BLUR };
  registerSymbolKinds();
  await symbolArtwork();
  const store: SymbolsNode = { id: SYMBOLS_NODE_ID, type: 'symbols', name: '', children: [], editing: [] };
  const symbolDef = { kind: 'dynamic', reg: { x: 0, y: 0 }, slice9: null, pixelAlign: false } as const;
  const shown = group({ id: 'sign', symbolDef }, box(20, 20, 60, 60, { ...over, effects: [] }));
  const instance = makeInstance('sign', [1, 0, 0, 1, 0, 0], { effects: BLUR });
  const ground = box(0, 0, 100, 100, { fill: BLACK });
  for (const art of [[box(20, 20, 60, 60, over)], [instance]])
    expect(await inksOf(PRESS, [0.5], group({}, [store, shown], ground, ...art))).toEqual([
      { ...NO_INK, Black: 100, Orange: 50 },
    ]);
});

test('an object that overprints isn’t mixed with its own shadow, of which it shows the same ink where it is transparent', async () => {
  const shadow = { type: 'dropShadow', x: 0, y: 0, blur: 0, opacity: 1, color: '#ff0000', mode: 'multiply' };
  const yellow = { ...ORANGE, color: '#ffff00', cmyk: { c: 0, m: 0, y: 100, k: 0 } };
  const veil = { fill: yellow, overprintFill: true, opacity: 0.5, effects: [{ ...shadow, x: 30 }] };
  const [within, beside] = await inksOf(PRESS, [0.5, 0.9], box(20, 20, 60, 60, veil));
  expect([within.Magenta, within.Yellow, beside.Magenta]).toEqual([0, 50, 50]);
  // A shadow with a normal blend mode leaves the inks beneath its object.
  const black = { fill: BLACK, overprintFill: true, effects: [{ ...shadow, x: 30, mode: 'normal' }] };
  const ground = box(0, 0, 180, 120, { fill: INK });
  const [under, around] = await inksOf(PRESS, [0.4, 0.9], group({}, ground, box(20, 20, 60, 60, black)));
  expect([under.Orange, around.Orange]).toEqual([100, 0]);
});

test('a white shadow of an object that overprints leaves no ink', async () => {
  const shadow = { type: 'dropShadow', x: 30, y: 0, blur: 0, opacity: 1, color: '#ffffff', mode: 'multiply' };
  const black = { fill: BLACK, overprintFill: true, effects: [shadow] };
  expect(await inksOf(PRESS, [0.9], box(20, 20, 60, 60, black))).toEqual([{ None: 0 }]);
});

test('freeform gradients keep their spot inks', async () => {
  installFreeformGradients({ own() {} });
  const points = [INK, TINT].map((color, x) => ({ ...color, x, y: 0.5, spread: 0.3 }));
  const fill = { type: 'freeform', mode: 'points', points } as const;
  for (const options of [PRESS, FLAT])
    expect(await inksOf(options, [0.1, 0.9], box(20, 20, 60, 60, { fill }))).toEqual([
      { ...NO_INK, Orange: 100 },
      { ...NO_INK, Orange: 50 },
    ]);
});

test('what glows around and within keeps the inks of its paints', async () => {
  const effects = [
    { type: 'outerGlow', blur: 2, mode: 'screen' },
    { type: 'innerGlow', blur: 2, mode: 'screen' },
  ];
  const glowing = box(20, 20, 60, 60, { fill: INK, effects });
  expect(await inksOf(PRESS, [0.5], glowing)).toEqual([{ ...NO_INK, Orange: 100 }]);
});

test('filtered artwork keeps its spot inks', async () => {
  registerRasterEffect('filtered', () => null);
  const filtered = { fill: INK, overprintFill: true, effects: [{ type: 'filtered' }] };
  expect(await inksOf(PRESS, [0.5], box(20, 20, 60, 60, filtered))).toEqual([{ ...NO_INK, Orange: 100 }]);
  const outlined = { ...filtered, stroke: BLACK, strokeWidth: 4, overprintStroke: true };
  expect(await inksOf(PRESS, [0.5], box(20, 20, 60, 60, outlined))).toEqual([{ ...NO_INK, Orange: 100 }]);
});

test('effects within what overprints leave the inks beneath it', async () => {
  const ground = box(0, 0, 100, 100, { fill: BLACK });
  const parts = [
    box(20, 20, 30, 60, { fill: INK, overprintFill: true }),
    box(50, 20, 30, 60, { fill: TINT }),
  ];
  const faded = group({ effects: [{ type: 'feather', radius: 1 }] }, ...parts);
  expect(await inksOf(PRESS, [0.25, 0.75], group({}, ground, faded))).toEqual([
    { ...NO_INK, Black: 100, Orange: 100 },
    { ...NO_INK, Orange: 50 },
  ]);
  const shade = { type: 'innerGlow', blur: 2, color: '#000000', mode: 'multiply' };
  const shaded = box(20, 20, 60, 60, { fill: INK, overprintFill: true, effects: [shade] });
  expect(await inksOf(PRESS, [0.5], group({}, ground, shaded))).toEqual([
    { ...NO_INK, Black: 100, Orange: 100 },
  ]);
  const art = box(0, 0, 100, 100, { id: 'half', fill: { type: 'solid', color: '#808080' } });
  const opacityMask = {
    art: { root: art.id, nodes: [art] },
    transform: [...IDENTITY_MATRIX] as Matrix,
    clip: true,
  };
  const masked = { ...box(20, 20, 60, 60, { fill: INK, effects: [{ ...shade, blur: 30 }] }), opacityMask };
  const cyan = { ...ground, fill: { ...ORANGE, cmyk: { c: 100, m: 0, y: 0, k: 0 } } } as Node;
  // The edge of a masked object blends with the ink beneath it.
  const [{ Cyan }] = await inksOf(PRESS, [0], group({}, cyan, masked));
  expect(Cyan).toBeGreaterThan(0);
  const inPart = box(20, 20, 60, 60, { ...outlined, strokeWidth: 24, overprintStroke: true });
  expect(await inksOf(PRESS, [0.08, 0.25], group({}, ground, inPart))).toEqual([
    { ...NO_INK, Black: 100, Orange: 100 },
    { ...NO_INK, Orange: 50 },
  ]);
  // The fill doesn't have the ink of the stroke, and leaves it, too.
  const over = { ...inPart, fill: BLACK, overprintFill: true } as Node;
  const orange = box(0, 0, 100, 100, { fill: INK });
  expect(await inksOf(PRESS, [0.25], group({}, orange, over))).toEqual([
    { ...NO_INK, Black: 100, Orange: 100 },
  ]);
});

test('half transparent ink that overprints leaves others in a knockout group', async () => {
  const veil = box(20, 20, 60, 60, { fill: BLACK, overprintFill: true, opacity: 0.5 });
  const knockout = group({ knockout: true }, box(20, 20, 60, 60, { fill: INK }), veil);
  expect(await inksOf(PRESS, [0.5], knockout)).toEqual([{ ...NO_INK, Black: 50, Orange: 100 }]);
});

test('what lies beside a multiplying group is whole where a picture in the group overlaps it', async () => {
  const shade = { type: 'innerGlow', blur: 2, color: '#000000', mode: 'multiply' };
  const shaded = { fill: BLACK, overprintFill: true, effects: [shade] };
  const parts = [box(0, 0, 180, 120, { fill: INK }), box(10, 20, 80, 60, shaded)];
  const veil = group({ blendMode: 'multiply' }, box(70, 20, 60, 60, shaded));
  const page = await drawPdf(await written(PRESS, group({}, ...parts, veil)), 1);
  expect(page.data[4 * (30 + 50 * page.width)]).toBeLessThan(80);
});

test('converted colors multiply with the inks beneath them in flattened pictures, too', async () => {
  const cyan: SolidPaint = { type: 'solid', color: '#33ffff', cmyk: { c: 80, m: 0, y: 0, k: 0 } };
  const over = { fill: { type: 'solid', color: '#40ffff' }, blendMode: 'multiply' } as const;
  const parts = [box(20, 20, 60, 60, { fill: cyan }), box(110, 20, 10, 60, { fill: INK })];
  const [both, alone] = await inksOf(FLAT, [0.25, 0.6], group({}, ...parts, box(50, 20, 70, 60, over)));
  expect([both.Cyan, alone.Cyan]).toEqual([95, 75]);
});

test('black shadows multiply with converted colors beneath them in flattened pictures, too', async () => {
  const effects = [
    { type: 'dropShadow', x: 40, y: 0, blur: 0, opacity: 0.6, color: '#000000', mode: 'multiply' },
  ];
  const gray = { fill: { type: 'solid', color: '#808080' } } as const;
  const parts = [
    box(20, 20, 100, 60, gray),
    box(90, 20, 10, 60, { fill: INK }),
    box(20, 20, 40, 60, { ...gray, effects }),
  ];
  expect(await inksOf(FLAT, [0.7, 0.95], group({}, ...parts))).toEqual([
    { ...NO_INK, Black: 80 },
    { ...NO_INK, Black: 60, Orange: 100 },
  ]);
});

test('light within black is as yellow in a file of inks as on the canvas, in a group, too', async () => {
  const glow = { type: 'innerGlow', color: '#ffff00', mode: 'screen', blur: 2, opacity: 1, source: 'center' };
  const black = box(20, 20, 60, 60, { fill: BLACK });
  for (const lit of [{ ...black, effects: [glow] } as Node, group({ effects: [glow] }, black)]) {
    const { data, width } = await drawPdf(await written(PRESS, lit), 1);
    const [red, green, blue] = data.subarray(4 * (50 + 50 * width));
    expect([red > 200, green > 200, blue < 100]).toEqual([true, true, true]);
  }
});

test('a half transparent group fades a knockout group in it only once', async () => {
  const veil = box(20, 20, 60, 60, { fill: BLACK, overprintFill: true, opacity: 0.5 });
  const knockout = group({ knockout: true }, box(20, 20, 60, 60, { fill: INK }), veil);
  expect(await inksOf(PRESS, [0.5], group({ opacity: 0.4 }, knockout))).toEqual([
    { ...NO_INK, Black: 20, Orange: 40 },
  ]);
});

test('what letters clip leaves the inks that it overprints, also where its members blend', async () => {
  const over = box(0, 0, 100, 100, { fill: INK, overprintFill: true });
  const shade = box(0, 0, 10, 10, { fill: INK, blendMode: 'multiply' });
  const letters = words('I', 10, 90, {}, { fontSize: 100, fontWeight: 700 });
  const clipped = group({ clip: true }, over, shade, letters);
  const { data, width } = await drawPdf(
    await written(PRESS, group({}, box(0, 0, 100, 100, { fill: BLACK }), clipped)),
    1,
  );
  // The whole row stays black, since the ink in the letter overprints.
  const row = Array.from({ length: 90 }, (_, x) => data[4 * (60 * width + x)]);
  expect(Math.max(...row)).toBeLessThan(80);
});
