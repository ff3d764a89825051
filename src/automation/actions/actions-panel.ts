/*
 * Shows the engine's action sets as a tree or as a grid of buttons, and turns clicks, keys and
 * menu items into edits of those sets. The panel keeps no copy of the sets: handlers find the
 * selected place through `located`, change the live objects and then save through the engine,
 * which raises its version. `update` compares that version and the panel's own view state with the
 * last rendering, and rebuilds the rows or buttons if something differs. Recording and playing are
 * left to the engine, and many edits are offered only while it does neither.
 */
import { clamp } from '../../base/numbers';
import { newId } from '../../core/document/ids';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { shortcutDisplay } from '../../shell/commands/shortcuts';
import { Panel } from '../../shell/panels/panel';
import { askName } from '../../shell/ui/ask-name';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { askActionOptions } from './action-dialogs';
import { duplicateRow, giveOptions, placeOfRow, type RowPlace } from './action-places';
import { type Action, type ActionSet, type ActionStep, findAction, isDialogStep } from './action-records';
import { type ActionRow, actionRows, type RowId, rowElement } from './action-rows';
import { actionCommandId, registerActionShortcuts } from './action-shortcuts';
import type { ActionsEngine } from './actions-engine';
import { defaultActionSets } from './default-actions';
import { chooseActions, saveActions } from './exchange-actions';
import { menuItemStep, pathStep, selectStep, stopStep } from './insert-steps';
import { askPlayback } from './playback-dialog';
import './actions-panel.css';

/** The panel in which the user records, plays, edits, imports and exports actions. */
export class ActionsPanel extends Panel {
  private readonly engine: ActionsEngine;
  /**
   * The ids of open sets and actions. `toggleExpand` stores them as a preference.
   */
  private readonly expanded: Set<string>;
  /**
   * Holds an id instead of an object, because rows are rebuilt and sets can be replaced. Use
   * `located` to get the objects that it stands for.
   */
  private selected: RowId | null = null;
  private buttonMode: boolean;
  /**
   * The rows of the latest tree rendering, in display order. `pressKey` moves through them by
   * index.
   */
  private rows: readonly ActionRow[] = [];
  /**
   * Describes what was last rendered. The empty string equals no JSON text, so the first `update`
   * renders.
   */
  private renderKey = '';
  /**
   * The tree itself takes the keyboard focus, and its rows don't. The current row is made known
   * through `aria-activedescendant`.
   */
  private readonly tree = buildElement('div.action-tree', {
    role: 'tree',
    'aria-label': 'Actions',
    tabindex: '0',
    'data-keeps-keys': '',
    onkeydown: event => this.pressKey(event),
  });
  private readonly buttons = buildElement('div.action-buttons', { role: 'group', 'aria-label': 'Actions' });
  private readonly status = buildElement('p.action-status', { role: 'status' });
  private readonly controls = {
    stop: iconButton('stop', 'Stop Recording', () => this.engine.stopRecording()),
    record: iconButton('record', 'Begin Recording', () => this.record(), { pressed: false }),
    play: iconButton('play', 'Play Selection', () => this.play()),
    newSet: iconButton('folder-plus-2', 'Create New Set', () => this.newSet()),
    newAction: iconButton('file-plus-2', 'Create New Action', () => this.newAction()),
    remove: iconButton('trash', 'Delete Selection', () => this.deleteSelected()),
  };

  /**
   * The engine must already be in `app.actions` when the panel is created.
   */
  constructor(app: App) {
    super(app);
    this.engine = app.actions!;
    this.expanded = new Set(app.prefs.get('actionsExpanded'));
    this.buttonMode = app.prefs.get('actionsButtonMode');
  }

  override build(): void {
    const { stop, record, play, newSet, newAction, remove } = this.controls;
    this.el.append(
      this.tree,
      this.buttons,
      this.status,
      buildElement('div.action-footer', [stop, record, play], buildElement('span.spacer'), [
        newSet,
        newAction,
        remove,
      ]),
    );
  }

