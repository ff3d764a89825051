import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { contextMatrix } from '../../core/render/device-rect';
import { inSpaceOf } from '../../core/render/paint-space';
import { findPattern, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { type PatternRasterTile, rasterizePatternTile } from './pattern-tiles';

/** Returns the pattern as a canvas fill or stroke style, or null if there is nothing to paint. */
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
  // Rotated tiles are rendered larger and scaled down. Without averaging, thin lines would look dotted; it
  // takes twice as long, so upright tiles do without it.
  context.imageSmoothingQuality = isUpright(onScreen) ? 'low' : 'medium';
  if (place !== transform) return styleOf(context, tile, place);
  // Paints with the same transform record share one style.
  return getOrMake(tile.styles, transform, () => styleOf(context, tile, transform));
}

/**
 * Returns the larger scale factor of a matrix, doubled if it rotates or skews, because thin lines would
 * otherwise fall between pixels.
 */
function tileScale(matrix: Matrix): number {
  const [a, b, c, d] = matrix;
  return Math.max(Math.sqrt(Math.max(a * a + b * b, c * c + d * d)) * (isUpright(matrix) ? 1 : 2), 1e-6);
}

const isUpright = ([a, b, c, d]: Matrix): boolean =>
  Math.abs(b) + Math.abs(c) < 1e-9 || Math.abs(a) + Math.abs(d) < 1e-9;

function styleOf(
  context: CanvasRenderingContext2D,
  { canvas, cell }: PatternRasterTile,
  place: Matrix,
): CanvasPattern | null {
  const style = context.createPattern(canvas, 'repeat');
  const toCell: Matrix = [cell.w / canvas.width, 0, 0, cell.h / canvas.height, 0, 0];
  style?.setTransform(new DOMMatrix(multiplyMatrix(place, toCell)));
  return style;
}

/** Patterns of all documents opened so far, for panels that show a paint without its document. */
const knownPatterns = new Map<string, PatternSwatch>();

export function rememberPatterns(patterns: Iterable<PatternSwatch>): void {
  for (const pattern of patterns) knownPatterns.set(pattern.id, pattern);
}

/** The size in CSS pixels of a tile's longer side in small swatches. */
const PREVIEW_SIDE = 14;

const patternCssCache = new WeakMap<HTMLCanvasElement, string>();

/** Returns the pattern as a CSS background for small swatches, or null if it is unknown. */
export function patternCssBackground({ id }: PatternPaint, host: DocumentView | null): string | null {
  const own = host && findPattern(host, id);
  const pattern = own || knownPatterns.get(id);
  if (!pattern) return null;
  const k = PREVIEW_SIDE / Math.max(1, pattern.width, pattern.height);
  const tile = rasterizePatternTile(own ? host : null, pattern, 2 * k);
  if (!tile) return '#ffffff';
  const { canvas, cell } = tile;
  let css = patternCssCache.get(canvas);
  if (css === undefined) {
    const size = `${(cell.w * k).toFixed(2)}px ${(cell.h * k).toFixed(2)}px`;
    css = `url("${canvas.toDataURL('image/png')}") 0 0 / ${size} repeat, #ffffff`;
    patternCssCache.set(canvas, css);
  }
  return css;
}
