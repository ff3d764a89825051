import { isEditable } from '../ui/is-editable';
import { lastInput } from '../ui/last-input';
import { isSliderKey } from '../ui/slider-keys';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** Lists whose items can be worked on. They keep the keys that move through them, open and delete. */
const LIST = '[data-keeps-keys]';
/** Controls whose value the arrow keys change. They keep these keys. */
const SLIDER = 'input:is([type="range"], [type="radio"]), [role="slider"]';
/** Controls that Enter and Space press. */
const BUTTON = [
  'button, a[href], summary, input',
  ...'button menuitem menuitemcheckbox menuitemradio tab option treeitem checkbox radio switch'
    .split(' ')
    .map(role => `[role="${role}"]`),
].join(', ');

/**
 * Decides which keys belong to the focused control. All others are shortcuts, wherever the focus is: fields
 * keep all keys, lists and sliders their own, buttons Enter and Space.
 */
export function belongsToTarget(event: KeyboardEvent): boolean {
  const { target, key } = event;
  if (!(target instanceof HTMLElement)) return false;
  if (isEditable(target)) return true;
  if (target.matches(SLIDER)) return isSliderKey(event);
  if (target.closest(LIST)) return isSliderKey(event) || ['Delete', 'Backspace', 'Enter', ' '].includes(key);
  const presses = key === 'Enter' || key === ' ';
  return presses && !event.metaKey && !event.ctrlKey && !event.altKey && !!target.closest(BUTTON);
}

/**
 * Keeps the focus on the canvas, which passes it on to the text that is edited there. Only fields, lists and
 * sliders take it by a click, and a clicked field returns it after Enter and Escape. With Tab, it goes
 * anywhere and stays there.
 */
export function keepKeysOnCanvas(app: App): void {
  const options = { capture: true, signal: app.ended };
  /** True after a click into a field, also for the fields that Tab leads to from there. */
  let isClicked = false;
  const focusCanvas = (): void => {
    if (app.editor && !topDialog()) app.canvasHost.focus({ preventScroll: true });
    isClicked = false;
  };
  /** Runs before the handlers of a clicked control, which may focus what they open. */
  const onClick = (): void => {
    const focus = document.activeElement;
    if (!lastInput.byPointer || !(focus instanceof HTMLElement)) return;
    isClicked = isEditable(focus);
    if (!isClicked && !focus.matches(SLIDER) && !focus.closest(LIST)) focusCanvas();
  };
  for (const type of ['click', 'contextmenu', 'dragend']) window.addEventListener(type, onClick, options);

  const onChange = ({ target }: Event): void => {
    if (lastInput.byPointer && target instanceof HTMLSelectElement) focusCanvas();
  };
  document.addEventListener('change', onChange, { signal: app.ended });

  const onKeyDown = ({ key, target }: KeyboardEvent): void => {
    if (!isClicked || (key !== 'Enter' && key !== 'Escape') || !(target instanceof HTMLInputElement)) return;
    // In a dialog, these keys close it.
    if (topDialog()) return;
    // Search terms are often corrected after Enter.
    if (target.type === 'search') return;
    // Runs after the handlers of the field, which may stop the event or move the focus elsewhere.
    const leave = (event: Event): void => {
      if (![target, document.body].includes(document.activeElement as HTMLElement)) return;
      focusCanvas();
      // Otherwise Enter would start a new line in the text that gets the focus.
      event.preventDefault();
    };
    target.addEventListener('keydown', leave, { once: true });
  };
  window.addEventListener('keydown', onKeyDown, options);
}
