import { loadOnce } from '../../base/load-once';
import { untilIdle } from '../../base/time-slices';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { SELECT_TEXT_COMMANDS } from '../commands/select-text-commands';
import { installRecentFonts } from './fonts/recent-fonts';

const utilities = loadOnce(() => import('./text-utilities'));

const COMMANDS: readonly Command[] = [
  {
    id: 'edit.findReplace',
    label: 'Find and Replace...',
    enabled: hasEditor,
    run: async app => (await utilities()).openFindReplace(app),
  },
  { id: 'edit.findNext', label: 'Find Next', enabled: hasEditor, run: findNextAgain },
  {
    id: 'edit.pastePlain',
    label: 'Paste Without Formatting',
    shortcut: 'Alt+Mod+V',
    enabled: hasEditor,
    run: async app => (await utilities()).pastePlain(app),
  },
  {
    id: 'type.smartPunctuation',
    label: 'Smart Punctuation...',
    enabled: hasEditor,
    run: async app => (await utilities()).smartPunctuationDialog(app),
  },
  {
    id: 'type.findFont',
    label: 'Find/Replace Font...',
    enabled: hasEditor,
    run: async app => (await utilities()).findFontDialog(app),
  },
  {
    id: 'type.resolveFonts',
    label: 'Resolve Missing Fonts...',
    enabled: ({ editor }) => !!editor && (utilities.value?.missingFonts(editor.doc).length ?? 1) > 0,
    run: async app => (await utilities()).resolveMissingFontsDialog(app),
  },
];

/** Installs Find and Replace, font tools, smart punctuation and the selection of similar texts. */
export function installTypeUtilities(app: App): void {
  app.commands.register([...COMMANDS, ...SELECT_TEXT_COMMANDS]);
  installRecentFonts(app);
  eachEditor(app, async editor => {
    // Waits until the document is shown. Offline, the warning is skipped.
    await untilIdle(1000);
    const late = await utilities().catch(() => null);
    if (app.editor === editor) await late?.announceMissingFonts(app);
  });
}

/** Repeats the last search, or opens the dialog if there is none. */
async function findNextAgain(app: App): Promise<void> {
  const { findNext, lastFind, matchElsewhere, openFindReplace } = await utilities();
  if (!lastFind.query) {
    await openFindReplace(app);
    return;
  }
  const result = findNext(app);
  const elsewhere = result === 'found' && matchElsewhere(app);
  if (result === 'none') app.notify(`No more matches for “${lastFind.query}”.`);
  else if (elsewhere) app.notify(elsewhere);
}
