import { deepEqual } from '../../base/equal';
import type { DocumentTree } from './document-tree';
import { layersInReach } from './edited-in-place';
import { isPartial } from './finished-step';
import {
  type HistoryEntry,
  type KeptStates,
  type NodeStates,
  otherSide,
  type StepSide,
  withChildren,
} from './history';
import { type NamedContent, namedContentOf, setNames } from './letter-names';
import { applyRuns, listChange } from './list-change';
import { applyEntryEdits, diffEntries } from './list-edits';
import { mergeText } from './merge-text';
import type { Node, NodePatch, TextNode } from './node';
import { isPacked, packAnchors, unpackAnchors } from './packed-anchors';
import { changedFieldNames, fieldsOf } from './record-fields';
import { isOwnAncestor } from './repair-tree';
import { TEXT_CONTENT } from './text-content';

/*
 * Undo and redo in documents that several people edit. A step takes back only what it has changed itself:
 * - A field that somebody else has changed since stays as it is. In texts and in the lists of the root, such
 *   as the swatches, only the step's own letters and entries are taken back.
 * - Objects that somebody else has deleted or restored since stay so, and the tree always stays valid.
 * - A step that has applied another data set brings back all that was shown before.
 */

/** Returns a node's record on one side of a step. `present` is its current record. */
export function recordOf(
  entry: HistoryEntry,
  side: StepSide,
  id: string,
  present: Node | undefined,
): Node | undefined {
  const record = withFieldsOf(entry, side, id, present);
  const change = entry.lists.get(id);
  if (!change || !record || !present?.children) return record;
  const others = new Set(change[otherSide(side)].flatMap(run => run.ids));
  return withChildren(
    record,
    applyRuns(present.children, change[side], child => !others.has(child)),
  );
}

/** Like `recordOf`, but without the changes of long children lists. */
function withFieldsOf(
  entry: HistoryEntry,
  side: StepSide,
  id: string,
  present: Node | undefined,
): Node | undefined {
  const [wanted, left] = [entry[side].get(id), entry[otherSide(side)].get(id)];
  if (!wanted || !left || !present || left === present) return wanted as Node | undefined;
  if (left.type && left.type !== present.type) return present;
  const [there, old, now] = [wanted, left, present].map(fieldsOf);
  const record = { ...now };
  // The step has applied another data set, which the object still shows.
  const isFilled = left.dataSet !== wanted.dataSet && left.dataSet === present.dataSet;
  const isOwn = (name: string) =>
    isPacked(old[name]) ? packAnchors(now[name]) === old[name] : deepEqual(now[name], old[name]);
  for (const name of changedFieldNames(left, wanted)) {
    const edits = id === 'root' && !isOwn(name) ? diffEntries(old[name], now[name]) : null;
    if (edits) record[name] = applyEntryEdits(there[name], edits);
    else if (isFilled || isOwn(name)) record[name] = unpackAnchors(there[name]);
    if (record[name] === undefined) delete record[name];
  }
  if (present.type !== 'text') return record as unknown as Node;
  const [was, is, own] = [left, present, wanted].map(namedContentOf);
  return withWords(record as unknown as TextNode, mergeText(was, is, own, { keepsBoth: false }));
}

/**
 * Stores the records that undo or redo has replaced and restored in the step, so that reversing it brings
 * back the same. The step forgets nodes that it no longer applies to.
 */
export function keepReplaced(
  entry: HistoryEntry,
  side: StepSide,
  restored: NodeStates,
  replaced: NodeStates,
): void {
  for (const id of [...entry.before.keys()]) {
    if (!restored.has(id)) for (const kept of [entry.before, entry.after, entry.lists]) kept.delete(id);
    else if (!isPartial(entry, id) && !entry.lists.has(id)) {
      entry[side].set(id, restored.get(id));
      entry[otherSide(side)].set(id, replaced.get(id));
    }
  }
}

/**
 * Returns the records that undo a step (`before`) or redo it (`after`) in a document that collaborators have
 * changed since. Only the user's own changes are reversed, and the tree always stays valid.
 */
export function mergeStep(doc: DocumentTree, entry: HistoryEntry, side: StepSide): NodeStates {
  return new StepMerge(doc, entry, side).run();
}

class StepMerge {
  private readonly doc: DocumentTree;
  private readonly entry: HistoryEntry;
  private readonly target: KeptStates;
  private readonly source: KeptStates;
  private readonly side: StepSide;
  /** The new records of all nodes that change. */
  private readonly next: NodeStates = new Map();

  constructor(doc: DocumentTree, entry: HistoryEntry, side: StepSide) {
    this.doc = doc;
    this.entry = entry;
    this.side = side;
    this.target = entry[side];
    this.source = entry[otherSide(side)];
  }

  run(): NodeStates {
    // Skip nodes that somebody else has restored or deleted since.
    for (const id of this.target.keys())
      if (this.doc.has(id) === !!this.source.get(id))
        this.next.set(id, withFieldsOf(this.entry, this.side, id, this.doc.get(id)));
    handOnStories(this.doc, this.next);
    this.findParents();
    this.keepFilledContainers();
    this.openCircles();
    this.listChildren();
    return this.next;
  }

