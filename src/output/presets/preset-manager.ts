/*
 * Shows the presets of one kind in a dialog and works on a copy of the user's own ones until OK is
 * pressed. Each change goes into the `own` map, after which `render` derives the visible entries
 * from it, repairs the selection and lets `refresh` update the buttons and the summary. Built-in
 * presets come from the registry and never enter the map. Cancelling just drops the manager, while
 * OK passes the map's contents to `store`, the one place that writes the preference.
 */
import { clamp } from '../../base/numbers';
import { deliverFiles } from '../../files/deliver-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { announce } from '../../shell/ui/notices/announce';
import { setTabStop } from '../../shell/ui/tab-stop';
import {
  mapPresets,
  type PresetEntry,
  type PresetKind,
  type PresetKindId,
  type PresetValues,
  presetEntries,
  presetFile,
  presetKind,
  readPresetFile,
  uniquePresetName,
  userPresets,
} from './preset-registry';
import '../../shell/panels/named-list-editor.css';
import './preset-manager.css';

/**
 * Lets the user create, edit, delete, import and export presets of a kind. Returns whether the changes were
 * saved.
 */
export async function presetManagerDialog(app: App, kind: PresetKindId): Promise<boolean> {
  const manager = new PresetManager(app, kind);
  const presets = await app.dialogs.open({
    title: presetKind(kind).title,
    className: 'preset-manager',
    body: manager.el,
    initialFocus: () => manager.selectedItem,
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: () => manager.presets }],
  });
  // An empty record is truthy, so confirming after deleting the last preset still saves that
  // deletion.
  if (presets) manager.store(presets as Record<string, object>);
  return !!presets;
}

/** Edits a copy of the user's presets. Only `store` saves them. */
class PresetManager<K extends PresetKindId> {
  readonly el: HTMLElement;
  private readonly app: App;
  private readonly id: K;
  private readonly kind: PresetKind<PresetValues[K]>;
  /**
   * Starts with the values as stored, without validation. They are normalized on their way into
   * `entries` and again in `store`.
   */
  private own: Map<string, object>;
  private entries: PresetEntry<PresetValues[K]>[] = [];
  /**
   * The selection is kept as a name rather than an index or element, so it survives sorting and
   * the rebuilding of the list.
   */
  private selected = '';
  private readonly list = buildElement('div.named-list', {
    role: 'listbox',
    onkeydown: event => this.onKey(event),
  });
  /** Focusable, so that it can be scrolled by keyboard. */
  private readonly summary = buildElement('dl.preset-summary', {
    tabindex: '0',
    'aria-label': 'Preset Settings',
    'aria-live': 'polite',
  });
  /**
   * Field initializers run before the constructor body, so the buttons exist by the time its
   * `render` call reaches `refresh`.
   */
  private readonly buttons = {
    add: this.button('plus', 'New…', () => this.edit(true)),
    edit: this.button('pencil', 'Edit…', () => this.edit(false)),
    remove: this.button('trash', 'Delete', () => this.remove()),
    import: this.button('upload', 'Import…', () => this.import()),
    export: this.button('download', 'Export…', () => this.export()),
  };

  constructor(app: App, id: K) {
    this.app = app;
    this.id = id;
    this.kind = presetKind(id);
    this.own = new Map(Object.entries(userPresets(app, id)));
    this.list.setAttribute('aria-label', `${this.kind.noun}s`);
    const { add, edit, remove, import: bring, export: take } = this.buttons;
    this.el = buildElement(
      'div.preset-manager-body',
      buildElement('h3', 'Presets'),
      this.list,
      buildElement('div.preset-buttons', add, edit, remove, buildElement('span.spacer'), bring, take),
      buildElement('h3', 'Preset Settings'),
      this.summary,
    );
    this.render();
  }

  get selectedItem(): HTMLElement | null {
    return this.list.querySelector('[aria-selected="true"]');
  }

  /** The user's presets by name. */
  get presets(): Record<string, object> {
    return Object.fromEntries(this.own);
  }

  /**
   * Replaces the whole preference instead of merging, which is what makes deletions and renames
   * take effect.
   */
  store(presets: Record<string, object>): void {
    const { key, normalize } = this.kind;
    this.app.prefs.set(key, mapPresets(presets, normalize) as never);
  }

  private get current(): PresetEntry<PresetValues[K]> | undefined {
    return this.entries.find(({ name }) => name === this.selected);
  }

  /** All names in use, including user presets hidden by a built-in one. */
  private get names(): string[] {
    return [...new Set([...this.entries.map(({ name }) => name), ...this.own.keys()])];
  }

  /**
   * Rebuilds the list from `own`. Must be called after every change to the map, because `current`
   * and the keyboard handling look at `entries`.
   */
  private render(): void {
    this.entries = presetEntries(this.id, Object.fromEntries(this.own));
    // Has to be read before the items are replaced, since removing the focused item from the
    // document also loses the focus.
    const hadFocus = this.list.contains(document.activeElement);
    // `current` searches the entries assigned above. If the selected name is gone, the first entry
    // takes over.
    this.selected = (this.current ?? this.entries[0])?.name ?? '';
    const items = this.entries.map(({ name, builtin }) =>
      buildElement(
        'div.named-list-item',
        {
          role: 'option',
          'aria-selected': String(name === this.selected),
          onclick: () => this.select(name),
          ondblclick: () => this.edit(false),
        },
        buildElement('span', name),
        builtin && buildElement('span.named-list-detail', 'Built-in'),
      ),
    );
    this.list.replaceChildren(...items);
    setTabStop(items, this.selectedItem ?? undefined);
    if (hadFocus) this.selectedItem?.focus();
    this.refresh();
  }

