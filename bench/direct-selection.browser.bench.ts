/*
 * Times the Direct Selection tool while it points at selected anchors, drags whole paths and drags
 * paths with half of their anchors selected. Each case has a hand and a document of its own,
 * closed before the next one opens. The measured steps wait for display frames, so a fast step
 * still takes about as long as its baseline, which is why the bounds lie slightly above 1.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { PathNode } from '../src/core/document/node';
import { drawing } from '../test/fixtures/drawing';
import { type Hand, startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const FRAME = 1000 / 60;
const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

/** Creates smooth shapes with 12 anchors each, on a grid. */
function flowers(count: number, columns: number, size: number): PathNode[] {
  return Array.from({ length: count }, (_, i) => {
    const [cx, cy] = [((i % columns) + 0.5) * size, (Math.floor(i / columns) + 0.5) * size];
    const anchors = Array.from({ length: 12 }, (_, k) => {
      const angle = (k * Math.PI) / 6;
      // The anchors alternate between two distances from the centre: 8.8 and 6.16 at a size of 22.
      const far = size * (k % 2 ? 0.4 : 0.28);
      const [x, y] = [cx + far * Math.cos(angle), cy + far * Math.sin(angle)];
      // The handles lie along the tangent, equally long on both sides, which keeps the curve
      // smooth at the anchor.
      const [dx, dy] = [-Math.sin(angle) * size * 0.06, Math.cos(angle) * size * 0.06];
      return { x, y, ix: x - dx, iy: y - dy, ox: x + dx, oy: y + dy };
    });
    return createPath(anchors, true);
  });
}

async function startDirectSelection(paths: PathNode[]): Promise<Hand> {
  const hand = await startHand(drawing(...paths));
  hand.app.setTool('direct-selection');
  hand.editor.select(paths.map(({ id }) => id));
  for (let n = 0; n < 3; n++) await frame();
  return hand;
}

/** Measures a step of a drag until it is visible. */
async function dragStep(hand: Hand, [x, y]: readonly [number, number]): Promise<number> {
  hand.press([x, y]);
  let step = 5;
  const time = await medianTime(async () => {
    // The pointer goes one unit further with each run, so there is always a change to draw.
    hand.move([x + step++, y + 5]);
    await frame();
    await frame();
  });
  hand.release([x + step, y + 5]);
  return time;
}

it('direct selection', async () => {
  const rows: Ratio[] = [];
  const pointing = await startDirectSelection(flowers(800, 40, 22));
  let at = 0;
  rows.push({
    name: 'a pointer move over 9,600 selected anchors, shown, against a frame',
    ms: await medianTime(async () => {
      // The grid of 40 by 20 shapes of size 22 covers 880 by 440, and the remainders keep the
      // pointer within it.
      pointing.hover([(at += 29) % 880, (at * 7) % 440]);
      await frame();
    }, 25),
    baseline: onThisMachine(FRAME),
    bound: 1.1,
  });
  pointing.close();

  const whole = await startDirectSelection(flowers(6000, 100, 9));
  rows.push({
    name: 'a step of dragging 6,000 paths of 12 anchors, against two frames',
    ms: await dragStep(whole, [4.5, 4.5]),
    baseline: onThisMachine(2 * FRAME),
    bound: 1.1,
  });
  whole.close();

  const paths = flowers(6000, 100, 9);
  const parts = await startDirectSelection(paths);
  // The anchors are set directly in the editor's map, so the selection event has to be sent by
  // hand afterwards.
  for (const { id } of paths) parts.editor.anchors.set(id, new Set([0, 1, 2, 3, 4, 5]));
  parts.editor.emit('selection');
  // Anchor 1 belongs to the selected half, so the drag starts on a selected anchor.
  const { x, y } = paths[0].anchors[1];
  rows.push({
    name: 'the same with half of their anchors, which bends every path',
    ms: await dragStep(parts, [x, y]),
    baseline: onThisMachine(2 * FRAME),
  });
  parts.close();
  report('Direct selection', rows);
});
