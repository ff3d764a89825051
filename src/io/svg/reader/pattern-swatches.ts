import { getOrMake } from '../../../base/get-or-make';
import type { PatternPaint } from '../../../core/document/paint-types';
import { matrixScaleFactor, multiplyMatrix, scaleMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { newPatternId, PATTERN_DEFAULTS, patternPaint } from '../../../engines/paint/pattern-definitions';
import { resolveSvgColor } from '../../../engines/svg/svg-color';
import { styleWhereDefined } from './defined-style';
import { nameOf } from './element-names';
import { type PatternTile, patternChain, patternTile, tileArtwork, tilePlace } from './pattern-tiles';
import { atOnce, type SvgSource, type WalkContext } from './svg-source';

/** Returns a paint with a document pattern; null if the pattern is empty. */
export function patternSwatchPaint(
  source: SvgSource,
  element: Element,
  context: WalkContext,
  bbox: Rect | null,
  opacity: number,
): PatternPaint | null {
  const { art } = source;
  const tile = patternTile(source, element, context, bbox);
  const corner = tile && tilePlace(context, tile);
  const scale = corner && matrixScaleFactor(corner);
  if (!scale) return null;
  const transform = multiplyMatrix(corner, scaleMatrix(1 / scale));
  const [width, height] = [tile.w * scale, tile.h * scale];
  const places = [width, height, ...tile.inner].map(value => value.toFixed(3));
  const key = [artworkKey(tile), ...places, opacity].join();
  let pattern = art.patterns.get(key);
  if (!pattern) {
    const ids = art.ungrouped(atOnce(tileArtwork(source, tile, context, scaleMatrix(scale))));
    if (!ids.length) return null;
    const roots = opacity < 1 ? [art.group(ids, { opacity })] : ids;
    const nodes = art.take(roots).flatMap(subtree => subtree.nodes);
    const name = nameOf(element) || `Pattern ${art.patterns.size + 1}`;
    pattern = { ...PATTERN_DEFAULTS, id: newPatternId(), name, width, height, art: { roots, nodes } };
    art.patterns.set(key, pattern);
  }
  return patternPaint(pattern.id, transform);
}

const artworkKeys = new WeakMap<Element, string>();

/**
 * Returns a key of a pattern's artwork. Files often repeat a pattern for each position at which it starts.
 */
function artworkKey({ content, style }: PatternTile): string {
  return getOrMake(artworkKeys, content, () => content.innerHTML + JSON.stringify(style));
}

/** Returns the first color in a pattern; null if it has none. */
export function patternColor(source: SvgSource, pattern: Element): string | null {
  for (const element of patternChain(source, pattern))
    for (const shape of element.querySelectorAll('rect, path, circle, ellipse, polygon')) {
      const { fill } = styleWhereDefined(source, shape, element);
      const color = resolveSvgColor(fill);
      if (color && color.alpha > 0) return color.hex;
    }
  return null;
}