  /**
   * Updates the existing items instead of calling `render`, so the element that was clicked stays
   * in place for a double click to reach its handler.
   */
  private select(name: string): void {
    this.selected = name;
    const items = [...this.list.children] as HTMLElement[];
    // The items were created from `entries` in the same order, so the index links the two.
    items.forEach((item, i) => {
      item.setAttribute('aria-selected', String(this.entries[i].name === name));
    });
    setTabStop(items, this.selectedItem ?? undefined);
    this.selectedItem?.focus();
    this.selectedItem?.scrollIntoView({ block: 'nearest' });
    this.refresh();
  }

  private refresh(): void {
    const { current, buttons } = this;
    buttons.add.disabled = !this.kind.edit;
    buttons.edit.disabled = !current || current.builtin || !this.kind.edit;
    buttons.remove.disabled = !current || current.builtin;
    // Depends on the user's presets and not on the selection: with a built-in preset selected,
    // `export` writes all of the user's presets.
    buttons.export.disabled = !this.own.size;
    const rows = current ? this.kind.summary(current.values) : [];
    this.summary.replaceChildren(
      ...rows.flatMap(([label, text]) => [buildElement('dt', label), buildElement('dd', text)]),
    );
  }

  private async edit(isNew: boolean): Promise<void> {
    const { current, kind } = this;
    // Enter and double clicks get here without going through the buttons, so their disabled state
    // is not enough and the conditions are checked again.
    if (!kind.edit || (!isNew && (!current || current.builtin))) return;
    const { noun } = kind;
    // Only the visible names count as taken in the dialog. The suggested name for a new preset
    // also avoids user presets hidden behind a built-in one, which are in `names`.
    const listed = this.entries.map(({ name }) => name);
    const edited = await kind.edit(this.app, {
      name: isNew ? uniquePresetName(this.names, noun, true) : current!.name,
      values: current?.values ?? kind.normalize({}),
      title: isNew ? `${noun} Options (New)` : `${noun} Options`,
      names: isNew ? listed : listed.filter(name => name !== current!.name),
    });
    if (!edited) return;
    // A blank name becomes the noun itself, such as "Print Preset", or "Print Preset 2" if that is
    // listed.
    const name = edited.name.trim() || uniquePresetName(listed, noun);
    if (Object.hasOwn(kind.builtins, name)) {
      this.app.notify(`"${name}" is a built-in preset. Choose another name.`, { error: true });
      return;
    }
    // Removes the old name so that renaming doesn't leave two presets. This comes after the check
    // for built-in names, so a refused name leaves the original untouched.
    if (!isNew) this.own.delete(current!.name);
    this.own.set(name, kind.normalize(edited.values as object));
    this.selected = name;
    this.render();
  }

  private remove(): void {
    const { current } = this;
    if (!current || current.builtin) return;
    this.own.delete(current.name);
    this.selected = '';
    this.render();
    // `render` restores the focus only if it was inside the list. After a click on the Delete
    // button it was not, so the focus is moved explicitly.
    this.selectedItem?.focus();
  }

  private async export(): Promise<void> {
    const { current, kind, id } = this;
    // A selected user preset is exported alone under its own name. Otherwise all of the user's
    // presets go into one file named after the kind's title.
    const one = current && !current.builtin ? current : null;
    const presets = one ? { [one.name]: one.values as object } : Object.fromEntries(this.own);
    const text = JSON.stringify(presetFile(id, presets), null, 2);
    const blob = new Blob([text], { type: 'application/json' });
    const message = await deliverFiles(this.app, [{ name: `${one?.name ?? kind.title}.json`, blob }]);
    if (message) announce(message);
  }

  private async import(): Promise<void> {
    const [file] = await pickWithInput('.json,application/json', { multiple: false });
    if (!file) return;
    try {
      const presets = readPresetFile(this.id, parseJson(await file.text()));
      for (const [name, values] of Object.entries(presets)) {
        // Imports never overwrite. If "Mine" exists, an imported "Mine" becomes "Mine 2", and
        // names of built-in presets are numbered in the same way. The last imported preset ends up
        // selected.
        this.selected = uniquePresetName(this.names, name);
        this.own.set(this.selected, values as object);
        this.render();
      }
    } catch (error) {
      this.app.notify((error as Error).message || 'The presets could not be read.', { error: true });
    }
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const at = this.entries.findIndex(({ name }) => name === this.selected);
    // Clamping stops the selection at both ends instead of wrapping: with three entries, ArrowUp
    // at index 0 gives -1, which is clamped back to 0.
    if (step) this.select(this.entries[clamp(at + step, 0, this.entries.length - 1)].name);
    else if (event.key === 'Enter') void this.edit(false);
    else if (event.key === 'Delete' || event.key === 'Backspace') this.remove();
    else return;
    // Reached only for handled keys. Others, such as Tab, returned above and keep their normal
    // behavior, while a handled Enter doesn't travel on to elements around the list.
    event.preventDefault();
    event.stopPropagation();
  }

  private button(symbol: string, label: string, onclick: () => unknown): HTMLButtonElement {
    return buildElement('button.btn.small', { type: 'button', onclick }, icon(symbol, 14), label);
  }
}

/** Returns null for invalid JSON, which is then reported like any other invalid file. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
