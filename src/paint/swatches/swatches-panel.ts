/*
 * Shows the swatches of the open document as thumbnails or a list, and turns clicks, buttons and
 * menu commands into edits of that document. Outside calls arrive at `update`, which compares a
 * few values and calls `render` when one has changed. `render` drops stale ids from the selection
 * and passes the rows to the list. Methods that edit go through `change`, which makes one labelled
 * transaction, and then often through `select`, which renders again. View, filter, query and
 * selection are state of the panel itself, so whatever changes them has to render. Dialogs and
 * library code are loaded on first use.
 */
import { loadOnce } from '../../base/load-once';
import { pluralCount } from '../../base/plural-count';
import type { Document } from '../../core/document/document';
import type { Swatch } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { applySwatch } from '../../editing/operations/apply-swatch';
import { MIXED, matchingSwatchId, swatchMatchKey } from '../../engines/paint/paint';
import {
  deleteSwatches,
  duplicateSwatches,
  mergeSwatches,
  moveSwatches,
  swatchById,
  swatchesOf,
  swatchGroupsOf,
  ungroupColorGroups,
} from '../../engines/paint/swatches';
import { saveUserLibrary } from '../../files/libraries/user-libraries';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { fillStrokeWidget } from '../../shell/ui/fill-stroke-widget';
import { iconButton } from '../../shell/ui/small-controls';
import { focusedPaint } from '../focus/focused-paint';
import { recentColorsStrip } from '../focus/recent-colors';
import type { SwatchExportFormat } from '../libraries/library-files';
import { swatchLibraryMenu } from '../libraries/library-menu';
import { type LibrarySwatch, type SwatchLibrary, toLibrarySwatches } from '../libraries/library-swatch';
import { type AddColorsAs, type AddedColors, addSelectedColors, addUsedColors } from './add-colors';
import { editSwatch, renameGroup } from './edit-swatch';
import { newColorGroup } from './new-color-group';
import { newSwatchDialog } from './new-swatch';
import { isListView, NONE_ID, SWATCH_VIEWS, type SwatchViewId, swatchList } from './swatch-list';
import { type SwatchFilter, sortSwatches, swatchListRows, unusedSwatchIds } from './swatch-order';
import { swatchesMenu, swatchKindsMenu } from './swatches-menu';
import '../focus/paint-panel.css';
import './swatches-panel.css';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Returns the swatches that are selected in the Swatches panel. Undefined until the panel was opened. */
    selectedSwatches?: () => readonly Swatch[];
  }
}
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    swatchesView: string;
    swatchesThumbView: string;
    swatchesListView: string;
    /** Whether the search field is visible. */
    swatchesFind: boolean;
  }
}
// The views are plain strings here, so a stored value may be unknown to this code. `storedView`
// checks each one as it is read.
declarePreferences({
  swatchesView: 'mediumThumb',
  swatchesThumbView: 'mediumThumb',
  swatchesListView: 'smallList',
  swatchesFind: true,
});

/**
 * These modules are imported when a method first calls the loader, so opening the panel doesn't
 * load them.
 */
const recoloring = loadOnce(() => import('../recolor/recolor-dialog'));
const libraryPopover = loadOnce(() => import('../libraries/library-popover'));
const libraryFiles = loadOnce(() => import('../libraries/library-files'));

/** Lists the document's swatches. A click applies one to the focused paint. */
export class SwatchesPanel extends Panel {
  view: SwatchViewId = 'mediumThumb';
  findShown = true;
  show: NonNullable<SwatchFilter['show']> = 'all';
  query = '';
  /** Ids of the selected swatches and color groups, in the order of selection. */
  readonly selected = new Set<string>();

  /**
   * What the last `update` rendered from. Empty means that nothing comparable is on screen, which
   * forces the next `update` to render.
   */
  private renderKey: readonly unknown[] = [];
  private controls!: Controls;

