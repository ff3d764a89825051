import type { DocumentView } from '../../core/document/document-view';
import type { Preferences } from '../../core/document/preferences';
import { normalizePrintSettings, type PrintSettings } from '../../io/print/print-settings';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What was printed with last, as far as it may hold for other documents. */
    printSettings?: PrintSettings;
  }
}

/** What is meant for one job: nobody wants a hundred copies, a negative or a poster of the next customer's file. */
const OF_ONE_JOB = [
  ...(['copies', 'offsetX', 'offsetY'] as const),
  ...(['emulsion', 'image', 'mode', 'skipPlates', 'blankPlates'] as const),
];

const lastJobs = new WeakMap<DocumentView, Partial<PrintSettings>>();

/** The settings that the Print dialog begins with for a document. */
export function settingsToPrint(prefs: Preferences, doc: DocumentView): PrintSettings {
  const last = prefs.get('printSettings') ?? {};
  return normalizePrintSettings({ ...last, ...(lastJobs.get(doc) ?? jobPart(normalizePrintSettings())) });
}

export function rememberPrinted(prefs: Preferences, doc: DocumentView, given: PrintSettings): void {
  const settings = normalizePrintSettings(given);
  lastJobs.set(doc, jobPart(settings));
  prefs.set('printSettings', { ...settings, ...jobPart(normalizePrintSettings()) });
}

function jobPart(settings: PrintSettings): Partial<PrintSettings> {
  return Object.fromEntries(OF_ONE_JOB.map(key => [key, settings[key]]));
}
