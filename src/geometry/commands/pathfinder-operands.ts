import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { artworkKindOf } from '../../core/live/live-kinds';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { collectStyledSubpaths } from '../../core/live/styled-subpaths';
import { geomShapeOf, isPathItem, type PathItem } from '../engine/engine-shapes';
import type { GeomShape } from '../engine/geometry-codec';
import { nodesFromSubpaths } from '../engine/results';
import { selectedPathItems } from './edit-paths';
import { readyToExpand } from './expand-appearance';

/** One shape that takes part in a Pathfinder operation. */
export interface Operand {
  /** The object that the results replace. */
  source: Node;
  /** Whose look the results take over: the source itself, or a path in the artwork that a live source shows. */
  node: PathItem;
  shape: GeomShape;
}

/**
 * The shapes that a Pathfinder operation combines. A live group among them, such as a compound shape, takes part as it is
 * seen; one that is selected alone is taken apart into its members.
 */
export async function pathfinderOperands(editor: Editor): Promise<Operand[]> {
  const { doc } = editor;
  const items = selectedPathItems(editor);
  const seen = [...new Set(items.map(item => liveGroupAround(editor, item) ?? item))];
  const live = seen.filter(node => !isPathItem(node)).map(({ id }) => id);
  if (seen.length > 1 && live.length) await readyToExpand(doc, live);
  return (seen.length > 1 ? seen : items).flatMap(source =>
    isPathItem(source) ? { source, node: source, shape: geomShapeOf(doc, source) } : shownShapes(doc, source),
  );
}

/** The outermost live group around a path that is selected with it. */
function liveGroupAround({ doc, selection }: Editor, item: PathItem): Node | null {
  let found: Node | null = null;
  let live: Node | null = null;
  for (const above of doc.ancestors(item.id)) {
    if (above.type === 'group' && artworkKindOf(above)) live = above;
    if (selection.has(above.id)) found = live;
  }
  return found;
}

/** The areas that a live group shows, as paths that stand in no document. */
function shownShapes(doc: Document, source: Node): Operand[] {
  return collectStyledSubpaths(doc, createGroup([source.id])).flatMap(({ style, subpaths, fillRule }) => {
    const parts = groupSubpathsByPaint(style, subpaths) ?? [{ style: {}, subpaths }];
    return parts.flatMap(part => {
      const look = { ...style, ...part.style };
      const node = nodesFromSubpaths(part.subpaths, look)?.node as PathItem | undefined;
      const shape = { subpaths: part.subpaths, filled: !!look.fill, evenodd: fillRule === 'evenodd' };
      return node ? { source, node, shape } : [];
    });
  });
}