  override update(): void {
    const { engine, controls, status, selected, buttonMode } = this;
    const { recording } = engine;
    controls.record.ariaPressed = String(!!recording);
    controls.stop.disabled = !recording;
    // A selected set has no action to play, so the button stays disabled for it.
    controls.play.disabled = !this.located?.action || !this.isIdle || !this.editor;
    controls.remove.disabled = !selected || !!recording;
    status.hidden = !recording;
    const hint = 'Use menu commands, panels, tools and the arrow keys; Stop when done.';
    status.textContent = recording ? `Recording "${recording.action.name}". ${hint}` : '';
    this.tree.hidden = buttonMode;
    this.buttons.hidden = !buttonMode;
    // Steps are changed in place, so the engine's version stands for the content of the sets.
    // `expanded` is spread into an array because a Set would become "{}" in JSON.
    const key = JSON.stringify([engine.version, selected, [...this.expanded], buttonMode]);
    if (key === this.renderKey) return;
    this.renderKey = key;
    if (buttonMode) this.renderButtons();
    else this.renderTree();
  }

  private get isIdle(): boolean {
    return !this.engine.recording && !this.engine.playing;
  }

  /**
   * Looks up the selection anew at each access. Methods that wait for a dialog take the result
   * beforehand and keep working with those objects.
   */
  private get located(): RowPlace | null {
    return placeOfRow(this.engine.sets, this.selected);
  }

  /* --- showing --- */

  private renderTree(): void {
    const { engine, tree, selected } = this;
    this.rows = actionRows(engine, this.expanded);
    const handlers = {
      select: (row: ActionRow) => this.select(row),
      open: (row: ActionRow) => this.openOptions(row),
      toggleOn: (row: ActionRow) => this.toggleOn(row),
      toggleModal: (row: ActionRow) => this.toggleModal(row),
      toggleExpand: (row: ActionRow) => this.toggleExpand(row.id),
    };
    const elements = this.rows.map(row => {
      // Rows don't carry the shortcut, so it is looked up in the action.
      const shortcut = row.kind === 'action' ? findAction(engine.sets, row.id)?.action.shortcut : undefined;
      return rowElement(row, shortcut, handlers);
    });
    tree.replaceChildren(...elements);
    if (!this.rows.length) tree.append(emptyNote('No actions. Create a set and an action, then record.'));
    // The new elements all start with `aria-selected` set to false, so the mark has to be put
    // back.
    this.markSelected(selected?.id);
    const current = tree.querySelector('[aria-selected="true"]');
    // While recording, the newest step is scrolled into view in preference to the selected row. If
    // its action is collapsed, the step has no element and the selected row is used.
    const recorded = engine.recording?.action.steps.at(-1);
    const latest = recorded && document.getElementById(`action-row-${recorded.id}`);
    (latest ?? current)?.scrollIntoView({ block: 'nearest' });
    if (current) tree.setAttribute('aria-activedescendant', current.id);
    else tree.removeAttribute('aria-activedescendant');
  }

  /**
   * Shows the actions of all sets in one sequence, without their set names. A button plays its
   * action from the first step, whatever is selected in the tree.
   */
  private renderButtons(): void {
    const actions = this.engine.sets.flatMap(set => set.actions);
    this.buttons.replaceChildren(
      ...actions.map(({ id, name, shortcut, color = 'none' }) =>
        buildElement(
          'button.action-button',
          {
            type: 'button',
            'data-color': color,
            'data-tip': shortcut ? `${name} (${shortcutDisplay(shortcut)})` : name,
            onclick: () => this.playFrom(id),
          },
          buildElement('span', name),
          shortcut && buildElement('span.action-shortcut', shortcutDisplay(shortcut)),
        ),
      ),
    );
  }

  private select(row: RowId | null): void {
    // Takes just the two identifying fields, since a full row also carries its steps and a label
    // that can become outdated.
    this.selected = row && { kind: row.kind, id: row.id };
    // Keeps the clicked row element, so that a double click reaches it.
    this.markSelected(row?.id);
    this.update();
  }

  /**
   * Removes the old mark before setting the new one, so that two rows aren't marked at once. The
   * id is escaped because it becomes part of a CSS selector.
   */
  private markSelected(id: string | undefined): void {
    this.tree.querySelector('[aria-selected="true"]')?.setAttribute('aria-selected', 'false');
    this.tree.querySelector(`#${CSS.escape(`action-row-${id}`)}`)?.setAttribute('aria-selected', 'true');
  }

  /**
   * Flips the state unless `open` is given. Callers that pass true can do so for a row that is
   * already open.
   */
  private toggleExpand(id: string, open = !this.expanded.has(id)): void {
    if (open) this.expanded.add(id);
    else this.expanded.delete(id);
    this.app.prefs.set('actionsExpanded', [...this.expanded]);
    this.update();
  }

