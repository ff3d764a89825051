/*
 * Opens the shared document that the address names, if any, after trying to make collaboration
 * available where it isn't. Errors on the way end in a dialog instead of reaching the caller.
 */
import { loadOnce } from '../base/load-once';
import { parseShareLink } from '../engines/sharing/share-link';
import type { App } from '../shell/app/app';

const sharing = loadOnce(() => import('./sharing/share-document'));

/** Opens the shared document that the page's address names behind `#`. */
export async function openShareLinkFromAddress(app: App): Promise<void> {
  const place = parseShareLink(location.href, location.href);
  if (!place) return;
  try {
    const mayOpen = async () => (await sharing()).ensureCollabAvailable(app, 'Open Shared Document');
    if (app.collab!.unavailable() && !(await mayOpen())) return;
    app.notify('Opening the shared document...', { polite: true });
    // Awaited before the address is rewritten, so that after a failure the invitation is still in
    // it for another try.
    await app.collab!.open(place);
    // Reloading the page doesn't need the invitation again.
    if (place.invite) history.replaceState(null, '', app.collab!.addressOf(place.room));
  } catch (error) {
    const message = (error as Error).message || 'The shared document could not be opened.';
    await app.dialogs.alert({ title: 'Shared Document', message });
  }
}
