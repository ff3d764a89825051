import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { placedOn, transformPaint } from '../../engines/paint/transform-paint';
import { layoutText } from '../../engines/type/layout/layout';
import { valuesEqual } from '../../engines/type/layout/styled-ranges';
import { transformRectBounds } from '../bounds/rects';
import type { StyleFields, TextNode } from '../document/node';
import { DEFAULT_STYLE } from '../document/node-defaults';
import type { Paint } from '../document/paint-types';
import { matrixScaleFactor } from '../geometry/matrix';
import type { Matrix, Subpath } from '../geometry/types';
import type { TextOutlineItem } from './text-outlines';

/** The parts of a text with the same paints, as outlines in document points. */
export interface TextOutlineGroup {
  subpaths: Subpath[];
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  /**
   * Maps the space in which the stroke has a constant width to the document. Absent if that is the document's
   * own.
   */
  stretch?: Matrix;
}

/** Joins adjacent items with the same paints. */
export function groupOutlinesByPaint(items: readonly TextOutlineItem[]): TextOutlineGroup[] {
  const groups: TextOutlineGroup[] = [];
  for (const { contours, fill, stroke, strokeWidth, stretch } of items) {
    const last = groups.at(-1);
    if (
      last &&
      valuesEqual(last.fill, fill) &&
      valuesEqual(last.stroke, stroke) &&
      last.strokeWidth === strokeWidth &&
      valuesEqual(last.stretch, stretch)
    )
      last.subpaths.push(...contours);
    else groups.push({ subpaths: [...contours], fill, stroke, strokeWidth, ...(stretch && { stretch }) });
  }
  return groups;
}

/** Returns a paint for single letters, with gradients fixed so that they cover the whole text. */
export function throughText(node: TextNode, paint: Paint | null): Paint | null {
  if (paint?.type === 'freeform' && !paint.frame)
    return transformPaint(placedOn(paint, layoutText(node).bounds), node.transform);
  if (!isGradientPaint(paint)) return paint;
  if (paint.x1 !== undefined) return paint;
  return absoluteGradient(paint, transformRectBounds(layoutText(node).bounds, node.transform));
}

/** Returns the style for outlines that look like the text that they come from. */
export function outlineStyle(
  node: TextNode,
  { fill, stroke, strokeWidth }: Pick<TextOutlineGroup, 'fill' | 'stroke' | 'strokeWidth'>,
): StyleFields {
  const { strokeJoin = 'miter', strokeCap = 'butt', miterLimit = 10, dash = [], dashOffset = 0 } = node;
  const scale = matrixScaleFactor(node.transform);
  return {
    ...DEFAULT_STYLE,
    fill: throughText(node, fill),
    stroke: throughText(node, stroke),
    strokeWidth,
    strokeJoin,
    strokeCap,
    miterLimit,
    dash: dash.map(length => length * scale),
    dashOffset: dashOffset * scale,
    ...(node.overprintFill && { overprintFill: true }),
    ...(node.overprintStroke && { overprintStroke: true }),
  };
}
