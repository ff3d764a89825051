/*
 * Builds one warning that names each missing font family once, or returns false if no font is
 * missing.
 */
import type { DocumentView } from '../core/document/document-view';
import { missingFonts } from '../typography/proofing/fonts/font-usage';

export function missingFontsWarning(doc: DocumentView): string | false {
  const families = [...new Set(missingFonts(doc).map(({ family }) => family))];
  return families.length > 0 && `Missing fonts: ${families.join(', ')}. Their text is set in another font.`;
}
