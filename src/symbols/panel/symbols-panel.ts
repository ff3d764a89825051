/*
 * Shows the symbols of the current document as a searchable list and passes the user's actions on
 * to commands. Clicks and keys end in `select`, which stores the panel selection on the editor,
 * renders and moves the focus. `update` compares a key of the list's inputs with that of the last
 * render, and does the full work only if they differ. Rendering reuses row elements from a cache,
 * so that drags and focus survive changes elsewhere. Changes that the key doesn't cover, such as
 * the search text, must call `render` directly or empty the key.
 */
import { sameItems } from '../../base/equal';
import { declarePreferences } from '../../core/document/preferences';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import { imageLoadHook } from '../../core/render/decoded-images';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { setListContent } from '../../shell/panels/list-content';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { setTabStop } from '../../shell/ui/tab-stop';
import { LIBRARY_NAMES } from '../libraries/library-names';
import { symbolState } from '../model/symbol-dependencies';
import {
  isPlacedInArtwork,
  symbolDefinitions,
  symbolEditingStack,
  symbolInstances,
  symbolsNode,
} from '../model/symbol-store';
import { startSymbolDrag } from '../symbol-drag';
import { saveSymbolLibrary } from '../symbol-libraries';
import {
  currentPanelSymbol,
  selectedInstances,
  selectedPanelSymbols,
  setPanelSymbols,
  symbolPanelState,
} from '../symbol-selection';
import { dropStaleSymbolThumbnails, symbolThumbnail, symbolThumbnailUrl } from '../symbol-thumbnails';
import { openSymbolLibraryWindow } from './library-window';
import { focusSymbolItem, symbolItems, symbolListBox } from './symbol-list';
import { SYMBOL_VIEWS, type SymbolMarks, type SymbolView, symbolRow } from './symbol-row';
import './symbols-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    symbolsView: SymbolView['id'];
  }
}
declarePreferences({ symbolsView: 'grid' });

/** Lists the document's symbols. Tools and commands use the selected one. */
export class SymbolsPanel extends Panel {
  private view: SymbolView = SYMBOL_VIEWS[0];
  private query = '';
  /** The start of a range selection. */
  private anchorId: string | null = null;
  /**
   * Rows by symbol id, each with the values it was built from. `row` reuses an element while those
   * values are equal, and `render` drops the rows of deleted symbols.
   */
  private readonly rows = new Map<string, { from: readonly unknown[]; el: HTMLElement }>();
  /** The state that the list was last rendered from. */
  private renderKey: readonly unknown[] = [];

  private readonly search = buildElement('input.symbols-search', {
    type: 'search',
    placeholder: 'Search symbols',
    'aria-label': 'Search symbols',
    oninput: () => {
      this.query = this.search.value.trim().toLowerCase();
      // The search text isn't part of `contentKey`, so `update` wouldn't notice that it changed.
      this.render();
    },
    onkeydown: event => event.key !== 'Escape' && event.stopPropagation(),
  });
  private readonly list = symbolListBox('Symbols', 'symbols-list', {
    focused: (id, only) => {
      // With Shift, Ctrl or Meta held, arrow keys move only the focus. The selection and the range
      // start stay.
      if (!only) return;
      this.anchorId = id;
      this.select([id], id);
    },
    toggle: (id, event) => {
      // Space alone selects just the focused symbol. With Ctrl or Meta it adds or removes that
      // symbol.
      const isToggled = event.ctrlKey || event.metaKey;
      this.select(isToggled ? this.toggled(id) : [id], id);
    },
    open: (id, event) => {
      this.select([id], id);
      if (event.altKey) this.edit(id);
      else this.run('symbol.place', { id });
    },
    rename: id => this.run('symbol.options', { id }),
    remove: () => this.run('symbol.delete'),
  });
  private readonly count = buildElement('span.symbols-count', { role: 'status' });
  private readonly views = SYMBOL_VIEWS.map(view =>
    iconButton(view.icon, view.label, () => this.setView(view.id), { pressed: false }),
  );
  private readonly libraries = iconButton('symbol-library', 'Symbol Libraries menu', () =>
    this.app.showMenuAt(
      this.libraries,
      LIBRARY_NAMES.map(({ id, name }) => ({
        label: name,
        run: () => openSymbolLibraryWindow(this.app, id),
      })),
      'Symbol libraries',
    ),
  );
  /**
   * Pairs each button with its command, so that `refreshButtons` can disable those whose command
   * isn't available.
   */
  private readonly buttons: readonly [command: string, button: HTMLButtonElement][] = [
    ['symbol.place', iconButton('symbol-place', 'Place Symbol Instance', () => this.run('symbol.place'))],
    [
      'symbol.breakLink',
      iconButton('symbol-break', 'Break Link to Symbol', () => this.run('symbol.breakLink')),
    ],
    ['symbol.options', iconButton('sliders-horizontal', 'Symbol Options', () => this.run('symbol.options'))],
    [
      'symbol.new',
      iconButton('plus', 'New Symbol', ({ altKey }) => this.run('symbol.new', { direct: altKey })),
    ],
    ['symbol.delete', iconButton('trash', 'Delete Symbol', () => this.run('symbol.delete'))],
  ];

