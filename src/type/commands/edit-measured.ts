import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { transactionsEnded } from '../../editing/operations/results';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { loadTextPatterns } from '../hyphenate-on-demand';
import { storyHead } from '../stories/story-frames';

/**
 * Runs an edit that stores measurements of texts. First waits until their fonts and hyphenation patterns are
 * loaded, since widths of a substitute font would be saved in the document. `edit` gets the texts as they are
 * then.
 */
export async function editMeasured(
  doc: Document,
  ids: readonly string[],
  edit: (texts: TextNode[]) => unknown,
): Promise<void> {
  const texts = () => ids.map(id => doc.get(id)).filter(node => node?.type === 'text');
  const stories = texts().map(text => storyHead(doc, text));
  await Promise.all([loadTextFonts(stories), loadTextPatterns(stories)]);
  await transactionsEnded(doc);
  edit(texts());
}
