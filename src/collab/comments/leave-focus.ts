/** Milliseconds within which the browser's own events follow a pointer press. */
const SOON = 300;

/** Keeps the current press from focusing the canvas, so that what it opens can take the focus. */
export function leaveFocus(canvas: HTMLElement): void {
  const listening = { once: true, passive: false, signal: AbortSignal.timeout(SOON) };
  for (const type of ['mousedown', 'touchend'])
    canvas.addEventListener(type, event => event.preventDefault(), listening);
}
