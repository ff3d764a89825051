import { isEditable } from '../ui/is-editable';
import { lastInput } from '../ui/last-input';
import { topDialog } from '../ui/top-dialog';
import type { App } from './app';

/** Where a click chooses what the next keys are for: these keep them, but for Space. */
const KEEPS_KEYS = '[data-keeps-keys]';
/** Here fields do so, too, after Enter and Escape, as the cells of a table. */
const ALWAYS_KEEPS_KEYS = '[data-keeps-keys="always"]';
/** What is open below such a button has the keys itself. */
const HAS_OPEN_MENU = '[role="menu"], [aria-haspopup="menu"][aria-expanded="true"]';

/**
 * Whoever works with the pointer draws on with the keys: after a click on a button, tab, swatch or list, and after
 * Enter in a field, they are for the canvas again, or for the text that is edited there. Whoever came by keyboard keeps
 * the focus.
 */
export function returnKeysToCanvas(app: App): void {
  const options = { capture: true, signal: app.ended };
  /** Whether a pointer is down, and was what led away from the canvas. */
  let pressed = false;
  let leftByPointer = false;
  /** There is hardly a keyboard then, but often a voice that reads out what has the focus. */
  let byFinger = false;

  /** What is still to be decided; the next key may be quicker. */
  let settling: (() => void) | null = null;

  const focusCanvas = (): void => {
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
        if (focus.matches(HAS_OPEN_MENU) || focus.closest(`[role="menu"], ${KEEPS_KEYS}`)) return;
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
  const onKeyDown = (event: KeyboardEvent): void => {
    const { target, key } = event;
    const focus = document.activeElement;
    settling?.();
    if (document.activeElement !== focus && document.activeElement === app.canvasHost) {
      redirect(event, app.canvasHost);
      return;
    }
    if (!(target instanceof HTMLElement) || topDialog()) return;
    const isLeft = target.matches('select') ? !isOpen(target) : key === ' ' && target.closest(KEEPS_KEYS);
    if (lastInput.byPointer && isLeft) {
      focusCanvas();
      redirect(event, app.canvasHost);
      return;
    }
    const isDone = (key === 'Enter' || key === 'Escape') && !event.isComposing;
    const isLeaving = isDone && !target.closest(ALWAYS_KEEPS_KEYS);
    if (leftByPointer && isLeaving && target.closest('input, [role="menu"]')) settle(target);
  };

  document.addEventListener(
    'pointerdown',
    ({ pointerType }) => {
      pressed = true;
      byFinger = pointerType === 'touch';
      leftByPointer = !byFinger;
    },
    options,
  );
  for (const type of ['pointerup', 'pointercancel', 'dragend'])
    document.addEventListener(type, onRelease, options);
  // Before the page, which then knows of the key.
  window.addEventListener('keydown', onKeyDown, options);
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
      if (lastInput.byPointer && (event.target as HTMLElement).matches('select, input:not([type="text"])'))
        settle(event.target);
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
