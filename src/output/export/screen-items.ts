import { parseRange } from '../../base/page-range';
import { nextTask } from '../../base/time-slices';
import type { Editor } from '../../core/editor/editor';
import type { ExportRegion } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { thumbnail } from '../../raster/thumbnail';
import { buildElement } from '../../shell/ui/build-element';

const THUMBNAIL_SIZE = 112;

/** An item that is exported under its own name. */
export interface ScreenItem {
  name: string;
  region: ExportRegion;
  rect: Rect;
}

/** Returns an item for each artboard. */
export function artboardItems({ doc }: Editor): ScreenItem[] {
  return doc.artboards.map((rect, artboard) => ({
    name: rect.name || `Artboard ${artboard + 1}`,
    region: { artboard },
    rect,
  }));
}

/** Returns the selection as one item, or an empty list if nothing is selected. */
export function selectionItems(editor: Editor): ScreenItem[] {
  const ids = editor.topSelection();
  const rect = editor.selectionBounds(true);
  if (!rect) return [];
  const name = (ids.length === 1 && editor.doc.get(ids[0])?.name) || 'Asset 1';
  return [{ name, region: { selection: true, ids }, rect }];
}

/** Lists the items to export. The user can rename them and, if `choosable`, select some of them. */
export class ScreenItemList {
  readonly el: HTMLElement;
  private readonly items: readonly ScreenItem[];
  private readonly names: HTMLInputElement[];
  private readonly checks: HTMLInputElement[];
  private readonly choice: HTMLElement | null;

  constructor(editor: Editor, items: readonly ScreenItem[], { choosable = true } = {}) {
    this.items = items;
    this.names = items.map(({ name }) =>
      buildElement('input', {
        type: 'text',
        value: name,
        autocomplete: 'off',
        spellcheck: 'false',
        'aria-label': `File name for ${name}`,
      }),
    );
    this.checks = choosable
      ? items.map(({ name }) =>
          buildElement('input', { type: 'checkbox', checked: true, 'aria-label': name }),
        )
      : [];
    this.choice = choosable ? this.buildChoice() : null;
    const pictures = items.map(() => buildElement('div.screen-picture'));
    const list = buildElement(
      'ul.screen-items',
      { 'aria-label': choosable ? 'Artboards' : 'Asset' },
      items.map((_, i) =>
        buildElement(
          'li',
          buildElement(
            'label',
            pictures[i],
            buildElement('span', this.checks[i], choosable ? i + 1 : 'Selection'),
          ),
          this.names[i],
        ),
      ),
    );
    this.el = buildElement('div.screen-choice', this.choice, list);
    void this.drawPictures(editor, pictures);
  }

  /** The selected items with their edited names. */
  get chosen(): ScreenItem[] {
    return this.typedNames.flatMap((name, i) =>
      this.checks[i]?.checked === false ? [] : { ...this.items[i], name },
    );
  }

  /** The current names of all items, also of those that are not selected. */
  get typedNames(): string[] {
    return this.items.map(({ name }, i) => this.names[i].value.trim() || name);
  }

  /** The field to focus: the range of artboards, or the name of a single item. */
  get firstField(): HTMLElement {
    return this.el.querySelector('input') ?? this.el;
  }

  disable(disabled: boolean): void {
    this.el.classList.toggle('disabled', disabled);
    for (const control of this.el.querySelectorAll<HTMLInputElement>('input, button'))
      control.disabled = disabled;
  }

  private buildChoice(): HTMLElement {
    const check = (isChosen: (i: number) => boolean) => () => {
      this.checks.forEach((box, i) => {
        box.checked = isChosen(i);
      });
    };
    const button = (label: string, isChecked: boolean) =>
      buildElement('button.btn.small', { type: 'button', onclick: check(() => isChecked) }, label);
    const range = buildElement('input', {
      type: 'text',
      placeholder: 'Range, e.g. 1-3',
      autocomplete: 'off',
      'aria-label': 'Artboard range',
      oninput: () => {
        const chosen = parseRange(range.value, this.items.length);
        range.ariaInvalid = String(!chosen && !!range.value.trim());
        if (chosen) check(i => chosen.includes(i))();
      },
    });
    return buildElement('div.screen-range', 'Select:', button('All', true), button('None', false), range);
  }

  /** Draws one thumbnail at a time while the list is visible. */
  private async drawPictures({ doc }: Editor, places: readonly HTMLElement[]): Promise<void> {
    for (const [i, { rect, region }] of this.items.entries()) {
      await nextTask();
      if (i && !places[i].isConnected) return;
      try {
        places[i].append(thumbnail(doc, rect, THUMBNAIL_SIZE, region.ids));
      } catch (error) {
        console.warn('A thumbnail could not be drawn', error);
      }
    }
  }
}
