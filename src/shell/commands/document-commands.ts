/*
 * Defines commands that move between open documents, clear the guides and step through the units.
 * Moving only changes which editor is active, while the other two change the root of the document
 * inside a transaction.
 */
import { UNITS } from '../../core/document/units';
import type { App } from '../app/app';
import type { Command } from './command';
import { hasEditor, onEditor } from './conditions';

/**
 * With a single document, the neighbor in either direction would be that document itself.
 */
const severalOpen = (app: App) => app.editors.length > 1;

export const DOCUMENT_COMMANDS: readonly Command[] = [
  {
    id: 'window.nextDocument',
    label: 'Next Document',
    shortcut: 'Mod+`',
    enabled: severalOpen,
    run: app => activateNeighbor(app, 1),
  },
  {
    id: 'window.previousDocument',
    label: 'Previous Document',
    shortcut: 'Shift+Mod+`',
    enabled: severalOpen,
    run: app => activateNeighbor(app, -1),
  },
  {
    id: 'view.clearGuides',
    edits: true,
    label: 'Clear Guides',
    // A missing list and an empty one both disable the command, so it turns itself off after it
    // has run.
    enabled: app => !!app.editor?.doc.root.guides?.length,
    run: onEditor(({ doc }) => doc.transact('Clear Guides', () => doc.updateRoot({ guides: [] }))),
  },
];

export const SWITCH_UNITS: Command = {
  id: 'view.switchUnits',
  edits: true,
  label: 'Switch Units',
  shortcut: 'Alt+Shift+Mod+U',
  enabled: hasEditor,
  run: onEditor(({ doc }, app) => {
    const all = Object.keys(UNITS);
    // The key order of UNITS sets the cycle, and the remainder wraps the last unit to the first.
    // With six units, index 5 gives (5 + 1) % 6 = 0. A unit that isn't in the table has index -1
    // and so also leads to the first.
    const units = all[(all.indexOf(doc.root.units || 'pt') + 1) % all.length];
    doc.transact('Change Units', () => doc.updateRoot({ units }));
    app.notify(`Units: ${units}`, { polite: true });
  }),
};

function activateNeighbor(app: App, direction: 1 | -1): void {
  const { editors } = app;
  // Needs an active editor, which the commands' enabled test doesn't check by itself.
  const index = editors.indexOf(app.editor!) + direction;
  // Adding the length keeps the index from going negative: with three documents, going back from
  // index 0 gives (-1 + 3) % 3 = 2.
  app.activate(editors[(index + editors.length) % editors.length]);
}
