import type { TransformOptions } from '../../core/bounds/transform-options';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { LiveObject, Node, NodePatch } from '../../core/document/node';
import { IDENTITY_MATRIX, invertMatrix, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { onlyMoves } from '../../engines/paint/transform-paint';
import { collectContentItem } from '../envelope/content-items';
import { ContentsDistortion } from '../envelope/distort-contents';
import { withPlainImages } from '../envelope/envelope-artwork';
import { ENVELOPE_OPTION_DEFAULTS } from '../envelope/envelope-records';
import { docPerspectiveGrid, soundGrid } from './document-grid';
import { movedGrid } from './perspective-grid';
import {
  attachmentArtBounds,
  attachmentFrame,
  isPerspectiveAttachment,
  type PerspectiveAttachment,
} from './perspective-group';
import { homographyJacobian, projectPlanePoint, unprojectToPlane } from './plane-frame';
import { projectOutlines } from './project-outlines';

/** Higher than for envelopes, because floors and walls show many more pattern tiles. */
const MOST_TILES = 4000;
const OPTIONS = { ...ENVELOPE_OPTION_DEFAULTS, distortPatterns: true };

/** Projects the flat art of a group onto its plane. */
export function generatePerspective(doc: DocumentView, node: Node): GeneratedArtwork {
  if (!isPerspectiveAttachment(node)) return { items: [] };
  const frame = attachmentFrame(doc, node);
  const distortion = new ContentsDistortion(doc, node.id, OPTIONS, {
    mapping: (u, v, to) => void projectPlanePoint(frame, u, v, to),
    outlines: subpaths => projectOutlines(frame, subpaths),
    tolerance: 0.1,
    step: 0.01,
    mostTiles: MOST_TILES,
  });
  const source = { distortAppearance: true, source: node.id };
  const items = childRecords(doc, node).flatMap(child => {
    const item = collectContentItem(doc, child, source);
    return (item && distortion.distortContentItem(item)) ?? [];
  });
  return { items, extra: distortion.extra };
}

/** Like `generatePerspective`, but with plain nodes only. */
export function expandPerspectiveArtwork(doc: DocumentView, node: Node): GeneratedArtwork {
  return withPlainImages(doc, generatePerspective(doc, node));
}

/** Converts a page transformation to one of the flat art in a group; null if the group has no art. */
export function transformAttachment(
  doc: DocumentView,
  group: PerspectiveAttachment,
  matrix: Readonly<Matrix>,
  options: TransformOptions = {},
): { patch?: NodePatch; matrix: Matrix } | null {
  const { live } = group;
  if (live.page || options.asSeen) {
    const page = multiplyMatrix(matrix, live.page ?? IDENTITY_MATRIX);
    const own: LiveObject = { ...live, grid: live.grid ?? docPerspectiveGrid(doc), page };
    return { patch: { live: own }, matrix: [...IDENTITY_MATRIX] };
  }
  // A group with its own grid moves that grid along.
  if (live.grid && onlyMoves(matrix)) {
    const grid = movedGrid(soundGrid(live.grid), matrix[4], matrix[5]);
    return { patch: { live: { ...live, grid } as LiveObject }, matrix: [...IDENTITY_MATRIX] };
  }
  const inner = perspectiveTransform(doc, group, matrix, options);
  return inner && { matrix: inner };
}

/**
 * Returns the matrix on the plane for a matrix on the page. The center of the art follows its position on the
 * page. The art keeps its size on the plane unless the matrix scales or rotates.
 */
function perspectiveTransform(
  doc: DocumentView,
  group: PerspectiveAttachment,
  matrix: Readonly<Matrix>,
  { withPage }: TransformOptions = {},
): Matrix | null {
  // The grid moves together with the page, so the art stays as it is.
  if (withPage) return [...IDENTITY_MATRIX];
  const art = attachmentArtBounds(doc, group);
  if (!art) return null;
  const frame = attachmentFrame(doc, group);
  const [u, v] = [art.x + art.w / 2, art.y + art.h / 2];
  const seen = projectPlanePoint(frame, u, v);
  const [a, b, c, d, e, f] = matrix;
  const [x, y] = [a * seen.x + c * seen.y + e, b * seen.x + d * seen.y + f];
  const to = unprojectToPlane(frame, x, y) ?? { x: u, y: v };
  const slopes = onlyMoves(matrix, 1e-12) ? null : homographyJacobian(frame.H, u, v);
  const along: Matrix = slopes ? [...slopes, 0, 0] : [...IDENTITY_MATRIX];
  const deformed = slopes
    ? multiplyMatrix(invertMatrix(along), multiplyMatrix([a, b, c, d, 0, 0], along))
    : along;
  return multiplyMatrix(translateMatrix(to.x, to.y), multiplyMatrix(deformed, translateMatrix(-u, -v)));
}

export { GRID_ON_CLIPBOARD } from './bring-grid-along';
export { gridOnArtboard, releaseOnArtboard } from './grid-on-artboard';
export { ungroupPerspective } from './release-perspective';
