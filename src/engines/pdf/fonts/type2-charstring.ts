import { twoByteNumber } from './cff-data';
import type { GlyphPen, GlyphWork } from './glyph-pen';

/** What the charstring of a glyph can use. */
export interface Type2Context {
  pen: GlyphPen;
  work: GlyphWork;
  /** The subroutines of all fonts in the file, and those of this font. */
  globals: readonly Uint8Array[];
  locals: readonly Uint8Array[];
  /** Draws the glyph for a code in the standard encoding, moved by (dx, dy). */
  drawCode(code: number, dx: number, dy: number): void;
}

/** Draws a glyph of a CFF font. Ignores hints. */
export function drawType2(charstring: Uint8Array, context: Type2Context): void {
  new Type2Program(context).run(charstring, 1);
  context.pen.close();
}

const MOST_LEVELS = 12;

class Type2Program {
  private readonly context: Type2Context;
  private stack: number[] = [];
  private readonly storage: number[] = [];
  private hints = 0;
  /**
   * Whether the width may still precede the operands, as it does for the first operator that clears the
   * stack.
   */
  private mayHaveWidth = true;

  constructor(context: Type2Context) {
    this.context = context;
  }

  /** Returns whether the glyph has ended. */
  run(code: Uint8Array, level: number): boolean {
    if (level > MOST_LEVELS) throw new RangeError('Subr depth');
    const { stack, context } = this;
    for (let at = 0; at < code.length; ) {
      context.work.step(stack.length);
      const byte = code[at++];
      if (byte > 246 && byte < 255) stack.push(twoByteNumber(byte, code[at++]));
      else if (byte === 255) {
        const whole = (code[at] << 24) | (code[at + 1] << 16) | (code[at + 2] << 8) | code[at + 3];
        stack.push(whole / 65_536);
        at += 4;
      } else if (byte > 31) stack.push(byte - 139);
      else if (byte === 28) {
        stack.push(((code[at] << 24) | (code[at + 1] << 16)) >> 16);
        at += 2;
      } else if (byte === 10 || byte === 29) {
        const subroutines = byte === 10 ? context.locals : context.globals;
        const subroutine = subroutines[stack.pop()! + biasOf(subroutines)];
        if (subroutine && this.run(subroutine, level + 1)) return true;
      } else if (byte === 11) return false;
      else if (byte === 14) {
        this.end();
        return true;
      } else if (byte === 12) this.escaped(code[at++]);
      else {
        this.operate(byte);
        if (byte === 19 || byte === 20) at += (this.hints + 7) >> 3;
        stack.length = 0;
      }
    }
    return false;
  }

  private dropWidth(hasWidth: boolean): void {
    if (this.mayHaveWidth && hasWidth) this.stack.shift();
    this.mayHaveWidth = false;
  }

  private operate(operator: number): void {
    const { stack } = this;
    const { pen } = this.context;
    switch (operator) {
      // Hints, and the masks that follow them.
      case 1:
      case 3:
      case 18:
      case 19:
      case 20:
      case 23:
        this.dropWidth(stack.length % 2 === 1);
        this.hints += stack.length >> 1;
        return;
      case 21:
        this.dropWidth(stack.length > 2);
        pen.move(this.number(0), this.number(1));
        break;
      case 22:
        this.dropWidth(stack.length > 1);
        pen.move(this.number(0), 0);
        break;
      case 4:
        this.dropWidth(stack.length > 1);
        pen.move(0, this.number(0));
        break;
      case 5:
        this.lines(0, stack.length);
        return;
      case 6:
      case 7:
        for (let i = 0; i < stack.length; i++) {
          if ((i % 2 === 0) === (operator === 6)) pen.line(stack[i], 0);
          else pen.line(0, stack[i]);
        }
        return;
      case 8:
        this.curves(0, stack.length);
        return;
      case 24:
        this.curves(0, stack.length - 2);
        this.lines(stack.length - 2, stack.length);
        return;
      case 25:
        this.lines(0, stack.length - 6);
        this.curves(stack.length - 6, stack.length);
        return;
      case 26:
      case 27:
        this.flatCurves(operator === 27);
        break;
      case 30:
      case 31:
        this.turningCurves(operator === 31);
        break;
    }
  }

  private number(index: number): number {
    return this.stack[index] ?? 0;
  }

  private lines(from: number, to: number): void {
    for (let i = Math.max(0, from); i + 2 <= to; i += 2)
      this.context.pen.line(this.stack[i], this.stack[i + 1]);
  }

  private curves(from: number, to: number): void {
    const { stack } = this;
    for (let i = Math.max(0, from); i + 6 <= to; i += 6)
      this.context.pen.curve(stack[i], stack[i + 1], stack[i + 2], stack[i + 3], stack[i + 4], stack[i + 5]);
  }

  /**
   * Draws curves that start and end in the same direction, across or upright. Only the first may start at an
   * angle.
   */
  private flatCurves(isAcross: boolean): void {
    const { stack } = this;
    let lean = stack.length % 2 ? stack.shift()! : 0;
    for (let i = 0; i + 4 <= stack.length; i += 4) {
      const [a, b, c, d] = stack.slice(i, i + 4);
      if (isAcross) this.context.pen.curve(a, lean, b, c, d, 0);
      else this.context.pen.curve(lean, a, b, c, 0, d);
      lean = 0;
    }
  }

