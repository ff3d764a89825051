import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { PathNode } from '../src/core/document/node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { snapMove, snapPoint } from '../src/editing/gestures/snap';
import { collectSnapPoints } from '../src/editing/gestures/snap-points';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const COLUMNS = 160;
const SIZE = 6;

/** Small filled shapes, close together on a grid. */
function shapes(count: number): PathNode[] {
  return Array.from({ length: count }, (_, i) => {
    const [x, y] = [(i % COLUMNS) * SIZE, Math.floor(i / COLUMNS) * SIZE];
    const outline = i % 2 ? ellipseAnchors : roundedRectAnchors;
    return createPath(outline(x, y, 5, 5), true);
  });
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

it('tools', async () => {
  const rows: Ratio[] = [];
  const hand = await startHand(drawing(...shapes(20_000)));
  const { editor } = hand;
  const ids = editor.doc.get('layer')!.children!;
  // The first passes teach the canvas how long drawing takes.
  for (let n = 0; n < 3; n++) await frame();

  editor.select([ids[5000]]);
  const snap = collectSnapPoints(editor, new Set([ids[5000]]));
  const box = editor.selectionBounds()!;
  let i = 0;
  const pointing = () => {
    for (let n = 0; n < 100; n++) {
      const x = (i += 7.3) % 900;
      const y = (i * 3) % 600;
      hand.hover([x, y]);
      snapPoint(editor, x, y, snap);
      snapMove(editor, box, x, y, snap);
    }
  };
  rows.push({
    name: '100 pointer moves over 20,000 paths (hover, hit test, snapping), against 2 ms each',
    ms: await medianTime(pointing),
    baseline: onThisMachine(200),
    bound: 1,
  });
  rows.push({
    name: 'gathering what snaps among 20,000 paths, against 16 ms',
    // Leaves out another path each time, since an unchanged result would be cached.
    ms: await medianTime(() => collectSnapPoints(editor, new Set([ids[++i | 0]]))),
    baseline: onThisMachine(16),
    bound: 1,
  });

  // Selects every fourth object, so that selected and unselected ones are mixed.
  editor.select(ids.filter((_, i) => i % 4 === 0));
  hand.press([3, 3]);
  hand.move([20, 20]);
  await frame();
  let step = 0;
  const dragging = async () => {
    for (let n = 0; n < 30; n++) {
      step++;
      hand.move([20 + (step % 50) * 2, 20 + step]);
      await frame();
    }
  };
  rows.push({
    name: '30 moves of a drag of 5,000 among 20,000, each shown, against 60 frames a second',
    ms: await medianTime(dragging, 5),
    baseline: onThisMachine(500),
    bound: 1.1,
  });
  const start = performance.now();
  hand.release([100, 100]);
  rows.push({
    name: 'letting go of them, against 500 ms',
    ms: performance.now() - start,
    baseline: onThisMachine(500),
    bound: 1,
  });

  await frame();
  const arrow = (type: string, repeat = false) =>
    hand.app.canvasHost.dispatchEvent(
      new KeyboardEvent(type, { key: 'ArrowRight', repeat, bubbles: true, cancelable: true }),
    );
  arrow('keydown');
  arrow('keydown', true);
  await frame();
  const holding = async () => {
    for (let n = 0; n < 30; n++) {
      arrow('keydown', true);
      await frame();
    }
  };
  rows.push({
    name: '30 steps of a held arrow that moves them, each shown, against 60 frames a second',
    ms: await medianTime(holding, 5),
    baseline: onThisMachine(500),
    bound: 1.1,
  });
  arrow('keyup');

  report('Tools', rows);
  hand.close();
});
