import type { Node, StyleFields } from '../../core/document/node';
import type { PaintedSubpath } from '../../core/document/styled-outlines';
import { pathAlong } from '../../core/live/line-after-effects';
import type { PathEffectContext } from '../../core/live/path-effect-registry';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { fillRuleOf } from '../../core/render/node-path';
import { isUniformProfile } from '../../engines/brushes/width-profile';
import { GeomOp, type GeomResult } from '../../engines/geometry/geometry-codec';
import { offsetEngineParams, strokeEngineParams } from '../../engines/geometry/stroke-params';
import { nodeArrowheadPaths, strokeAnchorsOf } from '../../engines/paint/arrowheads';
import { dashPatternOf } from '../../engines/paint/dash-alignment';
import { geometryForEffect } from './cached-geometry';

export interface OffsetPath {
  offset: number;
  joins: StyleFields['strokeJoin'];
  miterLimit: number;
}

/** Enlarges or reduces closed outlines. Open ones become a band that extends by the offset on both sides. */
export function offsetPathEffect(
  subpaths: PaintedSubpath[],
  { offset, joins, miterLimit }: OffsetPath,
  context: PathEffectContext,
): PaintedSubpath[] {
  if (!offset) return subpaths;
  const { node, pending } = context;
  const options = { pending, owner: ownerOf(node) };
  const evenodd = fillRuleOf(node) === 'evenodd';
  return perPaintGroup(node, subpaths, plain => {
    const [closed, open] = [true, false].map(wanted => plain.filter(each => each.closed === wanted));
    const grown = (): PaintedSubpath[] => {
      const shape = { subpaths: closed, filled: true, evenodd };
      const params = offsetEngineParams(offset, joins, miterLimit);
      return resultSubpaths(geometryForEffect(GeomOp.OFFSET, [shape], params, options)) ?? closed;
    };
    const widened = (): PaintedSubpath[] => {
      const params = strokeEngineParams({ strokeWidth: 2 * offset, strokeJoin: joins, miterLimit });
      return resultSubpaths(geometryForEffect(GeomOp.STROKE, [{ subpaths: open }], params, options)) ?? open;
    };
    return [...(closed.length ? grown() : []), ...(open.length && offset > 0 ? widened() : open)];
  });
}

/**
 * Converts the stroke to an outline filled with the stroke's paint. It looks the same, but the next effects
 * change the stroke's edges. Brush strokes and width profiles are already outlines.
 */
export function outlineStrokeEffect(
  subpaths: PaintedSubpath[],
  { node, pending }: PathEffectContext,
): PaintedSubpath[] {
  if (!node.stroke || !((node.strokeWidth ?? 0) > 0)) return subpaths;
  if (node.brush?.id || !isUniformProfile(node.widthProfile)) return subpaths;
  const shape = { filled: !!node.fill, evenodd: fillRuleOf(node) === 'evenodd' };
  return perPaintGroup(node, subpaths, (plain, paint) => {
    if (paint) return plain;
    const line = pathAlong(node, plain);
    const arrowheads = nodeArrowheadPaths(line);
    const stroked = arrowheads.length ? [{ anchors: strokeAnchorsOf(line)!, closed: false }] : plain;
    const params = strokeEngineParams(node, dashPatternOf(line));
    const options = { pending, owner: ownerOf(node) };
    const band = resultSubpaths(
      geometryForEffect(GeomOp.STROKE, [{ ...shape, subpaths: stroked }], params, options),
    );
    if (!band) return plain;
    const filled = node.fill ? plain.map(each => ({ ...each, paint: WITHOUT_STROKE })) : [];
    const areas = band.map(each => ({ ...each, paint: AS_FILL }));
    return [...filled, ...areas, ...arrowheads.map(each => ({ ...each, paint: BESIDE_FILL }))];
  });
}

const WITHOUT_STROKE = Object.freeze({ stroke: null });
const AS_FILL = Object.freeze({ fill: 'stroke', stroke: null });
/**
 * Differs from `AS_FILL`, so that arrowheads form a separate shape. Together with the line, they could cut
 * holes where they overlap it.
 */
const BESIDE_FILL = Object.freeze({ ...AS_FILL, strokeWidth: 0 });

/** Calls `reshape` for the outlines of each paint. Results keep the paint of their outlines. */
function perPaintGroup(
  node: Node,
  subpaths: PaintedSubpath[],
  reshape: (subpaths: PaintedSubpath[], paint?: PaintedSubpath['paint']) => PaintedSubpath[],
): PaintedSubpath[] {
  const groups = groupSubpathsByPaint(node, subpaths);
  if (!groups) return reshape(subpaths);
  return groups.flatMap(group => {
    const { paint } = group.subpaths[0];
    const plain = group.subpaths.map(({ anchors, closed }) => ({ anchors, closed }));
    const reshaped = reshape(plain, paint);
    return paint ? reshaped.map(subpath => ({ ...subpath, paint })) : reshaped;
  });
}

/** Returns the outlines of all results, or null without results. */
export function resultSubpaths(results: readonly GeomResult[] | undefined): PaintedSubpath[] | null {
  return results?.flatMap(({ subpaths }) => subpaths.filter(({ anchors }) => anchors.length > 1)) ?? null;
}

/**
 * Returns the id under which the engine's results for a node are cached. Virtual copies share that of their
 * source.
 */
export function ownerOf(node: Node): string {
  return node.source ?? node.id;
}
