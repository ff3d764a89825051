/*
 * Bends outlines inside their bounding box by moving points with one formula per style. Untyped
 * settings are first turned into complete options with shares from -1 to 1. From these and a box,
 * a mapping is built that moves each point relative to the center, stretches it by the two
 * distortions, bends it and moves it back. The formulas share no state and write their result into
 * a point that the caller passes in.
 */
import { clamp } from '../../base/numbers';
import type { Point, Rect, Subpath } from '../../core/geometry/types';
import { distortSubpaths, type PointMapping } from './distort-subpaths';
import { DEFAULT_WARP, type WarpOptions, type WarpStyle } from './effect-options';

/**
 * Maps a point for a warp style. Coordinates are relative to the center of a box with the half sizes `hw` and
 * `hh`.
 */
type WarpFunction = (x: number, y: number, hw: number, hh: number, bend: number, to: Point) => void;

const WARP_FUNCTIONS: Readonly<Record<WarpStyle, WarpFunction>> = {
  arc(x, y, hw, _hh, bend, to) {
    const angle = bend * Math.PI;
    // The radius grows without limit as the bend nears 0, so an almost flat arc leaves the point
    // where it is.
    if (Math.abs(angle) < 1e-6) return set(to, x, y);
    const radius = (2 * hw) / angle;
    // The line through the center keeps its length of 2 * hw. With a bend of 0.5 the angle is 90
    // degrees, so the left and right ends turn by 45 degrees each way.
    const turn = x / radius;
    set(to, (radius - y) * Math.sin(turn), radius - (radius - y) * Math.cos(turn));
  },
  arcLower(x, y, hw, hh, bend, to) {
    // The last factor is 0 at the top edge and 1 at the bottom, so the top stays straight. With a
    // bend of 0.5, the middle of the bottom edge moves down by hh.
    set(to, x, y + bend * 2 * hh * hump(x / hw) * ((y / hh + 1) / 2));
  },
  arcUpper(x, y, hw, hh, bend, to) {
    set(to, x, y - bend * 2 * hh * hump(x / hw) * ((1 - y / hh) / 2));
  },
  arch(x, y, hw, hh, bend, to) {
    set(to, x, y - bend * 1.5 * hh * hump(x / hw));
  },
  bulge(x, y, hw, _hh, bend, to) {
    set(to, x, y + bend * hump(x / hw) * y);
  },
  shellLower(x, y, hw, hh, bend, to) {
    set(to, x, -hh + (y + hh) * shell(x / hw, bend));
  },
  shellUpper(x, y, hw, hh, bend, to) {
    set(to, x, hh - (hh - y) * shell(x / hw, bend));
  },
  flag(x, y, hw, hh, bend, to) {
    set(to, x, y + bend * hh * Math.sin(Math.PI * (x / hw)));
  },
  wave(x, y, hw, hh, bend, to) {
    const turn = 2 * Math.PI * (x / hw);
    set(to, x, 0.7 * bend * hh * Math.sin(turn) + y * (1 - 0.4 * bend * Math.cos(turn)));
  },
  fish(x, y, hw, _hh, bend, to) {
    // The sine runs from 0 at the left edge through 1 at a third of the width to -1 at the right.
    // A bend of 1 would shrink the right edge to nothing, so the factor stops at 0.02.
    set(to, x, y * Math.max(0.02, 1 + bend * Math.sin(0.75 * Math.PI * (x / hw + 1))));
  },
  rise(x, y, hw, hh, bend, to) {
    set(to, x, y - bend * hh * Math.sin((Math.PI / 2) * (x / hw)) * (1 + 0.25 * (y / hh)));
  },
  fisheye(x, y, hw, hh, bend, to) {
    const away = Math.sqrt((x / hw) ** 2 + (y / hh) ** 2);
    const factor = away >= 1 ? 1 : 1 + bend * (1 - away) ** 2;
    set(to, x * factor, y * factor);
  },
  inflate(x, y, hw, hh, bend, to) {
    const factor = 1 + 0.45 * bend * hump(x / hw) * hump(y / hh);
    set(to, x * factor, y * factor);
  },
  squeeze(x, y, hw, hh, bend, to) {
    set(to, x * (1 - 0.4 * bend * hump(y / hh)), y * (1 + 0.4 * bend * hump(x / hw)));
  },
  twist(x, y, hw, hh, bend, to) {
    const [u, v] = [x / hw, y / hh];
    const away = u * u + v * v;
    if (away >= 1) return set(to, x, y);
    // The turn fades to 0 at the ellipse that touches the box, so it joins the unmoved points
    // outside without a jump.
    const turn = Math.PI * bend * (1 - away) ** 2;
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
    set(to, hw * (u * cos - v * sin), hh * (u * sin + v * cos));
  },
};

