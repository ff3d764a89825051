import { beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import {
  applyMatrix,
  multiplyMatrix,
  rotateMatrix,
  scaleMatrix,
  skewMatrix,
} from '../../core/geometry/matrix';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import { expandLiveNode } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { withSoundRepeat } from './check-repeat';
import { generateRepeat, repeatBounds } from './repeat-artwork';
import { radialGeometry, repeatTransforms, transformRepeatParams } from './repeat-geometry';
import { applyRepeatOptions, makeRepeat, releaseRepeat, repeatOptionsOf } from './repeat-operations';
import type { RepeatMode, RepeatNode, RepeatOptions } from './repeat-options';

registerLiveKind('repeat', { generate: generateRepeat, transformParams: transformRepeatParams });

let doc: Document;
let editor: Editor;
let id: string;
const change = <T>(edit: () => T) => doc.transact('Edit', edit);
const group = () => doc.get(id) as RepeatNode;
const make = (mode: RepeatMode, options?: RepeatOptions) => {
  id = change(() => makeRepeat(editor, ['a'], mode, options))!;
};
/** Where the middle of the source comes to lie. */
const places = () =>
  repeatTransforms(doc, group()).map(matrix => {
    const { src } = radialGeometry(doc, group());
    const { x, y } = matrix ? applyMatrix(matrix, src.x, src.y) : src;
    return [Math.round(x), Math.round(y)];
  });

beforeEach(() => {
  doc = drawing(rectPath('below', 0, 0, 9, 9), rectPath('a', 0, 0, 100, 40));
  editor = new Editor(doc, new Preferences(null));
});

describe('radial', () => {
  test('begins with neighbors that touch, the source on top of the circle', () => {
    make('radial');
    expect(repeatOptionsOf(doc, group())).toMatchObject({ count: 8, angle: 0, span: 360, reverse: false });
    expect(repeatOptionsOf(doc, group()).radius).toBeCloseTo(100 / (2 * Math.sin(Math.PI / 8)));
    expect(generateLive(doc, group()).items).toHaveLength(8);
  });

  test('reaches to the ends of a part of the circle, and limits whatever count a file has', () => {
    make('radial', { count: 5, span: 180, radius: 100 });
    expect(places()).toEqual([
      [50, 20],
      [121, 49],
      [150, 120],
      [121, 191],
      [50, 220],
    ]);
    for (const [count, drawn] of [
      [0, 1],
      [2.6, 3],
      [5000, 1000],
    ])
      expect(repeatTransforms(doc, { ...group(), live: { ...group().live, count } })).toHaveLength(drawn);
  });

  test('radius and start angle move the source, the center stays', () => {
    make('radial', { radius: 100 });
    change(() => applyRepeatOptions(doc, id, { radius: 50, angle: 90, count: 2 }));
    expect(places()).toEqual([
      [0, 120],
      [100, 120],
    ]);
    expect(repeatOptionsOf(doc, group())).toMatchObject({ count: 2, radius: 50 });
    change(() => applyRepeatOptions(doc, id, { radius: 0 }));
    expect(places()).toEqual([
      [50, 120],
      [50, 120],
    ]);
  });

  test('a reflection turns the order round, a second one back', () => {
    make('radial', { count: 4, radius: 100 });
    const before = places();
    const mirror = scaleMatrix(-1, 1, 50);
    change(() => transformNodes(doc, [id], mirror));
    expect(group().live.ccw).toBe(true);
    expect(places()).toEqual(before.map(([x, y]) => [100 - x, y]));
    change(() => transformNodes(doc, [id], mirror));
    expect(places()).toEqual(before);
  });
});

test.each([
  ['radial', { count: 7, span: 200, radius: 100 }],
  ['mirror', {}],
] as const)(
  'a %s repeat is stretched, slanted, mirrored and turned like its expanded copies',
  (mode, options) => {
    make(mode, options);
    for (const matrix of [
      scaleMatrix(2, 0.7, 10, 20),
      skewMatrix(25),
      scaleMatrix(-1, 1, 30),
      rotateMatrix(40),
      scaleMatrix(0.5, 1.1),
    ]) {
      const before = repeatTransforms(doc, group());
      change(() => transformNodes(doc, [id], matrix));
      for (const [i, now] of repeatTransforms(doc, group()).entries()) {
        if (!now) continue;
        const expected = multiplyMatrix(matrix, before[i]!);
        for (const [k, value] of multiplyMatrix(now, matrix).entries())
          expect(value).toBeCloseTo(expected[k], 6);
      }
    }
  },
);

describe('grid', () => {
  test('shifts and flips every other row and column', () => {
    make('grid', {
      cols: 2,
      rows: 2,
      hSpacing: 20,
      vSpacing: 10,
      gridType: 'brickRow',
      flipRowH: true,
      flipColH: true,
    });
    const transforms = repeatTransforms(doc, group());
    expect(places()).toEqual([
      [50, 20],
      [170, 20],
      [110, 70],
      [230, 70],
    ]);
    expect(transforms.map(matrix => matrix?.[0] ?? 1)).toEqual([1, -1, -1, 1]);
  });

  test('turns and stretches with what it holds', () => {
    make('grid', { cols: 2, rows: 1, hSpacing: 20 });
    change(() => transformNodes(doc, [id], scaleMatrix(2, 1)));
    change(() => transformNodes(doc, [id], rotateMatrix(90)));
    expect(group().live).toMatchObject({ frame: [0, 1, -1, 0], hSpacing: 40, vSpacing: 10 });
    expect(places()).toEqual([
      [-20, 100],
      [-20, 340],
    ]);
  });
});

test('a mirror stands at the right edge until its axis is turned', () => {
  make('mirror');
  expect(group().live).toMatchObject({ x1: 100, y1: -12, x2: 100, y2: 52 });
  expect(repeatOptionsOf(doc, group())).toEqual({ mode: 'mirror', axisAngle: 90 });
  expect(places()).toEqual([
    [50, 20],
    [150, 20],
  ]);
  change(() => applyRepeatOptions(doc, id, { axisAngle: 0 }));
  expect(repeatOptionsOf(doc, group()).axisAngle).toBe(0);
});

test('a repeat changes its mode, comes back as its sources or as plain objects that look the same', () => {
  make('radial');
  const other = createGroup([], { id: 'plain' });
  change(() => doc.insert(other, 'layer'));
  change(() => applyRepeatOptions(doc, id, { mode: 'grid', cols: 2, rows: 3 }));
  expect(group().live).toEqual(expect.not.objectContaining({ cx: expect.anything() }));
  change(() => doc.update(id, { opacity: 0.5 }));
  const before = geometricBounds(doc, group());
  const expanded = change(() => expandLiveNode(doc, id))!;
  expect(geometricBounds(doc, expanded)).toEqual(before);
  expect(expanded).toMatchObject({ opacity: 0.5, children: { length: 6 } });
  doc.undo();
  expect(change(() => releaseRepeat(doc, id))).toEqual(['a']);
  expect(doc.get('layer')!.children).toEqual(['below', 'a', 'plain']);
  change(() => doc.update('a', { hidden: true }));
  expect(change(() => makeRepeat(editor, ['a'], 'grid'))).toBeNull();
});

test('bounds told without copies are those of the copies', () => {
  const ellipse = (name: string, x: number, extra = {}) =>
    createPath(ellipseAnchors(x, 0, 70, 20), true, {}, { id: name, ...extra });
  const live = { kind: 'repeat', mode: 'radial', count: 7, span: 250, cx: 90, cy: 140 };
  doc = drawing([
    createGroup([], { id: 'repeat', live }),
    ellipse('free', 60),
    ellipse('hidden', 900, { hidden: true }),
    [createGroup([], { id: 'clip', clip: true }), ellipse('clipped', -300), ellipse('clipping', 0)],
  ]);
  const repeat = doc.get('repeat')!;
  const { items, vdoc } = generateLive(doc, repeat);
  const copies = items.reduce<Rect | null>((all, item) => unionRect(all, geometricBounds(vdoc, item)), null)!;
  const told = repeatBounds(doc, repeat, 'geometric')!;
  for (const side of ['x', 'y', 'w', 'h'] as const) expect(told[side]).toBeCloseTo(copies[side], 6);
  // What is measured in the frame of the page doesn't turn with a copy.
  change(() => doc.update('free', { effects: [{ type: 'dropShadow' }] }));
  expect(repeatBounds(doc, doc.get('repeat')!, 'geometric')).toBeUndefined();
});

test.each([
  [[0, 1, -1, 0], true],
  [undefined, true],
  [[0, 1, -1], false],
  [[0, 1, -1, 0, 5, 5], false],
  [[0, 1, -1, '0'], false],
])('a repeat from a file with the frame %j stays one: %s', (frame, isRepeat) => {
  make('grid');
  const { live, ...plain } = group();
  const checked = withSoundRepeat({ ...plain, live: { ...live, frame } });
  expect(!!checked.live).toBe(isRepeat);
});
