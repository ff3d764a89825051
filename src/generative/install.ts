/*
 * Connects the generative features to the app: preferences, icons, a history shared between
 * windows, two panels, commands and taskbar buttons. The preferences are declared while the module
 * loads, so they exist before `installGenerative` runs. The larger feature modules come in through
 * dynamic imports, when a command runs or a panel is loaded. The `enabled` checks need an answer
 * at once, so the helpers they call are imported statically.
 */
import { loadOnce } from '../base/load-once';
import { declarePreferences } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import type { TaskbarExtra } from '../shell/panels/bar-buttons';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { addIcons } from '../shell/ui/icons';
import { GENERATIVE_ICONS } from './generative-icons';
import { GENERATION_HISTORY_KEY, GenerationHistory } from './history/generation-history';
import { GENERATIVE_SETTING_DEFAULTS, type GenerativeSettings } from './panel/generative-settings';
import type { RecolorPrompt } from './recolor/recolor-from-prompt';
import { generativeTaskbarButtons } from './taskbar-buttons';
import { fitTargets, hasTextTargets } from './text/text-targets';
import { selectedClosedShape } from './vectors/closed-shapes';

/**
 * Adds the keys to the type only. Their starting values come from the `declarePreferences` call
 * below, so a new key needs an entry in both places.
 */
declare module '../core/document/preferences' {
  interface PreferenceValues {
    generativeSettings: GenerativeSettings;
    /** The last tone chosen for a rewrite. */
    generativeTone: string;
    /** The last language chosen for a translation. */
    generativeLanguage: string;
  }
}
declarePreferences({
  generativeSettings: GENERATIVE_SETTING_DEFAULTS,
  generativeTone: 'friendly',
  generativeLanguage: 'Spanish',
});

/**
 * Commands call these loaders and await the module before they use one of its functions, so
 * nothing behind them is imported at install time.
 */
const panel = loadOnce(() => import('./panel/open-generate-panel'));
const recoloring = loadOnce(() => import('./recolor/recolor-from-prompt'));
const texts = loadOnce(() => import('./text/text-commands'));

/** Installs the features that use a generative service. */
export function installGenerative(app: App): void {
  addIcons(GENERATIVE_ICONS);
  const history = new GenerationHistory(app.prefs.storage);
  // The Generate panel records its results through this field and skips that step while the field
  // is unset.
  app.generativeHistory = history;
  // Other windows change the same history.
  const hear = ({ key }: StorageEvent) => key === GENERATION_HISTORY_KEY && history.reload();
  // Browsers send `storage` events only to the other windows of the same origin, so this window's
  // own writes don't cause a reload. The signal removes the listener when the app ends.
  window.addEventListener('storage', hear, { signal: app.ended });
  app.registerPanel(
    lazyPanel(
      { id: 'generate', title: 'Generate', icon: 'sparkles' },
      async () => (await import('./panel/generate-panel')).GeneratePanel,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'generationHistory', title: 'Generation History', icon: 'gen-history' },
      async () => (await import('./history/history-panel')).GenerationHistoryPanel,
    ),
  );
  app.commands.register(COMMANDS);
  // Without any service, only the features that run on the device are offered.
  const buttons: TaskbarExtra = (kind, make) =>
    app.cirrane?.offline && kind !== 'image' ? null : generativeTaskbarButtons(kind, make);
  // A new array keeps the extras that are already registered and puts these buttons after them.
  // `offline` is read at each call of `buttons`, not once at install.
  app.taskbarExtras = [...(app.taskbarExtras ?? []), buttons];
}

/**
 * Many `enabled` functions return an object, null or undefined instead of a boolean, so only the
 * truthiness of the result counts.
 */
const COMMANDS: Command[] = [
  {
    id: 'generative.vectors',
    label: 'Generate Vectors...',
    enabled: ({ editor }) => editor,
    run: async app => (await panel()).openGeneratePanel(app, 'vectors'),
  },
  {
    id: 'generative.shapeFill',
    label: 'Generative Shape Fill...',
    enabled: ({ editor }) => selectedClosedShape(editor),
    run: async app => (await panel()).openGeneratePanel(app, 'shapeFill'),
  },
  {
    id: 'generative.patterns',
    label: 'Generate Patterns...',
    enabled: ({ editor }) => editor,
    run: async app => (await panel()).openGeneratePanel(app, 'pattern'),
  },
  {
    id: 'generative.recolor',
    label: 'Recolor from Prompt...',
    enabled: ({ editor }) => editor?.hasSelection(),
    // `given` is whatever the caller of the command passes. The cast checks nothing at run time.
    run: async (app, given) => (await recoloring()).recolorFromPrompt(app, given as RecolorPrompt),
  },
  {
    id: 'generative.text.generate',
    label: 'Generate Text...',
    enabled: ({ editor }) => editor,
    run: async app => (await texts()).generateTextDialog(app),
  },
  {
    id: 'generative.text.fit',
    label: 'Fit Text to Frame',
    enabled: app => fitTargets(app).length > 0,
    run: async app => (await texts()).fitTextToFrame(app),
  },
  {
    id: 'generative.text.proofread',
    label: 'Proofread',
    enabled: hasTextTargets,
    run: async app => (await texts()).proofreadText(app),
  },
  {
    id: 'generative.text.translate',
    label: 'Translate...',
    enabled: hasTextTargets,
    run: async app => (await texts()).translateText(app),
  },
  {
    id: 'generative.text.rewrite',
    label: 'Rewrite...',
    enabled: hasTextTargets,
    run: async app => (await texts()).rewriteDialog(app),
  },
];
