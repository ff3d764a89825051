import { UserError } from '../../base/user-error';
import { limitVirtualIds, virtualIdCount } from '../document/ids';
import type { Node } from '../document/node';

/**
 * Maximum number of nodes generated for one live object, and of anchors that effects add to one object. Both
 * include everything generated within it.
 */
export const generationLimit = { nodes: 1_000_000, anchors: 1_000_000 };

/**
 * Set by the program to tell the user that an object can't be drawn completely because it would become too
 * large.
 */
export const generationHooks: { exceeded: ((node: Node, error: GenerationLimitError) => void) | null } = {
  exceeded: null,
};

/** Thrown in a generator that would exceed the limit. The message is shown to the user. */
export class GenerationLimitError extends UserError {
  constructor(
    message = 'The artwork repeats so many objects inside each other that it cannot be drawn. Expand or reduce the repeats.',
  ) {
    super(message);
  }
}

/**
 * Counts the nodes generated for a live object, and adds them to the count of the object that it was
 * generated for. Each kind has limits of its own, but copies of copies multiply, so only the total shows
 * whether memory suffices.
 */
export class GenerationCount {
  /** The first error of a live object generated within this one. */
  error: unknown;
  private parent: GenerationCount | null;
  private total = 0;
  private exceeded = false;

  constructor(parent: GenerationCount | null) {
    this.parent = parent;
  }

  /** Runs a generator. Throws if it creates more ids than the outermost object has left. */
  run<T>(generate: () => T): T {
    const outermost = this.outermost();
    const start = virtualIdCount();
    const restore = limitVirtualIds(
      start + generationLimit.nodes - outermost.total,
      () => new GenerationLimitError(),
    );
    try {
      return generate();
    } finally {
      restore();
      // Nodes of nested generators are already counted.
      this.add(virtualIdCount() - start - this.total);
    }
  }

  /** Removes this count from its parents, since the nodes are generated again. */
  forget(): void {
    this.add(-this.total);
    this.parent = null;
  }

  /**
   * Whether the outermost object has reached the limit. Nothing more is generated for it until it is
   * generated again.
   */
  get exhausted(): boolean {
    return this.outermost().exceeded;
  }

  exhaust(): void {
    this.outermost().exceeded = true;
  }

  /** Returns the count of the object that isn't generated for another one. */
  outermost(): GenerationCount {
    let count: GenerationCount = this;
    while (count.parent) count = count.parent;
    return count;
  }

  private add(nodes: number): void {
    for (let count: GenerationCount | null = this; count; count = count.parent) count.total += nodes;
  }
}
