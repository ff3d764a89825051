/*
 * Draws the Libraries panel and turns clicks, keys and menu commands into calls on the library
 * store. What it shows is derived afresh from the store, two preferences (the selected library and
 * the view) and the search text, so a change to one of them is followed by a full render. Items
 * enter through the Add menu, which captures the selection and hands the records to the store, and
 * leave through a tile, which applies its item to the active document. Dialogs for creating,
 * renaming, importing and deleting report back here only so that the right library gets selected.
 */
import { pluralCount } from '../base/plural-count';
import type { App } from '../shell/app/app';
import { menuItems } from '../shell/commands/menu-items';
import type { MenuSpec } from '../shell/commands/menu-types';
import { contextMenu, popupMenu } from '../shell/commands/popup-menu';
import { Panel } from '../shell/panels/panel';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { emptyNote, iconButton, optionElements } from '../shell/ui/small-controls';
import { itemsPerLine, setTabStop, stepFocus } from '../shell/ui/tab-stop';
import { applyLibraryItem } from './apply-item';
import { type CaptureKind, canCapture, captureLibraryItems } from './capture-items';
import { LIBRARY_ITEM_KINDS, LIBRARY_KIND_LABELS, type Library, type LibraryItem } from './library';
import {
  createLibrary,
  deleteLibrary,
  exportLibrary,
  importLibrary,
  renameItem,
  renameLibrary,
} from './library-dialogs';
import type { LibraryStore } from './library-store';
import { ACTIONS, libraryTile } from './library-tile';
import './libraries-panel.css';

type View = 'grid' | 'list';

/** The maximum number of other libraries in the "copy to" menu. */
const MOST_COPIES = 12;

/** The entries of the Add menu, with the kind of item that each one creates. */
const ADD_ENTRIES: readonly (readonly [label: string, kind: CaptureKind] | '-')[] = [
  ['Graphic', 'graphic'],
  ['Fill Color', 'fill'],
  ['Stroke Color', 'stroke'],
  ['Graphic Style', 'graphicStyle'],
  '-',
  ['Character Style', 'characterStyle'],
  ['Paragraph Style', 'paragraphStyle'],
  ['Text', 'text'],
];

/** Shows the user's libraries. Clicking an item applies it to the active document. */
export class LibrariesPanel extends Panel {
  private readonly store: LibraryStore;
  private readonly chooser: HTMLSelectElement = buildElement('select.select', {
    'aria-label': 'Library',
    onchange: () => this.choose(this.chooser.value),
  });
  private readonly options = iconButton('ellipsis', 'Library options', () =>
    this.app.showMenuAt(this.options, this.libraryMenu(), 'Library options'),
  );
  private readonly search = buildElement('input.libraries-search', {
    type: 'search',
    placeholder: 'Search this library',
    'aria-label': 'Search library',
    oninput: () => this.render(),
    onkeydown: event => {
      // Keeps typed keys from handlers further up, which could take them for shortcuts. Escape is
      // let through so that they can still react to it.
      if (event.key !== 'Escape') event.stopPropagation();
    },
  });
  private readonly views: Readonly<Record<View, HTMLButtonElement>> = {
    grid: iconButton('layout-grid', 'Show as Grid', () => this.setView('grid')),
    list: iconButton('list-bullets', 'Show as List', () => this.setView('list')),
  };
  private readonly content = buildElement('div.libraries-content', {
    onkeydown: event => {
      const tiles = this.tiles();
      // Measured at each key press, because the number of tiles per line depends on the layout.
      // With 4 per line, the down arrow moves 4 tiles on. The tiles of all sections count as one
      // sequence.
      const line = itemsPerLine(tiles);
      stepFocus(event, tiles, { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -line, ArrowDown: line });
    },
  });
  private readonly add: HTMLButtonElement = buildElement(
    'button.btn',
    { type: 'button', onclick: () => this.openAddMenu() },
    icon('plus', 14),
    'Add',
  );
  private readonly place = buildElement('span.panel-note');

