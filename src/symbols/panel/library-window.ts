/*
 * Keeps one floating window in which symbols of the built-in libraries can be searched, selected,
 * added to the document or placed on the canvas. The module variable `shown` holds it, so opening
 * a second library adds a tab instead of a window. A library is always shown through
 * `openLibrary`, which resets the selection and redraws tabs and symbols. Search and clicks change
 * `query` or `selected` first, then redraw or re-mark the list from them. Closing the last tab,
 * Escape, the close button and the end of the app lead to the same function, which clears `shown`.
 */
import type { App } from '../../shell/app/app';
import { setListContent } from '../../shell/panels/list-content';
import { buildElement } from '../../shell/ui/build-element';
import { moveByHeader } from '../../shell/ui/move-by-header';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import {
  BUILTIN_SYMBOL_LIBRARIES,
  findLibrary,
  type LibrarySymbol,
  type SymbolLibrary,
} from '../libraries/built-in-libraries';
import { addLibrarySymbols, librarySymbolThumbnail, placeLibrarySymbol } from '../libraries/library-symbols';
import { startSymbolDrag } from '../symbol-drag';
import { focusSymbolItem, symbolItems, symbolListBox } from './symbol-list';
import './symbols-panel.css';
import './library-window.css';

/**
 * Must become null when the window is removed. Otherwise the next open would fill the detached
 * window, and nothing would appear.
 */
let shown: LibraryWindow | null = null;

/** Opens a built-in library. Returns null for an unknown id. */
export function openSymbolLibraryWindow(app: App, libraryId: string): LibraryWindow | null {
  const library = findLibrary(libraryId);
  // Checked before a window is made, so an unknown id leaves an open window as it is.
  if (!library) return null;
  shown ??= new LibraryWindow(app);
  shown.openLibrary(library);
  return shown;
}

export function closeSymbolLibraryWindow(): void {
  shown?.remove();
  shown = null;
}

/** A floating window with the symbols of built-in libraries. */
class LibraryWindow {
  readonly open: SymbolLibrary[] = [];
  /**
   * Set by `openLibrary` and not by the constructor, so a new window needs that call before
   * `render` or a button can work.
   */
  private current!: SymbolLibrary;
  /**
   * Ids within `current`. A search doesn't clear them, so selected symbols that the filter hides
   * are still added or placed.
   */
  private selected = new Set<string>();
  private query = '';
  private readonly app: App;
  private readonly end = new AbortController();

  private readonly tabs = buildElement('div.library-tabs', {
    role: 'tablist',
    'aria-label': 'Open libraries',
    onkeydown: event => stepFocus(event, this.tabButtons(), { ArrowLeft: -1, ArrowRight: 1 }),
  });
  private readonly search = buildElement('input.symbols-search', {
    type: 'search',
    placeholder: 'Search library',
    'aria-label': 'Search library',
    oninput: () => {
      this.query = this.search.value.trim().toLowerCase();
      this.renderSymbols();
    },
    onkeydown: event => {
      if (event.key !== 'Escape') event.stopPropagation();
    },
  });
  /**
   * The label is empty because `renderSymbols` sets one for each library. Without a `focused`
   * action, arrow keys move the focus but leave the selection alone.
   */
  private readonly list = symbolListBox('', 'library-list', {
    toggle: id => this.press(id, true),
    open: id => this.place([id]),
  });
  private readonly add = buildElement(
    'button.btn',
    {
      type: 'button',
      onclick: () => addLibrarySymbols(this.app, this.current, this.symbolsOf([...this.selected])),
    },
    'Add to Symbols',
  );
  private readonly placeButton = buildElement(
    'button.btn.primary',
    { type: 'button', onclick: () => this.place([...this.selected]) },
    'Place',
  );
  private readonly el: HTMLElement;

  constructor(app: App) {
    this.app = app;
    const header = buildElement(
      'div.library-head',
      this.tabs,
      closeButton('Close symbol libraries', closeSymbolLibraryWindow),
    );
    this.el = buildElement(
      'div.library-window',
      { role: 'dialog', 'aria-label': 'Symbol Libraries' },
      header,
      buildElement(
        'div.library-bar',
        iconButton('chevron-left', 'Previous library', () => this.step(-1)),
        this.search,
        iconButton('chevron-right', 'Next library', () => this.step(1)),
      ),
      this.list,
      buildElement('p.library-hint', 'Drag a symbol onto the canvas, or double-click to place it.'),
      buildElement('div.library-foot', this.add, this.placeButton),
    );
    const { signal } = this.end;
    const leave = (event: KeyboardEvent): void => {
      // Escape counts only while the focus is in the window. Elsewhere it keeps its other uses.
      if (event.key !== 'Escape' || !this.el.contains(document.activeElement)) return;
      event.stopPropagation();
      event.preventDefault();
      closeSymbolLibraryWindow();
      // Removing the window also removes the focused element, so the focus needs a new place.
      app.canvasHost.focus({ preventScroll: true });
    };
    // The capture phase lets the window handle Escape before the elements inside it do. The signal
    // ends this listener, which would otherwise outlive the window.
    document.addEventListener('keydown', leave, { capture: true, signal });
    app.ended.addEventListener('abort', closeSymbolLibraryWindow, { signal });
    moveByHeader(this.el, header);
    app.root.append(this.el);
  }

