import { clamp } from '../../base/numbers';
import { randomToken } from '../../base/random';
import { setListContent } from '../../shell/panels/list-content';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { emptyNote } from '../../shell/ui/small-controls';
import '../../shell/panels/named-list-editor.css';

export interface WordListOptions {
  label: string;
  /** Called when a word is selected by click or arrow keys. */
  onChoose(index: number, by: 'pointer' | 'key'): void;
  /** Called on Enter or a double-click. */
  onAccept?(): void;
  /** Called on Delete or Backspace. */
  onRemove?(): void;
}

/**
 * A list of words with a single selection. The list itself has the focus, so that its words can be replaced.
 */
export class WordList {
  readonly el: HTMLElement;
  private readonly options: WordListOptions;
  private rows: HTMLElement[] = [];
  private chosen = -1;

  constructor(options: WordListOptions) {
    this.options = options;
    this.el = buildElement('div.named-list', {
      role: 'listbox',
      tabindex: '0',
      'aria-label': options.label,
      onkeydown: event => this.onKey(event),
    });
  }

  /** Shows words or other row contents. -1 selects none. */
  show(words: readonly ElementChild[], chosen: number, empty: string): void {
    this.chosen = chosen;
    this.rows = words.map((word, i) =>
      buildElement(
        'div.named-list-item',
        {
          id: `word-${randomToken()}`,
          role: 'option',
          'aria-selected': String(i === chosen),
          onclick: () => this.options.onChoose(i, 'pointer'),
          ondblclick: () => this.options.onAccept?.(),
        },
        typeof word === 'string' ? buildElement('span', word) : word,
      ),
    );
    setListContent(this.el, this.rows, emptyNote(empty));
    // An empty list can still have the focus, so it needs a label.
    if (!this.rows.length) {
      this.el.role = 'group';
      this.el.ariaLabel = this.options.label;
    }
    this.mark();
  }

  /** Selects another word. */
  choose(index: number): void {
    this.chosen = index;
    this.rows.forEach((row, i) => {
      row.ariaSelected = String(i === index);
    });
    this.mark();
  }

  private mark(): void {
    const row = this.rows[this.chosen];
    if (row) this.el.setAttribute('aria-activedescendant', row.id);
    else this.el.removeAttribute('aria-activedescendant');
    row?.scrollIntoView({ block: 'nearest' });
  }

  private onKey(event: KeyboardEvent): void {
    const { onChoose, onAccept, onRemove } = this.options;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step && this.rows.length)
      onChoose(this.chosen < 0 ? 0 : clamp(this.chosen + step, 0, this.rows.length - 1), 'key');
    else if (event.key === 'Enter' && onAccept) onAccept();
    else if ((event.key === 'Delete' || event.key === 'Backspace') && onRemove) onRemove();
    else if (!step) return;
    event.preventDefault();
    event.stopPropagation();
  }
}
