/*
 * Writes pattern paints into PDF files, either as a tiling pattern that the viewer repeats or as
 * artwork with a list of places to draw it. Both ways get their artwork from `artworkOf`, which
 * writes it as an object of its own and remembers the number per painter. Artwork can hold
 * patterns itself, so writing it may lead back here; the depth in the shared `PatternFile` ends
 * that. The artwork must be finished before the stream that refers to its number.
 */
import { getOrMake } from '../../base/get-or-make';
import { inflateRect } from '../../core/bounds/rects';
import type { Paint, PatternPaint } from '../../core/document/paint-types';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { isLiveNode } from '../../core/live/live-kinds';
import { findPattern, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { type TileOffset, tileLattice, tileOffsetsCovering } from '../../engines/paint/tiling';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import type { PdfCopies } from '../../io/export-hooks';
import { REPEAT_TAG } from '../../io/pdf/text-marks';
import { matrixOps, matrixText } from '../../io/pdf/write/path-operators';
import { patternArtBounds, patternArtDocument } from './pattern-art';
import { blocksCovering, copiesCovering } from './pattern-copies';
import { MOST_NESTED_PATTERNS } from './pattern-nesting';

/** The pattern artwork written to a file so far, and the current nesting depth. */
interface PatternFile {
  /**
   * Object numbers by pattern, color key and depth. Null is a stored result too: artwork that gave
   * nothing is not tried again.
   */
  arts: Map<string, number | null>;
  /**
   * Numbers swatches by identity, in the order they are met, so two swatches with the same id do
   * not share artwork.
   */
  names: Map<PatternSwatch, number>;
  depth: number;
}

/**
 * Keyed weakly, so the state goes when its painter does.
 */
const files = new WeakMap<PdfPainter, PatternFile>();

/**
 * The overlap of neighboring copies in points. Viewers antialias their edges, so the background would show
 * between them.
 */
const OVERLAP = 0.5;

/**
 * Writes a PDF pattern that repeats its artwork, which is stored once per file. Returns null if there is
 * nothing to paint.
 */
export async function writePatternPdf(
  painter: PdfPainter,
  { patternBase }: PdfContext,
  { id, transform }: PatternPaint,
): Promise<number | null> {
  const pattern = findPattern(painter.doc, id);
  const art = pattern && patternArtBounds(pattern, painter.doc);
  const artwork = art && (await artworkOf(painter, pattern));
  if (!artwork) return null;
  const { cell } = tileLattice(pattern);
  // The steps stay those of the cell, so a box that is larger by 0.5 on each side overlaps its
  // neighbor by 1.
  const shown = isOpaque(pattern) ? inflateRect(cell, OVERLAP) : cell;
  const own: TileOffset[] = [];
  const copies = tileOffsetsCovering(pattern, shown, art).map(offset => {
    const { dx, dy } = offset;
    const copy = `q\n${matrixOps([1, 0, 0, 1, dx, dy])}/Fm1 Do\nQ\n`;
    // A copy that lies whole cells away from an earlier one appears there anyway once the cell
    // repeats. It is still painted, because the box cuts off what reaches in from next door, but
    // the mark lets an importer skip it. With a cell of 20, offsets of -20, 0 and 20 give one
    // plain copy and two marked ones.
    if (own.some(each => isWhole((dx - each.dx) / cell.w) && isWhole((dy - each.dy) / cell.h)))
      return `/${REPEAT_TAG} BMC\n${copy}EMC\n`;
    own.push(offset);
    return copy;
  });
  const [w, h] = [cell.w, cell.h].map(side => painter.f(side));
  const box = [shown.x, shown.y, shown.x + shown.w, shown.y + shown.h].map(side => painter.f(side));
  // PDF places a pattern relative to the page or form that it is used in, not to the current
  // transformation, so `patternBase` has to be part of the matrix.
  return painter.w.addStream(
    `/Type /Pattern /${REPEAT_TAG} true /PatternType 1 /PaintType 1 /TilingType 1 /BBox [${box.join(' ')}] /XStep ${w} /YStep ${h}` +
      ` /Matrix [${matrixText(transform ? multiplyMatrix(patternBase, transform) : patternBase)}]` +
      ` /Resources << /XObject << /Fm1 ${artwork} 0 R >> >>`,
    copies.join(''),
  );
}

/**
 * Allows for rounding: 0.3 / 0.1 gives 2.9999999999999996, which counts as 3.
 */
const isWhole = (steps: number): boolean => Math.abs(steps - Math.round(steps)) < 1e-6;

/**
 * Returns the copies of a pattern's artwork that cover an area. Returns null if there are none, or more than
 * `most`.
 */
export async function writePatternCopies(
  painter: PdfPainter,
  paint: PatternPaint,
  area: Rect | null,
  most = 0,
): Promise<PdfCopies | null> {
  const pattern = findPattern(painter.doc, paint.id);
  const places = pattern && copiesCovering(painter.doc, pattern, paint, area);
  // Blocks are tried if there is no list of places, but not if the list is empty, since then there
  // is nothing to cover.
  const blocks = pattern && !places && area ? blocksCovering(painter.doc, pattern, paint, area, most) : null;
  const artwork = places?.length || blocks ? await artworkOf(painter, pattern!) : null;
  if (artwork === null) return null;
  if (!blocks) return { artwork, places: places! };
  const { x, y, w, h } = blocks.bounds;
  const box = [x, y, x + w, y + h].map(side => painter.f(side)).join(' ');
  // A block is a form that draws many tiles, so few operators cover a large area: 256 tiles in a
  // block that is placed 256 times make 65,536.
  const copies = blocks.tiles.map(({ dx, dy }) => `q\n${matrixOps([1, 0, 0, 1, dx, dy])}/Fm1 Do\nQ\n`);
  const block = painter.w.addStream(
    `/Type /XObject /Subtype /Form /BBox [${box}] /Resources << /XObject << /Fm1 ${artwork} 0 R >> >>`,
    copies.join(''),
  );
  return { artwork: block, places: blocks.places };
}

/** Returns whether artwork looks the same when it is painted twice. */
function isOpaque({ art }: PatternSwatch): boolean {
  // Copies of opaque artwork may overlap unseen. Whatever is not known to be opaque, such as text,
  // images or gradients, counts as translucent and merely goes without the overlap.
  return art.nodes.every(node => {
    const { type, opacity = 1, blendMode = 'normal', effects, appearance, opacityMask } = node;
    if (opacity < 1 || blendMode !== 'normal' || effects?.length || appearance?.length || opacityMask)
      return false;
    if (type === 'group') return !isLiveNode(node);
    return type === 'path' && [node.fill, node.stroke].every(isOpaquePaint);
  });
}

const isOpaquePaint = (paint: Paint | null) =>
  !paint || (paint.type === 'solid' && (paint.opacity ?? 1) === 1);

async function artworkOf(painter: PdfPainter, pattern: PatternSwatch): Promise<number | null> {
  const file = getOrMake(files, painter, () => ({ arts: new Map(), names: new Map(), depth: 0 }));
  // Depths 0 to 3 are written and the next gives null, the same limit that `enterPattern` sets.
  if (file.depth > MOST_NESTED_PATTERNS) return null;
  const { arts, names } = file;
  if (!names.has(pattern)) names.set(pattern, names.size);
  // A pattern that contains itself is written once per depth.
  const key = `${names.get(pattern)}|${painter.colorKey}|${file.depth}`;
  const known = arts.get(key);
  if (known !== undefined) return known;
  const view = patternArtDocument(painter.doc, pattern);
  const bounds = patternArtBounds(pattern, painter.doc)!;
  // Patterns inside the artwork are written during the await and see the raised depth. Calls for
  // one painter must therefore run one after another, or the second would count as nested in the
  // first.
  file.depth++;
  try {
    const object = await painter.artwork(view, view.roots, bounds);
    arts.set(key, object);
    return object;
  } finally {
    file.depth--;
  }
}
