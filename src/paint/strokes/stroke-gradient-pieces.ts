/*
 * Turns gradient strokes into closed shapes that each have one color and opacity. The stroke's
 * path, after effects and arrowhead trimming, goes to the band engine, and each band it returns
 * becomes a piece with straight edges. Strokes of varying width take the same route, but their
 * caller supplies the line and the widths. Arrowheads are made separately and get a single color
 * each. For a stroke paint that isn't a gradient, the band and arrowhead functions return an empty
 * array.
 */
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import type { Subpath } from '../../core/geometry/types';
import { lineAfterEffects } from '../../core/live/line-after-effects';
import { effectSubpaths } from '../../core/live/path-effects';
import { arrowheadInsets, arrowheadPaths, trimPathEnds } from '../../engines/paint/arrowheads';
import { gradientColorAt, isGradientPaint } from '../../engines/paint/gradient';
import {
  type BandLayout,
  type BandStyle,
  type StrokeBand,
  strokeGradientBands,
} from '../../engines/paint/stroke-bands';
import { strokeGradientMode } from '../../engines/paint/stroke-gradient';

/** Closed outlines in one color. */
export interface ColoredPiece {
  subpaths: Subpath[];
  color: string;
  opacity: number;
}

/** Returns the paths that a node's stroke follows, shortened for arrowheads. */
export function strokedSubpaths(doc: DocumentView, node: Node): readonly Subpath[] {
  const subpaths = effectSubpaths(doc, node);
  const { start, end } = arrowheadInsets(lineAfterEffects(doc, node));
  if (!start && !end) return subpaths;
  // Copies the subpath with shorter anchors, so the line ends where the arrowhead takes over.
  return [{ ...subpaths[0], anchors: trimPathEnds(subpaths[0].anchors, start, end) }];
}

export function gradientBands(doc: DocumentView, node: Node, layout: BandLayout): ColoredPiece[] {
  const { stroke } = node;
  if (!isGradientPaint(stroke)) return [];
  // The engine's style needs a number here, so a missing width counts as 0.
  const style = { ...node, strokeWidth: node.strokeWidth ?? 0 };
  return strokeGradientBands(strokedSubpaths(doc, node), stroke, style, layout).map(pieceOfBand);
}

/** Returns the colored pieces of a variable-width stroke. */
export function varyingBands(
  node: Node,
  { line, widthsAt }: { line: readonly Subpath[]; widthsAt: BandStyle['widthsAt'] },
  layout: BandLayout,
): ColoredPiece[] {
  const { stroke, strokeWidth = 0 } = node;
  if (!isGradientPaint(stroke)) return [];
  return strokeGradientBands(line, stroke, { ...node, strokeWidth, widthsAt }, layout).map(pieceOfBand);
}

/**
 * The points become anchors without handles of their own, and `closed` joins the last one to the
 * first.
 */
function pieceOfBand({ points, color, opacity }: StrokeBand): ColoredPiece {
  return {
    subpaths: [{ anchors: points.map(({ x, y }) => makeAnchor(x, y)), closed: true }],
    color,
    opacity,
  };
}

/**
 * Returns a node's arrowheads in the gradient's color at their end, or in its middle color if the gradient
 * runs across the stroke.
 */
export function gradientArrowheads(doc: DocumentView, node: Node): ColoredPiece[] {
  const { stroke } = node;
  if (!isGradientPaint(stroke)) return [];
  const line = lineAfterEffects(doc, node);
  // Null lets the `??` below choose by end: a gradient along the stroke uses offset 0 for the
  // start arrowhead and 1 for the end one, while one across it uses 0.5 for both.
  const middle = strokeGradientMode(stroke) === 'across' ? 0.5 : null;
  return (['start', 'end'] as const).flatMap(end => {
    const subpaths = arrowheadPaths(line, end);
    const place = middle ?? (end === 'start' ? 0 : 1);
    // An end without an arrowhead yields an empty array, which `flatMap` drops.
    return subpaths.length ? { subpaths, ...gradientColorAt(stroke.stops, place) } : [];
  });
}
