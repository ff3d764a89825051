import { describe, expect, it } from 'vitest';
import {
  cubicPoint,
  makeAnchor,
  nearestOnSubpath,
  segmentAt,
  segmentCount,
} from '../../core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Point, Rect, Subpath } from '../../core/geometry/types';
import { distortSubpaths, mappingJacobian, type PointMapping } from './distort-subpaths';
import { DEFAULT_WARP, UNIT_SQUARE_CORNERS, WARP_STYLES, type WarpOptions } from './effect-options';
import { bilinearCornerMap, freeDistortSubpaths } from './free-distort';
import { twistSubpaths } from './twist';
import { normalizeWarp, warpMapping, warpSubpaths } from './warp';

const BOX: Rect = { x: 100, y: 50, w: 200, h: 80 };
const rect: Subpath = { anchors: roundedRectAnchors(BOX.x, BOX.y, BOX.w, BOX.h), closed: true };
const ellipse: Subpath = { anchors: ellipseAnchors(BOX.x, BOX.y, BOX.w, BOX.h), closed: true };

const same: PointMapping = (x, y, to) => Object.assign(to, { x, y });

function mapped(mapping: PointMapping, x: number, y: number): Point {
  const to = { x: 0, y: 0 };
  mapping(x, y, to);
  return to;
}

/** How far the result runs at worst from where the mapping takes the points of its source. */
function worstError({ anchors, closed }: Subpath, mapping: PointMapping, result: Subpath): number {
  let worst = 0;
  for (let i = 0; i < 40 * segmentCount(anchors, closed); i++) {
    const { x, y } = cubicPoint(segmentAt(anchors, Math.floor(i / 40)), (i % 40) / 40);
    const wanted = mapped(mapping, x, y);
    worst = Math.max(worst, nearestOnSubpath(result.anchors, closed, wanted.x, wanted.y)!.d);
  }
  return worst;
}

describe('distortSubpaths', () => {
  it('keeps a path that the mapping leaves alone, with straight sides free of handles', () => {
    const open = { anchors: [makeAnchor(0, 0, -5, 3), makeAnchor(9, 0, 5, 9, 12, 4)], closed: false, tag: 7 };
    const [square, curve, point, none] = distortSubpaths<Subpath>(
      [rect, open, { anchors: [makeAnchor(1, 2, 0, 0, 3, 3)], closed: true }, { anchors: [], closed: false }],
      same,
    );
    expect(square).toEqual(rect);
    for (const [key, value] of Object.entries(curve.anchors[1]))
      expect(value).toBeCloseTo(open.anchors[1][key as 'x']);
    expect(curve.anchors[0].ix).toBeCloseTo(-5);
    expect(curve).toMatchObject({ tag: 7, closed: false });
    expect(point.anchors).toEqual([makeAnchor(1, 2)]);
    expect(none.anchors).toEqual([]);
  });

  it('stays within a budget that calls share, and ends when the mapping gives no numbers', () => {
    const budget = { left: 100 };
    const wild: PointMapping = (x, y, to) => Object.assign(to, { x: x + 50 * Math.sin(x * 40), y });
    const [first] = distortSubpaths([rect], wild, { budget });
    expect(first.anchors).toHaveLength(104);
    expect(distortSubpaths([rect], wild, { budget })[0].anchors).toHaveLength(4);
    const broken: PointMapping = (_x, y, to) => Object.assign(to, { x: Number.NaN, y });
    expect(distortSubpaths([{ ...rect, closed: false }], broken)[0].anchors).toHaveLength(3 * 512 + 1);
  });

  it('tells how a mapping stretches and turns', () => {
    const turn: PointMapping = (x, y, to) => Object.assign(to, { x: -2 * y, y: 3 * x });
    mappingJacobian(turn, 5, 6, 0.001).forEach((slope, i) => {
      expect(slope).toBeCloseTo([0, 3, -2, 0][i]);
    });
  });
});

