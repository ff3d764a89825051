/** The outline of a glyph, in absolute coordinates. Every subpath ends with `Z`. */
export type GlyphCommand =
  ['M' | 'L', number, number] | ['C', number, number, number, number, number, number] | ['Z'];

/** Draws an outline in relative steps, like font programs do. */
export class GlyphPen {
  readonly commands: GlyphCommand[] = [];
  x = 0;
  y = 0;
  /** The distance to the next glyph, if the font program states it. */
  advance?: number;
  private isOpen = false;

  /** Closes the current subpath and starts another one. */
  move(dx: number, dy: number): void {
    this.close();
    this.x += dx;
    this.y += dy;
  }

  line(dx: number, dy: number): void {
    this.open();
    this.commands.push(['L', (this.x += dx), (this.y += dy)]);
  }

  /** Each point is relative to the one before. */
  curve(dx1: number, dy1: number, dx2: number, dy2: number, dx3: number, dy3: number): void {
    this.open();
    const [x1, y1] = [this.x + dx1, this.y + dy1];
    const [x2, y2] = [x1 + dx2, y1 + dy2];
    this.commands.push(['C', x1, y1, x2, y2, (this.x = x2 + dx3), (this.y = y2 + dy3)]);
  }

  close(): void {
    if (this.isOpen) this.commands.push(['Z']);
    this.isOpen = false;
  }

  private open(): void {
    if (!this.isOpen) this.commands.push(['M', this.x, this.y]);
    this.isOpen = true;
  }
}

/** Transforms all points with a matrix. */
export function transformGlyph(
  commands: readonly GlyphCommand[],
  [a, b, c, d, e, f]: readonly number[],
): GlyphCommand[] {
  return commands.map(command => {
    const mapped = [...command];
    for (let i = 1; i < command.length; i += 2) {
      const [x, y] = [command[i] as number, command[i + 1] as number];
      mapped[i] = a * x + c * y + e;
      mapped[i + 1] = b * x + d * y + f;
    }
    return mapped as GlyphCommand;
  });
}

/**
 * The maximum nesting of accented letters. Each consists of two other letters, which may be accented as well
 * in damaged fonts.
 */
export const MOST_ACCENTS = 4;

/** The maximum number of steps for a glyph. Real glyphs need fewer, and damaged ones end soon. */
const MOST_STEPS = 200_000;
const MOST_NUMBERS = 1000;

/** Counts the steps for drawing a glyph, whose parts may use each other many times. */
export class GlyphWork {
  private steps = 0;

  /** `numbers` is the size of the stack, since an operator may process all of it. */
  step(numbers = 0): void {
    if (++this.steps > MOST_STEPS || numbers > MOST_NUMBERS)
      throw new RangeError('This glyph takes too long.');
  }
}
