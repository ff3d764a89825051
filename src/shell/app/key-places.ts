import { shortcutFromEvent } from '../commands/shortcuts';
import { worksOnArtwork } from '../commands/works-on-artwork';
import { isEditable } from '../ui/is-editable';
import { isSliderKey } from '../ui/slider-keys';
import type { App } from './app';

/** Controls that do something themselves on Enter and Space. */
const PRESSED_BY_KEY = [
  'button, a[href], summary, select, input',
  ...'button menuitem menuitemcheckbox menuitemradio tab option treeitem checkbox radio switch slider'
    .split(' ')
    .map(role => `[role="${role}"]`),
].join(', ');

/** What has a value that the arrow keys change. */
export const SLIDER = 'input[type="range"]';

const isArrow = ({ key }: KeyboardEvent) => key.startsWith('Arrow');
const isUndoOrRedo = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  (ctrlKey || metaKey) && key.toLowerCase() === 'z';
const isUpOrDown = ({ key }: KeyboardEvent) => key === 'ArrowUp' || key === 'ArrowDown';

/**
 * Where a key goes that is pressed after a click: `place` is what was clicked, and `canvas` takes the focus along.
 * `lent` is for the canvas, too, but the next key may be for the place again.
 */
export type KeyGoal = 'place' | 'canvas' | 'lent';

/**
 * What the keys are for after a click, by the `data-keeps-keys` of the place around what was clicked; where there is none,
 * all are for the canvas. `isFirst` tells the key right after the click.
 */
const AFTER_CLICK: Readonly<Record<string, (event: KeyboardEvent, isFirst: boolean) => KeyGoal>> = {
  /** Lists: Delete means what was chosen there. Space still brings the hand, and what is pasted comes into the drawing. */
  '': (event, isFirst) => ((event.key === ' ' && isFirst) || isBrowsersPaste(event) ? 'canvas' : 'place'),
  /** Tables, whose fields also keep Enter and Escape. */
  always: () => 'place',
  /** What the arrows move: a slider, the knob of a colour, the part of the page that is in sight. Undo is a way back there. */
  arrows: event => (isArrow(event) || isUndoOrRedo(event) ? 'place' : 'canvas'),
  /** Rows that stand for artwork: the arrows alone go on moving that, with Alt they move the row. */
  rows: event => {
    if (event.key === 'F2' || (event.altKey && isUpOrDown(event))) return 'place';
    return isArrow(event) && !event.altKey ? 'lent' : 'canvas';
  },
};

/** The keys that take away what is meant. */
export const isDelete = ({ key }: KeyboardEvent): boolean => key === 'Delete' || key === 'Backspace';

/** The keys for which browsers paste by themselves. */
export function isBrowsersPaste({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return key.toLowerCase() === 'v' && (ctrlKey || metaKey) && !shiftKey && !altKey;
}

/** The place around an element that keeps some keys after a click into it. Sliders do so by themselves. */
export const keepingPlace = (el: Element): HTMLElement | null =>
  el.closest<HTMLElement>('[data-keeps-keys]') ?? el.closest<HTMLElement>(SLIDER);

/** Where a key goes that is pressed in a clicked place which keeps some. Those held beside others never lead away. */
export function goalAfterClick(event: KeyboardEvent, place: HTMLElement, isFirst: boolean): KeyGoal {
  const isHeld = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'].includes(event.key);
  if (isHeld || isEditable(event.target as HTMLElement)) return 'place';
  return AFTER_CLICK[place.dataset.keepsKeys ?? 'arrows'](event, isFirst);
}

/**
 * Whether a key goes on with the artwork, so that what was clicked in a panel before is meant no more. Delete doesn't: it
 * takes whatever is meant.
 */
export function turnsToArtwork({ commands, toolKeys }: App, event: KeyboardEvent): boolean {
  if (isDelete(event)) return false;
  const command = commands.match(event);
  if (command) return worksOnArtwork(command);
  return event.key === 'Escape' || isArrow(event) || toolKeys.has(shortcutFromEvent(event));
}

/**
 * Whether a key is the business of what has the focus, and no shortcut: fields keep all keys, sliders and radio buttons
 * those that move them, and other controls those that press them.
 */
export function belongsToTarget(event: KeyboardEvent): boolean {
  const { target } = event;
  if (!(target instanceof HTMLElement)) return false;
  // Escape empties a search field, and then leaves it.
  if (isEditable(target))
    return event.key !== 'Escape' || !target.matches('[type="search"]:placeholder-shown');
  if (target.matches('input:is([type="range"], [type="radio"])') && isSliderKey(event)) return true;
  const presses = event.key === 'Enter' || event.key === ' ';
  return presses && !event.metaKey && !event.ctrlKey && !event.altKey && !!target.closest(PRESSED_BY_KEY);
}
