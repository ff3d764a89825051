/*
 * Shows the grid presets in a dialog with a list on one side and the settings of the selected
 * preset on the other. `PresetList` holds the selection and outlives the dialog, so the chosen
 * preset can still be read from it after closing. Creating, editing and deleting change the stored
 * presets at once, whichever button closes the dialog; only applying waits for the result. After
 * each such change `render` reloads the presets and rebuilds the rows, so row elements must not be
 * kept across calls.
 */
import { clamp, roundTo } from '../../base/numbers';
import { formatLength } from '../../core/document/units';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { OpenedDialog } from '../../shell/ui/dialog-types';
import { smallButton } from '../../shell/ui/small-controls';
import { setTabStop } from '../../shell/ui/tab-stop';
import { askPresetName, defineGridDialog } from './define-grid-dialog';
import { applyPerspectivePreset } from './grid-actions';
import {
  allPerspectivePresets,
  deletePerspectivePreset,
  type PerspectivePreset,
  savePerspectivePreset,
  suggestedPresetName,
} from './grid-presets';
import { PERSPECTIVE_TYPE_LABELS } from './perspective-grid';
import '../../shell/panels/named-list-editor.css';
import './perspective-dialogs.css';

/** Opens the dialog that manages grid presets. Returns whether a preset was applied. */
export async function perspectivePresetsDialog(app: App): Promise<boolean> {
  const list = new PresetList(app);
  const applied = await app.dialogs.open({
    title: 'Perspective Grid Presets',
    className: 'perspective-presets',
    body: list.el,
    // A function, because `render` replaces the rows and an element taken earlier could be
    // detached.
    initialFocus: () => list.selectedItem,
    onOpen: opened => {
      list.opened = opened;
    },
    buttons: [{ label: 'Close' }, { label: 'Apply', value: true, primary: true, disabled: !app.editor }],
  });
  // Apply and a double-click on a row both give true. Any other result leaves the grid as it is.
  if (applied === true) applyPerspectivePreset(app, list.current);
  return applied === true;
}

class PresetList {
  readonly el: HTMLElement;
  opened: OpenedDialog | null = null;
  private readonly app: App;
  private presets: PerspectivePreset[] = [];
  /**
   * The selection is kept by name, not by object, since `render` loads the presets anew.
   */
  private selected = '';
  private readonly list = buildElement('div.named-list', {
    role: 'listbox',
    'aria-label': 'Presets',
    // Field initializers run before the constructor body sets `app`, so these handlers must reach
    // it lazily through `this`.
    onkeydown: event => this.onKey(event),
  });
  private readonly details = buildElement('dl.perspective-preset-details', { 'aria-live': 'polite' });
  private readonly edit = smallButton('Edit...', () => this.define(this.current.name));
  private readonly drop = smallButton('Delete', () => this.remove());

  constructor(app: App) {
    this.app = app;
    const add = smallButton('New...', () => this.define(null));
    this.el = buildElement(
      'div.perspective-presets-body',
      buildElement(
        'section',
        buildElement('h3', 'Presets'),
        this.list,
        buildElement('div.perspective-preset-buttons', add, this.edit, this.drop),
      ),
      buildElement('section', buildElement('h3', 'Settings'), this.details),
    );
    this.render();
  }

  /**
   * Falls back to the first preset when the selected name no longer exists, for example after a
   * deletion. Callers rely on there being at least one preset.
   */
  get current(): PerspectivePreset {
    return this.presets.find(({ name }) => name === this.selected) ?? this.presets[0];
  }

  get selectedItem(): HTMLElement | null {
    return this.list.querySelector('[aria-selected="true"]');
  }

