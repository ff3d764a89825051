/*
 * Checks what is drawn along a stroke: arrowheads at the ends of open paths, and dashes fitted to
 * ends and corners. Arrowheads either extend beyond the path or end with it, in which case the
 * stroked line is trimmed to where it meets the shape. Dash patterns are checked by walking along
 * the path and measuring how far certain places are from the nearest dash, so the tests depend
 * little on how a pattern is split up.
 */
import { describe, expect, it } from 'vitest';
import { rectPath } from '../../../test/fixtures/drawing';
import type { PathNode } from '../../core/document/node';
import { makeAnchor, subpathLength, subpathsBounds } from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import { arrowEndFrame, nodeArrowheadPaths, strokeAnchorsOf, trimPathEnds } from './arrowheads';
import {
  alignDashToCorners,
  cornerAlignedDash,
  dashPatternOf,
  readDashes,
  writtenDashes,
} from './dash-alignment';

/**
 * A horizontal line of length 100, so x is also the distance along the path.
 */
const line = [makeAnchor(0, 0), makeAnchor(100, 0)];
/**
 * The stroke width of 2 doubles all numbers of `ARROWHEAD_SHAPES`.
 */
const open = (extra: Partial<PathNode> = {}) =>
  rectPath('a', 0, 0, 1, 1, {
    anchors: line,
    closed: false,
    stroke: { type: 'solid', color: '#000000' },
    strokeWidth: 2,
    ...extra,
  });

describe('arrowheads', () => {
  it('lie beyond the end, or on it with a shorter line', () => {
    const beyond = open({ arrowEnd: { shape: 'triangle' } });
    // The triangle is 4.5 long and attached at -4. Times 2, it starts 1 before the end of the
    // line, at 99, and is 9 wide.
    expect(subpathsBounds(nodeArrowheadPaths(beyond))).toMatchObject({ x: 99, w: 9 });
    // The same array shows that nothing was trimmed.
    expect(strokeAnchorsOf(beyond)).toBe(line);
    const atEnd = open({
      arrowEnd: { shape: 'triangle', align: 'end' },
      arrowStart: { shape: 'bar', align: 'end', scale: 400 },
    });
    expect(subpathsBounds(nodeArrowheadPaths(atEnd))).toMatchObject({ x: 0, w: 100 });
    // The scale is a percentage. The bar takes 0.5 × 2 × 4 = 4 from the start, and the triangle 4
    // × 2 = 8 from the end.
    expect(strokeAnchorsOf(atEnd)!.map(({ x }) => x)).toEqual([4, 92]);
  });

  // Each case spoils one condition of an otherwise valid arrowhead. `toString` is a name that
  // every plain object inherits, so a simple lookup in the table of shapes would find a function.
  it.each([
    ['a closed path', { closed: true }],
    ['a single anchor', { anchors: line.slice(0, 1) }],
    ['no stroke', { stroke: null }],
    ['no width', { strokeWidth: 0 }],
    ['an unknown shape', { arrowEnd: { shape: 'toString', align: 'end' } }],
  ] as [string, Partial<PathNode>][])('are missing with %s', (_, extra) => {
    const node = open({ arrowEnd: { shape: 'arrow', align: 'end' }, ...extra });
    expect(nodeArrowheadPaths(node)).toEqual([]);
    expect(strokeAnchorsOf(node)).toBe(node.anchors);
  });

  it('follow the chord where the curve has no direction', () => {
    // The second anchor has no handle, so the derivative at the end is zero.
    const curve: Anchor[] = [makeAnchor(0, 0, 0, 0, 50, 50), makeAnchor(100, 0)];
    // The direction is that from anchor to anchor, not the one from the handle at (50, 50), which
    // would point up.
    expect(arrowEndFrame(curve, 'end')).toEqual({ x: 100, y: 0, dx: 1, dy: 0 });
    // At the start, the direction out of the path is opposite to the handle.
    expect(arrowEndFrame(curve, 'start')!.dx).toBeCloseTo(-Math.SQRT1_2);
    // Two anchors at one place have no chord either.
    expect(arrowEndFrame([makeAnchor(1, 1), makeAnchor(1, 1)], 'end')).toBeNull();
  });

  it('leave of a curve what lies between them', () => {
    const curve = [
      makeAnchor(0, 0, 0, 0, 0, 50),
      makeAnchor(50, 50, 20, 50, 80, 50),
      makeAnchor(100, 0, 100, 50),
    ];
    const whole = subpathLength(curve, false);
    expect(subpathLength(trimPathEnds(curve, 10, 20), false)).toBeCloseTo(whole - 30, 1);
    // The cut from the end goes 10 beyond the middle anchor into the first segment. With the 5 at
    // the start, half the length minus 15 remains.
    expect(subpathLength(trimPathEnds(curve, 5, whole / 2 + 10), false)).toBeCloseTo(whole / 2 - 15, 1);
    // Even when nothing is left to draw, one anchor remains.
    expect(trimPathEnds(curve, 0, 1000)).toHaveLength(1);
    // The trimming must not change the anchors it was given.
    expect(curve[2].x).toBe(100);
  });
});

