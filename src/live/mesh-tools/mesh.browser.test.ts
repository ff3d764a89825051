/*
 * Drives the mesh tools through a running app with simulated clicks, drags, keys and commands,
 * then checks the undo labels, the mesh points and the drawn pixels. `start` opens the app and
 * fills the shared `hand`, which `mesh` and `colors` read, so it has to run first in a test.
 * Unless a test brings its own document, it works on a red square from 100 to 190 on both axes,
 * with blue as the current fill. Point indexes count row by row, so a mesh of 2 by 2 patches has
 * points 0 to 8 with 4 in the middle.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { emptyPicture } from '../../../test/documents/gallery';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { artworkReady } from '../../base/artwork-modules';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { drawLayers } from '../../core/render/draw-node';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { moveSelectionBy } from '../../editing/operations/move-selection';
import { isMesh, type MeshNode } from '../../engines/mesh/mesh-node';
import { expandGradients } from '../../geometry/commands/expand-gradients';
import { installGeometryFeatures } from '../../geometry/install';
import { installBlends } from '../blend/install';
import { installMesh } from './install';
import { meshes } from './mesh-grids';

let hand: Hand;
afterEach(() => hand.close());

const red = { type: 'solid' as const, color: '#ff0000' };

async function start(tool: string, doc = drawing(rectPath('a', 100, 100, 90, 90, { fill: red }))) {
  hand = await startHand(doc, app => {
    installGeometryFeatures(app);
    installBlends(app);
    installMesh(app);
  });
  hand.app.setTool(tool);
  // Blue differs from the red of the path, which shows whether a new point took the current fill
  // or the color that was there.
  hand.editor.setStyle({ fill: { type: 'solid', color: '#0000ff' } });
  return hand;
}

/**
 * Looked up anew on each call, since edits and undo can replace the node. Despite the `!` it gives
 * undefined when no mesh is left, and some tests rely on that.
 */
const mesh = (): MeshNode => [...hand.editor.doc.nodes.values()].find(isMesh)!;
const colors = () => mesh().points.map(({ c }) => c);

/** The color that the canvas has at a document point. */
function pixelAt(doc: Document, x: number, y: number, zoom = 1): number[] {
  const { context } = emptyPicture(4);
  // Moves the wanted point to pixel (10, 10) at any zoom. For x = 130 at zoom 1 the offset is 10 -
  // 130 = -120, and 130 - 120 = 10.
  context.setTransform(zoom, 0, 0, zoom, 10 - x * zoom, 10 - y * zoom);
  drawLayers(context, doc, { strict: true });
  return [...context.getImageData(10, 10, 1, 1).data];
}

test('a click makes a mesh of a filled path, and further ones add lines', async () => {
  const { editor, click, drag, steps, key, press, move } = await start('mesh');
  click([130, 130]);
  expect(steps()).toEqual(['Create Gradient Mesh']);
  expect([mesh().rows, mesh().cols, colors()[4]]).toEqual([2, 2, '#0000ff']);
  expect([...meshes.selectedOf(editor, mesh().id)]).toEqual([4]);
  expect(pixelAt(editor.doc, 130, 130)[2]).toBeGreaterThan(245);

  // On a line only the one across it, with Shift in the color that is there.
  click([160, 130], { shift: true });
  // The click lies on the line at y = 130, so only a column is added. A row now has four points,
  // and the new one in row 1, column 2 is 1 * 4 + 2 = 6.
  expect([mesh().rows, mesh().cols]).toEqual([2, 3]);
  expect(colors()[6]).not.toBe('#0000ff');
  click([160, 130], { alt: true });
  expect(steps().slice(1)).toEqual(['Add Mesh Point', 'Delete Mesh Point']);
  // Deleting the point takes both lines through it, the row line at y = 130 and the column line at
  // x = 160. The column line at x = 130 stays.
  expect([mesh().rows, mesh().cols]).toEqual([1, 2]);

  drag([
    [130, 100],
    [130, 110],
  ]);
  // Point 1 is now the middle of the top edge, at (130, 100) before the drag.
  expect(mesh().points[1]).toMatchObject({ x: 130, y: 110 });
  press([130, 110]);
  move([150, 150]);
  key('Escape');
  expect(mesh().points[1]).toMatchObject({ x: 130, y: 110 });
  // Escape has to end the transaction of the drag as well as put the point back.
  expect(editor.doc.tx).toBeNull();

  // Four steps are undone: create, add, delete and the finished drag. The cancelled drag left
  // none.
  for (let k = 0; k < 4; k++) editor.doc.undo();
  expect(editor.doc.get('a')).toMatchObject({ type: 'path' });
});

