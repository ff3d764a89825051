/*
 * Compares the canvas renderer with simple baselines: a bare loop over prepared paths, a full pass
 * of its own, or the same view without the many objects out of sight. Each case is a pass with a
 * context and a function; `measure` runs passes in turn and gives median costs, which `ratios`
 * turns into rows. Script time and time to a readable pixel are kept apart, since drawing can go
 * on after the script has returned. The scenes grow from 10,000 paths to 100,000 and then to live
 * objects, and each is unmounted once it is no longer needed.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { Document } from '../src/core/document/document';
import type { PathNode } from '../src/core/document/node';
import { ellipseAnchors, polygonAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { nodePath } from '../src/core/render/node-path';
import type { CanvasRenderer } from '../src/core/render/screen/canvas-renderer';
import { hitTestDocument } from '../src/editing/gestures/hit-test';
import { addNodes, mountCanvas } from '../test/fixtures/canvas';
import { type Ratio, report } from './measure';

const WIDTH = 1600;
const HEIGHT = 1000;

/**
 * The shift takes the product as 32 bits and leaves the upper 24, so the result always fits six
 * hex digits: 1 gives #9e3779, and 0 depends on the padding.
 */
const hue = (i: number) => `#${((i * 2654435761) >>> 8).toString(16).padStart(6, '0').slice(-6)}`;

