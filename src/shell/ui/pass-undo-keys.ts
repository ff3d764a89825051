/**
 * Passes undo and redo keys to the document if the text of the field is unchanged. The field has nothing to
 * undo then, and the user wants to undo the value that was just entered.
 */
export function passUndoKeys(field: HTMLInputElement, isUntouched: () => boolean): void {
  field.addEventListener('keydown', event => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (!(ctrlKey || metaKey) || altKey || !/^[yz]$/i.test(key) || !isUntouched()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    // Dispatch the event on the document, since shortcuts are ignored in fields.
    document.dispatchEvent(new KeyboardEvent('keydown', event));
  });
}
