import type { DocumentTree } from '../document/document-tree';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';

/**
 * The common bounds of a stretch of children. `lasts` means that they stay valid until one of the children
 * changes.
 */
export interface MeasuredStretch {
  bounds: Rect | null;
  lasts: boolean;
}

interface Stretches {
  list: readonly string[];
  version: number;
  epoch: number;
  /** Undefined for stretches that must be measured. */
  bounds: (Rect | null | undefined)[];
}

const STRETCH = 256;

/** Above this number of changes, measuring everything is faster than finding their positions. */
const MOST_CHANGES = 2000;

const documents = new WeakMap<DocumentTree, Map<string, Stretches>>();

/**
 * Returns the bounds of a long list of children, one for each stretch. After an edit, only stretches with
 * changed nodes are measured again. `epoch` must rise when bounds change without a change of the document.
 * `use` identifies the kind of bounds.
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

/** Returns the bounds that are still valid. */
function lasting(doc: DocumentTree, { id, children }: Node, { list, version, bounds }: Stretches) {
  const changes = doc.nodes.changesSince(version);
  if (!changes || changes.length > MOST_CHANGES) return [];
  const now = children!;
  let same = 0;
  if (now === list) same = now.length;
  else while (same < now.length && now[same] === list[same]) same++;
  // The stretch in which the lists start to differ must be measured again.
  const whole = now === list ? bounds.length : Math.floor(same / STRETCH);
  const left = bounds.slice(0, whole);
  for (const place of placesOf(changedChildren(doc, id, changes), now)) {
    const stretch = Math.floor(place / STRETCH);
    if (stretch < whole) left[stretch] = undefined;
  }
  return left;
}

/** Returns the children that have changed or contain changed nodes. */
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
