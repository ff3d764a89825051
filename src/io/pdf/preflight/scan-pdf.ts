import { decompress } from '../../../base/compression';
import { latin1Bytes } from '../objects/pdf-file';

/** An object as its text stands in a file. */
export interface ScannedObject {
  num: number;
  /** The body, up to its stream if there is one. */
  dict: string;
  /** The data as it is stored, a character for each byte. */
  stream: string | null;
}

const PIECE = 32_768;

/** A file as text, a character for each byte. */
export function bytesAsText(bytes: Uint8Array): string {
  let text = '';
  for (let at = 0; at < bytes.length; at += PIECE)
    text += String.fromCharCode(...bytes.subarray(at, at + PIECE));
  return text;
}

/** The objects of a file as this program writes them, one after the other and none of them within another. */
export function scanPdfObjects(text: string): ScannedObject[] {
  const objects: ScannedObject[] = [];
  const start = /\b(\d+) 0 obj\b/g;
  const end = /\bstream\r?\n|endobj/g;
  for (let head = start.exec(text); head; head = start.exec(text)) {
    const from = start.lastIndex;
    end.lastIndex = from;
    const found = end.exec(text);
    if (!found) break;
    const num = Number(head[1]);
    const dict = text.slice(from, found.index);
    if (found[0] === 'endobj') {
      objects.push({ num, dict, stream: null });
      start.lastIndex = end.lastIndex;
      continue;
    }
    const data = end.lastIndex;
    const [, length] = /\/Length (\d+)\b(?! \d+ R)/.exec(dict) ?? [];
    // Packed data may hold any letters: where its length is known, the end is looked for behind it.
    const close = text.indexOf('endobj', data + Number(length ?? 0));
    if (close < 0) break;
    const stream = length
      ? text.slice(data, data + Number(length))
      : text.slice(data, text.lastIndexOf('endstream', close)).replace(/\r?\n$/, '');
    objects.push({ num, dict, stream });
    start.lastIndex = close;
  }
  return objects;
}

const NO_CONTENT = /\/Subtype \/(?:Image|XML)\b|\/Type \/Metadata\b|\/N \d|\/FontFile|\/Length1\b/;

/** The operators of all pages, forms and patterns. What can't be unpacked is passed over. */
export async function contentStreamText(objects: readonly ScannedObject[]): Promise<string> {
  const texts: string[] = [];
  for (const { dict, stream } of objects) {
    if (stream === null || NO_CONTENT.test(dict)) continue;
    if (!dict.includes('/Filter')) texts.push(stream);
    else if (dict.includes('/Filter /FlateDecode')) {
      const bytes = await decompress(latin1Bytes(stream), 'deflate').catch(() => null);
      if (bytes) texts.push(bytesAsText(bytes));
    }
  }
  return texts.join('\n');
}