describe('fitted dashes', () => {
  it('carry whole repeats around a closed path', () => {
    // 12 stands for a dash and a gap of 12. Four repeats of 24 fit best into 100 and are stretched
    // to 25. The offset of half a dash puts the start of the path in the middle of one.
    expect(alignDashToCorners([12], 100, true)).toEqual({ dash: [12.5, 12.5], offset: 6.25 });
    // An odd number of entries is doubled so that dashes and gaps alternate. The period of 18 fits
    // twice into 36 without stretching.
    expect(alignDashToCorners([4, 3, 2], 36, true)).toEqual({ dash: [4, 3, 2, 4, 3, 2], offset: 2 });
  });

  it('meet both ends of an open path with a dash', () => {
    // Includes odd patterns, dots of length 0 and dashes longer than the path.
    const patterns = [[12], [10, 5], [3, 20], [30, 2], [10, 3, 2, 3], [1, 2, 3], [0, 10], [200, 200]];
    for (const pattern of patterns) {
      for (const length of [3, 20, 47, 100, 333.3]) {
        const { dash, offset } = alignDashToCorners(pattern, length, false)!;
        const period = dash.reduce((sum, entry) => sum + entry, 0);
        // Both ends have to lie on a dash. Dots may miss the end by a thousandth of the length, as
        // the last one is just before it.
        for (const place of [0, length])
          expect(distanceToDash(dash, (offset + place) % period, period)).toBeLessThan(
            pattern[0] ? 1e-6 : length / 1000,
          );
      }
    }
  });

  // Where a dot gets a length of 0.001, the gap after it loses as much, so the period stays the
  // same.
  it.each([
    ['round', [12, 6, 0, 6], [12, 6, 0.001, 5.999]],
    ['round', [0, 6], [0, 6]],
    ['square', [0, 6], [0.001, 5.999]],
    ['butt', [12, 6, 0, 6], [12, 6, 0, 6]],
  ] as const)('have %s dots that other programs draw, too: %j', (cap, dash, written) => {
    expect(writtenDashes(dash, cap)).toEqual(written);
    // Reading the written pattern brings the exact zeros back.
    expect(readDashes(written)).toEqual(dash);
  });

  it('keep the gaps between dots where these fit, with one just before the end', () => {
    const { dash, offset } = alignDashToCorners([0, 4], 100, false)!;
    expect([dash[0], offset]).toEqual([0, 0]);
    expect(dash[1]).toBeCloseTo(4, 2);
    // The gap is slightly less than 4, so the dot after 25 gaps is still within the path.
    expect(25 * dash[1]).toBeLessThan(100);
  });

  it('lie around each corner, however long the sides are', () => {
    const sides = [100, 37, 100, 37];
    const closed = rectPath('r', 0, 0, 100, 37, { dash: [10, 5], dashAlign: 'corners' });
    const around = dashPatternOf(closed)!;
    const whole = around.dash.reduce((sum, entry) => sum + entry, 0);
    // One period covers the whole perimeter, 2 × (100 + 37), as sides of different lengths need
    // different gaps.
    expect(whole).toBeCloseTo(274);
    let place = 0;
    for (const side of sides) {
      // Dashes of about 10 are centered on the corners, so 3 to either side is still inside.
      // Adding `whole` keeps the place before the first corner from being negative.
      for (const beside of [-3, 3])
        expect(distanceToDash(around.dash, (around.offset + place + beside + whole) % whole, whole)).toBe(0);
      place += side;
    }
    const corner = open({ dash: [10, 5], dashAlign: 'corners' });
    const anchors = [makeAnchor(0, 0), makeAnchor(40, 0), makeAnchor(40, 33)];
    const { dash, offset } = dashPatternOf({ ...corner, anchors } as PathNode)!;
    expect(offset).toBe(0);
    // Whole dashes at the ends, and half of one at each side of the corner.
    expect(dash.reduce((sum, entry) => sum + entry, 0)).toBeGreaterThan(73);
    // The path has its corner at 40 and ends at 40 + 33. The huge period keeps repeats of the
    // pattern out of the measurement.
    for (const corner of [0, 40, 73]) expect(distanceToDash(dash, corner, 1e9)).toBeLessThan(1e-6);
  });

  it('are for paths with a real pattern', () => {
    const dashed = open({ dash: [5, 5], dashOffset: 3, dashAlign: 'corners' });
    expect(cornerAlignedDash(dashed)).not.toBeNull();
    expect(dashPatternOf({ ...dashed, dashAlign: undefined })).toEqual({ dash: [5, 5], offset: 3 });
    // A pattern without any length can't be fitted and is returned as it is, with its own offset.
    expect(dashPatternOf({ ...dashed, dash: [0] })).toEqual({ dash: [0], offset: 3 });
    expect(dashPatternOf({ ...dashed, dash: [] })).toBeNull();
  });
});

/** How far a place in a pattern is from the nearest dash. */
function distanceToDash(dash: number[], place: number, period: number): number {
  let nearest = Number.POSITIVE_INFINITY;
  let start = 0;
  for (let i = 0; i < dash.length; i += 2) {
    // The repeats before and after count as well. With a dash of 10 in a period of 20, the place
    // 19 is 9 behind this dash but only 1 before the next.
    for (const from of [start - period, start, start + period])
      nearest = Math.min(nearest, Math.max(0, from - place, place - from - dash[i]));
    start += dash[i] + dash[i + 1];
  }
  return nearest;
}
