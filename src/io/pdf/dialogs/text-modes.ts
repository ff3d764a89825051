/*
 * Holds what the dialogs for opening and placing a PDF share: the text choices, their help and the
 * preferences with their defaults.
 */
import { declarePreferences } from '../../../core/document/preferences';
import type { PdfTextMode } from '../read/import-pages';

/**
 * Merges both keys into the preference types, so that the dialogs' reads and writes are
 * type-checked.
 */
declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    'interop.pdfOpen': { textMode: PdfTextMode };
    'interop.pdfPlace': { crop: string; textMode: PdfTextMode };
  }
}

// Runs when this module is first imported, so the defaults are declared before either dialog reads
// them.
declarePreferences({
  'interop.pdfOpen': { textMode: 'auto' },
  'interop.pdfPlace': { crop: 'bounding', textMode: 'auto' },
});

/** The choices for importing text. */
export const TEXT_MODES: readonly { value: PdfTextMode; label: string }[] = [
  { value: 'auto', label: 'Editable where the font is available' },
  { value: 'outlines', label: 'Convert all text to outlines' },
  { value: 'text', label: 'Keep all text editable' },
];

/** Explains how to keep text editable, since outlined text looks like text. */
export const TEXT_HELP =
  'Text in fonts this app does not have is converted to outlines. ' +
  'To change its words, choose Keep all text editable: other fonts then take their place.';
