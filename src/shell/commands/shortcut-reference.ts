/*
 * Shows a read-only table of the shortcuts in effect, with a search field. Rows for tools,
 * commands and fixed keys are collected once when the dialog opens, and typing only filters them.
 * Tools and commands without a shortcut are left out.
 */
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { shortcutDisplay } from './shortcuts';

interface Row {
  command: string;
  shortcut: string;
  group: string;
}

/** Keys that belong to no command or tool. */
const FIXED_ROWS: Row[] = [
  { command: 'Pan (temporary Hand)', shortcut: 'Space', group: 'Navigation' },
  { command: 'Nudge (10x with Shift)', shortcut: '← ↑ → ↓', group: 'Object' },
];

/** Shows all shortcuts in a searchable table. */
export function showShortcuts(app: App): Promise<unknown> {
  const rows = [...toolRows(app), ...commandRows(app), ...FIXED_ROWS];
  const body = buildElement('tbody');
  const search = buildElement('input', {
    type: 'search',
    placeholder: 'Search shortcuts',
    'aria-label': 'Search shortcuts',
    oninput: () => render(),
  });
  const render = () => {
    // An empty search matches everything, since every text includes the empty string. The group
    // isn't searched.
    const wanted = search.value.toLowerCase();
    const found = rows.filter(({ command, shortcut }) =>
      [command, shortcut].some(text => text.toLowerCase().includes(wanted)),
    );
    body.replaceChildren(...found.map(tableRow));
  };
  // Fills the table for the first time; later calls come from typing in the search field.
  render();
  const table = buildElement(
    'table.shortcut-table',
    buildElement(
      'thead',
      buildElement(
        'tr',
        ['Command', 'Shortcut', 'Group'].map(name => buildElement('th', { scope: 'col' }, name)),
      ),
    ),
    body,
  );
  const region = buildElement(
    'div.shortcut-scroll',
    { tabindex: '0', role: 'region', 'aria-label': 'Shortcuts' },
    table,
  );
  return app.dialogs.open({
    title: 'Keyboard Shortcuts',
    className: 'wide',
    body: buildElement('div.shortcut-reference', search, region),
    buttons: [{ label: 'Close', primary: true }],
  });
}

/**
 * Reads the shortcut from the tool class itself, where applyShortcutOverrides puts the user's
 * changes, so no set is needed here.
 */
function toolRows(app: App): Row[] {
  return [...app.toolClasses.values()]
    .filter(({ shortcut }) => shortcut)
    .map(({ label, shortcut }) => ({ command: label, shortcut: shortcutDisplay(shortcut), group: 'Tools' }));
}

/**
 * The group is the part of the id before the first dot, so an id like “file.save” would be listed
 * under “file”.
 */
function commandRows({ commands }: App): Row[] {
  return [...commands.commands.keys()]
    .map(id => ({
      command: commands.label(id),
      shortcut: commands.shortcutLabel(id),
      group: id.split('.')[0],
    }))
    .filter(({ shortcut }) => shortcut);
}

function tableRow({ command, shortcut, group }: Row): HTMLElement {
  return buildElement(
    'tr',
    buildElement('td', command),
    buildElement('td', shortcut && buildElement('kbd', shortcut)),
    buildElement('td', group),
  );
}
