import type { DocumentView } from '../document/document-view';
import type { Node, TextNode } from '../document/node';
import { generateLive } from './generate-live';
import { liveGeneratorOf } from './live-kinds';

/**
 * A generated copy that is shown for an object of the document, and the view that contains its descendants.
 */
interface ShownCopy {
  node: Node;
  doc: DocumentView;
}

/**
 * Returns the copy of an object that users see and click. Some live groups show their children only as copies
 * at another position, such as names and chairs around a table. Null if the object itself is shown.
 */
export function shownCopy(doc: DocumentView, { id, type, parent }: Node): ShownCopy | null {
  for (let up = doc.get(parent ?? ''); up; up = doc.get(up.parent ?? '')) {
    if (liveGeneratorOf(up)?.highlight !== 'artwork') continue;
    const { extra, vdoc } = generateLive(doc, up);
    for (const node of extra.values())
      if (node.source === id && node.type === type) return { node, doc: vdoc };
  }
  return null;
}

/** Returns a text as it is shown and edited on the canvas. */
export function shownText(doc: DocumentView, text: TextNode): TextNode {
  return (shownCopy(doc, text)?.node as TextNode | undefined) ?? text;
}
