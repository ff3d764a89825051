/**
 * Dispatches a recorded key event again. Browsers insert text only for trusted events, so letters are written
 * into a focused text here.
 */
export function pressAgain(event: KeyboardEvent, target: Element): void {
  const field = target.querySelector('textarea:focus');
  const isHandled = !(field ?? target).dispatchEvent(new KeyboardEvent(event.type, event));
  const isShortcut = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  const writes = field && event.type === 'keydown' && event.key.length === 1 && !isShortcut;
  if (writes && !isHandled) document.execCommand('insertText', false, event.key);
}
