import { geometricBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node, TextNode } from '../../core/document/node';
import type { Matrix, Rect } from '../../core/geometry/types';
import { docPerspectiveGrid, soundGrid } from './document-grid';
import { isPerspectivePlane, type PerspectiveGrid, type PerspectivePlane } from './perspective-grid';
import { frameThrough, gridPlaneFrame, type PlaneFrame } from './plane-frame';

/** Describes the plane to which a group is attached. */
export interface PlaneAttachment extends LiveObject {
  kind: 'perspective';
  plane: PerspectivePlane;
  /** The offset of the plane from the corner; 0 if missing. */
  offset?: number;
  /**
   * The ground point of the grid when the group was attached. It is the origin of the plane's coordinates.
   */
  ox: number;
  oy: number;
  /** The group's own grid, if it isn't drawn on the document's. Groups have one while they are pasted. */
  grid?: PerspectiveGrid;
  /** In symbols, patterns and masks: the matrix from the page of the group's own grid to the artwork. */
  page?: Matrix;
}

/** A group with flat children that are drawn as projected onto a plane of the grid. */
export type PerspectiveAttachment = GroupNode & { live: PlaneAttachment };

export function isPerspectiveAttachment(node: Node | null | undefined): node is PerspectiveAttachment {
  return node?.type === 'group' && node.live?.kind === 'perspective';
}

/** Returns the perspective group that is or contains a node. */
export function perspectiveGroupOf(doc: DocumentView, id: string): PerspectiveAttachment | null {
  let node = doc.get(id);
  while (node && node.type !== 'layer' && node.type !== 'root') {
    if (isPerspectiveAttachment(node)) return node;
    node = node.parent ? doc.get(node.parent) : undefined;
  }
  return null;
}

export function createPerspectiveGroup(
  { ox, oy }: PerspectiveGrid,
  plane: PerspectivePlane,
  offset: number,
  children: string[] = [],
): PerspectiveAttachment {
  if (!isPerspectivePlane(plane)) throw new Error(`Unknown plane ${plane}`);
  const live: PlaneAttachment = { kind: 'perspective', plane, offset, ox, oy };
  return createGroup(children, { live }) as PerspectiveAttachment;
}

/** Caches the last frame of each group, because every redraw needs all of them while a grid is dragged. */
const seen = new WeakMap<PlaneAttachment, { grid: PerspectiveGrid; frame: PlaneFrame }>();

/** Returns the frame of a group's plane, optionally at another offset. */
export function attachmentFrame(
  doc: DocumentView,
  { live }: Pick<PerspectiveAttachment, 'live'>,
  offset = live.offset ?? 0,
): PlaneFrame {
  const grid = attachmentGrid(doc, live);
  const last = seen.get(live);
  if (last?.grid === grid && last.frame.offset === offset) return last.frame;
  const onPage = gridPlaneFrame(grid, live.plane, offset, live);
  const frame = live.page ? frameThrough(onPage, live.page) : onPage;
  seen.set(live, { grid, frame });
  return frame;
}

/** Returns the grid that a group uses: its own or the document's. */
export function attachmentGrid(doc: DocumentView, { grid }: PlaneAttachment): PerspectiveGrid {
  return grid ? soundGrid(grid) : docPerspectiveGrid(doc);
}

/** Returns the bounding box of a group's art in plane coordinates. */
export function attachmentArtBounds(doc: DocumentView, group: PerspectiveAttachment): Rect | null {
  return childRecords(doc, group).reduce<Rect | null>(
    (union, child) => (child.hidden ? union : unionRect(union, geometricBounds(doc, child))),
    null,
  );
}

/** Returns all perspective groups in paint order. */
function perspectiveGroups(doc: DocumentView): PerspectiveAttachment[] {
  const groups: PerspectiveAttachment[] = [];
  doc.walk(node => {
    if (!isPerspectiveAttachment(node)) return true;
    groups.push(node);
    return false;
  });
  return groups;
}

/** Returns the groups on a plane of the document's grid at an offset. */
export function attachmentsOnPlane(
  doc: DocumentView,
  plane: PerspectivePlane,
  offset: number,
): PerspectiveAttachment[] {
  return perspectiveGroups(doc).filter(
    ({ live }) => !live.grid && live.plane === plane && Math.abs((live.offset ?? 0) - offset) < 1e-6,
  );
}

/** Returns the texts in a perspective group, from bottom to top. */
export function textsInAttachment(doc: DocumentView, id: string): TextNode[] {
  const texts: TextNode[] = [];
  if (isPerspectiveAttachment(doc.get(id)))
    doc.walk(node => void (node.type === 'text' && texts.push(node)), id);
  return texts;
}
