import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { placedOn, transformPaint } from '../../engines/paint/transform-paint';
import { layoutText } from '../../engines/type/layout/layout';
import { valuesEqual } from '../../engines/type/layout/styled-ranges';
import { transformRectBounds } from '../bounds/rects';
import type { StyleFields, TextNode } from '../document/node';
import { DEFAULT_STYLE } from '../document/node-defaults';
import { type GradientPaint, overprintsAlone, type Paint } from '../document/paint-types';
import { applyLinear, invertMatrix, matrixScaleFactor } from '../geometry/matrix';
import type { Matrix, Subpath } from '../geometry/types';
import type { TextOutlineItem } from './text-outlines';

/** The part of a text that is painted alike, as outlines in document points. */
export interface TextOutlineGroup {
  subpaths: Subpath[];
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  /** From the space in which the stroke is equally wide everywhere, where that isn't the document's. */
  stretch?: Matrix;
}

/** Joins neighbours that are painted alike. */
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

/** A paint as single letters need it, so that one gradient runs through the whole text. */
export function throughText(node: TextNode, paint: Paint | null): Paint | null {
  if (paint?.type === 'freeform' && !paint.frame)
    return transformPaint(placedOn(paint, layoutText(node).bounds), node.transform);
  if (!isGradientPaint(paint)) return paint;
  const bounds = () => transformRectBounds(layoutText(node).bounds, node.transform);
  const placed = paint.x1 === undefined ? absoluteGradient(paint, bounds()) : paint;
  return placed.type === 'linear' ? asSlanted(placed, node.transform) : placed;
}

/** The colours of a text are slanted with its letters; a gradient of shapes always runs at right angles to its line. */
function asSlanted<P extends GradientPaint>(paint: P, matrix: Matrix): P {
  const [x, y] = [paint.x2! - paint.x1!, paint.y2! - paint.y1!];
  const inText = applyLinear(invertMatrix(matrix), x, y);
  const across = applyLinear(matrix, -inText.y, inText.x);
  const share = (x * across.y - y * across.x) / (across.x ** 2 + across.y ** 2);
  const end = { x: across.y * share, y: -across.x * share };
  if (!(Math.hypot(end.x - x, end.y - y) > 1e-6)) return paint;
  return { ...paint, x2: paint.x1! + end.x, y2: paint.y1! + end.y };
}

/** The style of outlines that look like the text they come from. */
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
    ...((node.overprintFill || overprintsAlone(fill)) && { overprintFill: true }),
    ...((node.overprintStroke || overprintsAlone(stroke)) && { overprintStroke: true }),
  };
}
