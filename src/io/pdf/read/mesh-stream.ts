/*
 * Decodes the packed data of PDF mesh shadings into colored patches, or into one average color.
 * Both ways go through a reader that takes field widths, value ranges and the number of channels
 * from the stream's dictionary and moves a single bit cursor. Fields therefore have to be read in
 * stored order: flag, points, colors, then any padding. The remaining bits are checked before
 * reading, so data that is cut short ends the loop and keeps the patches or sums so far.
 */
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point } from '../../../core/geometry/types';
import { componentsToHex, type PdfColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { bitsAt, parsePdfFunction } from '../../../engines/pdf/objects/functions';
import type { PdfResolver, PdfStream } from '../../../engines/pdf/objects/values';
import { coonsSurface, type Surface, straightSurface } from './mesh-surface';

/**
 * A surface whose color is interpolated between its corners. Values are clockwise from the first point of the
 * surface.
 */
export interface Patch {
  surface: Surface;
  /**
   * If the shading has a `Function`, each corner holds one input for it instead of color
   * components.
   */
  values: [number[], number[], number[], number[]];
}

/** Reads the data of a mesh shading as numbers, most significant bit first. */
class ShadingBitReader {
  private readonly data: Uint8Array;
  private at = 0;

  constructor(data: Uint8Array) {
    this.data = data;
  }

  get left(): number {
    return 8 * this.data.length - this.at;
  }

  read(bits: number): number {
    const value = bitsAt(this.data, this.at, bits);
    this.at += bits;
    return value;
  }

  skip(bits: number): void {
    this.at += bits;
  }

  /** Moves to the next whole byte. */
  align(): void {
    this.at = 8 * Math.ceil(this.at / 8);
  }
}

interface MeshStreamReader {
  bits: ShadingBitReader;
  flag(): number;
  point(): Point;
  color(): number[];
  flagBits: number;
  pointBits: number;
  colorBits: number;
}

const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];

function meshStreamReader(
  stream: PdfStream,
  space: PdfColorSpace,
  matrix: Matrix = IDENTITY,
): MeshStreamReader {
  const { dict } = stream;
  const bits = new ShadingBitReader(stream.decoded);
  // A width of 0 would make the divisor `2 ** size - 1` zero, so widths are kept within 1 to 32.
  const width = (key: string, usual: number) => Math.min(32, Math.max(1, dict.num(key, usual)));
  const coordinate = width('BitsPerCoordinate', 16);
  const component = width('BitsPerComponent', 8);
  const flagBits = width('BitsPerFlag', 8);
  const decode = dict.numbers('Decode') ?? [];
  const channels = dict.has('Function') ? 1 : space.n;
  const next = (size: number, range: number) => {
    const [low, high] = [decode[2 * range] ?? 0, decode[2 * range + 1] ?? 1];
    // The largest raw value has to give exactly `high`. With 8 bits and a range of -100 to 100,
    // raw 0 gives -100, 51 gives -60 and 255 gives 100.
    return low + (bits.read(size) / (2 ** size - 1)) * (high - low);
  };
  return {
    bits,
    flagBits,
    pointBits: 2 * coordinate,
    colorBits: channels * component,
    // Only the low two bits count, so the flag is 0 to 3 however wide its field is.
    flag: () => bits.read(flagBits) & 3,
    point() {
      const x = next(coordinate, 0);
      return applyMatrix(matrix, x, next(coordinate, 1));
    },
    // Ranges 0 and 1 belong to x and y, so the first channel uses range 2, entries 4 and 5 of
    // `Decode`.
    color: () => Array.from({ length: channels }, (_, i) => next(component, 2 + i)),
  };
}

/**
 * Reads up to `most` patches of a mesh shading of type 4 to 7. `cols` is the number of patches in a row for
 * type 5, otherwise 0.
 */
export function readPatches(
  stream: PdfStream,
  space: PdfColorSpace,
  matrix: Matrix,
  most: number,
): { patches: Patch[]; cols: number } {
  const reader = meshStreamReader(stream, space, matrix);
  const type = stream.dict.num('ShadingType');
  if (type === 4) return { patches: readTriangles(reader, most), cols: 0 };
  if (type === 5) return readLattice(reader, Math.floor(stream.dict.num('VerticesPerRow')), most);
  return { patches: readMeshPatches(reader, type === 7, most), cols: 0 };
}

interface Vertex {
  at: Point;
  value: number[];
}

function triangle(a: Vertex, b: Vertex, c: Vertex): Patch {
  // The third corner is doubled, which shrinks the bottom edge of the four-sided surface to a
  // point.
  return { surface: straightSurface(a.at, b.at, c.at, c.at), values: [a.value, b.value, c.value, c.value] };
}

