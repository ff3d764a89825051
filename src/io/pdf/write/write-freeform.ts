import type { Node } from '../../../core/document/node';
import type { FreeformPaint } from '../../../core/document/paint-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { freeformFrame, freeformFrameMatrix } from '../../../paint/freeform/freeform-frame';
import { type FrameRect, freeformAverageColor, rasterizeFreeform } from '../../../paint/model/freeform-color';
import type { PaintContext } from './paint-context';
import { matrixOps, matrixText } from './path-operators';
import { shadeName } from './pdf-colors';
import type { PdfFilePainter } from './pdf-file-painter';

const LONGEST_SIDE = 256;
const SHORTEST_SIDE = 8;
/** So far apart that one tile is all that is seen. */
const TILE_STEP = 8;

interface FreeformPicture {
  object: number;
  /** From the picture's unit square, whose y runs up, to the document. */
  place: Matrix;
}

/** Operators that fill the current clip. */
export function freeformFillOps(
  painter: PdfFilePainter,
  { res }: PaintContext,
  paint: FreeformPaint,
  node: Node,
): string {
  const picture = freeformPicture(painter, paint, node, 1);
  if (!picture) return '';
  return `${matrixOps(picture.place)}/${res.name(res.xobject, 'Im', picture.object)} Do\n`;
}

/** Operators that choose the gradient for lines and letters. */
export function freeformOps(
  painter: PdfFilePainter,
  { res, patternBase }: PaintContext,
  paint: FreeformPaint,
  node: Node,
  stroking: boolean,
): string {
  const picture = freeformPicture(painter, paint, node, (node.strokeWidth ?? 0) + 1);
  if (!picture) return painter.colors.ops(res, freeformAverageColor(paint), stroking);
  const matrix = matrixText(multiplyMatrix(patternBase, picture.place));
  const pattern = painter.w.addStream(
    '/Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 1 1]' +
      ` /XStep ${TILE_STEP} /YStep ${TILE_STEP} /Matrix [${matrix}]` +
      ` /Resources << /XObject << /Im1 ${picture.object} 0 R >> >>`,
    '/Im1 Do\n',
  );
  const name = res.name(res.pattern, 'P', pattern);
  return stroking ? `/Pattern CS /${name} SCN\n` : `/Pattern cs /${name} scn\n`;
}

const pictures = new WeakMap<PdfFilePainter, Map<FreeformPaint, Map<string, number>>>();

/** A picture of the gradient that goes on by a margin beyond the object's frame. */
function freeformPicture(
  painter: PdfFilePainter,
  paint: FreeformPaint,
  node: Node,
  margin: number,
): FreeformPicture | null {
  const frame = freeformFrame(painter.doc, node);
  if (!frame) return null;
  const [mx, my] = [margin / frame.w, margin / frame.h];
  const rect: FrameRect = [-mx, -my, 1 + mx, 1 + my];
  const aspect = frame.w / frame.h;
  const { spaceRef, shade } = painter.colors;
  const key = [
    shade ? shadeName(shade) : spaceRef,
    aspect.toFixed(4),
    ...rect.map(value => value.toFixed(4)),
  ].join();
  let known = pictures.get(painter);
  if (!known) pictures.set(painter, (known = new Map()));
  let own = known.get(paint);
  if (!own) known.set(paint, (own = new Map()));
  let object = own.get(key);
  if (object === undefined) {
    const root = Math.sqrt((frame.w + 2 * margin) / (frame.h + 2 * margin));
    const [width, height] = [root, 1 / root].map(share =>
      Math.max(SHORTEST_SIDE, Math.round(LONGEST_SIDE * Math.min(1, share))),
    );
    const data = rasterizeFreeform(paint, width, height, aspect, rect);
    object = painter.pictures.add({ width, height, data });
    own.set(key, object);
  }
  const place = multiplyMatrix(freeformFrameMatrix(frame), [1 + 2 * mx, 0, 0, 1 + 2 * my, -mx, -my]);
  return { object, place: multiplyMatrix(place, [1, 0, 0, -1, 0, 1]) };
}
