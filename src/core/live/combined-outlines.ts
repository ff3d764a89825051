import { createGroup } from '../document/create-node';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import type { Effect, GroupNode, Node } from '../document/node';
import type { StyledSubpaths } from '../document/styled-outlines';
import { isLaidApart } from '../render/laid-apart';
import { generateLive } from './generate-live';
import type { GeneratedArtwork } from './live-kinds';
import { isLiveNode } from './live-kinds';
import { isMasked } from './mask-art';
import { hasPathEffectType } from './path-effect-registry';
import { addEffectArtwork, collectStyledSubpaths } from './styled-subpaths';

/** Stands for the source of a piece made of several objects. */
const OF_SEVERAL = -1;

/** An object in a group whose effects work on all outlines together. */
interface Part {
  /** Id of the node that is shown if the effects don't change its outlines. */
  shown: string;
  /** Its outlines. Empty if it is more than outlines, such as an image. It is then shown unchanged. */
  entries: StyledSubpaths[];
  /** Shadows and other effects that apply to the whole object. */
  around: Effect[];
}

/**
 * Returns the artwork of a group after effects that combine all outlines in it. Objects that the effects
 * don't change or can't combine stay as they are. Groups that are clipped or blended as a whole are combined
 * separately. Each piece gets the position of the object that it comes from; pieces made of several objects
 * get that of the topmost.
 */
export function combineOutlines(
  doc: DocumentView,
  group: Node,
  effects: readonly Effect[],
  combine: (entries: StyledSubpaths[]) => StyledSubpaths[],
): GeneratedArtwork {
  const extra = new Map<string, Node>();
  const keep = (node: Node): string => {
    extra.set(node.id, node);
    return node.id;
  };
  const isClipped = group.type === 'group' && group.clip;
  const members = group.children ?? [];
  const parts = partsOf(doc, isClipped ? members.slice(0, -1) : members, effects, keep);
  // Use the index of the part as the source of its pieces, since several parts may come from one node.
  const sources = parts.map(({ entries }) => entries[0]?.source);
  const collected = parts.map(({ entries, around }, place): StyledSubpaths[] =>
    entries.map(entry => ({ ...entry, style: { ...entry.style, effects: around }, source: `${place}` })),
  );
  const combined = combine(collected.flat());
  const left = new Set(combined);
  const isLeft = collected.map(entries => entries.every(entry => left.has(entry)));
  const shownWhole = new Set(collected.filter((_, place) => isLeft[place]).flat());
  const topmost = isLeft.lastIndexOf(false);
  const end = topmost < 0 ? parts.length : topmost;
  const pieces = new Map<number, StyledSubpaths[]>();
  for (const entry of combined) {
    if (shownWhole.has(entry)) continue;
    const place = isLeft[+entry.source] === false ? +entry.source : OF_SEVERAL;
    const others = pieces.get(place);
    if (others) others.push(entry);
    else pieces.set(place, [entry]);
  }
  const made = (place: number): string[] => {
    const entries = pieces.get(place);
    if (!entries) return [];
    const around = parts[place]?.around ?? [];
    const source = sources[place] ?? group.id;
    const style = (entry: StyledSubpaths) => (around.length ? { ...entry.style, effects: [] } : entry.style);
    const ids = addEffectArtwork(
      entries.map(entry => ({ ...entry, style: style(entry), source })),
      keep,
    );
    return around.length ? [keep(createGroup(ids, { id: newVirtualId(source), effects: around }))] : ids;
  };
  const children = parts.flatMap(({ shown }, place) => [
    ...(isLeft[place] ? [shown] : made(place)),
    ...(place === end ? made(OF_SEVERAL) : []),
  ]);
  if (end === parts.length) children.push(...made(OF_SEVERAL));
  const clipping = isClipped ? members.slice(-1) : [];
  const artwork = createGroup([...children, ...clipping], { id: newVirtualId(group.id), clip: isClipped });
  return { items: [keep(artwork)], extra };
}

function partsOf(
  doc: DocumentView,
  ids: readonly string[],
  effects: readonly Effect[],
  keep: (node: Node) => string,
  within?: string,
): Part[] {
  return ids.flatMap((id): Part | Part[] => {
    const node = doc.get(id);
    if (!node || node.hidden) return [];
    const member = within ?? id;
    if (node.type === 'group' && !isLiveNode(node)) {
      if (!isOneObject(node)) return partsOf(doc, node.children, effects, keep, member);
      const copy = { ...node, id: newVirtualId(id), effects: [...(node.effects ?? []), ...effects] };
      return { shown: keep(copy), entries: [], around: [] };
    }
    const isOutline = isAllOutlines(doc, node);
    const entries = isOutline ? collectStyledSubpaths(doc, { children: [id] }) : [];
    const around = (node.effects ?? []).filter(({ type, hidden }) => !hidden && !hasPathEffectType(type));
    return { shown: id, entries: entries.map(entry => ({ ...entry, member })), around };
  });
}

/** Whether a node consists only of painted outlines. */
export function isAllOutlines(doc: DocumentView, node: Node): boolean {
  if (isMasked(node)) return false;
  if (isLiveNode(node)) {
    const { items, vdoc } = generateLive(doc, node);
    return items.every(item => isAllOutlines(vdoc, item));
  }
  if (node.type !== 'group') return ['path', 'compound', 'text'].includes(node.type);
  return !isOneObject(node) && node.children.every(id => isAllOutlines(doc, doc.get(id)!));
}

/** Whether the contents of a group are drawn as a whole. */
const isOneObject = (group: GroupNode): boolean => group.clip || isLaidApart(group);
