import { deepEqual } from '../../base/equal';
import { ensureLayer } from '../../core/document/ensure-layer';
import { firstNames, type LetterNames, MOST_RUNS, type NamedContent } from '../../core/document/letter-names';
import { applyEntryEdits, applyKidsOps } from '../../core/document/list-edits';
import { mergeText } from '../../core/document/merge-text';
import type { Node, RootRecord } from '../../core/document/node';
import { fieldsOf } from '../../core/document/record-fields';
import { SYMBOLS_NODE_ID } from '../../core/document/symbol-records';
import { contentOf, TEXT_CONTENT, type TextContent } from '../../core/document/text-content';
import { keepResult } from './live-results';
import type { NodeStore, Store } from './overlay-map';
import type { NodeChange, NodeOp, TextEdit } from './records';

/**
 * Applies changes to nodes in place, even if others have changed the nodes since. The result is always a
 * valid tree, and the same for everybody who applies the same changes in the same order. Returns the ids of
 * all changed and deleted nodes. `names` holds the letter names of texts that no longer have their first
 * ones.
 */
export function applyNodeOps(
  nodes: NodeStore,
  ops: readonly NodeOp[],
  names: Store<LetterNames> = new Map(),
): Set<string> {
  const change = new TreeChange(nodes, names);
  for (const op of ops) change.apply(op);
  return change.finish();
}

/** Returns the id of the root's first layer. */
function firstLayerId(nodes: Pick<NodeStore, 'get'>): string | null {
  return nodes.get('root')?.children?.find(id => nodes.get(id)?.type === 'layer') ?? null;
}

/** Nodes without a parent. The artwork of symbols is outside the root on purpose. */
const STANDS_ALONE: ReadonlySet<string> = new Set(['root', SYMBOLS_NODE_ID]);

class TreeChange {
  private readonly nodes: NodeStore;
  private readonly names: Store<LetterNames>;
  private readonly changed = new Set<string>();
  /** Containers whose children lists must be checked. */
  private readonly touched = new Set<string>();
  /** Containers whose whole children list was received. In all others, only changed nodes can be wrong. */
  private readonly relisted = new Set<string>();
  /** Nodes that may be missing from their parent's list, or be in a wrong one. */
  private readonly moved = new Set<string>();
  /** The last record of each node that no longer is a container. */
  private readonly closed = new Map<string, Node>();
  /**
   * The nearest remaining ancestor by the id of a deleted container. Cached, since thousands may have been
   * nested.
   */
  private readonly waysOut = new Map<string, string | null | undefined>();
  /**
   * Containers known not to be their own ancestors (`sound`), and those on a cycle that isn't broken yet
   * (`circling`).
   */
  private readonly sound = new Set<string>();
  private readonly circling = new Set<string>();
  private home: string | null | undefined;
  /** The total length of the texts merged so far, which limits the time that merging takes. */
  private letters = 0;

  constructor(nodes: NodeStore, names: Store<LetterNames>) {
    this.nodes = nodes;
    this.names = names;
  }

  apply(op: NodeOp): void {
    const old = this.nodes.get(op.id);
    if (old && 'del' in op && op.story && this.flowsTo(old, op.story)) this.handOn(old, op.story);
    if ('put' in op || 'del' in op) this.setNames(op.id, undefined);
    if ('put' in op) {
      this.put({ ...op.put, id: op.id }, old);
      if (op.story) this.takeBack(op.id, op.story);
    } else if (!old) this.writeOn(op);
    else if (!('del' in op)) {
      const first = this.firstFrame(op);
      if (first) this.change(first, { id: first.id, text: op.text });
      this.change(old, first ? { ...op, text: undefined } : op);
    } else if (op.id !== 'root') {
      this.nodes.delete(op.id);
      this.changed.add(op.id);
      this.closed.set(op.id, old);
      this.touch(old.parent);
    }
  }

  finish(): Set<string> {
    this.keepLayer();
    for (const [id, old] of this.closed) this.moveOut(id, old);
    this.cleanLists();
    for (const id of [...this.changed, ...this.moved]) this.findPlace(id);
    this.cleanLists();
    this.listAll();
    return this.changed;
  }

  private put(node: Node, old: Node | undefined): void {
    if (node.id === 'root' && !node.children) return;
    if (old?.children && node.children) {
      // Two people restored the same group, and something was drawn in it in between.
      const listed = new Set(node.children);
      const others = old.children.filter(child => !listed.has(child));
      if (others.length) node = { ...node, children: [...node.children, ...others] } as Node;
    }
    this.relisted.add(node.id);
    this.replace(old, node);
  }

  private change(old: Node, { id, set, unset = [], kids, lists = {}, text }: NodeChange): void {
    const node: Record<string, unknown> = { ...fieldsOf(old), ...set, id };
    for (const name of unset) if (name !== 'id') delete node[name];
    const edited = Object.entries(lists).map(([name, edits]) => [name, applyEntryEdits(node[name], edits)]);
    if (set?.text !== undefined) this.setNames(id, undefined);
    const written = text && node.type === 'text' && this.write(text, old);
    if (written) for (const name of TEXT_CONTENT) delete node[name];
    if (text) this.correct(old, text);
    const children = kids && { children: applyKidsOps(old.children ?? [], kids) };
    for (const [, child] of kids ?? []) this.moved.add(child);
    const now = {
      ...node,
      ...Object.fromEntries(edited),
      ...(written || {}),
      ...children,
    } as unknown as Node;
    this.replace(old, keepResult(old, now));
  }

