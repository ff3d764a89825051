import { buildElement } from './build-element';

/**
 * Replaces a name with a text field. Passes the new text to `rename` after Enter or a click elsewhere; Escape
 * cancels. After a key, the focus returns to where it was.
 */
export function renameInPlace(
  name: HTMLElement,
  label: string,
  text: string,
  rename: (text: string) => void,
): void {
  const before = document.activeElement as HTMLElement;
  const row = name.closest<HTMLElement>('[draggable=true]');
  let isDone = false;
  const finish = (isAccepted: boolean, byKeyboard: boolean): void => {
    if (isDone) return;
    isDone = true;
    input.replaceWith(name);
    if (row) row.draggable = true;
    if (byKeyboard) before.focus({ preventScroll: true });
    if (isAccepted && input.value !== text) rename(input.value);
  };
  const input = buildElement('input', {
    type: 'text',
    'aria-label': label,
    value: text,
    spellcheck: 'false',
    onclick: event => event.stopPropagation(),
    ondblclick: event => event.stopPropagation(),
    onblur: () => finish(true, false),
    onkeydown: event => {
      event.stopPropagation();
      if (event.isComposing) return;
      if (event.key === 'Enter' || event.key === 'Escape') finish(event.key === 'Enter', true);
    },
  });
  name.replaceWith(input);
  // Dragging in the field has to select text.
  if (row) row.draggable = false;
  input.focus();
  input.select();
}
