import { expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { Preferences } from '../../core/document/preferences';
import { pdfColorOptions } from './pdf-output-colors';
import { DEFAULT_PDF_PRESET, type PdfPreset } from './pdf-preset';

it('a file says what its inks look like only if they were converted to another press', () => {
  const doc = drawing();
  doc.transact('Mode', () => doc.updateRoot({ colorMode: 'CMYK' }));
  const describes = (changes: Partial<PdfPreset>) => {
    const { iccCMYK, outputIntent } = pdfColorOptions({ prefs: new Preferences(null) }, doc, {
      ...DEFAULT_PDF_PRESET,
      ...changes,
    });
    return [!!iccCMYK, !!outputIntent];
  };
  expect(describes({})).toEqual([false, false]);
  expect(describes({ colorConversion: 'convert', destination: 'cmyk:newsprint' })).toEqual([true, false]);
  expect(describes({ colorConversion: 'convert', destination: 'cmyk:newsprint', standard: 'x4' })).toEqual([
    false,
    true,
  ]);
});