  constructor(app: App) {
    super(app);
    // Installing libraries sets this field before it registers the panel, so the store exists by
    // now.
    this.store = app.libraries!;
  }

  override build(): void {
    this.el.append(
      buildElement('div.libraries-row', this.chooser, this.options),
      buildElement('div.libraries-row', this.search, this.views.grid, this.views.list),
      this.content,
      buildElement('div.libraries-foot', this.add, this.place),
    );
    // Changes that arrive while the panel is hidden aren't drawn; shown() renders when it appears
    // again.
    this.app.own(this.store.onChange(() => this.visible && this.render()));
  }

  override shown(): void {
    super.shown();
    // Renders before loading, so the panel shows what is known, or a loading note, without
    // waiting. The change listener from build() draws later updates.
    this.render();
    void this.app.commands.attempt(() => this.store.load());
  }

  override update(): void {
    this.add.disabled = !this.library;
  }

  override menu(): MenuSpec[] {
    const { library, view } = this;
    const has = !!library;
    // Taken apart by position, so the order must match the array in libraryActions. libraryMenu
    // depends on the same order.
    const [create, rename, duplicate, remove, take, give] = this.libraryActions('...');
    const viewEntry = (label: string, of: View): MenuSpec => ({
      label,
      choice: true,
      checked: view === of,
      run: () => this.setView(of),
    });
    return [
      create,
      rename,
      duplicate,
      remove,
      '-',
      { label: 'Add from Selection', submenu: this.addMenu() },
      '-',
      viewEntry('View as Grid', 'grid'),
      viewEntry('View as List', 'list'),
      { label: 'Sort by Name', enabled: has && library.items.length > 1, run: () => this.sortItems() },
      '-',
      take,
      give,
    ];
  }

  /** The selected library, or else the first one. */
  private get library(): Library | undefined {
    const { store } = this;
    // The stored id can belong to a library that was deleted or isn't loaded. Falling back on each
    // read means the preference needn't be repaired.
    return store.get(this.app.prefs.get('librariesCurrent')) ?? store.libraries[0];
  }

  private get view(): View {
    // The preference is a plain string, so every value except 'list' counts as the grid.
    return this.app.prefs.get('librariesView') === 'list' ? 'list' : 'grid';
  }

  private choose(id: string | undefined): void {
    // The id is undefined when no library is left, for example after the last one was deleted. The
    // preference then holds null.
    this.app.prefs.set('librariesCurrent', id ?? null);
    this.render();
  }

  private setView(view: View): void {
    this.app.prefs.set('librariesView', view);
    this.render();
  }

  /**
   * Rebuilds the chooser and all tiles. The old elements are discarded, so nothing may keep state
   * in them or hold on to them.
   */
  private render(): void {
    const { library, store, view } = this;
    const { libraries, location } = store;
    const entries = libraries.map(({ id, name }) => ({ value: id, label: name }));
    this.chooser.replaceChildren(
      ...optionElements(entries.length ? entries : [{ value: '', label: 'No libraries' }]),
    );
    // Must come after the options are replaced, since a select ignores a value that none of its
    // options has. Without a library, the empty value matches the "No libraries" option.
    this.chooser.value = library?.id ?? '';
    this.chooser.disabled = !libraries.length;
    for (const each of ['grid', 'list'] as const) this.views[each].ariaPressed = String(view === each);
    this.content.dataset.view = view;
    this.place.textContent = this.placeText(location);
    this.content.replaceChildren(...this.contents(library));
    const tiles = this.tiles();
    // The tiles are new, so keyboard access starts at the first one again.
    setTabStop(tiles, tiles[0]);
    this.update();
  }

