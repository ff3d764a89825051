import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { contextMatrix } from '../../core/render/device-rect';
import { inSpaceOf } from '../../core/render/paint-space';
import { findPattern, type PatternSwatch } from './pattern-definitions';
import { rasterizePatternTile } from './pattern-tiles';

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
  const place = inSpaceOf(node, paint.transform ?? (IDENTITY_MATRIX as Matrix), glyphMatrix);
  const [a, b, c, d] = multiplyMatrix(contextMatrix(context), place);
  const tile = rasterizePatternTile(doc, pattern, Math.max(Math.hypot(a, b), Math.hypot(c, d), 1e-6));
  const style = tile && context.createPattern(tile.canvas, 'repeat');
  if (!style) return null;
  const { canvas, cell } = tile;
  style.setTransform(
    new DOMMatrix(multiplyMatrix(place, [cell.w / canvas.width, 0, 0, cell.h / canvas.height, 0, 0])),
  );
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
