/**
 * While an input method composes, Enter, Escape and the arrows choose among what it offers: no field, dialog or shortcut
 * hears of them. The last key of a composition is known by its code alone in some browsers.
 */
export function leaveKeysToInputMethods(signal: AbortSignal): void {
  const keep = (event: KeyboardEvent) => {
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', keep, { capture: true, signal });
}
