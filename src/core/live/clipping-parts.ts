import { liveGroupBeneath } from '../bounds/node-bounds';
import { childRecords, type DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { generateLive } from './generate-live';
import { artworkKindOf } from './live-kinds';
import { hasPathEffects } from './path-effects';

/** The nodes whose shapes clip in place of an object without an outline of its own, and their document. */
export interface ClippingParts {
  doc: DocumentView;
  nodes: readonly Node[];
}

/**
 * Returns the children of a group, or the visible artwork of a live object, such as a repeat or a warped
 * text.
 */
export function clippingParts(doc: DocumentView, node: Node): ClippingParts {
  const live = liveArtwork(node);
  if (!live) return { doc, nodes: childRecords(doc, node) };
  const { items, vdoc } = generateLive(doc, live);
  return { doc: vdoc, nodes: items.filter(({ hidden }) => !hidden) };
}

/** Whether an object clips with generated artwork. */
export const clipsAsShown = (node: Node): boolean => !!liveArtwork(node);

/** Text clips with its glyphs unless effects have changed their outlines. */
const isReshapedText = (node: Node) => node.type === 'text' && hasPathEffects(node);

const WITH_OUTLINE: ReadonlySet<string> = new Set(['path', 'compound', 'text', 'image']);

/**
 * Returns the record whose generated artwork clips, without its stack of fills and strokes. Null for other
 * nodes.
 */
function liveArtwork(node: Node): Node | null {
  if (WITH_OUTLINE.has(node.type) && !isReshapedText(node)) return null;
  const bare = node.appearance ? liveGroupBeneath(node) : node;
  const kind = bare && artworkKindOf(bare);
  return kind && !kind.drawsEffect && !kind.exportSelf ? bare : null;
}
