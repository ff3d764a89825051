import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isFree, objectsIn, objectsInReach } from './layer-objects';

/** What Select All takes: the objects right in the layers and their sublayers, or in what is isolated. */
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

/** A group in which something is selected is no part of the inverse, since it would take that along. */
export function selectInverse(editor: Editor): void {
  const { doc } = editor;
  const selected = new Set(
    editor.topSelection().flatMap(id => [id, ...doc.ancestors(id).map(each => each.id)]),
  );
  editor.select(selectableTopLevel(editor).filter(id => !selected.has(id)));
}

/** Selects what was selected once, as far as it is still within reach: nobody sees what they do to hidden objects. */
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
 * Selects the neighbour above (+1) or below (-1) of the selection's end on that side, unless it is locked. What is hidden
 * is nobody's neighbour, and of a sublayer those objects are that it holds.
 */
export function selectSibling(editor: Editor, direction: 1 | -1): void {
  const { doc } = editor;
  const id = editor.topSelection().at(direction > 0 ? -1 : 0);
  if (!id) return;
  const siblings = objectsIn(doc, holderOf(editor, id), isFree).filter(
    node => node.id === id || !node.hidden,
  );
  const neighbour = siblings[siblings.findIndex(node => node.id === id) + direction];
  if (neighbour && !neighbour.locked) editor.select([neighbour.id]);
}

/** What holds an object and its neighbours: of layers within each other the outermost, or the isolated one. */
function holderOf({ doc, isolation }: Editor, id: string): Node {
  let holder = doc.parentOf(id)!;
  while (holder.type === 'layer' && holder.id !== isolation && holder.parent !== 'root')
    holder = doc.parentOf(holder.id)!;
  return holder;
}

/**
 * Every node within reach that is neither hidden nor locked, by itself or with what holds it, in paint order. While
 * something is isolated, only that is within reach.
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

/** Selects all visible, unlocked objects of a kind; none of them clears the selection. */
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
