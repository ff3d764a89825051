import { spotCmykDefinitions, spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { Sides } from '../../core/document/node';
import type { PdfSecurity } from '../../engines/pdf/objects/encryption';
import { normalizeBleed } from '../../files/format/bleed';
import type { PdfWriterOptions } from '../../io/pdf/write/pdf-writer-options';
import type { App } from '../../shell/app/app';
import { flattenerPreset } from '../flatten/flattener-presets';
import { knockingOutView } from '../print/document-views';
import { pdfColorOptions } from './pdf-output-colors';
import { normalizePdfPreset, type PdfPreset, pdfSecurityOn, pdfVersionFor } from './pdf-preset';
import { plateViews } from './plate-views';

/** Chosen values of a PDF preset, and the title of the file. */
export type PdfJobValues = Partial<PdfPreset> & { title?: string };

/** Converts a PDF preset to writer options for a document. */
export function pdfWriterOptions(
  app: Pick<App, 'prefs'>,
  doc: DocumentView,
  values: PdfJobValues,
): PdfWriterOptions {
  const preset = normalizePdfPreset(values);
  const { marks, markType, markWeight, markOffset, overprint } = preset;
  const { balance, lineArtPpi } = flattenerPreset(app, preset.flattener);
  const label = `${values.title || doc.name || ''}  ${new Date().toLocaleString()}`;
  return {
    marks,
    markType,
    markWeight,
    markOffset,
    overprint,
    version: pdfVersionFor(preset),
    compress: preset.compressArt,
    layers: preset.layers && preset.compat >= '1.5',
    thumbnails: preset.thumbnails,
    images: {
      downsample: preset.downsample,
      ppi: preset.downsamplePpi,
      above: preset.downsampleAbove,
      compression: preset.imageCompression,
      quality: preset.jpegQuality,
    },
    pageInfo: () => label,
    ...pdfInkOptions(app, doc, preset),
    flatten: preset.flatten ? { balance, ppi: lineArtPpi } : null,
    security: pdfSecurityOn(preset) ? securityOf(preset) : undefined,
  };
}

/** Returns how a file writes the colors of a document: their conversion, profiles, spot inks and plates. */
export function pdfInkOptions(
  app: Pick<App, 'prefs'>,
  doc: DocumentView,
  preset: PdfPreset,
): PdfWriterOptions {
  const { overprint, spotsToProcess } = preset;
  return {
    ...pdfColorOptions(app, doc, preset),
    spots: spotsToProcess ? undefined : new Map(spotInks(doc).map(ink => [ink.id, ink])),
    spotEquivalents: spotCmykDefinitions(doc),
    plates: (view, press) =>
      plateViews(app, overprint === 'discard' ? knockingOutView(view) : view, press, !spotsToProcess),
  };
}

/** Returns the bleed: the document's if `useDocBleed` is set, or else the preset's. */
export function pdfBleed(doc: DocumentView, { useDocBleed, bleed }: PdfJobValues): Sides {
  return normalizeBleed((useDocBleed === true && doc.root.bleed) || bleed);
}

function securityOf(preset: PdfPreset): PdfSecurity {
  const { requireOpen, openPassword, restrict, permissionsPassword } = preset;
  const { printing, changes, copy, accessibility } = preset;
  return {
    userPassword: requireOpen ? openPassword : '',
    // Without an owner password, the open password or an empty one would lift the restrictions.
    ownerPassword: (restrict && permissionsPassword) || randomOwnerPassword(),
    permissions: restrict ? { printing, changes, copy, accessibility } : undefined,
  };
}

/** Returns a random password that is never shown. */
function randomOwnerPassword(): string {
  const values = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(values, value => (value % 64).toString(36)).join('');
}
