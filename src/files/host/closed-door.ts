import { buildElement } from '../../shell/ui/build-element';
import './closed-door.css';

/** Tells somebody whom the host doesn't let in why there is no program here. */
export function showClosedDoor({ message }: Error): void {
  document
    .getElementById('app')!
    .replaceWith(buildElement('main.closed-door', buildElement('h1', 'Tessary'), buildElement('p', message)));
  // Whoever enters another address in this tab only changes the part behind the #.
  window.addEventListener('hashchange', () => location.reload());
}
