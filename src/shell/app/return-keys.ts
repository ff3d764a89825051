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

/** Fields in these places also keep the focus after Enter and Escape, like table cells. */
const ALWAYS_KEEPS_KEYS = '[data-keeps-keys="always"]';
/** A menu that is open below such a button handles the keys itself. */
const HAS_OPEN_MENU = '[role="menu"], [aria-haspopup="menu"][aria-expanded="true"]';

/**
 * Returns the keyboard focus to the canvas, or to the text edited there, after a click on a button, tab,
 * swatch or list and after Enter in a field. Keyboard users keep the focus. Places with `data-keeps-keys`
 * keep it until a key is pressed that they don't use.
 */
export function returnKeysToCanvas(app: App): void {
  const options = { capture: true, signal: app.ended };
  /** True while a pointer is pressed. `leftByPointer`: a pointer moved the focus away from the canvas. */
  let pressed = false;
  let leftByPointer = false;
  /** True until the first key after a click. */
  let isFirstKey = false;
  /** The clicked place that keeps some keys, if any. */
  let clicked: HTMLElement | null = null;
  /** True after a touch. The focus then stays, because a screen reader may be reading the focused element. */
  let byFinger = false;

  /** The pending decision about the focus. A key press runs it immediately. */
  let settling: (() => void) | null = null;

  const focusCanvas = (): void => {
    clicked = null;
    app.canvasHost.focus({ preventScroll: true });
    app.canvasHost.dataset.byPointer = '';
  };
  /**
   * Decides after all event handlers have run if the focus returns to the canvas. It stays on elements that
   * need the keys, except on `done`.
   */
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
    // Search terms are often corrected after Enter.
    const goesOn = key === 'Enter' && target.matches('[type="search"]');
    const isLeaving = isDone && !goesOn && !target.closest(ALWAYS_KEEPS_KEYS);
    if (leftByPointer && isLeaving && target.closest('input, [role="menu"]')) settle(target);
  };

  /**
   * Sends keys that a clicked list doesn't use to the canvas, except Delete, which must never delete anything
   * else.
   */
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

/** Returns true if a select element shows its options, or if the browser can't tell. */
function isOpen(list: HTMLElement): boolean {
  return CSS.supports('selector(:open)') ? list.matches(':open') : true;
}

/** Dispatches a key to another element and stops the original event. */
function redirect(event: KeyboardEvent, target: HTMLElement): void {
  event.stopImmediatePropagation();
  const isHandled = !target.dispatchEvent(new KeyboardEvent('keydown', event));
  if (isHandled || !(event.ctrlKey || event.metaKey)) event.preventDefault();
}
