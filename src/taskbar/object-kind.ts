import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { type ObjectKind, objectKindOf } from '../shell/panels/object-kinds';

/** What the task bar offers its buttons for, where no feature has its own for the selected object. */
export type PlainKind = 'none' | 'multiple' | 'live' | 'clip' | 'group' | 'shape' | 'path' | 'other';

/** The one selected object, without those inside it. */
function singleObject(editor: Editor | null): Node | undefined {
  const [id, other] = editor?.topSelection() ?? [];
  return id && !other ? editor!.doc.get(id) : undefined;
}

/** A kind that a feature has registered, or a plain one. */
export function selectedKind(editor: Editor | null): ObjectKind | PlainKind {
  if (!editor?.hasSelection()) return 'none';
  const node = singleObject(editor);
  return node ? (objectKindOf(node) ?? plainKindOf(node)) : 'multiple';
}

/** The kind of the selection by its name, also where a feature has buttons of its own for the object. */
export function selectionKindName(editor: Editor | null): string {
  const kind = selectedKind(editor);
  if (typeof kind === 'string') return kind;
  const node = singleObject(editor)!;
  if (node.type === 'text' || node.type === 'image') return node.type;
  return plainKindOf(node);
}

function plainKindOf(node: Node): PlainKind {
  if (node.type === 'path') return node.shape ? 'shape' : 'path';
  if (node.type === 'compound') return 'path';
  if (node.type !== 'group') return 'other';
  if (node.live) return 'live';
  return node.clip ? 'clip' : 'group';
}
