/** Whether a key pressed there is for the artwork: the focus is in the canvas, or on nothing at all. */
export function isCanvasOrNowhere(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return true;
  return target === document.body || target === document.documentElement || !!target.closest('.canvas-host');
}
