import { describe, expect, it } from 'vitest';
import { makeAnchor, reverseAnchors, signedArea, transformAnchors } from '../../core/geometry/curves';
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
      return lerpAnchors(a, b, 0.5).map(({ x, y }) =>
        [x - dx, y - dy].map(value => Math.round(value * 100 + 0.2) / 100),
      );
    };
    const here = shapeAt(0, 0);
    expect(here).toHaveLength(10);
    for (let i = 1; i < 50; i++) expect(shapeAt(i * 7.13, i * 3.77)).toEqual(here);
  });

  it('keeps stems and serifs where one master has more points, runs the other way or begins elsewhere', () => {
    // An L: light, and bold with two more points on its stem.
    const light = outline([0, 0], [10, 0], [10, 90], [60, 90], [60, 100], [0, 100]);
    const bold = outline([0, 0], [30, 0], [30, 35], [30, 70], [80, 70], [80, 100], [0, 100], [0, 40]);
    const masters = [bold, reverseAnchors(bold), [...bold.slice(3), ...bold.slice(0, 3)]];
    for (const other of masters) {
      const [a, b] = matchAnchors(closed(light), closed(other));
      const half = lerpAnchors(a, b, 0.5);
      expect(half[0]).toMatchObject({ x: 0, y: 0 });
      for (const [x, y] of [
        [20, 0],
        [20, 80],
        [70, 80],
        [70, 100],
        [0, 100],
      ])
        expect(half.some(each => Math.hypot(each.x - x, each.y - y) < 1e-6)).toBe(true);
      // The stem's sides stay straight, and the area is that of an L between the two.
      expect(Math.abs(signedArea(half))).toBeCloseTo(20 * 80 + 70 * 20, 0);
    }
  });

  it('shares out hundreds of anchors, also along open lines', () => {
    const [small, large] = [starAnchors(0, 0, 50, 25, 110), starAnchors(0, 0, 90, 45, 150)];
    for (const isClosed of [true, false]) {
      const [a, b] = matchAnchors({ anchors: small, closed: isClosed }, { anchors: large, closed: isClosed });
      expect([a.length, b.length, new Set(b).size]).toEqual([300, 300, 300]);
      expect(small.every(anchor => a.some(({ x, y }) => x === anchor.x && y === anchor.y))).toBe(true);
    }
  });
});
