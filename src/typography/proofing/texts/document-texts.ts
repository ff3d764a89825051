import type { Document } from '../../../core/document/document';
import { childRecords, type DocumentView, untilChanged } from '../../../core/document/document-view';
import { leftOut } from '../../../core/document/edited-in-place';
import type { Node, NodePatch, TextNode } from '../../../core/document/node';
import { type PatternSwatch, patternsOf } from '../../../engines/paint/pattern-definitions';
import type { TextPatch } from '../../../engines/type/layout/restyle-text';

/**
 * A text anywhere in a document: on layers, in symbols, in pattern tiles, or in opacity masks of these.
 * Proofing includes all of them. A thread counts as one text, identified by its first frame.
 */
export interface DocumentText {
  /** A permanent id. On layers and in symbols it is the node id. */
  id: string;
  node: TextNode;
  /**
   * Describes the location of a text that can't be edited on the canvas, such as "the symbol “Logo”".
   * Otherwise null.
   */
  inside: string | null;
  /** Whether the text or one of its containers is locked. */
  isLocked: boolean;
  isHidden: boolean;
}

/** Returns the changes to a text, or null to leave it unchanged. */
export type RewriteText = (text: DocumentText) => TextPatch | null;

type Site = Omit<DocumentText, 'id' | 'node'> & { prefix: string };

const LAYERS: Site = { prefix: '', inside: null, isLocked: false, isHidden: false };

/** Returns all texts from bottom to top, followed by those outside of layers. */
export const documentTexts = untilChanged((doc: DocumentView): readonly DocumentText[] => {
  const texts: DocumentText[] = [];
  rewritten(doc, text => {
    texts.push(text);
    return null;
  });
  return texts;
});

export function findText(doc: DocumentView, id: string | undefined): DocumentText | undefined {
  return documentTexts(doc).find(text => text.id === id);
}

/** Applies `rewrite` to all texts and returns the number of changed ones. Must run inside a transaction. */
export function rewriteTexts(doc: Document, rewrite: RewriteText): number {
  let count = 0;
  const { patches, patterns } = rewritten(doc, text => {
    const patch = rewrite(text);
    if (patch) count++;
    return patch;
  });
  if (patches.size) doc.updateAll(patches);
  if (patterns) doc.updateRoot({ patterns });
  return count;
}

/** Changes a single text. Must run inside a transaction. */
export function rewriteText(doc: Document, id: string, rewrite: (node: TextNode) => TextPatch | null): void {
  rewriteTexts(doc, text => (text.id === id ? rewrite(text.node) : null));
}

function rewritten(doc: DocumentView, rewrite: RewriteText) {
  const patches = new Map<string, NodePatch>();
  const absent = leftOut(doc);
  const get = (id: string): Node | undefined => {
    const node = doc.get(id);
    return node && absent.has(id) ? { ...node, hidden: true } : node;
  };
  rewriteBelow(get, doc.root.children, LAYERS, rewrite, patches);
  for (const { id, name } of childRecords(doc, doc.get('symbols')))
    rewriteBelow(get, [id], { ...LAYERS, inside: `the symbol “${name}”` }, rewrite, patches);
  const before = patternsOf(doc);
  const patterns = before.map(pattern => rewritePattern(pattern, rewrite));
  return { patches, patterns: patterns.some((pattern, i) => pattern !== before[i]) ? patterns : null };
}

function rewritePattern(pattern: PatternSwatch, rewrite: RewriteText): PatternSwatch {
  const { id, name, art } = pattern;
  const site = { ...LAYERS, prefix: `${id}/`, inside: `the pattern “${name}”` };
  const nodes = rewriteArt(art.nodes, art.roots, site, rewrite);
  return nodes === art.nodes ? pattern : { ...pattern, art: { ...art, nodes } };
}

/** Collects the patches for all texts below the given nodes. */
function rewriteBelow(
  get: (id: string) => Node | undefined,
  ids: readonly string[],
  site: Site,
  rewrite: RewriteText,
  patches: Map<string, NodePatch>,
): void {
  for (const id of ids) {
    const node = get(id);
    if (!node) continue;
    const { locked, hidden } = node;
    const here =
      locked || hidden
        ? { ...site, isLocked: site.isLocked || !!locked, isHidden: site.isHidden || !!hidden }
        : site;
    const isOut = here.isLocked || here.isHidden;
    const place = isOut && node.type === 'text' && node.threadNext ? placeOfThread(get, node, here) : here;
    const patch = rewriteNode(node, place, rewrite);
    if (patch) patches.set(id, patch);
    if (node.children?.length) rewriteBelow(get, node.children, here, rewrite, patches);
  }
}

/** A thread only counts as locked or hidden if all its frames are. */
function placeOfThread(get: (id: string) => Node | undefined, head: TextNode, site: Site): Site {
  let { isLocked, isHidden } = site;
  const passed = new Set<TextNode>();
  for (let frame: Node | undefined = head; frame?.type === 'text' && !passed.has(frame); ) {
    passed.add(frame);
    frame = get(frame.threadNext ?? '');
    if (!frame) break;
    const around: Node[] = [];
    for (let node: Node | undefined = frame; node; node = get(node.parent ?? '')) around.push(node);
    isLocked &&= around.some(({ locked }) => locked);
    isHidden &&= around.some(({ hidden }) => hidden);
  }
  return { ...site, isLocked, isHidden };
}

function rewriteNode(node: Node, site: Site, rewrite: RewriteText): NodePatch | null {
  const { prefix, ...place } = site;
  // Only the first frame of a thread contains text.
  const isText = node.type === 'text' && (!!node.text || !node.threadPrev);
  const text = isText ? rewrite({ id: prefix + node.id, node, ...place }) : null;
  const { opacityMask } = node;
  if (!opacityMask) return text;
  const { art } = opacityMask;
  const mask = { ...site, prefix: `${prefix}${node.id}/`, inside: site.inside ?? 'an opacity mask' };
  const nodes = rewriteArt(art.nodes, [art.root], mask, rewrite);
  return nodes === art.nodes ? text : { ...text, opacityMask: { ...opacityMask, art: { ...art, nodes } } };
}

/** Rewrites the texts in embedded artwork. Returns the same list if nothing changes. */
function rewriteArt(nodes: Node[], roots: readonly string[], site: Site, rewrite: RewriteText): Node[] {
  const records = new Map(nodes.map(node => [node.id, node]));
  const patches = new Map<string, NodePatch>();
  rewriteBelow(id => records.get(id), roots, site, rewrite, patches);
  if (!patches.size) return nodes;
  return nodes.map(node => (patches.has(node.id) ? ({ ...node, ...patches.get(node.id) } as Node) : node));
}
