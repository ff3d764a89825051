import type { LetterNames } from '../../src/core/document/letter-names';
import type { Asset, Node } from '../../src/core/document/node';
import type { NamedInvite } from '../../src/engines/sharing/api';
import type {
  ChangeBatch,
  CollabUser,
  DocumentComments,
  RoomRecord,
} from '../../src/engines/sharing/records';
import type { InviteRole, Role } from '../../src/engines/sharing/roles';
import type { RoomKey, RoomStore } from './room-store';

export interface RoomMeta {
  owner: CollabUser;
  name: string;
  created: number;
  /** When its owner stopped sharing. */
  closed?: number;
}

export interface MemberRecord extends CollabUser {
  /** Whoever was removed stays known as that. */
  role: Role | 'removed';
  joined: number;
  /** The newest change at that time. What was before it is nothing that they may fetch. */
  since?: number;
  /** A commenter who came by a review link. */
  review?: true;
  /** Of guests: the link by which they came, and the most that they can be by it. */
  invite?: string;
  most?: InviteRole;
  /** The hash of the secret that their browser shows. */
  browser?: string;
}

/** One who is let in. */
export type ActiveMember = MemberRecord & { role: Role };

export const isActive = (member: MemberRecord): member is ActiveMember => member.role !== 'removed';

export interface InviteRecord {
  role: InviteRole;
  review: boolean;
  created: number;
  expires: number;
}

/** The artwork at some change, so that only later ones have to be made again. Assets are kept once, by themselves. */
interface Checkpoint {
  seq: number;
  nodes: [id: string, node: Node][];
  comments: DocumentComments | null;
  /** Of letters that people have typed since the drawing is shared; earlier versions kept none. */
  names?: [id: string, names: LetterNames][];
  /** The pictures that nothing showed any more, the oldest first; earlier versions kept no order. */
  hidden?: string[];
}

type StoredBatch = Omit<ChangeBatch, 'assets'> & { assets?: string[] };

const DAY = 86_400_000;
/** How long a change is known by its id, so that sending it again changes nothing. */
const REMEMBERED_DAYS = 7;

/** All that is kept of one room. Changes are made in a transaction. */
export class RoomRecords {
  private readonly store: RoomStore;
  readonly id: string;

  constructor(store: RoomStore, id: string) {
    this.store = store;
    this.id = id;
  }

  /** All of it happens, or nothing. */
  transaction<T>(run: () => T): T {
    return this.store.transaction(run);
  }

  get meta(): RoomMeta | undefined {
    return this.get('meta');
  }

  set meta(meta: RoomMeta) {
    this.put(meta, 'meta');
  }

  member(uuid: string): MemberRecord | undefined {
    return this.get('member', uuid);
  }

  members(): MemberRecord[] {
    return this.all<MemberRecord>('member').map(({ value }) => value);
  }

  putMember(member: MemberRecord): void {
    this.put(member, 'member', member.uuid);
  }

  /** Forgets a guest, who may come again as another one. */
  removeGuest({ uuid, browser }: MemberRecord): void {
    this.store.remove([this.id, 'member', uuid]);
    if (browser) this.store.remove(guestKey(browser));
  }

  /** An invitation of somebody by their name, in whichever case. */
  named(name: string): NamedInvite | undefined {
    return this.get('named', nameKey(name));
  }

  allNamed(): NamedInvite[] {
    return this.all<NamedInvite>('named').map(({ value }) => value);
  }

  putNamed(invite: NamedInvite): void {
    this.put(invite, 'named', nameKey(invite.username));
  }

  removeNamed(name: string): void {
    this.store.remove([this.id, 'named', nameKey(name)]);
  }

  /** Invitations by the hashes of their tokens; one that has expired is none. */
  invite(hash: string): InviteRecord | undefined {
    const invite = this.get<InviteRecord>('invite', hash);
    return invite && invite.expires > Date.now() ? invite : undefined;
  }

  invites(): { id: string; invite: InviteRecord }[] {
    const all = this.all<InviteRecord>('invite').map(({ key, value }) => ({
      id: String(key),
      invite: value,
    }));
    return all.filter(({ invite }) => invite.expires > Date.now());
  }

  putInvite(hash: string, invite: InviteRecord): void {
    this.put(invite, 'invite', hash);
  }

  removeInvite(hash: string): void {
    this.store.remove([this.id, 'invite', hash]);
  }

  /** Has the browser of a guest known as theirs. */
  putGuest({ uuid, browser }: MemberRecord & { browser: string }): void {
    this.store.put(guestKey(browser), { room: this.id, uuid } satisfies KnownGuest);
  }

  /** The number of the newest change. */
  get head(): number {
    return this.get<number>('seq') ?? 0;
  }

  /** The changes from one number to another, one by one: their pictures may be large. */
  *changes(first: number, last: number): Generator<RoomRecord> {
    for (let seq = first; seq <= last; seq++) {
      const value = this.get<RoomRecord>('log', seq);
      if (!value) continue;
      const { assets, ...batch } = value.batch as StoredBatch;
      yield { ...value, batch: assets ? { ...batch, assets: this.namedAssets(assets) } : batch };
    }
  }

