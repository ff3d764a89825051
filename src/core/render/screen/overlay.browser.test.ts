/*
 * Paints the overlay onto a real 500 by 400 canvas and judges it in two ways: by the recorded
 * calls of one context method, and by the pixels left behind. Each test changes the shared editor,
 * paints through `calls` and then looks at the result. `isPainted` reads what the latest pass
 * left, so a `calls` must come first, even where its return value is dropped. A few tests skip
 * painting and ask directly which leaves get an outline or where a handle lies.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import type { Tool } from '../../../editing/gestures/tool';
import { createGroup, createPath } from '../../document/create-node';
import { Preferences } from '../../document/preferences';
import { Editor } from '../../editor/editor';
import { ellipseAnchors } from '../../geometry/shapes';
import { registerLiveKind } from '../../live/live-kinds';
import { boundingBoxHandles } from '../bounding-box';
import { highlightLeaves, outlineLeaves } from '../selection-outlines';
import { paintOverlay } from './overlay';
import { readThemeColors } from './theme-colors';

let editor: Editor;
let context: CanvasRenderingContext2D;

const curve = ellipseAnchors(100, 100, 80, 80);
const tool = (fields: Partial<Tool>) =>
  ({ app: {}, selectionMode: 'object', drawOverlay() {}, ...fields }) as unknown as Tool;

// A new document, editor and canvas for each test, so changed preferences, spies on the context
// and selections don't carry over. Artboards are switched off to keep their labels out of the
// counted calls. In a nested list, the first item is the group that holds the rest.
beforeEach(() => {
  const doc = drawing(
    rectPath('a', 20, 20, 40, 40),
    createPath([...curve, ...ellipseAnchors(100, 250, 80, 80).slice(0, 2)], false, {}, { id: 'open' }),
    [
      createGroup([], { id: 'g' }),
      rectPath('b', 200, 20, 40, 40),
      rectPath('hidden', 250, 20, 20, 20, { hidden: true }),
    ],
  );
  editor = new Editor(doc, new Preferences(null));
  editor.view.set({ width: 500, height: 400 });
  editor.viewOptions = { ...editor.viewOptions, artboards: false };
  const canvas = document.createElement('canvas');
  canvas.width = 500;
  canvas.height = 400;
  context = canvas.getContext('2d')!;
});

/** Draws the overlay and returns the arguments of each call of a context method. */
function calls(operation: 'arc' | 'rect' | 'fillRect' | 'drawImage' | 'stroke' | 'lineTo'): unknown[][] {
  // The spy still runs the real method, so the pixels can be read afterwards. The reset removes
  // the previous pass, and the list is copied before the spy is restored.
  const spy = vi.spyOn(context, operation);
  context.reset();
  paintOverlay(context, editor, readThemeColors(document.body));
  const made = spy.mock.calls.slice();
  spy.mockRestore();
  return made;
}

/**
 * Looks at 5 by 5 pixels around the point, as a line may fall slightly beside it. Each fourth byte
 * from index 3 is an alpha value, so any colour counts.
 */
const isPainted = (x: number, y: number) => {
  const { data } = context.getImageData(x - 2, y - 2, 5, 5);
  return data.some((value, i) => i % 4 === 3 && value > 0);
};

test('what the pointer is over is outlined unless it is selected', () => {
  editor.hover = 'a';
  expect(calls('stroke')).toHaveLength(1);
  expect(isPainted(20, 40)).toBe(true);
  editor.select(['a']);
  const selected = calls('stroke').length;
  editor.hover = null;
  expect(calls('stroke')).toHaveLength(selected);
});

test('selected objects are outlined with their anchors, hidden ones not', () => {
  editor.select(['g']);
  calls('stroke');
  expect([isPainted(200, 20), isPainted(270, 40)]).toEqual([true, false]);
  // The children aren't hidden themselves. `findLeaves` asks for the selected group, which is, and
  // skips it with everything inside.
  editor.doc.transact('Hide', () => editor.doc.update('g', { hidden: true }));
  expect(calls('stroke')).toHaveLength(0);
  editor.select(['a']);
  editor.viewOptions = { ...editor.viewOptions, edges: false };
  expect(calls('stroke')).toHaveLength(0);
});

