import { buildElement } from '../../shell/ui/build-element';
import { itemByKey, itemsPerLine, setTabStop } from '../../shell/ui/tab-stop';

/** The keyboard actions of a symbol list. Each gets the id of the focused item. */
export interface SymbolListActions {
  /**
   * Called when the focus has moved. `only` is false if a modifier key is pressed that extends the selection.
   */
  focused?(id: string, only: boolean): void;
  toggle(id: string, event: KeyboardEvent): void;
  open(id: string, event: KeyboardEvent): void;
  rename?(id: string): void;
  remove?(): void;
}

/** A list of thumbnails with arrow key navigation. Each item has its id in `data-id`. */
export function symbolListBox(label: string, className: string, actions: SymbolListActions): HTMLElement {
  const list: HTMLElement = buildElement(`div.${className}`, {
    role: 'listbox',
    'aria-label': label,
    'aria-multiselectable': 'true',
    // After a click in the list, keys apply to it. For example, Delete must not remove the selected artwork.
    'data-keeps-keys': '',
    onkeydown: event => pressKey(list, event, actions),
  });
  return list;
}

export function symbolItems(list: HTMLElement): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>('[data-id]')];
}

export function focusSymbolItem(list: HTMLElement, id: string): void {
  const items = symbolItems(list);
  const item = items.find(each => each.dataset.id === id);
  setTabStop(items, item ?? items[0]);
  item?.focus();
}

function pressKey(list: HTMLElement, event: KeyboardEvent, actions: SymbolListActions): void {
  const items = symbolItems(list);
  const at = items.indexOf(event.target as HTMLElement);
  const id = items[at]?.dataset.id;
  if (!id) return;
  const isMod = event.ctrlKey || event.metaKey;
  const goal = itemByKey(event.key, at, items.length, itemsPerLine(items));
  if (goal !== null) {
    const next = items[goal].dataset.id!;
    focusSymbolItem(list, next);
    actions.focused?.(next, !event.shiftKey && !isMod);
  } else if (event.key === ' ') actions.toggle(id, event);
  else if (event.key === 'Enter') actions.open(id, event);
  else if (event.key === 'F2' && actions.rename) actions.rename(id);
  else if ((event.key === 'Delete' || event.key === 'Backspace') && actions.remove) actions.remove();
  // Other keys stay available as shortcuts, for example to choose a tool for the clicked symbol.
  else return;
  event.stopPropagation();
  event.preventDefault();
}
