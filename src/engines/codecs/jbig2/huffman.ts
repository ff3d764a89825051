import { damaged, type Jbig2BitReader } from './reader';

/** A line of a Huffman table. It stands for the numbers from `low` up or down, or for the end of a list. */
interface Line {
  /** The length of its code in bits; 0 if it has none. */
  prefix: number;
  /** The number of bits after the code, which select a number in the range. */
  range: number;
  low: number;
  kind: 'up' | 'down' | 'end';
}

/**
 * A table as a tree. Each node has two entries, which are the index of the next node, `~index` of a line, or
 * 0.
 */
export interface HuffmanTable {
  readonly tree: readonly number[];
  readonly lines: readonly Line[];
}

/** Reads a number; null at the end of a list. */
export function readHuffman(reader: Jbig2BitReader, { tree, lines }: HuffmanTable): number | null {
  let node = 0;
  do {
    node = tree[node + reader.bit()];
    if (!node) throw damaged('Bad Huffman code');
  } while (node > 0);
  const { kind, range, low } = lines[~node];
  if (kind === 'end') return null;
  const value = reader.bits(range);
  return kind === 'up' ? low + value : low - value;
}

/**
 * Creates a table from the lengths of its codes. Shorter codes come first; codes of the same length are in
 * the order of the lines.
 */
function huffmanTable(lines: readonly Line[]): HuffmanTable {
  const tree = [0, 0];
  let code = 0;
  for (let length = 1; length <= Math.max(...lines.map(line => line.prefix)); length++) {
    code *= 2;
    lines.forEach((line, i) => {
      if (line.prefix === length) plant(tree, code++, length, ~i);
    });
  }
  return { tree, lines };
}

/** Adds a code to the tree, unless it conflicts with another one. */
function plant(tree: number[], code: number, length: number, leaf: number): void {
  let node = 0;
  for (let bit = length - 1; bit >= 0; bit--) {
    const at = node + (Math.floor(code / 2 ** bit) & 1);
    if (tree[at] < 0) return;
    if (bit === 0) {
      if (!tree[at]) tree[at] = leaf;
      return;
    }
    if (!tree[at]) tree[at] = tree.push(0, 0) - 2;
    node = tree[at];
  }
}

/** Creates a table for the numbers from 0 on, by the lengths of their codes. */
export const tableOfLengths = (lengths: readonly number[]): HuffmanTable =>
  huffmanTable(lengths.map((prefix, low) => ({ prefix, range: 0, low, kind: 'up' })));

/** Reads the table of a segment. */
export function readTable(reader: Jbig2BitReader): HuffmanTable {
  const flags = reader.bits(8);
  const prefixBits = ((flags >> 1) & 7) + 1;
  const rangeBits = ((flags >> 4) & 7) + 1;
  const low = reader.bits(32) | 0;
  const high = reader.bits(32) | 0;
  const lines: Line[] = [];
  for (let next = low; next < high; next += 2 ** lines[lines.length - 1].range)
    lines.push({ prefix: reader.bits(prefixBits), range: reader.bits(rangeBits), low: next, kind: 'up' });
  lines.push({ prefix: reader.bits(prefixBits), range: 32, low: low - 1, kind: 'down' });
  lines.push({ prefix: reader.bits(prefixBits), range: 32, low: high, kind: 'up' });
  if (flags & 1) lines.push({ prefix: reader.bits(prefixBits), range: 0, low: 0, kind: 'end' });
  return huffmanTable(lines);
}

const standard = new Map<number, HuffmanTable>();

/** Returns one of the 15 tables in the standard. */
export function standardTable(number: number): HuffmanTable {
  const known = standard.get(number);
  if (known) return known;
  const lines = TABLES[number - 1].split(' ').map((text): Line => {
    const [, prefix, sign, range, low] = /^(\d+)(.)(\d*):?(.*)$/.exec(text)!;
    const kind = sign === '+' ? 'up' : sign === '-' ? 'down' : 'end';
    return { prefix: Number(prefix), range: Number(range), low: Number(low), kind };
  });
  const table = huffmanTable(lines);
  standard.set(number, table);
  return table;
}

/**
 * Each line has the length of its code, the bits of its range, and the lowest number. `-` counts down, `!`
 * ends a list.
 */
const TABLES = [
  '1+4:0 2+8:16 3+16:272 3+32:65808',
  '1+0:0 2+0:1 3+0:2 4+3:3 5+6:11 6+32:75 6!',
  '8+8:-256 1+0:0 2+0:1 3+0:2 4+3:3 5+6:11 8-32:-257 7+32:75 6!',
  '1+0:1 2+0:2 3+0:3 4+3:4 5+6:12 5+32:76',
  '7+8:-255 1+0:1 2+0:2 3+0:3 4+3:4 5+6:12 7-32:-256 6+32:76',
  [
    '5+10:-2048 4+9:-1024 4+8:-512 4+7:-256 5+6:-128 5+5:-64 4+5:-32 2+7:0 3+7:128 3+8:256 4+9:512',
    '4+10:1024 6-32:-2049 6+32:2048',
  ].join(' '),
  [
    '4+9:-1024 3+8:-512 4+7:-256 5+6:-128 5+5:-64 4+5:-32 4+5:0 5+5:32 5+6:64 4+7:128 3+8:256 3+9:512',
    '3+10:1024 5-32:-1025 5+32:2048',
  ].join(' '),
  [
    '8+3:-15 9+1:-7 8+1:-5 9+0:-3 7+0:-2 4+0:-1 2+1:0 5+0:2 6+0:3 3+4:4 6+1:20 4+4:22 4+5:38 5+6:70',
    '5+7:134 6+7:262 7+8:390 6+10:646 9-32:-16 9+32:1670 2!',
  ].join(' '),
  [
    '8+4:-31 9+2:-15 8+2:-11 9+1:-7 7+1:-5 4+1:-3 3+1:-1 3+1:1 5+1:3 6+1:5 3+5:7 6+2:39 4+5:43 4+6:75',
    '5+7:139 5+8:267 6+8:523 7+9:779 6+11:1291 9-32:-32 9+32:3339 2!',
  ].join(' '),
  [
    '7+4:-21 8+0:-5 7+0:-4 5+0:-3 2+2:-2 5+0:2 6+0:3 7+0:4 8+0:5 2+6:6 5+5:70 6+5:102 6+6:134 6+7:198',
    '6+8:326 6+9:582 6+10:1094 7+11:2118 8-32:-22 8+32:4166 2!',
  ].join(' '),
  '1+0:1 2+1:2 4+0:4 4+1:5 5+1:7 5+2:9 6+2:13 7+2:17 7+3:21 7+4:29 7+5:45 7+6:77 7+32:141',
  '1+0:1 2+0:2 3+1:3 5+0:5 5+1:6 6+1:8 7+0:10 7+1:11 7+2:13 7+3:17 7+4:25 8+5:41 8+32:73',
  '1+0:1 3+0:2 4+0:3 5+0:4 4+1:5 3+3:7 6+1:15 6+2:17 6+3:21 6+4:29 6+5:45 7+6:77 7+32:141',
  '3+0:-2 3+0:-1 1+0:0 3+0:1 3+0:2',
  '7+4:-24 6+2:-8 5+1:-4 4+0:-2 3+0:-1 1+0:0 3+0:1 4+0:2 5+1:3 6+2:5 7+4:9 7-32:-25 7+32:25',
];
