import { loadOnce, MISSING_PART } from '../base/load-once';
import { CollabError } from '../engines/sharing/collab-error';
import { parseShareLink, type SharedPlace } from '../engines/sharing/share-link';
import type { App } from '../shell/app/app';
import { runWithProgress } from '../shell/ui/notices/run-with-progress';

const sharing = loadOnce(() => import('./sharing/share-document'));

/** Milliseconds until an unreachable host is tried again. */
const RETRY = 1000;

/** Opens the shared document that the page's address names behind `#`. */
export async function openShareLinkFromAddress(app: App): Promise<void> {
  const place = parseShareLink(location.href, location.href);
  if (!place) return;
  try {
    const mayOpen = async () => (await sharing()).ensureCollabAvailable(app, 'Open Shared Document');
    if (app.collab!.unavailable() && !(await mayOpen())) return;
    app.notify('Opening the shared document...', { polite: true });
    const isOpen = await openPatiently(app, place);
    // Reloading the page doesn't need the invitation again.
    if (isOpen && place.invite) history.replaceState(null, '', app.collab!.addressOf(place.room));
  } catch (error) {
    const message = (error as Error).message || 'The shared document could not be opened.';
    await app.dialogs.alert({ title: 'Shared Document', message });
  }
}

/** Opens a shared document, retrying while the host is unreachable, until the user cancels. */
export async function openPatiently(app: App, place: SharedPlace): Promise<boolean> {
  const open = async (_: unknown, signal: AbortSignal): Promise<boolean> => {
    for (;;)
      try {
        await app.collab!.open(place);
        return true;
      } catch (error) {
        if (!isOfAbsence(error)) throw error;
        await new Promise(resolve => setTimeout(resolve, RETRY));
        signal.throwIfAborted();
      }
  };
  return !!(await runWithProgress(app, 'Waiting for the shared document', open, { delay: RETRY }));
}

/** Whether an error means that the host is unreachable. Then parts of the program can fail to load, too. */
const isOfAbsence = (error: unknown): boolean =>
  error instanceof CollabError ? error.offline : (error as Error).message === MISSING_PART;
