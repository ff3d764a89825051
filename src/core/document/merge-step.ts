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
 * The records that undo a step (to `before`) or redo it (to `after`) in a document that collaborators have changed
 * since. What the user did is reversed, what the others did stays, and the tree is sound whatever they did.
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
  /** What the document will hold of the nodes that change. */
  private readonly next: NodeStates = new Map();

  constructor(doc: DocumentTree, entry: HistoryEntry, side: StepSide) {
    this.doc = doc;
    this.entry = entry;
    this.side = side;
    this.target = entry[side];
    this.source = entry[side === 'before' ? 'after' : 'before'];
  }

  run(): NodeStates {
    // What somebody else has brought back, or taken away, is none of the step's business any more.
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

  /** An object whose container is gone stays where it is; one that comes back does so in the top layer. */
  private findParents(): void {
    for (const [id, node] of this.next) {
      if (!node?.parent || this.recordOf(node.parent)?.children) continue;
      this.putInto(id, this.doc.get(id)?.parent ?? layersInReach(this.doc).at(-1)?.id ?? 'root');
    }
  }

  /** A container that the step would take away stays as long as it holds something that the step doesn't take. */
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

  /** Of containers that would stand in each other, one stays where it is. */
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

  /** Gives each container the children that name it as their parent, in the order that the step and the others left. */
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
