import type { DocumentView } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import { makeAnchor, subpathLength } from '../../core/geometry/curves';
import type { Point, Subpath } from '../../core/geometry/types';
import { lineAfterEffects } from '../../core/live/line-after-effects';
import { effectSubpaths } from '../../core/live/path-effects';
import { arrowheadInsets, nodeArrowheadPaths, trimPathEnds } from '../model/arrowheads';
import { gradientColorAt, isGradientPaint } from '../model/gradient';
import { type BandLayout, strokeGradientBands } from '../model/stroke-bands';
import { strokeGradientMode } from '../model/stroke-gradient';

/** A closed outline in one colour. */
export interface ColoredPiece {
  subpath: Subpath;
  color: string;
  opacity: number;
}

/** The outlines along which a node's stroke runs, shorter where an arrowhead sits on the end. */
export function strokedSubpaths(doc: DocumentView, node: Node): readonly Subpath[] {
  const subpaths = effectSubpaths(doc, node);
  const { start, end } = arrowheadInsets(lineAfterEffects(doc, node));
  if (!start && !end) return subpaths;
  return [{ ...subpaths[0], anchors: trimPathEnds(subpaths[0].anchors, start, end) }];
}

export function gradientBands(doc: DocumentView, node: Node, layout: BandLayout): ColoredPiece[] {
  const { stroke } = node;
  if (!isGradientPaint(stroke)) return [];
  const style = { ...node, strokeWidth: node.strokeWidth ?? 0 };
  return strokeGradientBands(strokedSubpaths(doc, node), stroke, style, layout).map(
    ({ points, color, opacity }) => ({
      subpath: { anchors: points.map(({ x, y }) => makeAnchor(x, y)), closed: true },
      color,
      opacity,
    }),
  );
}

/** The arrowheads of a node, each in one colour of the gradient. */
export function gradientArrowheads(doc: DocumentView, node: Node): ColoredPiece[] {
  const { stroke } = node;
  if (!isGradientPaint(stroke)) return [];
  const line = lineAfterEffects(doc, node);
  return nodeArrowheadPaths(line).map(subpath => ({
    subpath,
    ...gradientColorAt(stroke.stops, arrowPlace(line as PathNode, subpath.anchors[0])),
  }));
}

/** Which colour of the gradient an arrowhead has: that of its end, or the middle one when the gradient runs across. */
function arrowPlace({ anchors, stroke }: PathNode, at: Point): number {
  if (strokeGradientMode(stroke) === 'across') return 0.5;
  const [first, last] = [anchors[0], anchors[anchors.length - 1]];
  const away = ({ x, y }: Point) => Math.hypot(at.x - x, at.y - y);
  return away(first) < away(last) && subpathLength(anchors, false) > 0 ? 0 : 1;
}
