import type { ResolvedStyle } from '../../../core/document/text-types';
import type { Matrix } from '../../../core/geometry/types';
import { servingFace } from './load-fonts';

/** How far an upright glyph leans for every unit of height when it stands in for an italic one. */
export const SYNTHETIC_SLANT = 0.21;

/** The slant of letters whose family has no italic. Browsers have each their own, so nothing is left to them. */
export const SYNTHETIC_ITALIC_SHEAR: Readonly<Matrix> = [1, 0, -SYNTHETIC_SLANT, 1, 0, 0];

/** Whether italic type is asked of a family whose nearest face is upright. */
export function isSyntheticItalic(style: ResolvedStyle): boolean {
  const serving = style.fontStyle === 'italic' ? servingFace(style) : null;
  return !!serving && serving.face.style !== 'italic';
}
