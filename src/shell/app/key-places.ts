import { shortcutFromEvent } from '../commands/shortcuts';
import { worksOnArtwork } from '../commands/works-on-artwork';
import { isEditable } from '../ui/is-editable';
import { isSliderKey } from '../ui/slider-keys';
import type { App } from './app';

/** Controls that handle Enter and Space themselves. */
const PRESSED_BY_KEY = [
  'button, a[href], summary, select, input',
  ...'button menuitem menuitemcheckbox menuitemradio tab option treeitem checkbox radio switch slider'
    .split(' ')
    .map(role => `[role="${role}"]`),
].join(', ');

/** Controls whose value the arrow keys change. */
export const SLIDER = 'input[type="range"]';

const isArrow = ({ key }: KeyboardEvent) => key.startsWith('Arrow');
const isUndoOrRedo = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  (ctrlKey || metaKey) && key.toLowerCase() === 'z';
const isUpOrDown = ({ key }: KeyboardEvent) => key === 'ArrowUp' || key === 'ArrowDown';

/**
 * The receiver of a key after a click: `place` is the clicked part of the window. `canvas` moves the focus to
 * the canvas. `lent` sends only this key there.
 */
export type KeyGoal = 'place' | 'canvas' | 'lent';

/**
 * The receivers of keys after a click, by the `data-keeps-keys` attribute around the clicked element. Without
 * the attribute, all keys go to the canvas. `isFirst` is true for the first key after the click.
 */
const AFTER_CLICK: Readonly<Record<string, (event: KeyboardEvent, isFirst: boolean) => KeyGoal>> = {
  /**
   * Lists keep most keys: Delete removes the chosen item. Paste goes to the canvas, and so does Space right
   * after the click.
   */
  '': (event, isFirst) => ((event.key === ' ' && isFirst) || isBrowsersPaste(event) ? 'canvas' : 'place'),
  /** Tables also keep Enter and Escape, for their fields. */
  always: () => 'place',
  /** Sliders, color pickers and navigators keep arrow keys and Undo. */
  arrows: event => (isArrow(event) || isUndoOrRedo(event) ? 'place' : 'canvas'),
  /** Rows of artwork: Alt+arrow moves the row, arrows alone move the artwork. */
  rows: event => {
    if (event.key === 'F2' || (event.altKey && isUpOrDown(event))) return 'place';
    return isArrow(event) && !event.altKey ? 'lent' : 'canvas';
  },
};

export const isDelete = ({ key }: KeyboardEvent): boolean => key === 'Delete' || key === 'Backspace';

/** Returns true for the shortcut with which browsers paste by themselves. */
export function isBrowsersPaste({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === 'v' && (ctrlKey || metaKey) && !shiftKey && !altKey;
}

/**
 * Returns the element around `el` that keeps some keys after a click. Sliders do so without the attribute.
 */
export const keepingPlace = (el: Element): HTMLElement | null =>
  el.closest<HTMLElement>('[data-keeps-keys]') ?? el.closest<HTMLElement>(SLIDER);

/**
 * Returns the receiver of a key that is pressed after a click into `place`. Modifier keys never move the
 * focus.
 */
export function goalAfterClick(event: KeyboardEvent, place: HTMLElement, isFirst: boolean): KeyGoal {
  const isHeld = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'].includes(event.key);
  if (isHeld || isEditable(event.target as HTMLElement)) return 'place';
  return AFTER_CLICK[place.dataset.keepsKeys ?? 'arrows'](event, isFirst);
}

/**
 * Returns true if a key applies to the artwork. A previous selection in a panel is then no longer the target.
 * Delete doesn't count, since it applies to either.
 */
export function turnsToArtwork({ commands, toolKeys }: App, event: KeyboardEvent): boolean {
  if (isDelete(event)) return false;
  const command = commands.match(event);
  if (command) return worksOnArtwork(command);
  return event.key === 'Escape' || isArrow(event) || toolKeys.has(shortcutFromEvent(event));
}

/**
 * Returns true if a key belongs to the focused control instead of a shortcut. Fields keep all keys, sliders
 * and radio buttons their arrow keys, other controls Enter and Space.
 */
export function belongsToTarget(event: KeyboardEvent): boolean {
  const { target } = event;
  if (!(target instanceof HTMLElement)) return false;
  // Escape first clears a search field. In an empty one it is a shortcut.
  if (isEditable(target))
    return event.key !== 'Escape' || !target.matches('[type="search"]:placeholder-shown');
  if (target.matches('input:is([type="range"], [type="radio"])') && isSliderKey(event)) return true;
  const presses = event.key === 'Enter' || event.key === ' ';
  return presses && !event.metaKey && !event.ctrlKey && !event.altKey && !!target.closest(PRESSED_BY_KEY);
}
