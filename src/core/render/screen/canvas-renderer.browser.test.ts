/*
 * Mounts small documents in a real browser and compares the pixels the renderer leaves on its
 * canvas, mostly a quick picture of a slow scene against a full pass of the same state. A typical
 * check changes the document, marks the artwork as outdated, calls `renderNow` and reads the
 * pixels back before the next drawing replaces them. Hooks count the passes or measure the drawn
 * area, which shows whether the quick way was really taken. The mounted canvases, the counters and
 * the hook lists are shared between tests, so they are reset around each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { mountCanvas } from '../../../../test/fixtures/canvas';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { createGroup, createImage } from '../../document/create-node';
import type { Document } from '../../document/document';
import { newVirtualId } from '../../document/ids';
import type { Node, PathNode } from '../../document/node';
import type { Paint } from '../../document/paint-types';
import type { Editor } from '../../editor/editor';
import { transformAnchors } from '../../geometry/curves';
import { translateMatrix } from '../../geometry/matrix';
import { registerLiveKind } from '../../live/live-kinds';
import { canvasRenderHooks } from '../canvas-hooks';
import type { DrawOptions } from '../draw-options';
import { type CanvasRenderer, RENDER_SETTLE_MS } from './canvas-renderer';

const solid = (color: string): Paint => ({ type: 'solid', color });
const frame = () => new Promise(resolve => requestAnimationFrame(resolve));

/**
 * Kept outside the tests so that `afterEach` can unmount the canvases even when an expectation
 * fails halfway.
 */
let mounted: ReturnType<typeof mountCanvas>[] = [];
let passes = 0;
const countPass = () => {
  passes++;
  return false;
};
/** Counts full passes: hooks on finished artwork don't run in partial ones. */
let fullPasses = 0;
/**
 * `void` drops the number that `++` would otherwise return to the caller of the hook.
 */
const countFullPass = () => void fullPasses++;

beforeEach(() => {
  passes = 0;
  canvasRenderHooks.postArt.push(countPass);
  canvasRenderHooks.afterArt.push(countFullPass);
});

afterEach(() => {
  // The hook lists are emptied in place, since the renderer uses the same arrays. `artOptions`
  // isn't among them, so a test that adds a hook there removes it at its end.
  canvasRenderHooks.postArt.splice(0);
  canvasRenderHooks.afterArt.splice(0);
  for (const each of mounted) each.unmount();
  mounted = [];
});

/**
 * Tests that compute an index into the pixels, such as 4 * (200 * 20 + 20), rely on the default
 * width of 200 and on one canvas pixel per screen pixel.
 */
function mount(doc: Document, width = 200, height = 150) {
  const canvas = mountCanvas(doc, width, height);
  mounted.push(canvas);
  return canvas;
}

/** Five overlapping squares in a row. Most tests move the third one. `extra` changes single squares. */
function squares(extra: Partial<Record<string, Partial<PathNode>>> = {}): PathNode[] {
  // The squares are 40 wide and start 22 apart, so neighbors share a strip of 18. `c` covers 54 to
  // 94 across and 32 to 72 down, with `d` and `e` painted above it. `extra` is spread last and can
  // therefore replace the fill too.
  return ['a', 'b', 'c', 'd', 'e'].map((id, i) => {
    const fill = solid(['#e03131', '#ffd43b', '#2f9e44', '#1c7ed6', '#9c36b5'][i]);
    return rectPath(id, 10 + i * 22, 20 + i * 6, 40, 40, { fill, ...extra[id] });
  });
}

function moveBy(editor: Editor, id: string, dx: number, dy: number): void {
  const { anchors } = editor.doc.get(id) as PathNode;
  // An anchor holds its point and two handles in absolute coordinates. All three must shift by the
  // same amount, or the straight sides would turn into curves. The old anchors stay as they were,
  // and repeated calls add up.
  const moved = anchors.map(a => ({
    x: a.x + dx,
    y: a.y + dy,
    ix: a.ix + dx,
    iy: a.iy + dy,
    ox: a.ox + dx,
    oy: a.oy + dy,
  }));
  editor.doc.update(id, { anchors: moved });
}

/** Shows a second copy of the square `c`, wherever that is moved. */
registerLiveKind('copy-of-c', {
  // `deps` declares that the artwork follows `c`, although the node itself doesn't change when `c`
  // moves. Without it, nothing would tell that the place of the copy is outdated as well.
  deps: doc => [doc.get('c')],
  generate: doc => {
    const { anchors, ...c } = doc.get('c') as PathNode;
    // The copy of a square at 54, 32 starts at 94, 82. A move of `c` thus changes two separate
    // places on the canvas.
    const lower = transformAnchors(anchors, translateMatrix(40, 50));
    return { items: [{ ...c, id: newVirtualId('c'), anchors: lower }] };
  },
});

