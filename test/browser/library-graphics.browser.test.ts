/*
 * Takes artwork, colors and styles out of one document as library items and applies them to
 * another, then checks how the result looks, what came along and how it is undone. Items go
 * through JSON and normalizeLibrary on the way, as they would through a file. The last test feeds
 * in broken items by hand. The tests share one app, so each closes the documents it added.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { patternPaint } from '../../src/engines/paint/pattern-definitions';
import { addSwatch, swatchesOf } from '../../src/engines/paint/swatches';
import { TextEngineHooks } from '../../src/engines/type/layout/hooks';
import { applyLibraryItem } from '../../src/libraries/apply-item';
import { captureLibraryItems } from '../../src/libraries/capture-items';
import { type LibraryItem, type NewLibraryItem, normalizeLibrary } from '../../src/libraries/library';
import { renderRegion } from '../../src/raster/render-region';
import type { App } from '../../src/shell/app/app';
import { canvasPixels, galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { drawing, rectPath } from '../fixtures/drawing';
import { openApp } from '../fixtures/open-app';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

let app: App;
/** How the program sets text that flows through frames and around objects; the gallery has ways of its own. */
let flow: Pick<typeof TextEngineHooks, 'story' | 'wraps'>;

beforeAll(async () => {
  app = await openApp(installFeatures);
  // Read before the first gallery document is made, so these are the hooks that the installed
  // features left in place. The gallery tests put them back before their artwork goes through the
  // library.
  const { story, wraps } = TextEngineHooks;
  flow = { story, wraps };
});
afterAll(() => app.destroy());

/** The selection as another window reads it from the file of a library. */
function stored(...kinds: Parameters<typeof captureLibraryItems>[1]): LibraryItem[] {
  // The trip through JSON cuts every reference to the source document and loses what JSON can't
  // hold, so an item that leans on either shows up as a difference.
  const items = captureLibraryItems(app, kinds);
  return [...normalizeLibrary(JSON.parse(JSON.stringify({ items })))!.items];
}

test.each(gallery)('%s looks the same when it comes from a library', async (_, nodes) => {
  const doc = await galleryDocument(nodes());
  await artworkSettled(doc);
  const expected = canvasPixels(doc);
  // The order matters: the expected pixels above are drawn with the gallery's own text hooks,
  // while capturing and placing below run with those of the program.
  Object.assign(TextEngineHooks, flow);
  const source = app.addDocument(doc);
  source.select(doc.get('layer')!.children!);
  const [graphic] = stored('graphic');
  const { x, y, w, h } = graphic.data.bounds as Record<'x' | 'y' | 'w' | 'h', number>;
  // The source is gone before the item is applied, so the graphic has to bring along what it
  // needs.
  await app.closeDocument(source, { force: true });

  const target = app.addDocument(drawing());
  // The point given is the middle of the captured bounds, which puts the artwork back where it
  // was. Bounds with x 10 and w 40 give x 30, for example. Any shift would show in the pixel
  // comparison.
  await applyLibraryItem(app, graphic, { point: { x: x + w / 2, y: y + h / 2 } });
  expect(target.doc.undoStack.map(({ label }) => label)).toEqual(['Place Library Graphic']);
  const rect = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  const picture = await renderRegion(target.doc, rect, { scale: SCALE, background: '#ffffff' });
  const pixels = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height);
  await app.closeDocument(target, { force: true });
  expect(unlikePixels(expected, pixels)).toBeLessThan(0.005);
});

