import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { Paint } from '../../core/document/paint-types';
import { paperMatters } from '../../core/render/paper-matters';
import { profileById, profileDisplayName } from '../../engines/color/profiles/profile-registry';
import { namedInks, printsPlainBlack } from '../../engines/paint/named-inks';
import { nodePaints } from '../../engines/paint/node-paints';
import { picturedLettersNote } from '../../io/pdf/write/pictured-letters';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { cutOffTexts } from '../cut-off-texts';
import { missingFontsWarning } from '../missing-fonts-warning';
import { settingsGroup, settingsSummary, settingsWarnings } from '../settings/settings-form';
import { lettersWithoutOutlines } from './letters-without-outlines';
import { litSpotInks, mixesSpotInks } from './mixed-artwork';
import { pdfBleed } from './pdf-job';
import { pdfIntentProfile, pdfOutputProfile } from './pdf-output-colors';
import type { PdfPreset } from './pdf-preset';
import { type PdfWarningContext, pdfPresetWarnings } from './pdf-preset-warnings';
import { pdfPresetSummary } from './pdf-presets';

/** Summarizes a preset, with warnings for the active document. */
export function pdfOptionsSummary(app: App, preset: PdfPreset): HTMLElement[] {
  const doc = app.editor?.doc;
  const rows = pdfPresetSummary(preset, doc && profileNames(app, doc, preset));
  const context = doc && documentContext(app, doc, preset);
  const ofTexts = doc ? [missingFontsWarning(doc), cutOffTexts(doc)].filter(warning => !!warning) : [];
  const warnings = [...pdfPresetWarnings(preset, context), ...(ofTexts as string[])];
  const list = buildElement('div', settingsWarnings(warnings));
  if (doc) void app.commands.attempt(() => addLetterWarning(doc, warnings, list));
  return [settingsGroup('Options', settingsSummary(rows)), settingsGroup('Warnings', list)];
}

/** Added later, since fonts must be loaded to find the missing characters. */
async function addLetterWarning(doc: DocumentView, warnings: string[], list: HTMLElement): Promise<void> {
  const letters = await lettersWithoutOutlines(doc);
  if (!letters.length) return;
  list.replaceChildren(settingsWarnings([...warnings, picturedLettersNote(letters)]));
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

/** Whether a paint prints with black ink only. */
const isPlainBlack = (paint: Paint): boolean =>
  paint.type === 'solid' && !paint.cmyk && !!namedInks(paint, true);

function documentContext(app: App, doc: DocumentView, preset: PdfPreset): PdfWarningContext {
  let hasText = false;
  let hasImage = false;
  const isInked = pdfOutputProfile(app, doc, preset).kind === 'cmyk';
  const convertsBlack = isInked && !printsPlainBlack(doc);
  let mixesBlack = false;
  doc.walk(node => {
    hasText ||= node.type === 'text';
    hasImage ||= node.type === 'image';
    mixesBlack ||= convertsBlack && nodePaints(node).some(isPlainBlack);
    return !(hasText && hasImage && (mixesBlack || !convertsBlack));
  });
  const intent = profileById(pdfIntentProfile(app, doc, preset) ?? '');
  return {
    hasText,
    hasTextOutlines: !!app.textShapes,
    hasRgb: doc.root.colorMode !== 'CMYK' || hasImage,
    hasSpots: spotInks(doc).length > 0,
    mixesSpots: mixesSpotInks(doc, isInked),
    litSpots: litSpotInks(doc),
    isInked,
    mixesBlack,
    mixesLight: isInked && paperMatters(doc),
    outputProfile: intent && { kind: intent.kind, version: intent.version ?? '2' },
    bleed: Object.values(pdfBleed(doc, preset)).some(side => side > 0),
  };
}
