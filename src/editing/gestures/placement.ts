import { clippingPathId } from '../../core/document/clipping-path';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { DrawTarget } from '../../core/editor/editor-types';

const NOTHING: ReadonlySet<string> = new Set();

/**
 * The place in a container that is nearest to `index`; without one, on top. The last child of a clip group clips the
 * others, so that nothing may go past it: it would take over the clipping. Only where that path is among the `leaving`
 * ones, which the new node replaces, the top is free.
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

/** The place just above a node, or just below it where it clips its group; null for a node that stands nowhere. */
export function placeAbove(
  doc: DocumentView,
  id: string,
  leaving: ReadonlySet<string> = NOTHING,
): DrawTarget | null {
  const parent = doc.get(doc.get(id)?.parent ?? '');
  const index = parent?.children?.indexOf(id) ?? -1;
  return parent && index >= 0 ? placeInside(parent, index + 1, leaving) : null;
}
