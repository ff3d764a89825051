import { lerp } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Cmyk, ColorFields } from '../../core/document/paint-types';

const BLACK_INK: Cmyk = Object.freeze({ c: 0, m: 0, y: 0, k: 100 });
const NO_INK: Cmyk = Object.freeze({ c: 0, m: 0, y: 0, k: 0 });

/** Returns the inks of a color if they are known without a conversion. Plain black and white always are. */
export const inksOf = (color: ColorFields): Cmyk | undefined =>
  namedInks(color, true) ?? (color.color === '#ffffff' ? NO_INK : undefined);

export const inksBetween = (a: Cmyk, b: Cmyk, t: number): Cmyk => ({
  c: lerp(a.c, b.c, t),
  m: lerp(a.m, b.m, t),
  y: lerp(a.y, b.y, t),
  k: lerp(a.k, b.k, t),
});

/**
 * Whether plain black is printed with black ink alone. This applies to CMYK documents, since small text in
 * four inks would show the slightest misregistration. For a richer black, users specify its inks.
 */
export function printsPlainBlack({ root }: Pick<DocumentView, 'root'>): boolean {
  return root.colorMode === 'CMYK';
}

/** Returns the inks with which a color is printed unchanged, or undefined if it has to be converted. */
export function namedInks(
  { color, cmyk }: Pick<ColorFields, 'color' | 'cmyk'>,
  plainBlack: boolean | undefined,
): Cmyk | undefined {
  return cmyk ?? (plainBlack && color === '#000000' ? BLACK_INK : undefined);
}
