import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { type ObjectKind, objectKindOf } from '../shell/panels/object-kinds';

/** The kinds of selections that have built-in buttons. Features can register others. */
export type PlainKind = 'none' | 'multiple' | 'live' | 'clip' | 'group' | 'shape' | 'path' | 'other';

/** Returns the selected object if it is the only one. */
function singleObject(editor: Editor | null): Node | undefined {
  const [id, other] = editor?.topSelection() ?? [];
  return id && !other ? editor!.doc.get(id) : undefined;
}

/** Returns the registered or built-in kind of the selection. */
export function objectKind(editor: Editor | null): ObjectKind | PlainKind {
  if (!editor?.hasSelection()) return 'none';
  const node = singleObject(editor);
  return node ? (objectKindOf(node) ?? plainKindOf(node)) : 'multiple';
}

/** Returns the name of the selection's kind, also for registered ones. */
export function selectionKindName(editor: Editor | null): string {
  const kind = objectKind(editor);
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
