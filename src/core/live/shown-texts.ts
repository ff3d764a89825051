import type { DocumentView } from '../document/document-view';
import type { TextNode } from '../document/node';
import { generateLive } from './generate-live';
import { liveGeneratorOf } from './live-kinds';

/**
 * A text as people see and point at it: in a live group whose artwork stands elsewhere than its children do, as names
 * around a table, the copy that is shown of it.
 */
export function shownText(doc: DocumentView, text: TextNode): TextNode {
  for (let up = doc.get(text.parent ?? ''); up; up = doc.get(up.parent ?? '')) {
    if (liveGeneratorOf(up)?.highlight !== 'artwork') continue;
    for (const copy of generateLive(doc, up).extra.values())
      if (copy.source === text.id && copy.type === 'text') return copy;
  }
  return text;
}
