import type { Anchor, Point, Subpath } from '../../core/geometry/types';
import { AsciiText } from './ascii-text';
import { NumberFormat } from './number-format';

export interface PathDataOptions {
  precision?: number;
  /** Writes the shortest data instead of the most readable. */
  minify?: boolean;
  /** The point that becomes 0, 0. */
  origin?: Point;
}

/** Returns the path data for outlines. */
export function writePathData(subpaths: readonly Subpath[], options: PathDataOptions = {}): string {
  return new PathDataWriter(options).write(subpaths, options.origin);
}

const ORIGIN: Point = { x: 0, y: 0 };
const SPACE = 32;
const [M, L, H, V, C, Z] = Array.from('MLHVCZ', letter => letter.charCodeAt(0));
/** The difference between an uppercase and a lowercase letter. Lowercase commands are relative. */
const SMALL = 32;

/** Writes path data in one format. Can be reused. */
export class PathDataWriter {
  private readonly format: NumberFormat;
  private readonly pen: PlainPen | ShortPen;

  constructor({ precision, minify }: Pick<PathDataOptions, 'precision' | 'minify'>) {
    this.format = new NumberFormat(precision, minify);
    const { decimals } = this.format;
    this.pen = minify ? new ShortPen(decimals) : new PlainPen(decimals);
  }

  write(subpaths: readonly Subpath[], { x: ox, y: oy }: Point = ORIGIN): string {
    const { format, pen } = this;
    for (const { anchors, closed } of subpaths) {
      if (!anchors.length) continue;
      let from = anchors[0];
      pen.move(format.round(from.x - ox), format.round(from.y - oy));
      const count = anchors.length;
      const end = closed && count > 1 ? count : count - 1;
      for (let i = 1; i <= end; i++) {
        const to = anchors[i === count ? 0 : i];
        const [x, y] = [format.round(to.x - ox), format.round(to.y - oy)];
        if (!isStraight(from, to)) {
          const [x1, y1] = [format.round(from.ox - ox), format.round(from.oy - oy)];
          pen.curve(x1, y1, format.round(to.ix - ox), format.round(to.iy - oy), x, y);
        } else if (i < count) pen.line(x, y);
        from = to;
      }
      if (closed) pen.close();
    }
    return pen.take();
  }
}

function isStraight(from: Anchor, to: Anchor): boolean {
  return (
    Math.abs(from.ox - from.x) < 1e-9 &&
    Math.abs(from.oy - from.y) < 1e-9 &&
    Math.abs(to.ix - to.x) < 1e-9 &&
    Math.abs(to.iy - to.y) < 1e-9
  );
}

/** Writes absolute commands with spaces around each letter. */
class PlainPen {
  private readonly text: AsciiText;
  private x = 0;
  private y = 0;

  constructor(decimals: number) {
    this.text = new AsciiText(decimals, true);
  }

  move(x: number, y: number): void {
    this.letter(M);
    this.point(x, y);
  }

  line(x: number, y: number): void {
    if (y === this.y && x !== this.x) {
      this.letter(H);
      this.number(x);
    } else if (x === this.x && y !== this.y) {
      this.letter(V);
      this.number(y);
    } else {
      this.letter(L);
      this.point(x, y);
    }
    this.x = x;
    this.y = y;
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    this.letter(C);
    this.point(x1, y1);
    this.point(x2, y2);
    this.point(x, y);
  }

  /** A move always follows, so the current point needn't be updated. */
  close(): void {
    this.letter(Z);
  }

  take(): string {
    return this.text.take();
  }

  private letter(code: number): void {
    if (this.text.length) this.text.char(SPACE);
    this.text.char(code);
  }

  private point(x: number, y: number): void {
    this.number(x);
    this.number(y);
    this.x = x;
    this.y = y;
  }

  private number(count: number): void {
    this.text.char(SPACE);
    this.text.number(count);
  }
}

/** Writes each command in its shorter form, absolute or relative, and omits unneeded letters and spaces. */
class ShortPen {
  private readonly text: AsciiText;
  private readonly scale: number;
  private x = 0;
  private y = 0;
  private start = ORIGIN;
  /** The command letter that the next command may omit. */
  private letter = 0;
  /**
   * The last number has a decimal point, so the next one can follow without a space if it starts with one.
   */
  private hasPoint = false;

  constructor(decimals: number) {
    this.text = new AsciiText(decimals, false);
    this.scale = 10 ** decimals;
  }

  move(x: number, y: number): void {
    this.letter = 0;
    this.command(M, [x, y], this.text.length ? [x - this.x, y - this.y] : null);
    // Further points after a move are lines.
    this.letter += L - M;
    this.goTo(x, y);
    this.start = { x, y };
  }

  line(x: number, y: number): void {
    const [dx, dy] = [x - this.x, y - this.y];
    if (dx && !dy) this.command(H, [x], [dx]);
    else if (dy && !dx) this.command(V, [y], [dy]);
    else this.command(L, [x, y], [dx, dy]);
    this.goTo(x, y);
  }

  curve(x1: number, y1: number, x2: number, y2: number, x: number, y: number): void {
    const { x: px, y: py } = this;
    this.command(C, [x1, y1, x2, y2, x, y], [x1 - px, y1 - py, x2 - px, y2 - py, x - px, y - py]);
    this.goTo(x, y);
  }

  close(): void {
    this.text.char(Z + SMALL);
    this.letter = 0;
    this.goTo(this.start.x, this.start.y);
  }

  take(): string {
    const text = this.text.take();
    this.goTo(0, 0);
    return text;
  }

  private goTo(x: number, y: number): void {
    this.x = x;
    this.y = y;
  }

  /** Writes both forms and removes the longer one. */
  private command(letter: number, absolute: readonly number[], relative: readonly number[] | null): void {
    const { text } = this;
    const start = text.length;
    this.form(letter, absolute);
    const middle = text.length;
    if (relative) this.form(letter + SMALL, relative);
    const isShorter = !!relative && text.length - middle < middle - start;
    if (isShorter) text.cut(start, middle);
    else text.length = middle;
    this.letter = isShorter ? letter + SMALL : letter;
    this.hasPoint = (isShorter ? relative : absolute).at(-1)! % this.scale !== 0;
  }

  private form(letter: number, counts: readonly number[]): void {
    const { text, scale } = this;
    let joins = letter !== this.letter;
    let hadPoint = !joins && this.hasPoint;
    if (joins) text.char(letter);
    for (const count of counts) {
      const hasPoint = count % scale !== 0;
      const beginsWithPoint = hasPoint && count < scale;
      if (!joins && count >= 0 && !(beginsWithPoint && hadPoint)) text.char(SPACE);
      text.number(count);
      joins = false;
      hadPoint = hasPoint;
    }
  }
}
