/*
 * Defines the commands that act on the app rather than on objects in a document: opening and
 * closing documents, showing panels, choosing a theme and getting help. Most are fixed entries in
 * a list, and the themes add one each. Commands for docked panels can't be listed here, since they
 * depend on the panels the app has, so a function registers them from the dock.
 */
import type { App } from '../app/app';
import { platformLink } from '../app/platform-link';
import { applyTheme, THEME_CHOICES } from '../app/themes';
import { buildElement } from '../ui/build-element';
import type { Command } from './command';

/** Commands for documents as a whole, panels, themes and help. */
export const APP_COMMANDS: readonly Command[] = [
  {
    id: 'file.new',
    label: 'New...',
    shortcut: 'Mod+N',
    // Without a dialog, creates a document with the default settings.
    run: app => (app.newDocumentDialog ? app.newDocumentDialog() : app.newDocument()),
  },
  {
    id: 'file.close',
    label: 'Close',
    shortcut: 'Mod+W',
    enabled: app => !!app.editor,
    run: app => app.closeDocument(),
  },
  {
    id: 'file.closeAll',
    label: 'Close All',
    shortcut: 'Alt+Mod+W',
    enabled: app => app.editors.length > 0,
    run: async app => {
      // Goes through a copy, because closing changes `app.editors`. Waits for each document and
      // stops at the first that isn't closed, leaving the remaining ones open.
      for (const editor of [...app.editors]) if (!(await app.closeDocument(editor))) return;
    },
  },
  {
    id: 'window.toggleDock',
    // The dock can be open and yet hidden by one of these classes, which the Tab shortcuts toggle.
    // The label then offers to show it.
    label: app =>
      app.dockOpen && !app.root.matches('.hide-panels, .hide-dock') ? 'Hide Panels' : 'Show Panels',
    run: app => app.setDockOpen(!app.dockOpen),
  },
  ...THEME_CHOICES.map(
    ({ value, label }): Command => ({
      id: `theme.${value}`,
      label,
      choice: true,
      checked: app => app.prefs.get('theme') === value,
      run: app => {
        // The preference feeds the check mark, while `applyTheme` changes the page. Both are
        // needed.
        app.prefs.set('theme', value);
        applyTheme(value);
      },
    }),
  ),
  {
    id: 'help.shortcuts',
    label: 'Shortcut Reference',
    run: app => app.showShortcuts(),
  },
  { id: 'help.about', label: 'About Tessary', run: showAbout },
];

/** Registers a command for each docked panel without one. */
export function registerPanelCommands(app: App): void {
  // Call this once the panels are docked. A panel whose command exists already is skipped, as
  // registering the id again could throw.
  for (const [id, panel] of app.dock.panels) {
    // Title and shortcut are static members of the panel's class, so they are read from its
    // constructor.
    const { title, shortcut } = panel.constructor as unknown as { title: string; shortcut: string };
    if (app.commands.get(`panel.${id}`)) continue;
    app.commands.register({
      id: `panel.${id}`,
      label: title,
      shortcut: shortcut || undefined,
      checked: () => app.dock.isOpen(id),
      run: () => app.openPanel(id),
    });
  }
}

/**
 * Returns the dialog's promise, so that an error in it reaches the registry, which shows it to the
 * user.
 */
function showAbout(app: App): Promise<unknown> {
  const body = buildElement(
    'div',
    buildElement(
      'p',
      'Tessary is a free, open-source vector illustration editor. Your files are stored in your own Cirrane cloud.',
    ),
    buildElement('p', platformLink()),
  );
  return app.dialogs.open({
    title: 'About Tessary',
    body,
    buttons: [{ label: 'OK', primary: true, value: true }],
  });
}
