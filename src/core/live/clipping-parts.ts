import { liveGroupBeneath } from '../bounds/node-bounds';
import { childRecords, type DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { generateLive } from './generate-live';
import { artworkKindOf } from './live-kinds';
import { hasPathEffects } from './path-effects';

/** What an object without an outline of its own clips with, and the document that this stands in. */
export interface ClippingParts {
  doc: DocumentView;
  nodes: readonly Node[];
}

/** The children of a group; of a live object, such as a repeat or a warped text, all that it shows. */
export function clippingParts(doc: DocumentView, node: Node): ClippingParts {
  const live = liveArtwork(node);
  if (!live) return { doc, nodes: childRecords(doc, node) };
  const { items, vdoc } = generateLive(doc, live);
  return { doc: vdoc ?? doc, nodes: items.filter(({ hidden }) => !hidden) };
}

/** Whether an object clips with artwork that is generated. */
export const clipsAsShown = (node: Node): boolean => !!liveArtwork(node);

/** Text clips with its glyphs until effects have made other outlines of them. */
const isReshapedText = (node: Node) => node.type === 'text' && hasPathEffects(node);

const WITH_OUTLINE: ReadonlySet<string> = new Set(['path', 'compound', 'text', 'image']);

/** The record that the artwork is generated for, without the fills and strokes around it. */
function liveArtwork(node: Node): Node | null {
  if (WITH_OUTLINE.has(node.type) && !isReshapedText(node)) return null;
  const bare = node.appearance ? liveGroupBeneath(node) : node;
  const kind = bare && artworkKindOf(bare);
  return kind && !kind.drawsEffect && !kind.exportSelf ? bare : null;
}
