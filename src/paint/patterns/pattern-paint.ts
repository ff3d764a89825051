import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { contextMatrix } from '../../core/render/device-rect';
import { inSpaceOf } from '../../core/render/paint-space';
import { findPattern, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { type PatternTile, rasterizePatternTile } from './pattern-tiles';

/** The pattern as a fill or stroke style; null when there is nothing to paint. */
export function patternCanvasPaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: PatternPaint,
  glyphMatrix: Matrix | null = null,
): CanvasPattern | null {
  const pattern = findPattern(doc, paint.id);
  if (!pattern) return null;
  const transform = paint.transform ?? (IDENTITY_MATRIX as Matrix);
  const place = inSpaceOf(node, transform, glyphMatrix);
  const onScreen = multiplyMatrix(contextMatrix(context), place);
  const tile = rasterizePatternTile(doc, pattern, tileScale(onScreen));
  if (!tile) return null;
  // Turned tiles are shown smaller than they are: without averaging, which takes twice as long, thin lines would come as dots.
  context.imageSmoothingQuality = isUpright(onScreen) ? 'low' : 'medium';
  if (place !== transform) return styleOf(context, tile, place);
  // Objects that were never moved apart have one style in common.
  let style = tile.styles.get(transform);
  if (style === undefined) tile.styles.set(transform, (style = styleOf(context, tile, transform)));
  return style;
}

/**
 * The larger one of the factors by which a matrix stretches its axes; twice that where it turns or slants, since thin
 * lines of the tile would fall between the pixels.
 */
function tileScale(matrix: Matrix): number {
  const [a, b, c, d] = matrix;
  return Math.max(Math.sqrt(Math.max(a * a + b * b, c * c + d * d)) * (isUpright(matrix) ? 1 : 2), 1e-6);
}

const isUpright = ([a, b, c, d]: Matrix): boolean =>
  Math.abs(b) + Math.abs(c) < 1e-9 || Math.abs(a) + Math.abs(d) < 1e-9;

function styleOf(
  context: CanvasRenderingContext2D,
  { canvas, cell }: PatternTile,
  place: Matrix,
): CanvasPattern | null {
  const style = context.createPattern(canvas, 'repeat');
  const toCell: Matrix = [cell.w / canvas.width, 0, 0, cell.h / canvas.height, 0, 0];
  style?.setTransform(new DOMMatrix(multiplyMatrix(place, toCell)));
  return style;
}

/** Patterns of documents that were seen, for panels that show a paint without its document. */
const knownPatterns = new Map<string, PatternSwatch>();

export function rememberPatterns(patterns: Iterable<PatternSwatch>): void {
  for (const pattern of patterns) knownPatterns.set(pattern.id, pattern);
}

/** The side in CSS pixels that the larger side of a tile gets in small fields. */
const PREVIEW_SIDE = 14;

const backgrounds = new WeakMap<HTMLCanvasElement, string>();

/** The pattern as a CSS background for small fields; null when nobody knows it. */
export function patternCssBackground({ id }: PatternPaint, host: DocumentView | null): string | null {
  const own = host && findPattern(host, id);
  const pattern = own || knownPatterns.get(id);
  if (!pattern) return null;
  const k = PREVIEW_SIDE / Math.max(1, pattern.width, pattern.height);
  const tile = rasterizePatternTile(own ? host : null, pattern, 2 * k);
  if (!tile) return '#ffffff';
  const { canvas, cell } = tile;
  let css = backgrounds.get(canvas);
  if (css === undefined) {
    const size = `${(cell.w * k).toFixed(2)}px ${(cell.h * k).toFixed(2)}px`;
    css = `url("${canvas.toDataURL('image/png')}") 0 0 / ${size} repeat, #ffffff`;
    backgrounds.set(canvas, css);
  }
  return css;
}
