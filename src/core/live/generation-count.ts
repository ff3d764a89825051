import { UserError } from '../../base/user-error';
import { limitVirtualIds, virtualIdCount } from '../document/ids';

/** How many nodes one live object of a document may stand for, with all live objects that it generates. */
export const generationLimit = { nodes: 1_000_000 };

/** Thrown inside a generator that would exceed the limit; its text is for people whose export fails. */
export class GenerationLimitError extends UserError {
  constructor() {
    super(
      'The artwork repeats so many objects inside each other that it cannot be drawn. Expand or reduce the repeats.',
    );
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

  private outermost(): GenerationCount {
    let count: GenerationCount = this;
    while (count.parent) count = count.parent;
    return count;
  }

  private add(nodes: number): void {
    for (let count: GenerationCount | null = this; count; count = count.parent) count.total += nodes;
  }
}