  override build(): void {
    const stored = this.app.prefs.get('symbolsView');
    // A stored id that matches no view falls back to the first one, the grid.
    this.view = SYMBOL_VIEWS.find(({ id }) => id === stored) ?? SYMBOL_VIEWS[0];
    this.list.addEventListener('click', event => {
      // Clicks on rows bubble up to here too, so only those outside a row clear the selection. A
      // row that its own click has just replaced still has its `data-id` and is recognized.
      if (!(event.target as Element).closest('[data-id]')) this.select([], null);
    });
    this.el.append(
      buildElement(
        'div.symbols-head',
        this.search,
        buildElement('div.symbols-views', { role: 'group', 'aria-label': 'View' }, this.views),
      ),
      this.list,
      buildElement('p.symbols-drop', 'Drop to make a symbol'),
      buildElement(
        'div.symbols-foot',
        this.libraries,
        this.count,
        this.buttons.map(([, button]) => button),
      ),
    );
    this.app.own(
      imageLoadHook.on('ready', () => {
        // A loaded image can change thumbnails without changing anything in `contentKey`. The
        // emptied key equals no real one, so a hidden panel renders at its next update.
        this.renderKey = [];
        if (this.visible) this.update();
      }),
    );
  }

  override forget(): void {
    this.renderKey = [];
  }

  override update(): void {
    const key = this.contentKey();
    // Buttons are refreshed even if the list is unchanged, since a command can become available
    // for reasons outside the key.
    if (sameItems(key, this.renderKey)) this.refreshButtons();
    else this.render(key);
  }

  override menu(): MenuSpec[] {
    const { app, editor } = this;
    return [
      'symbol.new',
      'symbol.redefine',
      'symbol.duplicate',
      'symbol.delete',
      'symbol.edit',
      '-',
      'symbol.place',
      'symbol.replace',
      'symbol.breakLink',
      'symbol.reset',
      '-',
      'symbol.selectUnused',
      'symbol.selectInstances',
      '-',
      'symbol.sortByName',
      '-',
      ...SYMBOL_VIEWS.map(({ id, label }) => ({
        label,
        checked: id === this.view.id,
        run: () => this.setView(id),
      })),
      '-',
      'symbol.options',
      '-',
      { label: 'Open Symbol Library', source: 'symbolLibraries' },
      {
        label: 'Save Symbol Library...',
        enabled: !!editor && symbolDefinitions(editor.doc).length > 0,
        run: () => saveSymbolLibrary(app),
      },
    ];
  }

  /** Returns whether artwork dropped at a point of the window becomes a symbol. */
  isDropTarget(x: number, y: number): boolean {
    // Tests the topmost element at the point, so something that covers the panel takes precedence.
    // Outside the window the element is null, and `contains` then returns false.
    return this.visible && this.built && this.el.contains(document.elementFromPoint(x, y));
  }

  setDropHighlight(isOn: boolean): void {
    this.el.classList.toggle('symbols-dropping', isOn);
  }

  private run(command: string, argument?: object): unknown {
    return this.app.commands.run(command, argument);
  }

