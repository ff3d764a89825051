import { UserError } from '../../base/user-error';
import { limitVirtualIds, virtualIdCount } from '../document/ids';
import type { Node } from '../document/node';

/**
 * How many nodes one live object of a document may stand for, with all live objects that it generates, and how many
 * anchors effects may add to one object, with all that it generates.
 */
export const generationLimit = { nodes: 1_000_000, anchors: 1_000_000 };

/** Set by the program to tell people that an object isn't drawn as it should be, since it would come to too much. */
export const generationHooks: { exceeded: ((node: Node, error: GenerationLimitError) => void) | null } = {
  exceeded: null,
};

/** Thrown inside a generator that would exceed the limit; its text is for people whose drawing or export lacks something. */
export class GenerationLimitError extends UserError {
  constructor(
    message = 'The artwork repeats so many objects inside each other that it cannot be drawn. Expand or reduce the repeats.',
  ) {
    super(message);
  }
}

/**
 * Counts the nodes generated for one live object and reports them to the object that it was generated for. Every
 * kind keeps to limits of its own, but copies of copies multiply: only the sum tells whether memory will do.
 */
export class GenerationCount {
  /** The first error of a live object that was generated on the way. */
  error: unknown;
  private parent: GenerationCount | null;
  private total = 0;
  private exceeded = false;

  constructor(parent: GenerationCount | null) {
    this.parent = parent;
  }

  /** Runs a generator; it fails as soon as it asks for more ids than the outermost object has left. */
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
      // What generators called by this one have made is already counted.
      this.add(virtualIdCount() - start - this.total);
    }
  }

  /** Takes back what was counted, since the nodes were generated anew. */
  forget(): void {
    this.add(-this.total);
    this.parent = null;
  }

  /** Whether the outermost object has met the limit: nothing more is generated for it until it is made anew. */
  get exhausted(): boolean {
    return this.outermost().exceeded;
  }

  exhaust(): void {
    this.outermost().exceeded = true;
  }

  /** The count of the object that is not generated for another one. */
  outermost(): GenerationCount {
    let count: GenerationCount = this;
    while (count.parent) count = count.parent;
    return count;
  }

  private add(nodes: number): void {
    for (let count: GenerationCount | null = this; count; count = count.parent) count.total += nodes;
  }
}
