/** Returns a key handler for a text field in a dialog: Enter calls `act` and doesn't press the default button. */
export function onEnter(act: () => unknown): (event: KeyboardEvent) => void {
  return event => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  };
}
