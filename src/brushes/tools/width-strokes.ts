import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { CompoundNode, Node, PathNode } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';
import { pathEffectState } from '../../core/live/path-effects';
import { arcLengthSpine, nearestOnSpine, type Spine, type SpineSampler } from '../../engines/brushes/spine';
import { strokeSpines } from '../../engines/brushes/stroke-attributes';
import {
  normalizeWidthProfile,
  type WidthPoint,
  type WidthProfile,
  widthProfileAt,
} from '../../engines/brushes/width-profile';
import { hasStroke, storedProfile } from '../apply-width-profile';
import { strokeSubpathsOf } from '../brush-artwork';

export type WidthSide = 'l' | 'r';

/** An outline of a path, prepared for measuring. */
export interface WidthLine {
  spine: Spine;
  sampler: SpineSampler;
  /** The distance from the path to the edge of the stroke for a width factor of 1, in points. */
  half: number;
}

/** The position of a width point and of its handles on both edges of the stroke. */
export interface WidthPointPlaces extends Record<WidthSide, Point> {
  center: Point;
}

export function hasEditableWidths(node: Node | null | undefined): node is PathNode | CompoundNode {
  return isPathOrCompound(node) && hasStroke(node);
}

const known = new WeakMap<Node, { state: unknown; lines: WidthLine[] }>();

/** Returns the outlines that a node's stroke follows. Each has the complete width profile. */
export function widthLines(doc: Document, node: Node): readonly WidthLine[] {
  const state = pathEffectState();
  let found = known.get(node);
  if (found?.state !== state) {
    const half = Math.max(node.strokeWidth!, 0.01) / 2;
    const lines = strokeSpines(strokeSubpathsOf(doc, node).subpaths).map(({ spine }) => ({
      spine,
      sampler: arcLengthSpine(spine),
      half,
    }));
    known.set(node, (found = { state, lines }));
  }
  return found.lines;
}

/** Changes the width profile of a stroke and returns the stored points. Must run inside a transaction. */
export function storeWidths(doc: Document, id: string, points: WidthProfile): WidthPoint[] {
  const node = doc.get(id)!;
  const changed = doc.update(id, { widthProfile: storedProfile(points) });
  // The outlines are unchanged and needn't be measured again during a drag.
  const lines = known.get(node);
  if (changed && lines) known.set(changed, lines);
  return normalizeWidthProfile(changed?.widthProfile);
}

/** Replaces a width point. If a closed path starts and ends with the same width, both ends are changed. */
export function withPoint(
  points: readonly WidthPoint[],
  index: number,
  point: WidthPoint,
  closed: boolean,
): WidthPoint[] {
  const last = points.length - 1;
  const changed = points.with(index, point);
  const isSeam = closed && (index === 0 || index === last) && isSameWidth(points[0], points[last]);
  if (!isSeam) return changed;
  const { l, r } = point;
  return changed.with(last - index, { ...points[last - index], l, r });
}

const isSameWidth = (a: WidthPoint, b: WidthPoint) => a.l === b.l && a.r === b.r;

export function pointPlaces({ sampler, half }: WidthLine, { t, l, r }: WidthPoint): WidthPointPlaces {
  const { x, y, tx, ty } = sampler.at(t * sampler.length);
  const beside = (offset: number) => ({ x: x + ty * offset, y: y - tx * offset });
  return { center: { x, y }, l: beside(l * half), r: beside(-r * half) };
}

/**
 * Returns the distance of a point from an outline, measured at the position `t`. Positive to the left,
 * negative to the right.
 */
export function offsetFrom({ sampler }: WidthLine, t: number, { x, y }: Point): number {
  const at = sampler.at(t * sampler.length);
  return (x - at.x) * at.ty - (y - at.y) * at.tx;
}

/** Returns the position on an outline closest to a point, from 0 to 1. */
export function nearestPlace({ spine }: WidthLine, { x, y }: Point): number {
  return (nearestOnSpine(spine, x, y)?.s ?? 0) / spine.length;
}

/** Returns the position of a point on a node's stroke, or null if it is more than `margin` away from it. */
export function placeOnStroke(
  doc: Document,
  node: Node,
  { x, y }: Point,
  margin: number,
): { line: number; t: number } | null {
  let best: { line: number; t: number; d: number } | null = null;
  const lines = widthLines(doc, node);
  lines.forEach(({ spine }, line) => {
    const near = nearestOnSpine(spine, x, y);
    if (near && !(best && best.d <= near.d)) best = { line, t: near.s / spine.length, d: near.d };
  });
  if (!best) return null;
  const { line, t, d } = best as { line: number; t: number; d: number };
  const { l, r } = widthProfileAt(node.widthProfile)(t);
  return d <= Math.max(l, r) * lines[line].half + margin ? { line, t } : null;
}