/** A gray spot that darkens what is below it. */
registerLiveKind('spot', {
  generate: (_doc, node) => {
    // The spot lies where `live` says, not where the node's own path is. In the case with a path
    // of 9 by 9 at the origin, it covers 60 to 90 across and 40 to 70 down, which is over `c`.
    // Looking at the path alone would miss that.
    const { x, y } = node.live as unknown as { x: number; y: number };
    const fill = solid('#808080');
    return { items: [rectPath(newVirtualId(node.id), x, y, 30, 30, { fill, blendMode: 'multiply' })] };
  },
});

/** Shows artwork from another place in the document, like a symbol. */
registerLiveKind('sign', {
  generate: () => ({
    items: [rectPath(newVirtualId('elsewhere'), 5, 110, 30, 30, { fill: solid('#808080') })],
  }),
});

/**
 * Gives four bytes per pixel, row by row, so that the red of the pixel at x, y is at 4 * (width *
 * y + x). The data is a copy and stays valid after the canvas is drawn again.
 */
function pixels({ actx, art }: CanvasRenderer): Uint8ClampedArray {
  return actx.getImageData(0, 0, art.width, art.height).data;
}

/** Returns how many pixels of two pictures differ by more than rounding errors. */
function differences(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
  let count = 0;
  // Steps from pixel to pixel and leaves alpha out. A pixel counts once however many of its
  // channels differ: 47 against 53 is a rounding error, 47 against 56 is a difference. Both
  // pictures must have the same size, since a comparison with a missing value is false and would
  // hide a difference.
  for (let i = 0; i < a.length; i += 4)
    if ([0, 1, 2].some(channel => Math.abs(a[i + channel] - b[i + channel]) > 8)) count++;
  return count;
}

test('the view is fitted once the canvas has a size, and resizing keeps its middle', () => {
  const { editor, renderer, host } = mount(drawing(rectPath('a', 0, 0, 10, 10)), 0, 0);
  // A host without a size leaves the view at 1 by 1 and unfitted, so that fitting waits for the
  // first resize with real measurements.
  expect([editor.view.width, editor.view.height, editor.viewInitialized]).toEqual([1, 1, false]);
  Object.assign(host.style, { width: '400px', height: '300px' });
  renderer.resize();
  expect(editor.viewInitialized).toBe(true);
  const board = editor.artboard()!;
  const fitted = editor.view.toScreen(board.w / 2, board.h / 2);
  expect([Math.abs(fitted.x - 200) <= 0.5, Math.abs(fitted.y - 150) <= 0.5]).toEqual([true, true]);
  editor.view.set({ panX: 17, panY: -5, zoom: 2 });
  // The document point in the middle of 400 by 300. After the resize to 600 by 200 it has to be
  // found at 300, 100, with pan and zoom set by hand in between.
  const middle = editor.view.toDoc(200, 150);
  Object.assign(host.style, { width: '600px', height: '200px' });
  renderer.resize();
  expect(editor.view.toDoc(300, 100).x).toBeCloseTo(middle.x);
  expect(editor.view.toDoc(300, 100).y).toBeCloseTo(middle.y);

  // A hidden host measures zero. A resize in that state must not disturb the view, or the old
  // middle would no longer appear at 150, 150 once the host is back with another size.
  host.hidden = true;
  renderer.resize();
  Object.assign(host.style, { width: '300px', height: '300px' });
  host.hidden = false;
  renderer.resize();
  expect(editor.view.toDoc(150, 150).x).toBeCloseTo(middle.x);
});

