import { geometricBounds } from '../../core/bounds/node-bounds';
import { commonRect, containsRect, inflateRect, rectsIntersect } from '../../core/bounds/rects';
import { createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, Node } from '../../core/document/node';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';

/** A place of a page that leads to an address. */
export interface PlacedLink {
  area: Rect;
  url: string;
}

/** How far an object may reach beyond its link, in points. */
const NEAR = 1;

/**
 * Gives links to the objects that they lie on. What follows each other under one link becomes a group that has it, so that
 * it stays one link. Answers the new list of ids.
 */
export function linkObjects(
  nodes: Map<string, Node>,
  view: DocumentView,
  ids: readonly string[],
  links: readonly PlacedLink[],
  used: Set<PlacedLink>,
): string[] {
  const linked: { ids: string[]; link?: PlacedLink }[] = [];
  for (const id of ids) {
    const node = nodes.get(id)!;
    const bounds = geometricBounds(view, node);
    const near = bounds ? links.filter(({ area }) => rectsIntersect(area, inflateRect(bounds, NEAR))) : [];
    const link = near.filter(({ area }) => liesUnder(node, bounds!, area)).sort(bySize)[0];
    if (link) used.add(link);
    else if (near.length && node.type === 'group') linkMembers(nodes, view, node, near, used);
    const last = linked.at(-1);
    if (link && last?.link === link) last.ids.push(id);
    else linked.push({ ids: [id], link });
  }
  return linked.map(({ ids: members, link }) => {
    const [only, ...others] = members;
    if (!link) return only;
    const node = others.length ? createGroup(members) : nodes.get(only)!;
    nodes.set(node.id, { ...node, url: link.url } as Node);
    return node.id;
  });
}

function linkMembers(
  nodes: Map<string, Node>,
  view: DocumentView,
  group: GroupNode,
  links: readonly PlacedLink[],
  used: Set<PlacedLink>,
): void {
  // What clips the others stays the last one.
  const end = group.children.length - (group.clip ? 1 : 0);
  const link = (ids: readonly string[]) => linkObjects(nodes, view, ids, links, used);
  const members = group.children.slice(0, end);
  // In a group of their own, members would no longer cut each other out.
  const children = group.knockout ? members.flatMap(id => link([id])) : link(members);
  nodes.set(group.id, { ...group, children: [...children, ...group.children.slice(end)] });
}

/** A group lies wholly under its link; of a single object, whose stroke may be an outline here, most has to. */
function liesUnder({ type }: Node, bounds: Rect, area: Rect): boolean {
  if (containsRect(inflateRect(area, NEAR), bounds)) return true;
  const common = type === 'group' ? null : commonRect(area, bounds);
  return !!common && sizeOf(common) > sizeOf(bounds) / 2;
}

const sizeOf = ({ w, h }: Rect) => w * h;
const bySize = (a: PlacedLink, b: PlacedLink) => sizeOf(a.area) - sizeOf(b.area);

/** Links that lie on some words of a text, or on nothing at all, as frames that nobody sees. */
export function linkFrames(nodes: Map<string, Node>, links: readonly PlacedLink[]): string[] {
  const frames = links.map(({ area: { x, y, w, h }, url }) => {
    const frame = createPath(roundedRectAnchors(x, y, w, h), true, { fill: null, stroke: null });
    nodes.set(frame.id, { ...frame, url } as Node);
    return frame.id;
  });
  if (!frames.length) return [];
  const group = createGroup(frames, { name: 'Links', locked: true });
  nodes.set(group.id, group);
  return [group.id];
}
