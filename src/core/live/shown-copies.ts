import type { DocumentView } from '../document/document-view';
import type { Node, TextNode } from '../document/node';
import { generateLive } from './generate-live';
import { liveGeneratorOf } from './live-kinds';

/** A copy that stands for an object of the document, with what resolves the nodes within it. */
interface ShownCopy {
  node: Node;
  doc: DocumentView;
}

/**
 * An object as people see and point at it: in a live group whose artwork stands elsewhere than its children do, as names
 * and chairs around a table, the copy that is shown of it; null where the object itself is shown.
 */
export function shownCopy(doc: DocumentView, { id, type, parent }: Node): ShownCopy | null {
  for (let up = doc.get(parent ?? ''); up; up = doc.get(up.parent ?? '')) {
    if (liveGeneratorOf(up)?.highlight !== 'artwork') continue;
    const { extra, vdoc } = generateLive(doc, up);
    for (const node of extra.values())
      if (node.source === id && node.type === type) return { node, doc: vdoc ?? doc };
  }
  return null;
}

/** A text where it is read and written. */
export function shownText(doc: DocumentView, text: TextNode): TextNode {
  return (shownCopy(doc, text)?.node as TextNode | undefined) ?? text;
}
