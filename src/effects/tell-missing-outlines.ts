import { isExpectedError } from '../base/user-error';
import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { loadFontsOfText } from '../core/text/fonts-of-text';
import { layoutText } from '../engines/type/layout/layout';
import type { App } from '../shell/app/app';

/**
 * Notifies the user of texts that path effects can't change. Browsers can draw installed fonts, but don't
 * always provide their outlines.
 */
export async function tellMissingOutlines(
  app: Pick<App, 'notify'>,
  doc: DocumentView,
  ids: readonly string[],
): Promise<void> {
  const texts: TextNode[] = [];
  for (const id of ids) doc.walk(node => void (node.type === 'text' && texts.push(node)), id);
  const told = new Set<string>();
  for (const text of texts) {
    try {
      await loadFontsOfText(() => layoutText(text));
    } catch (error) {
      // Skips temporary errors, which are no reason to choose another font.
      if (isExpectedError(error)) told.add((error as Error).message);
    }
  }
  for (const message of told) app.notify(message);
}
