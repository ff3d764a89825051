import { geometricBounds } from '../../core/bounds/node-bounds';
import { commonRect, containsRect, inflateRect, rectsIntersect, unionRect } from '../../core/bounds/rects';
import { createGroup, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';

/** A place of a page that leads to an address. */
export interface PlacedLink {
  area: Rect;
  url: string;
}

/** A layer or group whose objects may be linked. */
interface Holder {
  ids: readonly string[];
  /** Takes the new list. */
  put(ids: string[]): void;
  /** Whether its members cut each other out, which they would no longer do in groups of their own. */
  knockout?: boolean;
}

/** Objects that follow each other under one link. */
interface Run {
  link: PlacedLink;
  holder: Holder;
  members: string[];
  bounds: Rect;
}

/** How far an object may reach beyond its link, in points. */
const NEAR = 1;

/**
 * Gives each link to the object that fills its place. Where several do, they become a group that has it, so that one link
 * stays one. Those on some words of a text, or on nothing at all, become frames that nobody sees.
 */
export function linkObjects(
  nodes: Map<string, Node>,
  view: DocumentView,
  layers: readonly { ids: string[]; hidden: boolean }[],
  links: readonly PlacedLink[],
): void {
  if (!links.length) return;
  const runs: Run[] = [];
  for (const layer of layers) {
    const put = (ids: string[]) => void (layer.ids = ids);
    collectRuns(nodes, view, { ids: layer.ids, put }, links, runs);
  }
  const frames: string[] = [];
  for (const link of links) {
    const fitting = runs.filter(run => run.link === link && likeness(run.bounds, link.area) > 0.5);
    const best = fitting.sort((a, b) => likeness(b.bounds, link.area) - likeness(a.bounds, link.area))[0];
    const node = best ? asOne(nodes, best) : frameOf(link.area);
    nodes.set(node.id, { ...node, url: link.url } as Node);
    if (!best) frames.push(node.id);
  }
  const top = layers.findLast(({ hidden }) => !hidden);
  if (!frames.length || !top) return;
  const group = createGroup(frames, { name: 'Links', locked: true });
  nodes.set(group.id, group);
  top.ids = [...top.ids, group.id];
}

function collectRuns(
  nodes: Map<string, Node>,
  view: DocumentView,
  holder: Holder,
  links: readonly PlacedLink[],
  runs: Run[],
): void {
  let last: Run | undefined;
  for (const id of holder.ids) {
    const node = nodes.get(id)!;
    const bounds = geometricBounds(view, node);
    const near = bounds ? links.filter(({ area }) => rectsIntersect(inflateRect(area, NEAR), bounds)) : [];
    const link = near.filter(({ area }) => liesUnder(node, bounds!, area)).sort(bySize)[0];
    if (link && last?.link === link && !holder.knockout) {
      last.members.push(id);
      last.bounds = unionRect(last.bounds, bounds)!;
      continue;
    }
    last = link ? { link, holder, members: [id], bounds: bounds! } : undefined;
    if (last) runs.push(last);
    else if (near.length && node.type === 'group') {
      // What clips the others stays the last one.
      const end = node.children.length - (node.clip ? 1 : 0);
      const put = (ids: string[]) =>
        void nodes.set(id, { ...nodes.get(id)!, children: [...ids, ...node.children.slice(end)] } as Node);
      const members = { ids: node.children.slice(0, end), put, knockout: node.knockout };
      collectRuns(nodes, view, members, near, runs);
    }
  }
}

function asOne(nodes: Map<string, Node>, { holder, members }: Run): Node {
  const [first, ...others] = members;
  if (!others.length) return nodes.get(first)!;
  const group = createGroup(members);
  const grouped = new Set(others);
  holder.ids = holder.ids.flatMap(id => (id === first ? group.id : grouped.has(id) ? [] : id));
  holder.put([...holder.ids]);
  return group;
}

/** A group lies wholly under its link; of a single object, whose stroke may be an outline here, most has to. */
function liesUnder({ type }: Node, bounds: Rect, area: Rect): boolean {
  if (containsRect(inflateRect(area, NEAR), bounds)) return true;
  const common = type === 'group' ? null : commonRect(area, bounds);
  return !!common && sizeOf(common) > sizeOf(bounds) / 2;
}

/** How much of two places both have, from 0 to 1. */
function likeness(a: Rect, b: Rect): number {
  const [one, other] = [inflateRect(a, NEAR), inflateRect(b, NEAR)];
  const common = commonRect(one, other);
  const shared = common ? sizeOf(common) : 0;
  return shared / (sizeOf(one) + sizeOf(other) - shared);
}

function frameOf({ x, y, w, h }: Rect): Node {
  return createPath(roundedRectAnchors(x, y, w, h), true, { fill: null, stroke: null });
}

const sizeOf = ({ w, h }: Rect) => w * h;
const bySize = (a: PlacedLink, b: PlacedLink) => sizeOf(a.area) - sizeOf(b.area);
