/*
 * Turns the packets of one tile into samples in the picture. The tile is laid out first, then
 * `readPackets` assigns ranges of its joined data to code blocks, and each component is decoded
 * into a plane of its own. Colors are mixed only after that, since this needs three finished
 * planes, and finally every component is written between the others in the target. Memory of the
 * engine is taken after a mark and released in reverse order.
 */
import { joinBytes } from '../../../base/bytes';
import { type CodecEngine, putBytes } from '../codec-engine';
import type { Codestream, Tile } from './codestream';
import { type PacketSource, readPackets } from './packets';
import { type Band, type CodeBlock, layOutTile, type TileComponent, type TileLayout } from './tile';

/** Where the picture is written, with one byte for each component of a pixel. */
export interface Target {
  /**
   * The position of the top left pixel of the whole picture, from which each tile computes its own
   * offset.
   */
  at: number;
  width: number;
}

/** Decodes a tile of a file, and writes its part of the picture. */
export function decodeJpxTile(
  engine: CodecEngine,
  bytes: Uint8Array,
  codestream: Codestream,
  tile: Tile,
  packed: Uint8Array | null,
  room: { blocks: number },
  target: Target,
): void {
  const layout = layOutTile(codestream, tile, room);
  if (!layout) return;
  const mark = engine.mark();
  // Packets may continue in the next part of the tile.
  const data = join(bytes, tile.parts);
  // Code blocks store positions in the joined data, not in the file. Adding `address` to them
  // gives the place in the memory of the engine.
  const address = putBytes(engine, data);
  try {
    readPackets(layout, sourceOf(data), packed && sourceOf(packed));
  } catch (error) {
    // Packet headers that run beyond the data throw this error. The blocks filled until then are
    // still decoded, so a truncated file gives a partial picture.
    if (!(error instanceof RangeError)) throw error;
  }
  const planes = layout.components.map(component => decodeComponent(engine, data, address, component));
  mixColors(engine, layout, planes);
  layout.components.forEach((component, c) => {
    writeComponent(engine, codestream, layout, component, c, planes[c], target);
  });
  engine.release(mark);
}

const sourceOf = (bytes: Uint8Array): PacketSource => ({ bytes, at: 0, end: bytes.length });

const join = (bytes: Uint8Array, parts: readonly { start: number; end: number }[]): Uint8Array =>
  joinBytes(parts.map(({ start, end }) => bytes.subarray(start, end)));

/**
 * Decodes the samples of a component into its own plane: first all blocks, then one resolution after the
 * other.
 */
function decodeComponent(
  engine: CodecEngine,
  bytes: Uint8Array,
  address: number,
  component: TileComponent,
): number {
  const width = component.right - component.left;
  const height = component.bottom - component.top;
  const stride = 4 * width;
  const plane = engine.take(stride * height + 64);
  // Marked after taking the plane, so that the release below keeps the plane and drops only what
  // was taken later.
  const mark = engine.mark();
  // Each piece needs three numbers of 4 bytes: start, end and passes.
  const pieces = engine.take(12 * MOST_PIECES);
  for (const { precincts } of component.resolutions)
    for (const precinct of precincts)
      for (const { band, blocks } of precinct)
        for (const block of blocks) {
          if (!block.pieces.length) continue;
          // Blocks have the coordinates of their band, which is moved to its place in the plane: a
          // block at 64 in a band that starts at 50 and is placed at 100 goes to 114.
          const x = band.x + block.left - band.left;
          const y = band.y + block.top - band.top;
          const to = plane + y * stride + 4 * x;
          decodeCodeBlock(engine, bytes, address, component, band, block, pieces, to, stride);
        }
  // The longer side is enough for all steps, since lower resolutions are never larger.
  engine.prepareWavelet(Math.max(width, height));
  // The lowest resolution is already complete as its single band, so raising starts with the
  // second.
  for (const { left, top, right, bottom } of component.resolutions.slice(1))
    if (right > left && bottom > top)
      engine.raiseResolution(
        plane,
        stride,
        right - left,
        bottom - top,
        left,
        top,
        component.style.isReversible,
      );
  engine.release(mark);
  return plane;
}

/** The maximum number of pieces. Each of the three passes for a bit plane may have its own. */
const MOST_PIECES = 128;

/** The maximum number of bit planes, since the engine uses integers with this many bits. */
const MOST_PLANES = 30;

function decodeCodeBlock(
  engine: CodecEngine,
  bytes: Uint8Array,
  address: number,
  { style, shift }: TileComponent,
  band: Band,
  block: CodeBlock,
  pieces: number,
  to: number,
  stride: number,
): void {
  // With 10 planes in the band, no shift and 3 empty planes, 7 are left to decode.
  const planes = band.planes + shift - block.emptyPlanes;
  if (planes <= 0 || planes > MOST_PLANES) return;
  // The table has no room for more, so later pieces are dropped.
  const used = block.pieces.slice(0, MOST_PIECES);
  const mark = engine.mark();
  // A piece without data keeps its number of passes, with an empty range.
  const table = used.flatMap(({ chunks, passes }) => {
    const [first] = chunks;
    if (!first) return [0, 0, passes];
    if (chunks.length === 1) return [address + first.start, address + first.end, passes];
    // Join data from several layers, since they are decoded together.
    const data = join(bytes, chunks);
    const at = putBytes(engine, data);
    return [at, at + data.length, passes];
  });
  // Created only after all calls of `putBytes`, because a view made earlier would become invalid
  // if the memory had to grow.
  new Uint32Array(engine.memory.buffer, pieces, table.length).set(table);
  engine.decodeCodeBlock(
    pieces,
    used.length,
    block.right - block.left,
    block.bottom - block.top,
    planes,
    style.blockStyle,
    band.kind,
    shift,
    band.step,
    to,
    stride,
  );
  engine.release(mark);
}

function mixColors(engine: CodecEngine, { style, components }: TileLayout, planes: readonly number[]): void {
  // Only the first three components are mixed; a fourth stays as it is.
  if (!style.mixesColors || components.length < 3) return;
  const [first, ...others] = components.slice(0, 3);
  const area = ({ left, top, right, bottom }: TileComponent) => (right - left) * (bottom - top);
  const isAlike = others.every(
    other => area(other) === area(first) && other.style.isReversible === first.style.isReversible,
  );
  // The engine gets a single count and a single kind of transform for all three planes, so they
  // have to agree in both.
  if (isAlike) engine.mixColors(planes[0], planes[1], planes[2], area(first), first.style.isReversible);
}

function writeComponent(
  engine: CodecEngine,
  { size }: Codestream,
  tile: TileLayout,
  component: TileComponent,
  index: number,
  plane: number,
  target: Target,
): void {
  const width = component.right - component.left;
  const height = component.bottom - component.top;
  // A tile can miss all samples of a coarse component: from 1 to 2 with `dx` 4, both edges round
  // up to 1.
  if (!width || !height) return;
  const count = size.components.length;
  const pitch = target.width * count;
  // For 3 components and a width of 100, a tile 2 rows down and 10 pixels to the right starts 2 *
  // 300 + 10 * 3 = 630 bytes on, plus the index of the component.
  const to = target.at + (tile.top - size.top) * pitch + (tile.left - size.left) * count + index;
  engine.writeSamples(
    plane,
    width,
    height,
    component.left,
    component.top,
    component.dx,
    component.dy,
    tile.left,
    tile.top,
    tile.right,
    tile.bottom,
    size.components[index].bits,
    component.style.isReversible,
    to,
    count,
    pitch,
  );
}
