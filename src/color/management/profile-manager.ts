/*
 * Shows the known color profiles in a dialog with a keyboard-operable list, buttons and details.
 * Buttons and keys change the profile store; the registry then emits `change`, and the open dialog
 * rebuilds its list from the registry. `render` rebuilds the rows and always ends in `select`,
 * which brings marking, focus, buttons and details in line with the selected id. The selection is
 * kept as an id rather than an element or entry, so it survives each rebuild.
 */
import { clamp } from '../../base/numbers';
import {
  listProfiles,
  type ProfileEntry,
  profileEvents,
} from '../../engines/color/profiles/profile-registry';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { setTabStop } from '../../shell/ui/tab-stop';
import {
  loadProfileFiles,
  PROFILE_SOURCE_LABELS,
  profileInfoRows,
  saveProfileFile,
} from './profile-controls';
import '../../shell/panels/named-list-editor.css';
import './profile-manager.css';

/** Opens a dialog to load, remove and save profiles. All changes apply immediately. */
export async function profileManagerDialog(app: App): Promise<void> {
  const manager = new ProfileManager(app);
  const off = profileEvents.on('change', () => manager.render());
  try {
    await app.dialogs.open({
      title: 'Color Profiles',
      className: 'profile-manager',
      body: manager.el,
      // A function, because rows are replaced on every render and an element taken now could be
      // gone when the dialog asks for it.
      initialFocus: () => manager.selectedItem,
      buttons: [{ label: 'Done', primary: true, value: true }],
    });
  } finally {
    // Runs however the dialog ends, so the registry doesn't keep calling a manager whose dialog is
    // closed.
    off();
  }
}

class ProfileManager {
  readonly el: HTMLElement;
  private readonly app: App;
  /**
   * In the same order as the children of `list`; `select` pairs the two by index.
   */
  private entries: ProfileEntry[] = [];
  private selected = '';
  private readonly list = buildElement('div.named-list', {
    role: 'listbox',
    'aria-label': 'Color profiles',
    onkeydown: event => this.onKey(event),
  });
  private readonly details = buildElement('dl.profile-details', { 'aria-live': 'polite' });
  private readonly keepButton = smallButton('Keep', () => this.keep());
  private readonly removeButton = smallButton('Remove', () => this.remove());
  private readonly saveButton = smallButton('Save as File…', () => saveProfileFile(this.app, this.selected));

  constructor(app: App) {
    this.app = app;
    this.el = buildElement(
      'div.profile-manager-body',
      this.list,
      buildElement(
        'div.profile-buttons',
        smallButton('Load…', () => this.load()),
        this.keepButton,
        this.removeButton,
        buildElement('span.spacer'),
        this.saveButton,
      ),
      buildElement(
        'p.profile-place',
        `Profiles you load are kept in ${placeOf(app)}. Documents carry the profiles assigned to them.`,
      ),
      buildElement('h3', 'Details'),
      this.details,
    );
    // No id is selected yet, so this selects the first profile. The list can't have focus at this
    // point, so none is moved.
    this.render();
  }

  get selectedItem(): HTMLElement | null {
    return this.list.querySelector('[aria-selected="true"]');
  }

  /**
   * Looked up anew each time. Undefined once the selected profile has left the list.
   */
  private get current(): ProfileEntry | undefined {
    return this.entries.find(({ id }) => id === this.selected);
  }

  render(): void {
    // The built-in Lab profile is only used for conversions.
    this.entries = listProfiles().filter(({ id }) => id !== 'lab');
    // Focus and scroll position are read before the rows are replaced, because removing the
    // focused row loses both.
    const hadFocus = this.list.contains(document.activeElement);
    const scroll = this.list.scrollTop;
    this.list.replaceChildren(
      ...this.entries.map(({ id, name, kind, source }) =>
        buildElement(
          'div.named-list-item',
          { role: 'option', onclick: () => this.select(id) },
          buildElement('span', name),
          buildElement('span.named-list-detail', `${kind} · ${PROFILE_SOURCE_LABELS[source]}`),
        ),
      ),
    );
    this.list.scrollTop = scroll;
    // Keeps the selection if its profile still exists, else takes the first entry; built-in
    // profiles ensure that there is one. Focus returns to the list only if it was there, so a
    // change elsewhere doesn't steal it.
    this.select((this.current ?? this.entries[0]).id, hadFocus);
  }

