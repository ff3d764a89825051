import type { Codestream, Header } from './codestream';

/**
 * The packets' headers of tiles that have them apart: in their own headers, or in the picture's, where each part of a
 * tile has a length and so many bytes, tile after tile.
 */
export function packedHeaders({ header, tiles }: Codestream): Map<number, Uint8Array> {
  const found = new Map<number, Uint8Array>();
  const common = join(header);
  const view = new DataView(common.buffer);
  let at = 0;
  for (const tile of [...tiles.values()].sort((a, b) => a.index - b.index)) {
    const own = join(tile);
    const chunks: Uint8Array[] = [];
    for (let part = 0; part < tile.parts.length && at + 4 <= common.length; part++) {
      const start = at + 4;
      at = Math.min(start + view.getUint32(at), common.length);
      chunks.push(common.subarray(start, at));
    }
    if (own.length) found.set(tile.index, own);
    else if (chunks.length) found.set(tile.index, joinBytes(chunks));
  }
  return found;
}

const join = ({ packed }: Header): Uint8Array =>
  joinBytes([...packed].sort((a, b) => a.index - b.index).map(({ data }) => data));

function joinBytes(parts: readonly Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}
