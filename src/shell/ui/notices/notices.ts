import { topDialog } from '../top-dialog';

/** Where each place for notices stands while no dialog is open. */
const homes = new WeakMap<Element, Element>();

/**
 * Takes the places where notices are shown and spoken into the topmost dialog, or back: what stands outside a modal
 * dialog is neither read out nor well to be seen. To be called whenever a dialog has opened or closed.
 */
export function keepNoticesInReach(): void {
  const dialog = topDialog();
  for (const place of document.querySelectorAll('#live-region, .toasts, .busy-notice')) {
    const home = homes.get(place) ?? place.parentElement!;
    homes.set(place, home);
    if (place.parentElement === (dialog ?? home)) continue;
    (dialog ?? home).append(place);
    // What was said before would stand there as if it belonged to the dialog.
    if (place.id === 'live-region') place.textContent = '';
  }
}