  private contents(library: Library | undefined): HTMLElement[] {
    // Without a library there are two cases: after loading, the user is invited to create one;
    // before that, the panel only says that it is loading.
    if (!library) return this.store.loaded ? this.invitation() : [emptyNote('Loading libraries…')];
    const query = this.search.value.trim().toLowerCase();
    // An item matches by its name or by the label of its kind. An empty query is contained in
    // every text, so it shows everything.
    const isShown = ({ name, kind }: LibraryItem) =>
      [name, LIBRARY_KIND_LABELS[kind]].some(text => text.toLowerCase().includes(query));
    const shown = library.items.filter(isShown);
    if (!shown.length) {
      const empty = 'This library is empty. Select artwork or text and choose Add.';
      return [emptyNote(query ? 'No matching assets.' : empty)];
    }
    // Sections follow the fixed order of the kinds, and items keep their library order within a
    // section. Kinds without a match get no section.
    return LIBRARY_ITEM_KINDS.flatMap(kind => {
      const items = shown.filter(item => item.kind === kind);
      if (!items.length) return [];
      // Counts the items that match the search, not all of that kind in the library.
      const title = `${LIBRARY_KIND_LABELS[kind]} (${items.length})`;
      return buildElement(
        'section',
        { 'aria-label': title },
        buildElement('h3.section-title', title),
        buildElement(
          'div.libraries-tiles',
          items.map(item => this.tile(library, item)),
        ),
      );
    });
  }

  private invitation(): HTMLElement[] {
    const text = 'Keep colors, graphics and styles you use often in a library, ready in every document.';
    const create = buildElement(
      'button.btn.primary',
      { type: 'button', onclick: () => this.attempt(() => this.create()) },
      'Create Library',
    );
    return [emptyNote(text), buildElement('div.libraries-start', create)];
  }

  /**
   * The order of the checks matters: being offline is reported before the text depends on where
   * the files are kept.
   */
  private placeText(location: LibraryStore['location']): string {
    const { cirrane } = this.app;
    if (location === 'memory') return '';
    if (location === 'local') return 'Saved in this browser. Sign in to keep libraries in your cloud.';
    if (cirrane?.offline) return 'Saved on this device';
    return cirrane?.placeOf ? 'Saved with your files' : 'Saved in your Cirrane cloud';
  }

  private tile(library: Library, item: LibraryItem): HTMLElement {
    return libraryTile(library.id, item, {
      use: () => this.use(item),
      remove: () => this.store.removeItems(library.id, [item.id]),
      rename: () => this.attempt(() => renameItem(this.app, this.store, library, item)),
      menu: (x, y) => contextMenu(this.app, this.itemMenu(library, item), x, y, 'Library item'),
    });
  }

  private tiles(): HTMLElement[] {
    return [...this.content.querySelectorAll<HTMLElement>('.libraries-tile')];
  }

  /**
   * Checks for a document first, because applyLibraryItem would just return false without telling
   * the user anything.
   */
  private use(item: LibraryItem): void {
    if (this.editor) this.attempt(() => applyLibraryItem(this.app, item));
    else this.app.notify('Open a document to use library assets.');
  }

  private itemMenu(library: Library, item: LibraryItem): MenuSpec[] {
    const { store, app } = this;
    const action = ACTIONS[item.kind];
    // Leaves out the library that already holds the item and limits the rest, so the menu stays
    // short with many libraries.
    const others = store.libraries.filter(({ id }) => id !== library.id).slice(0, MOST_COPIES);
    return [
      {
        label: action === 'Place' ? 'Place Copy' : action,
        enabled: !!this.editor,
        run: () => this.use(item),
      },
      { label: 'Rename…', run: () => renameItem(app, store, library, item) },
      ...others.map(({ id, name }) => ({
        label: `Copy to ${name}`,
        run: () => store.addItems(id, [item]),
      })),
      '-',
      { label: 'Delete', run: () => store.removeItems(library.id, [item.id]) },
    ];
  }

  private libraryMenu(): MenuSpec[] {
    const [create, rename, duplicate, remove, take, give] = this.libraryActions('…');
    // Unlike in menu(), deleting stands last and behind a separator.
    return [create, rename, duplicate, '-', take, give, '-', remove];
  }

