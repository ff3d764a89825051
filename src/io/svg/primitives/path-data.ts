import { makeAnchor } from '../../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../../core/geometry/types';
import { arcToCubics } from './arc-to-cubics';

/** How many numbers each command of path data takes at a time. */
const PATH_ARG_COUNTS: Readonly<Record<string, number>> = {
  m: 2,
  l: 2,
  h: 1,
  v: 1,
  c: 6,
  s: 4,
  q: 4,
  t: 2,
  a: 7,
  z: 0,
};

const SEPARATORS = /[ ,\n\r\t\f]*/y;
const NUMBER = /[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/y;
const COMMAND = /[MmLlHhVvCcSsQqTtAaZz]/;

/** The commands of path data, each with its numbers; what follows the first mistake is left out. */
export function tokenizePathData(text: string): [command: string, numbers: number[]][] {
  const commands: [string, number[]][] = [];
  let numbers: number[] = [];
  let command = '';
  let at = 0;
  while (at < text.length) {
    at = skipSeparators(text, at);
    const c = text[at];
    if (c === undefined) break;
    if (COMMAND.test(c)) {
      command = c;
      numbers = [];
      commands.push([command, numbers]);
      at++;
      continue;
    }
    if (!command || command === 'z' || command === 'Z') break;
    const place = numbers.length % 7;
    if ((command === 'a' || command === 'A') && (place === 3 || place === 4)) {
      // Flags may stand without anything between them.
      if (c !== '0' && c !== '1') break;
      numbers.push(Number(c));
      at++;
      continue;
    }
    NUMBER.lastIndex = at;
    const found = NUMBER.exec(text)?.[0];
    const value = Number(found ?? Number.NaN);
    if (!Number.isFinite(value)) break;
    numbers.push(value);
    at += found!.length;
  }
  return commands;
}

/** The outlines that path data draws; those that consist of a single move are left out. */
export function parsePathData(text: string): Subpath[] {
  const pen = new PathPen();
  for (const [letter, numbers] of tokenizePathData(text)) {
    const command = letter.toLowerCase();
    const count = PATH_ARG_COUNTS[command];
    const relative = letter === command;
    if (!count) pen.close();
    for (let i = 0; count && i + count <= numbers.length; i += count)
      pen.draw(command === 'm' && i > 0 ? 'l' : command, numbers.slice(i, i + count), relative);
  }
  return pen.subpaths.filter(({ anchors, closed }) => anchors.length > 1 || closed);
}

/** Follows the commands of path data. */
class PathPen {
  readonly subpaths: Subpath[] = [];
  private x = 0;
  private y = 0;
  private start: Point = { x: 0, y: 0 };
  private anchors: Anchor[] | null = null;
  /** The control point that a following `s` or `t` mirrors, and the kind of curve that it belongs to. */
  private control: (Point & { of: 'cubic' | 'quadratic' }) | null = null;

  draw(command: string, numbers: readonly number[], relative: boolean): void {
    const [dx, dy] = relative ? [this.x, this.y] : [0, 0];
    const point = (i: number): Point => ({ x: numbers[i] + dx, y: numbers[i + 1] + dy });
    switch (command) {
      case 'm':
        this.move(point(0));
        break;
      case 'l':
        this.line(point(0));
        break;
      case 'h':
        this.line({ x: numbers[0] + dx, y: this.y });
        break;
      case 'v':
        this.line({ x: this.x, y: numbers[0] + dy });
        break;
      case 'c':
        this.cubic(point(0), point(2), point(4));
        break;
      case 's':
        this.cubic(this.mirrored('cubic'), point(0), point(2));
        break;
      case 'q':
        this.quadratic(point(0), point(2));
        break;
      case 't':
        this.quadratic(this.mirrored('quadratic'), point(0));
        break;
      default:
        this.arc(numbers, point(5));
    }
  }

  close(): void {
    const { anchors } = this;
    this.control = null;
    if (!anchors) return;
    const [first, last] = [anchors[0], anchors[anchors.length - 1]];
    if (anchors.length > 1 && Math.abs(first.x - last.x) <= 1e-6 && Math.abs(first.y - last.y) <= 1e-6) {
      // A path that has run back to its start needs no second anchor there.
      anchors.pop();
      first.ix = last.ix;
      first.iy = last.iy;
    }
    this.subpaths[this.subpaths.length - 1].closed = true;
    this.anchors = null;
    this.x = this.start.x;
    this.y = this.start.y;
  }

  private move(to: Point): void {
    this.x = to.x;
    this.y = to.y;
    this.start = to;
    this.control = null;
    this.begin();
  }

  private begin(): Anchor[] {
    this.anchors = [makeAnchor(this.x, this.y)];
    this.subpaths.push({ anchors: this.anchors, closed: false });
    return this.anchors;
  }

  private line(to: Point): void {
    this.append(this.x, this.y, to.x, to.y, to.x, to.y);
    this.control = null;
  }

  private cubic(c1: Point, c2: Point, to: Point): void {
    this.append(c1.x, c1.y, c2.x, c2.y, to.x, to.y);
    this.control = { ...c2, of: 'cubic' };
  }

  private quadratic(control: Point, to: Point): void {
    const towards = (from: number, q: number) => from + ((q - from) * 2) / 3;
    const { x, y } = control;
    this.append(towards(this.x, x), towards(this.y, y), towards(to.x, x), towards(to.y, y), to.x, to.y);
    this.control = { x, y, of: 'quadratic' };
  }

  private arc([rx, ry, turn, large, sweep]: readonly number[], { x, y }: Point): void {
    for (const piece of arcToCubics(this.x, this.y, rx, ry, turn, !!large, !!sweep, x, y))
      this.append(...piece);
    this.control = null;
  }

  private mirrored(of: 'cubic' | 'quadratic'): Point {
    const { x, y, control } = this;
    return control?.of === of ? { x: 2 * x - control.x, y: 2 * y - control.y } : { x, y };
  }

  private append(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void {
    const anchors = this.anchors ?? this.begin();
    const last = anchors[anchors.length - 1];
    last.ox = c1x;
    last.oy = c1y;
    anchors.push(makeAnchor(x, y, c2x, c2y));
    this.x = x;
    this.y = y;
  }
}

function skipSeparators(text: string, from: number): number {
  SEPARATORS.lastIndex = from;
  SEPARATORS.test(text);
  return SEPARATORS.lastIndex;
}