  /** Moves the focus to the canvas, where editing continues. */
  private edit(id: string): void {
    this.run('symbol.edit', { id });
    this.app.canvasHost.focus({ preventScroll: true });
  }

  private setView(id: SymbolView['id']): void {
    this.view = SYMBOL_VIEWS.find(view => view.id === id)!;
    this.app.prefs.set('symbolsView', id);
    // Needed because `contentKey` only tells the large view from the others. A change from grid to
    // small list leaves the key equal.
    this.render();
  }

  private select(ids: readonly string[], current: string | null): void {
    if (!this.editor) return;
    setPanelSymbols(this.editor, ids, current);
    // Comes before the focus, because rendering may replace the row that is to be focused.
    this.render();
    if (current) focusSymbolItem(this.list, current);
  }

  private toggled(id: string): string[] {
    const selected = selectedPanelSymbols(this.editor);
    // A newly selected id goes to the end: toggling `c` in [a, b] gives [a, b, c], and toggling
    // `a` then gives [b, c].
    return selected.includes(id) ? selected.filter(each => each !== id) : [...selected, id];
  }

  private press(id: string, event: MouseEvent): void {
    let ids = [id];
    if (event.ctrlKey || event.metaKey) ids = this.toggled(id);
    else if (event.shiftKey && this.anchorId) {
      // Ranges run over the displayed rows, so symbols hidden by the search are left out.
      const shown = symbolItems(this.list).map(item => item.dataset.id!);
      const [from, to] = [shown.indexOf(this.anchorId), shown.indexOf(id)];
      // Works in both directions: with rows A to D, start D (3) and a click on B (1), `slice(1,
      // 4)` gives B, C and D. If the search hides the start, only the clicked symbol is selected.
      if (from >= 0 && to >= 0) ids = shown.slice(Math.min(from, to), Math.max(from, to) + 1);
    }
    // Shift keeps the start, so that another Shift click measures a new range from the same
    // symbol.
    if (!event.shiftKey) this.anchorId = id;
    // If the click took the symbol out of the selection, the last remaining one becomes current,
    // or none.
    this.select(ids, ids.includes(id) ? id : (ids.at(-1) ?? null));
    // `select` focuses the current symbol, which differs from the clicked one after a deselection.
    // This brings the focus back to the clicked row.
    focusSymbolItem(this.list, id);
  }

  /** Returns everything that the list depends on. If it is unchanged, the list isn't rendered again. */
  private contentKey(): unknown[] {
    const { editor } = this;
    // Differs from the initial empty key, so a panel without a document still renders its note
    // once.
    if (!editor) return [null];
    const { doc } = editor;
    const definitions = symbolDefinitions(doc);
    // Ids are joined to strings, which compare by value. The number of instances counts only for
    // the large view, the one that displays it.
    return [
      doc,
      symbolsNode(doc),
      ...definitions,
      ...definitions.map(({ id }) => symbolState(doc, id)),
      this.view.id === 'large' && symbolInstances(doc).length,
      [...new Set(selectedInstances(editor).map(({ symbol }) => symbol))].join(),
      selectedPanelSymbols(editor).join(),
      currentPanelSymbol(editor),
      symbolEditingStack(doc).length,
    ];
  }

