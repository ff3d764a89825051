import { expect, it } from 'vitest';
import { faceFile } from './font-collection';

const ascii = (text: string) => [...text].map(c => c.charCodeAt(0));
const number = (value: number, bytes: number) =>
  Array.from({ length: bytes }, (_, i) => (value >>> (8 * (bytes - 1 - i))) & 255);

/** A table of names with the one that PostScript knows a face by. */
const names = (name: string) => [
  ...[0, 1, 18].flatMap(value => number(value, 2)),
  ...[3, 1, 1033, 6, 2 * name.length, 0].flatMap(value => number(value, 2)),
  ...ascii(name).flatMap(code => [0, code]),
];
const face = (tables: [tag: string, offset: number, length: number][]) => [
  ...number(0x10000, 4),
  ...[tables.length, 0, 0, 0].flatMap(value => number(value, 2)),
  ...tables.flatMap(([tag, offset, length]) => [
    ...ascii(tag),
    ...[7, offset, length].flatMap(value => number(value, 4)),
  ]),
];

it('a face of a collection becomes a file of its own, with the tables that it shares', async () => {
  const [first, second] = [names('One-Bold'), names('Two')];
  const at = 20 + 2 * 44;
  const tables = (own: number[], from: number): [string, number, number][] => [
    ['glyf', at, 5],
    ['name', from, own.length],
  ];
  const bytes = [
    ...ascii('ttcf'),
    ...[0x10000, 2, 20, 64].flatMap(value => number(value, 4)),
    ...face(tables(first, at + 5)),
    ...face(tables(second, at + 5 + first.length)),
    ...ascii('shape'),
    ...first,
    ...second,
  ];
  const file = new Blob([new Uint8Array(bytes)]);
  const data = new Uint8Array(await faceFile(file, 'Two'));
  expect([...data]).toEqual([
    ...face([
      ['glyf', 44, 5],
      ['name', 52, second.length],
    ]),
    ...ascii('shape'),
    0,
    0,
    0,
    ...second,
    ...new Array(-second.length & 3).fill(0),
  ]);
  expect((await faceFile(file.slice(20))).byteLength).toBe(bytes.length - 20);
});
