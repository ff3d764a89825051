/*
 * Builds archives with `createZip` or `ZipArchive` and takes them apart again with `unpack`, which
 * follows the offsets in the headers and checks sizes and checksums on the way. The tests compare
 * the entries it returns with what went in: names, order, compression method, time and text.
 */
import { inflateRawSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { crc32, createZip, ZipArchive } from './zip';

/** Reads the entries like an unpacking program, starting at the end of the archive. */
async function unpack(archive: Blob) {
  const bytes = Buffer.from(await archive.arrayBuffer());
  // The end record has 22 bytes if no archive comment follows it.
  const end = bytes.length - 22;
  const entries = [];
  let at = bytes.readUInt32LE(end + 16);
  for (let i = 0; i < bytes.readUInt16LE(end + 10); i++) {
    const nameLength = bytes.readUInt16LE(at + 28);
    const local = bytes.readUInt32LE(at + 42);
    // A local header has 30 fixed bytes before the name. The data follows directly, as no extra
    // field is written.
    const start = local + 30 + bytes.readUInt16LE(local + 26);
    const data = bytes.subarray(start, start + bytes.readUInt32LE(at + 20));
    const method = bytes.readUInt16LE(at + 10);
    const plain = method ? inflateRawSync(data) : data;
    expect(crc32(plain)).toBe(bytes.readUInt32LE(at + 16));
    // Both headers share 26 bytes. They follow the 4-byte signature in the local header, but start
    // 2 bytes later in the central one, after the version of the creator.
    expect(bytes.subarray(local + 4, local + 30)).toEqual(bytes.subarray(at + 6, at + 32));
    const name = bytes.toString('utf8', at + 46, at + 46 + nameLength);
    const [time, date] = [bytes.readUInt16LE(at + 12), bytes.readUInt16LE(at + 14)];
    entries.push({ name, method, time, date, text: plain.toString() });
    at += 46 + nameLength;
  }
  // The directory must end exactly where the end record begins.
  expect(at).toBe(end);
  return entries;
}

it('packs entries that other programs unpack', async () => {
  // Only data of more than 128 bytes is compressed, so 129 and 128 lie on either side of the
  // limit.
  const long = 'x'.repeat(129);
  const date = new Date(1975, 0, 1, 23, 59, 59);
  const entries = await unpack(
    await createZip([
      { name: 'é.txt', data: long, date },
      { name: 'short.txt', data: 'x'.repeat(128) },
      { name: 'picture.PNG', data: new Blob([long]) },
      { name: 'empty', data: new Uint8Array() },
    ]),
  );
  expect(entries.map(entry => [entry.name, entry.method, entry.text.length])).toEqual([
    ['é.txt', 8, 129],
    ['short.txt', 0, 128],
    ['picture.PNG', 0, 129],
    ['empty', 0, 0],
  ]);
  // The time is 23 * 2048 + 59 * 32 + 29 = 49,021, with seconds halved. The year is raised to
  // 1980, the first that fits, which leaves 1 * 32 + 1 = 33 for January 1.
  expect(entries[0]).toMatchObject({ time: 49_021, date: 33 });
  expect(crc32(new TextEncoder().encode('abc'))).toBe(0x352441c2);
  expect(crc32(new TextEncoder().encode('123456789'))).toBe(0xcbf43926);
});

it('keeps the order of files that it gets one by one, however large they are', async () => {
  const archive = new ZipArchive();
  // Files are read together once 4,194,304 bytes are waiting. The first two make one batch, the
  // next two another, and 'e' is left for `finish`.
  const texts = ['a'.repeat(3_000_001), 'b'.repeat(2_000_000), 'c', 'd'.repeat(5_000_000), 'e'];
  for (const [i, text] of texts.entries())
    archive.add({ name: i % 2 ? `${i}.txt` : `${i}.png`, data: new Blob([text]) });
  const entries = await unpack(await archive.finish());
  expect(entries.map(({ name }) => name)).toEqual(['0.png', '1.txt', '2.png', '3.txt', '4.png']);
  expect(entries.every(({ text }, i) => text === texts[i])).toBe(true);
});

it('gives every entry a name of its own, inside the archive', async () => {
  // Parts with '..' are dropped and not resolved, so the last name keeps its 'x'. A dot at the
  // start begins no extension, so the number goes after '.env'.
  const names = ['a.txt', 'a.txt', 'a.txt', '/x/y.svg', '', '.env', '.env', '../../up', 'C:\\x\\..\\z'];
  const entries = await unpack(await createZip(names.map(name => ({ name, data: '' }))));
  expect(entries.map(entry => entry.name)).toEqual([
    'a.txt',
    'a-2.txt',
    'a-3.txt',
    'x/y.svg',
    'file',
    '.env',
    '.env-2',
    'up',
    'x/z',
  ]);
});
