/*
 * Checks mockups from end to end: the rendered tones of lit art, corner drags, opening and closing
 * the art, and surface detection. Each test calls start, which paints a photo, places art on it
 * and runs the real make command. The tone tests then read single pixels of rendered regions, and
 * the others compare corners, selection and step names.
 */
import { afterEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { blobToDataUrl } from '../../base/image-bytes';
import { createImage } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import type { Matrix } from '../../core/geometry/types';
import { bakeDocument } from '../../io/baked-document';
import { renderRegion } from '../../raster/render-region';
import { setEditingContents } from '../envelope/envelope-operations';
import { installEnvelopes } from '../envelope/install';
import { installMockups } from './install';
import { setMockupQuad } from './mockup-operations';
import { isEditingMockupArt, isMockup, mockupParts, mockupQuad } from './mockup-records';
import { detectSurface } from './surface/detect-surface';

/**
 * Assigned by start and closed after each test, so a test has to call start first.
 */
let hand: Hand;
afterEach(() => hand.close());

/** Its box reaches far into the dark around the sign. */
const QUAD = [
  { x: 110, y: 90 },
  { x: 290, y: 100 },
  { x: 230, y: 290 },
  { x: 150, y: 190 },
];

/** A sign that is bright on the left and dark on the right, and gray art on it. */
async function start(transform: Matrix = [1, 0, 0, 1, 0, 0]) {
  const context = new OffscreenCanvas(400, 300).getContext('2d')!;
  context.fillStyle = '#333';
  context.fillRect(0, 0, 400, 300);
  const light = context.createLinearGradient(100, 0, 300, 0);
  light.addColorStop(0, '#eee');
  light.addColorStop(1, '#aaa');
  context.fillStyle = light;
  // The sign spans x 100 to 300 and y 80 to 200. The detection test expects these edges.
  context.fillRect(100, 80, 200, 120);
  const doc = drawing(
    createImage('photo', 400, 300, transform, { id: 'photo' }),
    rectPath('art', 150, 110, 100, 60, { fill: { type: 'solid', color: '#808080' } }),
  );
  const data = await blobToDataUrl(await context.canvas.convertToBlob());
  doc.assets.set('photo', { data, mime: 'image/png' });
  hand = await startHand(doc, app => {
    // Envelopes are needed too, because the art inside a mockup is an envelope.
    installEnvelopes(app);
    installMockups(app);
  });
  hand.app.setTool('selection');
  hand.editor.select(['photo', 'art']);
  await hand.app.commands.run('mockup.make');
  // The mockup is looked up anew on each call, so tests see its current record after an edit.
  return { ...hand, doc, mockup: () => [...doc.nodes.values()].find(isMockup)! };
}

test('art keeps its light whatever part of it is drawn', async () => {
  const { doc } = await start();
  const toneAt = async (x: number, w: number, at: number) => {
    const canvas = await renderRegion(doc, { x, y: 120, w, h: 20 });
    // Converts a document position to a pixel of the region: 160 in a region starting at 155 is
    // pixel 5. Row 10 is y 130.
    return canvas.getContext('2d')!.getImageData(at - x, 10, 1, 1).data[0];
  };
  const [left, right] = [await toneAt(100, 200, 160), await toneAt(100, 200, 240)];
  // The art's gray #808080 is 128, so the bright side must lift it and the dark side must lower
  // it.
  expect([left > 128, right < 128]).toEqual([true, true]);
  // Regions only 10 wide must give the same tones, so the light can't depend on how much of the
  // photo is drawn.
  expect([await toneAt(155, 10, 160), await toneAt(235, 10, 240)]).toEqual([left, right]);
});

test('art that exporters make a plain group of keeps its light', async () => {
  const { doc, mockup } = await start();
  doc.transact('Slant', () => setMockupQuad(doc, mockup().id, QUAD));
  const toneIn = async (view: DocumentView) => {
    const canvas = await renderRegion(view as typeof doc, { x: 190, y: 130, w: 10, h: 10 });
    return canvas.getContext('2d')!.getImageData(5, 5, 1, 1).data[0];
  };
  const shown = await toneIn(doc);
  expect(await toneIn(bakeDocument(doc))).toBe(shown);
});

test('art keeps its light when outlines of the whole mockup are bent', async () => {
  const { doc, mockup } = await start();
  const tones = async (view: DocumentView = doc) => {
    const canvas = await renderRegion(view as typeof doc, { x: 100, y: 120, w: 200, h: 20 });
    // The region starts at x 100, so these pixels lie at 160 and 240, well inside the art and away
    // from rounded corners.
    return [60, 140].map(x => canvas.getContext('2d')!.getImageData(x, 10, 1, 1).data[0]);
  };
  const lit = await tones();
  doc.transact('Round', () => doc.update(mockup().id, { effects: [{ type: 'roundCorners', radius: 2 }] }));
  expect([await tones(), await tones(bakeDocument(doc))]).toEqual([lit, lit]);
});

test('a corner is dragged on the canvas, with Shift along a side, and never so that the surface folds', async () => {
  const { drag, steps, doc, mockup } = await start();
  const corner = (k = 2) => {
    const { x, y } = mockupQuad(doc, mockup())![k];
    return [Math.round(x), Math.round(y)];
  };
  // The art covers 150 to 250 by 110 to 170, so this grabs its bottom right corner.
  drag([
    [250, 170],
    [280, 200],
  ]);
  expect(corner()).toEqual([280, 200]);
  drag([
    [280, 200],
    [100, 90],
  ]);
  // Pulling that corner past the top left one would fold the quad. It stays put, and the refused
  // drag adds no step.
  expect([corner(), steps()]).toEqual([
    [280, 200],
    ['Make Mockup', 'Move Mockup Corner'],
  ]);
  drag(
    [
      [250, 110],
      [270, 113],
    ],
    { shift: true },
  );
  // The pointer ends at y 113, but the top side is level and nearer than the right one, so the
  // corner keeps y 110.
  expect(corner(1)).toEqual([270, 110]);
});

test('Escape closes the art that was opened here, and none that a colleague is in', async () => {
  const { app, editor, doc, mockup, steps } = await start();
  const edited = () => isEditingMockupArt(doc, mockup());
  await app.commands.run('mockup.edit');
  expect([edited(), [...editor.selection]]).toEqual([true, ['art']]);
  await app.commands.run('object.exitIsolation');
  expect([edited(), editor.isolation, editor.topSelection()]).toEqual([false, null, [mockup().id]]);
  // Skips the step that start made.
  expect(steps().slice(1)).toEqual(['Edit Mockup Art', 'Finish Editing Mockup Art']);
  const art = mockupParts(doc, mockup()).art!.id;
  // Opens the art directly in the document instead of through the edit command, as a change from
  // elsewhere would.
  doc.transact('From afar', () => setEditingContents(doc, art, true));
  await app.commands.run('object.isolate', { id: mockup().id });
  editor.isolation = null;
  editor.emit('isolation');
  // Leaving isolation must not close art that this editor didn't open.
  expect(edited()).toBe(true);
});

test.each([
  ['as it is', [1, 0, 0, 1, 0, 0]],
  ['on its head', [-1, 0, 0, -1, 400, 280]],
  ['mirrored', [-1, 0, 0, 1, 400, 0]],
] as [string, Matrix][])(
  'art stands upright on the surface of a photo that lies %s',
  async (_, transform) => {
    const { app } = await start(transform);
    const quad = (await detectSurface(app))!;
    // Both flips map the sign onto itself: on its head, x becomes 400 - x and y becomes 280 - y,
    // so 80 and 200 swap. The expected corners therefore stay the same, starting at the top left
    // as seen on the canvas.
    for (const [k, [x, y]] of [
      [100, 80],
      [300, 80],
      [300, 200],
      [100, 200],
    ].entries())
      expect(Math.hypot(quad[k].x - x, quad[k].y - y)).toBeLessThan(6);
  },
);
