/*
 * Checks `matchAnchors` mostly through the steps that `lerpAnchors` makes from its result: they
 * must not depend on position, direction or starting anchor, and added anchors must leave the
 * existing ones in place.
 */
import { describe, expect, it } from 'vitest';
import { makeAnchor, reverseAnchors, transformAnchors } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, starAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import { lerpAnchors, matchAnchors } from './match-anchors';

const outline = (...points: [number, number][]) => points.map(([x, y]) => makeAnchor(x, y));
const closed = (anchors: Anchor[]) => ({ anchors, closed: true });
describe('matching', () => {
  it('makes the same steps wherever the objects stand', () => {
    const circle = ellipseAnchors(-40, -40, 80, 80);
    const shapeAt = (dx: number, dy: number) => {
      const moved = (anchors: Anchor[]) => transformAnchors(anchors, translateMatrix(dx, dy));
      const [a, b] = matchAnchors(closed(moved(circle)), closed(moved(starAnchors(0, 0, 50, 25))));
      // The offset is taken off again before comparing. Adding 0.2 keeps values that end in an
      // exact half, such as 1234.5, away from the rounding limit, where tiny errors would decide.
      return lerpAnchors(a, b, 0.5).map(({ x, y }) =>
        [x - dx, y - dy].map(value => Math.round(value * 100 + 0.2) / 100),
      );
    };
    const here = shapeAt(0, 0);
    expect(here).toHaveLength(10);
    // The uneven offsets produce different rounding errors, which must not change the chosen
    // rotation.
    for (let i = 1; i < 50; i++) expect(shapeAt(i * 7.13, i * 3.77)).toEqual(here);
  });

  it('pairs the corners of outlines that run the other way or begin elsewhere', () => {
    // The outline has no symmetry, so only one pairing puts each corner on itself and gives back
    // the same corners halfway.
    const corners = outline([0, 0], [10, 0], [10, 90], [60, 90], [60, 100], [0, 100]);
    for (const other of [reverseAnchors(corners), [...corners.slice(4), ...corners.slice(0, 4)]]) {
      const [a, b] = matchAnchors(closed(corners), closed(other));
      expect(lerpAnchors(a, b, 0.5)).toEqual(corners);
    }
  });

  it('adds anchors to the outline that has fewer, which keeps its shape', () => {
    // Stars have two anchors per point, so the small one goes from 220 to 300.
    const [small, large] = [starAnchors(0, 0, 50, 25, 110), starAnchors(0, 0, 90, 45, 150)];
    for (const isClosed of [true, false]) {
      const [a, b] = matchAnchors({ anchors: small, closed: isClosed }, { anchors: large, closed: isClosed });
      expect([a.length, b.length, new Set(b).size]).toEqual([300, 300, 300]);
      expect(small.every(anchor => a.some(({ x, y }) => x === anchor.x && y === anchor.y))).toBe(true);
    }
  });
});