  private pressKey(event: KeyboardEvent): void {
    const { rows } = this;
    // This is -1 if nothing is selected. ArrowDown then goes to index 0, and ArrowUp asks for -2,
    // which is clamped to 0. The keys that act on a row are left out in that case.
    const at = rows.findIndex(({ id }) => id === this.selected?.id);
    const row = rows[at];
    // The length check comes first because an empty list has no valid index to clamp to.
    const go = (index: number) => rows.length && this.select(rows[clamp(index, 0, rows.length - 1)]);
    const keys: Record<string, () => unknown> = {
      ArrowDown: () => go(at + 1),
      ArrowUp: () => go(at - 1),
      Home: () => go(0),
      End: () => go(rows.length - 1),
      ...(row && {
        // Opens a closed row. Otherwise it moves down by one, which for an open row with children
        // is its first child.
        ArrowRight: () => (row.open === false ? this.toggleExpand(row.id, true) : go(at + 1)),
        // Closes an open row, or else goes to its parent, the nearest earlier row with a lower
        // level. With levels 1, 2, 3, 3 and the last row selected, that is index 1.
        ArrowLeft: () =>
          row.open
            ? this.toggleExpand(row.id, false)
            : go(rows.findLastIndex((each, i) => i < at && each.level < row.level)),
        ' ': () => this.toggleOn(row),
        // On an action or a step, Enter plays from that place, but not during recording or
        // playing.
        Enter: () => (row.kind === 'set' ? this.toggleExpand(row.id) : this.isIdle && this.play()),
        Delete: () => this.deleteSelected(),
        Backspace: () => this.deleteSelected(),
        // Steps are left out because `openOptions` would toggle their dialogs instead of showing
        // options.
        F2: () => row.kind !== 'step' && this.openOptions(row),
      }),
    };
    // Keys that aren't handled here, and combinations with Ctrl, Meta or Alt, pass on untouched,
    // so that shortcuts still work while the tree has the focus.
    if (!Object.hasOwn(keys, event.key) || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    void this.app.commands.attempt(keys[event.key]);
  }

  /* --- recording and playing --- */

  private async record(): Promise<void> {
    // Without a selected action, `newAction` creates one and starts the recording itself, hence
    // the early return. In an existing action, the recorder adds steps at the end, even if an
    // earlier step is selected.
    const { engine } = this;
    if (engine.recording) return;
    const action = this.located?.action;
    if (!action) {
      await this.newAction();
      return;
    }
    engine.startRecording(action.id);
    this.toggleExpand(action.id, true);
  }

  /**
   * Plays from the selected step: for the third step, `index` is 2 and the first two are passed
   * over. If the action itself is selected, the index is negative and becomes 0.
   */
  private play(): Promise<unknown> | undefined {
    const { action, index } = this.located ?? {};
    return action && this.playFrom(action.id, Math.max(0, index!));
  }

  private async playFrom(id: string, from = 0): Promise<void> {
    // `play` throws a `UserError` if no document is open or the action is gone, so it is run
    // through `attempt`.
    await this.app.commands.attempt(() => this.engine.play(id, from));
    this.update();
  }

  /* --- sets, actions and steps --- */

  private changed(): void {
    // Saves the sets and then registers the shortcut commands anew. That drops the commands of
    // deleted actions and picks up new names and shortcuts, so it is needed after edits that
    // affect these.
    this.engine.save();
    registerActionShortcuts(this.app, this.engine);
  }

  /**
   * Adds an open set at the end of the list, but doesn't save it.
   */
  private addSet(name: string): ActionSet {
    const set: ActionSet = { id: newId('set'), name, actions: [] };
    this.engine.sets.push(set);
    this.expanded.add(set.id);
    return set;
  }

  private async newSet(): Promise<void> {
    // The suggested number comes from the count, so with two sets it is "Set 3". Names needn't be
    // unique, because sets are found by their ids.
    const name = await askName(this.app, 'New Set', `Set ${this.engine.sets.length + 1}`);
    if (!name) return;
    this.selected = { kind: 'set', id: this.addSet(name).id };
    this.changed();
  }

  private async newAction(): Promise<void> {
    const { app, engine } = this;
    // Uses the set of the selection, then the first set, and creates one if there is none.
    const set = this.located?.set ?? engine.sets[0] ?? this.addSet('Set 1');
    // The id is made before the dialog opens, because the dialog is given the id of the command
    // that the action will have.
    const id = newId('act');
    const options = await askActionOptions(app, engine.sets, {
      title: 'New Action',
      okLabel: 'Record',
      name: `Action ${set.actions.length + 1}`,
      set: set.id,
      commandId: actionCommandId(id),
    });
    if (!options) return;
    const action: Action = { id, name: '', steps: [] };
    // This must come before the recording starts: `startRecording` looks for the action in the
    // sets and throws if it isn't there.
    giveOptions(engine.sets, action, options);
    this.toggleExpand(options.set, true);
    this.toggleExpand(id, true);
    this.selected = { kind: 'action', id };
    this.changed();
    // Without an open document, the action is created but nothing is recorded yet.
    if (this.editor) engine.startRecording(id);
  }

  private async openOptions({ kind, id }: Pick<ActionRow, 'kind' | 'id'>): Promise<void> {
    const { app, engine } = this;
    if (kind === 'step') {
      // Steps have no options dialog, so opening one toggles whether it shows its dialogs. The
      // selected step is used, which the first click of a double click has already set.
      this.toggleModal({ steps: this.located?.step ? [this.located.step] : [] });
      return;
    }
    const found = findAction(engine.sets, id);
    if (found) {
      const { set, action } = found;
      const now = { title: 'Action Options', okLabel: 'OK', set: set.id, commandId: actionCommandId(id) };
      // `now` is spread last, so that its entries win over fields of the action with the same
      // name.
      const options = await askActionOptions(app, engine.sets, { ...action, ...now });
      if (!options) return;
      giveOptions(engine.sets, action, options);
    } else {
      // The id belongs to no action, so it is taken as that of a set. Cancelling, or leaving the
      // name empty, changes nothing.
      const set = engine.sets.find(each => each.id === id);
      const name = set && (await askName(app, 'Set Options', set.name));
      if (!name) return;
      set.name = name;
    }
    this.changed();
  }

  private async deleteSelected(): Promise<void> {
    const { app, engine, located } = this;
    if (!located || engine.recording) return;
    const { set, action, step, index } = located;
    if (step) {
      // Selects the step that moves into the gap, so that Delete can be pressed repeatedly. In
      // steps A, B, C, deleting B selects C, and deleting C selects B. After the last remaining
      // step, the action is selected.
      action!.steps.splice(index, 1);
      const next = action!.steps[index] ?? action!.steps.at(-1);
      this.selected = next ? { kind: 'step', id: next.id } : { kind: 'action', id: action!.id };
    } else {
      const message = action
        ? `Delete the action "${action.name}"?`
        : `Delete the set "${set.name}" and its ${set.actions.length} actions?`;
      const isSure = await app.dialogs.confirm({ title: 'Delete', message, okLabel: 'Delete', danger: true });
      if (isSure !== true) return;
      // Compares objects instead of using the index, which was taken before the dialog was shown.
      if (action) set.actions = set.actions.filter(each => each !== action);
      else engine.sets = engine.sets.filter(each => each !== set);
      this.selected = null;
    }
    this.changed();
  }

  private duplicate(): void {
    const { engine, located } = this;
    if (!located) return;
    this.selected = duplicateRow(engine.sets, located);
    engine.save();
  }

  private toggleOn({ steps }: Pick<ActionRow, 'steps'>): void {
    // A mixed state becomes all on: with two of three steps enabled, the first toggle enables the
    // third, and the next one disables all three.
    const on = !steps.every(step => step.on);
    for (const step of steps) step.on = on;
    this.engine.save();
  }

  private toggleModal({ steps }: Pick<ActionRow, 'steps'>): void {
    // Interactive steps are left out, because one of their dialogs had an answer that couldn't be
    // recorded and must be shown. If no other dialog steps remain, nothing is changed or saved.
    const asking = steps.filter(step => isDialogStep(step) && !step.interactive);
    if (!asking.length) return;
    const modal = !asking.every(step => step.modal);
    for (const step of asking) step.modal = modal;
    this.engine.save();
  }

  private async insertStep(
    make: (app: App) => ActionStep | undefined | Promise<ActionStep | undefined>,
  ): Promise<void> {
    const { action, index } = this.located ?? {};
    if (!action) {
      this.app.notify('Select an action first.');
      return;
    }
    // `make` may wait for the user, and returns nothing if there is no step to insert.
    const step = await make(this.app);
    if (!step) return;
    // Inserts after the selected step, so with index 1 the new step gets index 2. If the action
    // itself is selected, the step goes to the end. The new step is then selected, so several
    // insertions in a row keep their order.
    action.steps.splice(index! >= 0 ? index! + 1 : action.steps.length, 0, step);
    this.selected = { kind: 'step', id: step.id };
    this.toggleExpand(action.id, true);
    this.engine.save();
  }

  /* --- all sets --- */

  private async load(): Promise<boolean> {
    // An empty result leaves the sets as they are, and the returned false tells `replace` to stop.
    const sets = await chooseActions(this.app);
    if (!sets.length) return false;
    this.engine.sets.push(...sets);
    for (const { id } of sets) this.toggleExpand(id, true);
    this.engine.save();
    return true;
  }

  private async replace(): Promise<void> {
    const { engine } = this;
    // Remembers the sets from before loading, which are the ones to be removed. They go only after
    // new sets have been added, so a cancelled choice leaves them in place.
    const kept = new Set(engine.sets);
    if (!(await this.load())) return;
    engine.sets = engine.sets.filter(set => !kept.has(set));
    this.selected = null;
    this.changed();
  }

  private async replaceAll(
    title: string,
    message: string,
    okLabel: string,
    sets: () => ActionSet[],
  ): Promise<void> {
    if ((await this.app.dialogs.confirm({ title, message, okLabel, danger: true })) !== true) return;
    // `sets` is a function so that the new list is made only after the user has confirmed.
    this.engine.sets = sets();
    this.selected = null;
    this.changed();
  }

  private saveFile(): Promise<void> {
    // Saves the whole set around the selection, even if an action or a step is selected. Without a
    // selection, all sets go into the file.
    const set = this.located?.set;
    return saveActions(set ? [set] : this.engine.sets, set?.name ?? 'Actions');
  }

  override menu(): MenuSpec[] {
    // These values are read when the menu is built. Commands that use `action!` or `located!` rely
    // on their items being disabled when there is none.
    const { app, engine, editor, located, isIdle, buttonMode } = this;
    const action = located?.action;
    const item = (label: string, enabled: boolean, run: () => unknown): MenuSpec => ({ label, enabled, run });
    return [
      {
        label: 'Button Mode',
        checked: buttonMode,
        run: () => {
          this.buttonMode = !buttonMode;
          app.prefs.set('actionsButtonMode', this.buttonMode);
          this.update();
        },
      },
      '-',
      item('New Action...', isIdle, () => this.newAction()),
      item('New Set...', isIdle, () => this.newSet()),
      item('Duplicate', isIdle && !!located, () => this.duplicate()),
      item('Delete', isIdle && !!located, () => this.deleteSelected()),
      item('Play', isIdle && !!action && !!editor, () => this.play()),
      item('Play on All Open Documents', isIdle && !!action && app.editors.length > 0, () =>
        engine.playOnAll(action!.id),
      ),
      '-',
      item('Start Recording', isIdle && !!action, () => this.record()),
      item('Insert Menu Item...', !!action, () => this.insertStep(menuItemStep)),
      item('Insert Stop...', !!action, () => this.insertStep(stopStep)),
      item('Insert Selected Path', !!action && !!editor?.hasSelection(), () => this.insertStep(pathStep)),
      item('Select Object...', !!action, () => this.insertStep(selectStep)),
      '-',
      item('Action Options...', !!action, () => this.openOptions({ kind: 'action', id: action!.id })),
      item('Set Options...', !!located, () => this.openOptions({ kind: 'set', id: located!.set.id })),
      item('Playback Options...', true, () => askPlayback(app)),
      '-',
      item('Clear Actions', isIdle && engine.sets.length > 0, () =>
        this.replaceAll('Clear Actions', 'Delete every action set?', 'Clear', () => []),
      ),
      item('Reset Actions', isIdle, () =>
        this.replaceAll(
          'Reset Actions',
          'Replace all actions with the default set?',
          'Reset',
          defaultActionSets,
        ),
      ),
      item('Load Actions...', isIdle, () => this.load()),
      item('Replace Actions...', isIdle, () => this.replace()),
      item(located ? 'Save Set...' : 'Save Actions...', true, () => this.saveFile()),
    ];
  }
}
