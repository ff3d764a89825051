/*
 * Compares full canvas passes over half-transparent or multiplied circles with passes over opaque
 * ones. Both sets come from the same count and size, so they differ just in the extra style. Each
 * set gets its own canvas, which is unmounted before the next one is mounted.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { ellipseAnchors } from '../src/core/geometry/shapes';
import { addNodes, mountCanvas } from '../test/fixtures/canvas';
import { medianTime, type Ratio, report } from './measure';

/**
 * Circles take their left edge modulo WIDTH - size: at a size of 500 it stays below 1100, so the
 * outline ends before 1600.
 */
const WIDTH = 1600;
const HEIGHT = 1000;

/** Creates overlapping circles with fill and stroke, spread over the whole canvas. */
const circles = (count: number, size: number, more: Partial<PathNode>) =>
  Array.from({ length: count }, (_, i) =>
    createPath(ellipseAnchors((i * 37.3) % (WIDTH - size), (i * 53.7) % (HEIGHT - size), size, size), true, {
      fill: { type: 'solid', color: '#cc3333' },
      stroke: { type: 'solid', color: '#222266' },
      strokeWidth: 3,
      ...more,
    }),
  );

/** Measures a full pass until a pixel can be read. */
async function passTime(nodes: PathNode[]): Promise<number> {
  const doc = Document.create({ width: WIDTH, height: HEIGHT });
  addNodes(doc, ...nodes);
  const { renderer, unmount } = mountCanvas(doc, WIDTH, HEIGHT);
  const time = await medianTime(() => {
    // Without this, a repeated run would have no outdated artwork to draw again.
    renderer.invalidateArt();
    renderer.overlayDirty = false;
    renderer.renderNow();
    // Drawing commands may still be queued when renderNow returns. Reading a pixel makes the
    // browser finish them within the measured time.
    renderer.actx.getImageData(0, 0, 1, 1);
  }, 7);
  unmount();
  return time;
}

it('objects that are put together before they are laid over the drawing', async () => {
  const rows: Ratio[] = [];
  const compare = async (name: string, count: number, size: number, more: Partial<PathNode>) => {
    rows.push({
      name: `${count} ${name} objects of ${size} pt, against opaque ones`,
      ms: await passTime(circles(count, size, more)),
      baseline: await passTime(circles(count, size, {})),
    });
  };
  await compare('half-transparent', 3000, 100, { opacity: 0.5 });
  await compare('half-transparent', 300, 500, { opacity: 0.5 });
  await compare('multiplied', 300, 100, { blendMode: 'multiply' });
  report('Blending', rows);
});
