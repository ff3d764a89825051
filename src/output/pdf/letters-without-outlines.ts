/*
 * Finds characters without a glyph shape across a document's texts, and remembers the result for
 * each text node.
 */
import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { lettersWithoutShape, textShapes } from '../../core/text/text-outlines';

/**
 * Keyed by node identity, so a result holds only while that node isn't changed in place. Entries
 * vanish with their nodes.
 */
const known = new WeakMap<TextNode, Promise<readonly string[]>>();

/** Returns the characters that no font contains, in order of first use. */
export async function lettersWithoutOutlines(doc: DocumentView): Promise<string[]> {
  const texts: TextNode[] = [];
  doc.walk(node => {
    if (node.type === 'text') texts.push(node);
  });
  const found = new Set<string>();
  // Texts are awaited one by one, which keeps the order.
  for (const text of texts) {
    const letters = getOrMake(known, text, () => lettersLacking(text));
    for (const letter of await letters) found.add(letter);
  }
  return [...found];
}

async function lettersLacking(node: TextNode): Promise<readonly string[]> {
  return lettersWithoutShape((await textShapes(node)) ?? []);
}