  /** The number of a change that is kept already. */
  numberOf(batch: string): number | undefined {
    const today = dayOf(Date.now());
    for (let day = today; day >= today - REMEMBERED_DAYS; day--) {
      const seq = this.get<number>('done', day, batch);
      if (seq !== undefined) return seq;
    }
    return undefined;
  }

  append(record: RoomRecord): void {
    const { assets, ...batch } = record.batch;
    if (assets) this.addAssets(Object.entries(assets));
    const stored: StoredBatch = assets ? { ...batch, assets: Object.keys(assets) } : batch;
    const weight = this.logWeight;
    this.put({ ...record, batch: stored }, 'log', record.seq);
    this.put(weight + this.store.sizeOf([this.id, 'log', record.seq]), 'log weight');
    this.put(record.seq, 'done', dayOf(record.time), record.batch.id);
    this.put(record.seq, 'seq');
  }

  /** What all changes that are still there take on the disk, without their pictures. */
  get logWeight(): number {
    const weight = () => this.logged().reduce((sum, key) => sum + this.store.sizeOf(key), 0);
    return this.get<number>('log weight') ?? weight();
  }

  private logged(): RoomKey[] {
    return this.store.keys([this.id, 'log', 0], [this.id, 'log', Number.MAX_SAFE_INTEGER]);
  }

  get checkpoint(): Checkpoint | undefined {
    return this.get('cp');
  }

  set checkpoint(checkpoint: Checkpoint) {
    this.put(checkpoint, 'cp');
  }

  /**
   * Drops changes before this number, for which nobody will ask, and the oldest of all others until these take no more than
   * so many bytes: who lacks one joins again. What is remembered of those of last week goes, too.
   */
  forgetBefore(seq: number, mostBytes: number): void {
    let weight = this.logWeight;
    for (const key of this.logged()) {
      if (Number(key.at(-1)) >= seq && weight <= mostBytes) break;
      weight -= this.store.sizeOf(key);
      this.store.remove(key);
    }
    this.put(weight, 'log weight');
    this.store.removeRange([this.id, 'done', 0], [this.id, 'done', dayOf(Date.now()) - REMEMBERED_DAYS]);
  }

  /**
   * All that were ever shared in the room, also those that went for good: whoever undoes a deletion brings back what it
   * showed.
   */
  assetIds(): string[] {
    return this.store
      .keys([this.id, 'asset', ''], [this.id, 'asset', LAST_TEXT])
      .map(key => String(key.at(-1)));
  }

  /** Nothing for one that went for good. */
  asset(id: string): Asset | undefined {
    return this.get<Asset | null>('asset', id) ?? undefined;
  }

  /** What all of them take on the disk. */
  get assetsWeight(): number {
    return this.get<number>('weight') ?? this.assetIds().reduce((sum, id) => sum + this.weightOf(id), 0);
  }

  /** One that is there already is never replaced. */
  addAssets(assets: Iterable<[string, Asset]>): void {
    let weight = this.assetsWeight;
    for (const [id, asset] of assets) {
      if (this.asset(id)) continue;
      this.put(asset, 'asset', id);
      weight += this.weightOf(id);
    }
    this.put(weight, 'weight');
  }

  /** Has a picture go for good. Its id stays known, so that a change that brings it back is asked for it. */
  dropAsset(id: string): void {
    this.put(this.assetsWeight - this.weightOf(id), 'weight');
    this.put(null, 'asset', id);
  }

  /** Forgets that there was a picture, which has gone before. */
  forgetAsset(id: string): void {
    this.store.remove([this.id, 'asset', id]);
  }

  /** Many small ones take space, too; those that went for good hardly any. */
  private weightOf(id: string): number {
    const size = this.store.sizeOf([this.id, 'asset', id]);
    return size > 'null'.length ? size + 200 : 0;
  }

  private namedAssets(ids: string[]): Record<string, Asset> {
    return Object.fromEntries(
      ids.flatMap(id => {
        const asset = this.asset(id);
        return asset ? [[id, asset]] : [];
      }),
    );
  }

  private get<T>(...key: (string | number)[]): T | undefined {
    return this.store.get<T>([this.id, ...key]);
  }

  private put(value: unknown, ...key: (string | number)[]): void {
    this.store.put([this.id, ...key], value);
  }

  /** Everything of one kind, with the last part of its key. */
  private all<T>(kind: string) {
    const found = this.store.range<T>([this.id, kind, ''], [this.id, kind, LAST_TEXT]);
    return found.map(({ key, value }) => ({ key: key.at(-1)!, value }));
  }
}

/** Whose browser shows the secret of this hash, and in which room. */
export function knownGuest(store: RoomStore, hash: string): KnownGuest | undefined {
  return store.get(guestKey(hash));
}

interface KnownGuest {
  room: string;
  uuid: string;
}

/** No room has an empty id. */
const guestKey = (browser: string) => ['', 'guest', browser];

/** Stands behind all names and ids. */
const LAST_TEXT = '\u{10ffff}';

const nameKey = (name: string) => name.normalize().toLowerCase();

const dayOf = (time: number) => Math.floor(time / DAY);