function readTriangles(reader: MeshStreamReader, most: number): Patch[] {
  const { bits, flagBits, pointBits, colorBits } = reader;
  const patches: Patch[] = [];
  let last: [Vertex, Vertex, Vertex] | null = null;
  const next = (): [number, Vertex] | null => {
    if (bits.left < flagBits + pointBits + colorBits) return null;
    const flag = reader.flag();
    const vertex = { at: reader.point(), value: reader.color() };
    bits.align();
    return [flag, vertex];
  };
  while (patches.length < most) {
    const first = next();
    if (!first) break;
    const [flag, vertex] = first;
    // Flag 0 takes three vertex records and ignores the flags of the last two. Otherwise one
    // vertex d extends the previous triangle a, b, c: flag 1 gives b, c, d and flag 2 gives a, c,
    // d. Flag 3, or no previous triangle, ends the reading.
    if (flag === 0) {
      const [second, third] = [next(), next()];
      if (!second || !third) break;
      last = [vertex, second[1], third[1]];
    } else if (last && flag < 3) last = [last[flag === 1 ? 1 : 0], last[2], vertex];
    else break;
    patches.push(triangle(...last));
  }
  return patches;
}

function readLattice(
  reader: MeshStreamReader,
  perRow: number,
  most: number,
): { patches: Patch[]; cols: number } {
  const { bits, pointBits, colorBits } = reader;
  const patches: Patch[] = [];
  // One vertex per row spans no patch, and with 0 per row the loop below would need no bits and
  // never end.
  if (perRow < 2) return { patches, cols: 0 };
  let above: Vertex[] | null = null;
  while (bits.left >= perRow * (pointBits + colorBits) && patches.length < most) {
    const row = Array.from({ length: perRow }, () => ({ at: reader.point(), value: reader.color() }));
    // The first row only becomes `above`. Each later row adds `perRow - 1` patches, so 4 rows of 3
    // vertices give 6.
    for (let i = 0; above && i + 1 < perRow; i++) {
      const corners = [above[i], above[i + 1], row[i + 1], row[i]];
      const [a, b, c, d] = corners;
      patches.push({
        surface: straightSurface(a.at, b.at, c.at, d.at),
        values: [a.value, b.value, c.value, d.value],
      });
    }
    above = row;
  }
  return { patches, cols: perRow - 1 };
}

/** The points and colors that a patch shares with the previous one, by its edge flag. */
const SHARED: Readonly<Record<number, [points: number[], colors: number[]]>> = {
  1: [
    [3, 4, 5, 6],
    [1, 2],
  ],
  2: [
    [6, 7, 8, 9],
    [2, 3],
  ],
  3: [
    [9, 10, 11, 0],
    [3, 0],
  ],
};

function readMeshPatches(reader: MeshStreamReader, isTensor: boolean, most: number): Patch[] {
  const { bits, flagBits, pointBits, colorBits } = reader;
  const patches: Patch[] = [];
  let points: Point[] = [];
  let colors: number[][] = [];
  while (bits.left >= flagBits && patches.length < most) {
    const flag = reader.flag();
    if (flag && !points.length) break;
    const [sharedPoints, sharedColors] = flag ? SHARED[flag] : [[], []];
    const newPoints = (isTensor ? 16 : 12) - sharedPoints.length;
    const newColors = 4 - sharedColors.length;
    if (bits.left < newPoints * pointBits + newColors * colorBits) break;
    // The shared entries are taken from the previous patch before the lists are replaced, and they
    // become points 0 to 3 and colors 0 and 1 of the new one. `reader.point` can be passed unbound
    // because it doesn't use `this`.
    points = [...sharedPoints.map(i => points[i]), ...Array.from({ length: newPoints }, reader.point)];
    colors = [...sharedColors.map(i => colors[i]), ...Array.from({ length: newColors }, reader.color)];
    bits.align();
    patches.push({ surface: coonsSurface(points), values: colors as Patch['values'] });
  }
  return patches;
}

/**
 * A record is one vertex in types 4 and 5 but a whole patch in types 6 and 7, with up to 4 colors.
 */
const MOST_RECORDS = 5000;

/** Returns the average color of a mesh shading, from its first `MOST_RECORDS` records. */
export function meshAverageColor(doc: PdfResolver | null, stream: PdfStream, space: PdfColorSpace): string {
  const compute = parsePdfFunction(doc, stream.dict.get('Function'));
  const reader = meshStreamReader(stream, space);
  const { bits, flagBits, pointBits, colorBits } = reader;
  const type = stream.dict.num('ShadingType', 4);
  const sums = [0, 0, 0];
  let count = 0;
  for (let i = 0; i < MOST_RECORDS; i++) {
    const flag = type === 5 ? 0 : bits.left >= flagBits ? reader.flag() : 0;
    // After a nonzero flag, 4 points and 2 colors aren't stored again, so they are neither skipped
    // nor counted twice.
    const points = type < 6 ? 1 : (type === 7 ? 16 : 12) - (flag ? 4 : 0);
    const colors = type < 6 ? 1 : flag ? 2 : 4;
    if (bits.left < points * pointBits + colors * colorBits) break;
    bits.skip(points * pointBits);
    for (let k = 0; k < colors; k++, count++) {
      const value = reader.color();
      for (const [channel, light] of space.toRGB(compute?.(value) ?? value).entries()) sums[channel] += light;
    }
    if (type !== 5) bits.align();
  }
  // Gray is the result if not even one record was complete.
  return count ? componentsToHex(sums.map(sum => sum / count)) : '#808080';
}
