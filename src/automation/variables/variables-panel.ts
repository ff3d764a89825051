import { pluralCount } from '../../base/plural-count';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { displayName } from '../../core/live/display-name';
import { isGraph } from '../../live/graph/graph-record';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { askName } from '../../shell/ui/ask-name';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { choices, iconButton } from '../../shell/ui/small-controls';
import { WordList } from '../../typography/proofing/word-list';
import { showDataSet } from './apply-data-set';
import { captureDataSet, deleteVariables, updateDataSet } from './data-sets';
import { exportEachDataSet } from './export-data-sets';
import { exportDataSets, importDataSets, loadLibrary, saveLibrary } from './variable-files';
import {
  type Binding,
  type DataSet,
  VARIABLE_TYPE_LABELS,
  type Variable,
  type VariableType,
} from './variable-types';
import {
  addVariable,
  allBindings,
  bindOnly,
  docDataSets,
  docVariables,
  nextVariableName,
  sanitizeVariableName,
  setVariableBinding,
  variableBindings,
} from './variables';
import './variables-panel.css';

/** For each type: the label of the undo step that binds a variable, and the objects that support it. */
const SLOTS: Readonly<Record<VariableType, { label: string; suits(node: Node): boolean }>> = {
  text: { label: 'Make Text Dynamic', suits: node => node.type === 'text' },
  visibility: { label: 'Make Visibility Dynamic', suits: () => true },
  image: { label: 'Make Linked File Dynamic', suits: node => node.type === 'image' },
  graph: { label: 'Make Graph Data Dynamic', suits: isGraph },
};

/** The panel for variables and data sets. */
export class VariablesPanel extends Panel {
  /** The id of the selected variable. */
  private selected: string | null = null;
  /** The data set that is being applied while its pictures load. */
  private wanted: { doc: Document; id: string } | null = null;
  private shownKey: readonly unknown[] = [];

  private readonly chosen = buildElement('span.variables-chosen');
  /** A menu instead of a list, so that the current entry can be chosen again. */
  private readonly chooser = buildElement(
    'button.variables-chooser',
    { type: 'button', 'aria-haspopup': 'menu', onclick: () => this.openSets() },
    this.chosen,
    icon('chevron-down', 12),
  );
  private readonly previous = iconButton('chevron-left', 'Previous Data Set', () => this.step(-1));
  private readonly next = iconButton('chevron-right', 'Next Data Set', () => this.step(1));
  private readonly capture = iconButton('camera', 'Capture Data Set', () => this.captureSet());
  private readonly list = new WordList({
    label: 'Variables',
    onChoose: index => this.pick(this.variables[index]),
    onRemove: () => this.remove(),
  });
  private readonly buttons = {
    text: iconButton('type', SLOTS.text.label, () => this.makeDynamic('text')),
    visibility: iconButton('eye', SLOTS.visibility.label, () => this.makeDynamic('visibility')),
    image: iconButton('image', SLOTS.image.label, () => this.makeDynamic('image')),
  };
  private readonly unbindButton = iconButton('unlink', 'Unbind Variable', () => this.unbind());
  private readonly add = iconButton('plus', 'New Variable', () => this.newVariable());
  private readonly removeButton = iconButton('trash', 'Delete Variable', () => this.remove());

  override build(): void {
    // The Delete key must delete the variable, not the selected objects.
    this.list.el.dataset.keepsKeys = '';
    // Selecting replaces the row elements, so `dblclick` would never fire.
    this.list.el.addEventListener('click', ({ detail }) => detail === 2 && void this.rename());
    this.list.el.addEventListener('keydown', event => this.pressKey(event));
    this.el.append(
      buildElement(
        'div.variables-sets',
        buildElement('span', { 'aria-hidden': 'true' }, 'Data Set'),
        this.chooser,
        this.previous,
        this.next,
        this.capture,
      ),
      buildElement(
        'div.variables-head.variables-row',
        { 'aria-hidden': 'true' },
        ['Variable', 'Type', 'Bound to'].map(title => buildElement('span', title)),
      ),
      this.list.el,
      buildElement(
        'div.variables-foot',
        ...Object.values(this.buttons),
        this.unbindButton,
        buildElement('span.spacer'),
        this.add,
        this.removeButton,
      ),
    );
  }

