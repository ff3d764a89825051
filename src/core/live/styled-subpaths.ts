import { createCompound, createGroup, createPath, styleOf } from '../document/create-node';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { Node, TextNode } from '../document/node';
import type { StyledSubpaths } from '../document/styled-outlines';
import { generateLive } from './generate-live';
import type { GeneratedArtwork } from './live-kinds';
import { isLiveNode } from './live-kinds';
import { effectSubpaths, groupSubpathsByPaint } from './path-effects';

/** Set by the text features. Returns the outlines of a text node, or nothing while its fonts are loading. */
export const textOutlineHook: {
  text: ((doc: DocumentView, node: TextNode) => StyledSubpaths[] | null | undefined) | null;
} = { text: null };

/** Returns the outlines of everything that a group shows, each with its style. */
export function collectStyledSubpaths(
  doc: DocumentView,
  group: Pick<Node, 'children'>,
  entries: StyledSubpaths[] = [],
): StyledSubpaths[] {
  for (const id of group.children ?? []) {
    const child = doc.get(id);
    if (child) collectFrom(doc, child, entries);
  }
  return entries;
}

/** Returns the outlines of everything that a node shows. */
export function styledSubpathsOf(doc: DocumentView, node: Node): StyledSubpaths[] {
  const entries: StyledSubpaths[] = [];
  collectFrom(doc, node, entries);
  return entries;
}

function collectFrom(doc: DocumentView, node: Node, entries: StyledSubpaths[]): void {
  if (node.hidden) return;
  if (node.type === 'path' || node.type === 'compound') {
    const subpaths = effectSubpaths(doc, node).filter(subpath => subpath.anchors.length > 1);
    if (!subpaths.length) return;
    entries.push({
      style: { ...styleOf(node), effects: [] },
      fillRule: node.type === 'compound' ? node.fillRule : 'nonzero',
      subpaths,
      source: node.source ?? node.id,
    });
  } else if (node.type === 'group' && !isLiveNode(node)) {
    collectStyledSubpaths(doc, node, entries);
  } else if (isLiveNode(node)) {
    const { items, vdoc } = generateLive(doc, node);
    for (const item of items) collectFrom(vdoc, item, entries);
  } else if (node.type === 'text') {
    entries.push(...(textOutlineHook.text?.(doc, node) ?? []));
  }
}

/** Returns a generated group with a path or compound path for each style of the outlines. */
export function buildEffectArtwork(entries: readonly StyledSubpaths[], ownerId: string): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const keep = (node: Node) => {
    extra.set(node.id, node);
    return node.id;
  };
  const group = createGroup(addEffectArtwork(entries, keep), { id: newVirtualId(ownerId) });
  return { items: [keep(group)], extra };
}

/** Creates a path or compound path for each style of the outlines. Returns their ids. */
export function addEffectArtwork(entries: readonly StyledSubpaths[], keep: (node: Node) => string): string[] {
  return entries.flatMap(entry => {
    const parts = groupSubpathsByPaint(entry.style, entry.subpaths) ?? [
      { style: {}, subpaths: entry.subpaths },
    ];
    return parts.flatMap(({ style: own, subpaths }) => {
      const style = { ...entry.style, ...own };
      const extras = () => ({ id: newVirtualId(entry.source), source: entry.source });
      if (!subpaths.length) return [];
      if (subpaths.length === 1)
        return keep(createPath(subpaths[0].anchors, subpaths[0].closed, style, extras()));
      const members = subpaths.map(({ anchors, closed }) =>
        keep({
          id: newVirtualId(entry.source),
          type: 'path',
          name: '',
          anchors,
          closed,
          hidden: false,
          locked: false,
        } as Node),
      );
      return keep(createCompound(members, style, { ...extras(), fillRule: entry.fillRule ?? 'nonzero' }));
    });
  });
}
