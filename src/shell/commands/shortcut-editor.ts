/*
 * Shows a dialog for searching and changing keyboard shortcuts, and holds all edits in memory
 * until OK. openShortcutEditor builds a ShortcutEditor on copies of the stored sets and calls save
 * only if the dialog returns true. Edits go to the working copy, which keepWorking puts back into
 * the map of sets before a switch to another set or a save. A recorded key press runs from capture
 * through takeKey to assign, which also clears conflicting shortcuts and prepares Undo. Rendering
 * replaces all rows, so takeKey and goTo look up the new button to focus it.
 */
import { IS_MAC } from '../../base/platform';
import type { App } from '../app/app';
import { askName } from '../ui/ask-name';
import { buildElement } from '../ui/build-element';
import { iconButton, smallButton } from '../ui/small-controls';
import { setTabStop, stepFocus } from '../ui/tab-stop';
import { exportShortcutText } from './shortcut-export';
import {
  applyShortcutOverrides,
  copyShortcutSet,
  DEFAULT_SHORTCUT_SET,
  effectiveShortcut,
  findShortcutConflicts,
  keyEventShortcut,
  readShortcutSets,
  type ShortcutKind,
  type ShortcutOwner,
  type ShortcutSet,
  type ShortcutTarget,
  shortcutTargetLabel,
  shortcutTargets,
  writeShortcutSets,
} from './shortcut-sets';
import { shortcutDisplay } from './shortcuts';
import './shortcut-editor.css';

/** The shortcut of a command or tool before a change. */
type Before = ShortcutOwner & { shortcut: string };

const TABS: readonly (readonly [ShortcutKind, string])[] = [
  ['tools', 'Tools'],
  ['commands', 'Menu Commands'],
];

/** Opens the dialog for changing shortcuts. Changes are stored and applied on OK. Returns true for OK. */
export async function openShortcutEditor(app: App): Promise<boolean> {
  const editor = new ShortcutEditor(app);
  const result = await app.dialogs.open({
    title: 'Keyboard Shortcuts',
    className: 'wide',
    body: editor.el,
    initialFocus: () => editor.search,
    buttons: [
      {
        label: 'Export Text…',
        left: true,
        validate: () => {
          // Exports the working copy, so changes not yet confirmed with OK are in the text too.
          exportShortcutText(app, editor.active, editor.working);
          return false;
        },
      },
      { label: 'Cancel' },
      { label: 'OK', primary: true, value: true },
    ],
  });
  if (result !== true) return false;
  editor.save();
  return true;
}

/** The contents of the dialog. Works on a copy of the stored sets. */
class ShortcutEditor {
  readonly el: HTMLElement;
  readonly search: HTMLInputElement;
  active: string;
  /** The active set with all changes. */
  working: ShortcutSet;

  private readonly app: App;
  /**
   * Edits of the active set reach this map only through keepWorking or saveAs.
   */
  private readonly sets: Map<string, ShortcutSet>;
  private readonly targets: Record<ShortcutKind, ShortcutTarget[]>;
  private kind: ShortcutKind = 'tools';
  /** The last change, which Undo reverts. */
  private undoable: Before[] = [];
  /**
   * The row that waits for keys, or null. It is compared by identity, so it must be an object from
   * targets.
   */
  private capturing: ShortcutTarget | null = null;

  private readonly chooser: HTMLSelectElement;
  private readonly deleteButton: HTMLButtonElement;
  private readonly tabs: HTMLButtonElement[];
  private readonly list: HTMLElement;
  private readonly status: HTMLElement;

