/*
 * Keeps the last family that was set in a closure, which feeds the button's text, its labels and
 * the selection the picker starts with. A pick is only reported through onPick, so the button
 * changes when the caller passes the new family to set.
 */
import type { Mixed } from '../../core/document/paint-types';
import { loadFontFace } from '../../engines/type/fonts/load-fonts';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { openFontPicker } from './font-picker';
import { ownFace } from './own-face';
import './font-picker.css';

export interface FontFamilyButton {
  el: HTMLButtonElement;
  set(family: string | Mixed | null | undefined): void;
}

/** A button that shows a font family in its own typeface and opens the font picker. */
export function fontFamilyButton(
  app: App,
  { onPick }: { onPick(family: string): unknown },
): FontFamilyButton {
  const label = 'Font family';
  // Undefined until the first call of set, so that the initial set(null) differs from it and fills
  // in the labels.
  let shown: string | undefined;
  const name = buildElement('span.font-name');
  const open = (): void => {
    const pick = (family: string): void => {
      // The focus returns to the button before the callback, which may then move it elsewhere.
      el.focus();
      onPick(family);
    };
    openFontPicker(app, el, shown ?? '', pick, label);
  };
  const el = buildElement(
    'button.font-family-button',
    {
      type: 'button',
      'aria-haspopup': 'dialog',
      onclick: open,
      onkeydown: event => {
        if (event.key !== 'ArrowDown' || !event.altKey) return;
        event.preventDefault();
        event.stopPropagation();
        open();
      },
    },
    name,
    icon('chevron-down', 12),
  );
  const set: FontFamilyButton['set'] = value => {
    // Mixed, null and undefined all become an empty name, which the accessible label reads as
    // mixed.
    const family = value === MIXED ? '' : (value ?? '');
    if (family === shown) return;
    shown = family;
    name.textContent = family;
    name.style.fontFamily = ownFace(family);
    el.ariaLabel = `${label}: ${family || 'mixed'}`;
    el.dataset.tip = family ? `${label}: ${family}` : label;
    // Not awaited: the fallback font of the stack shows the name until the typeface has loaded.
    if (family) void loadFontFace(family);
  };
  set(null);
  return { el, set };
}
