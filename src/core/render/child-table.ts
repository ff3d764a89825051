import { getOrMake } from '../../base/get-or-make';
import { boundsVersion, sharedBounds } from '../bounds/node-bounds';
import { pointInRect, unionRect } from '../bounds/rects';
import { DocumentTree } from '../document/document-tree';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Rect } from '../geometry/types';
import { areUnchanged, type Dependence, dependencesOf, recordsBelow } from '../live/generate-live';
import { liveGeneratorOf, liveGeneratorsVersion } from '../live/live-kinds';
import { carries, isComposited } from './blended-artwork';
import { Damage, type Sides } from './damage';
import { isPlainPath, type PlainPath } from './plain-path';
import { RASTER_EFFECT_TYPES } from './raster-effects';

/** A child that only `paintNode` can draw. */
export const ANY_CHILD = 0;
/** A child with just a fill and a stroke. */
export const PLAIN_PATH = 1;
/** A group or layer that only draws its children. */
export const PLAIN_GROUP = 2;

/**
 * The children of one container, prepared for drawing: records, boxes and kinds in parallel arrays, so that
 * skipping a hundred thousand children outside the view costs almost nothing. Tables are cached with the
 * document and updated where it changes.
 */
export class ChildTable {
  record: Node;
  nodes: (Node | undefined)[] = [];
  /** Left, top, right and bottom of everything that a child paints. Infinite if its bounds are unknown. */
  boxes: Float64Array;
  roles: Uint8Array;
  /** Prepared plain paths, filled when they are first drawn. */
  plain: (PlainPath | undefined)[] = [];
  /** Ids of children whose slots must be updated. */
  readonly stale = new Set<string>();
  /** The document rectangle that was last drawn. */
  seen: Rect | null = null;
  /** The children that reach into a rectangle, for hit tests. */
  private near: { rect: Rect; slots: Int32Array } | null = null;

  constructor(record: Node) {
    const count = record.children!.length;
    this.record = record;
    this.boxes = new Float64Array(4 * count);
    this.roles = new Uint8Array(count);
  }

  /**
   * Updates the table to the container's new list of children, in place, since new arrays would be slow for
   * long lists. Usually one child was added or removed, so the common start and end are kept. Returns the
   * range of slots to fill again. Calls `gone` for each slot that is dropped.
   */
  follow(record: Node, gone: (slot: number) => void): [start: number, end: number] {
    const [before, after] = [this.record.children!, record.children!];
    const shorter = Math.min(before.length, after.length);
    let start = 0;
    while (start < shorter && before[start] === after[start]) start++;
    let rest = 0;
    while (rest < shorter - start && before.at(-1 - rest) === after.at(-1 - rest)) rest++;
    this.record = record;
    const [old, end] = [before.length - rest, after.length - rest];
    if (old === end) return [start, end];
    for (let i = start; i < old; i++) gone(i);
    const longer = Math.max(before.length, after.length);
    this.boxes = withRoom(this.boxes, 4 * longer)
      .copyWithin(4 * end, 4 * old, 4 * before.length)
      .subarray(0, 4 * after.length);
    this.roles = withRoom(this.roles, longer).copyWithin(end, old, before.length).subarray(0, after.length);
    this.nodes = emptied(this.nodes, start, old, end - start);
    this.plain = emptied(this.plain, start, old, end - start);
    return [start, end];
  }

  /**
   * Returns the children that reach into the last drawn rectangle, from bottom to top, or all of them if the
   * point is outside. Keeps hit tests away from children that aren't visible.
   */
  slotsAround(x: number, y: number): Int32Array {
    const rect = this.seen && pointInRect({ x, y }, this.seen) ? this.seen : EVERYWHERE;
    if (this.near?.rect !== rect) this.near = { rect, slots: slotsIn(this.boxes, rect) };
    return this.near.slots;
  }

  box(slot: number): Sides {
    const { boxes } = this;
    const k = 4 * slot;
    return [boxes[k], boxes[k + 1], boxes[k + 2], boxes[k + 3]];
  }

  /** Must be called when boxes have changed. */
  forgetNear(): void {
    this.near = null;
  }
}

