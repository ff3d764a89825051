import { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { type PatternSwatch, patternsOf } from '../../paint/model/pattern-definitions';
import { linkedObjectsOf } from './match-graphic-style';

/** Changes what follows a style in a document. */
type Restyle = (tile: Document, followers: readonly Node[]) => void;

/**
 * The patterns of a document after all that follows a style in their tiles was restyled, and how many objects that were.
 * It is asked before the style itself changes, by which its followers are known.
 */
export function restyledPatterns(
  doc: Document,
  styleId: string,
  restyle: Restyle,
): { patterns: PatternSwatch[]; count: number } {
  let count = 0;
  const patterns = patternsOf(doc).map(pattern => {
    const { art } = pattern;
    if (!art.nodes.some(({ graphicStyle }) => graphicStyle === styleId)) return pattern;
    const tile = tileDocument(doc, pattern);
    const followers = linkedObjectsOf(tile, styleId);
    if (!followers.length) return pattern;
    count += followers.length;
    tile.transact('', () => restyle(tile, followers));
    return { ...pattern, art: { ...art, nodes: art.nodes.map(({ id }) => tile.get(id)!) } };
  });
  return { patterns, count };
}

/** The artwork of a tile where it can be changed as that of any document. */
function tileDocument({ root }: Document, { art }: PatternSwatch): Document {
  const tile = new Document();
  tile.nodes.set('root', { ...root, children: art.roots });
  for (const node of art.nodes) tile.nodes.set(node.id, node);
  return tile;
}
