/*
 * Checks which snap points a small drawing yields, with the view options on and off.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createGroup, createText } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import type { SnapPoint } from '../../editing/gestures/snap-points';
import { snapToGlyphs } from './glyph-snapping';

test('words of visible text attract on the five lines of their letters', () => {
  // The transform doubles coordinates and moves x by 5, so the text origin (10, 50) ends up at
  // (25, 100).
  const text = (id: string, more = {}) =>
    createText('Oat  rye', 10, 50, { id, transform: [2, 0, 0, 2, 5, 0], ...more });
  // Only `a` should give points. The others are out of view, excluded, vertical or inside a hidden
  // group.
  const doc = drawing(
    text('a'),
    text('far', { y: 5000 }),
    text('dragged'),
    text('vertical', { vertical: true }),
    [createGroup([], { hidden: true }), text('hidden')],
  );
  const visible = { x: 0, y: 0, w: 500, h: 500 };
  const pointsOf = (viewOptions: object) => {
    const points: SnapPoint[] = [];
    const editor = { doc, viewOptions: { alignmentGuides: true, ...viewOptions } } as unknown as Editor;
    snapToGlyphs(editor, points, { exclude: new Set(['dragged']), visible });
    return points;
  };
  const points = pointsOf({});
  // Three places on five lines: the start of the text, the start of "rye" and the end. The double
  // space counts as one gap.
  expect(points).toHaveLength(15);
  const baseline = points.filter(({ label }) => label === 'baseline');
  expect(baseline.map(({ y }) => y)).toEqual([100, 100, 100]);
  expect(Math.min(...baseline.map(({ x }) => x))).toBe(25);
  const heights = [...new Set(points.map(({ y }) => y))];
  expect(heights).toHaveLength(5);
  expect([pointsOf({ snapGlyph: false }), pointsOf({ alignmentGuides: false })]).toEqual([[], []]);
});