  openLibrary(library: SymbolLibrary): void {
    // Compared by identity, so a library has one tab however often it is opened.
    if (!this.open.includes(library)) this.open.push(library);
    this.current = library;
    this.selected.clear();
    this.render();
    // Works only after `render`, which makes the items. The search text is kept between libraries,
    // so there may be no item to focus.
    symbolItems(this.list)[0]?.focus();
  }

  closeLibrary(library: SymbolLibrary): void {
    // The library must be open: for another one, `indexOf` gives -1 and `splice` would take out
    // the last tab.
    this.open.splice(this.open.indexOf(library), 1);
    const last = this.open.at(-1);
    if (!last) closeSymbolLibraryWindow();
    else if (library === this.current) this.openLibrary(last);
    else this.render();
  }

  remove(): void {
    this.end.abort();
    this.el.remove();
  }

  private step(by: 1 | -1): void {
    const count = BUILTIN_SYMBOL_LIBRARIES.length;
    // Steps through all built-in libraries, not just the open tabs. Adding `count` avoids a
    // negative index: with 4 libraries, going back from 0 gives (0 - 1 + 4) % 4 = 3.
    const next = (BUILTIN_SYMBOL_LIBRARIES.indexOf(this.current) + by + count) % count;
    this.openLibrary(BUILTIN_SYMBOL_LIBRARIES[next]);
  }

  private render(): void {
    this.tabs.replaceChildren(
      ...this.open.map(library => {
        const isCurrent = library === this.current;
        const tab = buildElement(
          'button.library-tab',
          {
            type: 'button',
            role: 'tab',
            'aria-selected': String(isCurrent),
            onclick: () => this.openLibrary(library),
          },
          library.name,
        );
        return buildElement(
          'div',
          { role: 'presentation' },
          tab,
          closeButton(`Close ${library.name}`, () => this.closeLibrary(library)),
        );
      }),
    );
    setTabStop(
      this.tabButtons(),
      this.tabButtons().find(tab => tab.ariaSelected === 'true'),
    );
    this.renderSymbols();
  }

  private tabButtons(): HTMLElement[] {
    // Selecting by role leaves out the close buttons beside the tabs, so arrow keys skip them.
    return [...this.tabs.querySelectorAll<HTMLElement>('[role="tab"]')];
  }

  private renderSymbols(): void {
    const { list, current } = this;
    const items = current.symbols
      .filter(({ name }) => name.toLowerCase().includes(this.query))
      .map(symbol => this.item(symbol));
    // `setListContent` restores this label when the list is no longer empty. Remove the one of the previous
    // library.
    delete list.dataset.listLabel;
    list.ariaLabel = `${current.name} symbols`;
    setListContent(list, items, emptyNote('No symbols match.'));
    setTabStop(items, items[0]);
    // The items are new elements without a selection state, so they are marked again after each
    // redraw.
    this.showSelected();
  }

  private item(symbol: LibrarySymbol): HTMLElement {
    const { id, name } = symbol;
    const item: HTMLElement = buildElement(
      'div.symbol-item',
      {
        role: 'option',
        'aria-label': name,
        'data-id': id,
        'data-tip': name,
        // Shift toggles a single symbol, just as Ctrl does. There is no range selection here.
        onclick: event => this.press(id, event.ctrlKey || event.metaKey || event.shiftKey),
        ondblclick: () => {
          this.place([id]);
          this.app.canvasHost.focus({ preventScroll: true });
        },
        onpointerdown: event =>
          startSymbolDrag(this.app, item, event, {
            preview: () => librarySymbolThumbnail(symbol, 40),
            onDrop: point => placeLibrarySymbol(this.app, this.current, symbol, point),
          }),
      },
      librarySymbolThumbnail(symbol, 40),
    );
    return item;
  }

  private press(id: string, toggles: boolean): void {
    if (!toggles) this.selected = new Set([id]);
    else if (!this.selected.delete(id)) this.selected.add(id);
    this.showSelected();
    focusSymbolItem(this.list, id);
  }

  private showSelected(): void {
    for (const item of symbolItems(this.list))
      item.ariaSelected = String(this.selected.has(item.dataset.id!));
    this.add.disabled = this.placeButton.disabled = !this.selected.size;
  }

  private place(ids: readonly string[]): void {
    for (const symbol of this.symbolsOf(ids)) placeLibrarySymbol(this.app, this.current, symbol);
  }

  private symbolsOf(ids: readonly string[]): LibrarySymbol[] {
    // The result has the order of the library, not that of the clicks.
    return this.current.symbols.filter(({ id }) => ids.includes(id));
  }
}

function closeButton(label: string, close: () => void): HTMLButtonElement {
  const button = iconButton('x', label, close, { size: 12, className: 'small' });
  button.dataset.tip = 'Close';
  return button;
}
