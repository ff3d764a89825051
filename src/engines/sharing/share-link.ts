import { ROOM_ID_PATTERN } from './records';

/** Which room a link leads to, with the token of an invitation if it brings one. */
export interface SharedPlace {
  /** The origin of the host that keeps the room. */
  server: string;
  room: string;
  invite?: string;
}

/**
 * A link that opens a room in the program at `page`, the address of the page. What it says stands behind the `#`, which
 * browsers send nowhere.
 */
export function shareLink({ server, room, invite }: SharedPlace, page: string): string {
  const link = new URL(page);
  const told = { server: new URL(server).host, doc: room, ...(invite && { invite }) };
  link.hash = new URLSearchParams(told).toString();
  return link.href;
}

/** What a link says, or null when it is none of this program's, or leads to another host than that of the page. */
export function parseShareLink(link: string, page: string): SharedPlace | null {
  if (!URL.canParse(link, page)) return null;
  const told = new URLSearchParams(new URL(link, page).hash.slice(1));
  const [host, room, invite] = ['server', 'doc', 'invite'].map(name => told.get(name) ?? '');
  const { host: ownHost, origin } = new URL(page);
  // Requests carry what the host knows the user by, so they go to that alone.
  if (!host || host !== ownHost || !ROOM_ID_PATTERN.test(room)) return null;
  return { server: origin, room, ...(invite && { invite }) };
}