  /**
   * Finds a parent for objects whose container is gone. They stay where they are; restored ones go into the
   * top layer.
   */
  private findParents(): void {
    for (const [id, node] of this.next) {
      if (!node?.parent || this.recordOf(node.parent)?.children) continue;
      this.putInto(id, this.doc.get(id)?.parent ?? layersInReach(this.doc).at(-1)?.id ?? 'root');
    }
  }

  /** Keeps containers that the step would delete although they hold nodes that stay. */
  private keepFilledContainers(): void {
    for (const [id, node] of this.next) {
      if (node) this.keep(node.parent);
      else if (this.doc.get(id)?.children?.some(child => !this.next.has(child))) this.keep(id);
    }
  }

  private keep(id: string | null | undefined): void {
    for (let kept = id; kept && this.next.has(kept) && !this.next.get(kept); ) {
      this.next.delete(kept);
      kept = this.doc.get(kept)?.parent;
    }
  }

  /** Resolves cycles: if containers would contain each other, one of them stays where it is. */
  private openCircles(): void {
    const parentOf = (id: string) => this.recordOf(id)?.parent;
    for (let isOpen = false; !isOpen; ) {
      isOpen = true;
      for (const [id, node] of this.next) {
        const parent = this.doc.get(id)?.parent;
        if (!node?.children || !parent || parent === node.parent || !isOwnAncestor(parentOf, id)) continue;
        this.putInto(id, parent);
        this.keep(parent);
        isOpen = false;
      }
    }
  }

  /**
   * Gives each container the children whose `parent` it is, in the order that the step and the collaborators
   * left.
   */
  private listChildren(): void {
    const arrivals = new Map<string, string[]>();
    const containers = new Set<string>();
    for (const [id, node] of this.next) {
      if (node?.children) containers.add(id);
      for (const parent of [this.doc.get(id)?.parent, node?.parent]) if (parent) containers.add(parent);
      if (!node?.parent) continue;
      const siblings = arrivals.get(node.parent);
      if (siblings) siblings.push(id);
      else arrivals.set(node.parent, [id]);
    }
    for (const id of containers) {
      const node = this.recordOf(id);
      if (node?.children) this.next.set(id, withChildren(node, this.childrenOf(id, arrivals.get(id) ?? [])));
    }
  }

  private childrenOf(id: string, arrivals: readonly string[]): string[] {
    const present = this.doc.get(id)?.children ?? [];
    const wanted = this.target.get(id)?.children;
    const runs =
      this.entry.lists.get(id)?.[this.side] ??
      (wanted ? listChange(this.source.get(id)?.children ?? present, wanted).after : []);
    const isChild = (child: string) => this.recordOf(child)?.parent === id;
    const placed = runs.map(run => ({ ...run, ids: run.ids.filter(isChild) }));
    const children = applyRuns(present, placed, isChild);
    const listed = new Set(children);
    return [...children, ...arrivals.filter(child => !listed.has(child))];
  }

  private recordOf(id: string): Node | undefined {
    return this.next.has(id) ? this.next.get(id) : this.doc.get(id);
  }

  private putInto(id: string, parent: string): void {
    this.next.set(id, { ...this.next.get(id)!, parent } as Node);
  }
}

type Frames = { get(id: string): Node | undefined };

/**
 * The first of several linked text frames holds the text of all. When a step restores or removes that frame,
 * this moves the current text along, since collaborators may have edited it. `next` has the new records of
 * all nodes of `doc` that change.
 */
function handOnStories(doc: Frames, next: NodeStates): void {
  for (const [id, frame] of next) {
    if (frame?.type !== 'text' || frame.threadPrev) continue;
    const holder = doc.get(
      doc.get(id) ? lastOf(id, each => linkOf(doc, each, 'threadPrev')) : firstBehind(doc, next, frame),
    );
    if (holder?.type !== 'text' || holder.id === id || holder.threadPrev || !next.has(holder.id)) continue;
    const left = next.get(holder.id);
    if (left?.type === 'text' && !left.threadPrev) continue;
    next.set(id, withWords(frame, namedContentOf(holder)));
    if (left) next.set(left.id, withWords(left as TextNode, namedContentOf({ text: '' })));
  }
}

/** Returns the first frame after a restored one that is already in the document. */
const firstBehind = (doc: Frames, next: Frames, frame: TextNode): string =>
  lastOf(frame.id, id => (id !== frame.id && doc.get(id) ? undefined : linkOf(next, id, 'threadNext')));

/** Follows links from one id to the next and returns the last id. Stops before an id repeats. */
function lastOf(from: string, nextOf: (id: string) => string | undefined): string {
  const passed = new Set([from]);
  for (let id = nextOf(from); id && !passed.has(id); id = nextOf(id)) passed.add(id);
  return [...passed].at(-1)!;
}

function linkOf(frames: Frames, id: string, link: 'threadPrev' | 'threadNext'): string | undefined {
  const frame = frames.get(id);
  return frame?.type === 'text' ? frame[link] : undefined;
}

function withWords(frame: TextNode, { names, ...content }: NamedContent): TextNode {
  const record = { ...frame };
  for (const name of TEXT_CONTENT) delete (record as NodePatch)[name];
  Object.assign(record, content);
  setNames(record, names);
  return record;
}