/** Returns the same numbers with at least this length. Adds spare room when it has to grow. */
function withRoom<T extends Float64Array | Uint8Array>(numbers: T, length: number): T {
  const Numbers = numbers.constructor as new (source: ArrayBufferLike | number) => T;
  const all = new Numbers(numbers.buffer);
  if (length <= all.length) return all;
  const larger = new Numbers(Math.ceil(length * 1.25));
  larger.set(numbers);
  return larger;
}

/** Returns a list in which `count` empty places replace those from `start` to `end`. */
function emptied<T>(list: (T | undefined)[], start: number, end: number, count: number): (T | undefined)[] {
  const empty = new Array<undefined>(count).fill(undefined);
  if (count > 1000) return list.slice(0, start).concat(empty, list.slice(end));
  list.splice(start, end - start, ...empty);
  return list;
}

const EVERYWHERE: Rect = { x: -Number.MAX_VALUE, y: -Number.MAX_VALUE, w: Infinity, h: Infinity };

interface DocumentTables {
  version: number;
  epoch: number;
  byContainer: Map<string, ChildTable>;
  /** What the boxes of live artwork depend on, apart from the nodes inside it. */
  dependences: Map<Node, readonly Dependence[]>;
  watchers: Set<Damage>;
  /** Ids of nodes that text flows around. */
  wrapping: Set<string>;
}

const documents = new WeakMap<DocumentTree, DocumentTables>();

/**
 * With more changes than this, rebuilding all tables is faster than updating them, and drawing everything is
 * faster than finding out where it looks different.
 */
const MOST_MENDED = 2000;

/** Returns the table of a container's children, or null for views that don't track their changes. */
export function childTable(doc: DocumentView, container: Node): ChildTable | null {
  if (!(doc instanceof DocumentTree) || !container.children || doc.get(container.id) !== container)
    return null;
  return tableOf(doc, tablesOf(doc), container);
}

function tablesOf(doc: DocumentTree): DocumentTables {
  const { version } = doc.nodes;
  // These counters only rise. Kinds that are registered later also affect nodes that are already in a table.
  const epoch = boundsVersion() + liveGeneratorsVersion() + RASTER_EFFECT_TYPES.size;
  let tables = documents.get(doc);
  if (tables?.version === version && tables.epoch === epoch) return tables;
  const changes = tables?.epoch === epoch ? doc.nodes.changesSince(tables.version) : null;
  if (tables && changes && changes.length <= MOST_MENDED) {
    const all = [...changes, ...changedByOthers(doc, tables)];
    if (all.length > MOST_MENDED) changeEverywhere(tables);
    markStale(doc, tables, all);
    tables.version = version;
  } else {
    if (tables) changeEverywhere(tables);
    tables = {
      version,
      epoch,
      byContainer: new Map(),
      dependences: new Map(),
      watchers: new Set(),
      wrapping: new Set(),
    };
    documents.set(doc, tables);
  }
  return tables;
}

/** Tells all watchers that any place may look different, so that they have nothing more to collect. */
function changeEverywhere({ watchers }: DocumentTables): void {
  for (const damage of watchers) damage.isEverywhere = true;
  watchers.clear();
}

/** Collects where the drawing changes from now on, until `unwatch`. `lookAgain` updates it. */
export function watchDamage(doc: DocumentTree): Damage {
  const damage = new Damage();
  lookAgain(doc);
  tablesOf(doc).watchers.add(damage);
  return damage;
}

export function unwatch(doc: DocumentTree, damage: Damage): void {
  documents.get(doc)?.watchers.delete(damage);
}

/** Updates all tables at once. Otherwise drawing updates each when it gets there. */
export function lookAgain(doc: DocumentTree): void {
  childTable(doc, doc.root);
}

/** A dependence on many nodes at once, shared by thousands of live objects. */
interface SharedDependence {
  includesAny(nodes: ReadonlySet<string>): boolean;
}

