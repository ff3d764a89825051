import { geometricBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node, TextNode } from '../../core/document/node';
import type { Matrix, Rect } from '../../core/geometry/types';
import { docPerspectiveGrid, soundGrid } from './document-grid';
import { isPerspectivePlane, type PerspectiveGrid, type PerspectivePlane } from './perspective-grid';
import { frameThrough, gridPlaneFrame, type PlaneFrame } from './plane-frame';

/** On which plane of the document's grid a group lies. */
export interface PlaneAttachment extends LiveObject {
  kind: 'perspective';
  plane: PerspectivePlane;
  /** How far its plane was moved from the corner; absent means 0. */
  offset?: number;
  /** The ground point of the grid when it was attached: the origin of the plane's coordinates. */
  ox: number;
  oy: number;
  /** Art on its way to another document brings the grid along by which it was drawn. */
  grid?: PerspectiveGrid;
  /**
   * Art in symbols, patterns and masks keeps a grid of its own for good, and is shown through this matrix from the page of
   * that grid.
   */
  page?: Matrix;
}

/** A group whose children are kept flat, and are drawn as they are seen on a plane of the grid. */
export type PerspectiveAttachment = GroupNode & { live: PlaneAttachment };

export function isPerspectiveAttachment(node: Node | null | undefined): node is PerspectiveAttachment {
  return node?.type === 'group' && node.live?.kind === 'perspective';
}

/** The group in perspective that a node is or stands in. */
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
  extra: Partial<GroupNode> = {},
): PerspectiveAttachment {
  if (!isPerspectivePlane(plane)) throw new Error(`Unknown plane ${plane}`);
  const live: PlaneAttachment = { kind: 'perspective', plane, offset, ox, oy };
  return createGroup(children, { ...extra, live }) as PerspectiveAttachment;
}

/** The frame in which each group was seen last: while a grid is dragged, all of them are asked for in every frame. */
const seen = new WeakMap<PlaneAttachment, { grid: PerspectiveGrid; frame: PlaneFrame }>();

/** The frame of a group's plane where that stands, or at another distance from the corner. */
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

/** The grid by which a group is drawn. */
export function attachmentGrid(doc: DocumentView, { grid }: PlaneAttachment): PerspectiveGrid {
  return grid ? soundGrid(grid) : docPerspectiveGrid(doc);
}

/** The box around the art of a group, on its plane. */
export function attachmentArtBounds(doc: DocumentView, group: PerspectiveAttachment): Rect | null {
  return childRecords(doc, group).reduce<Rect | null>(
    (union, child) => (child.hidden ? union : unionRect(union, geometricBounds(doc, child))),
    null,
  );
}

/** All groups in perspective, in the order in which they are painted. */
function perspectiveGroups(doc: DocumentView): PerspectiveAttachment[] {
  const groups: PerspectiveAttachment[] = [];
  doc.walk(node => {
    if (!isPerspectiveAttachment(node)) return true;
    groups.push(node);
    return false;
  });
  return groups;
}

/** The groups that lie on a plane of the document's grid where it was moved to. */
export function attachmentsOnPlane(
  doc: DocumentView,
  plane: PerspectivePlane,
  offset: number,
): PerspectiveAttachment[] {
  return perspectiveGroups(doc).filter(
    ({ live }) => !live.grid && live.plane === plane && Math.abs((live.offset ?? 0) - offset) < 1e-6,
  );
}

/** The texts in a group in perspective, bottom to top. */
export function textsInAttachment(doc: DocumentView, id: string): TextNode[] {
  const texts: TextNode[] = [];
  if (isPerspectiveAttachment(doc.get(id)))
    doc.walk(node => void (node.type === 'text' && texts.push(node)), id);
  return texts;
}
