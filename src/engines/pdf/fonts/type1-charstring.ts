import { twoByteNumber } from './cff-data';
import type { GlyphPen, GlyphWork } from './glyph-pen';

/** What the charstring of a glyph can use. */
export interface Type1Context {
  pen: GlyphPen;
  work: GlyphWork;
  subrs: readonly Uint8Array[];
  /** Where the glyph starts. Accents are moved. */
  origin: readonly [x: number, y: number];
  /** Draws the glyph for a code in the standard encoding, moved to (x, y). */
  drawCode(code: number, origin: readonly [x: number, y: number]): void;
}

/** Draws a glyph of a Type 1 font. Ignores hints. */
export function drawType1(charstring: Uint8Array, context: Type1Context): void {
  new Type1Program(context).run(charstring, 1);
  context.pen.close();
}

const MOST_LEVELS = 12;

class Type1Program {
  private readonly context: Type1Context;
  private readonly stack: number[] = [];
  /** The results of procedures outside the font. */
  private readonly results: number[] = [];
  /** The start and the points of two flat curves, which are written as moves. Null outside such curves. */
  private flex: [x: number, y: number][] | null = null;
  private bearing = 0;

  constructor(context: Type1Context) {
    this.context = context;
  }

  /** Returns whether the glyph has ended. */
  run(code: Uint8Array, level: number): boolean {
    if (level > MOST_LEVELS) throw new RangeError('Too deep');
    const { stack, context } = this;
    for (let at = 0; at < code.length; ) {
      context.work.step(stack.length);
      const byte = code[at++];
      if (byte === 255) {
        stack.push((code[at] << 24) | (code[at + 1] << 16) | (code[at + 2] << 8) | code[at + 3]);
        at += 4;
      } else if (byte > 246) stack.push(twoByteNumber(byte, code[at++]));
      else if (byte > 31) stack.push(byte - 139);
      else if (byte === 10) {
        const subroutine = context.subrs[stack.pop() ?? -1];
        if (subroutine && this.run(subroutine, level + 1)) return true;
      } else if (byte === 11) return false;
      else if (byte === 14) return true;
      else if (byte === 12) {
        if (this.escaped(code[at++])) return true;
      } else {
        this.operate(byte);
        stack.length = 0;
      }
    }
    return false;
  }

  private operate(operator: number): void {
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = this.stack;
    const { pen } = this.context;
    switch (operator) {
      case 13:
        // In an accented letter, only the first width counts, which is its own.
        pen.advance ??= b;
        this.begin(a, 0);
        break;
      case 21:
        this.move(a, b);
        break;
      case 22:
        this.move(a, 0);
        break;
      case 4:
        this.move(0, a);
        break;
      case 5:
        pen.line(a, b);
        break;
      case 6:
        pen.line(a, 0);
        break;
      case 7:
        pen.line(0, a);
        break;
      case 8:
        pen.curve(a, b, c, d, e, f);
        break;
      case 30:
        pen.curve(0, a, b, c, d, 0);
        break;
      case 31:
        pen.curve(a, 0, b, c, 0, d);
        break;
      case 9:
        pen.close();
        break;
    }
  }

  private begin(x: number, y: number): void {
    this.bearing = x;
    this.jump(x, y);
  }

  /** Moves to a position in the glyph. */
  private jump(x: number, y: number): void {
    const { pen, origin } = this.context;
    pen.x = origin[0] + x;
    pen.y = origin[1] + y;
  }

  private move(dx: number, dy: number): void {
    const { pen } = this.context;
    if (!this.flex) pen.move(dx, dy);
    else this.flex.push([(pen.x += dx), (pen.y += dy)]);
  }

  /** Executes a two-byte operator. Returns whether the glyph has ended. */
  private escaped(operator: number): boolean {
    const { stack, results, context } = this;
    switch (operator) {
      case 12: {
        const [a = 0, b = 0] = stack.splice(-2);
        stack.push(b ? a / b : 0);
        return false;
      }
      case 16: {
        const procedure = stack.pop() ?? 0;
        const count = Math.max(0, stack.pop() ?? 0);
        this.call(procedure, count ? stack.splice(-count) : []);
        return false;
      }
      case 17:
        stack.push(results.pop() ?? 0);
        return false;
      case 6: {
        const [bearing = 0, dx = 0, dy = 0, base = 0, accent = 0] = stack;
        const [x, y] = context.origin;
        context.pen.close();
        context.drawCode(base, [x, y]);
        context.drawCode(accent, [x + this.bearing - bearing + dx, y + dy]);
        return true;
      }
      case 7:
        context.pen.advance ??= stack[2];
        this.begin(stack[0] ?? 0, stack[1] ?? 0);
        break;
      case 33:
        this.jump(stack[0] ?? 0, stack[1] ?? 0);
        break;
    }
    stack.length = 0;
    return false;
  }

  /**
   * Calls a procedure outside the font. Procedures 0 to 3 have a standard meaning; others return their
   * arguments.
   */
  private call(procedure: number, args: number[]): void {
    const { results, flex } = this;
    const { pen } = this.context;
    if (procedure === 1) this.flex = [[pen.x, pen.y]];
    else if (procedure === 0 && flex) {
      this.flex = null;
      if (flex.length > 7) this.drawFlex(flex);
      const [, x = pen.x, y = pen.y] = args;
      results.push(y, x);
    } else if (procedure === 3) results.push(3);
    else if (procedure !== 2) results.push(...args.reverse());
  }

  /** Draws two flat curves. Ignores the second point, which is only a reference for the others. */
  private drawFlex([start, , ...points]: [x: number, y: number][]): void {
    const { pen } = this.context;
    [pen.x, pen.y] = start;
    for (const [a, b, c] of [points.slice(0, 3), points.slice(3, 6)])
      pen.curve(a[0] - pen.x, a[1] - pen.y, b[0] - a[0], b[1] - a[1], c[0] - b[0], c[1] - b[1]);
  }
}
