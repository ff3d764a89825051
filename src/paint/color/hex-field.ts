import { isHexColor, normalizeHex } from '../../engines/paint/color';
import { buildElement } from '../../shell/ui/build-element';
import { passUndoKeys } from '../../shell/ui/pass-undo-keys';
import './hex-field.css';

export interface HexField {
  readonly el: HTMLInputElement;
  /**
   * Shows a color, or "Mixed" for null. Doesn't overwrite text that is being typed. With `isSuggested`, Enter
   * applies the color unchanged.
   */
  show(hex: string | null, options?: { isSuggested?: boolean }): void;
}

/** A text field for a hex color. Calls `onChoose` with each new color; invalid text is reset. */
export function hexField(onChoose: (hex: string) => unknown): HexField {
  let shown: string | null = '#000000';
  let suggested = false;
  const text = (): string => shown?.slice(1).toUpperCase() ?? '';
  const refresh = (): void => {
    el.value = text();
    el.placeholder = shown ? '' : 'Mixed';
  };
  const commitHex = ({ isEntered = false } = {}): void => {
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
    onchange: () => commitHex(),
    onblur: () => commitHex(),
    onkeydown: event => {
      // Enter has to reach a dialog's default button, after the color is applied.
      if (event.key !== 'Escape' && !el.closest('dialog')) event.stopPropagation();
      if (event.key !== 'Enter') return;
      commitHex({ isEntered: true });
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
