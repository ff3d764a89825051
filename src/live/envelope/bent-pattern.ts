import { transformRectBounds } from '../../core/bounds/rects';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, invertMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { patternOfPaint } from '../../engines/paint/pattern-definitions';
import { isTilingRefused, tileOffsetsCovering } from '../../engines/paint/tiling';
import { patternArtBounds, patternArtDocument } from '../../paint/patterns/pattern-art';
import { collectContentItem } from './content-items';
import type { ContentsDistortion } from './distort-contents';

const TOO_MANY_TILES =
  'A pattern shows so many tiles that it stays flat. Make its tiles larger, or the object smaller.';
/** Patterns nested more deeply than this stay flat. */
const MOST_NESTED = 2;

/** Returns the distorted tiles of a pattern fill, or null if the pattern has to stay flat. */
export function distortPatternFill(
  distortion: ContentsDistortion,
  fill: PatternPaint,
  shape: Rect,
  source: string,
): string[] | null {
  const pattern = patternOfPaint(distortion.doc, fill);
  if (!pattern || distortion.patternDepth > MOST_NESTED) return null;
  const { transform = IDENTITY_MATRIX } = fill;
  const area = transformRectBounds(shape, invertMatrix(transform));
  const bounds = patternArtBounds(pattern, distortion.doc);
  const { mostTiles } = distortion;
  const offsets = tileOffsetsCovering(pattern, area, bounds, mostTiles);
  const isRefused = !!bounds && isTilingRefused(pattern, area, bounds, mostTiles);
  if (isRefused || offsets.length > mostTiles) {
    distortion.tellOfLimit(TOO_MANY_TILES);
    return null;
  }
  if (!offsets.length) return null;
  const art = patternArtDocument(distortion.doc, pattern);
  const { distortAppearance } = distortion.options;
  const items = art.roots.flatMap(
    id => collectContentItem(art, art.get(id), { distortAppearance, source }) ?? [],
  );
  distortion.patternDepth++;
  const tiles = offsets.flatMap(({ dx, dy }) =>
    distortion.placed(multiplyMatrix(transform, translateMatrix(dx, dy)), () =>
      items.flatMap(item => distortion.distortContentItem(item) ?? []),
    ),
  );
  distortion.patternDepth--;
  return tiles.length ? tiles : null;
}
