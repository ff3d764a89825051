import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix } from '../../../core/geometry/types';
import type { GlyphShape } from '../../../core/text/glyph-shapes';
import type { TextShapeItem } from '../../../core/text/text-outlines';

/** Glyphs of one face and size on one baseline. */
export interface GlyphRun {
  /** From a space where the type has a size of 1, and the run begins at 0, 0, to the document. */
  m: Matrix;
  style: ResolvedStyle;
  /** Each with the offset in the text of the first character that it was made for. */
  glyphs: { shape: GlyphShape; text: string; x: number; index: number }[];
}

/** How far a glyph may stand off the baseline, or a size be another, to count as the same. */
const NEAR = 1e-4;

/** Puts glyphs that follow each other on one baseline together. With `text`, white space in it becomes a glyph. */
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
 * A glyph as programs read it. Where letters run from right to left they turn the order of glyphs round, but not that of
 * the letters of one glyph: each gets its own, and the one at the left draws all of them.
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

/** Joiners that are there for the shapes alone, or by mistake: nobody types them who searches for a word. */
const JOINERS = /\u200d/g;
const JOINERS_OF_LATIN = /(?<=\p{Script=Latin}\p{M}*)\u200d/gu;

/** In em. */
const SPACE = 0.25;

/** A blank of the font of another shape. */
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

/** Where on a baseline something stands; null when it has another one, or another size. */
function placeIn([a, b, c, d, x, y]: Matrix, other: Matrix): number | null {
  const size = Math.hypot(c, d);
  const same = [a, b, c, d].every((value, i) => Math.abs(value - other[i]) <= NEAR * size);
  const determinant = a * d - b * c;
  if (!same || !determinant) return null;
  const [dx, dy] = [other[4] - x, other[5] - y];
  const off = (a * dy - b * dx) / determinant;
  return Math.abs(off) <= NEAR ? (d * dx - c * dy) / determinant : null;
}
