import { pluralCount } from '../../../base/plural-count';
import { declarePreferences } from '../../../core/document/preferences';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { activeTypeSession, selectedStoryHeads } from '../../../type/attributes/type-targets';
import { type DocumentText, rewriteTexts } from '../texts/document-texts';
import {
  PUNCTUATION_KINDS,
  type PunctuationCounts,
  type PunctuationOptions,
  smartPunctuationPatch,
} from './smart-punctuation';
import './smart-punctuation-dialog.css';

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    smartPunctuation: Partial<PunctuationOptions>;
    /** Whether the number of replacements is reported. */
    smartPunctuationReport: boolean;
  }
}

declarePreferences({ smartPunctuation: {}, smartPunctuationReport: true });

const DEFAULTS: PunctuationOptions = {
  quotes: true,
  dashes: true,
  ellipses: true,
  fractions: false,
  spaces: true,
  ligatures: false,
};

/** In display order. */
const CHOICES: Readonly<Record<keyof PunctuationOptions, string>> = {
  quotes: 'Smart quotes (“ ” ‘ ’)',
  dashes: 'En and em dashes (-- and ---)',
  ellipses: 'Ellipses (...)',
  spaces: 'One space after sentences',
  fractions: 'Fractions (1/2 becomes ½)',
  ligatures: 'Ligature characters (fi, fl, ff, ffi, ffl)',
};

const REPORTED: Readonly<Record<keyof PunctuationOptions, string>> = {
  quotes: 'Smart quotes',
  dashes: 'En and em dashes',
  ellipses: 'Ellipses',
  fractions: 'Fractions',
  spaces: 'Single spaces after sentences',
  ligatures: 'Ligature characters',
};

type Scope = 'selection' | 'document';

/** Opens the Smart Punctuation dialog, replaces punctuation and reports the result. */
export async function smartPunctuationDialog(app: App): Promise<void> {
  const { editor, prefs } = app;
  if (!editor) return;
  const options = { ...DEFAULTS, ...prefs.get('smartPunctuation') };
  const hasSelection = !!activeTypeSession(app)?.node || selectedStoryHeads(editor).length > 0;
  const values = await app.dialogs.form<PunctuationOptions & { scope: Scope; report: boolean }>({
    title: 'Smart Punctuation',
    remember(chosen) {
      prefs.set('smartPunctuation', optionsOf(chosen));
      prefs.set('smartPunctuationReport', chosen.report);
    },
    fields: [
      { type: 'heading', label: 'Replace' },
      ...Object.entries(CHOICES).map(([key, label]) => {
        const kind = key as keyof PunctuationOptions;
        return { key: kind, type: 'checkbox' as const, label, value: options[kind] };
      }),
      {
        key: 'scope',
        type: 'radio',
        label: 'Replace In',
        options: [
          ...(hasSelection ? [{ value: 'selection', label: 'Selected Text' }] : []),
          { value: 'document', label: 'Entire Document' },
        ],
      },
      {
        key: 'report',
        type: 'checkbox',
        label: 'Report results',
        value: prefs.get('smartPunctuationReport'),
      },
    ],
  });
  if (!values) return;
  const chosen = optionsOf(values);
  const counts = runSmartPunctuation(app, chosen, values.scope);
  if (values.report) await reportCounts(app, chosen, counts);
}

function optionsOf(values: PunctuationOptions): PunctuationOptions {
  return Object.fromEntries(PUNCTUATION_KINDS.map(kind => [kind, values[kind]])) as PunctuationOptions;
}

/** Replaces punctuation in one undo step. Returns the number of replacements by kind. */
function runSmartPunctuation(app: App, options: PunctuationOptions, scope: Scope): PunctuationCounts {
  const totals: PunctuationCounts = {};
  const { editor } = app;
  if (!editor) return totals;
  const session = activeTypeSession(app);
  const selected = new Set(session ? [session.id] : selectedStoryHeads(editor).map(({ id }) => id));
  const isMeant = ({ id, isLocked }: DocumentText) => (scope === 'document' ? !isLocked : selected.has(id));
  const range = scope === 'selection' && session?.selectedText ? session.range : undefined;
  let places = session ? [session.anchor, session.caret] : [];
  editor.doc.transact('Smart Punctuation', () =>
    rewriteTexts(editor.doc, text => {
      if (!isMeant(text)) return null;
      const { patch, counts, moved } = smartPunctuationPatch(text.node, options, range?.start, range?.end);
      if (text.id === session?.id) places = places.map(moved);
      for (const kind of PUNCTUATION_KINDS)
        if (counts[kind]) totals[kind] = (totals[kind] ?? 0) + counts[kind];
      return patch;
    }),
  );
  session?.setSelection(places[0], places[1]);
  return totals;
}

function reportCounts(app: App, options: PunctuationOptions, counts: PunctuationCounts): Promise<unknown> {
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0);
  const sentence = total ? `${pluralCount(total, 'replacement')} made.` : 'Nothing needed replacing.';
  const rows = PUNCTUATION_KINDS.filter(kind => options[kind]).map(kind =>
    buildElement(
      'tr',
      buildElement('th', { scope: 'row' }, REPORTED[kind]),
      buildElement('td', counts[kind] ?? 0),
    ),
  );
  return app.dialogs.open({
    title: 'Smart Punctuation',
    className: 'message',
    body: buildElement('div', buildElement('p', sentence), buildElement('table.punctuation-counts', rows)),
    buttons: [{ label: 'OK', value: true, primary: true }],
  });
}
