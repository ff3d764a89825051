import { buildElement } from '../../shell/ui/build-element';
import { HOST_AWAY } from '../store/storage-errors';
import './closed-door.css';

/** Milliseconds between checks whether the host is back. */
const RETRY = 2000;

/** Replaces the page with the reason for the refusal. Reloads when an unavailable host is back. */
export function showClosedDoor({ message, code }: Error & { code?: string }): void {
  document
    .getElementById('app')!
    .replaceWith(buildElement('main.closed-door', buildElement('h1', 'Tessary'), buildElement('p', message)));
  // Entering an address with another key only changes the hash, which doesn't reload the page.
  window.addEventListener('hashchange', () => location.reload());
  const look = async () => {
    const answer = await fetch('/health').catch(() => null);
    if (answer?.ok) location.reload();
  };
  if (code === HOST_AWAY) setInterval(look, RETRY);
}
