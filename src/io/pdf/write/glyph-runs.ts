import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix } from '../../../core/geometry/types';
import type { GlyphShape } from '../../../type/outlines/glyph-shapes';
import type { TextShapeItem } from '../../../type/outlines/text-outlines';

/** Glyphs of one face and size on one baseline. */
export interface GlyphRun {
  /** From a space where the type has a size of 1, and the run begins at 0, 0, to the document. */
  m: Matrix;
  style: ResolvedStyle;
  glyphs: { shape: GlyphShape; text: string; x: number }[];
}

/** How far a glyph may stand off the baseline, or a size be another, to count as the same. */
const NEAR = 1e-4;

/** Puts glyphs that follow each other on one baseline together. With `text`, white space in it becomes a glyph. */
export function glyphRuns(items: readonly TextShapeItem[], text = ''): GlyphRun[] {
  const runs: GlyphRun[] = [];
  let before = -1;
  for (const { shape, m, style, index, text: shown } of items) {
    let run = runs.at(-1);
    if (run && index > before && /\s/.test(text[index - 1] ?? '')) {
      const last = run.glyphs.at(-1)!;
      run.glyphs.push({ shape: SPACE, text: ' ', x: last.x + last.shape.advance });
    }
    let x = run && hasFace(run, style) ? placeIn(run.m, m) : null;
    if (!run || x === null) {
      runs.push((run = { m, style, glyphs: [] }));
      x = 0;
    }
    run.glyphs.push({ shape: shape!, text: shown, x });
    before = index;
  }
  return runs;
}

const SPACE: GlyphShape = { contours: [], advance: 0.25 };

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
