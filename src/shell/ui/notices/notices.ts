import { topDialog } from '../top-dialog';

/** The original parent of each notice container. */
const homes = new WeakMap<Element, Element>();

/**
 * Moves the notice containers into the topmost dialog, or back, since elements outside a modal dialog are
 * neither announced nor clearly visible. Must be called after a dialog has opened or closed.
 */
export function keepNoticesInReach(): void {
  const dialog = topDialog();
  for (const place of document.querySelectorAll('#live-region, .toasts, .busy-notice')) {
    const home = homes.get(place) ?? place.parentElement!;
    homes.set(place, home);
    if (place.parentElement === (dialog ?? home)) continue;
    (dialog ?? home).append(place);
    // An old message would be read as part of the dialog.
    if (place.id === 'live-region') place.textContent = '';
  }
}
