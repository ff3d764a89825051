/*
 * Checks the way from the bytes of a DXF file to its records: decoding letters, pairing lines, and
 * reading layers, line types, polylines and palette colors. Most tests parse small drawings put
 * together from named sections.
 */
import { expect, test } from 'vitest';
import { aciColor, nearestAci } from '../colors';
import { dxfText } from '../test-drawing';
import { decodeDxfText } from './decode-text';
import { parseDxf } from './parse-dxf';
import { dxfNumber, dxfValue } from './records';

test('lines of any end are read in pairs, and a stray one is left out by itself', () => {
  const text = dxfText({ ENTITIES: '0 LINE\n 10  5 \n8 a b' });
  // The stray first line would shift every later code and value by one if it were counted as half
  // of a pair.
  for (const given of [text, text.replaceAll('\n', '\r\n'), text.replaceAll('\n', '\r'), `oops\n${text}`]) {
    const [line, ...others] = parseDxf(given).entities;
    expect([line.type, dxfNumber(line, 10), dxfValue(line, 8), others]).toEqual(['LINE', 5, 'a b', []]);
  }
  // A header and tables alone are refused, while a file with only blocks passes and has no
  // entities.
  expect(() => parseDxf(dxfText({ HEADER: '', TABLES: '' }))).toThrow('save it as ASCII DXF');
  expect(parseDxf(dxfText({ BLOCKS: '0 BLOCK\n2 A' })).entities).toEqual([]);
});

test('layers tell their color and whether they show; units that nobody knows are none', () => {
  const { layers, units, ltypes, metric } = parseDxf(
    dxfText({
      HEADER: '9 $INSUNITS\n70 3',
      TABLES: `
        0 LTYPE\n2 Dashed\n49 0.5\n49 -0.25
        0 LAYER\n2 off\n62 -5\n70 4
        0 LAYER\n2 frozen\n62 0\n70 1
        0 LAYER\n2 \\U+0427\n420 16711935`,
      ENTITIES: '',
    }),
  );
  // A negative color hides a layer but keeps its hue: -5 gives the blue of 5. Flag 1 hides too,
  // flag 4 locks, and 16711935 is 0xff00ff.
  expect([...layers.values()]).toMatchObject([
    { name: 'off', color: '#0000ff', hidden: true, locked: true },
    { name: 'frozen', color: '#000000', hidden: true, locked: false },
    { name: 'Ч', color: '#ff00ff', hidden: false },
  ]);
  expect([units, metric, ltypes.get('DASHED')]).toEqual([0, true, [0.5, -0.25]]);
});

test('a polyline has its vertices, with or without an end', () => {
  const vertex = (x: number, flags = 0) => `0 VERTEX\n10 ${x}\n70 ${flags}\n`;
  // The line ends the polyline without a SEQEND, and the late SEQEND stays a record of its own.
  const { entities } = parseDxf(
    dxfText({ ENTITIES: `0 POLYLINE\n${vertex(1)}${vertex(2, 16)}${vertex(3)}0 LINE\n0 SEQEND` }),
  );
  expect(entities.map(({ type }) => type)).toEqual(['POLYLINE', 'LINE', 'SEQEND']);
  // The vertex at 2 is left out because of its flag 16.
  expect(entities[0].vertices!.map(({ x }) => x)).toEqual([1, 3]);
});

test('colors of the palette', () => {
  // 0 and 300 come out black, as 7 does.
  const samples = [10, 11, 12, 18, 19, 30, 130, 249, 7, 0, 300];
  expect(samples.map(aciColor).join(' ')).toBe(
    '#ff0000 #ff8080 #cc0000 #4d0000 #4d2626 #ff8000 #00ffff #4d2630 #000000 #000000 #000000',
  );
  expect(['#ffffff', '#ff0000', '#333333', '#0a0a0a'].map(nearestAci)).toEqual([7, 1, 250, 7]);
});

test('letters are read as UTF-8 where they are that, else as the file says', () => {
  const header = '9\n$DWGCODEPAGE\n3\nANSI_1251\n';
  const bytes = (letters: number[]) => Uint8Array.from([...new TextEncoder().encode(header), ...letters]);
  // 0xd7 opens a two-byte sequence that 0xe5 can't continue, so UTF-8 fails and the stated
  // encoding is used.
  expect(decodeDxfText(bytes([0xd7, 0xe5, 0xf0])).slice(-3)).toBe('Чер');
  const cyrillic = new TextEncoder().encode('$DWGCODEPAGE\n3\nISO8859-5\n');
  expect(decodeDxfText(Uint8Array.of(...cyrillic, 0xc7)).slice(-1)).toBe('Ч');
  // Valid UTF-8 wins although the header states ANSI_1251.
  expect(decodeDxfText(bytes([...new TextEncoder().encode('Größe')])).slice(-5)).toBe('Größe');
  // Without a stated encoding, the bytes are read as windows-1252.
  expect(decodeDxfText(Uint8Array.of(0x47, 0x72, 0xf6, 0xdf))).toBe('Größ');
});
