import { parseNumberList } from '../../../engines/svg/lengths';
import type { Lengths } from './svg-source';

/** The position of a character. Missing coordinates follow from the previous one. */
export interface Place {
  x?: number;
  y?: number;
  dx: number;
  dy: number;
  /** The same list also positions previous characters. */
  isFurther: boolean;
}

type Axis = 'x' | 'y' | 'dx' | 'dy';

/**
 * The positions that a text element gives to its characters, including those of nested elements. Missing
 * values are taken from the parent element.
 */
export class Places {
  private readonly outer: Places | undefined;
  private readonly lists: Record<Axis, number[]>;
  private readonly turns: number[];
  /** The number of characters read so far. */
  private passed = 0;
  /** The index of the last character whose position was used. */
  private taken = -1;

  constructor(element: Element, lengths: Lengths, outer?: Places) {
    const read = (name: string, axis: 'x' | 'y') =>
      (element.getAttribute(name) ?? '')
        .split(/[\s,]+/)
        .filter(Boolean)
        .map(text => lengths[axis](text));
    this.outer = outer;
    this.lists = { x: read('x', 'x'), y: read('y', 'y'), dx: read('dx', 'x'), dy: read('dy', 'y') };
    this.turns = parseNumberList(element.getAttribute('rotate'));
  }

  /** Returns whether characters are positioned or rotated individually. */
  get isDetailed(): boolean {
    return (
      this.turns.length > 0 ||
      Object.values(this.lists).some(list => list.length > 1) ||
      !!this.outer?.isDetailed
    );
  }

  /** Skips characters. */
  pass(count: number): void {
    this.passed += count;
    this.outer?.pass(count);
  }

  /** Returns the position of the character `ahead` of the next one. Each position is returned only once. */
  take(ahead = 0): Place {
    const around = this.outer?.take(ahead);
    const index = this.passed + ahead;
    const isTaken = index <= this.taken;
    this.taken = Math.max(this.taken, index);
    const own = (axis: Axis) => (isTaken ? undefined : this.lists[axis][index]);
    const [x, y, dx, dy] = [own('x'), own('y'), own('dx'), own('dy')];
    const isOwn = [x, y, dx, dy].some(each => each !== undefined);
    return {
      x: x ?? around?.x,
      y: y ?? around?.y,
      dx: dx ?? around?.dx ?? 0,
      dy: dy ?? around?.dy ?? 0,
      isFurther: isOwn ? index > 0 : !!around?.isFurther,
    };
  }

  /** Returns whether a character has a position of its own. */
  has(ahead: number): boolean {
    const { x, y, dx, dy } = this.lists;
    const index = this.passed + ahead;
    const isOwn = x[index] !== undefined || y[index] !== undefined || !!dx[index] || !!dy[index];
    return isOwn || !!this.outer?.has(ahead);
  }

  /** Returns whether the next characters are positioned one by one from left to right. */
  areInRow(count: number): boolean {
    const xs = Array.from({ length: count }, (_, i) => this.xOf(i)).filter(x => x !== undefined);
    return xs.length > count / 2 && xs.every((x, i) => !i || xs[i - 1] < x);
  }

  private xOf(ahead: number): number | undefined {
    return this.lists.x[this.passed + ahead] ?? this.outer?.xOf(ahead);
  }

  /**
   * Returns the clockwise rotation of a character in degrees. The last value applies to all following ones.
   */
  turn(ahead: number): number {
    return this.turns[this.passed + ahead] ?? this.turns.at(-1) ?? this.outer?.turn(ahead) ?? 0;
  }
}