  private select(id: string, focus = true): void {
    this.selected = id;
    const items = [...this.list.children] as HTMLElement[];
    items.forEach((item, i) => {
      item.setAttribute('aria-selected', String(this.entries[i].id === id));
    });
    const { selectedItem, current } = this;
    // Keeps one row in the tab order, the selected one; the arrow keys reach the others.
    setTabStop(items, selectedItem ?? undefined);
    selectedItem?.scrollIntoView({ block: 'nearest' });
    if (focus) selectedItem?.focus();
    // Only a profile from a document can be kept, and only the user's own can be removed. Built-in
    // ones allow neither.
    this.keepButton.hidden = current?.source !== 'embedded';
    this.removeButton.disabled = current?.source !== 'user';
    this.saveButton.disabled = !current;
    this.details.replaceChildren(
      ...profileInfoRows(id).flatMap(([label, text]) => [
        buildElement('dt', label),
        buildElement('dd', text),
      ]),
    );
  }

  private async load(): Promise<void> {
    // With several files, the last valid one gets selected. If none was valid or chosen, the
    // selection stays.
    const last = (await loadProfileFiles(this.app)).at(-1);
    if (last) this.select(last.id);
  }

  private async keep(): Promise<void> {
    try {
      // Adding the same bytes turns the embedded entry into the user's own under the same id, so
      // the selection remains valid. Selecting it again moves focus to the row, as the Keep button
      // is now hidden.
      await this.app.iccProfiles!.add(this.current!.bytes()!);
      this.select(this.selected);
    } catch (error) {
      this.fail(error, 'The profile could not be kept.');
    }
  }

  private async remove(): Promise<void> {
    // The Delete key gets here without passing the disabled button, so the source is checked
    // again.
    if (this.current?.source !== 'user') return;
    try {
      await this.app.iccProfiles!.remove(this.selected);
      // The removed id no longer exists, so the selection moves to the first entry, with focus.
      this.select(this.entries[0].id);
    } catch (error) {
      this.fail(error, 'The profile could not be removed.');
    }
  }

  private fail(error: unknown, otherwise: string): void {
    this.app.notify((error as Partial<Error>)?.message || otherwise, { error: true });
  }

  private onKey(event: KeyboardEvent): void {
    // Undefined for keys other than the two arrows, which then fall through to the checks below.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Stepping is clamped to the list, so ArrowUp on the first row selects it again instead of
    // wrapping to the last.
    const at = this.entries.findIndex(({ id }) => id === this.selected);
    if (step) this.select(this.entries[clamp(at + step, 0, this.entries.length - 1)].id);
    else if (event.key === 'Delete' || event.key === 'Backspace') void this.remove();
    else return;
    // Reached only for handled keys. This stops the page from scrolling and keeps Delete from
    // acting on anything outside the list; other keys pass on untouched.
    event.preventDefault();
    event.stopPropagation();
  }
}

/** Describes where the user's profiles are stored. */
function placeOf({ iccProfiles, cirrane }: App): string {
  // Without a profile store the location is undefined and the default applies. In the cloud case,
  // `placeOf` takes precedence over the offline check.
  switch (iccProfiles?.location) {
    case 'cloud':
      if (cirrane?.placeOf) return 'your files';
      return cirrane?.offline ? 'this browser' : 'your Cirrane cloud';
    case 'memory':
      return 'this session only';
    default:
      return 'this browser';
  }
}