  constructor(app: App) {
    this.app = app;
    const stored = readShortcutSets(app.prefs);
    this.sets = new Map(Object.entries(stored.sets).map(([name, set]) => [name, copyShortcutSet(set)]));
    this.active = stored.active;
    // Default has no entry in the map, so it yields an empty set, in which every id keeps its
    // default shortcut.
    this.working = copyShortcutSet(this.sets.get(this.active));
    this.targets = { tools: shortcutTargets(app, 'tools'), commands: shortcutTargets(app, 'commands') };

    this.chooser = buildElement('select', {
      'aria-label': 'Shortcut set',
      onchange: () => this.choose(this.chooser.value),
    });
    this.deleteButton = smallButton('Delete Set', () => this.deleteSet());
    this.tabs = TABS.map(([kind, label]) =>
      buildElement(
        'button.shortcut-tab',
        { type: 'button', role: 'tab', dataset: { kind }, onclick: () => this.showKind(kind) },
        label,
      ),
    );
    this.search = buildElement('input', {
      type: 'search',
      placeholder: 'Search commands or keys',
      'aria-label': 'Search shortcuts',
      oninput: () => this.render(),
    });
    this.list = buildElement('div.shortcut-list', { role: 'table', 'aria-label': 'Shortcuts' });
    this.status = buildElement('p.shortcut-status', { role: 'status', 'aria-live': 'polite' });
    this.el = buildElement(
      'div.shortcut-editor',
      buildElement(
        'div.shortcut-sets',
        buildElement('span', 'Set'),
        this.chooser,
        smallButton('Save As…', () => void this.saveAs()),
        this.deleteButton,
      ),
      buildElement(
        'div.shortcut-tabs',
        {
          role: 'tablist',
          'aria-label': 'Shortcut kind',
          // The arrow keys move the focus and select the tab in one step. The focused element is
          // read after stepFocus, and defaultPrevented tells whether the key was handled; other
          // keys must not rebuild the list.
          onkeydown: event => {
            stepFocus(event, this.tabs, { ArrowLeft: -1, ArrowRight: 1 });
            const focused = document.activeElement as HTMLElement;
            if (event.defaultPrevented) this.showKind(focused.dataset.kind as ShortcutKind);
          },
        },
        this.tabs,
      ),
      this.search,
      this.list,
      this.status,
    );
    // These fill the elements made above, and rendering reads the search field, so they must come
    // last.
    this.refreshChooser();
    this.showKind('tools');
  }

  /** Stores all sets and applies the active one. */
  save(): void {
    // Must come before writing, since the latest edits of the active set may exist only in the
    // working copy.
    this.keepWorking();
    writeShortcutSets(this.app.prefs, { active: this.active, sets: Object.fromEntries(this.sets) });
    applyShortcutOverrides(this.app, this.working);
  }

  private keepWorking(): void {
    // Skips Default, which is never stored. The copy keeps later edits of the working set out of
    // the map.
    if (this.active !== DEFAULT_SHORTCUT_SET) this.sets.set(this.active, copyShortcutSet(this.working));
  }

  private refreshChooser(): void {
    const names = [DEFAULT_SHORTCUT_SET, ...[...this.sets.keys()].sort()];
    this.chooser.replaceChildren(...names.map(name => buildElement('option', { value: name }, name)));
    // Setting the value in code fires no change event, so this doesn't lead back to choose.
    this.chooser.value = this.active;
    this.deleteButton.disabled = this.active === DEFAULT_SHORTCUT_SET;
  }

  private choose(name: string): void {
    // Must run before the active name changes, or the edits would be stored under the name of the
    // newly chosen set.
    this.keepWorking();
    this.use(name);
    this.say('');
  }

  private use(name: string): void {
    this.active = name;
    this.working = copyShortcutSet(this.sets.get(name));
    this.undoable = [];
    this.refreshChooser();
    this.render();
  }

  private async saveAs(): Promise<void> {
    const isDefault = this.active === DEFAULT_SHORTCUT_SET;
    const offered = isDefault ? 'My Shortcuts' : `${this.active} copy`;
    const name = await askName(this.app, 'Save Shortcut Set', offered);
    if (!name) return;
    if (name === DEFAULT_SHORTCUT_SET) {
      this.say('“Default” is the built-in set; choose another name.');
      return;
    }
    // The edits go to the new name only. If “Custom” is edited and saved as “Mine”, “Custom” keeps
    // the state it last had in the map. An existing set with the new name is replaced.
    this.sets.set(name, copyShortcutSet(this.working));
    this.active = name;
    this.refreshChooser();
    this.say(`Saved “${name}”.`);
  }

  /**
   * Switches with use instead of choose, because keepWorking would put the deleted set back into
   * the map.
   */
  private deleteSet(): void {
    this.sets.delete(this.active);
    this.use(DEFAULT_SHORTCUT_SET);
    this.say('Set deleted; Default is active.');
  }

