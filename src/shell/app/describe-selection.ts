/*
 * Turns the current selection into one sentence: empty without an editor, a count for several
 * objects, otherwise the name and size of the single object, in pt if the document sets no units.
 * The size is left out when there are no bounds.
 */
import type { Node } from '../../core/document/node';
import { formatLength } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { displayName } from '../../core/live/display-name';

/** Describes the selection for screen readers, for example "Rectangle selected, 100 pt by 50 pt". */
export function describeSelection(editor: Editor | null): string {
  if (!editor) return '';
  const ids = editor.topSelection();
  const node = editor.doc.get(ids[0] ?? '');
  if (!node) return 'No selection';
  if (ids.length > 1) return `${ids.length} objects selected`;
  const bounds = editor.selectionBounds();
  const units = editor.doc.root.units || 'pt';
  const size = bounds && `, ${formatLength(bounds.w, units)} by ${formatLength(bounds.h, units)}`;
  return `${spokenName(node)} selected${size ?? ''}`;
}

function spokenName(node: Node): string {
  const name = displayName(node);
  // An unnamed text is quoted, unless its display name is in angle brackets, which are dropped
  // below: `<Rectangle>` becomes Rectangle.
  if (node.type === 'text' && !node.name && !/^<.*>$/.test(name)) return `Text "${name}"`;
  return name.replace(/^<(.*)>$/, '$1');
}
