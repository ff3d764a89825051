/**
 * Presses a key once more that came too early. In a text that has begun since, letters are written: browsers do that
 * only for keys that they know to be real.
 */
export function pressAgain(event: KeyboardEvent, target: Element): void {
  const field = target.querySelector('textarea:focus');
  const isHandled = !(field ?? target).dispatchEvent(new KeyboardEvent(event.type, event));
  const isShortcut = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  const writes = field && event.type === 'keydown' && event.key.length === 1 && !isShortcut;
  if (writes && !isHandled) document.execCommand('insertText', false, event.key);
}