  private showKind(kind: ShortcutKind): void {
    this.kind = kind;
    this.capturing = null;
    for (const tab of this.tabs) tab.setAttribute('aria-selected', String(tab.dataset.kind === kind));
    setTabStop(
      this.tabs,
      this.tabs.find(tab => tab.dataset.kind === kind),
    );
    this.render();
    this.list.scrollTop = 0;
  }

  private say(message: string, ...buttons: HTMLElement[]): void {
    // Replaces the buttons along with the text, so an Undo button lasts only until the next
    // message.
    this.status.replaceChildren(message, ...buttons);
  }

  /* --- the list --- */

  private render(): void {
    const wanted = this.search.value.trim().toLowerCase();
    const rows: HTMLElement[] = [];
    let group = '';
    for (const target of this.targets[this.kind]) {
      const shortcut = this.shortcutOf(target);
      // Both the displayed and the written form can be searched: on macOS, “⌘k” and “mod+k” both
      // find Mod+K.
      const texts = [target.label, target.group, shortcutDisplay(shortcut), shortcut];
      if (wanted && !texts.some(text => text.toLowerCase().includes(wanted))) continue;
      // A heading is added only before a row that passed the search, so groups without matches
      // show none. A menu continuing after a submenu gets its heading again.
      if (this.kind === 'commands' && target.group !== group) {
        group = target.group;
        rows.push(
          buildElement(
            'div.shortcut-group',
            { role: 'row' },
            buildElement('span', { role: 'rowheader' }, group),
          ),
        );
      }
      rows.push(this.row(target, shortcut));
    }
    if (!rows.length) rows.push(buildElement('p.panel-empty', 'No matching commands.'));
    this.list.replaceChildren(...rows);
  }

  private shortcutOf({ kind, id }: ShortcutOwner): string {
    return effectiveShortcut(this.app, kind, id, this.working);
  }

  private row(target: ShortcutTarget, shortcut: string): HTMLElement {
    const { kind, id, label } = target;
    const shown = shortcutDisplay(shortcut);
    const key: HTMLButtonElement = buildElement(
      'button.shortcut-key',
      {
        type: 'button',
        dataset: { target: `${kind} ${id}` },
        'aria-label': `${label} shortcut: ${shown || 'none'}. Press Enter to change.`,
        onclick: () => this.capture(target, key),
        onkeydown: event => this.takeKey(event, target),
        // Leaving the button cancels recording. The check skips buttons that aren't recording, and
        // those removed by a render after capturing was reset.
        onblur: () => this.capturing === target && this.endCapture(),
      },
      shown || '—',
    );
    // Without a shortcut this is an empty string, and a gap takes the place of the button below.
    const remove =
      shortcut &&
      iconButton('x', `Remove the shortcut of ${label}`, () => {
        this.assign(target, '');
        this.focusKey(target);
      });
    if (remove) remove.dataset.tip = 'Remove shortcut';
    // An empty string counts as a change too: it means the shortcut was removed, while a missing
    // id means the default.
    const changed = Object.hasOwn(this.working[kind], id);
    return buildElement(
      changed ? 'div.shortcut-row.changed' : 'div.shortcut-row',
      { role: 'row' },
      buildElement('span', { role: 'cell' }, label),
      buildElement('span.shortcut-keys', { role: 'cell' }, key, remove || buildElement('span.shortcut-gap')),
    );
  }

  private focusKey({ kind, id }: ShortcutOwner): void {
    // Finds the button by kind and id, which survive a render, unlike the element itself. Does
    // nothing if the search hides the row.
    this.list.querySelector<HTMLElement>(`[data-target="${CSS.escape(`${kind} ${id}`)}"]`)?.focus();
  }

  /* --- recording a shortcut --- */

  private capture(target: ShortcutTarget, key: HTMLElement): void {
    this.capturing = target;
    key.textContent = 'Type keys…';
    key.classList.add('capturing');
    key.setAttribute('aria-label', `New shortcut for ${target.label}. Type the keys, or Escape to cancel.`);
    // Some browsers don't focus a button when it is clicked, but the key and blur handlers need
    // the focus.
    key.focus();
  }

