import type { DocumentView } from '../../core/document/document-view';
import type { Preferences } from '../../core/document/preferences';
import { normalizePrintSettings, type PrintSettings } from '../../io/print/print-settings';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What was printed with last, as far as it may hold for other documents. */
    printSettings?: PrintSettings;
  }
}

/** What is meant for one job: nobody wants a hundred copies or a negative of the next customer's file. */
const OF_ONE_JOB = [
  ...(['copies', 'offsetX', 'offsetY'] as const),
  ...(['emulsion', 'image', 'mode', 'skipPlates', 'blankPlates'] as const),
];

const lastJobs = new WeakMap<DocumentView, Partial<PrintSettings>>();

/** The settings that the Print dialog begins with for a document. */
export function settingsToPrint(prefs: Preferences, doc: DocumentView): PrintSettings {
  const last = forOthers(normalizePrintSettings(prefs.get('printSettings')));
  return normalizePrintSettings({ ...last, ...lastJobs.get(doc) });
}

export function rememberPrinted(prefs: Preferences, doc: DocumentView, given: PrintSettings): void {
  const settings = normalizePrintSettings(given);
  const { scaling, scale } = settings;
  lastJobs.set(doc, { ...jobPart(settings), ...(hasOwnScale(settings) && { scaling, scale }) });
  prefs.set('printSettings', forOthers(settings));
}

/** What of a document's settings may hold for others: after a poster, a letter comes on one sheet. */
function forOthers(settings: PrintSettings): PrintSettings {
  return {
    ...settings,
    ...jobPart(normalizePrintSettings()),
    ...(hasOwnScale(settings) && { scaling: 'fit', scale: 100 }),
  };
}

/** Whether somebody has chosen a scale for this very artwork. */
const hasOwnScale = ({ scaling }: PrintSettings): boolean => scaling === 'tile' || scaling === 'custom';

function jobPart(settings: PrintSettings): Partial<PrintSettings> {
  return Object.fromEntries(OF_ONE_JOB.map(key => [key, settings[key]]));
}
