import type { App } from './app';

const CONTROLS = 'button, input, select, textarea, a[href], summary, [tabindex]';

/** The position of a focused control, in case the control is removed. */
interface Place {
  control: HTMLElement;
  name: string;
  /**
   * The ancestors of the control, innermost first, each with the number of controls in it before this one.
   */
  around: { el: HTMLElement; before: number }[];
}

/**
 * Keeps the keyboard focus in place when bars and panels rebuild their controls. The focus moves to the same
 * control or to its successor.
 */
export function keepFocusPlace(app: App): void {
  const { root } = app;
  let place: Place | null = null;
  const observer = new MutationObserver(() => {
    const focus = document.activeElement;
    if (!place || isThere(place.control) || (focus !== document.body && focus !== place.control)) return;
    const lost = place;
    forget();
    (successor(lost) ?? app.canvasHost).focus({ preventScroll: true });
  });
  const forget = (): void => {
    observer.disconnect();
    place = null;
  };
  const follow = (event: FocusEvent): void => {
    forget();
    const control = event.target as HTMLElement;
    if (control === app.canvasHost || !root.contains(control)) return;
    place = placeOf(control, root);
    const changes = { childList: true, subtree: true, attributeFilter: ['hidden', 'disabled'] };
    observer.observe(root, changes);
  };
  root.addEventListener('focusin', follow, { signal: app.ended });
  // Removing a focused control also fires `focusout`, while the control still exists. The check has to run
  // before the next key, so no timer is used. If only the window lost focus, the control remains the active
  // element.
  const leave = ({ target }: FocusEvent): void => {
    queueMicrotask(() => {
      if (place?.control === target && isThere(place.control) && document.activeElement !== target) forget();
    });
  };
  root.addEventListener('focusout', leave, { signal: app.ended });
  app.ended.addEventListener('abort', forget);
}

function placeOf(control: HTMLElement, root: HTMLElement): Place {
  const all = [...root.querySelectorAll(CONTROLS)];
  const at = all.indexOf(control);
  const around: Place['around'] = [];
  for (let el = control.parentElement; el && root.contains(el); el = el.parentElement) {
    const first = all.findIndex(each => el.contains(each));
    around.push({ el, before: at - first });
  }
  return { control, name: nameOf(control), around };
}

/**
 * Returns the nearest control with the same name, or otherwise the control now at the same position in the
 * same part of the window.
 */
function successor({ name, around }: Place): HTMLElement | undefined {
  const left = around.filter(({ el }) => isUsable(el));
  for (const { el, before } of left) {
    const same = controlsIn(el).flatMap((control, i) => (nameOf(control) === name ? { control, i } : []));
    const distance = ({ i }: { i: number }) => Math.abs(i - before);
    if (same.length) return same.sort((a, b) => distance(a) - distance(b))[0].control;
  }
  // Skip the window as a whole: its next control could be any, such as a text field that would swallow the
  // keys.
  for (const { el, before } of left.slice(0, -1)) {
    const controls = controlsIn(el);
    if (controls.length) return controls[Math.min(before, controls.length - 1)];
  }
  return undefined;
}

const controlsIn = (el: HTMLElement): HTMLElement[] =>
  [...el.querySelectorAll<HTMLElement>(CONTROLS)].filter(isUsable);

/** Called for every change of the page, so it must not trigger a style calculation. */
const isThere = (el: HTMLElement): boolean =>
  el.isConnected && !el.matches(':disabled, [hidden], [hidden] *');
/** Excludes the hidden field for text on the canvas, which is focused only during text editing. */
const isUsable = (el: HTMLElement): boolean =>
  isThere(el) && !el.matches('textarea[tabindex="-1"]') && el.checkVisibility();

const nameOf = (el: HTMLElement): string => `${el.tagName} ${el.ariaLabel ?? el.textContent?.trim()}`;