test('a click on the copy of a path leaves the path alone', async () => {
  const doc = drawing([
    createGroup([], { id: 'blend', blend: { spacing: 'steps', steps: 1 } }),
    rectPath('a', 0, 0, 40, 40, { fill: red }),
    rectPath('b', 200, 0, 40, 40, { fill: red }),
  ]);
  const { click, steps } = await start('mesh', doc);
  await artworkReady();
  // The single blend step lies halfway between the squares, from x = 100 to 140, so this click
  // hits only a copy. The one at 220 hits path b itself.
  click([120, 20]);
  expect(steps()).toEqual([]);
  click([220, 20]);
  expect(steps()).toEqual(['Create Gradient Mesh']);
});

test('points are selected, moved, colored and removed with the tools for anchors', async () => {
  const { app, editor, click, drag, steps } = await start('mesh');
  click([130, 130]);
  app.setTool('direct-selection');
  editor.clearSelection();
  expect(meshes.selectedOf(editor, mesh().id).size).toBe(0);

  // A patch stands for its corners.
  drag([
    [160, 160],
    [170, 170],
  ]);
  // The drag starts inside the lower right patch, whose corners are listed going around it. All
  // four move by 10, which takes the middle point from 130 to 140.
  expect([...meshes.selectedOf(editor, mesh().id)]).toEqual([4, 5, 8, 7]);
  expect(mesh().points[4]).toMatchObject({ x: 140, y: 140 });
  click([140, 140]);
  expect([...meshes.selectedOf(editor, mesh().id)]).toEqual([4]);
  moveSelectionBy(editor, 10, 0);
  // Only point 4 is still selected, so only its x changes, from 140 to 150. The 200s come from the
  // earlier drag of the patch.
  expect(mesh().points.map(({ x }) => x)).toEqual([100, 130, 190, 100, 150, 200, 100, 140, 200]);
  moveSelectionBy(editor, -10, 0);

  applyStyleToSelection(editor, { fill: { type: 'solid', color: '#00ff00' } });
  applyStyleToSelection(editor, { opacity: 0.5 }, 'Opacity');
  expect(mesh().points[4]).toMatchObject({ c: '#00ff00', a: 0.5 });
  // The opacity went into the alpha of the point, and the mesh keeps its own.
  expect(mesh().opacity).toBe(1);
  expect([commonStyleValue(editor, 'fill'), commonStyleValue(editor, 'opacity')]).toEqual([
    { type: 'solid', color: '#00ff00' },
    0.5,
  ]);
  // The change without a label is recorded as a mesh color, while a label that is given stays.
  expect(steps().slice(-2)).toEqual(['Mesh Color', 'Opacity']);
  // Whoever takes a color back wants to give the same point another one, and not the whole mesh.
  editor.doc.undo();
  editor.doc.undo();
  // Undo also brings back the style that was current before the two changes, and the point stays
  // selected.
  expect(editor.style).toMatchObject({ fill: { color: '#0000ff' }, opacity: 1 });
  expect([...meshes.selectedOf(editor, mesh().id)]).toEqual([4]);

  // A marquee with Shift adds to the points that are selected.
  drag(
    [
      [90, 90],
      [110, 110],
    ],
    { shift: true },
  );
  expect([...meshes.selectedOf(editor, mesh().id)].sort()).toEqual([0, 4]);

  await app.commands.run('edit.clear');
  // The corner lies on no inner line, so only the two lines through point 4 go and a single patch
  // remains.
  expect([mesh().rows, mesh().cols]).toEqual([1, 1]);
  meshes.select(editor, mesh().id, [0]);
  app.setTool('selection');
  // With the selection tool the same command deletes the whole mesh, although one of its points
  // had been selected.
  await app.commands.run('edit.clear');
  expect(mesh()).toBeUndefined();
});