  /**
   * The stored settings have to be read before `showView`, which copies them to the controls, and
   * the controls have to exist by then.
   */
  override build(): void {
    const { prefs } = this.app;
    this.view = storedView(prefs.get('swatchesView'));
    this.findShown = prefs.get('swatchesFind');
    this.controls = this.buildControls();
    const { squares, find, thumbs, lines, recent, list, libraries, editGroup, remove, options } =
      this.controls;
    // The callback uses `kinds` as the anchor of its own menu. That works because it runs on a
    // click, long after the constant was assigned.
    const kinds = iconButton('filter', 'Show Swatch Kinds Menu', () =>
      this.app.showMenuAt(kinds, swatchKindsMenu(this), 'Show swatch kinds'),
    );
    this.el.append(
      buildElement('div.swatches-head', squares.el, find, buildElement('span.spacer'), thumbs, lines),
      recent.el,
      list.el,
      buildElement(
        'div.swatches-foot',
        libraries,
        kinds,
        buildElement('span.spacer'),
        editGroup,
        options,
        iconButton('folder-plus', 'New Color Group', () => this.newGroup()),
        iconButton('plus', 'New Swatch', event => this.newSwatch(event.altKey)),
        remove,
      ),
    );
    this.showView();
    // Read anew on each call, so callers get the swatches as they are now. Without an editor the
    // id list is empty and `this.editor!` is never reached.
    this.app.selectedSwatches = () =>
      this.selectedSwatchIds().flatMap(id => swatchById(this.editor!.doc, id) ?? []);
  }

  /**
   * Compares by identity, so a change to the swatches is noticed when the root holds a new array.
   * Selection, view, filter and query aren't part of the comparison. The methods that change those
   * call `render` themselves.
   */
  override update(): void {
    const { editor, controls } = this;
    this.el.inert = !this.canEdit;
    if (!editor) {
      // The note replaces the list's content. With the old key kept, returning to the same
      // document with the same paint would count as unchanged and leave the note standing.
      this.renderKey = [];
      controls.list.el.replaceChildren(buildElement('p.panel-note', 'No document'));
      return;
    }
    controls.squares.refresh();
    controls.recent.refresh();
    const { key, paint } = focusedPaint(editor);
    // A real paint is reduced to its match key, so a new paint object with the same key causes no
    // rendering. `MIXED` and null stand for themselves.
    const look = paint && paint !== MIXED ? swatchMatchKey(paint) : paint;
    const { swatches, swatchGroups } = editor.doc.root;
    // Compared apart from the look, because two paints can look the same and be linked to
    // different swatches.
    const link = paint && paint !== MIXED && 'swatchId' in paint ? paint.swatchId : undefined;
    const renderKey = [swatches, swatchGroups, look, link, key];
    if (renderKey.every((part, i) => part === this.renderKey[i]) && this.renderKey.length) return;
    this.renderKey = renderKey;
    this.render();
  }

  override menu(): MenuSpec[] {
    return swatchesMenu(this);
  }

  /**
   * Keeps the order of selection and leaves out color groups as well as ids that the document no
   * longer has.
   */
  selectedSwatchIds(): string[] {
    const doc = this.editor?.doc;
    return doc ? [...this.selected].filter(id => swatchById(doc, id)) : [];
  }

  /**
   * Follows the order of groups in the document, unlike `selectedSwatchIds`, which follows the
   * order of selection.
   */
  selectedGroupIds(): string[] {
    const doc = this.editor?.doc;
    return doc ? swatchGroupsOf(doc).flatMap(({ id }) => (this.selected.has(id) ? id : [])) : [];
  }

  setView(id: SwatchViewId): void {
    this.view = id;
    this.app.prefs.set('swatchesView', id);
    // Remembered for each of the two kinds as well, so that the thumbnail and list buttons return
    // to the size last used there.
    this.app.prefs.set(isListView(id) ? 'swatchesListView' : 'swatchesThumbView', id);
    this.showView();
    this.render();
  }

  setFindShown(shown: boolean): void {
    this.findShown = shown;
    this.app.prefs.set('swatchesFind', shown);
    this.showView();
    // Hiding the field also clears the query. Otherwise the list would stay filtered with no
    // visible reason.
    if (shown) this.controls.find.focus();
    else this.search('');
  }

  /** Applies a swatch to the focused paint, or removes the paint for null. */
  applySwatch(swatch: Swatch | null): void {
    // Calls the imported function of the same name, not this method.
    if (this.editor) applySwatch(this.editor, this.editor.focusPaint, swatch);
  }