  /**
   * Returns the actions in the order create, rename, duplicate, delete, import, export, which both
   * callers rely on. The library is read when the menu is built, so an entry acts on the one
   * selected at that time. The entries that assert a library are disabled when there is none.
   */
  private libraryActions(dots: string): MenuSpec[] {
    const { app, store, library } = this;
    const enabled = !!library;
    return [
      { label: `New Library${dots}`, run: () => this.create() },
      { label: `Rename Library${dots}`, enabled, run: () => renameLibrary(app, store, library!) },
      {
        label: 'Duplicate Library',
        enabled,
        run: async () => this.choose((await store.duplicate(library!.id))?.id),
      },
      {
        label: `Delete Library${dots}`,
        enabled,
        run: async () => {
          // Selects the first remaining library, but only if the deletion went ahead; after a
          // cancelled dialog the selection stays.
          if (await deleteLibrary(app, store, library!)) this.choose(store.libraries[0]?.id);
        },
      },
      {
        label: `Import Library${dots}`,
        run: async () => {
          const imported = await importLibrary(app, store);
          if (imported) this.choose(imported.id);
        },
      },
      { label: `Export Library${dots}`, enabled, run: () => exportLibrary(library!) },
    ];
  }

  private async create(): Promise<void> {
    const library = await createLibrary(this.app, this.store);
    if (library) this.choose(library.id);
  }

  private openAddMenu(): void {
    const { left, top } = this.add.getBoundingClientRect();
    const items = menuItems(this.app, this.addMenu());
    // The button is at the foot of the panel, so the menu opens upwards, 4 pixels above it.
    const place = { x: left, y: top - 4, above: true, anchor: this.add };
    popupMenu(this.app, items, { ...place, label: 'Add to library' });
  }

  private addMenu(): MenuSpec[] {
    const { app, library } = this;
    // Only four kinds count as "everything"; graphic style, paragraph style and text have to be
    // added on their own. For a plain shape with a fill and a stroke this leaves 'graphic', 'fill'
    // and 'stroke'.
    const everything = (['graphic', 'fill', 'stroke', 'characterStyle'] as const).filter(kind =>
      canCapture(app, kind),
    );
    return [
      ...ADD_ENTRIES.map((entry): MenuSpec => {
        if (entry === '-') return entry;
        const [label, kind] = entry;
        return {
          label,
          enabled: !!library && canCapture(app, kind),
          run: () => this.addFromSelection([kind]),
        };
      }),
      '-',
      {
        label: 'Everything Selected',
        enabled: !!library && canCapture(app, 'graphic'),
        run: () => this.addFromSelection(everything),
      },
    ];
  }

  private addFromSelection(kinds: readonly CaptureKind[]): void {
    const { app, library } = this;
    if (!library) return;
    // The message below counts what the store returned, not what was captured.
    const added = this.store.addItems(library.id, captureLibraryItems(app, kinds));
    // A single item is mentioned by name, or as "an asset" if its name is empty, as with text that
    // starts with a line break. Three items give "3 assets".
    const what = added.length === 1 ? added[0].name || 'an asset' : pluralCount(added.length, 'asset');
    const message = added.length
      ? `Added ${what} to ${library.name}.`
      : 'Select artwork or text to add to the library.';
    app.notify(message, { polite: added.length > 0 });
  }

  private sortItems(): void {
    const { library } = this;
    if (!library) return;
    // Compares kinds first; the name decides only if both kinds are equal and the difference is 0.
    // Numeric comparison puts "Color 2" before "Color 10".
    const compare = (a: LibraryItem, b: LibraryItem) =>
      LIBRARY_ITEM_KINDS.indexOf(a.kind) - LIBRARY_ITEM_KINDS.indexOf(b.kind) ||
      a.name.localeCompare(b.name, undefined, { numeric: true });
    // Sorts a copy, because sort() changes the array it is called on.
    this.store.changeItems(library.id, items => [...items].sort(compare));
  }

  private attempt(action: () => unknown): void {
    void this.app.commands.attempt(action);
  }
}
