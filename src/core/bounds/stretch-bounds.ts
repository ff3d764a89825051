import type { DocumentTree } from '../document/document-tree';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';

/** What a stretch of children measures together, and whether that lasts until one of them changes. */
export interface MeasuredStretch {
  bounds: Rect | null;
  lasts: boolean;
}

interface Stretches {
  list: readonly string[];
  version: number;
  epoch: number;
  /** Those that have to be measured are missing. */
  bounds: (Rect | null | undefined)[];
}

const STRETCH = 256;

/** Above this many changes, starting afresh is quicker than looking for their places. */
const MOST_CHANGES = 2000;

const documents = new WeakMap<DocumentTree, Map<string, Stretches>>();

/**
 * The bounds of a long list of children, stretch by stretch. After an edit only the stretches that hold something changed
 * are measured again. `epoch` rises when bounds change without a change of the document; `use` tells apart what is
 * measured.
 */
export function stretchBounds(
  doc: DocumentTree,
  container: Node,
  use: string,
  epoch: number,
  measure: (ids: readonly string[]) => MeasuredStretch,
): (Rect | null)[] {
  const kept = documents.get(doc) ?? new Map<string, Stretches>();
  documents.set(doc, kept);
  const key = `${container.id} ${use}`;
  const known = kept.get(key);
  const list = container.children!;
  const bounds = known?.epoch === epoch ? lasting(doc, container, known) : [];
  const answer: (Rect | null)[] = [];
  for (let i = 0; i * STRETCH < list.length; i++) {
    let here = bounds[i];
    if (here === undefined) {
      const measured = measure(list.slice(i * STRETCH, (i + 1) * STRETCH));
      here = measured.bounds;
      bounds[i] = measured.lasts ? here : undefined;
    }
    answer.push(here);
  }
  kept.set(key, { list, version: doc.nodes.version, epoch, bounds });
  return answer;
}

/** What still holds of the bounds that were known. */
function lasting(doc: DocumentTree, { id, children }: Node, { list, version, bounds }: Stretches) {
  const changes = doc.nodes.changesSince(version);
  if (!changes || changes.length > MOST_CHANGES) return [];
  const now = children!;
  let same = 0;
  if (now === list) same = now.length;
  else while (same < now.length && now[same] === list[same]) same++;
  // Where one list ends within a stretch, the other goes on.
  const whole = now === list ? bounds.length : Math.floor(same / STRETCH);
  const left = bounds.slice(0, whole);
  for (const place of placesOf(changedChildren(doc, id, changes), now)) {
    const stretch = Math.floor(place / STRETCH);
    if (stretch < whole) left[stretch] = undefined;
  }
  return left;
}

/** The children that have changed themselves or hold something that has. */
function changedChildren(doc: DocumentTree, containerId: string, changes: readonly string[]): Set<string> {
  const children = new Set<string>();
  for (const id of new Set(changes)) {
    let node = doc.get(id);
    while (node?.parent && node.parent !== containerId) node = doc.get(node.parent);
    if (!node) children.add(id);
    else if (node.parent) children.add(node.id);
  }
  return children;
}

function placesOf(ids: ReadonlySet<string>, list: readonly string[]): number[] {
  if (ids.size < 8) return Array.from(ids, id => list.indexOf(id)).filter(place => place >= 0);
  const places: number[] = [];
  for (let i = 0; i < list.length; i++) if (ids.has(list[i])) places.push(i);
  return places;
}
