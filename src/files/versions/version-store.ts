import { settleWithin } from '../../base/settle-within';
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { FileBinding } from '../../core/editor/editor-types';
import { parseDocument, readThumbnail } from '../format/read-document';
import { KeptDocuments } from '../kept-documents';
import type { StorageBackend } from '../store/storage-backend';
import { isNotFoundError } from '../store/storage-errors';
import { versionKey } from './version-key';

/** A saved version of a document. */
export interface VersionEntry {
  id: string;
  /** Milliseconds since 1970. */
  time: number;
  /** File size in bytes. */
  size: number;
  /** The document's name at that time. */
  name: string;
  /** Empty for versions that were saved automatically. */
  label: string;
  /** The thumbnail as a data URL. */
  thumb: string | null;
}

/** A serialized document with its thumbnail. */
export interface VersionContent {
  bytes: Uint8Array<ArrayBuffer>;
  thumb: string | null;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The saved versions of documents. */
    versions?: VersionStore;
  }
}

/** Milliseconds that a save waits for the version of what it replaces. */
const PATIENCE = 10_000;

const folderOf = (key: string) => `versions/${key}`;

/** Stores the latest versions of each document. */
export class VersionStore {
  private readonly documents: KeptDocuments<VersionEntry>;
  private readonly limit: number;
  /** Whether the present content of a file is stored as a version. */
  private readonly kept = new WeakMap<FileBinding, Promise<boolean>>();

  constructor(backends: () => readonly StorageBackend[], limit = 20) {
    this.documents = new KeptDocuments(backends);
    this.limit = limit;
  }

  /** Returns the versions, oldest first. */
  async list(key: string): Promise<VersionEntry[]> {
    return (await this.documents.list(folderOf(key))).sort((a, b) => a.time - b.time);
  }

  async add(
    key: string,
    { bytes, thumb }: VersionContent,
    { name = '', label = '', time = Date.now() }: Partial<Pick<VersionEntry, 'name' | 'label' | 'time'>> = {},
  ): Promise<VersionEntry> {
    const entry: VersionEntry = { id: newId('ver'), time, size: bytes.length, name, label, thumb };
    await this.documents.add(folderOf(key), entry, bytes, entries => entries.slice(-this.limit));
    return entry;
  }

  async read(key: string, id: string): Promise<Document> {
    const blob = await this.documents.read(folderOf(key), id);
    if (!blob) throw new UserError('This version is no longer available.');
    return (await parseDocument(blob)).doc;
  }

  remove(key: string, id: string): Promise<void> {
    return this.documents.remove(folderOf(key), id);
  }

  /**
   * Stores a file's content before it is overwritten, since no other copy may exist. `isOurs` means that no
   * other program has written the file since it was last saved here. Never fails, and takes a limited time.
   */
  async keepReplaced(
    file: FileBinding,
    read: () => Promise<Blob>,
    { time, isOurs }: { time: number; isOurs: boolean },
  ): Promise<void> {
    const before = isOurs && this.kept.get(file);
    const kept = (async () => (await before) || isDone(this.addContent(file, read, time)))();
    this.kept.set(file, kept);
    await settleWithin([kept], PATIENCE);
  }

  /**
   * Stores what was just written to a file as the newest version, unless it is still the content of the
   * `same` file.
   */
  keepSaved(file: FileBinding, content: VersionContent, same: FileBinding | null): void {
    const key = versionKey(file);
    const before = same && versionKey(same) === key && this.kept.get(same);
    this.kept.set(file, before || isDone(this.add(key, content, { name: file.name })));
  }

  /** Adds a file's content, unless it equals the newest version. Other programs may have written it. */
  private async addContent(file: FileBinding, read: () => Promise<Blob>, time: number): Promise<void> {
    const bytes = new Uint8Array(await (await read()).arrayBuffer());
    // Only documents: gzip or JSON data.
    if (bytes[0] !== 0x1f && bytes[0] !== 0x7b) return;
    const key = versionKey(file);
    const newest = (await this.list(key)).at(-1);
    if (newest?.size === bytes.length) {
      const kept = await this.documents.read(folderOf(key), newest.id);
      if (kept && isSame(new Uint8Array(await kept.arrayBuffer()), bytes)) return;
    }
    await this.add(key, { bytes, thumb: await readThumbnail(bytes) }, { name: file.name, time });
  }
}

/** Whether a version could be stored. */
async function isDone(storing: Promise<unknown>): Promise<boolean> {
  try {
    await storing;
    return true;
  } catch (error) {
    if (!isNotFoundError(error)) console.warn('Could not keep a version', error);
    return false;
  }
}

function isSame(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && a.every((byte, i) => byte === b[i]);
}