  /** Draws curves that alternate between across and upright. Only the last may end at an angle. */
  private turningCurves(beginsAcross: boolean): void {
    const { stack } = this;
    let isAcross = beginsAcross;
    for (let i = 0; i + 4 <= stack.length; i += 4) {
      const [a, b, c, d] = stack.slice(i, i + 4);
      const lean = stack.length - i === 5 ? stack[i + 4] : 0;
      if (isAcross) this.context.pen.curve(a, 0, b, c, lean, d);
      else this.context.pen.curve(0, a, b, c, d, lean);
      isAcross = !isAcross;
    }
  }

  private end(): void {
    const { stack } = this;
    this.dropWidth(stack.length === 1 || stack.length === 5);
    if (stack.length < 4) return;
    const [dx, dy, base, accent] = stack;
    this.context.drawCode(base, 0, 0);
    this.context.drawCode(accent, dx, dy);
  }

  /** Executes a two-byte operator. Flat curves clear the stack, arithmetic leaves its result on it. */
  private escaped(operator: number): void {
    const { stack } = this;
    const ofOne = OF_ONE[operator];
    const ofTwo = OF_TWO[operator];
    if (ofOne) stack.push(ofOne(stack.pop() ?? 0));
    else if (ofTwo) {
      const b = stack.pop() ?? 0;
      stack.push(ofTwo(stack.pop() ?? 0, b));
    } else if (!this.rearrange(operator)) {
      this.flex(operator);
      stack.length = 0;
    }
  }

  /** Stores, copies or moves numbers on the stack. Returns false for other operators. */
  private rearrange(operator: number): boolean {
    const { stack, storage } = this;
    switch (operator) {
      case 18:
        stack.pop();
        return true;
      case 20: {
        const place = stack.pop() ?? 0;
        storage[place & 255] = stack.pop() ?? 0;
        return true;
      }
      case 21:
        stack.push(storage[(stack.pop() ?? 0) & 255] ?? 0);
        return true;
      case 22: {
        const [a = 0, b = 0, c = 0, d = 0] = stack.splice(-4);
        stack.push(c <= d ? a : b);
        return true;
      }
      case 23:
        stack.push(Math.random());
        return true;
      case 27:
        stack.push(stack.at(-1) ?? 0);
        return true;
      case 28:
        stack.push(...stack.splice(-2).reverse());
        return true;
      case 29: {
        const place = stack.pop() ?? 0;
        stack.push(stack.at(-1 - Math.max(0, place)) ?? 0);
        return true;
      }
      case 30: {
        const by = stack.pop() ?? 0;
        const count = stack.pop() ?? 0;
        if (count < 1 || count > stack.length) return true;
        const rolled = stack.splice(-count);
        const from = (((-by % count) + count) % count) | 0;
        stack.push(...rolled.slice(from), ...rolled.slice(0, from));
        return true;
      }
    }
    return false;
  }

  /** Draws two flat curves. */
  private flex(operator: number): void {
    const { pen } = this.context;
    const [a, b, c, d, e, f, g, h, i, j, last] = Array.from({ length: 11 }, (_, k) => this.number(k));
    switch (operator) {
      case 34:
        pen.curve(a, 0, b, c, d, 0);
        pen.curve(e, 0, f, -c, g, 0);
        return;
      case 35:
        this.curves(0, 12);
        return;
      case 36:
        pen.curve(a, b, c, d, e, 0);
        pen.curve(f, 0, g, h, i, -(b + d + h));
        return;
      case 37: {
        const [dx, dy] = [a + c + e + g + i, b + d + f + h + j];
        pen.curve(a, b, c, d, e, f);
        if (Math.abs(dx) > Math.abs(dy)) pen.curve(g, h, i, j, last, -dy);
        else pen.curve(g, h, i, j, -dx, last);
      }
    }
  }
}

/** Arithmetic with one and two numbers, by the second byte of the operator. */
const OF_ONE: Readonly<Record<number, (a: number) => number>> = {
  5: a => (a ? 0 : 1),
  9: Math.abs,
  14: a => -a,
  26: a => Math.sqrt(Math.max(0, a)),
};

const OF_TWO: Readonly<Record<number, (a: number, b: number) => number>> = {
  3: (a, b) => (a && b ? 1 : 0),
  4: (a, b) => (a || b ? 1 : 0),
  10: (a, b) => a + b,
  11: (a, b) => a - b,
  12: (a, b) => (b ? a / b : 0),
  15: (a, b) => (a === b ? 1 : 0),
  24: (a, b) => a * b,
};

/**
 * Returns the offset of subroutine numbers. They start below zero, so that fonts with few subroutines have
 * short numbers.
 */
const biasOf = ({ length }: readonly unknown[]): number =>
  length < 1240 ? 107 : length < 33_900 ? 1131 : 32_768;
