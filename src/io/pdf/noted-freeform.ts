import type { FreeformPaint } from '../../core/document/paint-types';
import { invertMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { pdfTextString } from '../../engines/pdf/objects/pdf-syntax';
import { decodeTextString } from '../../engines/pdf/objects/text-strings';
import type { PdfDict } from '../../engines/pdf/objects/values';
import { isPaint } from '../../files/format/check-paints';

/** Files have pictures of freeform gradients. This entry of their pattern lets the importer make gradients of them again. */
const ENTRY = 'TQfreeform';

/** The entry for a gradient whose picture fills a square with sides of 1; `square` leads from there to the gradient's own. */
export function freeformNote({ frame: _, swatchId: __, ...paint }: FreeformPaint, square: Matrix): string {
  const note = JSON.stringify({ ...paint, square }, (key, value) =>
    key === 'swatchId' || key === 'tint' ? undefined : value,
  );
  return `/${ENTRY} ${pdfTextString(note)}`;
}

/** The gradient that a pattern stands for, if it says so; the matrix leads from the pattern to the document. */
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