/** Creates shapes with fill and stroke on a grid that starts at `left` and has `columns` columns. */
function shapes(count: number, left: number, columns: number, size: number): PathNode[] {
  return Array.from({ length: count }, (_, i) => {
    const x = left + (i % columns) * size;
    const y = Math.floor(i / columns) * size;
    // Shapes are larger than their grid cells, so neighbors overlap. A size of 12.5 gives 17.5 ×
    // 15.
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

/** The script time of a pass, and the time until a pixel of it can be read. */
interface Cost {
  script: number;
  pixel: number;
}

interface Pass {
  context: CanvasRenderingContext2D;
  run(): void;
}

/** Returns the median costs. The passes take turns, so that a busy machine slows all of them. */
function measure(...passes: Pass[]): Cost[] {
  const costs: Cost[][] = passes.map(() => []);
  // Three runs from -3 to -1 are dropped and 15 are kept.
  for (let i = -3; i < 15; i++) {
    passes.forEach(({ context, run }, k) => {
      // Reading a pixel first finishes drawing that is still pending, so that a pass does not pay
      // for the one before it.
      context.getImageData(0, 0, 1, 1);
      const start = performance.now();
      run();
      const script = performance.now() - start;
      context.getImageData(0, 0, 1, 1);
      // The first passes are only a warm-up.
      if (i >= 0) costs[k].push({ script, pixel: performance.now() - start });
    });
  }
  // For 15 costs, this takes index 7, the middle one. `map` makes a new list, so sorting leaves
  // the costs in order.
  const median = (list: Cost[], key: keyof Cost) =>
    list.map(cost => cost[key]).sort((x, y) => x - y)[list.length >> 1];
  return costs.map(list => ({ script: median(list, 'script'), pixel: median(list, 'pixel') }));
}

/** The baseline: fills and strokes prepared paths, and nothing else. */
function bareLoop(doc: Document, nodes: readonly PathNode[]): Pass {
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  document.body.append(canvas);
  const context = canvas.getContext('2d', { alpha: false })!;
  // Paths and colors are looked up here, outside `run`, so that the baseline contains only calls
  // of the canvas.
  const prepared = nodes.map(node => ({
    path: nodePath(doc, node)!,
    fill: (node.fill as { color: string }).color,
    stroke: (node.stroke as { color: string }).color,
    width: node.strokeWidth,
  }));
  const run = () => {
    for (const { path, fill, stroke, width } of prepared) {
      context.fillStyle = fill;
      context.fill(path);
      context.strokeStyle = stroke;
      context.lineWidth = width;
      context.stroke(path);
    }
  };
  return { context, run };
}

function fullPass(renderer: CanvasRenderer): Pass {
  const run = () => {
    renderer.invalidateArt();
    // Clears the flag so that the overlay does not add to the cost of the art.
    renderer.overlayDirty = false;
    renderer.renderNow();
  };
  return { context: renderer.actx, run };
}

function ratios(name: string, cost: Cost, baseline: Cost, bounds: Partial<Cost>): Ratio[] {
  // A bound that the caller leaves out stays undefined in its row.
  return [
    { name: `${name}, script`, ms: cost.script, baseline: baseline.script, bound: bounds.script },
    { name: `${name}, with pixel`, ms: cost.pixel, baseline: baseline.pixel, bound: bounds.pixel },
  ];
}

it('drawing', async () => {
  const rows: Ratio[] = [];

  // 125 columns and 80 rows of 12.5 fill 1562.5 × 1000, so all paths are within the canvas.
  const visible = shapes(10_000, 0, 125, 12.5);
  const scene = documentOf(visible);
  const { editor, renderer, unmount } = mountCanvas(scene, WIDTH, HEIGHT);
  const [full, loop] = measure(fullPass(renderer), bareLoop(scene, visible));
  rows.push(
    ...ratios('full pass over 10,000 paths, against a bare loop', full, loop, { script: 2.5, pixel: 1.15 }),
  );

  const { id, anchors } = visible[5000];
  // The moves stay inside this open step, and canceling it afterwards returns the shape to its
  // place for the next case.
  const drag = editor.doc.begin('Move');
  let dx = 0;
  renderer.slowScene = true;
  const [dragged] = measure({
    context: renderer.actx,
    run() {
      dx += 3;
      // Always starts from the original anchors with a growing offset, so that steps do not add up
      // twice. The handles `ix` and `ox` move along with `x`; otherwise the curve would be
      // distorted.
      const moved = anchors.map(a => ({ ...a, x: a.x + dx, ix: a.ix + dx, ox: a.ox + dx }));
      editor.doc.update(id, { anchors: moved });
      renderer.renderNow();
    },
  });
  drag.cancel();
  rows.push(
    ...ratios('dragging one of 10,000, against a full pass', dragged, full, { script: 0.2, pixel: 0.2 }),
  );

  let shade = 0;
  const [edited] = measure({
    context: renderer.actx,
    run() {
      // Starting at 16 keeps the blue part at two hex digits, from 10 to d7, which makes a valid
      // color of six digits.
      const color = `#0000${(16 + (shade++ % 200)).toString(16)}`;
      editor.doc.transact('Recolor', () => editor.doc.update(id, { fill: { type: 'solid', color } }));
      renderer.renderNow();
    },
  });
  rows.push(
    ...ratios('recoloring one of 10,000, against a full pass', edited, full, { script: 0.2, pixel: 0.2 }),
  );

  // Draws the art completely before the panning starts. The render time is set only afterwards, so
  // that this pass cannot replace it.
  fullPass(renderer).run();
  renderer.lastRenderMs = 50;
  const [panned] = measure({
    context: renderer.actx,
    run() {
      editor.view.set({ panX: editor.view.panX + 5, panY: editor.view.panY + 3 });
      // Zooms around the middle of the canvas, by about a fifth in total over the 18 runs.
      editor.view.zoomAt(editor.view.zoom * 1.01, 800, 500);
      editor.viewChanged();
      renderer.renderNow();
    },
  });
  // The limit is a fixed 8 ms, used as if it were the cost of another pass.
  const frame = { script: 8, pixel: 8 };
  rows.push(
    ...ratios('panning and zooming a slow scene, against 8 ms', panned, frame, { script: 1, pixel: 1 }),
  );
  unmount();

  // 40 columns and 25 rows of 38 cover 1520 × 950, so these are in sight, while the shapes from
  // 3000 on lie to the right of the canvas.
  const inside = shapes(1000, 0, 40, 38);
  const outside = shapes(99_000, 3000, 400, 38);
  // Puts the visible shapes in the middle of the stacking order, so that neither end of the list
  // leads to them directly.
  const large = documentOf([...outside.slice(0, 50_000), ...inside, ...outside.slice(50_000)]);
  const few = mountCanvas(documentOf(shapes(1000, 0, 40, 38)), WIDTH, HEIGHT);
  const many = mountCanvas(large, WIDTH, HEIGHT);
  const [culled, small] = measure(fullPass(many.renderer), bareLoop(large, inside));
  rows.push(
    ...ratios('1,000 visible of 100,000 paths, against a bare loop over 1,000', culled, small, { script: 3 }),
  );
  // Brings the small scene up to date, as the measurement above did for the large one. The overlay
  // runs that follow then start alike.
  fullPass(few.renderer).run();

  const hover = ({ editor: hovered, renderer: target }: typeof few): Pass => {
    const ids = hovered.doc.layers[0].children!;
    hovered.select(ids);
    let i = 0;
    const run = () => {
      hovered.hover = ids[i++ % 100];
      // Only the overlay is marked as outdated, and the pass reads its pixel from the context of
      // the overlay.
      target.invalidateOverlay();
      target.renderNow();
    };
    return { context: target.octx, run };
  };
  const [manySelected, fewSelected] = measure(hover(many), hover(few));
  rows.push(
    ...ratios(
      'overlay with 100,000 selected and 1,000 in sight, against 1,000 alone',
      manySelected,
      fewSelected,
      { script: 1.5, pixel: 1.5 },
    ),
  );

  const point = ({ editor: { doc }, renderer: target }: typeof few): Pass => {
    let i = 0;
    const run = () => {
      // The left coordinate is computed first, so both use the increased `i`. The first point is
      // (7.3, 21.9), and the 220th wraps around to (6, 818). Nothing is drawn, so only the script
      // time is used below.
      for (let n = 0; n < 1000; n++) hitTestDocument(doc, (i += 7.3) % WIDTH, (i * 3) % HEIGHT, 4);
    };
    return { context: target.octx, run };
  };
  const [manyHits, fewHits] = measure(point(many), point(few));
  rows.push({
    name: '1,000 hit tests with 1,000 of 100,000 in sight, against 1,000 alone',
    ms: manyHits.script,
    baseline: fewHits.script,
    bound: 1.5,
  });
  few.unmount();
  many.unmount();

  // Each object has two fills, so it is drawn as a live object, like brush strokes, repeats and symbols.
  const live = (nodes: PathNode[]) =>
    nodes.map(
      node => ({ ...node, appearance: [{ type: 'fill', fill: node.fill, opacity: 0.5 }] }) as PathNode,
    );
  // 100 objects in 12 columns of 80 take 960 × 720, all in sight. The larger scene has the same
  // ones and 9,900 more off to the right, so both passes should differ only in the cost of
  // skipping those.
  const fewLive = mountCanvas(documentOf(live(shapes(100, 0, 12, 80))), WIDTH, HEIGHT);
  const manyLive = mountCanvas(
    documentOf(live([...shapes(100, 0, 12, 80), ...shapes(9900, 3000, 100, 80)])),
    WIDTH,
    HEIGHT,
  );
  const [manyLivePass, fewLivePass] = measure(fullPass(manyLive.renderer), fullPass(fewLive.renderer));
  rows.push(
    ...ratios('100 visible of 10,000 live objects, against 100 alone', manyLivePass, fewLivePass, {
      script: 1.5,
      pixel: 1.5,
    }),
  );
  const [manyLiveHits, fewLiveHits] = measure(point(manyLive), point(fewLive));
  rows.push({
    name: '1,000 hit tests with 100 of 10,000 live objects in sight, against 100 alone',
    ms: manyLiveHits.script,
    baseline: fewLiveHits.script,
    bound: 1.5,
  });
  fewLive.unmount();
  manyLive.unmount();
  report('Drawing', rows);
});
