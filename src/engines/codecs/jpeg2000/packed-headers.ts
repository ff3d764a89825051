import { joinBytes } from '../../../base/bytes';
import type { Codestream, Header } from './codestream';

/**
 * Returns packet headers that are stored separately, by tile. They are either in the headers of the tile, or
 * in those of the picture. In the latter, each part of a tile has a length and that many bytes, in file
 * order.
 */
export function packedHeaders({ header, tiles }: Codestream): Map<number, Uint8Array> {
  const common = join(header);
  const view = new DataView(common.buffer, common.byteOffset, common.length);
  const chunks = new Map<number, Uint8Array[]>();
  const parts = [...tiles.values()].flatMap(({ index, parts }) =>
    parts.map(({ start }) => ({ index, start })),
  );
  let at = 0;
  for (const { index } of parts.sort((a, b) => a.start - b.start)) {
    if (at + 4 > common.length) break;
    const start = at + 4;
    at = Math.min(start + view.getUint32(at), common.length);
    const own = chunks.get(index) ?? [];
    own.push(common.subarray(start, at));
    chunks.set(index, own);
  }
  const found = new Map([...chunks].map(([index, each]) => [index, joinBytes(each)]));
  for (const tile of tiles.values()) {
    const own = join(tile);
    if (own.length) found.set(tile.index, own);
  }
  return found;
}

const join = ({ packed }: Header) =>
  joinBytes([...packed].sort((a, b) => a.index - b.index).map(({ data }) => data));
