/*
 * Keeps a listbox of style buttons in step with the styles of a document. The owner calls show
 * with the current styles and then mark with the picked ids, and the list reports clicks and keys
 * back through its actions without changing the document itself. Elements are cached by style
 * object, and the anchor links clicks, ranges and keyboard focus.
 */
import type { DocumentView } from '../../core/document/document-view';
import { setListContent } from '../../shell/panels/list-content';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote } from '../../shell/ui/small-controls';
import { itemByKey, itemsPerLine, setTabStop } from '../../shell/ui/tab-stop';
import type { GraphicStyle } from './graphic-styles';
import { graphicStylePreview } from './style-preview';

/**
 * The first view is the one a new StyleList starts with.
 */
export const GRAPHIC_STYLE_VIEWS = [
  { id: 'thumbnail', label: 'Thumbnail View', size: 48, names: false },
  { id: 'smallList', label: 'Small List View', size: 20, names: true },
  { id: 'largeList', label: 'Large List View', size: 40, names: true },
] as const;

export type GraphicStyleView = (typeof GRAPHIC_STYLE_VIEWS)[number];

/**
 * What the list asks of its owner. The event of press is reduced to the modifier keys, so mouse
 * and keyboard events both fit. The call to remove names no style, so the owner decides which ones
 * are meant.
 */
export interface StyleListActions {
  press(
    style: GraphicStyle,
    event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean; altKey: boolean },
  ): void;
  rename(style: GraphicStyle): void;
  remove(): void;
}

/** Lists the graphic styles of a document, as previews or with names. */
export class StyleList {
  readonly el = buildElement('div.style-list', {
    role: 'listbox',
    'aria-label': 'Graphic styles',
    'aria-multiselectable': 'true',
    onkeydown: event => this.onKeyDown(event),
  });
  /** The last clicked style, which keyboard navigation and Shift-clicks start from. */
  anchor: string | null = null;
  private readonly actions: StyleListActions;
  private styles: readonly GraphicStyle[] | null = null;
  private view: GraphicStyleView = GRAPHIC_STYLE_VIEWS[0];
  /**
   * Keyed by the style object and not by its id, so a style that was replaced by a changed copy
   * gets a new preview.
   */
  private readonly items = new Map<GraphicStyle, HTMLElement>();

  constructor(actions: StyleListActions) {
    this.actions = actions;
  }

  /**
   * Shows styles. Existing elements are reused unless `anew` is set. Returns whether any preview was drawn.
   */
  show(doc: DocumentView, styles: readonly GraphicStyle[], view: GraphicStyleView, anew = false): boolean {
    // Compares by identity. An array changed in place would go unnoticed, and so would changed
    // swatches or patterns, unless anew is set.
    if (styles === this.styles && view === this.view && !anew) return false;
    // Size and names are built into an element, so another view can't reuse it.
    if (view !== this.view || anew) this.items.clear();
    for (const style of this.items.keys()) if (!styles.includes(style)) this.items.delete(style);
    this.styles = styles;
    // Set before the elements are made, because makeItem reads the size and names from it.
    this.view = view;
    this.el.dataset.view = view.id;
    const items = styles.map(style => this.items.get(style) ?? this.makeItem(doc, style));
    const empty = emptyNote('No graphic styles. Select styled artwork and choose New Graphic Style.');
    // Looked up before the content is replaced, which can take the focus away. If no listed button
    // had it, the index is -1 and nothing is focused below.
    const focused = items.indexOf(document.activeElement as HTMLElement);
    setListContent(this.el, items, empty);
    items[focused]?.focus();
    this.showStop();
    return true;
  }

  /** Marks the selected styles. */
  mark(picked: ReadonlySet<string>): void {
    // Buttons that show creates later carry no mark until this is called again.
    for (const [{ id }, item] of this.items) item.ariaSelected = String(picked.has(id));
    this.showStop();
  }

  /** Returns the styles between the last clicked one and another. */
  range(to: GraphicStyle): GraphicStyle[] {
    // With the anchor at index 4 and the other style at 1, the slice from 1 to 5 gives four
    // styles, both ends included. If the anchor isn't listed, the result is the other style alone.
    const [from, end] = [this.listed.findIndex(({ id }) => id === this.anchor), this.listed.indexOf(to)];
    return from < 0 ? [to] : this.listed.slice(Math.min(from, end), Math.max(from, end) + 1);
  }

  /** Sets the item where keyboard navigation starts. */
  startAt(id: string | null): void {
    this.anchor = id;
    this.showStop();
  }

  private get listed(): readonly GraphicStyle[] {
    return this.styles ?? [];
  }

  private itemOf(id: string | null): HTMLElement | undefined {
    const style = this.listed.find(each => each.id === id);
    return style && this.items.get(style);
  }

  private showStop(): void {
    const items = this.listed.map(style => this.items.get(style)!);
    // Falls back to the first button when the anchor is null or its style is gone, so the list
    // stays reachable by Tab.
    setTabStop(items, this.itemOf(this.anchor) ?? items[0]);
  }

  private makeItem(doc: DocumentView, style: GraphicStyle): HTMLElement {
    const { size, names } = this.view;
    const item = buildElement(
      'button.style-item',
      {
        type: 'button',
        role: 'option',
        'aria-label': style.name,
        'data-tip': names ? null : `${style.name} (Alt+click to add to the appearance)`,
        onclick: event => this.actions.press(style, event),
        // Both clicks of a double click reach press before this runs.
        ondblclick: () => this.actions.rename(style),
      },
      graphicStylePreview(doc, style.style, size),
      names && buildElement('span.style-name', style.name),
    );
    this.items.set(style, item);
    return item;
  }

  private onKeyDown(event: KeyboardEvent): void {
    const at = this.listed.findIndex(style => this.items.get(style) === event.target);
    // Keys pressed on the list itself, and not on one of its buttons, are left alone.
    if (at < 0) return;
    const perLine = itemsPerLine(this.listed.map(style => this.items.get(style)!));
    const goal = itemByKey(event.key, at, this.listed.length, perLine);
    // Moving by key changes the anchor and the focus but doesn't call press, so the picked styles
    // stay.
    if (goal !== null) {
      const { id } = this.listed[goal];
      this.startAt(id);
      this.itemOf(id)?.focus();
    } else if (event.key === 'Enter' || event.key === ' ') this.actions.press(this.listed[at], event);
    else if (event.key === 'Delete' || event.key === 'Backspace') this.actions.remove();
    else return;
    // Otherwise Enter would also click the focused button and call press twice. Keys not handled
    // here have returned above and go on as usual.
    event.preventDefault();
    event.stopPropagation();
  }
}
