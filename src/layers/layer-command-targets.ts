import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { areLayersMeant, targetLayers } from './picked-layers';

/** Returns the object or layer named in command labels: the topmost target. */
export function layerCommandSubject(editor: Editor): Node | undefined {
  return editor.doc.get(layerCommandTargets(editor).at(-1) ?? '');
}

/** Returns the targets of layer commands: the selected objects, or the picked or active layers. */
export function layerCommandTargets(editor: Editor): readonly string[] {
  return areLayersMeant(editor) ? targetLayers(editor) : editor.topSelection();
}

/**
 * Returns the container to release to layers: a selected group, unless layers were picked after it, otherwise
 * the target layer.
 */
export function releaseTarget(editor: Editor): string | undefined {
  const top = areLayersMeant(editor) ? [] : editor.topSelection();
  const group = top.find(id => {
    const node = editor.doc.get(id);
    return node?.type === 'group' && node.children.length > 0;
  });
  return group ?? targetLayers(editor).at(-1);
}

export function areTemplates(editor: Editor): boolean {
  return targetLayers(editor).every(id => {
    const layer = editor.doc.get(id);
    return layer?.type === 'layer' && !!layer.template;
  });
}
