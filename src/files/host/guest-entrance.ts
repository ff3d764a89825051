import { parseShareLink, type SharedPlace } from '../../engines/sharing/share-link';
import type { CloudSdk } from '../../shell/app/cloud-sdk';
import { buildElement } from '../../shell/ui/build-element';
import { createDeviceStore } from '../android/device-store';
import { GuestRooms } from './guest-rooms';
import './closed-door.css';

/**
 * Lets in a guest whom the host doesn't know, for the drawing in the page's address. The first visit needs an
 * invitation and a name; later ones use the secret in this browser. The guest's own files stay in the
 * browser. Throws `refusal` if the address names no drawing.
 */
export async function enterAsGuest(refusal: unknown): Promise<CloudSdk> {
  const place = parseShareLink(location.href, location.href);
  if (!place) throw refusal;
  const rooms = new GuestRooms();
  if (!rooms.guestOf(place.room)) {
    if (!place.invite)
      throw new Error(
        'This link opens a drawing for people who have access. Ask whoever sent it to invite you.',
      );
    await askName(rooms, place);
  }
  const user = rooms.guestOf(place.room)!.user;
  return {
    ...createDeviceStore(),
    rooms: { call: request => rooms.call(request as never), connect: (...line) => rooms.connect(...line) },
    auth: { isSignedIn: () => true, getUser: async () => user },
  };
}

/** Asks for a name until the room accepts the guest. */
function askName(rooms: GuestRooms, { room, invite }: SharedPlace): Promise<void> {
  const program = document.getElementById('app')!;
  const name = buildElement('input#guest-name', {
    type: 'text',
    maxLength: 64,
    autocomplete: 'name',
    required: true,
  });
  const open = buildElement('button.btn.primary', { type: 'submit' }, 'Open Drawing');
  const problem = buildElement('p', { role: 'alert' });
  return new Promise(resolve => {
    const enter = async (event: Event) => {
      event.preventDefault();
      rooms.name = name.value.trim();
      open.disabled = true;
      problem.textContent = '';
      try {
        await rooms.enter(room, invite);
        door.remove();
        program.hidden = false;
        resolve();
      } catch (error) {
        problem.textContent = (error as Error).message;
        open.disabled = false;
      }
    };
    const door = buildElement(
      'main.closed-door',
      buildElement('h1', 'Tessary'),
      buildElement('p', 'You are invited to a drawing. Others there see the name that you enter.'),
      buildElement(
        'form.guest-form',
        { onsubmit: enter },
        buildElement('label', { for: name.id }, 'Your name'),
        name,
        open,
        problem,
      ),
    );
    program.hidden = true;
    program.before(door);
    name.focus();
  });
}
