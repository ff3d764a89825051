/*
 * Measures what live groups and paint regions cost while someone works with them. Blends are
 * generated directly, while the other cases play pointer moves through the `hand` fixture in an
 * editor session. Each drag is pressed before its timed moves and released after them, so that
 * only the moves count. The regions are made and painted once, and both hovering over them and
 * dragging one of their curves use that same group.
 */
import { it } from 'vitest';
import { seededRandom } from '../src/base/random';
import { createGroup, createPath } from '../src/core/document/create-node';
import type { Node } from '../src/core/document/node';
import { makeAnchor } from '../src/core/geometry/curves';
import { generateBlend } from '../src/live/blend/blend-steps';
import { installPaintRegions } from '../src/live/regions/install';
import { setFacePaint } from '../src/live/regions/region-edits';
import { resolveRegionPaint } from '../src/live/regions/region-paint';
import { isPaintRegions, type PaintRegionsNode } from '../src/live/regions/region-records';
import { installRepeat } from '../src/live/repeat/install';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';
import { scriptTime } from './script-time';

const solid = (color: string) => ({ type: 'solid' as const, color });

/** Creates a wavy closed path with `count` anchors. */
function ring(id: string, x: number, count: number, color: string) {
  const anchors = Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    // The radius swings seven times around the ring, between 65 and 95.
    const radius = 80 + 15 * Math.sin(angle * 7);
    const [px, py] = [x + radius * Math.cos(angle), 150 + radius * Math.sin(angle)];
    return makeAnchor(px, py, px + 3, py - 3, px - 3, py + 3);
  });
  return rectPath(id, 0, 0, 1, 1, { anchors, fill: solid(color) });
}

it('live groups', async () => {
  const rows: Ratio[] = [];
  const blend = createGroup([], { id: 'blend', blend: { spacing: 'steps', steps: 256 } });
  // With 43 anchors against 50, the two paths can't be matched anchor by anchor, which is a
  // separate case from equal counts.
  for (const [count, kind] of [
    [50, 'as many'],
    [43, 'fewer'],
  ] as const) {
    const doc = drawing([blend, ring('from', 100, 50, '#ff0000'), ring('to', 400, count, '#0000ff')]);
    rows.push({
      name: `256 steps between a path of 50 anchors and one of ${kind}, against 30 ms`,
      ms: await bestTime(() => generateBlend(doc, doc.get('blend')!)),
      baseline: onThisMachine(30),
      bound: 1,
    });
  }
  // Five rows of ten squares, each 3 wide and 4 apart: s0 is at 280, 40 and s49 at 316, 56.
  const sources: Node[] = Array.from({ length: 50 }, (_, i) =>
    rectPath(`s${i}`, 280 + (i % 10) * 4, 40 + Math.floor(i / 10) * 4, 3, 3, { fill: solid('#3366cc') }),
  );
  const live = { kind: 'repeat', mode: 'radial', count: 200, cx: 300, cy: 300 };
  const hand = await startHand(
    drawing([createGroup([], { id: 'repeat', live }), [createGroup([], { id: 'source' }), ...sources]]),
    installRepeat,
  );
  await hand.app.commands.run('object.isolate', { id: 'repeat' });
  hand.app.setTool('selection');
  hand.editor.select(['source']);
  // This point is inside the first square, which covers 280 to 283 and 40 to 43.
  hand.press([281, 41]);
  // 50 and 31 share no divisor, so a position returns only after 1,550 steps and each step is a
  // real move.
  const move = (n: number) => hand.move([285 + (n % 50), 45 + (n % 31)]);
  // The result is dropped, so that work done only at the start of the drag stays out of the
  // reported time.
  await scriptTime(5, move);
  rows.push({
    name: 'scripts of a frame while the source of 200 copies of 50 paths is dragged, against 16 ms',
    ms: await scriptTime(40, move),
    baseline: onThisMachine(16),
    bound: 1,
  });
  hand.release([300, 50]);
  hand.close();
  report('Live groups', rows);
});

it('paint regions', async () => {
  // The fixed seed gives the same curves and paints in each run. Both draw from this one
  // generator, so another call in between would change everything after it.
  const random = seededRandom(5);
  const curves = Array.from({ length: 300 }, (_, i) => {
    const [x, y, angle] = [random() * 600, random() * 400, random() * 2 * Math.PI];
    const end = makeAnchor(x + 100 * Math.cos(angle), y + 100 * Math.sin(angle));
    return createPath([makeAnchor(x, y, x, y, x + 30, y - 40), end], false, { fill: null }, { id: `c${i}` });
  });
  const hand = await startHand(drawing(...curves), installPaintRegions);
  const { app, editor } = hand;
  const { doc } = editor;
  editor.select(curves.map(({ id }) => id));
  await app.commands.run('paintRegions.make');
  // Looks the group up at each call, so that callers get the node as the document holds it at that
  // moment.
  const group = () => [...doc.nodes.values()].find(isPaintRegions) as PaintRegionsNode;
  const { map } = resolveRegionPaint(doc, group());
  doc.transact('Paint', () => {
    // Each color goes to all faces from a random position to the end of the list, and later colors
    // replace earlier ones. With 1,000 faces and a random number of 0.4, it starts at face 400.
    // Faces before the lowest start get none.
    for (const color of ['#e03131', '#1c7ed6', '#ffd43b'])
      setFacePaint(doc, group().id, map.faces.slice(map.faces.length * random()), solid(color));
  });
  const rows: Ratio[] = [];
  app.setTool('paint-bucket');
  // Jumps across the area of the curves, from 100, 100 to 137, 123 and so on, so that successive
  // steps are far apart.
  const hover = (n: number) => hand.hover([100 + ((n * 37) % 400), 100 + ((n * 23) % 200)]);
  await scriptTime(5, hover);
  rows.push({
    name: `scripts of a frame while the pointer passes ${map.faces.length} regions of 300 curves, against 16 ms`,
    ms: await scriptTime(40, hover),
    baseline: onThisMachine(16),
    bound: 1,
  });
  await app.commands.run('object.isolate', { id: group().id });
  app.setTool('selection');
  editor.select(['c7']);
  // The array still tells where the curve is, since nothing has moved it so far.
  const { x, y } = curves[7].anchors[0];
  hand.press([x, y]);
  // The offsets are 5 to 54 across and 5 to 35 down, so no step puts the pointer back on the
  // pressed point.
  const drag = (n: number) => hand.move([x + 5 + (n % 50), y + 5 + (n % 31)]);
  await scriptTime(5, drag);
  rows.push({
    name: 'scripts of a frame while one of the curves is dragged, against 33 ms',
    ms: await scriptTime(40, drag),
    baseline: onThisMachine(33),
    bound: 1,
  });
  hand.release([x, y]);
  hand.close();
  report('Paint regions', rows);
});
