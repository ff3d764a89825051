import { UserError } from '../../base/user-error';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';

const isFree = (node: Node | undefined): node is Node => !!node && !node.hidden && !node.locked;

/** What Select All takes: the objects right below the layers, or below the isolated object. */
export function selectableTopLevel(editor: Editor): string[] {
  const { doc, isolation } = editor;
  const isolated = isolation ? doc.get(isolation) : undefined;
  if (isolated && (!isolated.children || isolated.type === 'compound'))
    return isFree(isolated) ? [isolated.id] : [];
  const containers = isolated ? [isolated] : doc.layers;
  return containers
    .filter(isFree)
    .flatMap(container => doc.children(container.id))
    .filter(isFree)
    .map(node => node.id);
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

export function selectInverse(editor: Editor): void {
  const selected = new Set(editor.topSelection());
  editor.select(selectableTopLevel(editor).filter(id => !selected.has(id)));
}

/** Selects the neighbour above (+1) or below (-1) of the selection's end on that side, unless it is locked. */
export function selectSibling(editor: Editor, direction: 1 | -1): void {
  const id = editor.topSelection().at(direction > 0 ? -1 : 0);
  const siblings = (id && editor.doc.parentOf(id)?.children) || [];
  const neighbour = id && editor.doc.get(siblings[siblings.indexOf(id) + direction]!);
  if (neighbour && !neighbour.locked) editor.select([neighbour.id]);
}

/** Every node that is neither hidden nor locked, by itself or with what holds it, in paint order. */
function freeNodes(editor: Editor): Node[] {
  const nodes: Node[] = [];
  editor.doc.walk(node => {
    if (!isFree(node)) return false;
    nodes.push(node);
    return true;
  });
  return nodes;
}

/** The visible, unlocked paths, texts and images of the document; a compound path counts as one. */
export function visibleLeaves(editor: Editor): Node[] {
  const leaves = new Set(['path', 'text', 'image', 'compound']);
  return freeNodes(editor).filter(
    node => leaves.has(node.type) && editor.doc.parentOf(node.id)?.type !== 'compound',
  );
}

/** A text that is equal for paints that count as the same when objects are matched. */
export function paintKey(paint: Paint | null | undefined): string {
  if (!paint) return 'none';
  if (paint.type === 'solid') return JSON.stringify({ t: 'solid', c: paint.color.toLowerCase() });
  return JSON.stringify({ t: paint.type, s: 'stops' in paint ? paint.stops : undefined });
}

/** The same for brushes; their random seed doesn't count. */
export function brushKey(node: Node): string {
  const { brush } = node as { brush?: Record<string, unknown> | null };
  return brush?.id ? JSON.stringify({ ...brush, seed: undefined }) : '';
}

/** What Select > Same compares. */
const SAME_KEYS = {
  fill: (node: Node) => paintKey(node.fill),
  stroke: (node: Node) => paintKey(node.stroke),
  fillStroke: (node: Node) => `${paintKey(node.fill)}|${paintKey(node.stroke)}`,
  strokeWeight: (node: Node) => (node.stroke ? String(node.strokeWidth) : 'none'),
  opacity: (node: Node) => String(node.opacity ?? 1),
  blendMode: (node: Node) => node.blendMode ?? 'normal',
  appearance: appearanceKey,
  shape: (node: Node) => (node.type === 'path' && node.shape?.kind) || node.type,
};

export type SameCriterion = keyof typeof SAME_KEYS;

function appearanceKey(node: Node): string {
  const { widthProfile = null } = node as { widthProfile?: unknown };
  return [
    paintKey(node.fill),
    paintKey(node.stroke),
    node.strokeWidth,
    node.opacity ?? 1,
    node.blendMode,
    JSON.stringify(node.effects ?? []),
    brushKey(node),
    JSON.stringify(widthProfile),
    JSON.stringify(node.appearance ?? null),
  ].join('|');
}

/** Selects all visible, unlocked objects that are like the first selected one in one respect. */
export function selectSame(editor: Editor, criterion: SameCriterion): void {
  const reference = editor.selectedNodes().find(node => node.type !== 'group' && node.type !== 'layer');
  if (!reference) throw new UserError('Select an object to match.');
  const keyOf = SAME_KEYS[criterion];
  const key = keyOf(reference);
  const same = visibleLeaves(editor).filter(node => node.type !== 'image' && keyOf(node) === key);
  editor.select(same.map(node => node.id));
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
