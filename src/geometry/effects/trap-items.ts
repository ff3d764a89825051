/*
 * Builds trapping strips by pairing nearby faces, drawing a band along the border of one face and
 * intersecting it with the other. The engine is passed in as `run`, and its answers may still be
 * undefined. The loop goes on after such an answer, so one call asks for as much as it can, and
 * the strips are handed out only once no answer is missing.
 */
import type { SolidPaint } from '../../core/document/paint-types';
import type { StyledSubpaths } from '../../core/document/styled-outlines';
import type { Point } from '../../core/geometry/types';
import {
  GeomOp,
  type GeomOpCode,
  type GeomResult,
  type GeomShape,
} from '../../engines/geometry/geometry-codec';
import { strokeEngineParams } from '../../engines/geometry/stroke-params';
import { mixInks } from '../../engines/paint/mix-inks';
import { relativeLuminance, solidHex } from './mix-colors';
import type { TrapOptions } from './trap-options';

/** Runs an operation of the geometry engine. Returns null if it fails, undefined while there is no result. */
export type RunOperation = (
  op: GeomOpCode,
  shapes: readonly GeomShape[],
  params?: readonly number[],
) => readonly GeomResult[] | null | undefined;

/** A face with a solid color, and its bounding box. */
interface Candidate {
  item: StyledSubpaths;
  color: string;
  /**
   * Decides which face of a pair spreads into the other.
   */
  light: number;
  low: Point;
  high: Point;
  /** The band along its border, computed on demand. */
  band?: GeomShape | null;
}

/**
 * Returns thin overprinting strips along the borders between faces of different colors, so that misregistered
 * plates leave no gaps. Returns null while any result is missing.
 */
export function trapItems(
  items: readonly StyledSubpaths[],
  { thickness, tint, reverse }: TrapOptions,
  run: RunOperation,
): StyledSubpaths[] | null {
  const width = Math.max(thickness, 0.01);
  // Half of a stroke lies on each side of the border, so the width is doubled: a thickness of 0.25
  // needs a stroke of 0.5 to reach 0.25 into the neighbor.
  const params = strokeEngineParams({
    strokeWidth: 2 * width,
    strokeJoin: 'round',
    strokeCap: 'round',
    miterLimit: 4,
  });
  let isComplete = true;
  const ask: RunOperation = (...question) => {
    const results = run(...question);
    // Only undefined marks the whole result as incomplete. A null from a failed operation just
    // leaves out the strips that depend on it.
    isComplete &&= results !== undefined;
    return results;
  };
  const bandAlong = (face: Candidate): GeomShape | null => {
    const results = ask(GeomOp.STROKE, [{ subpaths: unpainted(face.item) }], params) ?? [];
    const subpaths = results.flatMap(result => result.subpaths.filter(({ anchors }) => anchors.length > 1));
    return subpaths.length ? { subpaths, filled: true } : null;
  };

  const strips = neighbors(items.flatMap(candidateOf), width).flatMap(([first, second]) => {
    if (first.color === second.color) return [];
    // Yellow (lightness about 0.93) spreads into blue (about 0.07), or the other way round with
    // `reverse`. At equal lightness the first face spreads, or the second with `reverse`.
    const spreads = reverse ? first.light < second.light : first.light >= second.light;
    const [spreading, covered] = spreads ? [first, second] : [second, first];
    // Undefined means not yet asked, and null means no band. Keeping both apart lets a face with
    // several neighbors be stroked only once per call.
    if (spreading.band === undefined) spreading.band = bandAlong(spreading);
    if (!spreading.band) return [];
    const shapes = [spreading.band, { subpaths: unpainted(covered.item), filled: true }];
    const subpaths = ask(GeomOp.INTERSECT, shapes)?.[0]?.subpaths;
    return subpaths?.length ? trapItem(spreading, subpaths, tint) : [];
  });
  return isComplete ? strips : null;
}

function trapItem(
  { item, color }: Candidate,
  subpaths: StyledSubpaths['subpaths'],
  tint: number,
): StyledSubpaths {
  const spread = item.style.fill as SolidPaint;
  // The tint is turned into a share of white: 0.4 mixes in white at a rate of 0.6, and 1 at a rate
  // of 0.
  const fill = { type: 'solid', ...mixInks({ ...spread, color }, { color: '#ffffff' }, 1 - tint) } as const;
  const style = { ...item.style, fill, stroke: null, strokeWidth: 0, effects: [], overprintFill: true };
  return { ...item, style, fillRule: 'nonzero', subpaths };
}

function unpainted({ subpaths }: StyledSubpaths): StyledSubpaths['subpaths'] {
  return subpaths.filter(({ paint }) => !paint);
}

/**
 * The empty array makes `flatMap` drop faces without a solid color or outlines.
 */
function candidateOf(item: StyledSubpaths): Candidate | [] {
  const color = solidHex(item.style.fill);
  if (!color || !item.subpaths.length) return [];
  const low = { x: Number.POSITIVE_INFINITY, y: Number.POSITIVE_INFINITY };
  const high = { x: Number.NEGATIVE_INFINITY, y: Number.NEGATIVE_INFINITY };
  for (const { anchors } of item.subpaths)
    for (const { x, y, ix, iy, ox, oy } of anchors) {
      // Handles are included because a curve can extend past its anchors but not past the hull of
      // anchors and handles. The box may be too large, never too small.
      low.x = Math.min(low.x, x, ix, ox);
      low.y = Math.min(low.y, y, iy, oy);
      high.x = Math.max(high.x, x, ix, ox);
      high.y = Math.max(high.y, y, iy, oy);
    }
  return { item, color, light: relativeLuminance(color), low, high };
}

/** Returns the pairs whose bounding boxes are within a distance, in list order. */
function neighbors(faces: readonly Candidate[], distance: number): [Candidate, Candidate][] {
  const order = [...faces.keys()].sort((a, b) => faces[a].low.x - faces[b].low.x);
  const pairs: [number, number][] = [];
  order.forEach((a, place) => {
    const { low, high } = faces[a];
    for (let next = place + 1; next < order.length; next++) {
      const b = order[next];
      const other = faces[b];
      // Faces are sorted by their left edge, so all later ones are too far away as well. With a
      // distance of 0.25 and a right edge at 100, a face starting at 100.3 ends the search. The
      // vertical test can only skip, as the order says nothing about y.
      if (other.low.x > high.x + distance) break;
      if (other.low.y > high.y + distance || low.y > other.high.y + distance) continue;
      pairs.push(a < b ? [a, b] : [b, a]);
    }
  });
  // Restores list order after the sweep from left to right, so the order of the strips doesn't
  // depend on where the faces lie.
  pairs.sort((p, q) => p[0] - q[0] || p[1] - q[1]);
  return pairs.map(([a, b]) => [faces[a], faces[b]]);
}