  /**
   * `direct` comes from an Alt-click on the plus button and is passed on to the dialog function.
   * Without a resulting id the selection stays as it was.
   */
  async newSwatch(direct = false): Promise<void> {
    const id = await newSwatchDialog(this.app, { direct });
    if (id) this.select([id]);
  }

  /**
   * Works on the item that was selected first. The Swatch Options button is enabled for exactly
   * one item, but other callers can come here with more.
   */
  async editSelected(): Promise<void> {
    const [id] = this.selected;
    if (!id) return;
    if (this.selectedGroupIds().includes(id)) await renameGroup(this.app, id);
    else await editSwatch(this.app, id);
  }

  async newGroup(): Promise<void> {
    const id = await newColorGroup(this.app, this.selectedSwatchIds());
    if (id) this.select([id]);
  }

  /**
   * Returns the selected color group, or the group that all selected swatches belong to. Null if there isn't
   * exactly one.
   */
  editableGroup(): string | null {
    const groups = this.selectedGroupIds();
    // A selected group takes precedence over selected swatches. Two or more groups give null,
    // whatever else is selected.
    if (groups.length) return groups.length === 1 ? groups[0] : null;
    const { doc } = this.editor ?? {};
    const known = new Set(doc && swatchGroupsOf(doc).map(({ id }) => id));
    const shared = new Set(this.selectedSwatchIds().map(id => swatchById(doc!, id)?.group ?? ''));
    // Swatches in groups `a` and `b` leave `b` in `others` and give null. Two swatches that are
    // both in `a` collapse to one entry in the set and give `a`.
    const [group = '', ...others] = [...shared].filter(id => known.has(id));
    return group && !others.length ? group : null;
  }

  /**
   * The default is worked out at the time of the call, so the button edits whatever group is
   * selected then. A double click passes its group explicitly.
   */
  async editColorGroup(group = this.editableGroup()): Promise<void> {
    if (!group) return;
    await (await recoloring()).openRecolorDialog(this.app, { group });
  }

  duplicateSelected(): void {
    const copies = this.change('Duplicate Swatches', doc => duplicateSwatches(doc, this.selectedSwatchIds()));
    if (copies) this.select(copies);
  }

  mergeSelected(): void {
    // Counted before the merge, because afterwards the ids of the merged swatches are filtered out
    // and the message would give too small a number.
    const { length } = this.selectedSwatchIds();
    const kept = this.change('Merge Swatches', doc => mergeSwatches(doc, this.selectedSwatchIds()));
    if (!kept) return;
    this.select([kept]);
    this.say(`Merged ${length} swatches into "${swatchById(this.editor!.doc, kept)?.name}".`);
  }

  /**
   * Takes the whole selection, color groups included. Deleting a group deletes the swatches in it,
   * too.
   */
  async deleteSelected(): Promise<void> {
    const { editor } = this;
    if (!editor || !this.selected.size) return;
    const sure = await this.app.dialogs.confirm({
      title: 'Delete Swatches',
      message: 'Delete the swatch selection?',
      okLabel: 'Delete',
      danger: true,
    });
    // The user may have switched documents while the dialog was open. The selection was confirmed
    // for the earlier one, so nothing is deleted then.
    if (sure !== true || this.editor !== editor) return;
    this.change('Delete Swatches', doc => deleteSwatches(doc, this.selected));
    this.select([]);
  }

  ungroupSelected(): void {
    // Read before the edit, since the ids are looked up in the document and the groups are gone
    // from it afterwards. The same list then takes them out of the selection, while selected
    // swatches stay selected.
    const groups = this.selectedGroupIds();
    this.change('Ungroup Color Group', doc => ungroupColorGroups(doc, groups));
    this.select([...this.selected].filter(id => !groups.includes(id)));
  }

  selectUnused(): void {
    const { editor } = this;
    if (!editor) return;
    const ids = unusedSwatchIds(editor.doc);
    // Kind filter and query are reset first, so that the swatches about to be selected aren't
    // hidden by either.
    this.show = 'all';
    this.search('');
    this.select(ids);
    this.say(
      ids.length
        ? `Selected ${pluralCount(ids.length, 'unused swatch', 'unused swatches')}.`
        : 'Every swatch is in use.',
      { isSeen: ids.length > 0 },
    );
  }

