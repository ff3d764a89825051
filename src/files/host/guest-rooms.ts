import type { CollabAnswer, CollabRequest } from '../../engines/sharing/api';
import type { CollabUser } from '../../engines/sharing/records';
import type { CloudRooms } from '../../shell/app/cloud-sdk';
import { askPatiently } from './ask-patiently';
import { askHost, pageBuild } from './host-access';

const STORED = 'tessary:guest:';

/** How a room identifies the guest in this browser. */
export interface Guest {
  secret: string;
  user: CollabUser;
}

/** Connects a guest to rooms. Each room gives the guest its own secret, which this browser stores. */
export class GuestRooms implements CloudRooms {
  name = '';
  private readonly guests = new Map<string, Guest>();
  /** Answers to `join` from the entrance, reused when the program joins the same room. */
  private readonly entered = new Map<string, CollabAnswer<'join'>>();

  guestOf(room: string): Guest | null {
    const known = this.guests.get(room);
    if (known) return known;
    try {
      return JSON.parse(localStorage.getItem(STORED + room) ?? 'null');
    } catch {
      return null;
    }
  }

  async enter(room: string, invite: string | undefined): Promise<void> {
    const answer = await this.call({ op: 'join', room, ...(invite && { invite }) });
    this.entered.set(room, answer as CollabAnswer<'join'>);
  }

  async call(request: CollabRequest): Promise<unknown> {
    const { room } = request;
    if (request.op !== 'join') return this.ask(request);
    const entered = this.entered.get(room);
    this.entered.delete(room);
    if (entered) return entered;
    const guestName = this.guestOf(room)?.user.username ?? this.name;
    const answer = (await this.ask({ ...request, guestName })) as CollabAnswer<'join'>;
    this.keep(room, answer);
    return answer;
  }

  async connect(room: string, session: string): Promise<WebSocket> {
    const query = new URLSearchParams({ room, session, page: pageBuild() });
    const address = new URL(`/api/room?${query}`, location.href);
    const protocols = ['tessary', this.guestOf(room)?.secret ?? ''];
    const socket = new WebSocket(address.href.replace('http', 'ws'), protocols);
    await new Promise((resolve, reject) => {
      socket.onopen = resolve;
      socket.onclose = () => reject(new Error('The line could not be opened.'));
    });
    return socket;
  }

  private async ask(request: CollabRequest): Promise<unknown> {
    const headers = { 'X-Tessary-Token': this.guestOf(request.room)?.secret ?? '' };
    const response = await askPatiently(body => askHost('/api', {}, { headers, body }), request);
    const answer = await response.json().catch(() => ({}));
    if (response.ok) return answer;
    throw Object.assign(new Error(answer.message || response.statusText), { status: response.status });
  }

  private keep(room: string, { secret = this.guestOf(room)?.secret, user }: CollabAnswer<'join'>): void {
    if (!secret) return;
    const guest = { secret, user };
    this.guests.set(room, guest);
    try {
      localStorage.setItem(STORED + room, JSON.stringify(guest));
    } catch {
      // Without storage, it lasts as long as the page.
    }
  }
}
