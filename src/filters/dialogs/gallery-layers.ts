/*
 * Shows a stack of filters as a listbox with buttons and reports what the user wants through the
 * actions it is given. It never changes the stack itself: clicks, drops and keys call an action,
 * and the rows change when the owner calls `show` with the new stack and selection. `show` also
 * keeps the selection and the length, from which the move buttons and the keys work out their
 * targets, so the owner has to call it after each change.
 */
import { GALLERY_FILTERS } from '../../engines/filters/gallery/gallery-filters';
import type { GalleryEntry } from '../../engines/filters/gallery/gallery-stack';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';

/** Actions for the list of applied filters. */
export interface LayerActions {
  select(index: number): void;
  /** Duplicates the selected filter. */
  add(): void;
  /** Moves a filter to the position of another one. */
  move(from: number, to: number): void;
  remove(): void;
  toggle(index: number): void;
}

/** The list of applied filters with its buttons. The first filter is at the top. */
export class GalleryLayers {
  readonly el: HTMLElement;
  private readonly list: HTMLElement;
  private readonly actions: LayerActions;
  private readonly up: HTMLButtonElement;
  private readonly down: HTMLButtonElement;
  private readonly trash: HTMLButtonElement;
  private selected = 0;
  private count = 0;

  constructor(actions: LayerActions) {
    this.actions = actions;
    this.up = iconButton('chevron-up', 'Move up', () => this.shift(-1));
    this.down = iconButton('chevron-down', 'Move down', () => this.shift(1));
    this.trash = iconButton('trash', 'Delete filter layer', () => actions.remove());
    this.list = buildElement('div.gallery-layers', {
      role: 'listbox',
      'aria-label': 'Applied filters, first to last',
      tabindex: '0',
      onkeydown: event => this.press(event),
    });
    this.el = buildElement(
      'div.gallery-stack',
      buildElement(
        'div.gallery-stack-head',
        buildElement('h3.section-title', 'Applied Filters'),
        iconButton('plus', 'New filter layer (copy of the selected one)', () => actions.add()),
        this.up,
        this.down,
        this.trash,
      ),
      this.list,
    );
  }

  show(stack: readonly GalleryEntry[], selected: number): void {
    this.selected = selected;
    this.count = stack.length;
    this.up.disabled = selected <= 0;
    // An empty stack disables this button as well, because 0 >= -1.
    this.down.disabled = selected >= stack.length - 1;
    this.trash.disabled = !stack.length;
    this.list.replaceChildren(
      ...(stack.length
        ? stack.map((entry, i) => this.row(entry, i))
        : [buildElement('p.panel-empty', 'Empty: OK removes nothing and adds nothing.')]),
    );
    // The first child of an empty list is the message and not a row, so the stack's length decides
    // whether there is an active row.
    const row = this.list.children[selected];
    if (stack.length) this.list.setAttribute('aria-activedescendant', row.id);
    else this.list.removeAttribute('aria-activedescendant');
  }

  private row({ filter, hidden }: GalleryEntry, index: number): HTMLElement {
    // The filter must be a key of GALLERY_FILTERS, as destructuring undefined would throw.
    const { label } = GALLERY_FILTERS.get(filter)!;
    const eye = iconButton(hidden ? 'eye-off' : 'eye', `${hidden ? 'Show' : 'Hide'} ${label}`, event => {
      // Without this, the click would reach the row and select it too.
      event.stopPropagation();
      this.actions.toggle(index);
    });
    return buildElement(
      'div.gallery-layer',
      {
        role: 'option',
        id: `gallery-layer-${index}`,
        'aria-selected': String(index === this.selected),
        draggable: 'true',
        onclick: () => this.actions.select(index),
        ondragstart: event => event.dataTransfer?.setData('text/x-filter', String(index)),
        // Browsers only fire a drop on elements that cancel dragover.
        ondragover: event => event.preventDefault(),
        ondrop: event => {
          event.preventDefault();
          // The index is text, so '0' passes the test below. A drag without this data type gives
          // an empty string and is ignored.
          const from = event.dataTransfer?.getData('text/x-filter');
          if (from) this.actions.move(Number(from), index);
        },
      },
      eye,
      buildElement('span', { class: hidden ? 'dimmed' : '' }, label),
      hidden && buildElement('span.sr-only', ' (hidden)'),
    );
  }

  private shift(by: number): void {
    const to = this.selected + by;
    // With 3 layers and index 2 selected, moving down gives 3, which is out of range and ignored.
    if (to >= 0 && to < this.count) this.actions.move(this.selected, to);
  }

  private press(event: KeyboardEvent): void {
    const { actions, selected, count } = this;
    // Keys pressed on an eye button bubble up to here. They are left alone, so that Space presses
    // that button instead of toggling the selected row.
    if (!count || event.target !== this.list) return;
    const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (by && event.altKey) this.shift(by);
    else if (by) actions.select(Math.min(count - 1, Math.max(0, selected + by)));
    else if (event.key === 'Delete' || event.key === 'Backspace') actions.remove();
    else if (event.key === ' ') actions.toggle(selected);
    else return;
    // Keeps handled keys from scrolling the page. Other keys have returned above and keep their
    // usual effect.
    event.preventDefault();
  }
}
