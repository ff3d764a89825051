import { clamp } from '../../../base/numbers';
import type { StyleAttrs, TextStyle } from '../../../core/document/text-types';
import { setListContent } from '../../../shell/panels/list-content';
import { buildElement } from '../../../shell/ui/build-element';
import { emptyNote } from '../../../shell/ui/small-controls';
import { setTabStop } from '../../../shell/ui/tab-stop';
import { NORMAL } from '../text-styles';

export interface StyleRowActions {
  press(id: string, event: MouseEvent): void;
  apply(id: string, options: { clear: boolean }): void;
  /** Called when a row gets the focus. With `add`, it is also added to the selection. */
  focus(id: string, options: { add: boolean }): void;
  openOptions(id: string): void;
  remove(): void;
}

export interface RowState {
  /** The style of the targeted text, and whether the text has overrides. */
  current: string | null;
  override: boolean;
  selected: ReadonlySet<string>;
  focused: string;
  /** Returns the attributes for a preview of the style. Null for plain rows. */
  sampleOf: ((style: TextStyle) => StyleAttrs) | null;
}

/** Displays the list of styles and reports clicks and keys. */
export class StyleRows {
  readonly el: HTMLElement;
  private readonly actions: StyleRowActions;
  private rows = new Map<string, HTMLElement>();

  constructor(label: string, actions: StyleRowActions) {
    this.actions = actions;
    this.el = buildElement('div.text-style-list', {
      role: 'listbox',
      'aria-label': label,
      'aria-multiselectable': 'true',
      onkeydown: event => this.onKeyDown(event),
    });
  }

  showNothing(message: string): void {
    this.rows.clear();
    setListContent(this.el, [], emptyNote(message));
  }

  show(styles: readonly TextStyle[], state: RowState): void {
    const hadFocus = this.el.contains(document.activeElement);
    this.rows = new Map(styles.map(style => [style.id, this.makeRow(style, state)]));
    setListContent(this.el, [...this.rows.values()]);
    setTabStop([...this.rows.values()], this.rows.get(state.focused));
    if (hadFocus) this.focus(state.focused);
  }

  focus(id: string): void {
    const row = this.rows.get(id);
    setTabStop([...this.rows.values()], row);
    row?.focus();
  }

  /** Returns the ids between two rows, including both. */
  range(from: string, to: string): string[] {
    const ids = [...this.rows.keys()];
    const ends = [ids.indexOf(from), ids.indexOf(to)];
    return ids.slice(Math.min(...ends), Math.max(...ends) + 1);
  }

  private makeRow(style: TextStyle, { current, override, selected, sampleOf }: RowState): HTMLElement {
    const { id } = style;
    const name = id === NORMAL ? `[${style.name}]` : style.name;
    const isCurrent = id === current;
    const differs = isCurrent && override;
    return buildElement(
      'div.text-style-row',
      {
        role: 'option',
        'aria-label': differs ? `${name} (with overrides)` : name,
        'aria-selected': String(selected.has(id) || (isCurrent && !selected.size)),
        'aria-current': isCurrent ? 'true' : null,
        onclick: event => this.actions.press(id, event),
      },
      buildElement('span.text-style-name', { style: sampleOf ? styleSampleCss(sampleOf(style)) : '' }, name),
      differs && buildElement('span.text-style-mark', { 'data-tip': 'The text differs from the style' }, '+'),
    );
  }

  private onKeyDown(event: KeyboardEvent): void {
    const ids = [...this.rows.keys()];
    const at = ids.findIndex(id => this.rows.get(id) === event.target);
    if (at < 0) return;
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    const goal = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: ids.length - 1 }[key];
    if (goal !== undefined) {
      const id = ids[clamp(goal, 0, ids.length - 1)];
      this.actions.focus(id, { add: shiftKey });
      this.focus(id);
    } else if (key === 'F2' || (key === 'Enter' && (ctrlKey || metaKey))) this.actions.openOptions(ids[at]);
    else if (key === 'Enter' || key === ' ') this.actions.apply(ids[at], { clear: altKey });
    else if (key === 'Delete' || key === 'Backspace') this.actions.remove();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
}

/** Returns CSS that shows a name in the font of its style, with a size that fits the row. */
function styleSampleCss(attrs: StyleAttrs): string {
  const { fontFamily, fontWeight, fontStyle, fontSize, caps, underline, strike } = attrs;
  const lines = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ');
  return [
    fontFamily && `font-family: ${JSON.stringify(fontFamily)}, var(--font)`,
    fontWeight && `font-weight: ${fontWeight}`,
    fontStyle === 'italic' && 'font-style: italic',
    fontSize && `font-size: ${clamp(fontSize, 11, 20)}px`,
    caps === 'all' && 'text-transform: uppercase',
    caps === 'small' && 'font-variant: small-caps',
    lines && `text-decoration: ${lines}`,
  ]
    .filter(Boolean)
    .join('; ');
}