  private endCapture(): void {
    this.capturing = null;
    this.render();
  }

  private takeKey(event: KeyboardEvent, target: ShortcutTarget): void {
    // When not recording, keys keep their usual effect, so Enter can press the button and Tab can
    // leave it.
    if (this.capturing !== target) return;
    event.preventDefault();
    event.stopPropagation();
    // The Enter key that started recording may still be held.
    if (event.repeat) return;
    if (event.key === 'Escape') {
      this.endCapture();
      this.focusKey(target);
      return;
    }
    const shortcut = keyEventShortcut(event, IS_MAC);
    // Only modifiers are down so far, so recording goes on: Shift alone is ignored, and K pressed
    // with it then gives Shift+K.
    if (!shortcut) return;
    if (target.kind === 'tools' && /\b(Mod|Ctrl)\+/.test(shortcut)) {
      this.say(
        IS_MAC
          ? "Tool shortcuts can't use ⌘ or ⌃. Use a key, optionally with Shift or ⌥."
          : "Tool shortcuts can't use Ctrl. Use a key, optionally with Shift or Alt.",
      );
      // Recording stays on after the message, so another key can be typed at once.
      return;
    }
    // Reset before assign renders, since removing the focused button can fire blur, which would
    // otherwise end the capture and render again in the middle.
    this.capturing = null;
    this.assign(target, shortcut);
    this.focusKey(target);
  }

  /* --- changes --- */

  /** Assigns a shortcut and removes it from all other commands and tools. */
  private assign(target: ShortcutTarget, shortcut: string): void {
    // Needed first, because keepWorking drops edits made while Default is active.
    if (this.active === DEFAULT_SHORTCUT_SET) this.startSet();
    const conflicts = findShortcutConflicts(this.app, shortcut, this.working, target);
    // Records the shortcuts in effect before the lines below overwrite them. If A takes Mod+K from
    // B, this holds A with its old shortcut and B with Mod+K.
    this.undoable = [target, ...conflicts].map(({ kind, id }) => ({
      kind,
      id,
      shortcut: this.shortcutOf({ kind, id }),
    }));
    // Stores an empty string instead of deleting the id, since a missing id would bring the
    // default back and with it the conflict. It also switches off alternative shortcuts.
    for (const { kind, id } of conflicts) this.working[kind][id] = '';
    this.working[target.kind][target.id] = shortcut;
    this.render();

    const shown = shortcutDisplay(shortcut);
    if (conflicts.length) {
      const names = conflicts.map(
        each => shortcutTargetLabel(this.app, each) + (each.kind === 'tools' ? ' (tool)' : ''),
      );
      this.say(
        `${shown} was used by ${names.join(', ')}; it no longer has a shortcut.`,
        smallButton('Go to Conflict', () => this.goTo(conflicts[0])),
        smallButton('Undo', () => this.undo()),
      );
    } else {
      // Removing a shortcut ends up here too, because an empty shortcut never has conflicts.
      const label = shortcutTargetLabel(this.app, target);
      this.say(shortcut ? `${label}: ${shown}` : `${label} has no shortcut now.`);
    }
  }

  /** Creates a new set for the first change, since the default set can't be changed. */
  private startSet(): void {
    let name = 'Custom';
    // Takes the first free name: with “Custom” and “Custom 2” present, the new set becomes “Custom
    // 3”.
    for (let n = 2; this.sets.has(name); n++) name = `Custom ${n}`;
    this.sets.set(name, copyShortcutSet());
    this.active = name;
    this.refreshChooser();
  }

  private undo(): void {
    // Restores the target and everything that lost its shortcut to it. A set created by startSet
    // for the change stays active.
    for (const { kind, id, shortcut } of this.undoable) this.working[kind][id] = shortcut;
    this.undoable = [];
    this.render();
    this.say('Change undone.');
  }

  private goTo(conflict: ShortcutOwner): void {
    // A search could hide the conflicting row, and then there would be no button to focus.
    this.search.value = '';
    if (conflict.kind !== this.kind) this.showKind(conflict.kind);
    else this.render();
    this.focusKey(conflict);
  }
}
