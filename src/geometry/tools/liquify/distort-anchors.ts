import { seededRandom } from '../../../base/random';
import { isSmoothAnchor } from '../../../core/geometry/curves';
import type { Anchor, Point } from '../../../core/geometry/types';
import { alignHandles } from '../align-handles';
import { brushDistance, type LiquifyBrush, liquifyFalloff, pathTouchesBrush } from './brush';

export type LiquifyOp = 'warp' | 'twirl' | 'pucker' | 'bloat' | 'scallop' | 'crystallize' | 'wrinkle';

/** The tools that add patterns to an outline. The others only bend it. */
export type PatternOp = 'scallop' | 'crystallize' | 'wrinkle';

export function isPatternOp(op: LiquifyOp): op is PatternOp {
  return op === 'scallop' || op === 'crystallize' || op === 'wrinkle';
}

/** The options for one application of the brush. */
export interface LiquifyParams {
  /** The pointer movement, used by Warp. */
  dx?: number;
  dy?: number;
  /** 0 to 1: how far from the center Warp keeps its full strength. */
  intensity?: number;
  /** The rotation of Twirl, in degrees. */
  rate?: number;
  complexity?: number;
  /** 0 to 1: the horizontal and vertical strength of Wrinkle. */
  horizontal?: number;
  vertical?: number;
  /** The parts of an anchor that the pattern tools move. */
  anchors?: boolean;
  inHandles?: boolean;
  outHandles?: boolean;
}

/**
 * Applies the brush once and returns the anchors. Anchors outside the brush keep their records; if nothing
 * changes, the list itself is returned. The same seed gives the same result.
 */
export function liquifyAnchors(
  anchors: Anchor[],
  closed: boolean,
  op: LiquifyOp,
  brush: LiquifyBrush,
  strength: number,
  params: LiquifyParams,
  seed: number,
): Anchor[] {
  if (!pathTouchesBrush(anchors, closed, brush)) return anchors;
  const touch: Touch = { op, brush, strength, params, random: seededRandom(seed) };
  const moves = isPatternOp(op)
    ? { point: params.anchors !== false, in: !!params.inHandles, out: !!params.outHandles }
    : { point: true, in: true, out: true };
  let result: Anchor[] | null = null;
  for (let i = 0; i < anchors.length; i++) {
    const anchor = anchors[i];
    const weight = liquifyFalloff(brush, anchor.x, anchor.y);
    const moved =
      weight > 0 ? distortAnchor(touch, anchor, weight, moves) : bendHandles(touch, anchor, moves);
    if (moved === anchor) continue;
    result ??= anchors.slice();
    result[i] = moved;
  }
  return result ?? anchors;
}

interface Touch {
  op: LiquifyOp;
  brush: LiquifyBrush;
  strength: number;
  params: LiquifyParams;
  random: () => number;
}

interface Moves {
  point: boolean;
  in: boolean;
  out: boolean;
}

/** Moves the handles of an anchor outside the brush if they reach into it. */
function bendHandles(touch: Touch, anchor: Anchor, moves: Moves): Anchor {
  const { brush } = touch;
  const into = moves.in ? liquifyFalloff(brush, anchor.ix, anchor.iy) : 0;
  const out = moves.out ? liquifyFalloff(brush, anchor.ox, anchor.oy) : 0;
  if (!into && !out) return anchor;
  const before = liquifyDisplace(touch, anchor.ix, anchor.iy, into);
  const after = liquifyDisplace(touch, anchor.ox, anchor.oy, out);
  return keptSmooth(anchor, { ...anchor, ix: before.x, iy: before.y, ox: after.x, oy: after.y });
}

