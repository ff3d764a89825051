import { buildElement } from '../../shell/ui/build-element';
import { HOST_AWAY } from '../store/storage-errors';
import './closed-door.css';

/** Milliseconds until a host that was away is looked for again. */
const RETRY = 2000;

/** Tells somebody whom the host doesn't let in why there is no program here. Once a host that was away is back, it opens. */
export function showClosedDoor({ message, code }: Error & { code?: string }): void {
  document
    .getElementById('app')!
    .replaceWith(buildElement('main.closed-door', buildElement('h1', 'Tessary'), buildElement('p', message)));
  // Whoever enters another address in this tab only changes the part behind the #.
  window.addEventListener('hashchange', () => location.reload());
  const look = async () => {
    const answer = await fetch('/health').catch(() => null);
    if (answer?.ok) location.reload();
  };
  if (code === HOST_AWAY) setInterval(look, RETRY);
}
