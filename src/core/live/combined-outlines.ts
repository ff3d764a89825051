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
  // Pieces name the part that they come from, since several parts may come from one node.
  const given = parts.map(({ shown, entries, around }) =>
    entries.map(entry => ({ ...entry, style: { ...entry.style, effects: around }, source: shown })),
  );
  const left = new Set(combine(given.flat()));
  const pieces = new Map<string, StyledSubpaths[]>();
  for (const [i, { shown }] of parts.entries()) {
    if (given[i].every(entry => left.has(entry))) for (const entry of given[i]) left.delete(entry);
    else pieces.set(shown, []);
  }
  const ofSeveral: StyledSubpaths[] = [];
  for (const entry of left) (pieces.get(entry.source) ?? ofSeveral).push({ ...entry, source: group.id });
  const topmost = parts.findLast(({ shown }) => pieces.has(shown)) ?? parts.at(-1);
  const children = parts.flatMap(part => {
    const own = pieces.get(part.shown);
    return [
      ...(own ? artworkOfPart(part, own, keep) : [part.shown]),
      ...(part === topmost ? addEffectArtwork(ofSeveral, keep) : []),
    ];
  });
  const clipping = isClipped ? members.slice(-1) : [];
  const artwork = createGroup([...children, ...clipping], { id: newVirtualId(group.id), clip: isClipped });
  return { items: [keep(artwork)], extra };
}

/** Creates the artwork of a part from its pieces, with the effects that apply to the whole object. */
function artworkOfPart(
  { entries: [{ source }], around }: Part,
  pieces: readonly StyledSubpaths[],
  keep: (node: Node) => string,
): string[] {
  const plain = pieces.map(piece => ({ ...piece, style: { ...piece.style, effects: [] }, source }));
  const ids = addEffectArtwork(plain, keep);
  if (!ids.length || !around.length) return ids;
  return [keep(createGroup(ids, { id: newVirtualId(source), effects: around }))];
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
