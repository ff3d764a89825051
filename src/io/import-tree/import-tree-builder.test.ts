/*
 * Drives the builder as an importer would, with objects drawn one after the other under stacks of
 * clips and masks, and compares the finished layers. The clips, masks and groups are cleaned up
 * only on finishing, so each test draws everything first and then looks at the result. Coordinates
 * are chosen so that overlaps and overhangs can be checked by hand.
 */
import { expect, test } from 'vitest';
import { createPath } from '../../core/document/create-node';
import type { Node, StyleFields } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { type BuilderOptions, ImportTreeBuilder } from './import-tree-builder';
import type { ClipEntry, ShadingFill, SoftMaskEntry } from './wrap-entries';

const box = (x: number, y: number, w: number, h = w): Anchor[] => [
  makeAnchor(x, y),
  makeAnchor(x + w, y),
  makeAnchor(x + w, y + h),
  makeAnchor(x, y + h),
];
/**
 * Each call makes a new entry. The builder compares entries by identity, so a test that wants
 * objects to share a clip must pass the same one again.
 */
const clip = (...outlines: Anchor[][]): ClipEntry => ({
  type: 'clip',
  subpaths: outlines.map(anchors => ({ anchors, closed: true })),
  evenOdd: false,
});
/**
 * Without a stroke, the measured bounds end at the outline, which keeps the numbers below simple.
 */
const PLAIN = { stroke: null } satisfies Partial<StyleFields>;
const TRIANGLE = [makeAnchor(0, 0), makeAnchor(8, 0), makeAnchor(4, 8)];

function drawing(options?: BuilderOptions) {
  const builder = new ImportTreeBuilder(options);
  const draw = (
    name: string,
    anchors: Anchor[],
    wraps: Parameters<ImportTreeBuilder['push']>[1] = [],
    style: Partial<StyleFields> & ShadingFill = PLAIN,
  ) => builder.push(builder.add(createPath(anchors, true, style, { name })), wraps);
  /** The layers as nested lists of names; a clip group ends in its outline, `/`. */
  const outline = () => {
    const { layers, nodes } = builder.finish();
    const show = (id: string): unknown => {
      const { type, name, children, opacityMask } = nodes.get(id)!;
      const shown = type === 'group' ? children.map(show) : name || '/';
      return opacityMask ? { masked: shown } : shown;
    };
    return layers.map(({ name, ids }) => [name, ...ids.map(show)]);
  };
  return { builder, draw, outline };
}

test('objects under the same clips share groups, and clips that cut nothing off go', () => {
  const { draw, outline } = drawing();
  const [a, b, wide] = [clip(TRIANGLE), clip(box(0, 0, 5)), clip(box(-1, -1, 100))];
  // The first three share the group for `a`, and `b` opens inside it for the third. The fourth has
  // `b` at the bottom of its stack, so both groups close and `b` opens anew. The fifth spans x
  // from 2 to 11, well within -1 to 99, so its clip goes. A clip without outlines stays.
  draw('1', box(0, 0, 9), [a]);
  draw('2', box(1, 0, 9), [a]);
  draw('3', box(2, 0, 9), [a, b]);
  draw('4', box(2, 0, 9), [b]);
  draw('5', box(2, 0, 9), [wide]);
  draw('6', box(2, 0, 9), [clip()]);
  expect(outline()).toEqual([['Layer 1', ['1', '2', ['3', '/'], '/'], ['4', '/'], '5', ['6', '/']]]);
});

