import { expect, it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import type { PathNode } from '../src/core/document/node';
import { smoothAnchor } from '../src/core/geometry/curves';
import { ellipseAnchors, polygonAnchors } from '../src/core/geometry/shapes';
import { installGeometryFeatures, installReshapeTools } from '../src/geometry/install';
import { drawing } from '../test/fixtures/drawing';
import { type Hand, startHand } from '../test/fixtures/hand';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

const FRAME = 1000 / 60;

/** Creates a smooth wavy ring with `count` anchors. */
function ring(count: number): PathNode {
  const around = polygonAnchors(450, 320, 1, count).map(({ x, y }, i) => {
    const r = 240 + 30 * Math.sin((i * 80) / count);
    const [px, py] = [450 + (x - 450) * r, 320 + (y - 320) * r];
    return { x: px, y: py, ix: px, iy: py, ox: px, oy: py };
  });
  return createPath(
    around.map((_, i) => smoothAnchor(around, i, true)),
    true,
    {},
    { id: 'ring' },
  );
}

function start(...nodes: PathNode[]): Promise<Hand> {
  return startHand(drawing(...nodes), app => {
    installGeometryFeatures(app);
    installReshapeTools(app);
  });
}

/** Measures the script time of a frame: a pointer move and drawing its effects. */
function perMove({ app, editor }: Hand, move: (i: number) => void): Promise<number> {
  const canvas = app.views.get(editor)!;
  let i = 0;
  return medianTime(() => {
    move(i++);
    canvas.renderNow();
  }, 30);
}

it('shaping', async () => {
  const rows: Ratio[] = [];
  const add = (name: string, ms: number, baseline = FRAME) =>
    rows.push({ name, ms, baseline: onThisMachine(baseline), bound: 1 });

  const circles = Array.from({ length: 50 }, (_, i) =>
    createPath(ellipseAnchors(100 + (i % 10) * 45, 60 + Math.floor(i / 10) * 60, 160, 160), true),
  );
  const builder = await start(...circles);
  builder.editor.select(circles.map(({ id }) => id));
  builder.app.setTool('shape-builder');
  await expect
    .poll(() => (builder.app.tool as unknown as { known: unknown }).known, { timeout: 60_000 })
    .toBeTruthy();
  const across = (i: number) => [120 + ((i * 37) % 500), 80 + ((i * 23) % 330)] as const;
  add('pointing at regions of 50 overlapping shapes', await perMove(builder, i => builder.hover(across(i))));
  builder.press(across(0));
  add('dragging across them', await perMove(builder, i => builder.move(across(i))));
  builder.close();

  const warped = await start(ring(5000));
  for (const tool of ['warp', 'twirl']) {
    warped.app.setTool(tool);
    warped.press([650, 320]);
    add(
      `${tool} on 5,000 anchors`,
      await perMove(warped, i => warped.move([650 + 30 * Math.sin(i), 320 + 3 * i])),
    );
    const begun = performance.now();
    warped.release([650, 320]);
    add(`letting go of ${tool}, against 100 ms`, performance.now() - begun, 100);
  }
  warped.close();

  const pinned = await start(ring(2000));
  pinned.editor.select(['ring']);
  pinned.app.setTool('pin-warp');
  for (let i = 0; i < 7; i++) pinned.click([450 + 240 * Math.cos(i), 320 + 240 * Math.sin(i)]);
  pinned.press([450 + 240, 320]);
  add(
    'bending 2,000 anchors by ten pins',
    await perMove(pinned, i => pinned.move([650 + 30 * Math.sin(i), 320 + i])),
  );
  pinned.release([650, 320]);
  const begun = performance.now();
  pinned.key('Enter');
  add('finishing that, against 100 ms', performance.now() - begun, 100);
  pinned.close();

  report('Shaping, against a display frame', rows);
});
