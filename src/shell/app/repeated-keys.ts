import { topDialog } from '../ui/top-dialog';

/**
 * A held key repeats only where it was pressed. Once a dialog has opened or closed, its repeats are ignored:
 * otherwise, one press would answer a dialog and then go on in the next one or on the canvas.
 */
export function keepRepeatsInPlace(signal: AbortSignal): void {
  let place = topDialog();
  const keep = (event: KeyboardEvent): void => {
    if (!event.repeat) place = topDialog();
    if (topDialog() === place) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', keep, { capture: true, signal });
}
