import { clippingPath, sharedBounds } from '../../core/bounds/node-bounds';
import { containsRect, transformedRectCorners } from '../../core/bounds/rects';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { makeAnchor, signedArea, subpathBounds } from '../../core/geometry/curves';
import { filledOutline } from '../../core/geometry/filled-outline';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Anchor, Matrix, Rect } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { artworkKindOf } from '../../core/live/live-kinds';
import { layoutText } from '../../engines/type/layout/layout';
import { areaFrameBounds } from '../../engines/type/layout/layout-bounds';

/** A closed outline that text flows around, in document coordinates. */
export interface WrapPart {
  /** The same record until the outline changes. */
  source: object;
  anchors: readonly Anchor[];
  box: Rect;
}

/** Maximum rectangles to check. The largest ones usually contain everything else. */
const MOST_GROUNDS = 16;

/**
 * Returns the closed outlines of an object. Outlines inside a rectangle of the same object are omitted, since
 * charts and figures may contain thousands.
 */
export function wrapParts(doc: DocumentView, node: Node | undefined): WrapPart[] {
  const parts = shownParts(doc, node);
  if (parts.length < 2) return parts;
  const grounds: WrapPart[] = [];
  const isCovered = ({ box }: WrapPart) => grounds.some(ground => containsRect(ground.box, box));
  for (const ground of parts.filter(fillsBox).sort((a, b) => areaOf(b.box) - areaOf(a.box)))
    if (grounds.length < MOST_GROUNDS && !isCovered(ground)) grounds.push(ground);
  return parts.filter(part => grounds.includes(part) || !isCovered(part));
}

const areaOf = ({ w, h }: Rect) => w * h;

/** Whether an outline is an upright rectangle. */
function fillsBox({ anchors, box }: WrapPart): boolean {
  return Math.abs(Math.abs(signedArea(anchors)) - areaOf(box)) <= 1e-4 * areaOf(box);
}

/** Returns the closed outlines of all visible parts of an object. */
function shownParts(doc: DocumentView, node: Node | undefined): WrapPart[] {
  if (!node || node.hidden) return [];
  const kind = artworkKindOf(node);
  // Uses the generated artwork, since a 3D object, for example, looks different from its source.
  if (kind && (node.type === 'group' || kind.drawsEffect)) {
    const { items, vdoc } = generateLive(doc, node);
    return items.flatMap(item => shownParts(vdoc ?? doc, item));
  }
  if (node.type === 'group' || node.type === 'layer' || node.type === 'compound') {
    // Only the clipping path of a clip group is visible.
    if (node.type === 'group' && node.clip) return shownParts(doc, clippingPath(doc, node));
    return childRecords(doc, node).flatMap(child => shownParts(doc, child));
  }
  if (node.type === 'path') {
    const { anchors, closed } = node;
    return anchors.length > 1 ? [partOf(closed ? anchors : node, filledOutline(node).anchors)] : [];
  }
  // Uses the frame, since the layout of an area text may depend on this object.
  if (node.type === 'text' && node.kind === 'area')
    return [boxPart(node, areaFrameBounds(node), node.transform)];
  if (node.type === 'image')
    return [boxPart(node, { x: 0, y: 0, w: node.width, h: node.height }, node.transform)];
  const bounds = sharedBounds(doc, node, 'geometric');
  if (!bounds) return [];
  // Uses the text's own bounding box, which is rotated with it.
  if (node.type === 'text') return [boxPart(bounds, layoutText(node).bounds, node.transform)];
  return [boxPart(bounds, bounds)];
}

function partOf(source: object, anchors: readonly Anchor[]): WrapPart {
  return { source, anchors, box: subpathBounds(anchors, true)! };
}

function boxPart(source: object, rect: Rect, matrix: Readonly<Matrix> = IDENTITY_MATRIX): WrapPart {
  return partOf(
    source,
    transformedRectCorners(rect, matrix).map(({ x, y }) => makeAnchor(x, y)),
  );
}
