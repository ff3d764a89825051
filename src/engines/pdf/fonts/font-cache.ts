import { PdfDict, PdfRef, type PdfResolver, type PdfValue } from '../objects/values';
import { CompositeFont } from './composite-font';
import type { PdfFont } from './pdf-font';
import { SimpleFont } from './simple-font';

/** The fonts that the pages of a document have used, by their objects; null for what is no font. */
export type FontCache = Map<unknown, PdfFont | null>;

/** Reads a font of a page's resources once. What `cmapsNeeded` names has to be loaded before. */
export function pdfFontFor(xref: PdfResolver, value: PdfValue | undefined, cache: FontCache): PdfFont | null {
  const key = value instanceof PdfRef ? `r${value.num}` : value;
  let font = cache.get(key);
  if (font === undefined) {
    font = readFont(xref.fetch(value));
    cache.set(key, font);
  }
  return font;
}

function readFont(dict: PdfValue): PdfFont | null {
  if (!(dict instanceof PdfDict)) return null;
  try {
    return dict.name('Subtype') === 'Type0' ? new CompositeFont(dict) : new SimpleFont(dict);
  } catch {
    return null;
  }
}
