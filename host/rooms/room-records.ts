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
import { nameKey } from '../people';
import type { RoomKey, RoomStore } from './room-store';

export interface RoomMeta {
  owner: CollabUser;
  name: string;
  created: number;
  /** When the owner stopped sharing. */
  closed?: number;
}

export interface MemberRecord extends CollabUser {
  /** Removed members are kept, so that they stay locked out. */
  role: Role | 'removed';
  joined: number;
  /** The newest change when they joined. They may not fetch earlier ones. */
  since?: number;
  /** A commenter who joined by a review link. */
  review?: true;
  /** For guests: the link by which they joined, and the highest role that it gives. */
  invite?: string;
  most?: InviteRole;
  /** Hash of the secret of a guest's browser. */
  browser?: string;
}

/** A member who wasn't removed. */
export type ActiveMember = MemberRecord & { role: Role };

export const isActive = (member: MemberRecord): member is ActiveMember => member.role !== 'removed';

export interface InviteRecord {
  role: InviteRole;
  review: boolean;
  created: number;
  expires: number;
}

/** The artwork after a certain change, so that only later ones are replayed. Assets are stored separately. */
interface CheckpointRecord {
  seq: number;
  nodes: [id: string, node: Node][];
  comments: DocumentComments | null;
  /** Ids of the letters typed since the drawing was shared. */
  names: [id: string, names: LetterNames][];
}

type StoredBatch = Omit<ChangeBatch, 'assets'> & { assets?: string[] };

const DAY = 86_400_000;
/** How many days the id of a change is remembered, so that sending it again has no effect. */
const REMEMBERED_DAYS = 7;

/** Everything stored about one room, which has a store of its own. Write inside a transaction. */
export class RoomRecords {
  private readonly store: RoomStore;

  constructor(store: RoomStore) {
    this.store = store;
  }

  /** Runs all of it or nothing. */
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

  /** Removes a guest, who can join again as a new one. */
  removeGuest({ uuid, browser }: MemberRecord): void {
    this.store.remove(['member', uuid]);
    if (browser) this.store.remove(['guest', browser]);
  }

  /** Finds an invitation by name, ignoring case. */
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
    this.store.remove(['named', nameKey(name)]);
  }

  /** Finds an invitation by the hash of its token, unless it has expired. */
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
    this.store.remove(['invite', hash]);
  }

  /** Remembers the browser of a guest. */
  putGuest({ uuid, browser }: MemberRecord & { browser: string }): void {
    this.put(uuid, 'guest', browser);
  }

  /** Finds the guest by the hash of their browser's secret. */
  guest(browser: string): MemberRecord | undefined {
    const uuid = this.get<string>('guest', browser);
    return uuid === undefined ? undefined : this.member(uuid);
  }

  /** The number of the newest change. */
  get head(): number {
    return this.get<number>('seq') ?? 0;
  }

  /** Yields changes one by one, since their assets may be large. */
  *changes(first: number, last: number): Generator<RoomRecord> {
    for (let seq = first; seq <= last; seq++) {
      const value = this.get<RoomRecord>('log', seq);
      if (!value) continue;
      const { assets, ...batch } = value.batch as StoredBatch;
      yield { ...value, batch: assets ? { ...batch, assets: this.assets(assets) } : batch };
    }
  }

  /** Returns the number of a change that is already stored. */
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
    this.put(weight + this.store.sizeOf(['log', record.seq]), 'log weight');
    this.put(record.seq, 'done', dayOf(record.time), record.batch.id);
    this.put(record.seq, 'seq');
  }

  /** Bytes of all stored changes, without assets. */
  get logWeight(): number {
    return this.get<number>('log weight') ?? 0;
  }

  private logged(): RoomKey[] {
    return this.store.keys(['log', 0], ['log', Number.MAX_SAFE_INTEGER]);
  }

  get checkpoint(): CheckpointRecord | undefined {
    return this.get('cp');
  }

  set checkpoint(checkpoint: CheckpointRecord) {
    this.put(checkpoint, 'cp');
  }

  /**
   * Removes changes before `seq`, then the oldest until the rest takes at most `mostBytes`. Clients that lack
   * a removed change join again. Also forgets the ids of changes older than a week.
   */
  forgetBefore(seq: number, mostBytes: number): void {
    let weight = this.logWeight;
    for (const key of this.logged()) {
      if (Number(key.at(-1)) >= seq && weight <= mostBytes) break;
      weight -= this.store.sizeOf(key);
      this.store.remove(key);
    }
    this.put(weight, 'log weight');
    this.store.removeRange(['done', 0], ['done', dayOf(Date.now()) - REMEMBERED_DAYS]);
  }

  /** Ids of all assets ever shared in the room. Undoing a deletion can bring any of them back. */
  assetIds(): string[] {
    return this.store.keys(['asset', ''], ['asset', LAST_TEXT]).map(key => String(key.at(-1)));
  }

  /** Bytes of all assets on disk. */
  get assetsWeight(): number {
    return this.get<number>('weight') ?? 0;
  }

  /** Adds assets. Existing ones are never replaced. */
  addAssets(assets: Iterable<[string, Asset]>): void {
    let weight = this.assetsWeight;
    for (const [id, asset] of assets) {
      if (this.store.sizeOf(['asset', id])) continue;
      this.put(asset, 'asset', id);
      // Each entry has some overhead, which counts with many small ones.
      weight += this.store.sizeOf(['asset', id]) + 200;
    }
    this.put(weight, 'weight');
  }

  assets(ids: Iterable<string>): Record<string, Asset> {
    return Object.fromEntries(Array.from(ids, id => [id, this.get<Asset>('asset', id)!]));
  }

  private get<T>(...key: (string | number)[]): T | undefined {
    return this.store.get<T>(key);
  }

  private put(value: unknown, ...key: (string | number)[]): void {
    this.store.put(key, value);
  }

  /** Returns all records of one kind with the last part of their keys. */
  private all<T>(kind: string) {
    const found = this.store.range<T>([kind, ''], [kind, LAST_TEXT]);
    return found.map(({ key, value }) => ({ key: key.at(-1)!, value }));
  }
}

/** Sorts after all names and ids. */
const LAST_TEXT = '\u{10ffff}';

const dayOf = (time: number) => Math.floor(time / DAY);
