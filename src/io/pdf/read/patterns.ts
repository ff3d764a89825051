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
/** Steps beyond this are no tiles that anybody draws. */
const LARGEST_TILE = 100_000;

const matrixOfPattern = ({ pattern, base }: PatternColor): Matrix =>
  multiplyMatrix(base, ownMatrix(pattern instanceof PdfStream ? pattern.dict : pattern));

/** The paint of a pattern that was prepared; null for one that shows nothing. */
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
  let known = it.gradients.get(pattern);
  if (!known) it.gradients.set(pattern, (known = new Map()));
  let paint = known.get(key);
  if (paint === undefined) {
    const options = { colors: it.colors, hasBackground: true };
    // Where only the shape counts, no colour is lost.
    const warn = (text: string) => void (isWhite || it.warn(text));
    paint = shadingToGradient(it.doc, pattern.get('Shading'), matrix, alpha, warn, options);
    if (isWhite) paint = whitened(paint);
    known.set(key, paint);
  }
  return paint;
}

/** The shape of a paint, without its colours. */
export function whitened(paint: Paint | null): Paint | null {
  if (paint?.type === 'solid') return { type: 'solid', color: WHITE, opacity: paint.opacity ?? 1 };
  if (!paint || !('stops' in paint)) return paint;
  return { ...paint, stops: paint.stops.map(({ offset, opacity }) => ({ offset, opacity, color: WHITE })) };
}

/** What is repeated, and where its upper left corner lies in pattern space. */
export interface Tile {
  definition: PatternSwatch;
  corner: { x: number; y: number };
}

/** The colour of an uncoloured pattern, which makes another tile of it. */
function tileKey({ pattern, comps, space }: PatternColor, isWhite: boolean): string {
  if (isWhite) return WHITE;
  if (!(pattern instanceof PdfStream) || pattern.dict.num('PaintType') !== 2) return '';
  const { toRGB, initial } = space ?? DEVICE_SPACES.gray;
  return `${componentsToHex(toRGB(comps.length ? comps : initial))}|${comps}`;
}

/** Draws the tile of a pattern, unless it is known already; `draw` does it for patterns that have no content stream. */
export function* preparePattern(
  it: PdfContentInterpreter,
  color: PatternColor,
  isWhite: boolean,
  draw?: (gs: PdfGraphicsState) => Work,
): Work {
  const { pattern } = color;
  if (!(pattern instanceof PdfStream)) return;
  if (!isWhite && notedFreeform(pattern.dict, ownMatrix(pattern.dict))) return;
  let known = it.tiles.get(pattern);
  if (!known) it.tiles.set(pattern, (known = new Map()));
  const key = tileKey(color, isWhite);
  // A tile that is painted with itself finds nothing.
  if (known.has(key) || it.isTooDeep(pattern)) return;
  known.set(key, null);
  known.set(key, yield* drawTile(it, pattern, color, isWhite, draw));
}

/**
 * How far tiles lie apart. Some programs draw a single one by steps that no page has room for; their pictures would be as
 * large, or as coarse. The next tile then lies just beyond the page.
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
  // Where the page lies in the space of the pattern.
  const page = transformRectBounds(it.pageArea('media'), invertMatrix(matrixOfPattern(chosen)));
  const width = shownStep(xStep || w, left, w, page.x, page.w);
  const height = shownStep(yStep || h, bottom, h, page.y, page.h);
  if (!(width > 0 && height > 0 && width < LARGEST_TILE && height < LARGEST_TILE)) return null;

  // Tiles of this program lap over each other alike on all sides, and nothing cuts off what reaches into the next ones.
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
    ...{ id: newPatternId(), name: `Pattern ${it.patterns.length + 1}`, width, height },
    art: { roots, nodes: [...nodes.values()] },
  };
  it.patterns.push(definition);
  return { definition, corner: { x: left, y: height + bottom } };
}
