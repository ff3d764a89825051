import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { DrawTarget } from '../../core/editor/editor-types';

const NOTHING: ReadonlySet<string> = new Set();

/**
 * Returns the valid position in a container nearest to `index`, by default the top. The last child of a clip
 * group is its clipping path, so nothing may be inserted above it, unless it is in `leaving`: the nodes about
 * to be replaced.
 */
export function placeInside(
  container: Node,
  index = Number.POSITIVE_INFINITY,
  leaving: ReadonlySet<string> = NOTHING,
): DrawTarget {
  const count = container.children?.length ?? 0;
  const clipping = clippingPathId(container);
  const top = clipping === null || leaving.has(clipping) ? count : count - 1;
  return { parentId: container.id, index: Math.max(0, Math.min(index, top)) };
}

/**
 * Returns the position directly above a node, or below it if it is a clipping path. Returns null if the node
 * has no parent.
 */
export function placeAbove(
  doc: DocumentView,
  id: string,
  leaving: ReadonlySet<string> = NOTHING,
): DrawTarget | null {
  const parent = doc.get(doc.get(id)?.parent ?? '');
  const index = parent?.children?.indexOf(id) ?? -1;
  return parent && index >= 0 ? placeInside(parent, index + 1, leaving) : null;
}
