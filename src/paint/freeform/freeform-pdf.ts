import { getOrMake } from '../../base/get-or-make';
import { freeformPlace, shownMatrix } from '../../core/bounds/freeform-frame';
import type { Node } from '../../core/document/node';
import type { FreeformPaint } from '../../core/document/paint-types';
import { identityMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { type FrameRect, rasterizeFreeform } from '../../engines/paint/freeform-color';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { freeformNote } from '../../io/pdf/noted-freeform';
import { matrixText } from '../../io/pdf/write/path-operators';
import { freeformRasterSize } from './freeform-raster';

const LONGEST_SIDE = 256;
/** Larger than the pattern's cell, so that only one tile is visible. */
const TILE_STEP = 8;

/** The images written to each file, by paint, color and visible area. */
const freeformCache = new WeakMap<PdfPainter, Map<FreeformPaint, Map<string, number>>>();

/** Writes the gradient as a PDF pattern with a single image. Returns null for an object without an area. */
export async function writeFreeformPdf(
  painter: PdfPainter,
  { patternBase }: PdfContext,
  paint: FreeformPaint,
  node: Node,
): Promise<number | null> {
  const place = freeformPlace(painter.doc, node, paint);
  if (!place) return null;
  const picture = await freeformImage(painter, paint, place.shown, place.aspect);
  // PDF images have their origin at the bottom left.
  const upright: Matrix = [1, 0, 0, -1, 0, 1];
  const matrix = multiplyMatrix(patternBase, multiplyMatrix(shownMatrix(place), upright));
  const square = multiplyMatrix(shownMatrix({ ...place, matrix: identityMatrix() }), upright);
  return painter.w.addStream(
    '/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 1 1]' +
      ` /XStep ${TILE_STEP} /YStep ${TILE_STEP} /Matrix [${matrixText(matrix)}]` +
      ` ${freeformNote(paint, square)} /Resources << /XObject << /Im1 ${picture} 0 R >> >>`,
    '/Im1 Do\n',
  );
}

async function freeformImage(
  painter: PdfPainter,
  paint: FreeformPaint,
  rect: FrameRect,
  aspect: number,
): Promise<number> {
  const key = [painter.colorKey, aspect.toFixed(4), ...rect.map(value => value.toFixed(4))].join();
  const known = getOrMake(freeformCache, painter, () => new Map());
  const own = getOrMake(known, paint, () => new Map());
  let object = own.get(key);
  if (object === undefined) {
    const [left, top, right, bottom] = rect;
    const [width, height] = freeformRasterSize((aspect * (right - left)) / (bottom - top), LONGEST_SIDE);
    const data = rasterizeFreeform(paint, width, height, aspect, rect);
    object = await painter.pixelsXObject({ width, height, data });
    own.set(key, object);
  }
  return object;
}
