/*
 * Builds steps from what the user picks, types or has selected. Each exported function returns a
 * finished step and leaves adding it to an action to the caller. A menu command is chosen in a
 * searchable list, a stop and a name are asked for in small forms, and a path is taken from the
 * selection without a dialog.
 */
import type { App } from '../../shell/app/app';
import { isRecordableCommand } from '../../shell/commands/recordable-commands';
import { askName } from '../../shell/ui/ask-name';
import { buildElement } from '../../shell/ui/build-element';
import { type ActionStep, actionStep, commandStep } from './action-records';
import { neededBy } from './needed-by';
import { stepLabel } from './step-label';
import '../../shell/panels/named-list-editor.css';

/** Dialogs for steps that can't be recorded. Each returns nothing if the user cancels. */

const MOST_LISTED = 200;

interface ListedCommand {
  id: string;
  label: string;
}

/**
 * Sorted once here; filtering later keeps this order. The step is made with `modal` on, so dialogs
 * of the command are shown when it is played.
 */
export async function menuItemStep(app: App): Promise<ActionStep | undefined> {
  const all = [...app.commands.commands.keys()]
    .filter(isRecordableCommand)
    .map((id): ListedCommand => ({ id, label: stepLabel(app.commands, id) }))
    .sort((a, b) => a.label.localeCompare(b.label));
  const chosen = await chooseCommand(app, all);
  return chosen && commandStep(chosen.id, chosen.label, { modal: true, interactive: false });
}

/**
 * Shows the list and resolves to the chosen command. `listed` holds the commands in the order of
 * the rows, so the same index finds both, and `current` is the one that Insert returns.
 */
async function chooseCommand(app: App, all: readonly ListedCommand[]): Promise<ListedCommand | undefined> {
  let listed: readonly ListedCommand[] = [];
  let current: ListedCommand | undefined;
  const list = buildElement('div.named-list', {
    role: 'listbox',
    id: 'menu-item-list',
    'aria-label': 'Commands',
  });
  const choose = (command: ListedCommand | undefined): void => {
    current = command;
    for (const [i, row] of [...list.children].entries()) {
      const isCurrent = listed[i] === command;
      row.setAttribute('aria-selected', String(isCurrent));
      if (!isCurrent) continue;
      row.scrollIntoView({ block: 'nearest' });
      // Focus stays in the search field, so this tells screen readers which row is current.
      search.setAttribute('aria-activedescendant', row.id);
    }
  };
  // Rebuilds the rows from the search text. It must update `listed` before it calls `choose`,
  // which matches rows to commands by index.
  const show = (): void => {
    const text = search.value.trim().toLowerCase();
    const fits = ({ id, label }: ListedCommand) =>
      label.toLowerCase().includes(text) || id.toLowerCase().includes(text);
    // Cut after filtering, so a command beyond the limit can still be found by typing more of its
    // name.
    listed = all.filter(fits).slice(0, MOST_LISTED);
    list.replaceChildren(
      ...listed.map((command, i) =>
        buildElement(
          'div.named-list-item',
          { role: 'option', id: `menu-item-${i}`, onclick: () => choose(command) },
          buildElement('span', command.label),
          buildElement('span.named-list-detail', command.id.split('.')[0]),
        ),
      ),
    );
    // Keeps the choice while it is still listed and otherwise takes the first row. If nothing
    // fits, there is no choice and Insert is refused.
    choose(current && listed.includes(current) ? current : listed[0]);
  };
  const search = buildElement('input', {
    type: 'search',
    placeholder: 'Type to find a command',
    role: 'combobox',
    'aria-label': 'Find a command',
    'aria-controls': list.id,
    'aria-expanded': 'true',
    oninput: show,
    onkeydown: (event: KeyboardEvent) => {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (!step || !current) return;
      // Keeps the arrow keys from moving the caret in the search text.
      event.preventDefault();
      // Past either end there is no command, so the choice stays: from the first row, up gives
      // index 0 - 1 = -1.
      choose(listed[listed.indexOf(current) + step] ?? current);
    },
  });
  // Fills the list before the dialog opens, so that a command is chosen from the start.
  show();
  const answer = await app.dialogs.open({
    title: 'Insert Menu Item',
    body: buildElement(
      'div.named-list-editor',
      search,
      list,
      buildElement(
        'p.panel-note',
        'The command runs on the selection when the action plays. Commands with dialogs show them.',
      ),
    ),
    initialFocus: () => search,
    buttons: [
      { label: 'Cancel' },
      { label: 'Insert', primary: true, value: () => current, validate: () => !!current },
    ],
  });
  return answer as ListedCommand | undefined;
}

export async function stopStep(app: App): Promise<ActionStep | undefined> {
  const answer = await app.dialogs.form<{ message: string; canContinue: boolean }>({
    title: 'Insert Stop',
    fields: [
      { key: 'message', label: 'Message', type: 'textarea', value: '' },
      { key: 'canContinue', label: 'Allow Continue', type: 'checkbox', value: true },
    ],
  });
  if (!answer) return undefined;
  const { message, canContinue } = answer;
  return actionStep('stop', { label: 'Stop', message, canContinue });
}

export function pathStep(app: App): ActionStep | undefined {
  const { editor } = app;
  // Other kinds of objects are left out without notice: with a path and a text selected, just the
  // path is inserted.
  const ids = (editor?.topSelection() ?? []).filter(id =>
    ['path', 'compound'].includes(editor!.doc.get(id)?.type ?? ''),
  );
  if (!editor || !ids.length) {
    app.notify('Select a path to insert.');
    return undefined;
  }
  // A copy, so that later edits of the artwork can't change the step.
  const subs = structuredClone(editor.doc.exportSubtrees(ids));
  // Also stores what the objects need from this document, since the action may be played in
  // another.
  return actionStep('path', { label: 'Insert Path', subs, ...structuredClone(neededBy(editor.doc, subs)) });
}

export async function selectStep(app: App): Promise<ActionStep | undefined> {
  const [first] = app.editor?.selectedNodes() ?? [];
  // The default and the cast allow reading `notes` from objects that have none, or with nothing
  // selected.
  const { notes } = { notes: '', ...first } as { notes?: string };
  // Suggests the object's name, or its note if it has no name.
  const name = await askName(app, 'Select Object', first?.name || notes || '', {
    label: 'Name or note',
    description: 'Playing the action selects the objects with this name or note (Attributes panel).',
  });
  // An empty name makes no step, just like canceling.
  return name ? actionStep('select', { label: 'Select Object', name }) : undefined;
}
