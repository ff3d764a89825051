import type { CodeBlock, Piece, PrecinctBand, TileLayout } from './tile';

/** A precinct in a resolution of a component. Each layer of the picture adds a packet to it. */
interface Place {
  component: number;
  resolution: number;
  precinct: number;
  x: number;
  y: number;
  /** The number of layers that have been read. */
  layers: number;
}

/** The data from which packets or their headers are read. */
export interface PacketSource {
  bytes: Uint8Array;
  at: number;
  end: number;
}

/**
 * Reads all packets of a tile, and stores the positions of their data in the code blocks. Stops at damaged
 * data.
 */
export function readPackets(tile: TileLayout, data: PacketSource, packed: PacketSource | null): void {
  const { style, components } = tile;
  const headers = packed ?? data;
  for (const place of packetSequence(tile)) {
    // This also ends a file that claims to have thousands of layers.
    if (headers.at >= headers.end) return;
    const { resolutions, style: own } = components[place.component];
    const precinct = resolutions[place.resolution].precincts[place.precinct];
    if (style.hasStartMarks && isMark(data, 0x91)) data.at += 6;
    const added = readPacketHeader(headers, precinct, place.layers++, own.blockStyle);
    if (style.hasEndMarks && isMark(headers, 0x92)) headers.at += 2;
    for (const { piece, length } of added) {
      const start = data.at;
      data.at = Math.min(start + length, data.end);
      if (data.at > start) piece.chunks.push({ start, end: data.at });
    }
  }
}

const isMark = ({ bytes, at, end }: PacketSource, mark: number): boolean =>
  at + 1 < end && bytes[at] === 0xff && bytes[at + 1] === mark;

/**
 * The sort order of places in each progression order. A layer is completed for all places, for those of a
 * resolution, or for a single place before the next one starts.
 */
const ORDERS: readonly (readonly [layersOf: 'all' | 'resolution' | 'place', ...keys: (keyof Place)[]])[] = [
  ['all', 'resolution', 'component', 'precinct'],
  ['resolution', 'resolution', 'component', 'precinct'],
  ['place', 'resolution', 'y', 'x', 'component'],
  ['place', 'y', 'x', 'component', 'resolution'],
  ['place', 'component', 'y', 'x', 'resolution'],
];

/** Yields the place of each packet, in order. */
function* packetSequence(tile: TileLayout): Generator<Place> {
  const { order, layers } = tile.style;
  const [layersOf, ...keys] = ORDERS[order] ?? ORDERS[0];
  const places = placesOf(tile).sort((a, b) => {
    const key = keys.find(each => a[each] !== b[each]);
    return key ? a[key] - b[key] : 0;
  });
  const isSameRound = (a: Place, b: Place) =>
    layersOf === 'all' || (layersOf === 'resolution' && a.resolution === b.resolution);
  for (let from = 0, to = 0; from < places.length; from = to) {
    for (to = from + 1; to < places.length && isSameRound(places[from], places[to]); ) to++;
    const round = places.slice(from, to);
    for (let layer = 0; layer < layers; layer++) yield* round;
  }
}

function placesOf(tile: TileLayout): Place[] {
  const places: Place[] = [];
  tile.components.forEach(({ resolutions, dx, dy, style: { levels } }, component) => {
    resolutions.forEach(({ left, top, ppx, ppy, across, down }, resolution) => {
      const px0 = Math.floor(left / 2 ** ppx);
      const py0 = Math.floor(top / 2 ** ppy);
      const shrunk = 2 ** (levels - resolution);
      for (let precinct = 0; precinct < across * down; precinct++) {
        const column = precinct % across;
        const row = Math.floor(precinct / across);
        const x = column ? (px0 + column) * dx * 2 ** ppx * shrunk : tile.left;
        const y = row ? (py0 + row) * dy * 2 ** ppy * shrunk : tile.top;
        places.push({ component, resolution, precinct, x, y, layers: 0 });
      }
    });
  });
  return places;
}

const TERMINATES = 4;
const BYPASSES = 1;

/** Reads to which blocks a packet adds data, and how many bytes to each of their pieces. */
function readPacketHeader(
  source: PacketSource,
  precinct: readonly PrecinctBand[],
  layer: number,
  blockStyle: number,
): { piece: Piece; length: number }[] {
  const bits = new JpxPacketReader(source);
  const added: { piece: Piece; length: number }[] = [];
  if (bits.bit()) {
    for (const { blocks, inclusion, emptyPlanes } of precinct)
      blocks.forEach((block, i) => {
        if (block.isIncluded) {
          if (!bits.bit()) return;
        } else {
          if (inclusion.read(i, layer + 1, bits.bit) > layer) return;
          block.isIncluded = true;
          let limit = 1;
          while (limit <= 64 && emptyPlanes.read(i, limit, bits.bit) === limit) limit++;
          block.emptyPlanes = limit - 1;
        }
        const passes = readPasses(bits);
        while (bits.bit()) block.lengthBits++;
        addPasses(block, passes, blockStyle, bits, added);
      });
  }
  bits.finish();
  return added;
}

/** Distributes new passes among pieces. Some passes end their piece. */
function addPasses(
  block: CodeBlock,
  passes: number,
  blockStyle: number,
  bits: JpxPacketReader,
  added: { piece: Piece; length: number }[],
): void {
  for (let left = passes; left > 0; ) {
    let count = 0;
    let isClosed = false;
    while (count < left && !isClosed) {
      const pass = block.passes + count++;
      isClosed =
        (blockStyle & TERMINATES) > 0 ||
        ((blockStyle & BYPASSES) > 0 && (pass === 9 || (pass > 9 && (pass - 10) % 3 !== 0)));
    }
    let piece = block.pieces.at(-1);
    if (!piece || piece.isClosed) block.pieces.push((piece = { chunks: [], passes: 0, isClosed: false }));
    piece.passes += count;
    piece.isClosed = isClosed;
    block.passes += count;
    left -= count;
    added.push({ piece, length: bits.number(block.lengthBits + Math.floor(Math.log2(count))) });
  }
}

function readPasses(bits: JpxPacketReader): number {
  if (!bits.bit()) return 1;
  if (!bits.bit()) return 2;
  const few = bits.number(2);
  if (few < 3) return 3 + few;
  const some = bits.number(5);
  return some < 31 ? 6 + some : 37 + bits.number(7);
}

/** Reads the bits of a packet header. A byte after 0xff has only seven bits. */
class JpxPacketReader {
  private readonly source: PacketSource;
  private byte = 0;
  private left = 0;

  constructor(source: PacketSource) {
    this.source = source;
  }

  readonly bit = (): number => {
    const { source } = this;
    if (!this.left) {
      this.left = this.byte === 255 ? 7 : 8;
      // Stop headers that continue beyond the data, since they would never end.
      if (source.at > source.end + 64) throw new RangeError('Unexpected end of data');
      this.byte = source.at < source.end ? source.bytes[source.at] : 0;
      source.at++;
    }
    this.left--;
    return (this.byte >> this.left) & 1;
  };

  number(count: number): number {
    let value = 0;
    for (let i = 0; i < count; i++) value = value * 2 + this.bit();
    return value;
  }

  finish(): void {
    if (this.byte === 255) this.source.at++;
    this.source.at = Math.min(this.source.at, this.source.end);
  }
}
