import { randomBytes, randomUUID } from 'node:crypto';
import type { CollabAnswer, CollabRequest } from '../../src/engines/sharing/api';
import { CollabError } from '../../src/engines/sharing/collab-error';
import { type CollabUser, ROOM_ID_PATTERN } from '../../src/engines/sharing/records';
import { INVITE_ROLES, type InviteRole, isInviteRole } from '../../src/engines/sharing/roles';
import { type Acquaintance, hashOf, newSecret, PERSON_NAME, sameName } from '../people';
import {
  type ActiveMember,
  type InviteRecord,
  isActive,
  type MemberRecord,
  type RoomRecords,
} from './room-records';
import type { RoomSessions } from './room-sessions';

const INVITE_LIFETIME = 30 * 86_400_000;

const MAX_TOKEN = 200;

/** Maximum guests per link. Beyond that, absent guests are removed. */
const MAX_GUESTS = 200;

const WITHDRAWN = 'This invitation has expired or was withdrawn.';

/** Decides who may join a room, in which role, and for how long. */
export class RoomAccess {
  private readonly room: RoomRecords;
  private readonly people: readonly Acquaintance[];
  private readonly sessions: RoomSessions;

  constructor(room: RoomRecords, people: readonly Acquaintance[], sessions: RoomSessions) {
    this.room = room;
    this.people = people;
    this.sessions = sessions;
  }

  /**
   * Makes the caller a member if an invitation by name or a link allows it. Members keep their role,
   * whichever link they open. Callers unknown to the host join as guests and get a secret that identifies
   * their browser.
   */
  admit(
    caller: CollabUser | null,
    { invite: token, guestName }: CollabRequest<'join'>,
  ): { member: ActiveMember; secret?: string } {
    const isOpen = this.isOpen;
    if (!isOpen && (!caller || caller.guest)) throw new CollabError(WITHDRAWN, 403);
    const member = caller && this.room.member(caller.uuid);
    if (member && isActive(member)) return { member: this.renamed(member, caller) };

    // Guests choose their own names, so invitations by name don't apply to them.
    const named = caller && !caller.guest ? this.room.named(caller.username) : undefined;
    const isBarred = member && !named && !(member.guest && token);
    if (isBarred) throw new CollabError('Your access to this document was removed.', 403);
    const id = typeof token === 'string' && token.length <= MAX_TOKEN ? hashOf(token) : null;
    const invite = id && isOpen && id !== member?.invite ? this.room.invite(id) : undefined;
    if (id && !invite && !named) throw new CollabError(WITHDRAWN, 403);
    const grant = higher(named, invite);
    if (!grant)
      throw new CollabError('You do not have access to this document. Ask its owner to invite you.', 403);
    const review = grant === invite && invite.review && ({ review: true } as const);
    const access = { role: grant.role, joined: Date.now(), since: this.room.head, ...review };
    if (caller && !caller.guest) return { member: this.kept({ ...caller, ...access }) };

    const username = soundName(guestName ?? caller?.username);
    this.makePlace(id!);
    const secret = newSecret();
    const guest = {
      uuid: randomUUID(),
      username,
      guest: true as const,
      ...access,
      invite: id!,
      most: grant.role,
      browser: hashOf(secret),
    };
    this.room.putGuest(guest);
    return { member: this.kept(guest), secret };
  }

  /** Whether guests can join. Links only work while the owner of the drawing has access to the host. */
  get isOpen(): boolean {
    const { owner } = this.room.meta!;
    return this.people.some(({ uuid, isWelcome }) => uuid === owner.uuid && isWelcome);
  }

  private makePlace(invite: string): void {
    const guests = this.room.members().filter(member => isActive(member) && member.invite === invite);
    if (guests.length < MAX_GUESTS) return;
    const present = new Set(this.sessions.roster().map(({ uuid }) => uuid));
    const away = guests.filter(({ uuid }) => !present.has(uuid)).sort((a, b) => a.joined - b.joined);
    if (!away.length) throw new CollabError('This document has reached its participant limit.', 429);
    this.room.removeGuest(away[0]);
  }

  members({ role }: MemberRecord): CollabAnswer<'members'> {
    const present = this.room.members().filter(isActive);
    const members = present.map(({ uuid, username, role: held, guest, review }) => {
      return { uuid, username, role: held, ...(guest && { guest }), ...(review && { review }) };
    });
    const { owner } = this.room.meta!;
    if (role !== 'owner') return { members, owner };
    const invites = this.room.invites().map(({ invite }) => invite);
    return { members, owner, named: this.room.allNamed(), invites };
  }

