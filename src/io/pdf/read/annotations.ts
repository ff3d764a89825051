import { pointsBounds } from '../../../core/bounds/rects';
import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { PdfContentInterpreter } from './content-interpreter';
import { drawForm } from './forms';
import { PdfGraphicsState } from './graphics-state';
import { ownMatrix, type Work } from './operators';
import { isHidden } from './optional-content';

const HIDDEN = 2;
const NO_VIEW = 32;

/**
 * Draws annotations, such as notes, stamps and form fields, above the page. Each becomes a group named after
 * its type.
 */
export function* renderAnnotations(it: PdfContentInterpreter, page: PdfPage, base: Matrix): Work {
  for (const annotation of page.dict.array('Annots') ?? []) {
    if (!(annotation instanceof PdfDict) || annotation.num('F') & (HIDDEN | NO_VIEW)) continue;
    const subtype = annotation.name('Subtype', '');
    if (subtype === 'Link' || subtype === 'Popup') continue;
    const rect = annotation.numbers('Rect', 4);
    const appearance = appearanceOf(annotation);
    if (!rect || !appearance) continue;
    it.flushText();
    const gs = new PdfGraphicsState(multiplyMatrix(base, placement(appearance, rect)));
    yield* drawForm(it, appearance, gs, page.resources, {
      name: subtype ? `${subtype} annotation` : 'Annotation',
      hidden: isHidden(it, annotation),
      context: { base },
    });
  }
}

/** Returns the appearance of an annotation in its current state. */
function appearanceOf(annotation: PdfDict): PdfStream | null {
  const normal = annotation.dict('AP')?.get('N');
  if (normal instanceof PdfStream) return normal;
  const state = annotation.name('AS');
  const shown = state !== null && normal instanceof PdfDict ? normal.get(state) : null;
  return shown instanceof PdfStream ? shown : null;
}

/** Returns the matrix that fits the bounding box of an appearance into the annotation's rectangle. */
function placement({ dict }: PdfStream, [x0, y0, x1, y1]: readonly number[]): Matrix {
  const [left, bottom, right, top] = dict.numbers('BBox', 4) ?? [0, 0, 1, 1];
  const matrix = ownMatrix(dict);
  const corners = [left, right].flatMap(x => [bottom, top].map(y => applyMatrix(matrix, x, y)));
  const { x, y, w, h } = pointsBounds(corners);
  const sx = w ? Math.abs(x1 - x0) / w : 1;
  const sy = h ? Math.abs(y1 - y0) / h : 1;
  return [sx, 0, 0, sy, Math.min(x0, x1) - x * sx, Math.min(y0, y1) - y * sy];
}
