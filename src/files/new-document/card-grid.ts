import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { itemsPerLine } from '../../shell/ui/tab-stop';
import './card-grid.css';

export interface CardGridOptions<T> {
  /** Accessible name of the list. */
  label: string;
  card(item: T): { picture: ElementChild; name: string; note: string };
  onSelect(item: T): void;
  /** Called on a double click. */
  onConfirm(): unknown;
}

export interface CardGrid<T> {
  el: HTMLElement;
  /** Replaces the cards. `selected` is the index of the marked one, or −1. */
  show(items: readonly T[], selected: number, emptyText?: string): void;
  /** Returns false if there are no cards. */
  focus(): boolean;
}

/** A grid of cards of which one can be selected, with the mouse or the arrow keys. */
export function cardGrid<T>({ label, card, onSelect, onConfirm }: CardGridOptions<T>): CardGrid<T> {
  let shown: readonly T[] = [];
  let cards: HTMLElement[] = [];
  const mark = (selected: number): void => {
    for (const [i, each] of cards.entries()) {
      each.setAttribute('aria-selected', String(i === selected));
      each.tabIndex = i === Math.max(0, selected) ? 0 : -1;
    }
  };
  const select = (index: number): void => {
    mark(index);
    cards[index].focus();
    onSelect(shown[index]);
  };
  const onkeydown = (event: KeyboardEvent): void => {
    const from = cards.indexOf(event.target as HTMLElement);
    const columns = itemsPerLine(cards);
    const to = {
      ArrowRight: from + 1,
      ArrowLeft: from - 1,
      ArrowDown: from + columns,
      ArrowUp: from - columns,
      Home: 0,
      End: cards.length - 1,
      ' ': from,
    }[event.key];
    if (from < 0 || to === undefined) return;
    event.preventDefault();
    if (cards[to]) select(to);
  };
  const el = buildElement('div.card-grid', { onkeydown });

  return {
    el,
    show(items, selected, emptyText = '') {
      shown = items;
      cards = items.map((item, i) => {
        const { picture, name, note } = card(item);
        return buildElement(
          'div.card',
          { role: 'option', onclick: () => select(i), ondblclick: onConfirm },
          buildElement('span.card-picture', picture),
          buildElement('span.card-name', name),
          buildElement('span.card-note', note),
        );
      });
      el.replaceChildren(...(cards.length ? cards : [buildElement('p.card-grid-empty', emptyText)]));
      if (cards.length) el.setAttribute('role', 'listbox');
      else el.removeAttribute('role');
      el.setAttribute('aria-label', label);
      mark(selected);
    },
    focus() {
      const card = cards.find(each => each.tabIndex === 0);
      card?.focus();
      return !!card;
    },
  };
}

/** Draws a page with its proportions. The longer side has `longest` pixels. */
export function pagePicture(
  width: number,
  height: number,
  longest: number,
  ...content: ElementChild[]
): HTMLElement {
  const scale = longest / Math.max(width, height);
  const side = (points: number) => `${Math.max(6, Math.round(points * scale))}px`;
  return buildElement('span.card-page', { style: { width: side(width), height: side(height) } }, content);
}
