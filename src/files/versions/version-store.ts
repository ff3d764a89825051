import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { FileBinding } from '../../core/editor/editor-types';
import { parseDocument, readThumbnail } from '../format/read-document';
import { KeptDocuments } from '../kept-documents';
import type { StorageBackend } from '../store/storage-backend';
import { versionKey } from './version-key';

/** An earlier state of a document. */
export interface VersionEntry {
  id: string;
  /** Milliseconds since 1970. */
  time: number;
  /** Of the stored file, in bytes. */
  size: number;
  /** What the document was called. */
  name: string;
  /** Empty where the program has kept it by itself. */
  label: string;
  /** A picture as a data URL. */
  thumb: string | null;
}

/** The bytes of a document's file, with its picture. */
export interface VersionContent {
  bytes: Uint8Array<ArrayBuffer>;
  thumb: string | null;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Earlier states of the documents that were saved. */
    versions?: VersionStore;
  }
}

const folderOf = (key: string) => `versions/${key}`;

/** The last states of each document. */
export class VersionStore {
  private readonly documents: KeptDocuments<VersionEntry>;
  private readonly limit: number;

  constructor(backends: () => readonly StorageBackend[], limit = 20) {
    this.documents = new KeptDocuments(backends);
    this.limit = limit;
  }

  /** Oldest first. */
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
   * Keeps what a file holds that is about to be replaced, unless the newest version is the same: somebody else may have
   * written it, or an earlier program that kept nothing.
   */
  async keepReplaced(file: FileBinding, content: Blob, time: number): Promise<void> {
    const bytes = new Uint8Array(await content.arrayBuffer());
    // Packed, or the one JSON object that a document is.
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

function isSame(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && a.every((byte, i) => byte === b[i]);
}
