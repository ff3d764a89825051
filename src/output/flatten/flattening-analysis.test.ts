/*
 * Checks how presets are normalized and which objects and regions the flattening analysis reports.
 * The drawings are rows of small squares that differ in position and in one or two properties, so
 * each expected result follows from what overlaps what. Most cases go through `analyze`, which
 * uses the default preset with a chosen balance.
 */
import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { DEFAULT_FLATTENER_PRESET, normalizeFlattenerPreset } from './flattener-preset';
import { analyzeFlattening, flattenerHighlight } from './flattening-analysis';

const fill = { type: 'solid', color: '#336699' } as const;
/**
 * Squares are 10 wide and share the same height and `y`, so `x` alone decides: 0 and 5 overlap, 0
 * and 10 just share an edge.
 */
const square = (id: string, x: number, extra: object = {}) => rectPath(id, x, 0, 10, 10, { fill, ...extra });
const half = { opacity: 0.5 };
const shadow = { effects: [{ type: 'dropShadow', x: 0, y: 0, blur: 1, color: '#000000' }] };
const analyze = (doc: Document, balance = 75) =>
  analyzeFlattening(doc, { ...DEFAULT_FLATTENER_PRESET, balance });

test('presets of any origin are complete', () => {
  expect(normalizeFlattenerPreset({})).toEqual(DEFAULT_FLATTENER_PRESET);
  // `resolution` is the old key and has to arrive as `lineArtPpi`.
  expect(normalizeFlattenerPreset({ balance: 30, resolution: 600, antialias: false })).toEqual({
    ...DEFAULT_FLATTENER_PRESET,
    balance: 30,
    lineArtPpi: 600,
    antialias: false,
  });
  // 50 is raised to the minimum of 72, the unusable 'many' becomes the default 150, and 120.4 is
  // cut to 100.
  const odd = { lineArtPpi: 50, gradientPpi: 'many', balance: 120.4 };
  expect(normalizeFlattenerPreset(odd)).toMatchObject({ lineArtPpi: 72, gradientPpi: 150, balance: 100 });
});

describe('what flattening affects', () => {
  // The last column holds the ids of the affected objects, joined. In the first row `c` covers the
  // same place as `b` but lies above it, so it is left out and 'ab' remains.
  test.each([
    ['what transparent objects lie over', [square('a', 0), square('b', 5, half), square('c', 5)], 'ab'],
    ['not what they only touch', [square('a', 0), square('b', 10, half)], 'b'],
    ['all that is in a transparent group', [[createGroup([], { id: 'g', ...half }), square('a', 0)]], 'a'],
    [
      'clipped transparent objects as a whole',
      [[createGroup([], { id: 'g', clip: true }), square('a', 0, half), square('b', 0)]],
      'g',
    ],
    ['nothing beneath an opaque object', [square('a', 0), square('b', 0)], ''],
    ['not an effect that lies over nothing', [square('a', 0, shadow), square('b', 300, half)], 'b'],
    ['what a shadow falls on', [square('a', 0), square('b', 5, shadow)], 'ab'],
  ])('%s', (_, nodes, expected) => {
    const { affected } = analyze(drawing(...(nodes as never[])));
    expect([...affected].join('')).toBe(expected);
  });

  test('only counts inks that overprint where their mix is simulated', () => {
    const doc = drawing(square('a', 0, { overprintFill: true }));
    const found = (['preserve', 'simulate', 'discard'] as const).map(
      overprint => analyzeFlattening(doc, DEFAULT_FLATTENER_PRESET, { overprint }).transparent.size,
    );
    // The same overprinting fill counts as transparent in the second mode only.
    expect(found).toEqual([0, 1, 0]);
  });

  test('lies on layers that are printed', () => {
    // Each change alone is enough to exclude the layer, although its square is half transparent.
    for (const change of [{ hidden: true }, { template: true }, { print: false }]) {
      const doc = drawing(square('a', 0, half));
      doc.transact('Layer', () => doc.update('layer', change));
      expect(analyze(doc).affected.size).toBe(0);
    }
  });
});

test('pictures are made of effects, and of everything without a balance', () => {
  // The shadow at 0 is far from the overlapping pair at 300. With balance 100 just one raster
  // region is left and no complex one, while balance 0 gives two separate complex regions.
  const doc = drawing(square('a', 0, shadow), square('b', 300), square('c', 305, half));
  const vectors = analyze(doc, 100);
  expect([vectors.complexRegions.length, vectors.rasterRegions.length]).toEqual([0, 1]);
  expect(flattenerHighlight(analyze(doc, 0), 'complex').rects).toHaveLength(2);
});