function isWarpStyle(id: unknown): id is WarpStyle {
  // Checks own keys only, so inherited names such as "toString" don't count as styles.
  return typeof id === 'string' && Object.hasOwn(WARP_FUNCTIONS, id);
}

/** Returns valid options. Replaces invalid and missing values with defaults. */
export function normalizeWarp(options: Partial<Record<keyof WarpOptions, unknown>> = {}): WarpOptions {
  const { style, vertical } = options;
  const share = (value: unknown, missing: number) => {
    // Null and undefined become the default here, text that isn't a number one line below. A value
    // of 3 is clamped to 1.
    const number = Number(value ?? missing);
    return Number.isFinite(number) ? clamp(number, -1, 1) : missing;
  };
  return {
    style: isWarpStyle(style) ? style : DEFAULT_WARP.style,
    bend: share(options.bend, DEFAULT_WARP.bend),
    vertical: !!vertical,
    distortH: share(options.distortH, 0),
    distortV: share(options.distortV, 0),
  };
}

/** Returns the mapping for a warp. Boxes that are almost lines are treated as slightly wider. */
export function warpMapping(warp: Readonly<WarpOptions>, bounds: Rect): PointMapping {
  const { bend, vertical, distortH, distortV } = warp;
  const bendPoint = WARP_FUNCTIONS[warp.style];
  const w = Math.max(bounds.w, 1e-6);
  const h = Math.max(bounds.h, 1e-6);
  const hw = Math.max(w, h * 0.01) / 2;
  const hh = Math.max(h, w * 0.01) / 2;
  const cx = bounds.x + bounds.w / 2;
  const cy = bounds.y + bounds.h / 2;
  return (x, y, to) => {
    // Both factors use the original position. A distortV of 0.5 gives 1.5 at the bottom edge and
    // 0.5 at the top. The minimum keeps an edge from collapsing or flipping.
    const width = distortV ? Math.max(0.01, 1 + distortV * ((y - cy) / hh)) : 1;
    const height = distortH ? Math.max(0.01, 1 + distortH * ((x - cx) / hw)) : 1;
    const dx = (x - cx) * width;
    const dy = (y - cy) * height;
    if (!bend) return set(to, cx + dx, cy + dy);
    if (!vertical) {
      bendPoint(dx, dy, hw, hh, bend, to);
      return set(to, cx + to.x, cy + to.y);
    }
    // A vertical warp swaps the axes and half sizes, then swaps the result back below.
    bendPoint(dy, dx, hh, hw, bend, to);
    set(to, cx + to.y, cy + to.x);
  };
}

/** Warps outlines within their bounding box. Returns the same array if there is nothing to warp. */
export function warpSubpaths<S extends Subpath>(
  subpaths: S[],
  warp: Readonly<WarpOptions>,
  bounds: Rect,
  tolerance = clamp(Math.hypot(bounds.w, bounds.h) * 0.0005, 0.02, 0.25),
): S[] {
  if (!warp.bend && !warp.distortH && !warp.distortV) return subpaths;
  return distortSubpaths(subpaths, warpMapping(warp, bounds), { tolerance });
}

function set(point: Point, x: number, y: number): void {
  point.x = x;
  point.y = y;
}

/** Returns 1 in the middle and 0 at both edges. */
function hump(share: number): number {
  // Negative beyond the edges, which distorted points can reach: a share of 1.5 gives -1.25.
  return 1 - share * share;
}

function shell(share: number, bend: number): number {
  // Gives 1 + bend in the middle and 1 - bend at the edges, but at least 0.02.
  return Math.max(0.02, 1 + bend * (1 - 2 * share * share));
}
