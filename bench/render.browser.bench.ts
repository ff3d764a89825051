import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import type { CanvasRenderer } from '../src/core/render/canvas-renderer';
import { nodePath } from '../src/core/render/node-path';
import { addNodes, mountCanvas } from '../test/fixtures/canvas';
import { type Ratio, report } from './measure';

const WIDTH = 1600;
const HEIGHT = 1000;

const hue = (i: number) => `#${((i * 2654435761) >>> 8).toString(16).padStart(6, '0').slice(-6)}`;

/** Filled and stroked shapes on a grid that starts at `left`; `columns` of them share a row. */
function shapes(count: number, left: number, columns: number, size: number): PathNode[] {
  return Array.from({ length: count }, (_, i) => {
    const x = left + (i % columns) * size;
    const y = Math.floor(i / columns) * size;
    const [w, h] = [size * 1.4, size * 1.2];
    const anchors = [
      () => ellipseAnchors(x, y, w, h),
      () => roundedRectAnchors(x, y, w, h, size / 4),
      () => polygonAnchors(x + w / 2, y + h / 2, size / 2, 6),
    ][i % 3]();
    return createPath(anchors, true, {
      fill: { type: 'solid', color: hue(i) },
      stroke: { type: 'solid', color: hue(i + 7) },
      strokeWidth: 1 + (i % 3),
    });
  });
}

function documentOf(nodes: PathNode[]): Document {
  const doc = Document.create({ width: WIDTH, height: HEIGHT });
  addNodes(doc, ...nodes);
  return doc;
}

/** The script time of a pass, and the time until one pixel of it can be read. */
interface Cost {
  script: number;
  pixel: number;
}

/** The median of several passes, after some that only warm up. */
function measure(context: CanvasRenderingContext2D, pass: () => void, repeats = 15): Cost {
  const costs: Cost[] = [];
  for (let i = -3; i < repeats; i++) {
    context.getImageData(0, 0, 1, 1);
    const start = performance.now();
    pass();
    const script = performance.now() - start;
    context.getImageData(0, 0, 1, 1);
    if (i >= 0) costs.push({ script, pixel: performance.now() - start });
  }
  const median = (key: keyof Cost) => costs.map(cost => cost[key]).sort((a, b) => a - b)[repeats >> 1];
  return { script: median('script'), pixel: median('pixel') };
}

/** Fills and strokes prepared paths with nothing around: no program can draw them in less. */
function bareLoop(doc: Document, nodes: readonly PathNode[]): Cost {
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  document.body.append(canvas);
  const context = canvas.getContext('2d', { alpha: false })!;
  const prepared = nodes.map(node => ({
    path: nodePath(doc, node)!,
    fill: (node.fill as { color: string }).color,
    stroke: (node.stroke as { color: string }).color,
    width: node.strokeWidth,
  }));
  const cost = measure(context, () => {
    for (const { path, fill, stroke, width } of prepared) {
      context.fillStyle = fill;
      context.fill(path);
      context.strokeStyle = stroke;
      context.lineWidth = width;
      context.stroke(path);
    }
  });
  canvas.remove();
  return cost;
}

function fullPass(renderer: CanvasRenderer): Cost {
  return measure(renderer.actx, () => {
    renderer.artDirty = true;
    renderer.overlayDirty = false;
    renderer.renderNow();
  });
}

function ratios(name: string, cost: Cost, baseline: Cost, bounds: Partial<Cost>): Ratio[] {
  return [
    { name: `${name}, script`, ms: cost.script, baseline: baseline.script, bound: bounds.script },
    { name: `${name}, with pixel`, ms: cost.pixel, baseline: baseline.pixel, bound: bounds.pixel },
  ];
}

it('drawing', async () => {
  const rows: Ratio[] = [];

  const visible = shapes(10_000, 0, 125, 12.5);
  const scene = documentOf(visible);
  const { editor, renderer, unmount } = mountCanvas(scene, WIDTH, HEIGHT);
  const loop = bareLoop(scene, visible);
  const full = fullPass(renderer);
  rows.push(
    ...ratios('full pass over 10,000 paths, against a bare loop', full, loop, { script: 2.5, pixel: 1.15 }),
  );

  const id = visible[5000].id;
  const { anchors } = visible[5000];
  const drag = editor.doc.begin('Move');
  let dx = 0;
  renderer.slowScene = true;
  const dragged = measure(renderer.actx, () => {
    dx += 3;
    editor.doc.update(id, {
      anchors: anchors.map(a => ({ ...a, x: a.x + dx, ix: a.ix + dx, ox: a.ox + dx })),
    });
    renderer.renderNow();
  });
  drag.cancel();
  rows.push(
    ...ratios('dragging one of 10,000, against a full pass', dragged, full, { script: 0.2, pixel: 0.2 }),
  );

  fullPass(renderer);
  renderer.lastRenderMs = 50;
  const panned = measure(renderer.actx, () => {
    editor.view.set({ panX: editor.view.panX + 5, panY: editor.view.panY + 3 });
    editor.view.zoomAt(editor.view.zoom * 1.01, 800, 500);
    editor.viewChanged();
    renderer.renderNow();
  });
  rows.push(
    ...ratios(
      'panning and zooming a slow scene, against 8 ms',
      panned,
      { script: 8, pixel: 8 },
      { script: 1, pixel: 1 },
    ),
  );
  unmount();

  const inside = shapes(1000, 0, 40, 38);
  const outside = shapes(99_000, 3000, 400, 38);
  const large = documentOf([...outside.slice(0, 50_000), ...inside, ...outside.slice(50_000)]);
  const small = documentOf(shapes(1000, 0, 40, 38));
  const few = mountCanvas(small, WIDTH, HEIGHT);
  const many = mountCanvas(large, WIDTH, HEIGHT);
  rows.push(
    ...ratios(
      '1,000 visible of 100,000, against a bare loop over 1,000',
      fullPass(many.renderer),
      bareLoop(large, inside),
      {
        script: 3,
      },
    ),
  );
  const hovering = ({ editor: { doc }, editor, renderer: target }: typeof few) => {
    const ids = doc.layers[0].children!;
    editor.select(ids);
    let i = 0;
    return measure(target.octx, () => {
      editor.hover = ids[i++ % 100];
      target.invalidateOverlay();
      target.renderNow();
    });
  };
  for (const mounted of [few, many]) mounted.renderer.renderNow();
  rows.push(
    ...ratios(
      'overlay with all of 100,000 selected, 1,000 in sight, against 1,000 alone',
      hovering(many),
      hovering(few),
      {
        script: 2,
        pixel: 1.5,
      },
    ),
  );
  few.unmount();
  many.unmount();
  report('Drawing', rows);
});
