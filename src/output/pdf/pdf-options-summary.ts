import { profileById, profileDisplayName } from '../../color/profiles/profile-registry';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { App } from '../../shell/app/app';
import { settingsGroup, settingsSummary, settingsWarnings } from '../settings/settings-form';
import { pdfBleed } from './pdf-job';
import { pdfIntentProfile, pdfOutputProfile } from './pdf-output-colors';
import type { PdfPreset } from './pdf-preset';
import { type PdfWarningContext, pdfPresetWarnings } from './pdf-preset-warnings';
import { pdfPresetSummary } from './pdf-presets';

/** What a preset comes to, for the active document where there is one. */
export function pdfOptionsSummary(app: App, preset: PdfPreset): HTMLElement[] {
  const doc = app.editor?.doc;
  const rows = pdfPresetSummary(preset, doc && profileNames(app, doc, preset));
  const context: PdfWarningContext = {
    ...(doc && documentContext(app, doc, preset)),
    hasTextOutlines: !!app.textShapes,
  };
  return [
    settingsGroup('Options', settingsSummary(rows)),
    settingsGroup('Warnings', settingsWarnings(pdfPresetWarnings(preset, context))),
  ];
}

function profileNames(
  app: App,
  doc: DocumentView,
  preset: PdfPreset,
): { destination: string; outputIntent?: string } {
  const intent = pdfIntentProfile(app, doc, preset);
  return {
    destination: profileDisplayName(pdfOutputProfile(app, doc, preset).id),
    ...(intent && { outputIntent: profileDisplayName(intent) }),
  };
}

function documentContext(app: App, doc: DocumentView, preset: PdfPreset): PdfWarningContext {
  let hasText = false;
  let hasImage = false;
  doc.walk(({ type }) => {
    hasText ||= type === 'text';
    hasImage ||= type === 'image';
    return !(hasText && hasImage);
  });
  const intent = profileById(pdfIntentProfile(app, doc, preset) ?? '');
  return {
    hasText,
    hasRgb: doc.root.colorMode !== 'CMYK' || hasImage,
    hasSpots: spotInks(doc).length > 0,
    outputProfile: intent && {
      kind: intent.kind,
      deviceClass: intent.deviceClass,
      version: intent.version ?? '2',
    },
    bleed: Object.values(pdfBleed(doc, preset)).some(side => side > 0),
  };
}
