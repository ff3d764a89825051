/*
 * Checks color settings, the profile registry, the choice of profiles for a document, the
 * transforms between them and the color spaces read from other files. It calls these modules
 * directly, with a bare object holding `prefs` in place of the app. The registry,
 * `knownProfileKinds` and `READER_COLOR_DEFAULTS` are shared by the whole module graph, so a test
 * that changes one of them restores it before it ends. Several checks use `toBe` rather than
 * `toEqual`, because they are about getting the same cached object back.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { Preferences } from '../../core/document/preferences';
import { ICC_PROFILE_TEXT } from '../../engines/color/icc/built-in-profiles';
import { makeCurve } from '../../engines/color/icc/icc-curve';
import type { IccTag } from '../../engines/color/icc/icc-profile';
import { writeIccProfile } from '../../engines/color/icc/write-profile';
import { knownProfileKinds } from '../../engines/color/profiles/known-profiles';
import {
  listProfiles,
  profileBytes,
  profileDisplayName,
  profileEvents,
  profileOptions,
  registerProfile,
  resolveProfileId,
  unregisterProfile,
} from '../../engines/color/profiles/profile-registry';
import { colorTransform, proofTransform } from '../../engines/color/profiles/profile-transforms';
import {
  calibratedColorSpace,
  iccColorSpace,
  iccFromEps,
  labColorSpace,
  READER_COLOR_DEFAULTS,
} from '../../engines/color/profiles/reader-color-spaces';
import {
  colorSettingsOf,
  DEFAULT_COLOR_SETTINGS,
  normalizeColorSettings,
  readColorSettings,
  writeColorSettings,
} from './color-settings';
import {
  documentCmykProfile,
  documentCmykToRgbTransform,
  documentRgbProfile,
  documentRgbToCmyk,
  gamutCorrection,
} from './document-profiles';

const identity = makeCurve({ kind: 'identity' });

/** A CMYK profile without conversions to CMYK. Lightness decreases with the amount of ink. */
function inputOnlyCmyk(name = 'Scanner'): Uint8Array<ArrayBuffer> {
  // The grid has 2⁴ = 16 points with three values each, hence 48. Values 1 and 2 of a point are a
  // and b, held at 128/255, which is neutral in 8-bit Lab. Value 0 is lightness: one minus a third
  // for each ink, counted as the ones in the binary point number. For i = 9 the point is 3, binary
  // 11, so two inks give 1/3; point 15 has four inks and would fall below 0 without `Math.max`.
  const data = Float32Array.from({ length: 48 }, (_, i) =>
    i % 3
      ? 128 / 255
      : Math.max(
          0,
          1 -
            Math.floor(i / 3)
              .toString(2)
              .replaceAll('0', '').length /
              3,
        ),
  );
  const table: IccTag = {
    kind: 'mAB',
    inputs: 4,
    outputs: 3,
    clut: { grid: [2, 2, 2, 2], inputs: 4, outputs: 3, data },
    A: [identity, identity, identity, identity],
    B: [identity, identity, identity],
  };
  // A2B0, from device to Lab, is the only conversion written. The tests that need a profile unfit
  // as a target depend on B2A tags being absent. The fixed date keeps the bytes the same on each
  // run.
  return writeIccProfile({
    deviceClass: 'scnr',
    colorSpace: 'CMYK',
    pcs: 'Lab ',
    date: new Date(0),
    tags: [
      ['desc', { kind: 'text', text: name }],
      ['A2B0', table],
    ],
  });
}

const app = { prefs: new Preferences(null) };
/**
 * The cast to `never` lets this stub pass as a document, since only `root.colorProfile` is read.
 */
const docWith = (colorProfile?: string) => ({ root: { colorProfile } }) as never;
// Fresh preferences keep the color settings that one test stores from reaching the next.
beforeEach(() => {
  app.prefs = new Preferences(null);
});

