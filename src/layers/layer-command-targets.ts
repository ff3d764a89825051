import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { areLayersMeant, targetLayers } from './picked-layers';

/** What the commands' labels name: the topmost of what they act on. */
export function layerCommandSubject(editor: Editor): Node | undefined {
  return editor.doc.get(layerCommandTargets(editor).at(-1) ?? '');
}

/** What the commands act on: the selected objects, or the picked or active layers. */
export function layerCommandTargets(editor: Editor): readonly string[] {
  return areLayersMeant(editor) ? targetLayers(editor) : editor.topSelection();
}

/** The container whose objects go into layers of their own: a selected group, unless layers were picked after it. */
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
