import type { ResolvedStyle } from '../../../core/document/text-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { servingFace } from './load-fonts';

/** How far an upright glyph leans for every unit of height when it stands in for an italic one. */
export const SYNTHETIC_SLANT = 0.21;

const SYNTHETIC_ITALIC_SHEAR: Readonly<Matrix> = [1, 0, -SYNTHETIC_SLANT, 1, 0, 0];

/** Italics in the upright face, since the italic one of the family lacks these letters. */
export interface LeaningStyle extends ResolvedStyle {
  leans: true;
}

/** Whether italic type is asked of a family whose nearest face is upright, or lacks its letters. */
export function isSyntheticItalic(style: ResolvedStyle): boolean {
  if ('leans' in style) return true;
  const serving = style.fontStyle === 'italic' ? servingFace(style) : null;
  return !!serving && serving.face.style !== 'italic';
}

/**
 * The place of letters, at which they lean where their family has no italic. Browsers have a slant of their own each, and so
 * has every other program: nothing is left to them.
 */
export function leaningPlace(place: Matrix, style: ResolvedStyle): Matrix {
  return isSyntheticItalic(style) ? multiplyMatrix(place, SYNTHETIC_ITALIC_SHEAR) : place;
}

/** In which style letters are asked of their font: those that lean by their place stand upright there. */
export function styleInFont(style: ResolvedStyle): ResolvedStyle['fontStyle'] {
  return isSyntheticItalic(style) ? 'normal' : style.fontStyle;
}
