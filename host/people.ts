import { createHash, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { TaskQueue } from '../src/base/task-queue';
import { HostError } from './host-error';
import { refuseSecondHost } from './one-host';
import { UserFiles } from './user-files';
import { UserValues } from './user-values';

/** A person known to the host. */
export interface Person {
  readonly uuid: string;
  /** Unique, ignoring case. The paths of the person's files begin with it. */
  readonly name: string;
  readonly files: UserFiles;
  readonly values: UserValues;
  /**
   * Hashes of the secrets of the person's browsers. A copy of the disk doesn't contain the secrets
   * themselves.
   */
  readonly secrets: Set<string>;
}

/** What others may know of a person. */
export interface Acquaintance {
  uuid: string;
  name: string;
  /** Whether the person has a known browser or an unused address. Links they made stop working without it. */
  isWelcome: boolean;
}

interface StoredPerson {
  uuid: string;
  name: string;
  secrets: string[];
  /** Hash of the key in an address that hasn't been used yet. */
  key?: string;
}

interface Known {
  person: Person;
  key?: string;
  /** The token that this person's pages send with each request. It changes when the host restarts. */
  token: string;
}

/** Valid names of people. */
export const PERSON_NAME = /^[\p{L}\p{N}_][\p{L}\p{M}\p{N}_.-]{0,63}$/u;

/**
 * Everybody who has access. The key in an address lets one browser in and makes it known permanently. It
 * works only once, since other programs may see the address when it is handed over.
 */
export class People {
  /** The owner comes first. */
  private readonly known: Known[] = [];
  /** The host's own data, which no person can reach. */
  readonly folder: string;
  private readonly saves = new TaskQueue();
  private told: Acquaintance[] | null = null;

  private constructor(folder: string) {
    this.folder = folder;
  }

  /**
   * Reads the known people. The owner's files are in `folder` itself; the host's data and the files of others
   * are in a subfolder that the owner's pages can't reach. Throws while another host runs there.
   */
  static async open(folder: string, ownerName: string): Promise<People> {
    const hostFolder = join(folder, '.host');
    await mkdir(hostFolder, { recursive: true, mode: 0o700 });
    await refuseSecondHost(hostFolder);
    const people = new People(hostFolder);
    const stored = await people.stored();
    const [owner = newPerson(ownerName), ...others] = stored;
    people.add(owner, await UserFiles.open(folder, owner.name, hostFolder));
    for (const other of others) people.add(other, await people.filesOf(other));
    return people;
  }

  get owner(): Person {
    return this.known[0].person;
  }

  get all(): readonly Person[] {
    return this.known.map(({ person }) => person);
  }

  /** What people may know of each other, the owner first. Returns the same array until something changes. */
  get acquaintances(): readonly Acquaintance[] {
    this.told ??= this.known.map(({ person: { uuid, name, secrets }, key }, index) => {
      return { uuid, name, isWelcome: !index || secrets.size > 0 || !!key };
    });
    return this.told;
  }

  withToken(token: string): Person | null {
    return this.known.find(each => isSame(each.token, token))?.person ?? null;
  }

  /** Finds the person whose browser has this secret, and the token for its pages. */
  withSecret(secret: string): { person: Person; token: string } | null {
    const hash = hashOf(secret);
    return this.known.find(({ person }) => person.secrets.has(hash)) ?? null;
  }

  /**
   * Proves to a browser that this is the host that knows it, since only that host has the hash of its secret.
   * `browser` is the start of that hash.
   */
  proofFor(browser: string, challenge: string): string | null {
    const hashes = this.all.flatMap(({ secrets }) => [...secrets]);
    const hash = hashes.find(each => each.slice(0, 8) === browser);
    return hash ? hashOf(`${hash} ${challenge}`) : null;
  }

  /** Creates a key for a new address. An earlier unused key of this person stops working. */
  async newKey(person: Person): Promise<string> {
    const key = newSecret();
    this.entry(person).key = hashOf(key);
    await this.save();
    return key;
  }

  /**
   * Makes the browser with this key known. Returns the secret that it uses from then on, or null for an
   * unknown key.
   */
  async enter(key: string): Promise<string | null> {
    const hash = hashOf(key);
    const entry = this.known.find(each => each.key === hash);
    if (!entry) return null;
    const secret = newSecret();
    delete entry.key;
    entry.person.secrets.add(hashOf(secret));
    try {
      await this.save();
    } catch (error) {
      // The disk may be full. The browser gets no secret and can use the same address again.
      entry.person.secrets.delete(hashOf(secret));
      entry.key ??= hash;
      throw error;
    }
    return secret;
  }

  withUuid(uuid: string): Person {
    const person = this.all.find(each => each.uuid === uuid);
    if (!person) throw new HostError(404, 'no_person', 'There is no such person.');
    return person;
  }

  /** Adds a person. Throws if the name is invalid or taken. */
  async invite(name: string): Promise<Person> {
    if (!PERSON_NAME.test(name))
      throw new HostError(
        400,
        'invalid_name',
        'A name has up to 64 letters, digits, dots, hyphens and underscores.',
      );
    this.refuseNamesake(name);
    const record = newPerson(name.normalize());
    const files = await this.filesOf(record);
    // Checked again, since the same request may have come twice.
    this.refuseNamesake(name);
    return this.add(record, files);
  }

  private refuseNamesake(name: string): void {
    const namesake = this.all.find(person => sameName(person.name, name));
    if (namesake) throw new HostError(409, 'conflict', `There is already somebody called ${namesake.name}.`);
  }

  /** Withdraws a person's access immediately. Their name and files are kept in case they return. */
  async withdraw(person: Person): Promise<void> {
    const entry = this.entry(person);
    delete entry.key;
    entry.token = newSecret();
    person.secrets.clear();
    await this.save();
  }

  private entry(person: Person): Known {
    return this.known.find(each => each.person === person)!;
  }

  private add({ uuid, name, secrets, key }: StoredPerson, files: UserFiles): Person {
    const person = { uuid, name, files, values: new UserValues(files), secrets: new Set(secrets) };
    this.known.push({ person, key, token: newSecret() });
    this.told = null;
    return person;
  }

  private filesOf({ uuid, name }: StoredPerson): Promise<UserFiles> {
    return UserFiles.open(join(this.folder, 'files', uuid), name);
  }

  private get path(): string {
    return join(this.folder, 'people.json');
  }

  private async stored(): Promise<StoredPerson[]> {
    const text = await readFile(this.path, 'utf8').catch(error => {
      if (error.code === 'ENOENT') return '[]';
      throw error;
    });
    return JSON.parse(text);
  }

  /** Saves one after another, and replaces the file in one step. */
  private save(): Promise<void> {
    this.told = null;
    const write = async () => {
      const people = this.known.map(({ person: { uuid, name, secrets }, key }) => {
        return { uuid, name, secrets: [...secrets], key };
      });
      const part = `${this.path}.part`;
      // Doesn't create parent folders: their disk may be disconnected.
      await mkdir(this.folder, { mode: 0o700 }).catch(whenItExists);
      await writeFile(part, JSON.stringify(people, null, 2), { mode: 0o600, flush: true });
      await rename(part, this.path);
    };
    return this.saves.run(write);
  }
}

function whenItExists(error: NodeJS.ErrnoException): void {
  if (error.code !== 'EEXIST') throw error;
}

/** Returns the same text for names that only differ in case or Unicode composition. */
export const nameKey = (name: string) => name.normalize().toLowerCase();

export const sameName = (a: string, b: string) => nameKey(a) === nameKey(b);

const newPerson = (name: string): StoredPerson => ({ uuid: randomUUID(), name, secrets: [] });

export const newSecret = (): string => randomBytes(24).toString('base64url');

/** Hashes a secret for storage. */
export const hashOf = (secret: string): string => createHash('sha256').update(secret).digest('base64url');

/** Compares two texts in constant time, so that timing reveals nothing. */
function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
