import { createHash, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { HostError } from './host-error';
import { refuseSecondHost } from './one-host';
import { UserFiles } from './user-files';
import { UserValues } from './user-values';

/** Somebody whom the host knows. */
export interface Person {
  readonly uuid: string;
  /** Nobody else has it, in whichever case. The paths of their files begin with it. */
  readonly name: string;
  readonly files: UserFiles;
  readonly values: UserValues;
  /** By which their browsers are known, as hashes: whoever reads a copy of the disk doesn't come in by them. */
  readonly secrets: Set<string>;
}

/** Somebody as others may know them. */
export interface Acquaintance {
  uuid: string;
  name: string;
  /** Whether they still have a say here: what they allowed others ends with their own access. */
  isWelcome: boolean;
}

interface StoredPerson {
  uuid: string;
  name: string;
  secrets: string[];
  /** The hash of the key in an address that nobody has used yet. */
  key?: string;
}

interface Known {
  person: Person;
  key?: string;
  /** What this person's pages show with each request for as long as the host runs. */
  token: string;
}

/** What somebody may be called. */
export const PERSON_NAME = /^[\p{L}\p{N}_][\p{L}\p{M}\p{N}_.-]{0,63}$/u;

/**
 * Everybody who may come in. The key in an address makes one browser known as somebody's, for good and also to later
 * runs; it works once, since addresses are seen by others when programs hand them on.
 */
export class People {
  /** Whoever started the host comes first. */
  private readonly known: Known[] = [];
  /** What the host keeps for itself lies here, out of everybody's reach. */
  readonly folder: string;
  private saving: Promise<void> = Promise.resolve();
  private told: Acquaintance[] | null = null;

  private constructor(folder: string) {
    this.folder = folder;
  }

  /**
   * Reads who was known before. The files of whoever starts the host are those in `folder`; what the host keeps for
   * itself, and the files of others, lie in a part of it that those can't reach. Fails while another host runs there.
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

  /** What others are told of everybody: the same list until something of it has changed. */
  get acquaintances(): readonly Acquaintance[] {
    this.told ??= this.known.map(({ person: { uuid, name, secrets }, key }, index) => {
      return { uuid, name, isWelcome: !index || secrets.size > 0 || !!key };
    });
    return this.told;
  }

  /** Who shows this token. */
  withToken(token: string): Person | null {
    return this.known.find(each => isSame(each.token, token))?.person ?? null;
  }

  /** Whose browser shows this secret, and the token that its pages get. */
  withSecret(secret: string): { person: Person; token: string } | null {
    const hash = hashOf(secret);
    return this.known.find(({ person }) => person.secrets.has(hash)) ?? null;
  }

  /**
   * Shows a browser that this is the host which knows it, since only that can say this of its secret. `browser` is how
   * the hash of the secret begins.
   */
  proofFor(browser: string, challenge: string): string | null {
    const hashes = this.all.flatMap(({ secrets }) => [...secrets]);
    const hash = hashes.find(each => each.slice(0, 8) === browser);
    return hash ? hashOf(`${hash} ${challenge}`) : null;
  }

  /** A new key for an address; the last one of this person, if nobody has used it, no longer works. */
  async newKey(person: Person): Promise<string> {
    const key = newSecret();
    this.entry(person).key = hashOf(key);
    await this.save();
    return key;
  }

  /** Makes the browser that brings a key known, and answers the secret that it shows from then on. */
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
      // The disk may be full. The browser learns no secret, and comes again with the same address.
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

  /** Whether this person's browsers get in, or would with the address that was given out last. */
  hasAccess(person: Person): boolean {
    return person.secrets.size > 0 || !!this.entry(person).key;
  }

  /** Adds somebody by a name that nobody else has. */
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
    // Enter may have been pressed twice.
    this.refuseNamesake(name);
    return this.add(record, files);
  }

  private refuseNamesake(name: string): void {
    const namesake = this.all.find(person => sameName(person.name, name));
    if (namesake) throw new HostError(409, 'conflict', `There is already somebody called ${namesake.name}.`);
  }

  /** Takes somebody's access back at once. Their name and their files stay theirs, should they come again. */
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

  /** One after another, and each whole or not at all. */
  private save(): Promise<void> {
    this.told = null;
    const write = async () => {
      const people = this.known.map(({ person: { uuid, name, secrets }, key }) => {
        return { uuid, name, secrets: [...secrets], key };
      });
      const part = `${this.path}.part`;
      // Not with the folders above it, whose disk may be unplugged.
      await mkdir(this.folder, { mode: 0o700 }).catch(whenItExists);
      await writeFile(part, JSON.stringify(people, null, 2), { mode: 0o600, flush: true });
      await rename(part, this.path);
    };
    const saved = this.saving.then(write);
    this.saving = saved.catch(() => {});
    return saved;
  }
}

function whenItExists(error: NodeJS.ErrnoException): void {
  if (error.code !== 'EEXIST') throw error;
}

/** Nobody has a name that differs from another one's only like this. */
export const sameName = (a: string, b: string) => a.normalize().toLowerCase() === b.normalize().toLowerCase();

const newPerson = (name: string): StoredPerson => ({ uuid: randomUUID(), name, secrets: [] });

export const newSecret = (): string => randomBytes(24).toString('base64url');

/** As which secrets are kept. */
export const hashOf = (secret: string): string => createHash('sha256').update(secret).digest('base64url');

/** Compares in the same time wherever the texts differ. */
function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
