import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isFree, objectsIn, objectsInReach } from './layer-objects';

/**
 * Returns the ids that Select All selects: the objects directly in layers and sublayers, or in the isolated
 * object.
 */
function selectableTopLevel(editor: Editor): string[] {
  const { doc, isolation } = editor;
  const isolated = isolation ? doc.get(isolation) : undefined;
  if (isolated && (!isolated.children || isolated.type === 'compound'))
    return isFree(isolated) ? [isolated.id] : [];
  return objectsInReach(editor)
    .filter(isFree)
    .map(({ id }) => id);
}

export function selectAll(editor: Editor): void {
  editor.select(selectableTopLevel(editor));
}

export function selectAllOnArtboard(editor: Editor): void {
  const artboard = editor.artboard();
  if (!artboard) return;
  const touches = (id: string) => {
    const bounds = geometricBounds(editor.doc, editor.doc.get(id));
    return !!bounds && rectsIntersect(bounds, artboard);
  };
  editor.select(selectableTopLevel(editor).filter(touches));
}

/** Excludes groups that contain selected objects. Selecting them would also select these objects. */
export function selectInverse(editor: Editor): void {
  const { doc } = editor;
  const selected = new Set(
    editor.topSelection().flatMap(id => [id, ...doc.ancestors(id).map(each => each.id)]),
  );
  editor.select(selectableTopLevel(editor).filter(id => !selected.has(id)));
}

/** Selects the given objects as far as they are still visible, unlocked and inside the isolated object. */
export function selectAgain(editor: Editor, ids: readonly string[]): void {
  const { doc, isolation } = editor;
  const isWithinReach = (id: string): boolean => {
    let isInside = !isolation;
    for (let node = doc.get(id) ?? null; node; node = doc.parentOf(node.id)) {
      if (!isFree(node)) return false;
      isInside ||= node.id === isolation;
    }
    return isInside;
  };
  editor.select(ids.filter(isWithinReach));
}

/**
 * Selects the object above (+1) or below (-1) the selection, unless it is locked. Skips hidden objects and
 * looks into sublayers.
 */
export function selectSibling(editor: Editor, direction: 1 | -1): void {
  const { doc } = editor;
  const id = editor.topSelection().at(direction > 0 ? -1 : 0);
  if (!id) return;
  const siblings = objectsIn(doc, holderOf(editor, id), isFree).filter(
    node => node.id === id || !node.hidden,
  );
  const neighbor = siblings[siblings.findIndex(node => node.id === id) + direction];
  if (neighbor && !neighbor.locked) editor.select([neighbor.id]);
}

/** Returns the container to search for neighbors: the outermost layer, or the isolated one. */
function holderOf({ doc, isolation }: Editor, id: string): Node {
  let holder = doc.parentOf(id)!;
  while (holder.type === 'layer' && holder.id !== isolation && holder.parent !== 'root')
    holder = doc.parentOf(holder.id)!;
  return holder;
}

/**
 * Returns all visible, unlocked nodes in paint order, in isolation mode only those in the isolated object.
 */
function freeNodes(editor: Editor): Node[] {
  const nodes: Node[] = [];
  editor.doc.walk(node => {
    if (!isFree(node)) return false;
    if (editor.inIsolation(node.id)) nodes.push(node);
    return true;
  });
  return nodes;
}

export type ObjectKind = 'sameLayer' | 'text' | 'clipping' | 'stray';

/** Selects all visible, unlocked objects of a kind. Clears the selection if there are none. */
export function selectObjects(editor: Editor, kind: ObjectKind): void {
  editor.select(objectsOfKind(editor, kind));
}

function objectsOfKind(editor: Editor, kind: ObjectKind): string[] {
  const { doc } = editor;
  switch (kind) {
    case 'sameLayer': {
      const layers = new Set(editor.topSelection().map(id => doc.layerOf(id)));
      return selectableTopLevel(editor).filter(id => layers.has(doc.layerOf(id)));
    }
    case 'text':
      return freeNodes(editor)
        .filter(node => node.type === 'text')
        .map(node => node.id);
    case 'clipping':
      return freeNodes(editor).flatMap(
        node => (node.type === 'group' && node.clip && node.children.at(-1)) || [],
      );
    case 'stray':
      return freeNodes(editor)
        .filter(node => node.type === 'path' && node.anchors.length === 1)
        .map(node => node.id);
  }
}
