/*
 * Searches the fonts of a page, then those of the forms nested in it, and stops at the first
 * embedded font without an exact match among the given families.
 */
import { pdfFontFor } from '../../../engines/pdf/fonts/font-cache';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import { PdfDict, PdfStream } from '../../../engines/pdf/objects/values';
import { fontFamilyMatcher } from './font-families';

/** The maximum depth to which nested forms are searched. */
const DEEPEST = 4;

/** Whether a page embeds fonts that aren't available here, so that its text would become outlines. */
export function hasMissingFonts({ doc, resources }: PdfPage, families: readonly string[]): boolean {
  const matcher = fontFamilyMatcher(families);
  const seen = new Set<PdfDict>();
  const isMissing = (value: Parameters<typeof pdfFontFor>[1]): boolean => {
    const font = pdfFontFor(doc, value, new Map());
    const isEmbedded = ['FontFile', 'FontFile2', 'FontFile3'].some(key => font?.descriptor?.has(key));
    return !!font && isEmbedded && matcher.exact(font.info, font.baseFont) === null;
  };
  const look = (dict: PdfDict, depth: number): boolean => {
    // The page itself has depth 0. The limit and the set of visited dictionaries keep forms that
    // refer to each other from being searched endlessly.
    if (depth > DEEPEST || seen.has(dict)) return false;
    seen.add(dict);
    if ([...(dict.dict('Font')?.map.values() ?? [])].some(isMissing)) return true;
    return [...(dict.dict('XObject')?.map.values() ?? [])].some(value => {
      const form = doc.fetch(value);
      // A form without resources of its own adds no fonts to check.
      const own = form instanceof PdfStream ? form.dict.get('Resources') : null;
      return own instanceof PdfDict && look(own, depth + 1);
    });
  };
  try {
    return look(resources, 0);
  } catch {
    // An error during the search counts as no missing fonts.
    return false;
  }
}
