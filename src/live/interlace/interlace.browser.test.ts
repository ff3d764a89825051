/*
 * Tests interlacing in a real browser, from the pointer input to the color of single canvas
 * pixels. Before each test, two overlapping rings are made into a group, which leaves the
 * interlace tool active. Results of clicks are awaited with `vi.waitFor`, because the overlap is
 * computed asynchronously, while loops can be checked at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emptyPicture } from '../../../test/documents/gallery';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createPath } from '../../core/document/create-node';
import { newVirtualId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { registerLiveKind } from '../../core/live/live-kinds';
import { drawLayers } from '../../core/render/draw-node';
import { installInterlace } from './install';
import { type InterlaceNode, isInterlace } from './interlace-records';

const solid = (color: string) => ({ type: 'solid' as const, color });

let hand: Hand;
afterEach(() => hand.close());
beforeEach(async () => {
  const ring = (id: string, x: number, color: string) =>
    createPath(
      ellipseAnchors(x, 100, 100, 100),
      true,
      {},
      { id, fill: null, stroke: solid(color), strokeWidth: 10 },
    );
  // Blue comes after red and so starts in front. The small square far to the right isn't selected
  // and stays out of the group.
  hand = await startHand(
    drawing(ring('red', 100, '#ff0000'), ring('blue', 160, '#0000ff'), rectPath('apart', 400, 100, 9, 9)),
    installInterlace,
  );
  hand.editor.select(['red', 'blue']);
  await hand.app.commands.run('interlace.make');
});
/**
 * Looks the group up on each call, so that a test sees the current node after an edit.
 */
const group = () => [...hand.editor.doc.nodes.values()].find(isInterlace) as InterlaceNode;
const zones = () => group().live.zones.length;
/** The color that the canvas shows, of one pixel. */
function colorAt(x: number, y: number): number[] {
  const { context } = emptyPicture(1);
  // Moves the requested point to (10, 10), the pixel that is read below.
  context.translate(10 - x, 10 - y);
  drawLayers(context, hand.editor.doc, { strict: true });
  return [...context.getImageData(10, 10, 1, 1).data.slice(0, 3)];
}

// Rings of radius 50 around (150, 150) and (210, 150) cross at (180, 110) and (180, 190).
const [ABOVE, BELOW] = [
  [180, 110],
  [180, 190],
] as const;
const [RED, BLUE] = [
  [255, 0, 0],
  [0, 0, 255],
];

test('rings pass over and under each other by clicks, and back', async () => {
  const { app, editor, click, key, steps } = hand;
  expect([app.toolId, editor.topSelection()]).toEqual(['interlace', [group().id]]);
  click(ABOVE);
  await vi.waitFor(() => expect(zones()).toBe(1));
  // Red was the lower ring and is now in front at the upper crossing only; the lower one still
  // shows blue.
  expect([colorAt(...ABOVE), colorAt(...BELOW)]).toEqual([RED, BLUE]);
  // Sends red, now the topmost, to the back. This restores the order red, blue, which is the
  // normal one, so the zone is removed and not stored.
  click(ABOVE, { alt: true });
  await vi.waitFor(() => expect(zones()).toBe(0));
  expect(colorAt(...ABOVE)).toEqual(BLUE);
  // The center of the red ring: 60 from the center of the blue one, whose stroke covers distances
  // from 45 to 55, so the point is on neither stroke.
  click([150, 150]);
  await vi.waitFor(() => expect(document.body.textContent).toContain('where two objects overlap'));
  // The click that missed adds no step.
  expect(steps()).toEqual(['Make Interlace', 'Interlace', 'Interlace']);

  // A loop takes what reaches into it.
  hand.drag([
    [165, 175],
    [195, 175],
    [195, 205],
    [180, 208],
    [165, 205],
    [165, 176],
  ]);
  expect([colorAt(...ABOVE), colorAt(...BELOW)]).toEqual([BLUE, RED]);
  const { node } = editor.doc.cloneSubtree(group().id);
  // The copy has new ids, so the zone's order matches its reversed children only if the ids were
  // replaced in the zones too.
  expect(isInterlace(node) && node.live.zones[0].order).toEqual([...node.children!].reverse());
  key('Enter');
  expect([app.toolId, editor.topSelection()]).toEqual(['selection', [group().id]]);
  await app.commands.run('interlace.edit');
  hand.press([500, 300]);
  // A cancelled press beside the group keeps the tool; only the completed click below leaves it.
  app.tool!.cancel();
  expect(app.toolId).toBe('interlace');
  click([500, 300]);
  expect(app.toolId).toBe('selection');
  await app.commands.run('interlace.release');
  expect([app.toolId, editor.topSelection()]).toEqual(['selection', ['red', 'blue']]);
});

test('objects overlap where they are drawn, not where the path is that they are made of', async () => {
  // Draws a ring as a disc filled with its stroke color. The generated node gets an empty name, so
  // it doesn't match the test for 'disc' again.
  registerLiveKind('drawnAsDisc', {
    test: ({ name }) => name === 'disc',
    generate: (_, node) => ({
      items: [{ ...node, id: newVirtualId(node.id), name: '', fill: node.stroke } as Node],
    }),
  });
  const { app, editor, click } = hand;
  editor.doc.transact('Discs', () =>
    editor.doc.updateAll(new Map(group().children.map(id => [id, { name: 'disc' }]))),
  );
  editor.select([group().id]);
  app.setTool('interlace');
  // This point is 30 from both centers: inside both discs, but well away from the strokes at about
  // 50. It counts as an overlap only if the generated artwork is used.
  click([180, 150]);
  await vi.waitFor(() => expect(zones()).toBe(1));
  expect(colorAt(180, 150)).toEqual(RED);
});
