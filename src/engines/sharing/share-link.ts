import { ROOM_ID_PATTERN } from './records';

/** The room that a link leads to, with the token of the invitation if there is one. */
export interface SharedPlace {
  room: string;
  invite?: string;
}

/**
 * Returns a link that opens a room. `page` is the address of the program, whose host has the room. The data is
 * in the fragment after `#`, which browsers never send to a server.
 */
export function shareLink({ room, invite }: SharedPlace, page: string): string {
  const link = new URL(page);
  const told = { server: link.host, doc: room, ...(invite && { invite }) };
  link.hash = new URLSearchParams(told).toString();
  return link.href;
}

/**
 * Parses a link. Returns null if it isn't a share link, or if it leads to another host than that of the page.
 */
export function parseShareLink(link: string, page: string): SharedPlace | null {
  if (!URL.canParse(link, page)) return null;
  const told = new URLSearchParams(new URL(link, page).hash.slice(1));
  const [host, room, invite] = ['server', 'doc', 'invite'].map(name => told.get(name) ?? '');
  // Requests include the user's token, so they may only go to their own host.
  if (!host || host !== new URL(page).host || !ROOM_ID_PATTERN.test(room)) return null;
  return { room, ...(invite && { invite }) };
}