test('of many clipped objects only the mask is outlined', () => {
  const dots = Array.from({ length: 600 }, (_, i) => rectPath(`dot${i}`, i, i, 1, 1));
  const clip = createGroup([], { id: 'clip', clip: true });
  const doc = drawing([createGroup([], { id: 'map' }), rectPath('frame', 0, 0, 9, 9), [clip, ...dots]]);
  // The last of the 600 dots stands for the whole clip group. Once released, all 600 count, plus
  // the frame: 601. The limit of `MOST_HOVERED` plays no part, since it is applied by `drawHover`.
  expect(highlightLeaves(doc, doc.get('map')!).map(({ id }) => id)).toEqual(['frame', 'dot599']);
  doc.transact('Release', () => doc.update('clip', { clip: false }));
  expect(highlightLeaves(doc, doc.get('map')!)).toHaveLength(601);
});

test.each([1, 2])('thousands of outlines look as those of a single object do, at %d pixels a point', dpr => {
  const pixels = () => {
    calls('stroke');
    return context.getImageData(90 * dpr, 90 * dpr, 60 * dpr, 60 * dpr).data;
  };
  Object.assign(context.canvas, { width: 500 * dpr, height: 400 * dpr });
  // Taken before the spy replaces it, or the replacement would call itself forever. A reset also
  // drops the scale, which has to be set again before each pass.
  const { reset } = context;
  vi.spyOn(context, 'reset').mockImplementation(() => {
    reset.call(context);
    context.scale(dpr, dpr);
  });
  // These lie at 300 to 320, outside the compared region from 90 to 150, so only the round path
  // can differ there. With 2101 leaves, `drawSelection` takes its branch for large selections, but
  // a single pass draws them directly and not yet from a kept picture.
  const crowd = Array.from({ length: 2100 }, (_, i) => rectPath(`r${i}`, 300, 300, 20, 20));
  editor = new Editor(drawing(createPath(curve, true, {}, { id: 'round' }), ...crowd), new Preferences(null));
  editor.view.set({ width: 500, height: 400, dpr });
  editor.viewOptions = { ...editor.viewOptions, artboards: false };
  editor.select(['round']);
  const alone = pixels();
  editor.select(['round', ...crowd.map(({ id }) => id)]);
  const among = pixels();
  // Only alpha above 100 counts as marked, which ignores faint edge pixels. With 200 marked
  // pixels, fewer than 30 may differ.
  let [marked, different] = [0, 0];
  for (let i = 3; i < alone.length; i += 4) {
    if (alone[i] > 100) marked++;
    if (alone[i] > 100 !== among[i] > 100) different++;
  }
  expect(marked).toBeGreaterThan(60 * dpr);
  expect(different).toBeLessThan(0.15 * marked);
});

test('direct selection shows the handles that bend the segments at selected anchors', () => {
  editor.tool = tool({ selectionMode: 'direct' });
  const ends = () => calls('arc').map(([x, y]) => `${Math.round(x as number)},${Math.round(y as number)}`);
  const path = editor.doc.get('open')! as { anchors: typeof curve };
  const handle = (i: number, side: 'i' | 'o') => {
    const { ix, iy, ox, oy } = path.anchors[i];
    return side === 'i' ? `${Math.round(ix)},${Math.round(iy)}` : `${Math.round(ox)},${Math.round(oy)}`;
  };
  // Anchor 2 ends the segment from 1 and starts the one to 3, so both handles of each segment
  // show. Anchor 0 of an open path has only the segment to 1. Anchors 1 and 2 together touch three
  // segments, hence six handles.
  editor.selectAnchors('open', [2]);
  expect(ends().sort()).toEqual([handle(1, 'o'), handle(2, 'i'), handle(2, 'o'), handle(3, 'i')].sort());
  editor.selectAnchors('open', [0]);
  expect(ends().sort()).toEqual([handle(0, 'o'), handle(1, 'i')].sort());
  editor.selectAnchors('open', [1, 2]);
  expect(ends()).toHaveLength(6);
  editor.prefs.values.showMultiHandles = false;
  expect(ends()).toHaveLength(0);
});

test('the bounding box has eight handles, a small one four', () => {
  editor.tool = tool({ showsBoundingBox: true });
  editor.select(['a']);
  expect(calls('rect')).toHaveLength(8);
  // At this zoom the 40 point square is only 12 pixels wide.
  editor.view.set({ zoom: 0.3 });
  expect(calls('rect')).toHaveLength(4);
  // The box turns about its own origin: its corner (10, 0) goes to (0, 10), which zoom 0.3 puts at
  // y = 3.
  const { ne } = boundingBoxHandles(editor, { x: 0, y: 0, w: 10, h: 20, angle: 90 });
  expect([ne.dx, ne.dy].map(Math.round)).toEqual([0, 10]);
  expect(ne.y).toBeCloseTo(3);
});