  /**
   * Returns whether a story still flows from one frame to another. Somebody may have unlinked the frames and
   * typed in both.
   */
  private flowsTo(from: Node, to: string): boolean {
    const passed = new Set<string>();
    let frame: Node | undefined = from;
    while (frame?.type === 'text' && frame.threadNext && frame.threadNext !== to && !passed.has(frame.id)) {
      passed.add(frame.id);
      frame = this.nodes.get(frame.threadNext);
    }
    // The frames between them may already be deleted.
    return !frame || (frame.type === 'text' && frame.threadNext === to);
  }

  /** Moves the story of a deleted frame to another frame. */
  private handOn(from: Node, to: string): void {
    const next = this.nodes.get(to);
    if (from.type !== 'text' || next?.type !== 'text') return;
    this.setNames(to, this.names.get(from.id));
    const { text: _, runs: __, paras: ___, ...others } = next;
    this.replace(next, { ...others, ...contentOf(from) } as Node);
  }

  /** Moves a story back to its restored first frame, from the frame that has held it. */
  private takeBack(id: string, holder: string): void {
    const from = this.nodes.get(holder);
    if (from?.type !== 'text' || from.threadPrev) return;
    this.handOn(from, id);
    this.setNames(holder, undefined);
    const { runs: _, paras: __, ...others } = from;
    this.replace(from, { ...others, text: '' } as Node);
  }

  /**
   * Returns the first frame of a story if the text was typed in a frame that was the first one at that time.
   */
  private firstFrame({ id, set = {}, unset = [], text }: NodeChange): Node | undefined {
    if (!text || 'threadPrev' in set || unset.includes('threadPrev')) return undefined;
    const passed = new Set<string>();
    let frame = this.nodes.get(id);
    while (frame?.type === 'text' && frame.threadPrev && !passed.has(frame.id)) {
      passed.add(frame.id);
      frame = this.nodes.get(frame.threadPrev);
    }
    return frame?.type === 'text' && frame.id !== id ? frame : undefined;
  }

  /** Applies typing in a deleted first frame to the next frame, which now holds the story. */
  private writeOn({ id, text }: NodeChange): void {
    const next = text?.next && this.nodes.get(text.next);
    if (next && next.type === 'text' && next.threadPrev !== id) this.change(next, { id: next.id, text });
  }

  /** Stores typing in the data set in which it was done, if the text shows another one by now. */
  private correct({ bindings, dataSet: shown }: Node, { was, now: { text, dataSet } }: TextEdit): void {
    const root = this.nodes.get('root') as RootRecord;
    const variable = bindings?.text;
    if (!variable || dataSet === shown || dataSet !== was.dataSet) return;
    const dataSets = root.dataSets?.map(set =>
      set.id === dataSet ? { ...set, values: { ...set.values, [variable]: text } } : set,
    );
    this.replace(root, { ...root, dataSets });
  }

  private write(edit: TextEdit, node: Node): TextContent {
    const content = contentOf(node);
    const present = { ...content, names: this.names.get(node.id) ?? firstNames(content.text) };
    const { names, ...written } = this.edited(edit, present);
    this.setNames(node.id, names);
    return written;
  }

  private edited({ was, now }: TextEdit, present: NamedContent): NamedContent {
    if (deepEqual(was, present) || this.letters > MOST_LETTERS) return now;
    for (const { text } of [was, now, present]) this.letters += text.length;
    return mergeText(was, now, present);
  }

  private setNames(id: string, names: LetterNames | undefined): void {
    if (names && names.length <= MOST_RUNS) this.names.set(id, names);
    else if (this.names.get(id)) this.names.delete(id);
  }

  private replace(old: Node | undefined, node: Node): void {
    const { id } = node;
    this.nodes.set(id, node);
    this.changed.add(id);
    if (node.children) this.touch(id);
    else if (old?.children) this.closed.set(id, old);
    if (old?.parent === node.parent) return;
    this.touch(old?.parent);
    this.touch(node.parent);
  }

  private touch(id: string | null | undefined): void {
    if (id) this.touched.add(id);
  }

  /** Adds a layer if none is left, such as when two people each deleted the layer that the other one kept. */
  private keepLayer(): void {
    const isLayer = (node: Node | undefined) => node?.type === 'layer' && node.parent === 'root';
    if (![...this.closed.values()].some(isLayer)) return;
    // New layers may not be in the root's list yet.
    if ([...this.changed].some(id => isLayer(this.nodes.get(id)))) return;
    const added = ensureLayer(this.nodes);
    if (!added) return;
    for (const id of [added, 'root']) this.changed.add(id);
    // The added layer may be the one that was just deleted. It is then still listed, and others may have
    // drawn in it.
    this.relisted.add('root');
    this.touch('root');
    for (const child of this.closed.get(added)?.children ?? []) this.moved.add(child);
  }