  override forget({ doc }: Editor): void {
    if (!this.shownKey.includes(doc)) return;
    this.shownKey = [];
    this.wanted = null;
    this.list.show([], -1, '');
  }

  override update(): void {
    const { editor, variables, dataSets } = this;
    const doc = editor?.doc;
    if (!variables.some(({ id }) => id === this.selected)) this.selected = null;
    const key = [doc, doc?.nodesVersion, editor?.selectionChanges, this.selected];
    if (this.shownKey.length && key.every((part, i) => part === this.shownKey[i])) return;
    this.shownKey = key;
    this.el.classList.toggle('disabled', !doc);
    this.showSets(dataSets);
    const bindings = doc ? allBindings(doc) : new Map<string, Binding[]>();
    this.list.show(
      variables.map(variable => rowOf(variable, bindings.get(variable.id) ?? [])),
      variables.findIndex(({ id }) => id === this.selected),
      doc
        ? 'Select a text object and choose Make Text Dynamic, or any object and Make Visibility Dynamic.'
        : 'Open a document to use variables.',
    );
    const target = this.target();
    for (const [slot, button] of Object.entries(this.buttons))
      button.disabled = !target || !SLOTS[slot as VariableType].suits(target);
    this.unbindButton.disabled = !this.boundSelection().length;
    this.add.disabled = !doc;
    this.removeButton.disabled = !this.selected;
    this.capture.disabled = !variables.length;
  }

  private showSets(dataSets: readonly DataSet[]): void {
    const { length } = dataSets;
    const name = this.current?.name ?? (length ? 'None shown' : 'No data sets');
    this.chosen.textContent = name;
    this.chooser.ariaLabel = `Data set: ${name}`;
    this.chooser.disabled = !length;
    this.previous.disabled = this.next.disabled = length < 2;
  }

  /** Choosing the current data set again fills objects that were bound since. */
  private openSets(): void {
    const { current } = this;
    const entries = this.dataSets.map(({ id, name }) => ({
      label: name,
      choice: true,
      checked: id === current?.id,
      run: () => this.apply(id),
    }));
    const { el } = this.app.showMenuAt(this.chooser, entries, 'Data set');
    el.querySelector<HTMLElement>('[aria-checked="true"]')?.focus();
  }

  private get variables(): readonly Variable[] {
    return this.editor ? docVariables(this.editor.doc) : [];
  }

  private get dataSets(): readonly DataSet[] {
    return this.editor ? docDataSets(this.editor.doc) : [];
  }

  private get current(): DataSet | undefined {
    return this.dataSets.find(({ id }) => id === this.editor?.doc.root.dataSet);
  }

  private get picked(): Variable | undefined {
    return this.variables.find(({ id }) => id === this.selected);
  }

  /** Returns the selected object if there is only one. */
  private target(): Node | null {
    const ids = this.editor?.topSelection() ?? [];
    return (ids.length === 1 && this.editor!.doc.get(ids[0])) || null;
  }

  private boundSelection(): Node[] {
    const { editor } = this;
    return (editor?.topSelection() ?? []).flatMap(id => {
      const node = editor!.doc.get(id);
      return node?.bindings ? node : [];
    });
  }

