import { isStraightSegment, segmentAt, segmentCount } from '../../../core/geometry/curves';
import type { Point, Subpath } from '../../../core/geometry/types';
import { NumberFormat } from './number-format';

export interface PathDataOptions {
  precision?: number;
  /** The shortest data instead of the most readable. */
  minify?: boolean;
  /** The point that becomes 0, 0. */
  origin?: Point;
}

/** Takes the commands of a path with whole counts of the last decimal, so that equal prints are equal numbers. */
interface Pen {
  move(x: number, y: number): void;
  line(x: number, y: number): void;
  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void;
  close(): void;
  readonly data: string;
}

/** Path data of outlines. */
export function writePathData(subpaths: readonly Subpath[], options: PathDataOptions = {}): string {
  const { precision, minify, origin } = options;
  const format = new NumberFormat(precision, minify);
  return pathDataInFormat(subpaths, format, minify ? new ShortPen(format) : new PlainPen(format), origin);
}

function pathDataInFormat(
  subpaths: readonly Subpath[],
  format: NumberFormat,
  pen: Pen,
  { x: ox, y: oy }: Point = { x: 0, y: 0 },
): string {
  for (const { anchors, closed } of subpaths) {
    if (!anchors.length) continue;
    pen.move(format.round(anchors[0].x - ox), format.round(anchors[0].y - oy));
    const count = segmentCount(anchors, closed);
    for (let i = 0; i < count; i++) {
      const s = segmentAt(anchors, i);
      const [x, y] = [format.round(s[6] - ox), format.round(s[7] - oy)];
      if (!isStraightSegment(s)) {
        const [x1, y1] = [format.round(s[2] - ox), format.round(s[3] - oy)];
        pen.curve(x1, y1, format.round(s[4] - ox), format.round(s[5] - oy), x, y);
      } else if (!closed || i < count - 1) pen.line(x, y);
    }
    if (closed) pen.close();
  }
  return pen.data;
}

/** Writes absolute commands with a space around each letter. */
class PlainPen implements Pen {
  data = '';
  private readonly format: NumberFormat;
  private x = 0;
  private y = 0;

  constructor(format: NumberFormat) {
    this.format = format;
  }

  move(x: number, y: number): void {
    this.data += `${this.data ? ' M ' : 'M '}${this.point(x, y)}`;
  }

  line(x: number, y: number): void {
    if (y === this.y && x !== this.x) this.data += ` H ${this.format.text(x)}`;
    else if (x === this.x && y !== this.y) this.data += ` V ${this.format.text(y)}`;
    else this.data += ` L ${this.point(x, y)}`;
    this.x = x;
    this.y = y;
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.data += ` C ${this.point(x1, y1)} ${this.point(x2, y2)} ${this.point(x, y)}`;
  }

  /** What follows is a move: the current point needs no care. */
  close(): void {
    this.data += ' Z';
  }

  private point(x: number, y: number): string {
    this.x = x;
    this.y = y;
    return `${this.format.text(x)} ${this.format.text(y)}`;
  }
}

/** Writes each command in its shorter form, absolute or relative, without needless letters and spaces. */
class ShortPen implements Pen {
  data = '';
  private readonly format: NumberFormat;
  private x = 0;
  private y = 0;
  private start: Point = { x: 0, y: 0 };
  /** The letter that a following command may leave out. */
  private letter = '';
  /** The last number; empty after a letter without any. */
  private last = '';

  constructor(format: NumberFormat) {
    this.format = format;
  }

  move(x: number, y: number): void {
    this.letter = '';
    this.command('m', [x, y], [x - this.x, y - this.y], !this.data);
    // Further points after a move are lines.
    this.letter = this.letter === 'M' ? 'L' : 'l';
    this.goTo(x, y);
    this.start = { x, y };
  }

  line(x: number, y: number): void {
    const [dx, dy] = [x - this.x, y - this.y];
    if (dx && !dy) this.command('h', [x], [dx]);
    else if (dy && !dx) this.command('v', [y], [dy]);
    else this.command('l', [x, y], [dx, dy]);
    this.goTo(x, y);
  }

  curve(...numbers: [number, number, number, number, number, number]): void {
    const relative = numbers.map((value, i) => value - (i % 2 ? this.y : this.x));
    this.command('c', numbers, relative);
    this.goTo(numbers[4], numbers[5]);
  }

  close(): void {
    this.data += 'z';
    this.letter = this.last = '';
    this.goTo(this.start.x, this.start.y);
  }

  private goTo(x: number, y: number): void {
    this.x = x;
    this.y = y;
  }

  private command(letter: string, absolute: number[], relative: number[], first = false): void {
    const capital = letter.toUpperCase();
    const long = this.written(capital, absolute);
    const short = first ? long : this.written(letter, relative);
    const isRelative = short.length < long.length;
    this.data += isRelative ? short : long;
    this.letter = isRelative ? letter : capital;
    this.last = this.format.text((isRelative ? relative : absolute).at(-1)!);
  }

  private written(letter: string, numbers: readonly number[]): string {
    let last = letter === this.letter ? this.last : '';
    let text = letter === this.letter ? '' : letter;
    for (const value of numbers) {
      const number = this.format.text(value);
      const joined = !last || number[0] === '-' || (number[0] === '.' && last.includes('.'));
      text += joined ? number : ` ${number}`;
      last = number;
    }
    return text;
  }
}
