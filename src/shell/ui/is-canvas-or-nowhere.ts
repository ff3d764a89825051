/** Returns true if a key event with this target is for the artwork: the focus is in the canvas or nowhere. */
export function isCanvasOrNowhere(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return true;
  return target === document.body || target === document.documentElement || !!target.closest('.canvas-host');
}