function distortAnchor(touch: Touch, anchor: Anchor, weight: number, moves: Moves): Anchor {
  const { op, brush } = touch;
  const { x, y, ix, iy, ox, oy } = anchor;
  const to = moves.point ? liquifyDisplace(touch, x, y, weight) : anchor;
  if (!isPatternOp(op)) {
    const before = liquifyDisplace(touch, ix, iy, liquifyFalloff(brush, ix, iy));
    const after = liquifyDisplace(touch, ox, oy, liquifyFalloff(brush, ox, oy));
    return keptSmooth(anchor, {
      x: to.x,
      y: to.y,
      ix: before.x,
      iy: before.y,
      ox: after.x,
      oy: after.y,
    });
  }
  // Handles move with their anchor. Those selected in the options are also distorted.
  const moveHandle = (hx: number, hy: number, isShaped: boolean): Point => {
    const carried = { x: to.x + hx - x, y: to.y + hy - y };
    return isShaped ? shapeHandle(touch, op, to, carried, weight) : carried;
  };
  const into = moveHandle(ix, iy, moves.in);
  const out = moveHandle(ox, oy, moves.out);
  return { x: to.x, y: to.y, ix: into.x, iy: into.y, ox: out.x, oy: out.y };
}

/**
 * Aligns the handles of a smooth anchor again. The brush moves them differently, which would create a corner.
 */
function keptSmooth(before: Anchor, after: Anchor): Anchor {
  if (!isSmoothAnchor(before)) return after;
  const { x, y, ix, iy, ox, oy } = before;
  // If one handle is outside the brush, it determines the direction.
  const isHeld = after.x === x && after.y === y;
  if (isHeld && after.ix === ix && after.iy === iy) alignHandles(after, x - ix, y - iy);
  else if (isHeld && after.ox === ox && after.oy === oy) alignHandles(after, ox - x, oy - y);
  else alignHandles(after, after.ox - after.ix, after.oy - after.iy);
  return after;
}

/** Distorts a handle for the pattern tools, after it was moved with its anchor. */
function shapeHandle(touch: Touch, op: PatternOp, anchor: Point, handle: Point, weight: number): Point {
  const { brush, strength, params } = touch;
  const { x, y } = handle;
  if (op === 'wrinkle') return liquifyDisplace(touch, x, y, weight);
  if (op === 'crystallize') {
    const kept = 1 - Math.min(1, 0.2 * weight * strength);
    return { x: anchor.x + (x - anchor.x) * kept, y: anchor.y + (y - anchor.y) * kept };
  }
  const dx = anchor.x - brush.cx;
  const dy = anchor.y - brush.cy;
  const away = Math.hypot(dx, dy) || 1;
  const reach = Math.max(brush.w, brush.h) / 2;
  const push = reach * 0.05 * weight * strength * (1 + (params.complexity ?? 1) / 5);
  return { x: x + (dx / away) * push, y: y + (dy / away) * push };
}

/** Returns the new position of a point, given the brush's influence on it. */
function liquifyDisplace(touch: Touch, x: number, y: number, weight: number): Point {
  if (weight <= 0) return { x, y };
  const { op, brush, strength, params, random } = touch;
  const { cx, cy, w, h } = brush;
  const force = weight * strength;
  /** Moves the point by a fraction of its distance to the center, or away from it if negative. */
  const toward = (part: number): Point => ({ x: x + (cx - x) * part, y: y + (cy - y) * part });
  switch (op) {
    case 'warp': {
      const push = weight ** Math.max(0.25, 1.5 - (params.intensity ?? 1));
      return { x: x + (params.dx ?? 0) * push, y: y + (params.dy ?? 0) * push };
    }
    case 'twirl': {
      const angle = ((params.rate ?? 40) * Math.PI * force) / 180;
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      return { x: cx + (x - cx) * cos - (y - cy) * sin, y: cy + (x - cx) * sin + (y - cy) * cos };
    }
    case 'pucker':
      return toward(Math.min(1, 0.12 * force));
    case 'bloat':
      return toward(-0.24 * force * Math.max(0, 1 - brushDistance(brush, x, y)));
    case 'scallop':
      return toward(Math.min(1, 0.08 * force));
    case 'crystallize':
      return toward(-0.1 * force * (0.4 + random()));
    case 'wrinkle': {
      const most = (Math.max(w, h) / 2) * 0.06 * force;
      const aside = (2 * random() - 1) * most * (params.horizontal ?? 0);
      return { x: x + aside, y: y + (2 * random() - 1) * most * (params.vertical ?? 1) };
    }
  }
}