test('the canvas gets the pixels of another display as soon as the window comes there', () => {
  const displays: EventTarget[] = [];
  // The mock must be in place before the canvas is mounted, so that the renderer listens to these
  // targets. The event goes to the newest one, as the renderer may ask for another query after
  // each change of display.
  vi.spyOn(window, 'matchMedia').mockImplementation(() => {
    displays.push(new EventTarget());
    return displays.at(-1) as MediaQueryList;
  });
  const { renderer } = mount(drawing());
  for (const ratio of [2, 1]) {
    vi.stubGlobal('devicePixelRatio', ratio);
    displays.at(-1)!.dispatchEvent(new Event('change'));
    // Read right after the event, without waiting for a frame: the canvas must already be 400
    // pixels wide at a ratio of 2, and 200 again at a ratio of 1.
    expect(renderer.art.width).toBe(200 * ratio);
  }
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('many changes within one display frame are drawn once, and the overlay alone leaves the artwork', async () => {
  const { editor, renderer } = mount(drawing(...squares()));
  // A frame requested during the first one runs in the second, so two are awaited before counting.
  // Passes that belong to mounting are then dropped by resetting the counter.
  await frame();
  await frame();
  passes = 0;
  for (let i = 0; i < 50; i++) editor.invalidate();
  await frame();
  await frame();
  expect(passes).toBe(1);
  // A new selection changes what the overlay shows but not the artwork. The count therefore stays
  // at 1, while the cleared `overlayDirty` proves that the overlay was drawn.
  editor.select(['a']);
  editor.emit('overlay');
  await frame();
  await frame();
  expect(passes).toBe(1);
  expect(renderer.overlayDirty).toBe(false);
});

test('out of sight it draws nothing and gives its memory back, and shows the same picture afterwards', async () => {
  const { editor, renderer, host } = mount(drawing(...squares()));
  renderer.renderNow();
  const before = pixels(renderer);
  host.hidden = true;
  // The renderer notices by itself that the host is hidden, some time later, hence the waiting.
  // Both canvases shrink to one pixel, which frees their bitmaps.
  await vi.waitFor(() => expect([renderer.art.width, renderer.overlay.width]).toEqual([1, 1]));
  passes = 0;
  editor.emit('invalidate');
  for (let i = 0; i < 3; i++) await frame();
  expect(passes).toBe(0);
  host.hidden = false;
  await vi.waitFor(() => expect(passes).toBeGreaterThan(0));
  expect(pixels(renderer)).toEqual(before);
});

describe('frames of a slow scene look like full passes', () => {
  const multiply = { blendMode: 'multiply' } as const;
  // `cached` tells whether a repeated change of `c` can be shown without a full pass. `prepare`
  // runs after mounting, for settings that belong to the editor and not to the document.
  const cases: [name: string, doc: () => Document, cached: boolean, prepare?: (editor: Editor) => void][] = [
    ['plain artwork', () => drawing(...squares()), true],
    ['artwork that blends above', () => drawing(...squares({ e: multiply, d: { opacity: 0.5 } })), true],
    [
      'below a shadow that blends',
      () => {
        // The blend mode sits in the effect, so the square `e` looks ordinary by itself. Its glow
        // reaches beyond its edge at 98, towards `c`, which ends at 94.
        const glow = { type: 'outerGlow', mode: 'difference', color: '#ffffff', blur: 9, opacity: 1 };
        return drawing(...squares({ e: { effects: [glow] } }));
      },
      true,
    ],
    [
      'below generated artwork that blends',
      () => drawing(...squares(), rectPath('s', 0, 0, 9, 9, { live: { kind: 'spot', x: 60, y: 40 } })),
      true,
    ],
    ['inside a plain group', () => drawing([createGroup([], { id: 'g' }), ...squares()]), true],
    [
      'inside a group that is drawn as one',
      () => drawing([createGroup([], { opacity: 0.5 }), ...squares()]),
      false,
    ],
    [
      'inside a clip group',
      () => drawing([createGroup([], { clip: true }), ...squares(), rectPath('clip', 20, 20, 90, 50)]),
      true,
    ],
    [
      'of a clipping path',
      () => {
        // The last path in a clip group clips it, and here that is `c`. Moving it uncovers and
        // hides parts of `a`, `b` and the black path, although none of these change.
        const [a, b, c, ...above] = squares();
        return drawing(
          [
            createGroup([], { clip: true }),
            a,
            b,
            rectPath('f', 0, 20, 150, 70, { fill: solid('#000000') }),
            c,
          ],
          ...above,
        );
      },
      true,
    ],
    [
      'beside a clipping path with a see-through stroke',
      () => {
        // Half-opaque strokes reveal double drawing: painted twice, this one would cover 75
        // percent of what is below instead of 50.
        const stroke = { type: 'solid', color: '#000000', opacity: 0.5 } as const;
        const clip = rectPath('clip', 90, 60, 80, 60, { stroke, strokeWidth: 9 });
        return drawing(...squares(), [createGroup([], { clip: true }), rectPath('art', 0, 0, 150, 90), clip]);
      },
      true,
    ],
    [
      'above a layer with a stroke of its own',
      () => {
        const doc = drawing(rectPath('low', 20, 40, 120, 12, { fill: solid('#868e96') }));
        const stroke = { type: 'stroke', stroke: solid('#000000'), strokeWidth: 5 } as const;
        // The squares go to a second layer above, so that `c` moves over a layer whose stroke
        // comes from its own appearance and not from the path in it.
        doc.transact('Layer', () => {
          doc.update('layer', { appearance: [{ type: 'contents' }, stroke] });
          const upper = doc.addLayer();
          for (const node of squares()) doc.insert(node, upper.id);
        });
        return doc;
      },
      true,
    ],
    [
      'below artwork that blends in a clip group',
      () => {
        const clip = rectPath('clip', 0, 0, 200, 90);
        return drawing(...squares(), [
          createGroup([], { clip: true }),
          rectPath('art', 0, 0, 150, 90, multiply),
          clip,
        ]);
      },
      true,
    ],
    [
      'inside live artwork that is drawn as one',
      () =>
        drawing([
          createGroup([], { opacity: 0.5, effects: [{ type: 'roundCorners', radius: 9 }] }),
          ...squares(),
        ]),
      true,
    ],
    [
      'with live artwork elsewhere that follows',
      () => drawing(createGroup([], { live: { kind: 'copy-of-c' } }), ...squares()),
      true,
    ],
    [
      'isolated artwork over its dimmed surroundings',
      () =>
        drawing(
          rectPath('under', 0, 30, 150, 20),
          [createGroup([], { id: 'g' }), ...squares({ c: { opacity: 0.6 }, b: multiply })],
          rectPath('over', 60, 0, 8, 100),
        ),
      true,
      editor => {
        editor.isolation = 'g';
      },
    ],
  ];
  test.each(cases)('%s', (_name, doc, cached, prepare) => {
    const { editor, renderer } = mount(doc());
    prepare?.(editor);
    renderer.renderNow();
    // Draws the present state and returns its pixels. With `slow`, the renderer may reuse pictures
    // from an earlier frame; without it, the result serves as the reference.
    const draw = (slow: boolean) => {
      Object.assign(renderer, { slowScene: slow, lastRenderMs: 100 });
      // Afterwards, it is unknown where the document has changed.
      renderer.invalidate();
      renderer.renderNow();
      return pixels(renderer);
    };
    const before = draw(false);
    // The transaction stays open across the steps, as in a real drag. The moves add up: `c` is 3,
    // 2 away from its start, then 13, 16 and finally -7, 21.
    const transaction = editor.doc.begin('Move');
    for (const [dx, dy] of [
      [3, 2],
      [10, 14],
      [-20, 5],
    ]) {
      moveBy(editor, 'c', dx, dy);
      // Pictures are taken when the same objects change again.
      draw(true);
      // Reset after the first slow frame, which may need a full pass to take its pictures. What
      // counts is the second frame, which should use them.
      fullPasses = 0;
      const quick = draw(true);
      expect(fullPasses).toBe(cached ? 0 : 1);
      const full = draw(false);
      // Makes sure that the move is visible at all. Otherwise a quick frame that showed nothing
      // new would pass the next comparison.
      expect(differences(full, before)).toBeGreaterThan(100);
      expect(differences(quick, full)).toBeLessThan(5);
    }
    transaction.commit();
  });

  test.each(cases)('%s, drawn only where it has changed', (_name, doc, _cached, prepare) => {
    const { editor, renderer } = mount(doc(), 400, 300);
    prepare?.(editor);
    const draw = (slow: boolean) => {
      renderer.slowScene = slow;
      // Marks the artwork as outdated without calling `invalidate`, which would discard the
      // knowledge of where the document has changed, and with it the chance to draw a part.
      renderer.artDirty = true;
      renderer.renderNow();
      return pixels(renderer);
    };
    let drawn = 0;
    // Adds up the areas of the rectangles drawn in a frame, in document units. A frame drawn in
    // several pieces is thus measured as a whole.
    const measure = (_: Editor, { viewRect }: DrawOptions) => void (drawn += viewRect!.w * viewRect!.h);
    canvasRenderHooks.artOptions.push(measure);
    draw(false);
    const whole = drawn;
    const steps = [
      () => editor.doc.transact('Move', () => moveBy(editor, 'c', 3, 4)),
      () => editor.doc.transact('Hide', () => editor.doc.update('b', { hidden: true })),
      () => editor.doc.undo(),
      () => editor.doc.transact('Raise', () => editor.doc.move('a', editor.doc.get('a')!.parent!)),
      () => editor.doc.transact('Delete', () => editor.doc.remove('d')),
      () => editor.doc.undo(),
      () => editor.doc.undo(),
    ];
    for (const step of steps) {
      step();
      drawn = 0;
      const quick = draw(true);
      expect(drawn).toBeLessThan(whole);
      expect(differences(quick, draw(false))).toBeLessThan(5);
    }
    canvasRenderHooks.artOptions.splice(0);
  });

  test.each([
    ['alone', [], {}, false],
    ['with artwork', ['c'], {}, false],
    ['below blending artwork', ['c'], { b: { blendMode: 'multiply' } as const }, false],
    ['with previewed artwork', ['b', 'c'], {}, true],
    ['with previewed artwork that blends', ['b', 'c'], { a: { blendMode: 'screen' } as const }, true],
  ])('an artboard that moves %s', (_name, moving, looks, previewed) => {
    const { editor, renderer } = mount(drawing(...squares(looks)));
    const { doc } = editor;
    doc.transact('Size', () =>
      doc.updateRoot({ artboards: doc.artboards.map(board => ({ ...board, w: 80, h: 60 })) }),
    );
    renderer.renderNow();
    const [board] = doc.artboards;
    const ids = new Map<string, Node>(moving.map(id => [id, doc.get(id)!]));
    const draw = (slow: boolean) => {
      renderer.slowScene = slow;
      renderer.artDirty = true;
      renderer.renderNow();
      return pixels(renderer);
    };
    const transaction = doc.begin('Move');
    for (const x of [10, 25]) {
      doc.updateRoot({ artboards: [{ ...board, x }] });
      // A preview leaves the nodes alone and shows them through a matrix counted from where the
      // drag began. Real moves add up instead, by one unit per step.
      if (previewed) editor.dragPreview = { session: ids, ids, matrix: translateMatrix(x, 0) };
      else for (const id of moving) moveBy(editor, id, 1, 0);
      draw(true);
      fullPasses = 0;
      const quick = draw(true);
      expect(fullPasses).toBe(0);
      editor.dragPreview = null;
      // The reference needs the previewed squares really moved by the same distance. They are put
      // back afterwards, since the next preview starts from the original positions again.
      if (previewed) for (const id of moving) moveBy(editor, id, x, 0);
      expect(differences(quick, draw(false))).toBeLessThan(5);
      if (previewed) for (const id of moving) moveBy(editor, id, -x, 0);
    }
    transaction.cancel();
  });

  test('a previewed drag inside a clip group is clipped where the group is', () => {
    const clip = rectPath('clip', 20, 20, 90, 50);
    const { editor, renderer } = mount(drawing([createGroup([], { clip: true }), ...squares(), clip]));
    const { doc } = editor;
    const ids = new Map<string, Node>(['b', 'c'].map(id => [id, doc.get(id)!]));
    const draw = () => {
      renderer.artDirty = true;
      renderer.renderNow();
      return pixels(renderer);
    };
    // The dragged `c` would cover 79 to 119 across and 42 to 82 down, but the clipping path ends
    // at 110 and 70 and isn't dragged. If the preview ignored the group, the rest of the square
    // would stick out.
    for (const slow of [false, true]) {
      renderer.slowScene = slow;
      editor.dragPreview = { session: ids, ids, matrix: translateMatrix(25, 10) };
      const quick = draw();
      editor.dragPreview = null;
      const transaction = doc.begin('Move');
      for (const id of ids.keys()) moveBy(editor, id, 25, 10);
      renderer.slowScene = false;
      expect(differences(quick, draw())).toBeLessThan(5);
      transaction.cancel();
    }
  });

  test('new artwork and another order of painting show at once', () => {
    const { editor, renderer } = mount(drawing(...squares()));
    renderer.renderNow();
    const { doc } = editor;
    const transaction = doc.begin('Edit');
    const steps = [
      () => moveBy(editor, 'c', 5, 5),
      () => doc.insert(rectPath('new', 30, 30, 60, 30, { fill: solid('#000000') }), 'layer', 1),
      () => doc.move('c', 'layer'),
      () => doc.move('c', 'layer', 0),
      () => doc.remove('d'),
    ];
    for (const step of steps) {
      step();
      // The quick picture has to come first. A full pass in between would already have taken in
      // the change, and the quick one would have nothing left to do.
      const [quick, full] = [true, false].map(slow => {
        renderer.slowScene = slow;
        renderer.artDirty = true;
        renderer.renderNow();
        return pixels(renderer);
      });
      expect(differences(quick, full)).toBeLessThan(5);
    }
    transaction.cancel();
  });

  test.each([
    ['', (): Partial<PathNode> => ({}), null, true],
    ['among artwork that blends', (i: number) => (i % 3 ? {} : { blendMode: 'multiply' }), null, true],
    ['in an isolated group', () => ({ opacity: 0.6 }), 'g', true],
    ['that text flows around', (i: number) => (i === 5 ? { textWrap: {} } : {}) as object, null, false],
  ] as const)('a brush that goes from object to object %s', (_name, look, isolation, inParts) => {
    // Ten columns 19 apart and four rows 36 apart. Dots of 24 by 40 overlap their neighbors by 5
    // across and 4 down, so redrawing one touches others.
    const dots = Array.from({ length: 40 }, (_, i) =>
      rectPath(`dot${i}`, 5 + (i % 10) * 19, 5 + Math.floor(i / 10) * 36, 24, 40, {
        fill: solid(['#e03131', '#ffd43b', '#2f9e44'][i % 3]),
        ...look(i),
      }),
    );
    const { editor, renderer } = mount(drawing([createGroup([], { id: 'g' }), ...dots]));
    editor.isolation = isolation;
    let drawn = 0;
    // Assigns instead of adding, so that the last drawing counts. It must be read before the
    // reference is drawn, which replaces the value with the area of a full pass.
    const measure = (_: Editor, { viewRect }: DrawOptions) => void (drawn = viewRect!.w * viewRect!.h);
    canvasRenderHooks.artOptions.push(measure);
    renderer.renderNow();
    const { doc } = editor;
    const transaction = doc.begin('Brush');
    const draw = (slow: boolean) => {
      renderer.slowScene = slow;
      renderer.artDirty = true;
      renderer.renderNow();
      return pixels(renderer);
    };
    const quick = [0, 1, 2, 3, 4, 5].map(step => {
      // Neighboring steps share a dot: `dot1` moves in steps 0 and 1. The set of changed objects
      // thus differs from frame to frame, unlike in a drag.
      for (const i of [step, step + 1, step + 10]) moveBy(editor, `dot${i}`, 3, 2);
      if (step === 3) doc.remove('dot24');
      if (step === 4) doc.insert(rectPath('new', 90, 60, 20, 20, { fill: solid('#000000') }), 'g', 12);
      return draw(true);
    });
    expect(drawn < 6000).toBe(inParts);
    expect(differences(quick.at(-1)!, draw(false))).toBeLessThan(5);
    transaction.commit();
    canvasRenderHooks.artOptions.splice(0);
  });

  test('other colors under a slider are drawn in parts, and so is what takes its own at once', () => {
    const { editor, renderer } = mount(drawing(...squares({ e: { blendMode: 'multiply' } })));
    renderer.renderNow();
    const transaction = editor.doc.begin('Fill');
    const ids = new Set(['b', 'c']);
    for (const color of ['#00ffff', '#ff00ff']) {
      // The repaint gives `b` and `c` new colors without touching the document, while `d` changes
      // in the document itself. Both kinds of change have to appear in the same frame.
      editor.setRepaint({ ids, change: () => solid(color) });
      editor.doc.update('d', { fill: solid(color) });
      const [quick, full] = [true, false].map(slow => {
        renderer.slowScene = slow;
        renderer.artDirty = true;
        renderer.renderNow();
        return pixels(renderer);
      });
      expect(differences(quick, full)).toBeLessThan(5);
    }
    editor.setRepaint(null);
    transaction.cancel();
  });

  test('panning a drawing that is slow to draw only draws what comes into sight', () => {
    const blending = { d: { blendMode: 'multiply' }, e: { opacity: 0.5 } } as const;
    const { editor, renderer } = mount(drawing(...squares(blending)));
    editor.setViewOption('grid', true);
    renderer.renderNow();
    let drawn = 0;
    const measure = (_: Editor, { viewRect }: DrawOptions) => void (drawn += viewRect!.w * viewRect!.h);
    canvasRenderHooks.artOptions.push(measure);
    const panned = [
      [7, 0],
      [-4, 9],
      [0, -13],
    ].map(([x, y], step) => {
      const { panX, panY, zoom } = editor.view;
      editor.view.set({ panX: panX + x, panY: panY + y });
      // Set before each frame, since drawing may measure the scene anew and find this small one
      // fast.
      Object.assign(renderer, { slowScene: true, lastRenderMs: 100 });
      editor.viewChanged();
      if (step === 1) editor.doc.transact('Move', () => moveBy(editor, 'b', 4, 2));
      drawn = 0;
      renderer.renderNow();
      const { width, height } = editor.view;
      // The square of the zoom turns document units into screen pixels. Even with the moved square
      // in the second step, less than half of the view may be drawn.
      expect(drawn * zoom ** 2).toBeLessThan(0.5 * width * height);
      return pixels(renderer);
    });
    renderer.invalidate();
    renderer.renderNow();
    expect(differences(panned.at(-1)!, pixels(renderer))).toBeLessThan(5);
    canvasRenderHooks.artOptions.splice(0);
  });

  test('a pan right after a change of the view options only draws what comes into sight', () => {
    const { editor, renderer } = mount(drawing(...squares()));
    renderer.renderNow();
    const isSlow = { slowScene: true, lastRenderMs: 100 };
    Object.assign(renderer, isSlow);
    editor.setViewOption('grid', true);
    let now = 0;
    // Each reading of the clock is 50 ms later than the one before, so the redraw after the change
    // of options seems slow. The real clock returns before the pan.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 50));
    renderer.renderNow();
    clock.mockRestore();
    Object.assign(renderer, isSlow);
    editor.view.set({ panX: editor.view.panX + 5 });
    editor.viewChanged();
    expect(renderer.fastMode).toBe(false);
  });

  test('a drag beneath a whole drawing with which artwork on top of it blends is drawn in parts', () => {
    const dots = Array.from({ length: 40 }, (_, i) =>
      rectPath(`dot${i}`, 5 + (i % 10) * 19, 5 + Math.floor(i / 10) * 36, 24, 40, {
        fill: solid(['#e03131', '#ffd43b', '#2f9e44'][i % 3]),
        opacity: i % 2 ? 0.5 : 1,
      }),
    );
    const light = rectPath('light', 0, 0, 190, 140, { fill: solid('#8899aa'), blendMode: 'multiply' });
    const { editor, renderer } = mount(drawing(...dots, light));
    renderer.renderNow();
    let drawn = 0;
    const measure = (_: Editor, { viewRect }: DrawOptions) => void (drawn = viewRect!.w * viewRect!.h);
    canvasRenderHooks.artOptions.push(measure);
    const transaction = editor.doc.begin('Move');
    const draw = (slow: boolean) => {
      renderer.slowScene = slow;
      renderer.artDirty = true;
      renderer.renderNow();
      return pixels(renderer);
    };
    const dragged = [0, 1, 2, 3, 4].map(() => {
      moveBy(editor, 'dot2', 5, 3);
      return draw(true);
    });
    expect(drawn).toBeLessThan(6000);
    expect(differences(dragged.at(-1)!, draw(false))).toBeLessThan(5);
    transaction.commit();
    canvasRenderHooks.artOptions.splice(0);
  });

  test.each([
    [null, true],
    ['g', true],
    ['g', false],
  ])('a previewed drag of several objects, isolated: %s, slow: %s', (isolation, slow) => {
    // In the case that isn't slow, `c` blends as well, so dragged artwork has to blend with what
    // is below its new place.
    const blending = slow ? {} : { c: { blendMode: 'multiply' } as const };
    const { editor, renderer } = mount(
      drawing(
        rectPath('under', 0, 30, 150, 20, { fill: solid('#ffd43b') }),
        [createGroup([], { id: 'g' }), ...squares({ e: { blendMode: 'multiply' }, ...blending })],
        rectPath('over', 60, 0, 8, 100),
      ),
    );
    editor.isolation = isolation;
    renderer.renderNow();
    const ids = new Map<string, Node>(['b', 'c'].map(id => [id, editor.doc.get(id)!]));
    for (const [dx, dy] of [
      [6, 0],
      [6, 9],
    ]) {
      editor.dragPreview = { session: ids, ids, matrix: translateMatrix(dx, dy) };
      renderer.slowScene = slow;
      renderer.artDirty = true;
      renderer.renderNow();
      const quick = pixels(renderer);
      editor.dragPreview = null;
      const transaction = editor.doc.begin('Move');
      for (const id of ids.keys()) moveBy(editor, id, dx, dy);
      renderer.slowScene = false;
      renderer.artDirty = true;
      renderer.renderNow();
      expect(differences(quick, pixels(renderer))).toBeLessThan(5);
      transaction.cancel();
    }
  });
});

test('a previewed drag leaves what a layer’s paints make of generated artwork where it is', () => {
  const group = createGroup([], { id: 'g', live: { kind: 'sign' } });
  const { editor, renderer } = mount(drawing(group));
  const { doc } = editor;
  doc.transact('Layers', () => {
    doc.update('layer', { appearance: [{ type: 'contents' }, { type: 'fill', fill: solid('#2f9e44') }] });
    const above = doc.addLayer();
    for (const square of squares()) doc.insert(square, above.id);
  });
  renderer.renderNow();
  // The pixel at 15, 120 lies within the generated square, which is gray by itself. It appears
  // green because of the layer's fill, and must stay so while squares of another layer are
  // dragged.
  const greenAt = () => pixels(renderer).slice(4 * (200 * 120 + 15), 4 * (200 * 120 + 15) + 3);
  const before = [...greenAt()];
  expect(before).toEqual([0x2f, 0x9e, 0x44]);
  const ids = new Map<string, Node>(['a', 'c'].map(id => [id, doc.get(id)!]));
  editor.dragPreview = { session: ids, ids, matrix: translateMatrix(20, 0) };
  renderer.artDirty = true;
  renderer.renderNow();
  expect([...greenAt()]).toEqual(before);
});

test('a previewed drag of nothing but generated artwork shows it move', () => {
  const group = createGroup([], { id: 'g', live: { kind: 'spot', x: 20, y: 20 } });
  const { editor, renderer } = mount(
    drawing(rectPath('a', 0, 0, 200, 150, { fill: solid('#ff0000') }), group),
  );
  const ids = new Map([['g', editor.doc.get('g')!]]);
  editor.dragPreview = { session: ids, ids, matrix: translateMatrix(80, 0) };
  renderer.renderNow();
  const redAt = (x: number) => pixels(renderer)[4 * (200 * 35 + x)];
  // The spot covers 20 to 50 at first and 100 to 130 in the preview. Multiplying full red by the
  // gray gives 0x80 at 115, while 35 has its plain red back.
  expect([redAt(35), redAt(115)]).toEqual([0xff, 0x80]);
});

test('isolation leaves the colors of the isolated object alone', () => {
  const box = rectPath('a', 10, 10, 50, 50, { fill: solid('#ff0000'), opacity: 0.5 });
  const { editor, renderer } = mount(
    drawing([createGroup([], { id: 'g' }), box], rectPath('b', 100, 10, 50, 50, { fill: solid('#000000') })),
  );
  const colors = () => {
    renderer.invalidate();
    renderer.renderNow();
    // One point within the half-opaque square and one within the black square outside the group.
    // Only the second may change when the group is isolated.
    return [30, 120].map(x => [...renderer.actx.getImageData(x, 30, 1, 1).data]);
  };
  const [inside, outside] = colors();
  editor.isolation = 'g';
  const dimmed = colors();
  expect(dimmed[0]).toEqual(inside);
  expect(dimmed[1]).not.toEqual(outside);
});

test('a drag in a slow scene shows what has come into sight as soon as it rests', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { editor, renderer } = mount(drawing(rectPath('a', -100, 0, 120, 100, { fill: solid('#e03131') })));
  renderer.renderNow();
  const ids = new Map([['a', editor.doc.get('a')!]]);
  const redAt = (x: number) => pixels(renderer)[4 * (200 * 50 + x)] === 0xe0;
  const draw = () => {
    renderer.slowScene = true;
    renderer.artDirty = true;
    renderer.renderNow();
  };
  for (const x of [0, 80]) {
    editor.dragPreview = { session: ids, ids, matrix: translateMatrix(x, 0) };
    draw();
  }
  // Shifted by 80, the square covers -20 to 100. Pixel 95 shows its part from 15, which was in
  // sight at the start. Pixel 20 shows the part from -60, which was not, so it stays empty until
  // the drag rests.
  expect([redAt(20), redAt(95)]).toEqual([false, true]);
  vi.advanceTimersByTime(RENDER_SETTLE_MS);
  draw();
  vi.useRealTimers();
  expect([redAt(20), redAt(95)]).toEqual([true, true]);
});

test('a slow scene follows the view as a picture until the view settles', async () => {
  // Only these two timers are faked, so the test decides when the view counts as settled.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('devicePixelRatio', 2);
  const { editor, renderer } = mount(drawing(...squares()));
  expect([renderer.art.width, renderer.art.style.width]).toEqual([400, '200px']);
  renderer.renderNow();
  renderer.lastRenderMs = 500;
  passes = 0;
  const before = pixels(renderer);
  editor.view.set({ panX: 20 });
  editor.viewChanged();
  renderer.renderNow();
  expect([renderer.fastMode, passes]).toEqual([true, 0]);
  const quick = pixels(renderer);
  vi.advanceTimersByTime(RENDER_SETTLE_MS);
  renderer.renderNow();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  expect([renderer.fastMode, passes]).toEqual([false, 1]);
  // The left edge was not visible in the earlier picture, only the artwork was.
  const artwork = (data: Uint8ClampedArray) => data.filter((_, i) => (i / 4) % 400 >= 40);
  expect(differences(artwork(quick), artwork(pixels(renderer)))).toBeLessThan(5);
  expect(differences(before, quick)).toBeGreaterThan(100);
});

test('pixel preview shows drags in full passes', () => {
  const { editor, renderer } = mount(drawing(...squares()));
  editor.viewOptions = { ...editor.viewOptions, pixelPreview: true };
  editor.view.set({ zoom: 8 });
  renderer.renderNow();
  editor.doc.begin('Move');
  moveBy(editor, 'c', 1, 1);
  renderer.slowScene = true;
  renderer.renderNow();
  // The field is private, hence the cast. It must stay null although a transaction is open and the
  // scene counts as slow.
  expect((renderer as unknown as { interaction: unknown }).interaction).toBeNull();
  // Blocks of eight pixels, separated by lines.
  const row = renderer.actx.getImageData(96, 164, 8, 1).data;
  const colors = Array.from({ length: 8 }, (_, i) => row.slice(4 * i, 4 * i + 3).join());
  expect(new Set(colors.slice(1)).size).toBe(1);
  editor.doc.tx!.cancel();
});

test('every canvas shows an image once it is decoded, until it is destroyed', async () => {
  const canvas = document.createElement('canvas');
  canvas.getContext('2d')!.fillRect(0, 0, 300, 150);
  const doc = drawing(createImage('photo', 50, 50));
  doc.assets.set('photo', { data: canvas.toDataURL() });
  // The three canvases share one document and its asset. The third is destroyed before the image
  // can be decoded, and the second gets no explicit order to draw.
  const [first, second, third] = [mount(doc), mount(doc), mount(doc)];
  third.renderer.destroy();
  first.renderer.renderNow();
  await vi.waitFor(() => {
    for (const { renderer } of [first, second]) expect(pixels(renderer)[4 * (200 * 20 + 20)]).toBe(0);
  });
  // Gives the destroyed renderer a frame in which it could still draw. That its artwork is still
  // marked as outdated shows that it did not.
  await frame();
  expect(third.host.children.length).toBe(0);
  expect(third.renderer.artDirty).toBe(true);
});
