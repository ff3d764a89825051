/**
 * Hides key events from the app while an input method is composing text, since Enter, Escape and arrow keys
 * then belong to the input method. In some browsers, only the key code 229 identifies the last key.
 */
export function leaveKeysToInputMethods(signal: AbortSignal): void {
  const keep = (event: KeyboardEvent) => {
    if (event.isComposing || event.keyCode === 229) event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', keep, { capture: true, signal });
}