  private render(key = this.contentKey()): void {
    this.renderKey = key;
    const { editor, list, view } = this;
    list.dataset.view = view.id;
    for (const [i, button] of this.views.entries()) button.ariaPressed = String(SYMBOL_VIEWS[i] === view);
    if (!editor) {
      setListContent(list, [], emptyNote('No document'));
      this.count.textContent = '';
      this.refreshButtons();
      return;
    }
    const definitions = symbolDefinitions(editor.doc);
    const ids = new Set(definitions.map(({ id }) => id));
    dropStaleSymbolThumbnails(ids);
    // Removing entries from a map while going through its keys is well defined in JavaScript.
    for (const id of this.rows.keys()) if (!ids.has(id)) this.rows.delete(id);
    const state = symbolPanelState(editor);
    editor.symbolPanel = { ...state, selected: new Set(selectedPanelSymbols(editor)) };
    const shown = definitions.filter(({ name }) => name.toLowerCase().includes(this.query));
    // Noted before the list changes, because replacing the focused row loses the focus. It is kept
    // as an id, since the symbol may get a new element.
    const hadFocus = (document.activeElement as HTMLElement | null)?.closest<HTMLElement>('[data-id]');
    const focused = hadFocus && list.contains(hadFocus) ? hadFocus.dataset.id : null;
    const items = this.items(shown);
    const empty = definitions.length ? 'No symbols match.' : NO_SYMBOLS;
    // If the same elements are already there in the same order, the DOM is left alone, which keeps
    // a running drag intact. An empty list is always set again, because its note can change.
    const isSame = items.length === list.childElementCount && items.every((el, i) => list.children[i] === el);
    if (!isSame || !items.length) setListContent(list, items, emptyNote(empty));
    const current = currentPanelSymbol(editor);
    // The current symbol may be hidden by the search. The first row then takes its place, so that
    // the Tab key can still reach the list.
    setTabStop(items, items.find(({ dataset }) => dataset.id === current) ?? items[0]);
    if (focused) items.find(({ dataset }) => dataset.id === focused)?.focus();
    const total = definitions.length;
    const said = total ? `${total} symbol${total === 1 ? '' : 's'}` : '';
    // The element has the role `status`, so screen readers may announce changes to it. Writing the
    // text only when it differs avoids repeats. It counts all symbols, not just the matches.
    if (this.count.textContent !== said) this.count.textContent = said;
    this.refreshButtons();
  }

  private items(definitions: readonly SymbolDefinition[]): HTMLElement[] {
    const editor = this.editor!;
    const { doc } = editor;
    const selected = symbolPanelState(editor).selected;
    const used = new Set(selectedInstances(editor).map(({ symbol }) => symbol));
    const editing = new Set(symbolEditingStack(doc).map(({ id }) => id));
    const counts = new Map<string, number>();
    // Other views don't show counts. They stay 0 there, so placing an instance doesn't replace
    // rows for a number that nobody sees.
    if (this.view.id === 'large')
      for (const { id, symbol } of symbolInstances(doc))
        if (isPlacedInArtwork(doc, id)) counts.set(symbol, (counts.get(symbol) ?? 0) + 1);
    return definitions.map(definition => {
      const { id } = definition;
      const marks = { isUsed: used.has(id), isEdited: editing.has(id), count: counts.get(id) ?? 0 };
      const row = this.row(definition, marks);
      // Set on the finished row and kept out of `marks`, so that selecting a symbol doesn't
      // rebuild its row.
      row.ariaSelected = String(selected.has(id));
      return row;
    });
  }

  /**
   * Returns the row of a symbol. It is replaced only if it looks different, because the user may be dragging
   * it.
   */
  private row(definition: SymbolDefinition, marks: SymbolMarks): HTMLElement {
    const { rows, app, view } = this;
    const { doc } = this.editor!;
    const { id } = definition;
    // Everything that affects the look of a row belongs here, or the cached element would be shown
    // after a change. The values of `marks` have a fixed order, because `items` makes them from a
    // single literal.
    const from = [
      doc,
      definition,
      view,
      symbolThumbnailUrl(doc, definition, view.size),
      ...Object.values(marks),
    ];
    const known = rows.get(id);
    if (known && sameItems(known.from, from)) return known.el;
    const el = symbolRow(doc, definition, view, marks, {
      onclick: event => this.press(id, event),
      ondblclick: () => this.edit(id),
      onpointerdown: event =>
        startSymbolDrag(app, el, event, {
          preview: () => symbolThumbnail(doc, definition, 40),
          onDrop: point => this.run('symbol.place', { id, point }),
        }),
    });
    rows.set(id, { from, el });
    return el;
  }

  private refreshButtons(): void {
    // An inert panel takes neither clicks nor focus, which covers the search field and the rows as
    // well as the buttons.
    this.el.inert = !this.canEdit;
    for (const [command, button] of this.buttons) button.disabled = !this.app.commands.isEnabled(command);
  }
}

/**
 * May stand after the class, since `render` reads it only when called, after the module has been
 * loaded.
 */
const NO_SYMBOLS =
  'No symbols yet. Select artwork and choose New Symbol, drag artwork here, or place one from a library.';
