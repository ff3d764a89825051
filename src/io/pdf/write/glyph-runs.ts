import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix } from '../../../core/geometry/types';
import type { GlyphShape } from '../../../core/text/glyph-shapes';
import type { TextShapeItem } from '../../../core/text/text-outlines';

/** Glyphs of one face and size on one baseline. */
export interface GlyphRun {
  /** Maps a space with a type size of 1, in which the run starts at the origin, to the document. */
  m: Matrix;
  style: ResolvedStyle;
  /** `index` is the offset in the text of the first character that a glyph stands for. */
  glyphs: { shape: GlyphShape; text: string; x: number; index: number }[];
}

/** How far baselines and sizes may differ within a run. */
const NEAR = 1e-4;

/** Groups successive glyphs on the same baseline. White space in `text` becomes glyphs, too. */
export function glyphRuns(items: readonly TextShapeItem[], text = ''): GlyphRun[] {
  const runs: GlyphRun[] = [];
  let before = 0;
  for (const item of items) {
    const { m, style, index } = item;
    let run = runs.at(-1);
    const passed = text.slice(Math.min(index, before) + 1, Math.max(index, before));
    if (run && /\s/.test(passed)) {
      const last = run.glyphs.at(-1)!;
      const shape = blankBeside(last.shape, SPACE);
      run.glyphs.push({ shape, text: ' ', x: last.x + last.shape.advance, index });
    }
    let x = run && hasFace(run, style) ? placeIn(run.m, m) : null;
    if (!run || x === null) {
      runs.push((run = { m, style, glyphs: [] }));
      x = 0;
    }
    run.glyphs.push(...readableGlyphs(item, x));
    before = index;
  }
  return runs;
}

/**
 * Returns a glyph in the form that PDF readers need. In right-to-left text, they reverse the order of glyphs
 * but not the letters within one, so each letter gets a glyph. The leftmost one draws the whole shape.
 */
function readableGlyphs({ shape, text, rtl, index }: TextShapeItem, x: number): GlyphRun['glyphs'] {
  const readable = text.replace(rtl ? JOINERS : JOINERS_OF_LATIN, '');
  const letters = rtl ? Array.from(readable).reverse() : [readable];
  if (letters.length < 2) return [{ shape: shape!, text: letters[0] ?? '', x, index }];
  const advance = shape!.advance / letters.length;
  return letters.map((letter, i) => ({
    shape: i ? blankBeside(shape!, advance) : { ...shape!, advance },
    text: letter,
    x: x + i * advance,
    index,
  }));
}

/** These joiners only affect shapes or are there by mistake. Nobody types them to search for a word. */
const JOINERS = /\u200d/g;
const JOINERS_OF_LATIN = /(?<=\p{Script=Latin}\p{M}*)\u200d/gu;

/** The width of a space, in em. */
const SPACE = 0.25;

/** Returns a blank glyph in the font of another shape. */
function blankBeside({ source }: GlyphShape, advance: number): GlyphShape {
  return { contours: [], advance, source: source && { ...source, glyphs: [] } };
}

function hasFace({ style }: GlyphRun, other: ResolvedStyle): boolean {
  return (
    style === other ||
    (style.fontFamily === other.fontFamily &&
      style.fontWeight === other.fontWeight &&
      style.fontStyle === other.fontStyle)
  );
}

/** Returns where a glyph is on the baseline of another; null if their baselines or sizes differ. */
function placeIn([a, b, c, d, x, y]: Matrix, other: Matrix): number | null {
  const size = Math.hypot(c, d);
  const same = [a, b, c, d].every((value, i) => Math.abs(value - other[i]) <= NEAR * size);
  const determinant = a * d - b * c;
  if (!same || !determinant) return null;
  const [dx, dy] = [other[4] - x, other[5] - y];
  const off = (a * dy - b * dx) / determinant;
  return Math.abs(off) <= NEAR ? (d * dx - c * dy) / determinant : null;
}