/** Returns the live objects whose artwork depends on one of the given nodes, without containing it. */
export function dependentsOf(doc: DocumentTree, ids: ReadonlySet<string>): Node[] {
  const asked = new Map<unknown, boolean>();
  const isOne = (value: unknown): boolean => {
    const { id, includesAny } = (value ?? {}) as Partial<Node & SharedDependence>;
    if (id !== undefined || !includesAny) return ids.has(id ?? '');
    return getOrMake(asked, value, () => (value as SharedDependence).includesAny(ids));
  };
  return [...tablesOf(doc).dependences].flatMap(([node, list]) =>
    list.some(({ values }) => values.some(isOne)) ? node : [],
  );
}

/** Returns the children that look different because a node outside them has changed. */
function changedByOthers(doc: DocumentTree, { dependences }: DocumentTables): string[] {
  const changed: string[] = [];
  for (const [node, list] of dependences) {
    const isThere = doc.get(node.id) === node;
    if (isThere && areUnchanged(doc, list)) continue;
    // Dependents may be requested before the next frame.
    if (isThere) dependences.set(node, dependencesOf(doc, node));
    else dependences.delete(node);
    changed.push(node.id);
  }
  return changed;
}

/** Marks changed nodes and all their containers as stale, since their boxes may have changed. */
function markStale(doc: DocumentTree, tables: DocumentTables, changes: readonly string[]): void {
  const { byContainer, wrapping } = tables;
  const seen = new Set<string>();
  for (const id of changes) {
    let node = doc.get(id);
    if (!node) {
      byContainer.delete(id);
      if (wrapping.delete(id)) changeEverywhere(tables);
    }
    while (node?.parent && !seen.has(node.id)) {
      seen.add(node.id);
      byContainer.get(node.parent)?.stale.add(node.id);
      node = doc.get(node.parent);
    }
    // Patterns and masks can contain symbols, too.
    if (node && !node.parent && node.id !== 'root') changeEverywhere(tables);
  }
}

function tableOf(doc: DocumentTree, tables: DocumentTables, container: Node): ChildTable {
  const known = tables.byContainer.get(container.id);
  if (known?.record === container) {
    if (known.stale.size) mend(doc, tables, known);
    return known;
  }
  const table = known ?? new ChildTable(container);
  const gone = (slot: number) => {
    const node = table.nodes[slot];
    if (node) for (const damage of tables.watchers) damage.leaves(node, table.box(slot));
  };
  const [start, end] = known ? known.follow(container, gone) : [0, container.children!.length];
  for (let i = start; i < end; i++) {
    const node = doc.get(container.children![i]);
    if (!node || table.nodes[i] !== node) refill(doc, tables, table, i, node);
  }
  tables.byContainer.set(container.id, table);
  mend(doc, tables, table);
  return table;
}

function mend(doc: DocumentTree, tables: DocumentTables, table: ChildTable): void {
  const children = table.record.children!;
  const { stale } = table;
  if (stale.size < 8) {
    for (const id of stale) {
      const slot = children.indexOf(id);
      if (slot >= 0) refill(doc, tables, table, slot, doc.get(id));
    }
  } else {
    for (let i = 0; i < children.length; i++)
      if (stale.has(children[i])) refill(doc, tables, table, i, doc.get(children[i]));
  }
  stale.clear();
  table.forgetNear();
}

/** Fills a slot, and reports to all watchers what was painted there before and now. */
function refill(
  doc: DocumentTree,
  tables: DocumentTables,
  table: ChildTable,
  i: number,
  node: Node | undefined,
): void {
  const { watchers } = tables;
  if (!watchers.size) {
    fillSlot(doc, tables, table, i, node);
    return;
  }
  const before = table.nodes[i];
  const box = table.box(i);
  const wasGroup = table.roles[i] === PLAIN_GROUP;
  fillSlot(doc, tables, table, i, node);
  const now = table.box(i);
  // The children of a plain group report their own changes.
  const isJustGroup = wasGroup && table.roles[i] === PLAIN_GROUP && before?.id === node?.id;
  const movesText = !isJustGroup && [before, node].some(each => each && holdsWrap(doc, tables, each));
  for (const damage of watchers) {
    damage.isEverywhere ||= movesText;
    if (isJustGroup) {
      damage.look(before!);
      damage.look(node!);
    } else {
      if (before) damage.leaves(before, box);
      if (node) damage.arrives(node, now);
    }
  }
}

