import type { ResolvedStyle } from '../../../core/document/text-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { servingFace } from './load-fonts';

/** Horizontal shift per unit of height when an upright glyph replaces a missing italic one. */
export const SYNTHETIC_SLANT = 0.21;

const SYNTHETIC_ITALIC_SHEAR: Readonly<Matrix> = [1, 0, -SYNTHETIC_SLANT, 1, 0, 0];

/** A style whose italics are slanted upright glyphs, since the italic face lacks these letters. */
export interface LeaningStyle extends ResolvedStyle {
  leans: true;
}

/**
 * Whether italic text is slanted upright text, because the family has no italic face or that lacks the
 * letters.
 */
export function isSyntheticItalic(style: ResolvedStyle): boolean {
  if ('leans' in style) return true;
  const serving = style.fontStyle === 'italic' ? servingFace(style) : null;
  return !!serving && serving.face.style !== 'italic';
}

/**
 * Adds the slant of synthetic italics to the matrix of letters. Browsers and other programs would use
 * different angles on their own.
 */
export function leaningPlace(place: Matrix, style: ResolvedStyle): Matrix {
  return isSyntheticItalic(style) ? multiplyMatrix(place, SYNTHETIC_ITALIC_SHEAR) : place;
}

/** Returns the font style to request for letters. Synthetic italics use the upright face. */
export function styleInFont(style: ResolvedStyle): ResolvedStyle['fontStyle'] {
  return isSyntheticItalic(style) ? 'normal' : style.fontStyle;
}
