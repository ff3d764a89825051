/*
 * Checks the functions that validate the entries of the type dialogs and turn them into patches
 * for a document. Automatic and default values are expected to be stored as null or left out.
 * Entries that were not made must not overwrite what a frame or paragraph already has.
 */
import { expect, test } from 'vitest';
import { createText } from '../../core/document/create-node';
import { HYPHENATION_DEFAULTS, JUSTIFICATION_DEFAULTS } from '../../engines/type/layout/settings';
import { areaPatch } from './area-type-options';
import { decorationPatch } from './decoration-options';
import { hyphenationPatch } from './hyphenation-dialog';
import { justificationError, storedJustification } from './justification-settings';

// Each case changes a few of the default settings. The last one changes none, and its pattern
// matches only the empty string that stands for valid settings.
test.each([
  [{ wordMin: 90, wordDesired: 80, wordMax: 120 }, /^Word Spacing: the minimum cannot be above/],
  [{ letterMin: -101 }, /^Letter Spacing goes from -100% to 500%\.$/],
  [{ glyphMax: Number.NaN }, /^Enter numbers for Glyph Scaling\.$/],
  [{ autoLeading: Number.NaN }, /^Auto Leading goes from/],
  [{}, /^$/],
])('justification of %o', (settings, error) => {
  expect(justificationError({ ...JUSTIFICATION_DEFAULTS, ...settings })).toMatch(error);
});

test('default justification is stored as nothing', () => {
  expect(storedJustification({ ...JUSTIFICATION_DEFAULTS })).toBeNull();
});

test('an underline that is automatic in all is stored as nothing', () => {
  // The weight of 1 and the offset of 2 must not reach the patch while auto is true.
  const values = { on: true, auto: true, weight: 1, offset: 2, colorMode: 'text', color: '#ff0000' } as const;
  const more = { dashed: false, dash: 4, gap: 2, preview: true };
  expect(decorationPatch('underline', { ...values, ...more }, null)).toEqual({
    underline: true,
    underlineStyle: null,
  });
  // The swatch must arrive whole, with its swatchId, and not just as a color string. Weight and
  // offset stay null because auto is still true, and dash because dashed is false.
  const swatch = { type: 'solid', color: '#ff0000', swatchId: 'sw' } as const;
  const patch = decorationPatch('strike', { ...values, ...more, colorMode: 'custom' }, { color: swatch });
  expect(patch.strikeStyle).toEqual({ weight: null, offset: null, color: swatch, dash: null });
});

test('frames keep all that was not entered', () => {
  const areaOptions = { inset: 5, columns: 4, autoSize: true };
  const frame = createText('', 0, 0, { kind: 'area', width: 70, height: 50, areaOptions });
  expect(areaPatch(frame, { columns: 2 })).toEqual({ areaOptions: { ...areaOptions, columns: 2 } });
  expect(areaPatch(frame, { width: 100 })).toEqual({ width: 100 });
  // The frame is scaled by half, so an entered width of 100 needs 100 / 0.5 = 200 in the frame's
  // own units.
  expect(areaPatch({ ...frame, transform: [0.5, 0, 0, 0.5, 0, 0] }, { width: 100 })).toEqual({ width: 200 });
  // Switching autoSize off removes the key instead of storing false, and a vertical alignment of
  // top is not stored either.
  expect(areaPatch(frame, { autoSize: false, verticalAlign: 'top' })).toEqual({
    areaOptions: { inset: 5, columns: 4 },
  });
});

test('headings without hyphens keep so beside text that has them', () => {
  const hyphenation = { ...HYPHENATION_DEFAULTS, limit: 1 };
  const values = { ...hyphenation, hyphenate: false, preview: true };
  // With true as the second argument, hyphenate: false is left out of the patch, so each paragraph
  // keeps its own choice. With false it is written, and hyphenate: true is written even beside a
  // true argument.
  expect(hyphenationPatch(values, true)).toEqual({ hyphenation });
  expect(hyphenationPatch(values, false)).toEqual({ hyphenate: false, hyphenation });
  expect(hyphenationPatch({ ...values, hyphenate: true }, true)).toEqual({ hyphenate: true, hyphenation });
});
