/**
 * Lets undo and redo reach the document from a field whose text is as it was shown: there is nothing to undo in it, and
 * whoever has just entered a value means that one.
 */
export function passUndoKeys(field: HTMLInputElement, isUntouched: () => boolean): void {
  field.addEventListener('keydown', event => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (!(ctrlKey || metaKey) || altKey || !/^[yz]$/i.test(key) || !isUntouched()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // Fields keep their keys, so it comes from the page.
    document.dispatchEvent(new KeyboardEvent('keydown', event));
  });
}