  /**
   * The import of the same name does the work and returns the new ids with a message for
   * `showAdded`.
   */
  addUsedColors(): void {
    if (this.editor) this.showAdded(addUsedColors(this.editor));
  }

  addSelectedColors(as?: AddColorsAs): void {
    if (this.editor) this.showAdded(addSelectedColors(this.editor, as));
  }

  sortBy(by: 'name' | 'kind'): void {
    this.change(by === 'name' ? 'Sort Swatches by Name' : 'Sort Swatches by Kind', doc =>
      sortSwatches(doc, by),
    );
  }

  setShow(show: SwatchesPanel['show']): void {
    this.show = show;
    this.render();
  }

  /** Opens a swatch library next to the panel. */
  async openLibraryFromMenu(library: SwatchLibrary): Promise<void> {
    // The libraries button serves as the anchor, also when the library comes from `importLibrary`
    // and no menu was open.
    (await libraryPopover()).openSwatchLibrary(this.app, library, this.controls.libraries);
  }

  async importLibrary(): Promise<void> {
    const library = await (await libraryFiles()).importSwatchLibrary(this.app);
    if (library) await this.openLibraryFromMenu(library);
  }

  async exportLibrary(format?: SwatchExportFormat): Promise<void> {
    await (await libraryFiles()).exportSwatchLibraryDialog(this.app, this.librarySwatches(), { format });
  }

  saveSwatchLibrary(): Promise<unknown> {
    return saveUserLibrary(this.app, 'swatches', {
      title: 'Save Swatch Library',
      items: this.librarySwatches(),
      defaultName: 'My Swatches',
    });
  }

  /** Returns the selected swatches and those of selected groups, or all swatches if none are selected. */
  private librarySwatches(): LibrarySwatch[] {
    const { selected, editor } = this;
    const chosen = toLibrarySwatches(
      editor!.doc,
      ({ id, group = '' }) => selected.has(id) || selected.has(group),
    );
    return chosen.length ? chosen : toLibrarySwatches(editor!.doc);
  }

  /** Edits the double-clicked item. */
  private async editItem(): Promise<void> {
    const [id] = this.selected;
    const [group] = this.selectedGroupIds();
    const paint = id && this.editor && swatchById(this.editor.doc, id)?.paint;
    // A color group goes first. A pattern swatch opens the pattern itself, provided that the
    // `pattern.edit` command is registered. Everything else, including a pattern without that
    // command, ends in `editSelected`.
    if (group) await this.editColorGroup(group);
    else if (paint && paint.type === 'pattern' && this.app.commands.get('pattern.edit'))
      await this.app.commands.run('pattern.edit', { patternId: paint.id });
    else await this.editSelected();
  }

  private showAdded({ ids, message }: AddedColors): void {
    if (ids.length) this.select(ids);
    // When nothing was added, the panel looks the same as before, so the message has to be shown
    // and not just announced.
    this.say(message, { isSeen: ids.length > 0 });
  }

  private move(ids: readonly string[], beforeId: string | null, groupId: string | null): void {
    this.change('Move Swatches', doc => moveSwatches(doc, ids, beforeId, groupId));
  }

  /**
   * Runs the edit as one transaction under the given label and returns the edit's result. Without
   * a document the edit doesn't run and the result is undefined, which callers test before they
   * select anything.
   */
  private change<T>(label: string, edit: (doc: Document) => T): T | undefined {
    const doc = this.editor?.doc;
    return doc?.transact(label, () => edit(doc));
  }

  /**
   * Shows a message. With `isSeen`, the result is already visible in the panel and the message is only
   * announced to screen readers.
   */
  private say(message: string, { isSeen = true } = {}): void {
    this.app.notify(message, { polite: isSeen });
  }

  /** Selects the given items. */
  private select(ids: Iterable<string>): void {
    this.selected.clear();
    for (const id of ids) this.selected.add(id);
    this.controls.list.focusOn([...this.selected][0] ?? null);
    this.render();
  }