describe('color settings', () => {
  test('are complete whatever was stored, and find their preset themselves', () => {
    const kept = `icc:${'0a'.repeat(8)}`;
    knownProfileKinds.set('icc:1', { kind: 'CMYK', name: 'Press' });
    // Each pair is a stored value and the fields it must lead to. The preset is worked out from
    // the other fields, so a stored `news` alone becomes `general`. `preserveNumbers` isn't
    // accepted for RGB, and `icc:1` is known as CMYK, so it is replaced only in the RGB field. An
    // id of the full form stays although no such profile is loaded, while `toString` must not pass
    // as a press model just because objects inherit that name.
    const cases: [unknown, object][] = [
      [null, DEFAULT_COLOR_SETTINGS],
      [{ preset: 'news' }, { preset: 'general' }],
      [{ rgb: 'p3', intent: 'perceptual' }, { preset: 'wide' }],
      [
        { bpc: 0, askOpen: 'yes' },
        { preset: 'custom', bpc: false, askOpen: true },
      ],
      [
        { policyRgb: 'preserveNumbers', policyCmyk: 'preserveNumbers' },
        { policyRgb: 'preserve', preset: 'general' },
      ],
      [
        { rgb: 'icc:1', cmyk: 'icc:1' },
        { rgb: 'srgb', cmyk: 'icc:1' },
      ],
      [
        { rgb: kept, cmyk: 'toString', intent: null, extra: 1 },
        { rgb: kept, cmyk: 'coatedWeb', intent: 'relative' },
      ],
    ];
    for (const [input, expected] of cases) expect(normalizeColorSettings(input)).toMatchObject(expected);
    knownProfileKinds.delete('icc:1');
    expect(colorSettingsOf(app)).toEqual(DEFAULT_COLOR_SETTINGS);
  });

  test('go into a file and back, and no other file is taken for one', async () => {
    const settings = normalizeColorSettings({ cmyk: 'newsprint', bpc: false });
    expect(readColorSettings(await writeColorSettings(settings).text())).toEqual(settings);
    // The format marker is enough for a file to be accepted, and the absent fields take their
    // defaults. Another marker, JSON `null` or broken JSON gives null instead of an exception.
    expect(readColorSettings('{"format":"tessary-color-settings"}')).toEqual(DEFAULT_COLOR_SETTINGS);
    for (const text of ['{"format":"tessary-presets"}', 'null', '{'])
      expect(readColorSettings(text)).toBeNull();
  });
});

describe('a loaded profile', () => {
  test('is known once, becomes the own one of who loads it, and can be forgotten', () => {
    // Collects the id from each change event. Two are expected by the time of the check: one for
    // the registration and one for the move from `embedded` to `user`.
    const heard: string[] = [];
    const off = profileEvents.on('change', id => void heard.push(id));
    const bytes = inputOnlyCmyk();
    const entry = registerProfile(bytes, { source: 'embedded' });
    expect(entry).toMatchObject({ kind: 'CMYK', name: 'Scanner', deviceClass: 'scnr', version: '2.1' });
    expect(profileOptions('CMYK').at(-1)).toEqual([entry.id, 'Scanner (from a document)']);
    // The profile has no conversion to CMYK, so it can't be offered where an output profile is
    // needed.
    expect(listProfiles('CMYK', { outputOnly: true })).not.toContain(entry);
    // A copy of the bytes, passed as a plain buffer, finds the existing entry, so profiles are
    // matched by content. Without options the source is `user`, which replaces `embedded` on that
    // same entry.
    expect(registerProfile(bytes.slice().buffer)).toBe(entry);
    expect([entry.source, heard]).toEqual(['user', [entry.id, entry.id]]);
    expect(unregisterProfile(entry.id)).toBe(true);
    expect(profileDisplayName(entry.id)).toBe('Missing profile');
    // A second removal finds nothing, and built-in profiles can't be removed.
    expect([unregisterProfile(entry.id), unregisterProfile('srgb')]).toEqual([false, false]);
    off();
  });

  test('that leads nowhere is refused', () => {
    // Bytes 16 to 19 of an ICC header name the profile's own color space. With `RGB ` there, the
    // profile claims three channels while its only table takes four.
    const toNowhere = inputOnlyCmyk();
    toNowhere.set(
      [...'RGB '].map(character => character.charCodeAt(0)),
      16,
    );
    expect(() => registerProfile(toNowhere)).toThrow(
      'This profile cannot convert colors to the connection space.',
    );
    expect(() => registerProfile(new Uint8Array(9))).toThrow('This file is too small to be a color profile.');
  });
});