test('a clip takes the gradient that was drawn in it, and strokes that it halves lie inside', () => {
  const { builder, draw } = drawing();
  const line = { stroke: { type: 'solid', color: '#000000' }, strokeWidth: 6 } as const;
  draw('gradient', box(0, 0, 9), [clip(TRIANGLE)], { ...PLAIN, opacity: 0.5, shadingFill: true });
  const art = { root: 'm', nodes: [{ ...createPath(TRIANGLE, true), id: 'm' } as Node] };
  // The mask is innermost, so it closes first and lands on the gradient. The clip's outline then
  // takes it over together with the fill.
  draw('fading', box(0, 0, 9), [clip(TRIANGLE), { type: 'smask', art }], { ...PLAIN, shadingFill: true });
  draw('own outline', TRIANGLE, [clip(TRIANGLE)], line);
  // The outline fits into the clip, but its stroke of 6 reaches 3 beyond it, to -3, while the clip
  // ends at -1. So the clip must stay.
  draw('cut line', box(0, 0, 9), [clip(box(-1, -1, 11))], line);
  const { layers, nodes } = builder.finish();
  const drawn = layers[0].ids.map(id => nodes.get(id)!);
  expect(drawn).toMatchObject([
    { type: 'path', anchors: TRIANGLE, opacity: 0.5 },
    { type: 'path', anchors: TRIANGLE, opacityMask: { art } },
    { type: 'path', name: 'own outline', strokeAlign: 'inside', strokeWidth: 3 },
    { type: 'group', clip: true },
  ]);
  // The outline takes over the look of the gradient but not this marker, which only steers the
  // cleanup.
  expect(drawn.some(node => 'shadingFill' in node)).toBe(false);
});

test('a soft mask belongs to each object that it matters for', () => {
  const art = { root: 'm', nodes: [{ ...createPath(TRIANGLE, true), id: 'm' } as Node] };
  const mask = (): SoftMaskEntry => ({ type: 'smask', art });
  const { draw, outline } = drawing();
  // Three entries with the same art still count as three masks.
  const [one, apart, overlapping] = [mask(), mask(), mask()];
  draw('1', TRIANGLE, [one]);
  // These boxes end at x = 5 and start at x = 20, so one mask on a common group looks the same.
  // The next two overlap between 4 and 5, so each gets its own mask.
  draw('2', box(0, 0, 5), [apart]);
  draw('3', box(20, 0, 5), [apart]);
  draw('4', box(0, 0, 5), [overlapping]);
  draw('5', box(4, 0, 5), [overlapping]);
  expect(outline()).toEqual([
    ['Layer 1', { masked: '1' }, { masked: ['2', '3'] }, { masked: '4' }, { masked: '5' }],
  ]);
});

test('groups that say something stay, and empty ones never were', () => {
  const { builder, draw, outline } = drawing();
  const inGroup = (extra: Parameters<ImportTreeBuilder['beginGroup']>[1], work: () => void) => {
    builder.beginGroup([], extra);
    work();
    return builder.endGroup();
  };
  expect(inGroup({}, () => {})).toBeNull();
  // A group with one child and nothing to say is replaced by the child.
  inGroup({}, () => draw('plain', TRIANGLE));
  inGroup({ keep: true }, () => draw('kept', TRIANGLE));
  // The clip holds the whole triangle and goes, but the opacity keeps the group.
  inGroup({ opacity: 0.5 }, () => draw('pale', TRIANGLE, [clip(box(-1, -1, 50))]));
  expect(outline()).toEqual([['Layer 1', 'plain', ['kept'], ['pale']]]);
});

test('who returns to a lower layer covers what was drawn meanwhile, if the order counts', () => {
  const draws = (options?: BuilderOptions) => {
    const { builder, draw, outline } = drawing(options);
    const [a, b] = [builder.layerFor('a', 'A'), builder.layerFor('b', 'B')];
    for (const [layer, name, x] of [
      [a, '1', 0],
      [b, '2', 5],
      [a, 'beside', 50],
      [a, 'over 2', 8],
      [a, 'after', 50],
    ] as const) {
      // The loop keeps passing the first `A`, even after a second one exists. The builder looks up
      // the latest layer for the key, which is why 'after' follows 'over 2' into the upper layer.
      builder.setLayer(layer);
      draw(name, box(x, 0, 9));
    }
    return outline();
  };
  expect(draws()).toEqual([
    ['A', '1', 'beside', 'over 2', 'after'],
    ['B', '2'],
  ]);
  // '2' spans x from 5 to 14. 'beside' starts at 50 and can stay in the lower layer, but 'over 2'
  // starts at 8 and would be covered there.
  expect(draws({ keepsOrder: true })).toEqual([
    ['A', '1', 'beside'],
    ['B', '2'],
    ['A', 'over 2', 'after'],
  ]);
});
