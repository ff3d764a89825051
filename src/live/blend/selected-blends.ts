import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isBlend } from './blend-options';

/** Returns the ids of the blends that are selected or contain selected objects. */
export function selectedBlendGroups(editor: Editor | null): string[] {
  if (!editor) return [];
  const found = editor.topSelection().flatMap(id => nearestBlend(editor.doc, id)?.id ?? []);
  return [...new Set(found)];
}

/** Returns the blend and the path for a new spine if exactly these two are selected. */
export function blendAndSpineSelection(editor: Editor | null): { blend: Node; path: PathNode } | null {
  const nodes = editor?.topSelection().map(id => editor.doc.get(id)!) ?? [];
  if (nodes.length !== 2) return null;
  const blend = nodes.find(isBlend);
  const path = nodes.find(node => node.type === 'path' && node.anchors.length >= 2);
  return blend && path ? { blend, path: path as PathNode } : null;
}

function nearestBlend(doc: Document, id: string): Node | undefined {
  return [doc.get(id)!, ...doc.ancestors(id)].find(isBlend);
}
