import { postscriptNameIn } from './font-tables';

/** Position of a font table in its file. */
interface TableEntry {
  tag: string;
  checksum: number;
  offset: number;
  length: number;
}

/**
 * Returns the font file of one face. Collections, which systems have for Chinese, Japanese, and Korean, share
 * tables between faces and may have a hundred megabytes. Only the tables of the requested face are read.
 */
export async function faceFile(file: Blob, postscriptName = ''): Promise<ArrayBuffer> {
  const head = await view(file, 0, 12);
  if (tagAt(head, 0) !== 'ttcf') return file.arrayBuffer();
  const offsets = await view(file, 12, 4 * Math.min(head.getUint32(8), MOST_FACES));
  let first: FaceTables | null = null;
  for (let i = 0; i < offsets.byteLength; i += 4) {
    const face = await readTables(file, offsets.getUint32(i));
    first ??= face;
    if ((await postscriptNameOf(file, face)) === postscriptName) return assemble(file, face);
  }
  if (!first) throw new Error('The font collection is empty');
  return assemble(file, first);
}

const MOST_FACES = 256;

/** Whether a font file is marked as italic. */
export async function isItalicFile(file: Blob): Promise<boolean> {
  const table = (await readTables(file, 0)).tables.find(({ tag }) => tag === 'head');
  if (!table) return false;
  const head = await view(file, table.offset, table.length);
  return (head.getUint16(MAC_STYLE) & ITALIC) !== 0;
}

const MAC_STYLE = 44;
const ITALIC = 2;

interface FaceTables {
  version: number;
  tables: TableEntry[];
}

async function readTables(file: Blob, at: number): Promise<FaceTables> {
  const head = await view(file, at, 12);
  const records = await view(file, at + 12, 16 * head.getUint16(4));
  const tables = Array.from({ length: records.byteLength / 16 }, (_, k) => ({
    tag: tagAt(records, 16 * k),
    checksum: records.getUint32(16 * k + 4),
    offset: records.getUint32(16 * k + 8),
    length: records.getUint32(16 * k + 12),
  }));
  return { version: head.getUint32(0), tables };
}

async function postscriptNameOf(file: Blob, { tables }: FaceTables): Promise<string | null> {
  const table = tables.find(({ tag }) => tag === 'name');
  if (!table) return null;
  return postscriptNameIn(await view(file, table.offset, table.length));
}

/** Joins tables to a font file. Each one starts at a multiple of four bytes. */
function assemble(file: Blob, { version, tables }: FaceTables): Promise<ArrayBuffer> {
  const head = new DataView(new ArrayBuffer(12 + 16 * tables.length));
  head.setUint32(0, version);
  head.setUint16(4, tables.length);
  const parts: BlobPart[] = [head];
  let end = head.byteLength;
  tables.forEach(({ tag, checksum, offset, length }, k) => {
    const at = 12 + 16 * k;
    for (let i = 0; i < 4; i++) head.setUint8(at + i, tag.charCodeAt(i));
    head.setUint32(at + 4, checksum);
    head.setUint32(at + 8, end);
    head.setUint32(at + 12, length);
    const padding = -length & 3;
    parts.push(file.slice(offset, offset + length), new Uint8Array(padding));
    end += length + padding;
  });
  return new Blob(parts).arrayBuffer();
}

const view = async (file: Blob, at: number, length: number) =>
  new DataView(await file.slice(at, at + length).arrayBuffer());

const tagAt = (data: DataView, at: number) =>
  String.fromCharCode(...[0, 1, 2, 3].map(i => data.getUint8(at + i)));