  private search(query: string): void {
    this.query = query;
    // While the user types, the field already holds the query and isn't touched. Callers such as
    // `selectUnused` pass a text that the field doesn't have yet.
    if (this.controls.find.value !== query) this.controls.find.value = query;
    this.render();
  }

  private render(): void {
    const { editor, controls } = this;
    if (!editor) return;
    const { doc } = editor;
    const known = new Set([...swatchesOf(doc), ...swatchGroupsOf(doc)].map(({ id }) => id));
    // Undo or an edit elsewhere can remove selected items. Their ids have to go before the list
    // and the buttons below read the set. Deleting from a set while iterating over it is well
    // defined in JavaScript.
    for (const id of this.selected) if (!known.has(id)) this.selected.delete(id);
    const { paint } = focusedPaint(editor);
    // The None entry is left out during a search and when only gradients are shown. No paint marks
    // that entry as active, while mixed paints mark nothing.
    controls.list.render({
      view: this.view,
      rows: swatchListRows(doc, { show: this.show, query: this.query }),
      offersNone: !this.query && this.show !== 'gradient',
      active: paint === null ? NONE_ID : paint === MIXED ? null : matchingSwatchId(doc, paint),
      selected: this.selected,
    });
    controls.remove.disabled = !this.selected.size;
    controls.options.disabled = this.selected.size !== 1;
    controls.editGroup.disabled = !this.editableGroup();
  }

  /**
   * Brings only the search field and the two view buttons up to date. The rows change with the
   * next `render`.
   */
  private showView(): void {
    const { find, thumbs, lines } = this.controls;
    find.hidden = !this.findShown;
    thumbs.setAttribute('aria-pressed', String(!isListView(this.view)));
    lines.setAttribute('aria-pressed', String(isListView(this.view)));
  }

  private buildControls() {
    const { app } = this;
    const { prefs } = app;
    const find: HTMLInputElement = buildElement('input.swatches-find', {
      type: 'search',
      placeholder: 'Search',
      'aria-label': 'Search swatches',
      oninput: () => this.search(find.value),
      // Keeps typed keys from reaching key handlers on outer elements, which could take them for
      // shortcuts. Escape is let through to them.
      onkeydown: event => event.key !== 'Escape' && event.stopPropagation(),
    });
    const libraries = iconButton('library', 'Swatch Libraries Menu', () =>
      app.showMenuAt(
        libraries,
        swatchLibraryMenu(app, library => this.openLibraryFromMenu(library)),
        'Swatch libraries',
      ),
    );
    return {
      find,
      squares: fillStrokeWidget(app),
      recent: recentColorsStrip(app),
      thumbs: iconButton(
        'grid-view',
        'Show Swatches as Thumbnails',
        () => isListView(this.view) && this.setView(storedView(prefs.get('swatchesThumbView'))),
        { pressed: true },
      ),
      lines: iconButton(
        'list-view',
        'Show Swatches as List',
        () => !isListView(this.view) && this.setView(storedView(prefs.get('swatchesListView'))),
        { pressed: false },
      ),
      libraries,
      editGroup: iconButton('palette', 'Edit Color Group', () => this.editColorGroup()),
      options: iconButton('sliders-horizontal', 'Swatch Options', () => this.editSelected()),
      remove: iconButton('trash', 'Delete Swatch', () => this.deleteSelected()),
      list: swatchList({
        onSelect: () => this.render(),
        onApply: swatch => this.applySwatch(swatch),
        onEdit: () => this.editItem(),
        onDelete: () => this.deleteSelected(),
        onMove: (ids, beforeId, groupId) => this.move(ids, beforeId, groupId),
      }),
    };
  }
}

/**
 * Derived from the method, so a control added to its result is known here without a second
 * declaration.
 */
type Controls = ReturnType<SwatchesPanel['buildControls']>;

/** Returns the stored view. Earlier versions stored `list` for the list view. */
function storedView(stored: string): SwatchViewId {
  if (stored === 'list') return 'smallList';
  // An id that isn't among the known views falls back to medium thumbnails, also when it was
  // stored for the list.
  return SWATCH_VIEWS.find(({ id }) => id === stored)?.id ?? 'mediumThumb';
}
