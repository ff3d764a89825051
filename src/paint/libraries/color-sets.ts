import type { DocumentView } from '../../core/document/document-view';
import type { Paint } from '../../core/document/paint-types';
import { swatchesOf } from '../../engines/paint/swatches';
import { BUILTIN_SWATCH_LIBRARIES } from './built-in-libraries';

/** Solid colors that other colors can be limited to, in lower case. */
export interface ColorSet {
  id: string;
  name: string;
  colors: readonly string[];
}

/** Returns the colors of the document's swatches and of each built-in library. Empty sets are left out. */
export function colorSets(doc: DocumentView): ColorSet[] {
  const own = { id: 'document', name: 'Document Swatches', swatches: swatchesOf(doc) };
  return [own, ...BUILTIN_SWATCH_LIBRARIES]
    .map(({ id, name, swatches }) => ({ id, name, colors: solidColors(swatches) }))
    .filter(({ colors }) => colors.length);
}

function solidColors(swatches: readonly { paint: Paint }[]): string[] {
  return swatches.flatMap(({ paint }) => (paint.type === 'solid' ? paint.color.toLowerCase() : []));
}
