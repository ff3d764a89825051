import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup } from '../../core/document/create-node';
import { registerLiveKind } from '../../core/live/live-kinds';
import { drawWrapOutlines } from './wrap-outlines';

const WRAP = { offset: 0, invert: false };
let hand: Hand;

registerLiveKind('testSolid', {
  ...{ first: true, bounds: 'source', drawsEffect: 'testTurned' },
  test: ({ effects }) => !!effects?.some(({ type }) => type === 'testTurned'),
  generate: (_, { name }) => {
    const x = Number(name);
    return { items: [rectPath('left', x, 20, 40, 40), rectPath('right', x + 40, 20, 40, 40)] };
  },
});

beforeEach(async () => {
  const solid = rectPath('solid', 0, 0, 9, 9, {
    name: '20',
    textWrap: WRAP,
    effects: [{ type: 'testTurned' }],
  });
  const group = createGroup([], { id: 'group', textWrap: WRAP });
  const members = [
    rectPath('a', 20, 20, 40, 40),
    rectPath('b', 60, 20, 40, 40),
    // No line leads to it from the others.
    rectPath('below', 160, 60, 20, 10),
  ];
  hand = await startHand(drawing(solid, [group, ...members]));
});
afterEach(() => hand.close());

/** The upright lines that are drawn around the selected objects, by their places. */
function uprightLines(): number[] {
  // The canvas may have become another size since the last look.
  hand.editor.view.set({ zoom: 1, panX: 0, panY: 0 });
  const context = new OffscreenCanvas(200, 80).getContext('2d')!;
  drawWrapOutlines(context as unknown as CanvasRenderingContext2D, hand.editor);
  const { data } = context.getImageData(0, 30, 200, 20);
  const isMarked = (x: number) =>
    Array.from({ length: 20 }, (_, y) => data[4 * (200 * y + x) + 3]).some(Boolean);
  return Array.from({ length: 200 }, (_, x) => x).filter(x => isMarked(x) && !isMarked(x - 1));
}

test('the line runs around a solid as a whole, and around each member of a flat group', async () => {
  hand.editor.select(['group']);
  expect(uprightLines()).toEqual([19, 59, 99]);

  hand.editor.select(['solid']);
  await vi.waitFor(() => expect(uprightLines()).toEqual([19, 99]));
  hand.editor.doc.transact('Turn', () => hand.editor.doc.update('solid', { name: '80' }));
  await vi.waitFor(() => expect(uprightLines()).toEqual([79, 159]));
});
