import { describe, expect, test } from 'vitest';
import { ICC_PROFILE_TEXT, writeGrayProfile, writeRgbProfile } from './built-in-profiles';
import { RGB_SPACES } from './color-spaces';
import { makeCurve } from './icc-curve';
import type { Clut, IccTag } from './icc-profile';
import { readIccProfile } from './read-profile';
import { writeIccProfile } from './write-profile';

const { label, primaries, white, curve } = RGB_SPACES.srgb;
const srgbBytes = (version?: number) => writeRgbProfile(label, primaries, white, curve, version);

/** Writes a profile that only has these tags. */
const bytesWith = (tags: [string, IccTag][], version = 2) =>
  writeIccProfile({ version, deviceClass: 'mntr', colorSpace: 'RGB ', tags });

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset);

/** Returns the entries of the tag table. */
function entries(bytes: Uint8Array): { signature: string; offset: number; size: number }[] {
  const view = viewOf(bytes);
  return Array.from({ length: view.getUint32(128) }, (_, i) => ({
    signature: String.fromCharCode(...bytes.subarray(132 + 12 * i, 136 + 12 * i)),
    offset: view.getUint32(136 + 12 * i),
    size: view.getUint32(140 + 12 * i),
  }));
}

describe('what is no profile is refused, and a damaged tag costs only itself', () => {
  const changed = (at: number, ...values: number[]) => {
    const bytes = srgbBytes();
    bytes.set(values, at);
    return bytes;
  };
  test.each([
    ['too short', new Uint8Array(131), 'This file is too small to be a color profile.'],
    ['another file', new Uint8Array(500), 'This file is not an ICC color profile.'],
    ['an unknown space', changed(16, 65, 66, 67, 32), 'Unsupported color space “ABC”.'],
    ['1001 tags', changed(128, 0, 0, 3, 233), 'The profile’s tag table is damaged.'],
    ['a table beyond the declared size', changed(0, 0, 0, 0, 140), 'The profile’s tag table is damaged.'],
  ])('%s', (_, bytes, message) => {
    expect(() => readIccProfile(bytes)).toThrow(message);
  });

  test('an empty profile is one', () => {
    const bytes = srgbBytes().slice(0, 132);
    bytes.fill(0, 0, 4);
    bytes.fill(0, 128, 132);
    expect(readIccProfile(bytes)).toMatchObject({ size: 132, description: 'Unnamed profile', copyright: '' });
  });

  test('an unreadable curve and a tag outside the file', () => {
    const bytes = srgbBytes(4);
    const at = (signature: string) => entries(bytes).findIndex(entry => entry.signature === signature);
    viewOf(bytes).setUint16(entries(bytes)[at('rTRC')].offset + 8, 5);
    viewOf(bytes).setUint32(136 + 12 * at('chad'), 1e9);
    const profile = readIccProfile(bytes);
    expect(profile.tags.get('rTRC')).toEqual({ kind: 'bad', error: 'Unknown parametric curve' });
    expect(profile.tags.get('chad')).toEqual({ kind: 'bad', error: 'Tag out of range' });
    expect(profile.description).toBe(label);
  });

  test('a thousand tables that lie over each other fill no memory', () => {
    const count = 1000;
    const bytes = new Uint8Array(200_000);
    bytes.set(srgbBytes().subarray(0, 128));
    const view = viewOf(bytes);
    view.setUint32(0, 0);
    view.setUint32(128, count);
    const start = 132 + 12 * count;
    bytes.set(new TextEncoder().encode('curv'), start);
    view.setUint32(start + 8, 90_000);
    for (let i = 0; i < count; i++) {
      view.setUint32(132 + 12 * i, i);
      view.setUint32(136 + 12 * i, start);
      view.setUint32(140 + 12 * i, 187_000 - i);
    }
    const tags = [...readIccProfile(bytes).tags.values()];
    expect(tags.filter(({ kind }) => kind === 'curve').length).toBeLessThan(3);
  });
});