  private render(): void {
    this.presets = allPerspectivePresets(this.app.prefs);
    const { current } = this;
    // Stores the name actually found, so that a fallback to the first preset becomes the real
    // selection and `select` compares against it.
    this.selected = current.name;
    // Has to be read before the rows are replaced: removing the focused row loses the focus, which
    // is then given to the new selected row.
    const hadFocus = this.list.contains(document.activeElement);
    const items = this.presets.map(preset =>
      buildElement(
        'div.named-list-item',
        {
          role: 'option',
          'aria-selected': String(preset === current),
          onclick: () => this.select(preset.name),
          // Does nothing without an editor, in line with the disabled Apply button.
          ondblclick: () => this.app.editor && this.opened?.close(true),
        },
        buildElement('span', preset.name),
        preset.builtin && buildElement('span.named-list-detail', 'Built-in'),
      ),
    );
    this.list.replaceChildren(...items);
    setTabStop(items, this.selectedItem ?? undefined);
    if (hadFocus) this.selectedItem?.focus();
    // Built-in presets can't be edited or deleted here. New stays enabled, since it starts from
    // their settings and asks for a name.
    this.edit.disabled = this.drop.disabled = !!current.builtin;
    this.details.replaceChildren(
      ...presetFacts(current).flatMap(([label, value]) => [
        buildElement('dt', label),
        buildElement('dd', value),
      ]),
    );
  }

  private select(name: string): void {
    // Don't rebuild the list: a double-click needs the same element twice.
    if (name === this.selected) return;
    this.selected = name;
    this.render();
    this.selectedItem?.focus();
    this.selectedItem?.scrollIntoView({ block: 'nearest' });
  }

  private onKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // Stops at the ends instead of wrapping. With five presets, ArrowDown on the last gives
    // clamp(5, 0, 4) = 4, the same name, and `select` returns early.
    const at = clamp(this.presets.indexOf(this.current) + step, 0, this.presets.length - 1);
    this.select(this.presets[at].name);
  }

  /** Edits the selected preset, or saves its changed settings under a new name if `kept` is null. */
  private async define(kept: string | null): Promise<void> {
    const { app } = this;
    if (!app.editor) {
      app.notify('Open a document to edit grid presets.');
      return;
    }
    const { name, settings } = this.current;
    const defined = await defineGridDialog(app, { ...settings, name }, false);
    // Asks for a name only when `kept` is null. Canceling the grid dialog or the name prompt
    // leaves `wanted` empty, and nothing is saved.
    const wanted =
      defined && (kept ?? (await askPresetName(app, suggestedPresetName(app.prefs, defined.type))));
    if (!wanted) return;
    await app.commands.attempt(() => {
      // Selects the name that saving returns. If saving throws, the assignment is skipped and the
      // earlier selection remains.
      this.selected = savePerspectivePreset(app.prefs, wanted, defined);
    });
    this.render();
    this.selectedItem?.scrollIntoView({ block: 'nearest' });
  }

  /**
   * The deleted name stays in `selected` until `render` finds no match and moves the selection to
   * the first preset.
   */
  private remove(): void {
    deletePerspectivePreset(this.app.prefs, this.current.name);
    this.render();
  }
}

function presetFacts({ settings }: PerspectivePreset): [label: string, value: string][] {
  const { type = 'two', units = 'pt', scale = 1, angle = 45, distance = 480, horizonHeight = 250 } = settings;
  // `every` falls back to `cell`, and `cell` to 30: a preset with only `cell` 20 shows a line
  // every 20 points, one with neither shows 30. The order matters, as a default can use only names
  // bound before it.
  const { cell = 30, every = cell, third } = settings;
  const length = (points: number) => formatLength(points, units);
  return [
    ['Type', PERSPECTIVE_TYPE_LABELS[type]],
    ['Grid line every', `${length(every)} at 1:${scale}`],
    ['Viewing angle', type === 'one' ? '—' : `${roundTo(angle, 1)}°`],
    ['Viewing distance', length(distance)],
    ['Horizon height', length(horizonHeight)],
    ...(type === 'three' && third
      ? [['Third vanishing point', `${length(third.x)}, ${length(third.y)}`] as [string, string]]
      : []),
  ];
}
