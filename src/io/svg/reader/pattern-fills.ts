import { applyMatrix, invertMatrix } from '../../../core/geometry/matrix';
import type { Rect, Subpath } from '../../../core/geometry/types';
import { parseOpacity } from '../../../engines/svg/lengths';
import { type ComputedStyle, fillRuleOf } from './computed-style';
import { type PatternTile, patternTile, tileArtwork, tilePlace } from './pattern-tiles';
import type { Steps, SvgSource, WalkContext } from './svg-source';

/** More areas than this share a pattern in maps and charts, where all should look alike. */
const FEW_AREAS = 8;
const hatchings = new WeakMap<Element, boolean>();

function isHatching({ svg }: SvgSource, pattern: Element): boolean {
  let known = hatchings.get(pattern);
  if (known === undefined) {
    const link = CSS.escape(`#${pattern.id})`);
    known = svg.querySelectorAll(`[fill$=${link}], [style*=${link}]`).length > FEW_AREAS;
    hatchings.set(pattern, known);
  }
  return known;
}

type Range = readonly [from: number, to: number];

/** The pattern that shapes of a style are filled with, if any. */
export function patternOf(source: SvgSource, { fill }: ComputedStyle): Element | null {
  return /^url\(/i.test(fill) ? source.referenced(fill, 'pattern') : null;
}

/**
 * The artwork of a pattern, repeated over a shape and clipped to its outline, as the id of one group. Null where it
 * can't be laid out, or where the file would have too many tiles.
 */
export function* patternFill(
  source: SvgSource,
  pattern: Element,
  context: WalkContext,
  bounds: () => Rect | null,
  outline: readonly Subpath[],
): Steps<string | null> {
  const { art } = source;
  const bbox = bounds();
  const tile = patternTile(source, pattern, context, bbox);
  if (!tile || isHatching(source, pattern)) return null;
  const { columns, rows } = tilesIn(tile, bbox!);
  const count = (columns[1] - columns[0]) * (rows[1] - rows[0]);
  if (!(count <= source.tilesLeft)) return null;
  source.tilesLeft -= count;
  const ids: string[] = [];
  for (let row = rows[0]; row < rows[1]; row++)
    for (let column = columns[0]; column < columns[1]; column++) {
      const place = tilePlace(context, tile, column, row);
      for (const id of yield* tileArtwork(source, tile, context, place)) ids.push(id);
    }
  if (!ids.length) return null;
  const opacity = parseOpacity(context.style['fill-opacity']);
  const group = art.group(ids, opacity < 1 ? { opacity } : {});
  const area = outline.map(({ anchors }) => ({ anchors, closed: true }));
  return art.clip([group], area, fillRuleOf(context.style));
}

/** The tiles that show in a box. */
function tilesIn(tile: PatternTile, bbox: Rect): { columns: Range; rows: Range } {
  const back = invertMatrix(tile.matrix);
  const corners = [bbox.x, bbox.x + bbox.w].flatMap(px =>
    [bbox.y, bbox.y + bbox.h].map(py => applyMatrix(back, px, py)),
  );
  const range = (places: number[], from: number, size: number): Range => [
    Math.floor((Math.min(...places) - from) / size),
    Math.ceil((Math.max(...places) - from) / size),
  ];
  const columns = range(
    corners.map(corner => corner.x),
    tile.x,
    tile.w,
  );
  const rows = range(
    corners.map(corner => corner.y),
    tile.y,
    tile.h,
  );
  return { columns, rows };
}
