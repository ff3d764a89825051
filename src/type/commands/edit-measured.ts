import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { transactionsEnded } from '../../engines/geometry/results';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { loadTextPatterns } from '../hyphenate-on-demand';
import { storyHead } from '../stories/story-frames';

/**
 * Runs an edit that stores what it measures in texts, which it gets as they are by then. It waits for their fonts and
 * hyphenation patterns first, since the widths of a substitute would stay in the document for good.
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