  invite({ role = 'editor', review }: CollabRequest<'invite'>): CollabAnswer<'invite'> {
    needInviteRole(role);
    const isReview = review === true;
    if (isReview && role !== 'commenter') throw new CollabError('Review links let people comment.', 400);
    const token = randomBytes(32).toString('hex');
    const created = Date.now();
    const expires = created + INVITE_LIFETIME;
    this.room.putInvite(hashOf(token), { role, review: isReview, created, expires });
    return { token, expires };
  }

  /** Invites a person of the host by name, even one who is added later. Never applies to guests. */
  inviteUser({
    username: given,
    role = 'editor',
  }: CollabRequest<'invite-user'>): CollabAnswer<'invite-user'> {
    const username = personName(given);
    needInviteRole(role);
    const { owner } = this.room.meta!;
    if (sameName(username, owner.username)) throw new CollabError('You already own this document.', 400);
    const person = this.people.find(({ name }) => sameName(name, username));
    const member = person && this.room.member(person.uuid);
    if (member) this.changeRole(member, role);
    this.room.putNamed({ username, role, by: owner.uuid, created: Date.now() });
    return { ok: true, member: !!member, known: !!person };
  }

  uninviteUser({ username }: CollabRequest<'uninvite-user'>): void {
    this.room.removeNamed(personName(username));
  }

  setRole({ uuid, role }: CollabRequest<'role'>): void {
    if (!ROOM_ID_PATTERN.test(uuid)) throw new CollabError('Invalid document id.', 400);
    const isRole = role === 'removed' || isInviteRole(role);
    if (uuid === this.room.meta!.owner.uuid || !isRole) throw new CollabError('Invalid role change.', 400);
    const member = this.room.member(uuid);
    if (!member) throw new CollabError('That person is not a member.', 404);
    if (member.most && role !== 'removed' && rank(role) < rank(member.most))
      throw new CollabError('Guests can have no more access than their link gives.', 400);
    this.changeRole(member, role);
    if (role === 'removed' && !member.guest) this.room.removeNamed(member.username);
  }

  /** Withdraws all links and removes the guests who joined by them. */
  revokeInvites(): void {
    const withdrawn = new Set(this.room.invites().map(({ id }) => id));
    for (const each of withdrawn) this.room.removeInvite(each);
    for (const member of this.room.members())
      if (member.invite && withdrawn.has(member.invite)) this.changeRole(member, 'removed');
  }

  private changeRole(member: MemberRecord, role: InviteRole | 'removed'): void {
    const { review, ...others } = member;
    const isBack = !isActive(member) && { since: this.room.head };
    const changed = { ...others, ...isBack, role, ...(review && role === 'commenter' && { review }) };
    this.sessions.changeAccess(this.kept(changed));
  }

  private kept<M extends MemberRecord>(member: M): M {
    this.room.putMember(member);
    return member;
  }

  private renamed(member: ActiveMember, { username }: CollabUser): ActiveMember {
    return member.username === username ? member : this.kept({ ...member, username });
  }
}

const rank = (role: InviteRole) => INVITE_ROLES.indexOf(role);

/** Returns the invitation with the higher role, or the one by name if both are equal. */
function higher<N extends { role: InviteRole }>(
  named: N | undefined,
  invite: InviteRecord | undefined,
): N | InviteRecord | undefined {
  if (!named || !invite) return named ?? invite;
  return rank(invite.role) < rank(named.role) ? invite : named;
}

function needInviteRole(role: unknown): asserts role is InviteRole {
  if (!isInviteRole(role)) throw new CollabError('Choose a role an invitation can give.', 400);
}

function personName(given: unknown): string {
  const name = String(given ?? '')
    .trim()
    .replace(/^@/, '');
  if (!PERSON_NAME.test(name)) throw new CollabError('Enter a username.', 400);
  return name;
}

/** Cleans a guest's name, which may be any single line of up to 64 characters. */
function soundName(given: unknown): string {
  const name = String(given ?? '')
    .replace(/[\p{C}\s]+/gu, ' ')
    .trim();
  if (!name || name.length > 64) throw new CollabError('Enter your name, with up to 64 characters.', 400);
  return name;
}
