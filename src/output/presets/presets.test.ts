/*
 * Tests the preset registry together with the print and PDF presets built on it. The first tests
 * cover naming, listing and the file format, with print presets as the main example. The later
 * ones check how PDF values are corrected and which warnings and labels follow from them.
 * Importing the preset modules registers their kinds, which the registry functions need.
 */
import { expect, test } from 'vitest';
import { Preferences } from '../../core/document/preferences';
import {
  DEFAULT_PDF_PRESET,
  normalizePdfPreset,
  pdfPresetForStorage,
  pdfSecurityOn,
  pdfVersionFor,
} from '../pdf/pdf-preset';
import { pdfPresetWarnings } from '../pdf/pdf-preset-warnings';
import { jpegQualityLabel } from '../pdf/pdf-presets';
import '../print/print-presets';
import { listPresets, presetFile, readPresetFile, storePreset, uniquePresetName } from './preset-registry';

/**
 * The registry functions used here touch only `prefs`, so no complete app is needed.
 */
const emptyApp = () => ({ prefs: new Preferences(null) });

test('names are made unique by numbers', () => {
  // The bare name counts as the first, so numbering goes on with 2. With `numbered` set, as in the
  // last case, it starts at 1.
  expect(uniquePresetName(['Preset'], 'Preset')).toBe('Preset 2');
  expect(uniquePresetName([], 'Preset')).toBe('Preset');
  expect(uniquePresetName(['Preset 1'], 'Preset', true)).toBe('Preset 2');
});

test('own presets follow the built-in ones by name and never hide them', () => {
  const app = emptyApp();
  storePreset(app, 'print', 'Zebra', { copies: 5000 });
  storePreset(app, 'print', 'Apple', {});
  expect(() => storePreset(app, 'print', 'Default', {})).toThrow('"Default" is a built-in preset.');
  // Writes the preference directly because `storePreset` refuses this name. The user's "Default"
  // must then be skipped in the list.
  app.prefs.set('printPresets', { ...app.prefs.get('printPresets'), Default: {} as never });
  const presets = listPresets(app, 'print');
  // The last built-in preset comes first here, then the user's by name, although Zebra was stored
  // before Apple.
  expect(presets.map(({ name }) => name).slice(-3)).toEqual(['Separations Proof', 'Apple', 'Zebra']);
  expect(presets.at(-1)!.values.copies).toBe(999);
  expect(presets.filter(({ name }) => name === 'Default')).toHaveLength(1);
});

test('a preset file brings back what it took, of its own kind and as far as it is sound', () => {
  // Goes through JSON text, as a file on disk would.
  const file = JSON.parse(JSON.stringify(presetFile('print', { Mine: { copies: 3 } })));
  expect(readPresetFile('print', file).Mine.copies).toBe(3);
  expect(() => readPresetFile('pdf', file)).toThrow('This file does not hold pdf presets.');
  for (const broken of [null, 'text', { ...file, presets: null }])
    expect(() => readPresetFile('print', broken)).toThrow('This file does not hold print presets.');
  // Parsed from text because `__proto__` in an object literal would set the prototype instead of
  // creating a key. Of the four entries, the long name is cut from 150 to 100 characters, the
  // blank name and the number 5 are dropped, and `__proto__` survives as an ordinary name.
  const presets = JSON.parse(`{"${'n'.repeat(150)}": {}, " ": {}, "Damaged": 5, "__proto__": {"copies": 2}}`);
  const read = readPresetFile('print', { ...file, presets });
  expect(Object.keys(read)).toEqual(['n'.repeat(100), '__proto__']);
});

// Each pair holds raw values and the fields to check after normalizing. For example, a top bleed
// of 100 is limited to 72 and the missing sides become 0, while a downsampling threshold of 450 is
// raised to the target of 600.
test.each([
  [{ bleed: 9 }, { bleed: { top: 9, bottom: 9, left: 9, right: 9 } }],
  [{ bleed: { top: 100 } }, { bleed: { top: 72, bottom: 0, left: 0, right: 0 } }],
  [{ compat: 1.5 }, { compat: '1.5' }],
  [{ compat: '2.0' }, { compat: '1.7' }],
  [{ downsamplePpi: 600, downsampleAbove: 450 }, { downsampleAbove: 600 }],
  [{ jpegQuality: 0 }, { jpegQuality: 0.05 }],
  [
    { standard: 'x1a', destination: 'rgb:srgb', layers: true, requireOpen: true },
    {
      destination: 'cmyk:document',
      colorConversion: 'convert',
      flatten: true,
      layers: false,
      requireOpen: false,
    },
  ],
  [
    { standard: 'x4', compat: '1.4', profileInclusion: 'none' },
    { compat: '1.6', profileInclusion: 'include' },
  ],
])('a PDF preset of %j is made sound', (given, expected) => {
  expect(normalizePdfPreset(given)).toMatchObject(expected);
});

test('security raises the version and needs a password or restrictions', () => {
  const locked = { ...DEFAULT_PDF_PRESET, compat: '1.4', requireOpen: true, openPassword: 'a' } as const;
  // Security lifts 1.4 to 1.6, whereas the X-1a standard fixes the version at 1.3 even though 1.7
  // was asked for.
  expect([pdfVersionFor(locked), pdfVersionFor({ standard: 'x1a', compat: '1.7' })]).toEqual(['1.6', '1.3']);
  expect(pdfPresetWarnings(locked)).toContain(
    'Password protection uses AES, so the file is written as PDF 1.6.',
  );
  expect(pdfSecurityOn({ ...locked, openPassword: '' })).toBe(false);
  expect(pdfPresetForStorage(locked)).toEqual({ ...locked, openPassword: '' });
});

test('a plain PDF/X-4 preset only tells what such files never have', () => {
  expect(pdfPresetWarnings(normalizePdfPreset({ standard: 'x4' }))).toEqual([
    'PDF/X-4 files carry no security, page thumbnails or links.',
  ]);
  // 0.855 gets a named label, while 0.6 falls back to a percentage.
  expect([jpegQualityLabel(0.855), jpegQualityLabel(0.6)]).toEqual(['High', '60%']);
});

// The warning requires spot colors. `isInked` suppresses it, and `mixesLight` brings it back even
// then.
test('flattening says where it takes transparent artwork off its spot plates', () => {
  const flat = normalizePdfPreset({ standard: 'x1a' });
  const sentence = 'Spot colors in transparent artwork are converted to process colors.';
  const spots = { hasSpots: true };
  expect(pdfPresetWarnings(flat, spots)).toContain(sentence);
  expect(pdfPresetWarnings(flat)).not.toContain(sentence);
  const inked = { ...spots, isInked: true };
  expect(pdfPresetWarnings(flat, inked)).not.toContain(sentence);
  expect(pdfPresetWarnings(flat, { ...inked, mixesLight: true })).toContain(sentence);
});