describe('warps', () => {
  const tilted: Partial<WarpOptions> = { bend: -0.7, vertical: true, distortH: 0.4, distortV: -0.3 };
  it.each(
    WARP_STYLES.flatMap(({ id }) =>
      [{}, tilted].map(options => ({ ...DEFAULT_WARP, ...options, style: id })),
    ),
  )('follows $style with a bend of $bend', warp => {
    for (const source of [rect, ellipse]) {
      const [result] = warpSubpaths([source], warp, BOX);
      expect(worstError(source, warpMapping(warp, BOX), result)).toBeLessThan(0.15);
      expect(result.anchors.length).toBeLessThan(80);
    }
  });

  it('bends where people expect it', () => {
    const warp = (options: Partial<WarpOptions>, x: number, y: number, box = BOX) =>
      mapped(warpMapping({ ...DEFAULT_WARP, ...options }, box), x, y);
    // The middle line becomes a quarter of a circle.
    const radius = 200 / (Math.PI / 2);
    const end = warp({}, 300, 90);
    expect(end.x).toBeCloseTo(200 + radius * Math.SQRT1_2);
    expect(end.y).toBeCloseTo(90 + radius * (1 - Math.SQRT1_2));
    expect(warp({ style: 'arch' }, 200, 90).y).toBeCloseTo(60);
    expect(warp({ style: 'bulge' }, 200, 50).y).toBeCloseTo(30);
    expect(warp({ style: 'flag', vertical: true }, 200, 70).x).toBeCloseTo(150);
    for (const style of ['twist', 'fisheye'] as const)
      expect(warp({ style }, 100, 50)).toEqual({ x: 100, y: 50 });
    expect(warp({ style: 'arch' }, 50, 5, { x: 0, y: 5, w: 100, h: 0 }).y).toBeCloseTo(5 - 0.5 * 1.5 * 0.5);
    expect(warp({ bend: 0, distortH: 0.5 }, 300, 130)).toEqual({ x: 300, y: 150 });
  });

  it('takes options from anywhere', () => {
    expect(normalizeWarp({ style: 'pencil', bend: 'much', distortH: -3, vertical: 1 })).toEqual({
      ...DEFAULT_WARP,
      distortH: -1,
      vertical: true,
    });
    expect(normalizeWarp({ style: 'fish', bend: 5 })).toMatchObject({ style: 'fish', bend: 1 });
    const input = [rect];
    expect(warpSubpaths(input, { ...DEFAULT_WARP, bend: 0 }, BOX)).toBe(input);
  });
});

describe('free distort and twist', () => {
  it('pulls a box by its corners', () => {
    const corners = [{ x: 0.25, y: 0 }, { x: 1, y: 0.5 }, ...UNIT_SQUARE_CORNERS.slice(2)];
    const input = [rect];
    const [result] = freeDistortSubpaths(input, { corners }, BOX);
    expect(result.anchors.map(({ x, y }) => [x, y])).toEqual([
      [150, 50],
      [300, 90],
      [300, 130],
      [100, 130],
    ]);
    expect(
      worstError(
        ellipse,
        bilinearCornerMap(corners, BOX),
        freeDistortSubpaths([ellipse], { corners }, BOX)[0],
      ),
    ).toBeLessThan(0.1);
    expect(freeDistortSubpaths(input, { corners: UNIT_SQUARE_CORNERS }, BOX)).toBe(input);
  });

  it('turns the middle counter-clockwise and leaves the corners', () => {
    const line = { anchors: [makeAnchor(200, 90), makeAnchor(300, 130)], closed: false };
    const [{ anchors }] = twistSubpaths([line], { angle: 90 }, BOX);
    expect(anchors.at(-1)).toMatchObject({ x: 300, y: 130 });
    // Leaves the middle to the upper right instead of the lower right.
    expect(anchors[0].ox).toBeGreaterThan(200);
    expect(anchors[0].oy).toBeLessThan(90);
  });
});
