import { crc32 } from './bytes';
import { canCompress, compress } from './compression';

export { crc32 };

export interface ZipEntry {
  /** The path in the archive. */
  name: string;
  data: string | Blob | Uint8Array;
  date?: Date;
}

/** Formats that are already compressed. */
const PACKED = /\.(?:png|jpe?g|webp|gif|zip)$/i;
const UTF8_NAMES = 0x0800;
/** Number of bytes after which a growing archive reads its pending files. */
const READ_TOGETHER = 2 ** 22;

/** Creates an archive of all entries in their order. Duplicate names get a number. */
export async function createZip(entries: readonly ZipEntry[]): Promise<Blob> {
  const archive = new ZipArchive();
  const contents = await contentsOf(entries);
  for (const [i, entry] of entries.entries()) archive.add({ ...entry, data: contents[i] });
  return archive.finish();
}

/** An archive to which files can be added while others are still being created. */
export class ZipArchive {
  private readonly packs: boolean;
  private readonly names = new Set<string>();
  private readonly locals: (Uint8Array | Blob)[] = [];
  private readonly central: Uint8Array[] = [];
  private offset = 0;
  /** Entries that will be read together with the next ones. */
  private waiting: ZipEntry[] = [];
  private waitingBytes = 0;
  /** Resolves when all entries except the waiting ones are written. */
  private added: Promise<void> = Promise.resolve();

  constructor(packs = true) {
    this.packs = packs;
  }

  /** Adds an entry. Doesn't have to be awaited. */
  add(entry: ZipEntry): void {
    const { data } = entry;
    this.waiting.push(entry);
    this.waitingBytes += data instanceof Blob ? data.size : data.length;
    if (this.waitingBytes >= READ_TOGETHER) this.writeWaiting();
  }

  /** Returns the archive. Throws if an entry couldn't be read. */
  async finish(): Promise<Blob> {
    this.writeWaiting();
    await this.added;
    const { locals, central, names, offset } = this;
    const end = littleEndian([
      [4, 0x06054b50],
      [2, 0],
      [2, 0],
      [2, names.size],
      [2, names.size],
      [4, central.reduce((sum, part) => sum + part.length, 0)],
      [4, offset],
      [2, 0],
    ]);
    return new Blob([...locals, ...central, end] as BlobPart[], { type: 'application/zip' });
  }

  private writeWaiting(): void {
    const entries = this.waiting;
    this.waiting = [];
    this.waitingBytes = 0;
    this.added = this.added.then(async () => {
      const contents = await contentsOf(entries);
      for (const [i, entry] of entries.entries()) await this.write(entry, contents[i]);
    });
  }

  private async write({ name: wanted, data, date = new Date() }: ZipEntry, plain: Uint8Array): Promise<void> {
    const name = freeName(insideArchive(wanted), this.names);
    const nameBytes = new TextEncoder().encode(name);
    const deflated = this.packs && !PACKED.test(name) && plain.length > 128 ? await deflate(plain) : plain;
    const stored = deflated.length < plain.length ? deflated : plain;
    // The 26 bytes shared by the local and the central header.
    const common = littleEndian([
      [2, 20],
      [2, UTF8_NAMES],
      [2, stored === plain ? 0 : 8],
      [2, dosTime(date)],
      [2, dosDate(date)],
      [4, crc32(plain)],
      [4, stored.length],
      [4, plain.length],
      [2, nameBytes.length],
      [2, 0],
    ]);
    const local = [littleEndian([[4, 0x04034b50]]), common, nameBytes];
    const head = littleEndian([
      [4, 0x02014b50],
      [2, 20],
    ]);
    const tail = littleEndian([
      [2, 0],
      [2, 0],
      [2, 0],
      [4, 0],
      [4, this.offset],
    ]);
    // Reuse a file that the browser already has, to avoid copying it.
    this.locals.push(...local, stored === plain && data instanceof Blob ? data : stored);
    this.central.push(head, common, tail, nameBytes);
    this.offset += local.reduce((sum, part) => sum + part.length, stored.length);
  }
}

/** Returns a relative path that can't leave the folder in which the archive is unpacked. */
function insideArchive(name: string): string {
  const parts = name.replace(/\\/g, '/').split('/');
  const safe = parts.filter(part => part && part !== '.' && part !== '..');
  if (/^[a-z]:$/i.test(safe[0] ?? '')) safe.shift();
  return safe.join('/') || 'file';
}

function freeName(name: string, taken: Set<string>): string {
  const dot = name.lastIndexOf('.');
  const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  let free = name;
  for (let i = 2; taken.has(free); i++) free = `${stem}-${i}${extension}`;
  taken.add(free);
  return free;
}

/** Returns the bytes of all entries. Reads all files as one, since browsers are slow at reading many. */
async function contentsOf(entries: readonly ZipEntry[]): Promise<Uint8Array[]> {
  const files = entries.flatMap(({ data }) => (data instanceof Blob ? data : []));
  if (!files.length)
    return entries.map(({ data }) => (typeof data === 'string' ? encoded(data) : (data as Uint8Array)));
  const all = new Uint8Array(await (files.length === 1 ? files[0] : new Blob(files)).arrayBuffer());
  let at = 0;
  return entries.map(({ data }) => {
    if (typeof data === 'string') return encoded(data);
    if (!(data instanceof Blob)) return data;
    at += data.size;
    return all.subarray(at - data.size, at);
  });
}

const encoded = (text: string) => new TextEncoder().encode(text);

/** Compresses bytes. Returns them unchanged if the platform can't compress. */
async function deflate(plain: Uint8Array): Promise<Uint8Array> {
  if (!canCompress('deflate-raw')) return plain;
  return compress(plain, 'deflate-raw').catch(() => plain);
}

const dosTime = (date: Date) =>
  date.getHours() * 2048 + date.getMinutes() * 32 + Math.floor(date.getSeconds() / 2);

const dosDate = (date: Date) =>
  (Math.max(date.getFullYear(), 1980) - 1980) * 512 + (date.getMonth() + 1) * 32 + date.getDate();

/** Joins numbers of two or four bytes each. */
function littleEndian(fields: [size: 2 | 4, value: number][]): Uint8Array {
  const view = new DataView(new ArrayBuffer(fields.reduce((sum, [size]) => sum + size, 0)));
  let at = 0;
  for (const [size, value] of fields) {
    if (size === 2) view.setUint16(at, value, true);
    else view.setUint32(at, value, true);
    at += size;
  }
  return new Uint8Array(view.buffer);
}
