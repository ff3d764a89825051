/*
 * Checks the form rules, the artboard positions and the list of recent presets as plain function
 * calls, with no page or app. Input cases start from one valid Letter form in inches, and each
 * refused case replaces only the parts it needs, so the first error found is the one under test.
 * Expected lengths are in points, at 72 to the inch.
 */
import { describe, expect, it } from 'vitest';
import {
  artboardLayout,
  type DocumentInput,
  NEW_DOCUMENT_PRESETS,
  presetSizeLabel,
  pushRecentPreset,
  validateNewDocument,
} from './new-document-settings';

const typed = (more: DocumentInput): DocumentInput => ({
  name: ' Plan ',
  width: '8.5',
  height: '11',
  units: 'in',
  ...more,
});

describe('what was typed', () => {
  it('becomes settings', () => {
    // The width carries its own unit, the artboard count is a sum, and the bleed of 1 in lands
    // exactly on the limit of 72 pt. A resolution of 5000 is above 2400, so it becomes 72 instead
    // of an error.
    const input = typed({
      width: '8.5 in',
      artboards: '2+3',
      bleed: { top: '1 in' },
      rasterResolution: 5000,
    });
    expect(validateNewDocument(input)).toEqual({
      ok: true,
      value: {
        name: 'Plan',
        width: 612,
        height: 792,
        units: 'in',
        artboards: 5,
        bleed: { top: 72, bottom: 0, left: 0, right: 0 },
        colorMode: 'RGB',
        rasterResolution: 72,
        previewMode: 'default',
        layout: 'gridRow',
        spacing: 72,
        columns: 0,
        rtl: false,
      },
    });
    // With one artboard the spacing and columns are not even read, so bad text there does no harm
    // and the result has no layout keys.
    const single = validateNewDocument(typed({ spacing: 'bad', columns: 'bad' }));
    expect(single.ok && 'layout' in single.value).toBe(false);
  });

  // Bare numbers take the form's unit: 227.6 in is 16387.2 pt, just over the limit, and 6000 mm is
  // about 17008 pt. An empty artboard count is refused, while a missing one would mean 1.
  it.each<[DocumentInput, string, string]>([
    [{ name: ' ' }, 'name', 'Enter a name for the document.'],
    [{ width: '227.6' }, 'width', 'Width must be between 1 pt and 16383 pt (227 in).'],
    [{ height: '0.5 pt' }, 'height', 'Height must be between 1 pt and 16383 pt (227 in).'],
    [{ artboards: '2.5' }, 'artboards', 'Number of artboards must be a whole number from 1 to 1000.'],
    [{ artboards: '' }, 'artboards', 'Number of artboards must be a whole number from 1 to 1000.'],
    [{ height: '9000 mm' }, 'height', 'Height must be between 1 pt and 16383 pt (227 in).'],
    [{ width: '6000', units: 'mm' }, 'width', 'Width must be between 1 pt and 16383 pt (227 in).'],
    [{ bleed: { left: '1.01' } }, 'bleed-left', 'Bleed must be between 0 and 72 pt (1 in).'],
    [{ artboards: 2, spacing: '-1' }, 'spacing', 'Spacing must be between 0 and 16383 pt.'],
    [{ artboards: 2, columns: '1.5' }, 'columns', 'Enter a whole number of columns (0 picks one).'],
  ])('%o is refused', (input, field, message) => {
    expect(validateNewDocument(typed(input))).toEqual({ ok: false, field, message });
  });
});

it('lays artboards out by row or column, from either side', () => {
  const places = (options: object) => artboardLayout(5, 100, 50, options).map(({ x, y }) => `${x},${y}`);
  // Five artboards give ceil(sqrt(5)) = 3 columns. The steps of 120 and 70 are the size plus the
  // default gap of 20.
  expect(places({})).toEqual(['0,0', '120,0', '240,0', '0,70', '120,70']);
  // The short second row also starts at the right edge, at 240, not at the left.
  expect(places({ rtl: true })).toEqual(['240,0', '120,0', '0,0', '240,70', '120,70']);
  expect(places({ layout: 'gridCol' })).toEqual(['0,0', '0,70', '0,140', '120,0', '120,70']);
  expect(places({ layout: 'col', spacing: 0 }).at(-1)).toBe('0,200');
});

it('keeps one entry of each preset, the newest first', () => {
  const [letter, legal, tabloid] = NEW_DOCUMENT_PRESETS.print;
  // The copy shows that entries are matched by key and not by object identity.
  expect(pushRecentPreset([letter, legal, tabloid], { ...tabloid })).toEqual([tabloid, letter, legal]);
  expect([letter, NEW_DOCUMENT_PRESETS.print[4]].map(presetSizeLabel)).toEqual([
    '8.5 x 11 in',
    '210 x 297 mm',
  ]);
});
