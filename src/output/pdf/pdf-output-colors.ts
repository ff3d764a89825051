import {
  documentCmykProfile,
  documentRgbProfile,
  transformOptions,
} from '../../color/management/document-profiles';
import type { DocumentView } from '../../core/document/document-view';
import {
  profileBytes,
  profileDisplayName,
  resolveProfileId,
} from '../../engines/color/profiles/profile-registry';
import { colorTransform, pressConversion } from '../../engines/color/profiles/profile-transforms';
import { printsPlainBlack } from '../../engines/paint/named-inks';
import type { PdfWriterOptions } from '../../io/pdf/write/pdf-writer-options';
import type { App } from '../../shell/app/app';
import { isPdfX, type PdfPreset } from './pdf-preset';
import { splitDestination } from './pdf-presets';

type Host = Pick<App, 'prefs'>;

/** The target color profile of a PDF file. */
export interface PdfOutputProfile {
  kind: 'cmyk' | 'rgb';
  id: string;
}

/**
 * Returns the target profile of a preset: its destination if it converts colors, or else the document's own
 * profile.
 */
export function pdfOutputProfile(
  app: Host,
  doc: DocumentView,
  { colorConversion, destination }: Pick<PdfPreset, 'colorConversion' | 'destination'>,
): PdfOutputProfile {
  const own = { cmyk: documentCmykProfile(app, doc), rgb: documentRgbProfile(app, doc) };
  if (colorConversion !== 'convert') {
    const kind = doc.root.colorMode === 'CMYK' ? 'cmyk' : 'rgb';
    return { kind, id: own[kind] };
  }
  const [kind, profile] = splitDestination(destination);
  if (profile === 'document') return { kind, id: own[kind] };
  return { kind, id: resolveProfileId(profile, kind === 'cmyk' ? 'CMYK' : 'RGB') };
}

/** Returns the CMYK profile of the output intent, or null if the file has none. */
export function pdfIntentProfile(app: Host, doc: DocumentView, preset: PdfPreset): string | null {
  const { standard, outputIntent } = preset;
  if (standard === 'none') return null;
  if (outputIntent !== 'document') return resolveProfileId(outputIntent, 'CMYK');
  const { kind, id } = pdfOutputProfile(app, doc, preset);
  return kind === 'cmyk' ? id : documentCmykProfile(app, doc);
}

/** Returns the color conversion and the embedded profiles for the PDF writer. */
export function pdfColorOptions(app: Host, doc: DocumentView, preset: PdfPreset): PdfWriterOptions {
  const { kind, id } = pdfOutputProfile(app, doc, preset);
  const rgb = documentRgbProfile(app, doc);
  const press = documentCmykProfile(app, doc);
  const fromRgb = rgb === id ? null : colorTransform(rgb, id, transformOptions(app));
  const isCmyk = kind === 'cmyk';
  const conversion: PdfWriterOptions = isCmyk
    ? {
        colorSpace: 'cmyk',
        profile: id,
        cmykTransform: fromRgb,
        cmykNumbers: press === id ? null : pressConversion(press, id, transformOptions(app)),
        plainBlack: printsPlainBlack(doc),
      }
    : { rgbTransform: fromRgb };
  const intent = pdfIntentProfile(app, doc, preset);
  const embeds = preset.profileInclusion === 'include' && preset.standard !== 'x1a';
  return {
    ...conversion,
    outputIntent: intent && { name: profileDisplayName(intent), bytes: profileBytes(intent)!, n: 4 },
    iccRGB: embeds ? embedded(isCmyk ? rgb : id) : null,
    // Printers reseparate inks that have a profile, which turns plain black into four-color black. So a
    // profile is only embedded for colors converted to another press, and never next to an output intent,
    // which has its own.
    iccCMYK: embeds && isCmyk && !intent && id !== press ? embedded(id) : null,
    pdfx: isPdfX(preset) ? (preset.standard as 'x1a' | 'x4') : null,
  };
}

function embedded(id: string): { bytes: Uint8Array } | null {
  const bytes = profileBytes(id);
  return bytes && { bytes };
}
