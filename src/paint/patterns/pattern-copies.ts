import { transformRectBounds, unionRect } from '../../core/bounds/rects';
import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, invertMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import {
  isTilingRefused,
  type TileLayout,
  type TileOffset,
  tileLattice,
  tileOffsetsCovering,
} from '../../engines/paint/tiling';
import { patternArtBounds } from './pattern-art';

/** The most tile copies that one object may expand to. */
const MOST_COPIES = 4000;

/**
 * Returns a transform for each copy of the artwork that is visible in a rectangle, from bottom to top. Used
 * for files without native patterns. Returns null if there are too many.
 */
export function copiesCovering(
  doc: DocumentView,
  pattern: PatternSwatch,
  { transform = IDENTITY_MATRIX as Matrix }: PatternPaint,
  rect: Rect | null,
): Matrix[] | null {
  const art = patternArtBounds(pattern, doc);
  if (!rect || !art) return [];
  const area = transformRectBounds(rect, invertMatrix(transform));
  const offsets = tileOffsetsCovering(pattern, area, art, MOST_COPIES);
  if (offsets.length > MOST_COPIES || isTilingRefused(pattern, area, art, MOST_COPIES)) return null;
  return offsets.map(({ dx, dy }) => multiplyMatrix(transform, translateMatrix(dx, dy)));
}

/** A block of tiles and the transforms of its copies. */
interface TileBlocks {
  tiles: readonly TileOffset[];
  bounds: Rect;
  places: readonly Matrix[];
}

/** The width and height of a block, as a number of repeats of the pattern. */
const BLOCK = 16;

/**
 * Like `copiesCovering`, but copies whole blocks of tiles, for dense patterns. Returns null for more than
 * `most` tiles, or if tiles overlap, because blocks would change their stacking order.
 */
export function blocksCovering(
  doc: DocumentView,
  pattern: PatternSwatch,
  { transform = IDENTITY_MATRIX as Matrix }: PatternPaint,
  rect: Rect,
  most: number,
): TileBlocks | null {
  const art = patternArtBounds(pattern, doc);
  const { width, height } = pattern;
  if (!art || art.w > width || art.h > height || pattern.tileType.startsWith('hex')) return null;
  const { cell } = tileLattice(pattern);
  const block = { x: 0, y: 0, w: BLOCK * cell.w, h: BLOCK * cell.h };
  // A tile belongs to the block that contains its reference point. The factor is irrational, so that the
  // point never lies on a block's edge, even in shifted rows.
  const inner = { x: Math.SQRT1_2 * width, y: Math.SQRT1_2 * height, w: 0, h: 0 };
  const tiles = tileOffsetsCovering(pattern, block, inner);
  const bounds = tiles
    .map(({ dx, dy }) => ({ ...art, x: art.x + dx, y: art.y + dy }))
    .reduce<Rect | null>(unionRect, null);
  if (!bounds) return null;
  const layout: TileLayout = { ...pattern, tileType: 'grid', width: block.w, height: block.h };
  const area = transformRectBounds(rect, invertMatrix(transform));
  const offsets = tileOffsetsCovering(layout, area, bounds, Math.floor(most / tiles.length));
  if (!offsets.length || offsets.length * tiles.length > most) return null;
  const places = offsets.map(({ dx, dy }) => multiplyMatrix(transform, translateMatrix(dx, dy)));
  return { tiles, bounds, places };
}

/** Returns the tile's artwork with overprint set on all objects, as needed for an object that overprints. */
export function overprintingArt(tile: DocumentView): DocumentView {
  return new MappedDocument(tile, overprinting, overprintingNodes);
}

const overprintingNodes = new WeakMap<Node, Node>();

function overprinting(node: Node): Node {
  const holdsOthers = node.type === 'root' || node.type === 'layer' || node.type === 'group';
  return holdsOthers ? node : ({ ...node, overprintFill: true, overprintStroke: true } as Node);
}