  /** Moves nodes that others put into a deleted container to the nearest remaining ancestor. */
  private moveOut(id: string, old: Node): void {
    if (this.nodes.get(id)?.children) return;
    for (const child of old.children ?? []) {
      const node = this.nodes.get(child);
      if (node?.parent !== id) continue;
      const up = this.wayOut(this.nodes.get(id)?.parent ?? old.parent);
      const isHome = !!up && !!this.nodes.get(up)?.children && (up !== 'root' || node.type === 'layer');
      this.moveTo(node, isHome ? up : this.homeOf(node));
    }
  }

  /** Returns the nearest container that still exists, starting with this one. */
  private wayOut(from: string | null | undefined): string | null | undefined {
    const passed: string[] = [];
    let up = from;
    while (up && !this.nodes.get(up)?.children && this.closed.has(up)) {
      passed.push(up);
      up = this.waysOut.has(up) ? this.waysOut.get(up) : this.closed.get(up)!.parent;
    }
    for (const id of passed) this.waysOut.set(id, up);
    return up;
  }

  private cleanLists(): void {
    for (const id of this.touched) this.cleanList(id);
    this.touched.clear();
    this.home = undefined;
  }

  /** Removes duplicates from a children list, and nodes whose parent is another container. */
  private cleanList(id: string): void {
    const node = this.nodes.get(id);
    if (!node?.children) return;
    const isElsewhere = (child: string) => this.nodes.get(child)?.parent !== id;
    const isWhole = this.relisted.has(id) || this.changed.size + this.moved.size > FEW;
    const gone = isWhole ? [] : [...this.changed, ...this.moved].filter(isElsewhere);
    if (!isWhole && !gone.length) return;
    const children = isWhole
      ? [...new Set(node.children)].filter(child => !isElsewhere(child))
      : node.children.filter(child => !gone.includes(child));
    if (children.length === node.children.length) return;
    this.nodes.set(id, { ...node, children } as Node);
    this.changed.add(id);
  }

  private findPlace(id: string): void {
    const node = this.nodes.get(id);
    if (!node || STANDS_ALONE.has(id)) return;
    const parent = node.parent ? this.nodes.get(node.parent) : undefined;
    const isWrong =
      !parent?.children ||
      parent.id === id ||
      (node.type === 'layer' && parent.type !== 'root' && parent.type !== 'layer') ||
      (!!node.children && this.isInItself(id));
    if (isWrong) this.moveTo(node, this.homeOf(node));
    else this.moved.add(id);
  }

  /**
   * Returns whether a container is its own ancestor. The caller must then move it, which breaks the cycle.
   * Results for the other containers on the way are cached, so that deep nesting is walked only once.
   */
  private isInItself(id: string): boolean {
    const way = new Set<string>();
    const isEnd = (up: string) => this.sound.has(up) || (this.circling.has(up) && !this.circling.has(id));
    let up: string | null | undefined = id;
    while (up && !way.has(up) && !isEnd(up)) {
      way.add(up);
      up = this.nodes.get(up)?.parent;
    }
    const isInItself = way.size > 0 && up === id;
    let isOnCircle = false;
    for (const each of way) {
      isOnCircle ||= each === up && !isInItself;
      (isOnCircle ? this.circling : this.sound).add(each);
    }
    return isInItself;
  }

  private homeOf({ id, type }: Node): string {
    if (type === 'layer') return 'root';
    if (this.home === undefined) this.home = firstLayerId(this.nodes);
    return this.home && this.home !== id ? this.home : 'root';
  }

  private moveTo(node: Node, parent: string): void {
    const old = node.parent;
    this.nodes.set(node.id, { ...node, parent } as Node);
    this.changed.add(node.id);
    this.moved.add(node.id);
    this.touch(old);
  }

  /** Appends nodes that are missing from their parent's list. */
  private listAll(): void {
    const byParent = new Map<string, string[]>();
    for (const id of this.moved) {
      const parent = this.nodes.get(id)?.parent;
      if (!parent || STANDS_ALONE.has(id)) continue;
      const siblings = byParent.get(parent);
      if (siblings) siblings.push(id);
      else byParent.set(parent, [id]);
    }
    for (const [id, moved] of byParent) {
      const node = this.nodes.get(id);
      if (!node?.children) continue;
      const listed = moved.length > FEW ? new Set(node.children) : { has: isIn(node.children) };
      const missing = moved.filter(child => !listed.has(child));
      if (!missing.length) continue;
      this.nodes.set(id, { ...node, children: [...node.children, ...missing] } as Node);
      this.changed.add(id);
    }
  }
}

/**
 * Merging this many letters takes a second. Beyond that, the last edit wins: so much text is never typed by
 * two people at once.
 */
const MOST_LETTERS = 600_000;

/** Up to this many nodes, searching a list for each one is faster than checking the whole list. */
const FEW = 20;

const isIn = (list: readonly string[]) => (id: string) => list.includes(id);