test('colors and styles bring their inks, patterns and brushes along', async () => {
  const doc = await galleryDocument([rectPath('a', 0, 0, 90, 90)]);
  const ink = { type: 'solid', color: '#cc0033' } as const;
  // The transaction hands back the id of the new swatch, which the stroke below refers to.
  const swatchId = doc.transact('', () => addSwatch(doc, { name: 'Brand Red', paint: ink, spot: true }));
  const brush = { id: 'own-brush', name: 'Own', type: 'calligraphic', size: 9, angle: 30, roundness: 20 };
  const stroke = { ...ink, swatchId };
  doc.transact('', () => {
    doc.updateRoot({ brushes: [brush] } as never);
    doc.update('a', { fill: patternPaint('patlib-checks'), stroke, strokeWidth: 3, brush: { id: brush.id } });
  });
  const source = app.addDocument(doc);
  source.select(['a']);
  // Items come in the order of the kinds asked for. The solid stroke is stored as a color, and the
  // pattern fill under the kind gradient.
  const [red, checks, style] = stored('stroke', 'fill', 'graphicStyle');
  expect([red, checks, style].map(({ kind, name }) => `${kind}: ${name}`)).toEqual([
    'color: #CC0033',
    'gradient: Gradient',
    'graphicStyle: Graphic Style',
  ]);
  await app.closeDocument(source, { force: true });

  const target = app.addDocument(drawing(rectPath('b', 0, 0, 50, 50), rectPath('c', 90, 0, 50, 50)));
  const { root } = target.doc;
  target.select(['b']);
  await applyLibraryItem(app, red);
  // Looked up by name, because the swatch may have another id in this document. The fill of b and
  // later the stroke of c must refer to the id found here.
  const taken = swatchesOf(target.doc).find(({ name }) => name === 'Brand Red')!;
  expect(taken).toMatchObject({ spot: true, paint: ink });
  expect(target.doc.get('b')!.fill).toMatchObject({ color: '#cc0033', swatchId: taken.id });
  await applyLibraryItem(app, checks);
  // Matching an array also compares its length, so exactly one pattern was added, and it is the
  // one that the fill of b uses.
  expect(target.doc.root.patterns).toMatchObject([{ id: (target.doc.get('b')!.fill as { id: string }).id }]);
  target.select(['c']);
  await applyLibraryItem(app, style);
  expect(target.doc.get('c')).toMatchObject({ brush: { id: 'own-brush' }, stroke: { swatchId: taken.id } });
  expect(target.doc.root.brushes?.find(({ id }) => id === 'own-brush')).toMatchObject({ name: 'Own' });
  // Three items were applied, and each made a single undo step, including the swatches, patterns
  // and brushes it brought along. Undoing them must therefore leave a root equal to the one at the
  // start.
  expect(target.doc.undoStack).toHaveLength(3);
  while (target.doc.undo());
  expect(target.doc.root).toEqual(root);
  await app.closeDocument(target, { force: true });
});

// The nodes break the rules of a tree: a and b contain each other, a lists b twice, c has two
// parents, and d is a path without any geometry.
test('artwork of strangers is mended, and lands where it can be seen', async () => {
  const group = (id: string, ...children: string[]) => ({ id, type: 'group', name: id, children });
  const nodes = [
    group('a', 'b', 'b', 'c'),
    group('b', 'a', 'c', 'd'),
    rectPath('c', 0, 0, 9, 9),
    { id: 'd', type: 'path' },
  ];
  const item = (data: object): LibraryItem => {
    const given: NewLibraryItem = { kind: 'graphic', data: { ...data } };
    return normalizeLibrary({ items: [given] })!.items[0];
  };
  const editor = app.addDocument(drawing());
  const { doc } = editor;
  // None of these three entries can be used: the first names a root that is not among its nodes,
  // the second has no nodes, and the third is a number. Nothing is placed, and the answer is
  // false.
  expect(await applyLibraryItem(app, item({ items: [{ root: 'x', nodes }, { root: 'a' }, 5] }))).toBe(false);
  const subtree = { root: 'a', nodes };
  // Malformed bounds, assets and swatches don't keep a usable subtree from being placed.
  expect(
    await applyLibraryItem(app, item({ items: [subtree], bounds: 'none', assets: 7, swatches: {} })),
  ).toBe(true);
  // Of the cycle, the repeated children and the empty path, one leaf is left.
  expect(doc.leaves()).toHaveLength(1);

  doc.transact('', () => doc.update('layer', { locked: true }));
  await expect(applyLibraryItem(app, item({ items: [subtree] }))).rejects.toThrow(
    'All layers are locked or hidden.',
  );
  // The rejected placement left nothing behind in the document.
  expect(doc.leaves()).toHaveLength(1);
  await app.closeDocument(editor, { force: true });
});