test('the dialog shows the meshes and makes them in one step', async () => {
  const { app, editor, steps } = await start('selection');
  editor.select(['a']);
  // Not awaited yet, because the command only finishes once the dialog is closed with OK below.
  const done = app.commands.run('mesh.create');
  await vi.waitFor(() => expect(mesh()).toMatchObject({ rows: 4, cols: 4 }));
  const [rows] = topDialog()!.querySelectorAll('input');
  rows.value = '6';
  rows.dispatchEvent(new Event('input', { bubbles: true }));
  rows.dispatchEvent(new Event('change', { bubbles: true }));
  await vi.waitFor(() => expect(mesh().rows).toBe(6));
  await pressInDialog('OK');
  expect(await done).toBe(true);
  // The mesh was already in the document while the dialog was open and was remade for six rows,
  // yet only one step may remain.
  expect(steps()).toEqual(['Create Gradient Mesh']);
  expect([...editor.selection]).toEqual([mesh().id]);
  expect(app.prefs.get('meshCreate')).toMatchObject({ rows: 6, cols: 4 });

  await app.commands.run('object.expand');
  await vi.waitFor(() => expect(mesh()).toBeUndefined());
  expect(pixelAt(editor.doc, 145, 145)).toEqual([255, 0, 0, 255]);
});

test('a gradient expands into a mesh below its stroke', async () => {
  // The index serves as the offset, which puts red at 0 and blue at 1.
  const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }));
  const fill = { type: 'linear' as const, angle: 0, stops };
  const stroke = { type: 'solid' as const, color: '#00ff00' };
  const look = { fill, stroke, strokeWidth: 10, opacity: 0.5 };
  const { app, editor } = await start('selection', drawing(rectPath('a', 100, 100, 90, 90, look)));
  // The stroke is 10 wide and covers x from 95 to 105, so the first sample lies on the stroke and
  // the other two on the gradient.
  const before = [100, 122, 166].map(x => pixelAt(editor.doc, x, 145));
  editor.select(['a']);
  await expandGradients(app, 'mesh');
  expect(mesh()).toMatchObject({ rows: 1, cols: 3 });
  const after = [100, 122, 166].map(x => pixelAt(editor.doc, x, 145));
  const unlike = after.flat().map((value, k) => Math.abs(value - before.flat()[k]));
  expect(Math.max(...unlike)).toBeLessThan(4);
});

test('what moved or changed only in part is drawn as if it were new', async () => {
  const { editor, click } = await start('mesh');
  click([130, 130]);
  const picture = (from: Document, dx: number, zoom = 3) => {
    const { canvas, context } = emptyPicture(2);
    // Puts document point (100, 90) at pixel (dx, 0), so changing `dx` shifts the view without
    // touching the mesh.
    context.setTransform(zoom, 0, 0, zoom, dx - 100 * zoom, -90 * zoom);
    drawLayers(context, from, { strict: true });
    return context.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  // Draws once before the edit, so that the later drawings can start from a picture that exists
  // already.
  picture(editor.doc, 0);
  meshes.select(editor, mesh().id, [4]);
  applyStyleToSelection(editor, { fill: { type: 'solid', color: '#ffff00' } });
  // Covers a shift, the same shift again, a shift by a fraction of a pixel, and at 0 a move of the
  // mesh itself.
  for (const dx of [40, 40, -70.5, 0]) {
    // The last time the mesh itself moves.
    if (!dx)
      editor.doc.transact('Move', () => transformNodes(editor.doc, [mesh().id], [1, 0, 0, 1, 7.3, -5]));
    const shown = picture(editor.doc, dx);
    // The same artwork under another id has no picture yet.
    const fresh = drawing({ ...mesh(), id: `fresh${dx}${Math.random()}` });
    const expected = picture(fresh, dx);
    let most = 0;
    // Keeps the largest difference in any channel of any pixel, so one wrong spot is enough to
    // fail.
    for (let k = 0; k < shown.length; k++) most = Math.max(most, Math.abs(shown[k] - expected[k]));
    expect(most, `moved by ${dx}`).toBeLessThan(8);
  }
});
