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

/** What a caller may hand in as a file. */
export type FileInput =
  | string
  | ArrayBuffer
  | ArrayBufferView
  | { arrayBuffer(): Promise<ArrayBuffer> }
  | { text(): Promise<string> };

export interface ParsedDocument {
  doc: Document;
  /** Who wrote the file, when, and its thumbnail; never used to build the document. */
  meta: Record<string, unknown>;
  /** The version in the file, 0 when it has none. */
  version: number;
  migrated: boolean;
  /** How many damaged things had to go. */
  repaired: number;
  compressed: boolean;
}

/** All that is checked in a file isn't needed before there is one. */
const validation = loadOnce(() => import('./validate-data'));

const MAX_THUMBNAIL = 1_048_576;

/** What a file may unpack to for the sake of its thumbnail. */
const MAX_LISTED_BYTES = 33_554_432;

/** Steps from an older version to a later one, by the version that they take. */
const MIGRATIONS: Record<number, (data: CheckedData) => CheckedData> = {
  0: data => ({ ...data, version: 1 }),
};

export function isGzip(bytes: Uint8Array): boolean {
  return bytes[0] === 0x1f && bytes[1] === 0x8b;
}

/** Unpacks a gzip stream, but never to more than a document may hold. */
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

/** The JSON value in a file's bytes, packed or plain. `goOn` is awaited between its steps. */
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
    // Told below, as what is too much to read.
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
 * Opens a file's bytes: repairs what can be repaired and refuses the rest with a `FileFormatError`. Each step of a large one
 * takes the page for a while, which shows between them how far it is.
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
  // A document is seen and measured as soon as it is there, and may hold whatever there is.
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

/** A picture of a document for a list, if it is one inside the file and no larger than 1 MB. */
export function soundThumbnail(picture: unknown): string | null {
  return isRasterData(picture) && picture.length <= MAX_THUMBNAIL ? picture : null;
}

/**
 * What a file says about itself; empty when it says nothing that can be read. That stands at the end of the file,
 * so the artwork before it is never parsed: lists show the pictures of files that nobody chose to open.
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

/** The picture of the first artboard that a file carries, or null; never fails. */
export async function readThumbnail(input: FileInput): Promise<string | null> {
  return soundThumbnail((await readMeta(input, MAX_LISTED_BYTES)).thumbnail);
}

/** Unpacks a packed file, or fails with a sentence for the user. */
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
