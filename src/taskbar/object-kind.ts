import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';

/** What the task bar offers its buttons for. */
export type ObjectKind =
  | 'none'
  | 'multiple'
  | 'blend'
  | 'live'
  | 'clip'
  | 'group'
  | 'text'
  | 'shape'
  | 'path'
  | 'image'
  | 'symbol'
  | 'other';

/** The one selected object, without those inside it. */
export function singleObject(editor: Editor | null): Node | undefined {
  const [id, other] = editor?.topSelection() ?? [];
  return id && !other ? editor!.doc.get(id) : undefined;
}

export function objectKind(editor: Editor | null): ObjectKind {
  if (!editor?.hasSelection()) return 'none';
  const node = singleObject(editor);
  return node ? kindOf(node) : 'multiple';
}

function kindOf(node: Node): ObjectKind {
  switch (node.type as string) {
    case 'group':
      return kindOfGroup(node);
    case 'text':
    case 'image':
      return node.type as ObjectKind;
    case 'path':
      return 'shape' in node && node.shape ? 'shape' : 'path';
    case 'compound':
      return 'path';
    case 'instance':
      return 'symbol';
    default:
      return 'other';
  }
}

function kindOfGroup(group: Node): ObjectKind {
  if ('blend' in group && group.blend) return 'blend';
  if (group.live) return 'live';
  return 'clip' in group && group.clip ? 'clip' : 'group';
}
