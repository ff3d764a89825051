import { decompress } from '../../../base/compression';
import { byteText } from '../../../engines/pdf/objects/lexer';

/** An object of a file. */
export interface ScannedObject {
  num: number;
  /** The text of its body, up to the stream if there is one. */
  dict: string;
  /** The stored data, usually compressed. */
  stream: Uint8Array | null;
}

export interface ScannedPdf {
  /** The first 8 bytes, with the version. */
  header: string;
  /** In file order. */
  objects: ScannedObject[];
  /** The text from the last word "trailer" on. */
  trailer: string;
}

/**
 * Splits a file written by this program into its objects. Streams are skipped without decoding, since a file
 * with pictures can exceed the maximum length of a string.
 */
export function scanPdfObjects(bytes: Uint8Array): ScannedPdf {
  const objects: ScannedObject[] = [];
  let at = 0;
  for (;;) {
    const found = find(bytes, at, /\b(\d+) 0 obj\b(.*?)(\bstream\r?\n|endobj)/s);
    if (!found) break;
    const [, num, dict, end] = found.match;
    at = found.end;
    let stream: Uint8Array | null = null;
    if (end !== 'endobj') {
      const [, length] = /\/Length (\d+)\b(?! \d+ R)/.exec(dict) ?? [];
      const size = length ? Number(length) : (find(bytes, at, /\r?\nendstream/)?.start ?? bytes.length) - at;
      stream = bytes.subarray(at, at + size);
      at += size;
    }
    objects.push({ num: Number(num), dict, stream });
  }
  const rest = byteText(bytes.subarray(at));
  return {
    header: byteText(bytes.subarray(0, 8)),
    objects,
    trailer: rest.slice(Math.max(0, rest.lastIndexOf('trailer'))),
  };
}

/** Finds the next match of a pattern. Reads larger and larger parts of the file until there is one. */
function find(
  bytes: Uint8Array,
  from: number,
  pattern: RegExp,
): { match: RegExpExecArray; start: number; end: number } | null {
  for (let size = 1024; ; size *= 8) {
    const match = pattern.exec(byteText(bytes.subarray(from, from + size)));
    if (match) {
      const start = from + match.index;
      return { match, start, end: start + match[0].length };
    }
    if (from + size >= bytes.length) return null;
  }
}

const NO_CONTENT = /\/Subtype \/(?:Image|XML)\b|\/Type \/Metadata\b|\/N \d|\/FontFile|\/Length1\b/;

/** Returns the operators of all pages, forms and patterns. Skips streams that can't be decompressed. */
export async function contentStreamText(objects: readonly ScannedObject[]): Promise<string> {
  const texts: string[] = [];
  for (const { dict, stream } of objects) {
    if (!stream || NO_CONTENT.test(dict)) continue;
    const isPacked = dict.includes('/Filter /FlateDecode');
    if (!isPacked && dict.includes('/Filter')) continue;
    const bytes = isPacked ? await decompress(stream, 'deflate').catch(() => null) : stream;
    if (bytes) texts.push(byteText(bytes));
  }
  return texts.join('\n');
}
