import { isEditable } from '../ui/is-editable';
import { lastInput } from '../ui/last-input';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';
import {
  belongsToTarget,
  goalAfterClick,
  isDelete,
  type KeyGoal,
  keepingPlace,
  SLIDER,
  turnsToArtwork,
} from './key-places';

/** Here fields keep the keys after Enter and Escape, too, as the cells of a table. */
const ALWAYS_KEEPS_KEYS = '[data-keeps-keys="always"]';
/** What is open below such a button has the keys itself. */
const HAS_OPEN_MENU = '[role="menu"], [aria-haspopup="menu"][aria-expanded="true"]';

/**
 * Whoever works with the pointer draws on with the keys: after a click on a button, tab, swatch or list, and after
 * Enter in a field, they are for the canvas again, or for the text that is edited there. Whoever came by keyboard keeps
 * the focus. Places that keep some keys have it until another one is pressed.
 */
export function returnKeysToCanvas(app: App): void {
  const options = { capture: true, signal: app.ended };
  /** Whether a pointer is down, and was what led away from the canvas. */
  let pressed = false;
  let leftByPointer = false;
  /** Whether nothing was pressed on the keyboard since the last click. */
  let isFirstKey = false;
  /** What was clicked, where that keeps keys. */
  let clicked: HTMLElement | null = null;
  /** There is hardly a keyboard then, but often a voice that reads out what has the focus. */
  let byFinger = false;

  /** What is still to be decided; the next key may be quicker. */
  let settling: (() => void) | null = null;

  const focusCanvas = (): void => {
    clicked = null;
    app.canvasHost.focus({ preventScroll: true });
    app.canvasHost.dataset.byPointer = '';
  };
  /** Once everybody has done what the event asks for, unless something now needs the keys; `done` no longer does. */
  const settle = (done?: EventTarget | null): void => {
    const decide = (): void => {
      if (settling === decide) settling = null;
      if (pressed || !app.root.isConnected || !app.editor || topDialog()) return;
      if (byFinger && !app.editor.textEdit) return;
      const focus = document.activeElement;
      if (focus instanceof HTMLElement && focus !== done) {
        if (app.canvasHost.contains(focus) || isEditable(focus)) return;
        if (focus.matches(HAS_OPEN_MENU) || focus.closest('[role="menu"]')) return;
        clicked = keepingPlace(focus);
        if (clicked) return;
      }
      focusCanvas();
    };
    settling = decide;
    setTimeout(() => settling === decide && decide());
  };

  const onRelease = (): void => {
    pressed = false;
    settle();
  };
  const goalOf = (event: KeyboardEvent, target: HTMLElement, isFirst: boolean): KeyGoal => {
    if (target.matches('select')) return isFirst && !isOpen(target) ? 'canvas' : 'place';
    return clicked?.contains(target) ? goalAfterClick(event, clicked, isFirst) : 'place';
  };
  const onKeyDown = (event: KeyboardEvent): void => {
    const { target, key } = event;
    const focus = document.activeElement;
    const isFirst = isFirstKey;
    isFirstKey = false;
    settling?.();
    if (document.activeElement !== focus && document.activeElement === app.canvasHost) {
      redirect(event, app.canvasHost);
      return;
    }
    if (!(target instanceof HTMLElement) || topDialog()) return;
    const goal = goalOf(event, target, isFirst);
    if (goal !== 'place') {
      if (goal === 'canvas') focusCanvas();
      redirect(event, app.canvasHost);
      return;
    }
    const isDone = (key === 'Enter' || key === 'Escape') && !event.isComposing;
    // Whoever has searched for a word often corrects it.
    const goesOn = key === 'Enter' && target.matches('[type="search"]');
    const isLeaving = isDone && !goesOn && !target.closest(ALWAYS_KEEPS_KEYS);
    if (leftByPointer && isLeaving && target.closest('input, [role="menu"]')) settle(target);
  };

  /** What a clicked list has no use for takes the next keys along; Delete never takes anything else instead. */
  const onUnusedKey = (event: KeyboardEvent): void => {
    const { target, defaultPrevented } = event;
    if (defaultPrevented || !(target instanceof HTMLElement) || !clicked?.contains(target)) return;
    if (target.closest(ALWAYS_KEEPS_KEYS) || belongsToTarget(event) || topDialog()) return;
    if (isDelete(event)) event.stopImmediatePropagation();
    else if (turnsToArtwork(app, event)) focusCanvas();
  };

  document.addEventListener(
    'pointerdown',
    ({ pointerType }) => {
      pressed = isFirstKey = true;
      clicked = null;
      byFinger = pointerType === 'touch';
      leftByPointer = !byFinger;
    },
    options,
  );
  for (const type of ['pointerup', 'pointercancel', 'dragend'])
    document.addEventListener(type, onRelease, options);
  window.addEventListener('keydown', onKeyDown, options);
  document.addEventListener('keydown', onUnusedKey, { signal: app.ended });
  document.addEventListener(
    'focusin',
    event => {
      if (lastInput.byPointer && !pressed) settle();
      else if (!lastInput.byPointer && app.canvasHost.contains(event.relatedTarget as Node | null))
        leftByPointer = false;
    },
    options,
  );
  document.addEventListener(
    'change',
    event => {
      const control = event.target as HTMLElement;
      if (lastInput.byPointer && control.matches('select, input:not([type="text"])'))
        settle(control.matches(SLIDER) ? null : control);
    },
    options,
  );
  document.addEventListener('close', () => leftByPointer && settle(), options);
}

/** Whether a list shows its choices. A browser that can't tell keeps the keys there. */
function isOpen(list: HTMLElement): boolean {
  return CSS.supports('selector(:open)') ? list.matches(':open') : true;
}

/** Has a key pressed somewhere else; what had the focus until now doesn't answer it, nor does the browser. */
function redirect(event: KeyboardEvent, target: HTMLElement): void {
  event.stopImmediatePropagation();
  const isHandled = !target.dispatchEvent(new KeyboardEvent('keydown', event));
  if (isHandled || !(event.ctrlKey || event.metaKey)) event.preventDefault();
}