test('artboards are labeled while the view is upright', () => {
  editor.viewOptions = { ...editor.viewOptions, artboards: true };
  editor.view.set({ panX: 10, panY: 30 });
  // The last four arguments of `drawImage` are the target rectangle, of which x and y are kept.
  // The label starts 19 pixels above the artboard: 30 - 19 = 11.
  expect(calls('drawImage').map(([, ...place]) => place.slice(-4, -2))).toEqual([[10, 11]]);
  editor.view.set({ panY: -5 });
  expect(calls('drawImage')).toHaveLength(0);
  editor.view.set({ panY: 30, rotation: 10 });
  expect(calls('drawImage')).toHaveLength(0);
});

test('guides cross the view, however it is turned', () => {
  editor.doc.transact('Guide', () => editor.doc.updateRoot({ guides: [{ axis: 'x', pos: 100 }] }));
  calls('stroke');
  expect([isPainted(100, 3), isPainted(100, 396), isPainted(120, 200)]).toEqual([true, true, false]);
  // A quarter turn takes a point (100, t) of the guide to (400 - t, 100), so the upright line now
  // runs across at y = 100.
  editor.view.set({ rotation: 90, panX: 400 });
  calls('stroke');
  expect([isPainted(3, 100), isPainted(496, 100)]).toEqual([true, true]);
});

test('the measures beside the pointer stay inside the view', () => {
  editor.feedback = { sx: 490, sy: 395, text: 'W: 10 pt\nH: 20 pt' };
  // Both edges stop 4 pixels short of the 500 by 400 view, though the pointer is closer to the
  // corner than the text is large.
  const [[x, y, w, h]] = calls('fillRect') as number[][];
  expect([x + w, y + h]).toEqual([496, 396]);
});

// Kinds are registered for the whole module, not per test. They match by node name, and no other
// test here uses these names.
test('live groups with a space of their own have no outlines inside, and some show a box', () => {
  registerLiveKind('own', {
    test: node => node.name === 'own',
    generate: () => ({ items: [] }),
    ownSpace: true,
    bounds: 'source',
  });
  registerLiveKind('boxed', {
    test: node => node.name === 'boxed',
    generate: () => ({ items: [] }),
    highlight: 'bounds',
    bounds: 'source',
  });
  const doc = drawing(
    [
      createGroup([], { id: 'outer' }),
      [createGroup([], { id: 'own', name: 'own' }), rectPath('in', 0, 0, 5, 5)],
      rectPath('out', 9, 9, 5, 5),
    ],
    [
      createGroup([], { id: 'boxed', name: 'boxed' }),
      rectPath('c', 0, 0, 5, 5),
      rectPath('d', 10, 0, 5, 5),
      rectPath('e', 0, 0, 1, 1, { hidden: true }),
    ],
  );
  const ids = (id: string, leaves = outlineLeaves) => leaves(doc, doc.get(id)!).map(node => node.id);
  expect([ids('outer'), ids('own'), ids('in'), ids('boxed')]).toEqual([['out'], [], [], ['c', 'd']]);
  expect(ids('boxed', highlightLeaves)).toEqual(['boxed~box']);
});

test('artboards are named as far as there is room, and no name lies over a small artboard', () => {
  const [board] = editor.doc.artboards;
  const artboards = [0, 1, 2, 3].map(i => ({
    ...board,
    id: `${i}`,
    name: 'An artboard with a name',
    w: 100,
    h: 100,
    x: (i % 2) * 110,
    y: 40 + Math.floor(i / 2) * 110,
  }));
  editor.doc.transact('Artboards', () => editor.doc.updateRoot({ artboards }));
  editor.viewOptions = { ...editor.viewOptions, artboards: true };
  // Reads the form of `drawImage` with nine arguments, where the target rectangle starts at index
  // 5.
  const names = () => calls('drawImage').map(([, , , , , x, y, width]) => ({ x, y, width: Number(width) }));
  const small = names();
  // The lower row starts at y = 150, so its names would begin at 131 and cover the upper
  // artboards, which end at 140. At zoom 2 they begin at 281, just below the upper row's end at
  // 280, and all four fit.
  expect(small).toMatchObject([
    { x: 0, y: 21 },
    { x: 110, y: 21 },
  ]);
  expect(small[0].width).toBeLessThan(110);
  editor.view.set({ zoom: 2 });
  expect(names()).toHaveLength(4);
});
