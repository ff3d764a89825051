import { UserError } from '../base/user-error';
import type { Effect, Node, PathNode } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { hasInHandle, hasOutHandle } from '../core/geometry/curves';
import {
  firstSelectedObject,
  objectToMatch,
  selectSameCandidates,
  wholeObject,
} from '../editing/operations/select-same';
import { graphicStylesOf } from '../effects/styles/graphic-styles';
import { matchesGraphicStyle } from '../effects/styles/match-graphic-style';
import type { App } from '../shell/app/app';
import { ShapeSet, shapeSignature } from './same-shape';

/** Selects all objects with the same outline or text as a selected one. */
export function selectSameShapesAndText(editor: Editor): void {
  const { doc } = editor;
  const texts = new Set<string>();
  const shapes = { path: new ShapeSet(), compound: new ShapeSet() };
  for (const selected of editor.selectedNodes()) {
    const node = wholeObject(doc, selected);
    if (node.type === 'text') texts.add(node.text ?? '');
    else if (node.type === 'path' || node.type === 'compound') {
      const shape = shapeSignature(doc, node);
      if (shape) shapes[node.type].add(shape);
    }
  }
  const isAlike = (node: Node): boolean => {
    if (node.type === 'text') return texts.has(node.text ?? '');
    if (node.type !== 'path' && node.type !== 'compound') return false;
    const shape = shapeSignature(doc, node);
    return !!shape && shapes[node.type].has(shape);
  };
  if (!texts.size && !shapes.path.size && !shapes.compound.size)
    throw new UserError('Select a path or a type object to match.');
  selectNodes(editor, selectSameCandidates(editor).filter(isAlike));
}

/** Selects all objects that share a type of effect with the first selected one. */
export function selectSameAppearanceAttribute(editor: Editor): void {
  const wanted = new Set(effectTypes(objectToMatch(editor)));
  if (!wanted.size)
    throw new UserError('The selected object has no appearance attributes (effects) to match.');
  const hasOne = (node: Node) => effectTypes(node).some(type => wanted.has(type));
  selectNodes(editor, selectSameCandidates(editor).filter(hasOne));
}

/** Returns the types of the visible effects of an object and its fills and strokes. */
function effectTypes({ effects = [], appearance = [] }: Node): string[] {
  const items = appearance.filter(({ hidden }) => !hidden).flatMap(item => item.effects ?? []);
  return [...effects, ...items].filter(({ hidden }: Effect) => !hidden).map(({ type }) => type);
}

/** Selects all objects and groups with the graphic style of the first selected one. */
export function selectSameGraphicStyle(editor: Editor): void {
  const { doc } = editor;
  const reference = firstSelectedObject(editor) ?? editor.selectedNodes()[0];
  if (!reference) throw new UserError('Select an object to match.');
  const look = graphicStylesOf(doc).find(({ style }) => matchesGraphicStyle(doc, reference, style));
  if (!look) throw new UserError('The selected object does not use a graphic style.');
  const groups: Node[] = [];
  doc.walk(node => {
    if (node.hidden || node.locked || !node.children) return false;
    if (node.type === 'group' && editor.inIsolation(node.id)) groups.push(node);
    return true;
  });
  const objects = [...selectSameCandidates(editor), ...groups];
  selectNodes(
    editor,
    objects.filter(node => matchesGraphicStyle(doc, node, look.style)),
  );
}

/**
 * Selects the anchors with direction handles on the selected paths and switches to the Direct Selection tool.
 */
export function selectDirectionHandles(editor: Editor, app: App): void {
  const found = new Map<string, Set<number>>();
  for (const path of selectedPaths(editor)) {
    const chosen = editor.anchors.get(path.id);
    const bent = path.anchors.flatMap((anchor, i) =>
      (!chosen || chosen.has(i)) && (hasInHandle(anchor) || hasOutHandle(anchor)) ? i : [],
    );
    if (bent.length) found.set(path.id, new Set(bent));
  }
  if (!found.size) throw new UserError('The selected paths have no direction handles.');
  app.setTool('direct-selection');
  editor.clearSelection();
  for (const [id, anchors] of found) {
    editor.selection.add(id);
    editor.anchors.set(id, anchors);
  }
  // Emit a single selection event for all changes.
  editor.select([], { add: true });
}

/** Returns the editable selected paths, including those in groups and compound paths. */
function selectedPaths(editor: Editor): PathNode[] {
  const { doc } = editor;
  const paths: PathNode[] = [];
  for (const id of editor.topSelection()) {
    doc.walk(node => {
      if (node.hidden || node.locked) return false;
      if (node.type === 'path') paths.push(node);
      return true;
    }, id);
  }
  return paths;
}

function selectNodes(editor: Editor, nodes: readonly Node[]): void {
  editor.select(nodes.map(({ id }) => id));
}
