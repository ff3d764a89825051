/*
 * Shows groups of filters under headings as a single listbox and reports choices to a callback.
 * The groups are flattened into one sequence, so the arrow keys pass from the end of one group to
 * the start of the next. A click or key doesn't move the selection itself: the owner answers the
 * callback by calling `show` with the new current filter, which rebuilds the rows.
 */
import type { SvgFilterEntry } from '../../engines/filters/svg/parse-svg-filter';
import { buildElement } from '../../shell/ui/build-element';

export interface FilterGroup {
  label: string;
  entries: readonly SvgFilterEntry[];
}

/** The list of available filters with headings. */
export class SvgFilterList {
  readonly el: HTMLElement;
  private readonly choose: (entry: SvgFilterEntry) => void;
  private entries: readonly SvgFilterEntry[] = [];
  private current = 0;

  constructor(choose: (entry: SvgFilterEntry) => void) {
    this.choose = choose;
    this.el = buildElement('div.svg-filter-list', {
      role: 'listbox',
      'aria-label': 'SVG filters',
      tabindex: '0',
      onkeydown: event => this.press(event),
    });
  }

  show(groups: readonly FilterGroup[], current: SvgFilterEntry): void {
    this.entries = groups.flatMap(({ entries }) => entries);
    // Entries are matched by id. If none matches, this is -1 and no row is selected.
    this.current = this.entries.findIndex(({ id }) => id === current.id);
    // Counts on across the groups, in step with `entries`: after a group of 3, the next group's
    // rows start at 3.
    let index = 0;
    const rows = groups
      .filter(({ entries }) => entries.length)
      .map(({ label, entries }) =>
        buildElement(
          'div',
          { role: 'group', 'aria-label': label },
          buildElement('div.svg-filter-heading', { 'aria-hidden': 'true' }, label),
          entries.map(entry => this.row(entry, index++)),
        ),
      );
    this.el.replaceChildren(...rows);
    this.el.setAttribute('aria-activedescendant', this.chosen()?.id ?? '');
    this.reveal();
  }

  /** Scrolls to the selected filter. Has no effect before the list is in the page. */
  reveal(): void {
    this.chosen()?.scrollIntoView({ block: 'nearest' });
  }

  private chosen(): Element | null {
    return this.el.querySelector('[aria-selected="true"]');
  }

  private row(entry: SvgFilterEntry, index: number): HTMLElement {
    return buildElement(
      'div.svg-filter-row',
      {
        role: 'option',
        id: `svg-filter-${index}`,
        'aria-selected': String(index === this.current),
        onclick: () => this.choose(entry),
      },
      entry.name,
    );
  }

  private press(event: KeyboardEvent): void {
    const last = this.entries.length - 1;
    const next = {
      ArrowDown: Math.min(last, this.current + 1),
      ArrowUp: Math.max(0, this.current - 1),
      Home: 0,
      End: last,
    }[event.key];
    // Compares with undefined because 0 is a valid target.
    if (next === undefined) return;
    event.preventDefault();
    // At either end the key is still consumed, but the current filter isn't chosen again.
    if (next !== this.current) this.choose(this.entries[next]);
  }
}