function noteWrap({ wrapping }: DocumentTables, node: Node): void {
  if (carries(node, 'textWrap')) wrapping.add(node.id);
}

/** Whether text flows around anything in a container. */
function holdsWrap(doc: DocumentTree, { wrapping }: DocumentTables, { id, children }: Node): boolean {
  return !!children && [...wrapping].some(each => doc.isAncestor(id, each));
}

function fillSlot(
  doc: DocumentTree,
  tables: DocumentTables,
  table: ChildTable,
  i: number,
  node: Node | undefined,
): void {
  table.nodes[i] = node;
  table.plain[i] = undefined;
  table.roles[i] = ANY_CHILD;
  if (node) noteWrap(tables, node);
  const { boxes } = table;
  if (!node || node.hidden) {
    setBox(boxes, i, Infinity, Infinity, -Infinity, -Infinity);
    return;
  }
  if (isJustChildren(node)) {
    table.roles[i] = PLAIN_GROUP;
    joinBoxes(tableOf(doc, tables, node).boxes, boxes, i);
    return;
  }
  let bounds = sharedBounds(doc, node, 'painted');
  if (liveGeneratorOf(node)) {
    const below = recordsBelow(doc, node);
    const list = dependencesOf(doc, node, below);
    if (list.length) tables.dependences.set(node, list);
    for (const each of below) noteWrap(tables, each);
    // Clicks on live artwork also hit the path, text or children that it was made from.
    if (bounds && (node.children || isPlaced(node)))
      bounds = unionRect(bounds, sharedBounds(doc, node, 'geometric'));
  } else if (node.type === 'group') {
    // The table of the group tracks the live artwork in it.
    tableOf(doc, tables, node);
  }
  // A damaged node has no bounds, so leave it to `paintNode`.
  if (!bounds) {
    setBox(boxes, i, -Infinity, -Infinity, Infinity, Infinity);
    return;
  }
  setBox(boxes, i, bounds.x, bounds.y, bounds.x + bounds.w, bounds.y + bounds.h);
  if (isPlainPath(node)) table.roles[i] = PLAIN_PATH;
}

function isPlaced({ type }: Node): boolean {
  return type === 'path' || type === 'text' || type === 'image';
}

/** Whether drawing the node only means drawing its children one by one. */
function isJustChildren(node: Node): boolean {
  if (node.type === 'group' && node.clip) return false;
  // Layers can be left out, or drawn as outlines or with dimmed images.
  if (node.type === 'layer' && (node.template || node.outline || node.dimImages !== undefined)) return false;
  return showsChildrenAsTheyAre(node);
}

/** Like `isJustChildren`, but also true for groups that clip their children. */
export function showsChildrenAsTheyAre(node: Node): boolean {
  return (
    (node.type === 'group' || node.type === 'layer') &&
    !node.overprintFill &&
    !node.overprintStroke &&
    !isComposited(node)
  );
}

function setBox(boxes: Float64Array, i: number, x0: number, y0: number, x1: number, y1: number): void {
  boxes[4 * i] = x0;
  boxes[4 * i + 1] = y0;
  boxes[4 * i + 2] = x1;
  boxes[4 * i + 3] = y1;
}

function joinBoxes(inner: Float64Array, boxes: Float64Array, i: number): void {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let k = 0; k < inner.length; k += 4) {
    if (inner[k] < x0) x0 = inner[k];
    if (inner[k + 1] < y0) y0 = inner[k + 1];
    if (inner[k + 2] > x1) x1 = inner[k + 2];
    if (inner[k + 3] > y1) y1 = inner[k + 3];
  }
  setBox(boxes, i, x0, y0, x1, y1);
}

function slotsIn(boxes: Float64Array, rect: Rect): Int32Array {
  const slots = new Int32Array(boxes.length / 4);
  const right = rect.x + rect.w;
  const bottom = rect.y + rect.h;
  let count = 0;
  for (let k = 0; k < boxes.length; k += 4) {
    if (boxes[k] > right || boxes[k + 2] < rect.x || boxes[k + 1] > bottom || boxes[k + 3] < rect.y) continue;
    slots[count++] = k / 4;
  }
  return slots.subarray(0, count);
}
