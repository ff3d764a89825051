import type { App } from './app';

const CONTROLS = 'button, input, select, textarea, a[href], summary, [tabindex]';

/** Where the focus was, should its control go. */
interface Place {
  control: HTMLElement;
  name: string;
  /** What lies around the control, from the inside out, each with the number of its controls before this one. */
  around: { el: HTMLElement; before: number }[];
}

/**
 * Bars and panels build their controls anew when something changes. Whoever works with the keyboard goes on at the same
 * control, or at what has taken its place.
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
  // A control that is being removed says so while it is still there, like one that is left. The next key may come
  // before any timer. One that only its window was left with still has the focus there.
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
    const first = all.findIndex(each => el!.contains(each));
    around.push({ el, before: at - first });
  }
  return { control, name: nameOf(control), around };
}

/** The control of the same name that is nearest to the old place, else whatever stands there now in the same part of the window. */
function successor({ name, around }: Place): HTMLElement | undefined {
  const left = around.filter(({ el }) => isUsable(el));
  for (const { el, before } of left) {
    const same = controlsIn(el).flatMap((control, i) => (nameOf(control) === name ? { control, i } : []));
    const distance = ({ i }: { i: number }) => Math.abs(i - before);
    if (same.length) return same.sort((a, b) => distance(a) - distance(b))[0]!.control;
  }
  // In the whole window any control might come next, such as a field that would take the keys for text.
  for (const { el, before } of left.slice(0, -1)) {
    const controls = controlsIn(el);
    if (controls.length) return controls[Math.min(before, controls.length - 1)];
  }
  return undefined;
}

const controlsIn = (el: HTMLElement): HTMLElement[] =>
  [...el.querySelectorAll<HTMLElement>(CONTROLS)].filter(isUsable);

/** Asked with every change of the page, so it must not have the browser calculate styles. */
const isThere = (el: HTMLElement): boolean =>
  el.isConnected && !el.matches(':disabled, [hidden], [hidden] *');
/** The field in which a text on the canvas is typed has the focus only while there is one. */
const isUsable = (el: HTMLElement): boolean =>
  isThere(el) && !el.matches('textarea[tabindex="-1"]') && el.checkVisibility();

const nameOf = (el: HTMLElement): string => `${el.tagName} ${el.ariaLabel ?? el.textContent?.trim()}`;
