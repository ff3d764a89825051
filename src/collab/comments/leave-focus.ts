/** The browser's own part of a press comes a moment after ours. */
const SOON = 300;

/** Has a press on the canvas leave the focus to what it opens, instead of giving it to the canvas. */
export function leaveFocus(canvas: HTMLElement): void {
  const listening = { once: true, passive: false, signal: AbortSignal.timeout(SOON) };
  for (const type of ['mousedown', 'touchend'])
    canvas.addEventListener(type, event => event.preventDefault(), listening);
}