describe('the colors of a document', () => {
  test('follow its own profile, else the settings, else what is always there', () => {
    const missing = 'icc:0123456789abcdef';
    // This CMYK id has the right form but no profile behind it. The settings keep it, and it is
    // replaced by `coatedWeb` only when the id is resolved.
    app.prefs.set('colorSettings', normalizeColorSettings({ rgb: 'p3', cmyk: missing }));
    const profiles = (doc: never | null) => [documentRgbProfile(app, doc), documentCmykProfile(app, doc)];
    expect(profiles(null)).toEqual(['p3', 'coatedWeb']);
    expect(profiles(docWith('none'))).toEqual(['monitor', 'basic']);
    // A document has one profile id, which replaces the working space of its own kind only. With
    // `newsprint`, RGB still comes from the settings.
    expect(profiles(docWith('newsprint'))).toEqual(['p3', 'newsprint']);
    expect(profiles(docWith('icc:ffff'))).toEqual(['p3', 'coatedWeb']);
    // An existing profile of the wrong kind is replaced like a missing one.
    expect(resolveProfileId('lab', 'RGB')).toBe('srgb');
  });

  test('become ink and come back', () => {
    const doc = docWith('coatedSheet');
    const paper = documentRgbToCmyk(app, doc, [1, 1, 1]);
    // Inks run from 0 to 100 here, so white paper may carry at most a hundredth of a percent.
    expect(Math.max(paper.c, paper.m, paper.y, paper.k)).toBeLessThan(0.01);
    const ink = documentRgbToCmyk(app, doc, [0.8, 0.4, 0.3]);
    // The transform takes channels from 0 to 1, unlike the percentages that `documentRgbToCmyk`
    // returns.
    const inks = [ink.c, ink.m, ink.y, ink.k].map(value => value / 100);
    const back = documentCmykToRgbTransform(app, doc)!.convert(inks);
    for (const [i, value] of [0.8, 0.4, 0.3].entries()) expect(Math.abs(back[i] - value)).toBeLessThan(0.02);
    // The first color survives the trip through ink, so there is nothing to correct. Pure green
    // can't be printed, and its replacement must have a clearly lower green channel.
    expect(gamutCorrection(app, doc, [0.8, 0.4, 0.3])).toBeNull();
    expect(gamutCorrection(app, doc, [0, 1, 0])![1]).toBeLessThan(0.8);
  });

  test('are converted by one transform as long as nothing changes, and a bad pair is tried once', () => {
    // Leaving out the intent means `relative`, so both calls must reach the same cached transform.
    expect(colorTransform('srgb', 'p3')).toBe(colorTransform('srgb', 'p3', { intent: 'relative' }));
    expect(colorTransform('srgb', 'unknown')).toBeNull();
    const { id } = registerProfile(inputOnlyCmyk());
    // The profile is valid as a source but has no way to CMYK, so the pair gives null rather than
    // an exception.
    expect(colorTransform('srgb', id)).toBeNull();
    unregisterProfile(id);
  });

  test('are proofed with the tint of the paper and the strength of the black when asked', () => {
    const shown = (color: number[], options = {}) =>
      proofTransform('srgb', 'newsprint', options)!
        .convert(color)
        .map(value => Math.round(value * 255));
    expect(shown([1, 1, 1])).toEqual([255, 255, 255]);
    // Without `paper`, white is mapped to the white of the screen. With it, white takes the tint
    // of newsprint, 235, 232, 222.
    expect(shown([1, 1, 1], { paper: true })).toEqual([0xeb, 0xe8, 0xde]);
    expect(shown([0, 0, 0])[0]).toBeLessThan(8);
    // By default black is stretched to the darkest screen value, below 8. With `black` it stays as
    // weak as the ink really prints, above 12.
    expect(shown([0, 0, 0], { black: true })[0]).toBeGreaterThan(12);
    expect(proofTransform('srgb', 'newsprint')).toBe(proofTransform('srgb', 'newsprint'));
    // With `preserve`, the numbers go to the device unconverted, so 0.5 is read with the other
    // space's curve and looks lighter. With conversion, the same gray comes back as 0.5.
    expect(proofTransform('srgb', 'mac18', { preserve: true })!.convert([0.5, 0.5, 0.5])[0]).toBeGreaterThan(
      0.55,
    );
    expect(proofTransform('srgb', 'mac18')!.convert([0.5, 0.5, 0.5])[0]).toBeCloseTo(0.5, 2);
  });
});

