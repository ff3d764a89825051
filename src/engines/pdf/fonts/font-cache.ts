import { PdfDict, PdfRef, type PdfResolver, type PdfValue } from '../objects/values';
import { CompositeFont } from './composite-font';
import type { PdfFont } from './pdf-font';
import { SimpleFont } from './simple-font';

/** The fonts that a document has used, by their objects; null for invalid ones. */
export type FontCache = Map<unknown, PdfFont | null>;

/**
 * Returns a font from the resources of a page, and caches it. The CMaps from `cmapsNeeded` have to be loaded
 * first.
 */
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
