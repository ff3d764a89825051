import type { FreeformPaint } from '../../core/document/paint-types';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { pdfTextString } from '../../engines/pdf/objects/pdf-syntax';
import { decodeTextString } from '../../engines/pdf/objects/text-strings';
import type { PdfDict } from '../../engines/pdf/objects/values';
import { isPaint } from '../../files/format/check-paints';

/**
 * PDF files contain freeform gradients as pictures. This entry in their pattern lets the importer restore the
 * gradient.
 */
const ENTRY = 'TQfreeform';

/**
 * Returns the pattern entry for a gradient. `square` maps the unit square, which the picture fills, to the
 * gradient's space.
 */
export function freeformNote({ frame: _, swatchId: __, ...paint }: FreeformPaint, square: Matrix): string {
  const note = JSON.stringify({ ...paint, square }, (key, value) =>
    key === 'swatchId' || key === 'tint' ? undefined : value,
  );
  return `/${ENTRY} ${pdfTextString(note)}`;
}

/**
 * Returns the gradient that a pattern contains as a note, or null. `matrix` maps the pattern to the document.
 */
export function notedFreeform(pattern: PdfDict, matrix: Matrix): FreeformPaint | null {
  if (!pattern.has(ENTRY)) return null;
  try {
    const { square, ...paint } = JSON.parse(decodeTextString(pattern.get(ENTRY)));
    const noted: FreeformPaint = { ...paint, frame: multiplyMatrix(matrix, invertMatrix(square)) };
    return noted.type === 'freeform' && isPaint(noted) ? noted : null;
  } catch {
    return null;
  }
}
