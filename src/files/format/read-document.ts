import { artworkReady } from '../../base/artwork-modules';
import { canCompress, decompress, SizeLimitError } from '../../base/compression';
import { loadOnce } from '../../base/load-once';
import type { WorkControls } from '../../base/long-work';
import { isRasterData } from '../../base/raster-data';
import { nextTask } from '../../base/time-slices';
import { Document } from '../../core/document/document';
import { isRecord } from './check-values';
import { FileFormatError } from './file-format-error';
import { isBearableJson } from './json-limits';
import type { CheckedData } from './validate-data';
import { FORMAT_VERSION, MAX_DECODED_BYTES, tooLarge } from './write-document';

/** Accepted types of file content. */
export type FileInput =
  | string
  | ArrayBuffer
  | ArrayBufferView
  | { arrayBuffer(): Promise<ArrayBuffer> }
  | { text(): Promise<string> };

export interface ParsedDocument {
  doc: Document;
  /** Author, date, and thumbnail. Never used to build the document. */
  meta: Record<string, unknown>;
  /** The format version of the file, or 0 without one. */
  version: number;
  migrated: boolean;
  /** How many damaged items were removed or repaired. */
  repaired: number;
  compressed: boolean;
}

/** Loaded on demand, since it isn't needed until a file is opened. */
const validation = loadOnce(() => import('./validate-data'));

const MAX_THUMBNAIL = 1_048_576;

/** Maximum unpacked size of a file that is only read for its thumbnail. */
const MAX_LISTED_BYTES = 33_554_432;

/** Migrations to newer format versions, by the version that they start from. */
const MIGRATIONS: Record<number, (data: CheckedData) => CheckedData> = {
  0: data => ({ ...data, version: 1 }),
};

export function isGzip(bytes: Uint8Array): boolean {
  return bytes[0] === 0x1f && bytes[1] === 0x8b;
}

/** Decompresses gzip data up to the maximum size of a document. */
export function gunzip(bytes: Uint8Array): Promise<Uint8Array> {
  return decompress(bytes, 'gzip', MAX_DECODED_BYTES);
}

async function toBytes(input: FileInput): Promise<Uint8Array> {
  if (typeof input === 'string') return new TextEncoder().encode(input);
  if (input instanceof Uint8Array) return input;
  if (input instanceof ArrayBuffer) return new Uint8Array(input);
  if (ArrayBuffer.isView(input)) return new Uint8Array(input.buffer, input.byteOffset, input.byteLength);
  const file = input as { arrayBuffer?: () => Promise<ArrayBuffer>; text?: () => Promise<string> } | null;
  if (typeof file?.arrayBuffer === 'function') return new Uint8Array(await file.arrayBuffer());
  if (typeof file?.text === 'function') return new TextEncoder().encode(await file.text());
  throw new FileFormatError('Nothing to open: the file is empty or unreadable.', 'empty');
}

/** Parses the JSON in a file, compressed or plain. Awaits `goOn` between the steps. */
export async function decodeBytes(
  bytes: Uint8Array,
  goOn: (share: number) => Promise<void> = async () => {},
): Promise<unknown> {
  if (!bytes.length) throw new FileFormatError('The file is empty.', 'empty');
  const compressed = isGzip(bytes);
  const plain = compressed ? await unpackFile(bytes) : bytes;
  await goOn(0.3);
  const text = new TextDecoder().decode(plain).replace(/^\ufeff/, '');
  const start = /\S/.exec(text)?.index ?? 0;
  if (text[start] === '<')
    throw new FileFormatError('This is an SVG or XML file, not a Tessary document.', 'svg');
  if (text.startsWith('%PDF', start))
    throw new FileFormatError('This is a PDF file, not a Tessary document.', 'format');
  try {
    if (isBearableJson(plain)) return JSON.parse(text);
  } catch {
    // Reported below, like data that is too large.
  }
  throw new FileFormatError(
    compressed ? 'The file is damaged: its contents are not valid.' : 'This file is not a Tessary document.',
    'damaged',
  );
}

