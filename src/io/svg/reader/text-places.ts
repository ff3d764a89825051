import { parseNumberList } from '../primitives/lengths';
import type { Lengths } from './svg-source';

/** Where a character goes; what is missing follows from the one before. */
export interface Place {
  x?: number;
  y?: number;
  dx: number;
  dy: number;
}

/** Where an element of a text wants its own characters, one by one. */
export class Places {
  /** How many characters have places of their own. */
  readonly count: number;
  private readonly lists: Record<'x' | 'y' | 'dx' | 'dy', number[]>;
  private readonly turns: number[];

  constructor(element: Element, lengths: Lengths) {
    const read = (name: string, axis: 'x' | 'y') =>
      (element.getAttribute(name) ?? '')
        .split(/[\s,]+/)
        .filter(Boolean)
        .map(text => lengths[axis](text));
    this.lists = { x: read('x', 'x'), y: read('y', 'y'), dx: read('dx', 'x'), dy: read('dy', 'y') };
    this.count = Math.max(...Object.values(this.lists).map(list => list.length));
    this.turns = parseNumberList(element.getAttribute('rotate'));
  }

  at(index: number): Place {
    const { x, y, dx, dy } = this.lists;
    return { x: x[index], y: y[index], dx: dx[index] ?? 0, dy: dy[index] ?? 0 };
  }

  /** Whether characters differ in how they stand. */
  get isDetailed(): boolean {
    return this.count > 1 || this.turns.length > 0;
  }

  /** Whether a character stands apart from the one before it. */
  has(index: number): boolean {
    const { x, y, dx, dy } = this.at(index);
    return x !== undefined || y !== undefined || !!dx || !!dy;
  }

  /** By how many degrees a character is turned, clockwise; the last value holds for all that follow. */
  turn(index: number, inherited: number): number {
    return this.turns[index] ?? this.turns.at(-1) ?? inherited;
  }
}
