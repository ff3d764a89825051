/*
 * Shows a document's undo history as a list of states, with its snapshots above, and turns clicks,
 * keys and menu commands into moves through that history. State 0 is the document before its first
 * step, and state n is the document after n steps. Rows are drawn only by `update`, which compares
 * a key of the document's history with the one last drawn; the commands change the document or the
 * preferences and don't touch the rows themselves. Code that changes something the key doesn't
 * cover has to clear the key first.
 */
import type { Editor } from '../../core/editor/editor';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { itemByKey } from '../../shell/ui/tab-stop';
import {
  addSnapshot,
  deleteSnapshot,
  documentSnapshots,
  formatSnapshotTime,
  type HistoryOptions,
  historyOptions,
  renameSnapshot,
  revertToSnapshot,
  type Snapshot,
  snapshotState,
} from './snapshots';
import './history-panel.css';

/** Lists the undo steps and snapshots of the active document. Clicking one restores it. */
export class HistoryPanel extends Panel {
  /**
   * What the rows were last drawn from, with the document first. Empty means that nothing valid is
   * drawn, so the next update redraws.
   */
  private shownKey: readonly unknown[] = [];
  private readonly empty = emptyNote('No document open.');
  private readonly snapshots = buildElement('ul.history-snapshots', { 'aria-label': 'Snapshots' });
  private readonly states = buildElement('div.history-states', {
    role: 'listbox',
    tabindex: '0',
    'data-keeps-keys': '',
    'aria-label': 'History states',
    'aria-description': 'Up and Down step backward and forward through the history',
    // One listener serves all rows, which are replaced on each redraw. The row's data-state holds
    // the state to go to.
    onclick: event => {
      const row = (event.target as Element).closest<HTMLElement>('.history-state');
      if (row) this.goTo(Number(row.dataset.state));
    },
    onkeydown: event => this.onKeyDown(event),
  });
  private readonly status = buildElement('p.history-status', { role: 'status' });
  private readonly back = iconButton('step-back', 'Step Backward', () => this.step(-1), {
    shortcut: 'Mod+Z',
  });
  private readonly ahead = iconButton('step-ahead', 'Step Forward', () => this.step(1), {
    shortcut: 'Shift+Mod+Z',
  });
  private readonly clear = iconButton('trash', 'Clear History', () => this.clearHistory());
  private readonly content = buildElement(
    'div.history',
    this.snapshots,
    this.states,
    this.status,
    buildElement(
      'footer.history-foot',
      this.back,
      this.ahead,
      buildElement('span.spacer'),
      iconButton('camera', 'New Snapshot', event => this.newSnapshot(event.altKey)),
      this.clear,
    ),
  );

  override build(): void {
    this.el.append(this.empty, this.content);
  }

  override forget({ doc }: Editor): void {
    // The key contains the document itself, so it is cleared along with the rows to keep a closed
    // document from being held in memory.
    if (!this.shownKey.includes(doc)) return;
    this.shownKey = [];
    this.snapshots.replaceChildren();
    this.states.replaceChildren();
  }

  override update(): void {
    const { editor } = this;
    this.empty.hidden = !!editor;
    this.content.hidden = !editor;
    if (!editor) return;
    const { doc } = editor;
    const { steps, index } = doc.history();
    // Counts alone can't tell two histories apart: 5 of 5 steps may be applied both before and
    // after the last one is undone and another made in its place. The time and label of the last
    // step reveal that, and the version covers the snapshots.
    const key = [
      doc,
      steps.length,
      index,
      doc.undoStack.at(-1)?.time,
      doc.undoLabel,
      snapshotState(doc).version,
    ];
    // Parts are compared by identity, so this key has to hold primitive values or stable objects;
    // a fresh array in it would force a redraw every time.
    if (this.shownKey.length && key.every((part, i) => part === this.shownKey[i])) return;
    this.shownKey = key;
    const { showTimes } = historyOptions(this.app.prefs);
    this.snapshots.replaceChildren(...documentSnapshots(doc).map(each => this.snapshotRow(each)));
    // Rows of steps are numbered from 1, because the start of the history takes state 0. With 3
    // steps there are 4 rows, 0 to 3.
    const rows = steps.map(({ label, time }, i) =>
      stateRow(i + 1, index, 'history-state', label || 'Edit', showTimes ? formatSnapshotTime(time) : ''),
    );
    this.states.replaceChildren(stateRow(0, index, 'file-text', 'Start of History'), ...rows);
    // Since the start row comes first, a state's number is also its position among the children.
    // Removing or moving that row would select the wrong one.
    const current = this.states.children[index];
    // Focus stays on the list, so this tells screen readers which row is current.
    this.states.setAttribute('aria-activedescendant', current.id);
    current.scrollIntoView({ block: 'nearest' });
    this.back.disabled = !doc.canUndo;
    this.ahead.disabled = !doc.canRedo;
    this.clear.disabled = !steps.length;
    // With 5 steps and index 3, the status reads "3 of 5 steps applied, 2 undone".
    const undone = steps.length - index;
    this.status.textContent = `${index} of ${steps.length} steps applied${undone ? `, ${undone} undone` : ''}`;
  }

