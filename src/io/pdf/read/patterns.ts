import { getOrMake } from '../../../base/get-or-make';
import { transformRectBounds } from '../../../core/bounds/rects';
import type { Paint } from '../../../core/document/paint-types';
import { invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import {
  newPatternId,
  PATTERN_DEFAULTS,
  type PatternSwatch,
  patternPaint as tilePaint,
} from '../../../engines/paint/pattern-definitions';
import { componentsToHex, DEVICE_SPACES } from '../../../engines/pdf/objects/color-spaces';
import { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import { notedFreeform } from '../noted-freeform';
import { REPEAT_TAG } from '../text-marks';
import type { PdfContentInterpreter } from './content-interpreter';
import { rectangleClip } from './forms';
import { type PatternColor, PdfGraphicsState } from './graphics-state';
import { ownMatrix, ownResources, type Work } from './operators';
import { shadingToGradient } from './shading-gradients';

const WHITE = '#ffffff';
/** Patterns with larger tiles are ignored. */
const LARGEST_TILE = 100_000;

const matrixOfPattern = ({ pattern, base }: PatternColor): Matrix =>
  multiplyMatrix(base, ownMatrix(pattern instanceof PdfStream ? pattern.dict : pattern));

/** Returns the paint of a pattern after `preparePattern`; null if it shows nothing. */
export function patternPaint(
  it: PdfContentInterpreter,
  color: PatternColor,
  alpha: number,
  isWhite: boolean,
): Paint | null {
  const { pattern } = color;
  const matrix = matrixOfPattern(color);
  if (pattern instanceof PdfStream) {
    const freeform = isWhite ? null : notedFreeform(pattern.dict, matrix);
    if (freeform) return freeform;
    const tile = it.tiles.get(pattern)?.get(tileKey(color, isWhite));
    if (!tile) return null;
    const { x, y } = tile.corner;
    return tilePaint(tile.definition.id, multiplyMatrix(matrix, [1, 0, 0, -1, x, y]));
  }
  if (pattern.num('PatternType') !== 2) return null;
  const key = `${matrix}|${alpha}|${isWhite}`;
  const known = getOrMake(it.gradients, pattern, () => new Map());
  let paint = known.get(key);
  if (paint === undefined) {
    const options = { colors: it.colors, hasBackground: true };
    // Only the shape counts here, so lost colors need no warning.
    const warn = (text: string) => void (isWhite || it.warn(text));
    paint = shadingToGradient(it.doc, pattern.get('Shading'), matrix, alpha, warn, options);
    if (isWhite) paint = whitened(paint);
    known.set(key, paint);
  }
  return paint;
}

/** Returns a paint with the same opacities, but all white. */
export function whitened(paint: Paint | null): Paint | null {
  if (paint?.type === 'solid') return { type: 'solid', color: WHITE, opacity: paint.opacity ?? 1 };
  if (!paint || !('stops' in paint)) return paint;
  return { ...paint, stops: paint.stops.map(({ offset, opacity }) => ({ offset, opacity, color: WHITE })) };
}

/** A tile, and its upper left corner in pattern space. */
export interface Tile {
  definition: PatternSwatch;
  corner: { x: number; y: number };
}

/** Returns the cache key of a tile, which depends on the color if the pattern is uncolored. */
function tileKey({ pattern, comps, space }: PatternColor, isWhite: boolean): string {
  if (isWhite) return WHITE;
  if (!(pattern instanceof PdfStream) || pattern.dict.num('PaintType') !== 2) return '';
  const { toRGB, initial } = space ?? DEVICE_SPACES.gray;
  return `${componentsToHex(toRGB(comps.length ? comps : initial))}|${comps}`;
}

/** Draws and caches the tile of a pattern. `draw` replaces the content stream for patterns that have none. */
export function* preparePattern(
  it: PdfContentInterpreter,
  color: PatternColor,
  isWhite: boolean,
  draw?: (gs: PdfGraphicsState) => Work,
): Work {
  const { pattern } = color;
  if (!(pattern instanceof PdfStream)) return;
  if (!isWhite && notedFreeform(pattern.dict, ownMatrix(pattern.dict))) return;
  const known = getOrMake(it.tiles, pattern, () => new Map());
  const key = tileKey(color, isWhite);
  // A tile that is painted with itself finds null here.
  if (known.has(key) || it.isTooDeep(pattern)) return;
  known.set(key, null);
  known.set(key, yield* drawTile(it, pattern, color, isWhite, draw));
}

/**
 * Returns the distance between tiles. Some programs draw a single tile by using a distance larger than any
 * page, which would make the tile's picture huge or coarse. Then the next tile is placed just outside the
 * page.
 */
function shownStep(step: number, low: number, size: number, pageLow: number, pageSize: number): number {
  const isOnPage = low < pageLow + pageSize && low + size > pageLow;
  return isOnPage ? Math.min(step, pageSize + size) : step;
}

function* drawTile(
  it: PdfContentInterpreter,
  stream: PdfStream,
  chosen: PatternColor,
  isWhite: boolean,
  draw?: (gs: PdfGraphicsState) => Work,
): Work<Tile | null> {
  const { comps, space } = chosen;
  const { dict } = stream;
  const [xStep, yStep] = ['XStep', 'YStep'].map(key => Math.abs(dict.num(key)));
  const [x0, y0, x1, y1] = dict.numbers('BBox', 4) ?? [0, 0, xStep, yStep];
  let [left, bottom] = [Math.min(x0, x1), Math.min(y0, y1)];
  const [w, h] = [Math.abs(x1 - x0), Math.abs(y1 - y0)];
  // The page in pattern space.
  const page = transformRectBounds(it.pageArea('media'), invertMatrix(matrixOfPattern(chosen)));
  const width = shownStep(xStep || w, left, w, page.x, page.w);
  const height = shownStep(yStep || h, bottom, h, page.y, page.h);
  if (!(width > 0 && height > 0 && width < LARGEST_TILE && height < LARGEST_TILE)) return null;

  // Tiles written by this program overlap equally on all sides and aren't clipped.
  const isOwn = dict.get(REPEAT_TAG) === true;
  if (isOwn) [left, bottom] = [left + (w - width) / 2, bottom + (h - height) / 2];
  const base: Matrix = [1, 0, 0, -1, -left, height + bottom];
  const gs = new PdfGraphicsState(base);
  const uncolored = dict.num('PaintType') === 2;
  if (uncolored) {
    const color = { space: space ?? DEVICE_SPACES.gray, comps, pattern: null };
    gs.fill = gs.stroke = color;
  }
  gs.forceWhite = isWhite;
  if (!isOwn) gs.wraps = [rectangleClip([x0, y0, x1, y1], base)];
  const resources = ownResources(stream, new PdfDict(it.doc));
  const { layers, nodes } = yield* it.apart('tile', () =>
    it.within(stream, () =>
      draw ? draw(gs) : it.run(stream, resources, gs, { base, inForm: true, uncolored }),
    ),
  );
  const roots = layers.flatMap(({ ids }) => ids);
  if (!roots.length) return null;
  const definition: PatternSwatch = {
    ...PATTERN_DEFAULTS,
    id: newPatternId(),
    name: `Pattern ${it.patterns.length + 1}`,
    width,
    height,
    art: { roots, nodes: [...nodes.values()] },
  };
  it.patterns.push(definition);
  return { definition, corner: { x: left, y: height + bottom } };
}