describe('a written profile', () => {
  test('names its maker and a fixed day, and stores equal curves once', () => {
    const bytes = srgbBytes();
    const view = viewOf(bytes);
    expect(view.getUint32(0)).toBe(bytes.length);
    expect(bytes.length % 4).toBe(0);
    expect([24, 26, 28, 30, 32, 34].map(at => view.getUint16(at))).toEqual([2026, 1, 1, 0, 0, 0]);
    const curves = entries(bytes).filter(({ signature }) => signature.endsWith('TRC'));
    expect(new Set(curves.map(({ offset }) => offset)).size).toBe(1);
    const profile = readIccProfile(bytes);
    expect(profile.tags.get('rTRC')).toBe(profile.tags.get('bTRC'));
    expect(String.fromCharCode(...bytes.subarray(80, 84))).toBe('tsRy');
    expect(profile).toMatchObject({
      description: label,
      copyright: ICC_PROFILE_TEXT,
      version: { major: 2, text: '2.1' },
    });
  });

  test('reads back with its texts, whatever the version', () => {
    const tags: [string, IccTag][] = [['desc', { kind: 'text', text: 'Größe №1' }]];
    expect(readIccProfile(bytesWith(tags)).description).toBe('Gr??e ?1');
    expect(readIccProfile(bytesWith(tags, 4))).toMatchObject({
      description: 'Größe №1',
      version: { text: '4.3' },
    });
  });

  test('the English text among several is taken', () => {
    const bytes = bytesWith([['desc', { kind: 'text', text: 'xxxxxxxxxxxxxxxx' }]], 4);
    const [{ offset: at }] = entries(bytes);
    const view = viewOf(bytes);
    const write = (place: number, text: string) =>
      [...text].forEach((character, i) => void view.setUint16(place + 2 * i, character.charCodeAt(0)));
    view.setUint32(at + 8, 2);
    bytes.set(new TextEncoder().encode('deDE'), at + 16);
    view.setUint32(at + 20, 8);
    view.setUint32(at + 24, 40);
    bytes.set(new TextEncoder().encode('enGB'), at + 28);
    view.setUint32(at + 32, 8);
    view.setUint32(at + 36, 48);
    write(at + 40, 'Blau');
    write(at + 48, 'Blue');
    expect(readIccProfile(bytes).description).toBe('Blue');
  });

  test('keeps curves and tables of all kinds', () => {
    const clut: Clut = {
      grid: [2, 3, 2],
      inputs: 3,
      outputs: 3,
      data: Float32Array.from({ length: 36 }, (_, i) => i / 35),
    };
    const gamma = makeCurve({ kind: 'gamma', gamma: 2.2 });
    const table = makeCurve({ kind: 'table', table: [0, 0.25, 1] });
    const para = makeCurve({ kind: 'para', type: 3, params: [2.4, 0.9, 0.1, 0.08, 0.04] });
    const even = { ...clut, grid: [2, 2, 2], data: clut.data.slice(0, 24) };
    const profile = readIccProfile(
      bytesWith([
        ['kTRC', { kind: 'curve', curve: gamma }],
        [
          'A2B0',
          {
            kind: 'mAB',
            inputs: 3,
            outputs: 3,
            A: [table, gamma, para],
            clut,
            M: [para, para, para],
            matrix: { m: [1, 0, 0.5, 0, 1, 0, -0.25, 0, 1], offset: [0.5, 0, -1] },
            B: [table, table, gamma],
          },
        ],
        [
          'B2A0',
          {
            kind: 'lut',
            bits: 8,
            inputs: 3,
            outputs: 3,
            inCurves: [table, table, gamma],
            clut: even,
            outCurves: [gamma, gamma, table],
          },
        ],
      ]),
    );
    expect(profile.tags.get('kTRC')).toMatchObject({ curve: { kind: 'gamma', gamma: 563 / 256 } });
    const staged = profile.tags.get('A2B0');
    if (staged?.kind !== 'mAB') throw new Error(JSON.stringify(staged));
    expect(staged.clut?.grid).toEqual([2, 3, 2]);
    expect(staged.clut?.data[17]).toBeCloseTo(17 / 35, 4);
    expect(staged.matrix).toEqual({ m: [1, 0, 0.5, 0, 1, 0, -0.25, 0, 1], offset: [0.5, 0, -1] });
    expect(staged.A?.map(({ kind }) => kind)).toEqual(['table', 'gamma', 'para']);
    expect(staged.M?.[2].eval(0.5)).toBeCloseTo(para.eval(0.5), 4);
    const lut = profile.tags.get('B2A0');
    if (lut?.kind !== 'lut') throw new Error(JSON.stringify(lut));
    expect(lut.matrix).toBeUndefined();
    expect(lut.clut.data[23]).toBeCloseTo(23 / 35, 2);
    expect(lut.inCurves[0].eval(0.25)).toBeCloseTo(0.125, 2);
  });

  test('a gray profile holds its curve', () => {
    const { tags, deviceClass } = readIccProfile(writeGrayProfile('dotgain20'));
    const trc = tags.get('kTRC');
    expect(deviceClass).toBe('prtr');
    expect(trc?.kind === 'curve' && trc.curve.eval(0.5)).toBeCloseTo(0.3, 2);
  });
});
