import { clamp } from '../../base/numbers';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { smallButton } from '../ui/small-controls';
import { setTabStop } from '../ui/tab-stop';
import { setListContent } from './list-content';
import './named-list-editor.css';

interface Named {
  name: string;
}

interface NamedListOptions<T extends Named> {
  title: string;
  /** The initial items. They are copied. */
  items: readonly T[];
  label: string;
  /** The text for an empty list. */
  empty: string;
  /** Replaces names that the user has left empty. */
  fallback: string;
  /** Returns a text to show beside the name. */
  detail?(item: T): string;
  /** Creates a copy of an item. Adds a Duplicate button. */
  duplicate?(item: T, items: readonly T[]): T;
  /** A checkbox for the selected item. */
  checkbox?: { label: string; get(item: T): boolean; set(item: T, on: boolean): T };
  /** After a deletion, selects the next item instead of the first one. */
  keepsPlace?: boolean;
}

/**
 * Opens a dialog for renaming, duplicating and deleting the items of a list. Resolves to the new list, or to
 * undefined if canceled.
 */
export async function editNamedListDialog<T extends Named>(
  app: App,
  options: NamedListOptions<T>,
): Promise<T[] | undefined> {
  const editor = namedListEditor(options);
  const kept = (await app.dialogs.open({
    title: options.title,
    body: editor.el,
    buttons: [{ label: 'Cancel' }, { label: 'OK', value: editor.items, primary: true }],
  })) as T[] | undefined;
  return kept?.map(item => ({ ...item, name: item.name.trim() || options.fallback }));
}

function namedListEditor<T extends Named>(options: NamedListOptions<T>): { el: HTMLElement; items(): T[] } {
  const { duplicate, checkbox } = options;
  const items = [...options.items];
  let at = 0;
  let rows: HTMLElement[] = [];

  const list = buildElement('div.named-list', {
    role: 'listbox',
    'aria-label': options.label,
    onkeydown: event => {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (step) choose(at + step, true);
      else if ((event.key === 'Delete' || event.key === 'Backspace') && options.keepsPlace) remove(true);
      else return;
      event.preventDefault();
    },
  });
  const name: HTMLInputElement = buildElement('input', {
    type: 'text',
    oninput: () => {
      items[at] = { ...items[at]!, name: name.value };
      rows[at].firstElementChild!.textContent = name.value;
    },
  });
  const check: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => {
      items[at] = checkbox!.set(items[at]!, check.checked);
    },
  });
  const copy = smallButton('Duplicate', () => {
    items.push(duplicate!(items[at]!, items));
    render(items.length - 1);
  });
  const drop = smallButton('Delete', () => remove(false));

  const render = (chosen: number): void => {
    rows = items.map((item, i) =>
      buildElement(
        'div.named-list-item',
        { role: 'option', onclick: () => choose(i, true) },
        buildElement('span', item.name),
        options.detail && buildElement('span.named-list-detail', options.detail(item)),
      ),
    );
    setListContent(list, rows, buildElement('p.panel-empty', options.empty));
    choose(chosen);
  };
  const choose = (index: number, focus = false): void => {
    at = clamp(index, 0, Math.max(0, items.length - 1));
    rows.forEach((row, i) => {
      row.setAttribute('aria-selected', String(i === at));
    });
    setTabStop(rows, rows[at]);
    if (focus) rows[at]?.focus();
    const item = items[at];
    for (const control of [name, check, copy, drop]) control.disabled = !item;
    name.value = item?.name ?? '';
    check.checked = !!item && !!checkbox?.get(item);
  };
  const remove = (focus: boolean): void => {
    if (!items.length) return;
    items.splice(at, 1);
    render(options.keepsPlace ? at : 0);
    if (focus) rows[at]?.focus();
  };

  render(0);
  const el = buildElement(
    'div.named-list-editor',
    list,
    buildElement('label.named-list-name', 'Name', name),
    checkbox && buildElement('label.check-row', check, checkbox.label),
    buildElement('div.named-list-buttons', duplicate && copy, drop),
  );
  return { el, items: () => [...items] };
}
