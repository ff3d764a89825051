import { parseNumberList } from '../../../engines/svg/lengths';
import type { Lengths } from './svg-source';

/** Where a character goes; what is missing follows from the one before. */
export interface Place {
  x?: number;
  y?: number;
  dx: number;
  dy: number;
  /** Characters before it have places in the same list. */
  isFurther: boolean;
}

type Axis = 'x' | 'y' | 'dx' | 'dy';

/**
 * Where an element of a text wants its characters, one by one, those of its inner elements included. For what an inner
 * element doesn't say, the one around it counts.
 */
export class Places {
  private readonly outer: Places | undefined;
  private readonly lists: Record<Axis, number[]>;
  private readonly turns: number[];
  /** How many characters were read. */
  private passed = 0;
  /** The last character whose place was taken. */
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

  /** Whether characters differ in how they stand. */
  get isDetailed(): boolean {
    return (
      this.turns.length > 0 ||
      Object.values(this.lists).some(list => list.length > 1) ||
      !!this.outer?.isDetailed
    );
  }

  /** Goes on behind some characters. */
  pass(count: number): void {
    this.passed += count;
    this.outer?.pass(count);
  }

  /** The place of a character, so far ahead of the next one; each says it only once. */
  take(ahead = 0): Place {
    const around = this.outer?.take(ahead);
    const index = this.passed + ahead;
    const isTaken = index <= this.taken;
    this.taken = Math.max(this.taken, index);
    const own = (axis: Axis) => (isTaken ? undefined : this.lists[axis][index]);
    const [x, y, dx, dy] = [own('x'), own('y'), own('dx'), own('dy')];
    const isOwn = [x, y, dx, dy].some(each => each !== undefined);
    return {
      ...{ x: x ?? around?.x, y: y ?? around?.y, dx: dx ?? around?.dx ?? 0, dy: dy ?? around?.dy ?? 0 },
      isFurther: isOwn ? index > 0 : !!around?.isFurther,
    };
  }

  /** Whether a character stands apart from the one before it. */
  has(ahead: number): boolean {
    const { x, y, dx, dy } = this.lists;
    const index = this.passed + ahead;
    const isOwn = x[index] !== undefined || y[index] !== undefined || !!dx[index] || !!dy[index];
    return isOwn || !!this.outer?.has(ahead);
  }

  /** Whether the next characters are placed one by one from left to right. */
  areInRow(count: number): boolean {
    const xs = Array.from({ length: count }, (_, i) => this.xOf(i)).filter(x => x !== undefined);
    return xs.length > count / 2 && xs.every((x, i) => !i || xs[i - 1] < x);
  }

  private xOf(ahead: number): number | undefined {
    return this.lists.x[this.passed + ahead] ?? this.outer?.xOf(ahead);
  }

  /** By how many degrees a character is turned, clockwise; the last value holds for all that follow. */
  turn(ahead: number): number {
    return this.turns[this.passed + ahead] ?? this.turns.at(-1) ?? this.outer?.turn(ahead) ?? 0;
  }
}