  override menu(): MenuSpec[] {
    const doc = this.editor?.doc;
    const all = doc ? documentSnapshots(doc) : [];
    // Snapshots marked as opened can be restored, but not renamed or deleted, which matches their
    // rows.
    const own = all.filter(({ opened }) => !opened);
    const forEach = (list: readonly Snapshot[], run: (snapshot: Snapshot) => unknown): MenuSpec[] =>
      list.map(snapshot => ({ label: snapshot.name, run: () => run(snapshot) }));
    return [
      { label: 'Step Forward', enabled: !!doc?.canRedo, run: () => this.step(1) },
      { label: 'Step Backward', enabled: !!doc?.canUndo, run: () => this.step(-1) },
      '-',
      { label: 'New Snapshot...', enabled: !!doc, run: () => this.newSnapshot(true) },
      { label: 'Restore Snapshot', submenu: forEach(all, ({ id }) => this.restore(id)) },
      { label: 'Rename Snapshot', submenu: forEach(own, snapshot => this.rename(snapshot)) },
      {
        label: 'Delete All Snapshots',
        enabled: own.length > 0,
        run: () => {
          // The document can't be missing here, since `own` has entries only if there was one when
          // the menu was built.
          for (const { id } of own) deleteSnapshot(doc!, id);
        },
      },
      '-',
      {
        label: 'Clear History',
        enabled: !!doc && doc.history().steps.length > 0,
        run: () => this.clearHistory(),
      },
      '-',
      { label: 'History Options...', run: () => this.askOptions() },
    ];
  }

  private snapshotRow(snapshot: Snapshot): HTMLElement {
    const { id, name, opened } = snapshot;
    const time = formatSnapshotTime(snapshot.time);
    return buildElement(
      'li.history-snapshot',
      buildElement(
        'button',
        {
          type: 'button',
          'data-tip': `Restore "${name}" (taken ${time})`,
          onclick: () => this.restore(id),
          // Renames with F2. A double click can't do it, since its first click would restore the snapshot.
          onkeydown: event => {
            // Opened snapshots have no rename, so F2 is left alone for them.
            if (event.key !== 'F2' || opened) return;
            event.preventDefault();
            void this.rename(snapshot);
          },
        },
        icon('snapshot-state', 16),
        buildElement('span.history-name', name),
        buildElement('span.history-time', time),
      ),
      !opened && iconButton('x', `Delete snapshot ${name}`, () => deleteSnapshot(this.editor!.doc, id)),
    );
  }

  private onKeyDown(event: KeyboardEvent): void {
    const { editor } = this;
    // Left and Right are passed on untouched, because the list runs vertically.
    if (!editor || event.key === 'ArrowLeft' || event.key === 'ArrowRight') return;
    const { index, steps } = editor.doc.history();
    // There is one more state than there are steps, due to the start row. Null means that the key
    // doesn't move through the list, and it then goes on to other handlers.
    const state = itemByKey(event.key, index, steps.length + 1);
    if (state === null) return;
    event.preventDefault();
    event.stopPropagation();
    this.goTo(state);
  }

