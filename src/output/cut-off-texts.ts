import type { DocumentView } from '../core/document/document-view';
import { printedLayers } from '../core/editor/export-region';
import { layoutText } from '../engines/type/layout/layout';

/**
 * Returns a warning about overset texts, or false. Overset text is missing in exported and printed output.
 */
export function cutOffTexts(doc: DocumentView): string | false {
  let count = 0;
  for (const id of printedLayers(doc))
    doc.walk(node => {
      if (node.type === 'text' && !node.hidden && layoutText(node).overflow) count++;
      return !node.hidden;
    }, id);
  if (count === 1) return 'One text does not fit its frame, and its end is missing.';
  return count > 1 && `${count} texts do not fit their frames, and their ends are missing.`;
}
