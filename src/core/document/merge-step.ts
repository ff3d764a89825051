import type { DocumentTree } from './document-tree';
import { layersInReach } from './edited-in-place';
import { handOnStories } from './hand-on-stories';
import {
  type HistoryEntry,
  type KeptStates,
  type NodeStates,
  type StepSide,
  wholeRecord,
  withChildren,
} from './history';
import { applyRuns, listChange } from './list-change';
import type { Node } from './node';
import { isOwnAncestor } from './repair-tree';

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
    this.source = entry[side === 'before' ? 'after' : 'before'];
  }

  run(): NodeStates {
    // Skip nodes that somebody else has restored or deleted since.
    for (const id of this.target.keys())
      if (this.doc.has(id) === !!this.source.get(id))
        this.next.set(id, wholeRecord(this.entry, this.side, id, this.doc.get(id)));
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