describe('colors in files of others', () => {
  const rounded = (values: number[]) => values.map(value => Math.round(value * 255));

  test('are converted by the profile that the file carries', () => {
    const bytes = profileBytes('p3')!;
    const space = iccColorSpace(bytes, 3)!;
    expect(space).toMatchObject({
      kind: 'rgb',
      n: 3,
      initial: [0, 0, 0],
      icc: true,
      profileName: 'Display P3',
    });
    // Equal bytes in another array must find the same space, so the cache can't depend on the
    // identity of the array.
    expect(iccColorSpace(bytes.slice(), 3)).toBe(space);
    // A wrong channel count, no bytes and bytes that aren't a profile each give null, so a reader
    // can fall back without catching errors.
    expect([iccColorSpace(bytes, 4), iccColorSpace(null, 3), iccColorSpace(new Uint8Array(200), 3)]).toEqual([
      null,
      null,
      null,
    ]);
    // Input is made valid first: NaN counts as 0 and 5 as 1. The resulting pure P3 green lies
    // outside sRGB and is clipped to 0, 255, 0.
    expect(rounded(space.toRGB([Number.NaN, 5, 0]))).toEqual([0, 255, 0]);
    // A space built under another default must not be served from the cache. The default is put
    // back before the assertion, so a failure here can't affect later tests.
    READER_COLOR_DEFAULTS.rgb = 'p3';
    const kept = iccColorSpace(bytes, 3)!;
    READER_COLOR_DEFAULTS.rgb = 'srgb';
    expect(kept).not.toBe(space);
  });

  test('may be Lab or calibrated', () => {
    const lab = labColorSpace();
    expect(lab.ranges).toEqual([
      [0, 100],
      [-100, 100],
      [-100, 100],
    ]);
    expect(rounded(lab.toRGB([50, 0, 0]))).toEqual([119, 119, 119]);
    expect(calibratedColorSpace({ channels: 1, gamma: [1] })).toMatchObject({
      kind: 'gray',
      n: 1,
      initial: [0],
    });
    // Full input stays white whatever the gamma, since 1 to any power is 1.
    expect(rounded(calibratedColorSpace({ channels: 1, gamma: [2.2] }).toRGB([1]))).toEqual([255, 255, 255]);
  });

  test('may come with a profile in hexadecimal comments', () => {
    // The padding matters: a byte below 16 would otherwise give one digit and shift all digits
    // after it.
    const hex = [...profileBytes('srgb')!].map(byte => byte.toString(16).padStart(2, '0')).join('');
    // Breaks the digits into lines of 64, each starting with `% ` as a PostScript comment, so the
    // reader must drop the breaks and prefixes.
    const lines = hex.replace(/.{64}/g, '$&\r\n% ');
    const eps = (head: string, body: string) =>
      `%!PS-Adobe-3.0 EPSF-3.0\r\n%%beginICCProfile: ${head}\r\n% ${body}\r\n%%EndICCProfile\r\n`;
    const bytes = iccFromEps(eps('(sRGB) -1 Hex', lines))!;
    // This decoding turns each byte into one character, so readable text can be found within
    // binary data.
    expect(new TextDecoder('latin1').decode(bytes)).toContain(ICC_PROFILE_TEXT);
    expect(iccColorSpace(bytes, 3)).toBeTruthy();
    // Two digits make a byte, so 264 digits give 132 bytes. An odd count such as 263 can't be
    // split into bytes and is refused, as is a block whose header says `Binary`.
    expect(iccFromEps(eps('', 'a'.repeat(264)))).toHaveLength(132);
    expect(iccFromEps(eps('', 'a'.repeat(263)))).toBeNull();
    expect(iccFromEps(eps('(x) Binary ', lines))).toBeNull();
  });
});
