/*
 * Walks the document for visible, unlocked paths with a matching brush, then selects them
 * together.
 */
import { UserError } from '../base/user-error';
import { isPathOrCompound } from '../core/document/appearance';
import type { Editor } from '../core/editor/editor';
import type { BrushType } from '../engines/brushes/brush';
import { brushRefsOf, findBrush } from './document-brushes';

/** Selects all accessible strokes with any brush, or with brushes of one type. Returns their number. */
export function selectBrushStrokes(editor: Editor, type?: BrushType): number {
  const { doc } = editor;
  const found: string[] = [];
  doc.walk(node => {
    // False keeps the walk out of the children, so the contents of a hidden or locked group are
    // skipped as well.
    if (node.hidden || node.locked) return false;
    if (!isPathOrCompound(node)) return true;
    const isWanted = brushRefsOf(node).some(({ id }) => !type || findBrush(doc, id)?.type === type);
    if (isWanted && editor.inIsolation(node.id)) found.push(node.id);
    return false;
  });
  // Throws before selecting, so a search without results keeps the present selection.
  if (!found.length)
    throw new UserError(type === 'bristle' ? 'No objects use a bristle brush.' : 'No objects use a brush.');
  editor.select(found);
  return found.length;
}