function migrate(data: CheckedData): { data: CheckedData; migrated: boolean } {
  let now = data;
  while (now.version < FORMAT_VERSION) {
    const step = MIGRATIONS[now.version];
    if (!step)
      throw new FileFormatError(
        `This document uses an old format (version ${now.version}) that cannot be upgraded.`,
        'version',
      );
    now = step(now);
  }
  return { data: now, migrated: now !== data };
}

/**
 * Opens a file. Repairs what it can, and throws a `FileFormatError` for the rest. The steps of a large file
 * block the page, so progress is shown between them.
 */
export async function parseDocument(
  input: FileInput,
  { onProgress, signal }: WorkControls = {},
): Promise<ParsedDocument> {
  const goOn = async (share: number) => {
    onProgress?.(share);
    if (onProgress) await nextTask();
    signal?.throwIfAborted();
  };
  const bytes = await toBytes(input);
  if (bytes.length > MAX_DECODED_BYTES) throw tooLarge();
  // Everything that documents may need for rendering has to be loaded first.
  const [value, { validateData }] = await Promise.all([
    decodeBytes(bytes, goOn),
    validation(),
    artworkReady(),
  ]);
  await goOn(0.7);
  try {
    const { data: checked, repaired } = validateData(value);
    const { data, migrated } = migrate(checked);
    return {
      doc: buildDocument(data),
      meta: data.meta,
      version: checked.version,
      migrated,
      repaired,
      compressed: isGzip(bytes),
    };
  } catch (error) {
    if (error instanceof FileFormatError) throw error;
    const reason = error instanceof Error ? error.message : String(error);
    throw new FileFormatError(`The document could not be read: ${reason}`, 'damaged');
  }
}

/** Returns the thumbnail if it is an embedded image of at most 1 MB. */
export function soundThumbnail(picture: unknown): string | null {
  return isRasterData(picture) && picture.length <= MAX_THUMBNAIL ? picture : null;
}

/**
 * Returns the metadata of a file, or an empty object if there is none. It is at the end of the file, so the
 * artwork isn't parsed. That matters for lists, which show thumbnails of files that the user hasn't opened.
 */
export async function readMeta(
  input: FileInput,
  limit = MAX_DECODED_BYTES,
): Promise<Record<string, unknown>> {
  try {
    const bytes = await toBytes(input);
    const plain = isGzip(bytes) ? await decompress(bytes, 'gzip', limit) : bytes;
    const text = new TextDecoder().decode(plain.subarray(-2 * MAX_THUMBNAIL));
    const start = [...text.matchAll(/"meta"\s*:/g)].at(-1)!.index;
    const { meta } = JSON.parse(`{${text.slice(start)}`);
    return isRecord(meta) ? meta : {};
  } catch {
    return {};
  }
}

/** Returns the thumbnail in a file, or null. Never throws. */
export async function readThumbnail(input: FileInput): Promise<string | null> {
  return soundThumbnail((await readMeta(input, MAX_LISTED_BYTES)).thumbnail);
}

/** Decompresses a file. Throws an error with a message for the user. */
export async function unpackFile(bytes: Uint8Array): Promise<Uint8Array> {
  if (!canCompress())
    throw new FileFormatError('This browser cannot decompress Tessary files.', 'unsupported');
  try {
    return await gunzip(bytes);
  } catch (error) {
    if (error instanceof SizeLimitError) throw tooLarge();
    throw new FileFormatError('The file is damaged: it could not be decompressed.', 'damaged');
  }
}

function buildDocument(data: CheckedData): Document {
  const doc = new Document();
  for (const [id, node] of data.nodes) doc.nodes.set(id, node);
  for (const [id, asset] of data.assets) doc.assets.set(id, asset);
  doc.comments = data.comments;
  return doc;
}
