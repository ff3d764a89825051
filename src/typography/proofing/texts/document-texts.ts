import type { Document } from '../../../core/document/document';
import { childRecords, type DocumentView } from '../../../core/document/document-view';
import { leftOut } from '../../../core/document/edited-in-place';
import type { Node, NodePatch, TextNode } from '../../../core/document/node';
import { type PatternSwatch, patternsOf } from '../../../engines/paint/pattern-definitions';
import type { TextPatch } from '../../../engines/type/layout/restyle-text';

/**
 * The texts of a document wherever they stand: on its layers, in symbols, in the tiles of patterns, and in opacity masks
 * of all these. Whoever proofs a document means all of them. A thread counts as one text, that of its first frame.
 */
export interface DocumentText {
  /** Names the text for as long as it exists. On layers and in symbols it is the id of the node. */
  id: string;
  node: TextNode;
  /** What the text stands in if it can't be edited on the canvas as it is, such as "the symbol “Logo”"; else null. */
  inside: string | null;
  /** By itself or by what it stands in. */
  isLocked: boolean;
  isHidden: boolean;
}

/** The new values for a text, or null to leave it as it is. */
export type RewriteText = (text: DocumentText) => TextPatch | null;

type Site = Omit<DocumentText, 'id' | 'node'> & { prefix: string };

const LAYERS: Site = { prefix: '', inside: null, isLocked: false, isHidden: false };

const listed = new WeakMap<DocumentView, { version: number | undefined; texts: readonly DocumentText[] }>();

/** All texts from bottom to top, those outside of the layers last. */
export function documentTexts(doc: DocumentView): readonly DocumentText[] {
  const version = doc.nodesVersion;
  const known = listed.get(doc);
  if (known && known.version === version) return known.texts;
  const texts: DocumentText[] = [];
  rewritten(doc, text => {
    texts.push(text);
    return null;
  });
  if (version !== undefined) listed.set(doc, { version, texts });
  return texts;
}

export function findText(doc: DocumentView, id: string | undefined): DocumentText | undefined {
  return documentTexts(doc).find(text => text.id === id);
}

/** Changes the texts for which `rewrite` answers something, inside a transaction of the caller. Answers their number. */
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

/** Changes one text, inside a transaction of the caller. */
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

/** Collects the patches for the texts of some trees. */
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

/** A thread is only locked, or hidden, when all its frames are. */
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
  // Further frames of a thread hold no text of their own.
  const isText = node.type === 'text' && (!!node.text || !node.threadPrev);
  const text = isText ? rewrite({ id: prefix + node.id, node, ...place }) : null;
  const { opacityMask } = node;
  if (!opacityMask) return text;
  const { art } = opacityMask;
  const mask = { ...site, prefix: `${prefix}${node.id}/`, inside: site.inside ?? 'an opacity mask' };
  const nodes = rewriteArt(art.nodes, [art.root], mask, rewrite);
  return nodes === art.nodes ? text : { ...text, opacityMask: { ...opacityMask, art: { ...art, nodes } } };
}

/** Artwork that a record holds; the same list when nothing in it changes. */
function rewriteArt(nodes: Node[], roots: readonly string[], site: Site, rewrite: RewriteText): Node[] {
  const records = new Map(nodes.map(node => [node.id, node]));
  const patches = new Map<string, NodePatch>();
  rewriteBelow(id => records.get(id), roots, site, rewrite, patches);
  if (!patches.size) return nodes;
  return nodes.map(node => (patches.has(node.id) ? ({ ...node, ...patches.get(node.id) } as Node) : node));
}
