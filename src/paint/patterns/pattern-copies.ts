import { transformRectBounds } from '../../core/bounds/rects';
import { MappedDocument } from '../../core/document/derived-document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, invertMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { PatternSwatch } from '../../engines/paint/pattern-definitions';
import { isTilingRefused, tileOffsetsCovering } from '../../engines/paint/tiling';
import { patternArtBounds } from './pattern-art';

/** How many copies of its tile one object may become. */
const MOST_COPIES = 4000;

/**
 * Where the copies of a pattern's artwork lie that show in a rectangle, from bottom to top, for files in which these stand
 * for the pattern. Null where that would take too many.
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

/** The artwork of a tile as an object prints it that overprints: so does all in it, or none of its inks would. */
export function overprintingArt(tile: DocumentView): DocumentView {
  return new MappedDocument(tile, overprinting, overprintingNodes);
}

const overprintingNodes = new WeakMap<Node, Node>();

function overprinting(node: Node): Node {
  const holdsOthers = node.type === 'root' || node.type === 'layer' || node.type === 'group';
  return holdsOthers ? node : ({ ...node, overprintFill: true, overprintStroke: true } as Node);
}
