import { joinBytes } from '../../../base/bytes';
import { canCompress, compress } from '../../../base/compression';
import { encryptData, encryptStrings } from './encryption';
import type { PdfObjects } from './pdf-painter';
import { toHex } from './pdf-syntax';

interface StreamObject {
  /** Entries without the angle brackets, the length and the filter. */
  dict: string;
  data: Uint8Array<ArrayBuffer>;
  /** The filter with which the data are encoded. */
  filter: string | null;
  compress: boolean;
}

export interface StreamOptions {
  compress?: boolean;
  filter?: string;
}

/** Compressed data by their originals, since several files may contain the same. */
const packedBefore = new WeakMap<Uint8Array, Uint8Array<ArrayBuffer>>();

/** Shorter data grow when they are compressed. */
const WORTH_COMPRESSING = 64;

/** Collects the numbered objects of a PDF file, and builds the file. */
export class PdfFile implements PdfObjects {
  readonly compress: boolean;
  version: string;
  /** Encrypts all streams and strings if it is set. */
  security: { key: Uint8Array<ArrayBuffer> } | null = null;
  id: Uint8Array | null = null;
  /** By number; null for a reserved one. Number 0 is never used. */
  private readonly objects: (string | StreamObject | null)[] = [null];

  constructor({ compress = true, version = '1.7' } = {}) {
    this.compress = compress;
    this.version = version;
  }

  /** Reserves an object number. */
  alloc(): number {
    return this.objects.push(null) - 1;
  }

  set(number: number, body: string): number {
    this.objects[number] = body;
    return number;
  }

  add(body: string): number {
    return this.set(this.alloc(), body);
  }

  /** Sets or replaces a stream. Data with a filter aren't compressed again. */
  setStream(
    number: number,
    dict: string,
    data: string | Uint8Array,
    { compress = this.compress, filter }: StreamOptions = {},
  ): number {
    const bytes = typeof data === 'string' ? latin1Bytes(data) : (data as Uint8Array<ArrayBuffer>);
    this.objects[number] = { dict, data: bytes, filter: filter ?? null, compress: compress && !filter };
    return number;
  }

  addStream(dict: string, data: string | Uint8Array, options?: StreamOptions): number {
    return this.setStream(this.alloc(), dict, data, options);
  }

  /** Compresses a stream now instead of at the end, to save memory. */
  async pack(number: number): Promise<void> {
    const stream = this.objects[number];
    if (!stream || typeof stream === 'string' || !stream.compress) return;
    stream.compress = false;
    if (stream.data.length <= WORTH_COMPRESSING) return;
    const packed = packedBefore.get(stream.data) ?? (await flateCompress(stream.data));
    if (packed) packedBefore.set(stream.data, packed);
    if (!packed || packed.length >= stream.data.length) return;
    stream.data = packed;
    stream.filter = '/FlateDecode';
  }

  /** Returns the current size of a stream in bytes. */
  sizeOf(number: number): number {
    const stream = this.objects[number];
    return stream && typeof stream !== 'string' ? stream.data.length : 0;
  }

  /** Replaces the data of a stream with data that are already encoded. */
  refill(number: number, data: Uint8Array<ArrayBuffer>, filter: string): void {
    const stream = this.objects[number];
    if (stream && typeof stream !== 'string') this.setStream(number, stream.dict, data, { filter });
  }

  /**
   * Returns the whole file. Nothing can be added afterward. The arguments are object numbers for the trailer.
   */
  async build({
    root,
    info,
    encrypt,
  }: {
    root: number;
    info?: number;
    encrypt?: number | null;
  }): Promise<Uint8Array<ArrayBuffer>> {
    const out = new ByteList();
    out.text(`%PDF-${this.version}\n%\xe2\xe3\xcf\xd3\n`);
    const offsets: number[] = [];
    for (let number = 1; number < this.objects.length; number++) {
      await this.pack(number);
      offsets.push(out.length);
      await this.write(out, number, number === encrypt ? null : this.security);
      this.objects[number] = null;
    }
    const start = out.length;
    const count = this.objects.length;
    const entries = offsets.map(offset => `${String(offset).padStart(10, '0')} 00000 n \n`);
    out.text(`xref\n0 ${count}\n0000000000 65535 f \n${entries.join('')}`);
    const ref = (key: string, number: number | null | undefined) => (number ? ` /${key} ${number} 0 R` : '');
    const id = this.id ? ` /ID [<${toHex(this.id)}> <${toHex(this.id)}>]` : '';
    out.text(
      `trailer\n<< /Size ${count}${ref('Root', root)}${ref('Info', info)}${ref('Encrypt', encrypt)}${id} >>\n` +
        `startxref\n${start}\n%%EOF\n`,
    );
    return out.join();
  }

  private async write(out: ByteList, number: number, security: PdfFile['security']): Promise<void> {
    const object = this.objects[number];
    if (object === null || typeof object === 'string') {
      const body = object && security ? await encryptStrings(security.key, number, object) : object;
      out.text(`${number} 0 obj\n${body ?? 'null'}\nendobj\n`);
      return;
    }
    const { dict, filter } = object;
    const data = this.security ? await encryptData(this.security.key, number, object.data) : object.data;
    const entries = `${dict && ` ${dict}`}${filter ? ` /Filter ${filter}` : ''} /Length ${data.length}`;
    out.text(`${number} 0 obj\n<<${entries} >>\nstream\n`);
    out.add(data);
    out.text('\nendstream\nendobj\n');
  }
}

/** Collects the parts of a file, and counts their length. Short texts are joined before they are encoded. */
class ByteList {
  private readonly parts: Uint8Array[] = [];
  private pending = '';
  private size = 0;

  get length(): number {
    return this.size + this.pending.length;
  }

  text(text: string): void {
    this.pending += text;
    if (this.pending.length > 65_536) this.flush();
  }

  add(bytes: Uint8Array): void {
    this.flush();
    this.parts.push(bytes);
    this.size += bytes.length;
  }

  join(): Uint8Array<ArrayBuffer> {
    this.flush();
    return joinBytes(this.parts);
  }

  private flush(): void {
    if (!this.pending) return;
    const bytes = latin1Bytes(this.pending);
    this.pending = '';
    this.parts.push(bytes);
    this.size += bytes.length;
  }
}

const encoder = new TextEncoder();

/**
 * Encodes the lower eight bits of each character. Almost all text is ASCII, which the platform encodes fast.
 */
function latin1Bytes(text: string): Uint8Array<ArrayBuffer> {
  const encoded = encoder.encode(text);
  return encoded.length === text.length
    ? encoded
    : Uint8Array.from(text, character => character.charCodeAt(0));
}

/** Compresses bytes for `/FlateDecode`; null if the platform can't. */
async function flateCompress(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer> | null> {
  if (!canCompress('deflate')) return null;
  return compress(bytes, 'deflate').catch(() => null);
}

/** Returns a unique identifier for a file. */
export function newFileId(): Uint8Array<ArrayBuffer> {
  return crypto.getRandomValues(new Uint8Array(16));
}