  private pressKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey } = event;
    if (ctrlKey || metaKey || key === 'Escape') return;
    event.stopPropagation();
    if (key === 'F2') void this.rename();
    else if (key === 'Enter' || key === ' ') this.pick(this.picked);
    else return;
    event.preventDefault();
  }

  /* --- variables --- */

  private pick(variable: Variable | undefined): void {
    const { editor } = this;
    if (!editor || !variable) return;
    this.selected = variable.id;
    this.selectNodes(variableBindings(editor.doc, variable.id));
    this.update();
  }

  /** Selects the bound objects that are visible and unlocked. */
  private selectNodes(bindings: readonly Binding[]): void {
    const editor = this.editor!;
    const { doc } = editor;
    const ids = new Set(bindings.map(({ node }) => node.id));
    const free = [...ids].filter(id => doc.layerOf(id) && !doc.isLocked(id) && !doc.isHidden(id));
    if (free.length) editor.select(free);
  }

  private makeDynamic(slot: VariableType): void {
    const { editor, picked } = this;
    const target = this.target();
    if (!editor || !target || !SLOTS[slot].suits(target)) return;
    const { doc } = editor;
    doc.transact(SLOTS[slot].label, () => {
      const isFree =
        picked?.type === slot && variableBindings(doc, picked.id).every(({ node }) => node.id === target.id);
      const name =
        slot === 'visibility' ? nextVariableName(doc, 'Visibility') : sanitizeVariableName(target.name);
      const { id } = isFree ? picked : addVariable(doc, slot, name);
      setVariableBinding(doc, target.id, slot, id);
      this.selected = id;
    });
    this.update();
  }

  private unbind(): void {
    const doc = this.editor?.doc;
    const bound = this.boundSelection();
    if (!doc || !bound.length) return;
    doc.transact('Unbind Variable', () => {
      for (const node of bound) bindOnly(doc, node, {});
    });
  }

  private async newVariable(): Promise<void> {
    const { app, editor } = this;
    const answer = await app.dialogs.form<{ name: string; type: VariableType }>({
      title: 'New Variable',
      fields: [
        { key: 'name', label: 'Name', value: '' },
        { key: 'type', label: 'Type', type: 'select', value: 'text', options: choices(VARIABLE_TYPE_LABELS) },
      ],
    });
    if (!answer || !editor) return;
    const { doc } = editor;
    this.selected = doc.transact('New Variable', () => addVariable(doc, answer.type, answer.name).id);
    this.update();
  }

  private async rename(): Promise<void> {
    const { app, editor, picked } = this;
    if (!editor || !picked) return;
    const given = await askName(app, 'Variable Options', picked.name);
    if (!given) return;
    const name = sanitizeVariableName(given);
    const { doc } = editor;
    const variables = docVariables(doc);
    if (variables.some(variable => variable.name === name && variable.id !== picked.id)) {
      app.notify(`A variable named ${name} already exists.`, { error: true });
      return;
    }
    const renamed = variables.map(variable => (variable.id === picked.id ? { ...variable, name } : variable));
    doc.transact('Rename Variable', () => doc.updateRoot({ variables: renamed }));
  }

  private async remove(): Promise<void> {
    const { app, editor, picked } = this;
    if (!editor || !picked) return;
    const { doc } = editor;
    const count = new Set(variableBindings(doc, picked.id).map(({ node }) => node.id)).size;
    if (count) {
      const objects = count === 1 ? 'object stays as it is' : `${count} objects stay as they are`;
      const isSure = await app.dialogs.confirm({
        title: 'Delete Variable',
        message: `Delete ${picked.name}? Its ${objects} now.`,
        okLabel: 'Delete',
        danger: true,
      });
      if (isSure !== true) return;
    }
    doc.transact('Delete Variable', () => deleteVariables(doc, [picked.id]));
  }

  /* --- data sets --- */

  /** Applies the next or previous data set, counted from the one that is still loading, if any. */
  private step(by: number): Promise<unknown> | undefined {
    const { dataSets, editor } = this;
    const { length } = dataSets;
    if (length < 2) return undefined;
    const from = this.wanted?.doc === editor?.doc ? this.wanted!.id : this.current?.id;
    const at = dataSets.findIndex(({ id }) => id === from);
    return this.apply(dataSets[(at + by + length) % length].id);
  }

  private apply(id: string): Promise<unknown> | undefined {
    const { app, editor } = this;
    if (!editor || !id) return undefined;
    const wanted = { doc: editor.doc, id };
    this.wanted = wanted;
    return app.commands.attempt(async () => {
      try {
        return await showDataSet(app, editor, id, () => this.wanted === wanted);
      } finally {
        if (this.wanted === wanted) this.wanted = null;
        this.shownKey = [];
        this.update();
      }
    });
  }

  private captureSet(): void {
    const doc = this.editor?.doc;
    doc?.transact('Capture Data Set', () => captureDataSet(doc));
  }

  /** Changes or deletes the current data set. */
  private changeSet(label: string, change: (set: DataSet) => DataSet | []): void {
    const { editor, current } = this;
    if (!editor || !current) return;
    const { doc } = editor;
    const dataSets = docDataSets(doc).flatMap(set => (set.id === current.id ? change(set) : set));
    const isThere = dataSets.some(({ id }) => id === current.id);
    doc.transact(label, () => doc.updateRoot({ dataSets, dataSet: isThere ? current.id : undefined }));
  }

  private async renameSet(): Promise<void> {
    const { app, current } = this;
    const name = current && (await askName(app, 'Rename Data Set', current.name));
    if (name) this.changeSet('Rename Data Set', set => ({ ...set, name }));
  }

  private async importCsv(): Promise<void> {
    const { app, editor } = this;
    const count = await importDataSets(app, editor);
    if (!count) return;
    await this.apply(docDataSets(editor!.doc).at(-count)!.id);
    app.notify(`Imported ${pluralCount(count, 'data set')}.`, { polite: true });
  }

  override menu(): MenuSpec[] {
    const { app, editor, variables, dataSets, picked, current } = this;
    const doc = editor?.doc;
    const target = this.target();
    const item = (label: string, enabled: unknown, run: () => unknown): MenuSpec => ({
      label,
      enabled: !!enabled,
      run,
    });
    return [
      item('New Variable...', doc, () => this.newVariable()),
      item('Delete Variable', picked, () => this.remove()),
      item('Variable Options...', picked, () => this.rename()),
      '-',
      ...Object.entries(SLOTS).map(([slot, { label, suits }]) =>
        item(label, target && suits(target), () => this.makeDynamic(slot as VariableType)),
      ),
      item('Unbind Variable', this.boundSelection().length, () => this.unbind()),
      '-',
      item('Capture Data Set', variables.length, () => this.captureSet()),
      item('Update Data Set', current, () =>
        doc!.transact('Update Data Set', () => updateDataSet(doc!, current!.id)),
      ),
      item('Rename Data Set...', current, () => this.renameSet()),
      item('Delete Data Set', current, () => this.changeSet('Delete Data Set', () => [])),
      item('Previous Data Set', dataSets.length > 1, () => this.step(-1)),
      item('Next Data Set', dataSets.length > 1, () => this.step(1)),
      '-',
      item('Select Bound Object', picked, () => this.pick(picked)),
      item('Select All Bound Objects', variables.length, () =>
        this.selectNodes([...allBindings(doc!).values()].flat()),
      ),
      '-',
      item('Import Data Sets (CSV)...', doc, () => this.importCsv()),
      item('Export Data Sets (CSV)...', dataSets.length, () => exportDataSets(editor!)),
      item('Export Each Data Set...', dataSets.length, () => exportEachDataSet(app, editor!)),
      '-',
      item('Load Variable Library...', doc, () => loadLibrary(app, editor!)),
      item('Save Variable Library...', variables.length, () => saveLibrary(editor!)),
    ];
  }
}

function rowOf({ name, type }: Variable, bindings: readonly Binding[]): HTMLElement {
  const nodes = new Set(bindings.map(({ node }) => node));
  const bound =
    nodes.size > 1 ? `${nodes.size} objects` : bindings.length ? displayName(bindings[0].node) : '—';
  return buildElement(
    'span.variables-row',
    [name, VARIABLE_TYPE_LABELS[type], bound].map(text => buildElement('span', text)),
  );
}
