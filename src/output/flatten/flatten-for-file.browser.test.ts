import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp } from '../../../test/fixtures/open-app';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import { addSwatch } from '../../engines/paint/swatches';
import { installIO } from '../../io/install';
import type { App } from '../../shell/app/app';
import { installOutputCommands } from '../output-commands';
import { renderPdf } from '../pdf/render-pdf';
import { installOutputPresets } from '../presets/install';
import { flattenForFile } from './flatten-for-file';

let app: App;
beforeEach(async () => {
  app = await openApp(each => {
    installIO(each);
    installOutputCommands(each);
    installOutputPresets(each);
  });
});
afterEach(() => app.destroy());

const ink = (c: number, m: number, y: number, k: number): SolidPaint => ({
  type: 'solid',
  color: k === 100 ? '#000000' : '#00a0e0',
  mode: 'cmyk',
  cmyk: { c, m, y, k },
});
const FOIL = { type: 'solid', color: '#d4af37', swatchId: 'foil' } as const;
const square = (id: string, x: number, fill: SolidPaint, more = {}) =>
  rectPath(id, x, 0, 20, 20, { fill, ...more });

function forPress(...nodes: Parameters<typeof drawing>): Document {
  const doc = drawing(...nodes);
  doc.transact('Press', () => {
    doc.updateRoot({ colorMode: 'CMYK' });
    addSwatch(doc, { id: 'foil', name: 'Foil', paint: { type: 'solid', color: '#d4af37' }, spot: true });
  });
  return doc;
}

/** Returns the paints of the covering shapes and the ids of the objects that stay visible. */
async function covered(doc: Document, letters: Pick<App, 'textOutlines'> = {}) {
  const { doc: flat } = await flattenForFile(letters, doc, null, { balance: 75 }, { isCmyk: true });
  const shown = flat.leaves().filter(({ hidden }) => !hidden);
  return {
    paints: shown.flatMap(({ id, fill }) => (doc.has(id) ? [] : (fill as SolidPaint))),
    stays: shown.flatMap(({ id }) => (doc.has(id) ? id : [])),
  };
}

test('shapes cover what is seen through others in its inks, and all else stays', async () => {
  const half = { opacity: 0.5 };
  const black = await covered(forPress(square('a', 0, ink(0, 0, 0, 100), { opacity: 0.4 })));
  expect(black).toMatchObject({ stays: [], paints: [{ cmyk: { c: 0, m: 0, y: 0, k: expect.closeTo(40) } }] });
  const white = { type: 'solid', color: '#ffffff' } as const;
  const foil = await covered(forPress(square('a', 0, FOIL), square('glass', 0, white, half)));
  expect(foil).toMatchObject({ stays: ['a'], paints: [{ swatchId: 'foil', tint: expect.closeTo(0.5) }] });
  // Overprinting black keeps the cyan below, even under a translucent object.
  const over = square('k', 0, ink(0, 0, 0, 100), { overprintFill: true });
  const printed = await covered(
    forPress(square('a', 0, ink(100, 0, 0, 0)), over, square('v', 0, white, half)),
  );
  expect(printed.paints).toMatchObject([{ cmyk: { c: expect.closeTo(50), k: expect.closeTo(50) } }]);
  // A mixture of two plates has no single color, so it must be rasterized.
  const mixed = await covered(forPress(square('a', 0, ink(100, 0, 0, 0)), square('f', 0, FOIL, half)));
  expect(mixed).toEqual({ stays: ['a', 'f'], paints: [] });
});

test('what is covered by shapes can still be clicked on', async () => {
  const doc = forPress(square('a', 0, ink(0, 0, 0, 100), { opacity: 0.4, url: 'https://example.org' }));
  const { doc: flat } = await flattenForFile({}, doc, null, { balance: 75 }, { isCmyk: true });
  const linked = flat.leaves().filter(node => !node.hidden && 'url' in node);
  expect(linked.map(node => geometricBounds(flat, node))).toEqual([{ x: 0, y: 0, w: 20, h: 20 }]);
});

test('words beneath something transparent stay words', async () => {
  const text = createText('HHH', 0, 30, { id: 'text', fill: ink(0, 0, 0, 100) });
  const veil = rectPath('veil', 0, 0, 15, 60, { fill: ink(0, 0, 100, 0), opacity: 0.5 });
  const contours = [{ anchors: roundedRectAnchors(5, 10, 30, 20), closed: true }];
  const textOutlines = async ({ fill }: TextNode) => [
    { contours, fill, stroke: null, strokeWidth: 0, index: 0 },
  ];
  const { paints, stays } = await covered(forPress(text, veil), { textOutlines });
  expect(stays).toEqual(['text']);
  expect(paints.map(({ cmyk }) => Math.round(cmyk!.k)).sort()).toEqual([0, 50]);
});

test('pictures in a PDF/X-1a file have spot inks, and the file conforms', async () => {
  const doc = forPress(square('a', 0, ink(100, 0, 0, 0)), square('f', 10, FOIL, { opacity: 0.5 }));
  const notify = vi.spyOn(app, 'notify');
  const values = { standard: 'x1a', compressArt: false, useDocBleed: false } as const;
  const file = await renderPdf(app, app.addDocument(doc), { rect: { x: 0, y: 0, w: 40, h: 20 } }, values);
  const text = new TextDecoder('latin1').decode(await file.arrayBuffer());
  expect(text).toContain('[/DeviceN [/Cyan /Magenta /Yellow /Black /Foil] /DeviceCMYK');
  expect(notify).not.toHaveBeenCalled();
});

test('process inks that stand in for a varnish come on top of others in PDF files', async () => {
  const varnish = square('f', 0, FOIL, { overprintFill: true });
  const editor = app.addDocument(forPress(square('a', 0, ink(0, 0, 60, 0)), varnish));
  const values = {
    standard: 'x4',
    compat: '1.6',
    compressArt: false,
    useDocBleed: false,
    spotsToProcess: true,
  };
  const file = await renderPdf(app, editor, { rect: { x: 0, y: 0, w: 40, h: 20 } }, values);
  expect(await file.text()).toContain('/BM /Multiply');
  expect(editor.doc.get('f')).toMatchObject({ overprintFill: true });
});