  private step(by: number): void {
    const { editor } = this;
    // The number of steps on the undo stack is the current state: with 3 applied, stepping back
    // goes to state 2. The range isn't checked here; the buttons and menu entries are disabled at
    // either end instead.
    if (editor) this.goTo(editor.doc.undoStack.length + by);
  }

  private goTo(index: number): void {
    // The active tool finishes its pending work before the history moves, not on a document that
    // has changed beneath it.
    this.app.tool?.commit();
    this.editor?.doc.goToHistory(index);
  }

  private restore(id: string): void {
    this.app.tool?.commit();
    if (this.editor) revertToSnapshot(this.editor, id);
  }

  private async newSnapshot(asks: boolean): Promise<void> {
    // The editor is taken before the dialog opens, so the snapshot belongs to the document that
    // was active when it was requested, even if another becomes active meanwhile.
    const { editor, app } = this;
    if (!editor) return;
    let name: string | undefined;
    // Holding Alt on the button, or using the menu, asks for a name even if the option is off.
    if (asks || historyOptions(app.prefs).snapshotDialog) {
      const value = `Snapshot ${snapshotState(editor.doc).counter + 1}`;
      const answer = await app.dialogs.form<{ name: string }>({
        title: 'New Snapshot',
        fields: [{ key: 'name', label: 'Name', value }],
      });
      if (!answer) return;
      name = answer.name.trim();
    }
    // Without a dialog the name is undefined, so the message takes it from the snapshot that was
    // added.
    app.notify(`Saved ${addSnapshot(editor.doc, name).name}.`, { polite: true });
  }

  private async rename({ id, name }: Snapshot): Promise<void> {
    // As with new snapshots, the editor is fixed before waiting, because the id belongs to this
    // document's snapshots.
    const { editor, app } = this;
    const answer = await app.dialogs.form<{ name: string }>({
      title: 'Snapshot Options',
      fields: [{ key: 'name', label: 'Name', value: name }],
    });
    if (answer && editor) renameSnapshot(editor.doc, id, answer.name.trim());
  }

  private async clearHistory(): Promise<void> {
    const { editor, app } = this;
    const sure = await app.dialogs.confirm({
      title: 'Clear History',
      message: 'Clear the undo history of this document? Snapshots are kept. This cannot be undone.',
      okLabel: 'Clear',
      danger: true,
    });
    // Any answer other than true leaves the history as it is.
    if (sure === true) editor?.doc.clearHistory();
  }

  private async askOptions(): Promise<void> {
    const { prefs, dialogs } = this.app;
    const now = historyOptions(prefs);
    const check = (key: keyof HistoryOptions, label: string) =>
      ({ key, label, type: 'checkbox', value: now[key] }) as const;
    const answer = await dialogs.form<HistoryOptions>({
      title: 'History Options',
      fields: [
        check('firstSnapshot', 'Automatically create a snapshot of each opened document'),
        check('snapshotDialog', 'Ask for a name for new snapshots'),
        check('showTimes', 'Show the time of each step'),
      ],
    });
    if (!answer) return;
    const { firstSnapshot, snapshotDialog, showTimes } = answer;
    // The three options are picked out by name, so nothing else from the answer gets into the
    // preferences.
    prefs.set('historyOptions', { firstSnapshot, snapshotDialog, showTimes });
    // The options aren't part of the key. Without clearing it, the update would return early and
    // the times would stay as they were.
    this.shownKey = [];
    this.update();
  }
}

/**
 * Builds the row of one state. States after `index` are undone and can still be stepped forward
 * to; the one equal to it is selected. The id must be unique in the page, as the list refers to
 * its current row by it.
 */
function stateRow(state: number, index: number, iconName: string, label: string, time = ''): HTMLElement {
  const isUndone = state > index;
  return buildElement(
    'div.history-state',
    {
      id: `history-state-${state}`,
      role: 'option',
      'aria-selected': String(state === index),
      'aria-description': isUndone ? 'Undone' : null,
      'data-state': state,
      'data-undone': isUndone ? '' : null,
    },
    icon(iconName, 16),
    buildElement('span.history-name', label),
    buildElement('span.history-time', time),
  );
}
