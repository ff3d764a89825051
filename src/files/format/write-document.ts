import { joinBytes } from '../../base/bytes';
import { type ByteSink, canCompress, compressor, SizeLimitError } from '../../base/compression';
import { timeSlices } from '../../base/time-slices';
import { Document } from '../../core/document/document';
import type { SaveState } from '../../core/document/document-history';
import type { Asset } from '../../core/document/node';
import { FileFormatError } from './file-format-error';

export const FORMAT_VERSION = 1;

/** Maximum size of a file and of its uncompressed content: 128 MiB. */
export const MAX_DECODED_BYTES = 134_217_728;

interface WriteOptions {
  /** The thumbnail of the first artboard as a data URL. */
  thumbnail?: string | null;
  /** On a recovery copy: the document that it belongs to. */
  recovery?: unknown;
  /** Absent means true, if the browser can. */
  compress?: boolean;
}

/** The error for files above the size limit. */
export function tooLarge(): FileFormatError {
  return new FileFormatError('Document exceeds 128 MiB', 'too-large');
}

/**
 * Serializes a document or a state from `beginSave`. Uses the records at the time of the call, without
 * changes of an open transaction. Works in slices, so that the page stays responsive.
 */
export async function serializeDocument(
  source: Document | SaveState,
  { thumbnail = null, recovery, compress = true }: WriteOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const state = source instanceof Document ? source.beginSave() : source;
  if (source instanceof Document) source.endSave(state);
  const packs = compress && canCompress();
  const sink = packs ? compressor('gzip', MAX_DECODED_BYTES) : plainSink();
  const encoder = new TextEncoder();
  // Undefined values are left out of the JSON.
  const meta = { app: 'Tessary', saved: new Date().toISOString(), thumbnail, recovery };
  let size = 0;
  try {
    for (const text of documentTexts(state, meta)) {
      const bytes = encoder.encode(text);
      size += bytes.length;
      if (size > MAX_DECODED_BYTES) throw tooLarge();
      await sink.write(bytes);
    }
    return await sink.finish();
  } catch (error) {
    sink.abort();
    throw error instanceof SizeLimitError ? tooLarge() : error;
  }
}

const ASSET_PIECE = 262_144;

/** Yields the JSON in pieces large enough for efficient encoding. */
function* documentTexts(state: SaveState, meta: object): Generator<string> {
  const references = assetReferences(state.assets);
  let piece = `{"format":"tessary","version":${FORMAT_VERSION},"nodes":{`;
  let comma = '';
  for (const node of state.nodes) {
    piece += `${comma}${JSON.stringify(node.id)}:${JSON.stringify(node)}`;
    comma = ',';
    if (piece.length < 65_536) continue;
    references.look(piece);
    yield piece;
    piece = '';
  }
  references.look(piece);
  yield `${piece}},"assets":{`;
  comma = '';
  for (const [id, asset] of references.found()) {
    const { data, ...others } = asset;
    yield `${comma}${JSON.stringify(id)}:{"data":"`;
    // Encoding a large photo in one piece would block the page.
    for (let at = 0; at < data.length; at += ASSET_PIECE)
      yield JSON.stringify(data.slice(at, at + ASSET_PIECE)).slice(1, -1);
    const rest = JSON.stringify(others);
    yield rest === '{}' ? '"}' : `",${rest.slice(1)}`;
    comma = ',';
  }
  const comments = state.comments ? `,"comments":${JSON.stringify(state.comments)}` : '';
  yield `}${comments},"meta":${JSON.stringify(meta)}}`;
}

/**
 * Finds out which assets the nodes mention by their ids. Color profiles are an exception: the asset `icc-1`
 * is mentioned as `icc:1`.
 */
export function assetReferences(assets: ReadonlyMap<string, Asset>) {
  const missing = new Set<string>();
  const mentionOf = (id: string, { mime }: Asset) =>
    mime === 'application/vnd.iccprofile' && id.startsWith('icc-')
      ? `icc:${id.slice(4)}`
      : JSON.stringify(id);
  for (const [id, asset] of assets) missing.add(mentionOf(id, asset));
  // Searching for each asset separately is fast, except for thousands of them, as a malicious guest might
  // add.
  const isUsual = (mention: string) => missing.size > FEW_ASSETS && mention.match(MENTION)?.[0] === mention;
  const usual = new Set([...missing].filter(isUsual));
  const others = [...missing].filter(mention => !usual.has(mention));
  return {
    look(text: string): void {
      for (const mention of others)
        if (missing.has(mention) && text.includes(mention)) missing.delete(mention);
      if (usual.size) for (const [mention] of text.matchAll(MENTION)) missing.delete(mention);
    },
    found: (): [string, Asset][] => [...assets].filter(([id, asset]) => !missing.has(mentionOf(id, asset))),
  };
}

const FEW_ASSETS = 100;

/** Matches the mentions of nearly all assets. */
const MENTION = /"[\w-]+"|icc:[\w-]+/g;

function plainSink(): ByteSink {
  const parts: Uint8Array[] = [];
  const pause = timeSlices();
  return {
    async write(bytes) {
      parts.push(bytes);
      await pause();
    },
    finish: async () => joinBytes(parts),
    abort: () => void parts.splice(0),
  };
}
