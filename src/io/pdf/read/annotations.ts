import { pointsBounds, transformRectBounds } from '../../../core/bounds/rects';
import { applyMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';
import { textBytes } from '../../../engines/pdf/objects/lexer';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import { formatPdfNumber } from '../../../engines/pdf/objects/pdf-syntax';
import { decodeTextString } from '../../../engines/pdf/objects/text-strings';
import { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import type { PlacedLink } from '../../import-tree/link-objects';
import type { PdfContentInterpreter } from './content-interpreter';
import { fieldAppearance } from './form-fields';
import { drawForm } from './forms';
import { PdfGraphicsState } from './graphics-state';
import { ownMatrix, type Work } from './operators';
import { isHidden } from './optional-content';

const HIDDEN = 2;
const NO_VIEW = 32;

/** Draws notes, stamps and form fields above the page, each as a group that is named by its words, or else after its kind. */
export function* renderAnnotations(it: PdfContentInterpreter, page: PdfPage, base: Matrix): Work {
  for (const annotation of page.dict.array('Annots') ?? []) {
    if (!(annotation instanceof PdfDict) || annotation.num('F') & (HIDDEN | NO_VIEW)) continue;
    const subtype = annotation.name('Subtype', '');
    if (subtype === 'Link' || subtype === 'Popup') continue;
    const rect = annotation.numbers('Rect', 4);
    if (!rect) continue;
    const given = appearanceOf(annotation);
    const isBare = !given && subtype === 'Widget' && !annotation.has('AP');
    const words = subtype === 'Widget' ? '' : wordsOf(annotation);
    const isBareNote = words && subtype === 'Text' && !annotation.has('AP');
    const own = isBareNote ? noteSign(it, rect) : given;
    const appearance = isBare ? yield* fieldAppearance(it, annotation, rect) : own;
    if (!appearance) continue;
    it.flushText();
    const gs = new PdfGraphicsState(multiplyMatrix(base, placement(appearance, rect)));
    const name = words || (subtype ? `${subtype} annotation` : 'Annotation');
    yield* drawForm(it, appearance, gs, page.resources, {
      name,
      hidden: isHidden(it, annotation),
      context: { base },
    });
  }
}

/** The links of a page to other places, where they lie in the document. */
export function linksOf(page: PdfPage, base: Matrix): PlacedLink[] {
  return (page.dict.array('Annots') ?? []).flatMap(annotation => {
    if (!(annotation instanceof PdfDict) || annotation.name('Subtype') !== 'Link') return [];
    const rect = annotation.numbers('Rect', 4);
    const address = annotation.dict('A')?.get('URI');
    const url = typeof address === 'string' ? decodeTextString(address) : '';
    if (!rect || !/^(?:https?|mailto):/i.test(url)) return [];
    const [x0, y0, x1, y1] = rect;
    return [{ area: transformRectBounds({ x: x0, y: y0, w: x1 - x0, h: y1 - y0 }, base), url }];
  });
}

/** What somebody has remarked, on one line. */
const wordsOf = (annotation: PdfDict): string =>
  decodeTextString(annotation.get('Contents')).replace(/\s+/g, ' ').trim();

/** The sign that viewers draw for a note whose file leaves that to them. */
function noteSign({ doc }: PdfContentInterpreter, [x0, y0, x1, y1]: readonly number[]): PdfStream {
  const [w, h] = [Math.abs(x1 - x0), Math.abs(y1 - y0)].map(formatPdfNumber);
  const dict = new PdfDict(doc);
  dict.set('BBox', [0, 0, Math.abs(x1 - x0), Math.abs(y1 - y0)]);
  return new PdfStream(dict, textBytes(`1 0.85 0.3 rg 0 0 ${w} ${h} re f`));
}

/** What an annotation looks like in its present state. */
function appearanceOf(annotation: PdfDict): PdfStream | null {
  const normal = annotation.dict('AP')?.get('N');
  if (normal instanceof PdfStream) return normal;
  const state = annotation.name('AS');
  const shown = state !== null && normal instanceof PdfDict ? normal.get(state) : null;
  return shown instanceof PdfStream ? shown : null;
}

/** Fits the box of an appearance into the place of its annotation. */
function placement({ dict }: PdfStream, [x0, y0, x1, y1]: readonly number[]): Matrix {
  const [left, bottom, right, top] = dict.numbers('BBox', 4) ?? [0, 0, 1, 1];
  const matrix = ownMatrix(dict);
  const corners = [left, right].flatMap(x => [bottom, top].map(y => applyMatrix(matrix, x, y)));
  const { x, y, w, h } = pointsBounds(corners);
  const sx = w ? Math.abs(x1 - x0) / w : 1;
  const sy = h ? Math.abs(y1 - y0) / h : 1;
  return [sx, 0, 0, sy, Math.min(x0, x1) - x * sx, Math.min(y0, y1) - y * sy];
}
