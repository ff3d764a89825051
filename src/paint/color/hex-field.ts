import { isHexColor, normalizeHex } from '../../engines/paint/color';
import { buildElement } from '../../shell/ui/build-element';
import { passUndoKeys } from '../../shell/ui/pass-undo-keys';
import './hex-field.css';

export interface HexField {
  readonly el: HTMLInputElement;
  /**
   * Shows a colour, or with null that there are several. Text that is being typed stays. One that is only suggested,
   * since there is no colour yet, is taken by Enter as it stands.
   */
  show(hex: string | null, options?: { isSuggested?: boolean }): void;
}

/** A colour as hex digits; `onChoose` gets each new one. Text that is no colour gives way to what it was before. */
export function hexField(onChoose: (hex: string) => unknown): HexField {
  let shown: string | null = '#000000';
  let suggested = false;
  const text = (): string => shown?.slice(1).toUpperCase() ?? '';
  const refresh = (): void => {
    el.value = text();
    el.placeholder = shown ? '' : 'Mixed';
  };
  const commit = ({ isEntered = false } = {}): void => {
    const typed = el.value;
    const isNew = () => normalizeHex(typed) !== shown || (isEntered && suggested);
    if (isHexColor(typed) && isNew()) onChoose(normalizeHex(typed));
    refresh();
  };
  const el: HTMLInputElement = buildElement('input.hex-value', {
    type: 'text',
    maxLength: 7,
    spellcheck: 'false',
    autocomplete: 'off',
    'aria-label': 'Hexadecimal color',
    onfocus: () => el.select(),
    onchange: () => commit(),
    onblur: () => commit(),
    onkeydown: event => {
      // A dialog takes Enter for its button, but only after the text.
      if (event.key !== 'Escape' && !el.closest('dialog')) event.stopPropagation();
      if (event.key !== 'Enter') return;
      commit({ isEntered: true });
      el.select();
    },
  });
  passUndoKeys(el, () => el.value === text());
  return {
    el,
    show(hex, { isSuggested = false } = {}) {
      const focused = document.activeElement === el;
      const before = text();
      const typing = focused && el.value !== before;
      shown = hex?.toLowerCase() ?? null;
      suggested = isSuggested;
      if (typing) return;
      refresh();
      if (focused && text() !== before) el.select();
    },
  };
}
