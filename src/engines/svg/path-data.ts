import { cubicControl } from '../../core/geometry/cubic';
import { makeAnchor } from '../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';
import { arcToCubics } from './arc-to-cubics';
import { NumberScanner } from './number-scanner';

/** How many numbers each path command takes at a time. */
const NUMBER_COUNTS: Readonly<Record<string, number>> = {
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

/**
 * Parses path data up to the first error. Leaves out subpaths that consist of a single move. Maps contain
 * millions of numbers, so no strings or arrays are created for them.
 */
export function parsePathData(text: string): Subpath[] {
  const scanner = new NumberScanner(text);
  const pen = new PathPen();
  const numbers = [0, 0, 0, 0, 0, 0, 0];
  let command = '';
  let count = 0;
  let isRelative = false;
  let filled = 0;
  for (;;) {
    const letter = scanner.letter();
    if (letter) {
      const next = letter.toLowerCase();
      // Path data must start with a move.
      if (!(next in NUMBER_COUNTS) || (!command && next !== 'm')) break;
      command = next;
      isRelative = letter === command;
      count = NUMBER_COUNTS[command];
      filled = 0;
      if (!count) pen.close();
      continue;
    }
    const isFlag = command === 'a' && (filled === 3 || filled === 4);
    if (!count || !(isFlag ? scanner.flag() : scanner.number())) break;
    numbers[filled++] = scanner.value;
    if (filled < count) continue;
    pen.draw(command, numbers, isRelative);
    filled = 0;
    // Further coordinate pairs after a move are lines.
    if (command === 'm') command = 'l';
  }
  return pen.subpaths.filter(({ anchors, closed }) => anchors.length > 1 || closed);
}

/** Executes path commands. */
class PathPen {
  readonly subpaths: Subpath[] = [];
  private x = 0;
  private y = 0;
  private start: Point = { x: 0, y: 0 };
  private anchors: Anchor[] | null = null;
  /** The last control point, which a following `s` or `t` mirrors, and the type of its curve. */
  private control: (Point & { of: 'cubic' | 'quadratic' }) | null = null;

  /** Executes a command. Ignores numbers beyond those that it takes. */
  draw(command: string, numbers: readonly number[], isRelative: boolean): void {
    const dx = isRelative ? this.x : 0;
    const dy = isRelative ? this.y : 0;
    switch (command) {
      case 'm':
        this.move(numbers[0] + dx, numbers[1] + dy);
        break;
      case 'l':
        this.line(numbers[0] + dx, numbers[1] + dy);
        break;
      case 'h':
        this.line(numbers[0] + dx, this.y);
        break;
      case 'v':
        this.line(this.x, numbers[0] + dy);
        break;
      case 'c':
        this.cubic(
          numbers[0] + dx,
          numbers[1] + dy,
          numbers[2] + dx,
          numbers[3] + dy,
          numbers[4] + dx,
          numbers[5] + dy,
        );
        break;
      case 's': {
        const { x, y } = this.mirrored('cubic');
        this.cubic(x, y, numbers[0] + dx, numbers[1] + dy, numbers[2] + dx, numbers[3] + dy);
        break;
      }
      case 'q':
        this.quadratic(numbers[0] + dx, numbers[1] + dy, numbers[2] + dx, numbers[3] + dy);
        break;
      case 't': {
        const { x, y } = this.mirrored('quadratic');
        this.quadratic(x, y, numbers[0] + dx, numbers[1] + dy);
        break;
      }
      default:
        this.arc(numbers, numbers[5] + dx, numbers[6] + dy);
    }
  }

  close(): void {
    const { anchors } = this;
    this.control = null;
    if (!anchors) return;
    const [first, last] = [anchors[0], anchors[anchors.length - 1]];
    if (anchors.length > 2 && Math.abs(first.x - last.x) <= 1e-6 && Math.abs(first.y - last.y) <= 1e-6) {
      // The last anchor equals the first one, so both are merged, unless the path is a single curve or a dot.
      anchors.pop();
      first.ix = last.ix;
      first.iy = last.iy;
    }
    this.subpaths[this.subpaths.length - 1].closed = true;
    this.anchors = null;
    this.x = this.start.x;
    this.y = this.start.y;
  }

  private move(x: number, y: number): void {
    this.x = x;
    this.y = y;
    this.start = { x, y };
    this.control = null;
    this.begin();
  }

  private begin(): Anchor[] {
    this.anchors = [makeAnchor(this.x, this.y)];
    this.subpaths.push({ anchors: this.anchors, closed: false });
    return this.anchors;
  }

  private line(x: number, y: number): void {
    this.append(this.x, this.y, x, y, x, y);
    this.control = null;
  }

  private cubic(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void {
    this.append(c1x, c1y, c2x, c2y, x, y);
    this.control = { x: c2x, y: c2y, of: 'cubic' };
  }

  private quadratic(qx: number, qy: number, x: number, y: number): void {
    const [c1x, c1y] = [cubicControl(this.x, qx), cubicControl(this.y, qy)];
    this.append(c1x, c1y, cubicControl(x, qx), cubicControl(y, qy), x, y);
    this.control = { x: qx, y: qy, of: 'quadratic' };
  }

  private arc([rx, ry, turn, large, sweep]: readonly number[], x: number, y: number): void {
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
