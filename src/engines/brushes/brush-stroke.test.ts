import { describe, expect, it } from 'vitest';
import { ellipse, filled, openLine, rectangle } from '../../brushes/built-in/art-shapes';
import { makeAnchor, subpathsBounds } from '../../core/geometry/curves';
import { roundedRectAnchors, starAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import { mapAnchorsThrough } from './bend-anchors';
import { besidePath } from './beside-path';
import type { Brush, BrushArt, BrushType, ResolvedBrush, StyledItem } from './brush';
import { brushArtBounds } from './brush-art';
import { generateBrushStroke } from './brush-stroke';
import { brushTypeDefaults, makeBrushRange, makeBrushVariation } from './brush-types';
import { evalRange, evalVariation, sampleProfile } from './brush-values';
import { colorizeBrushColor, colorizePaint } from './colorize';
import type { BrushStrokeOptions } from './generate-stroke';
import { buildSpine } from './spine';
import { brushReach } from './stroke-reach';

const art = (...items: StyledItem[]): BrushArt => ({ items, bounds: brushArtBounds(items) });
const path = (...points: [number, number][]): Subpath => openLine(...points);
const SQUARE: Subpath = { anchors: roundedRectAnchors(0, 0, 100, 100), closed: true };
const RED = { type: 'solid', color: '#ff0000' } as const;

function paint<T extends BrushType>(
  type: T,
  fields: Partial<Extract<Brush, { type: T }>>,
  along: Subpath = path([0, 0], [100, 0]),
  options: BrushStrokeOptions = {},
): StyledItem[] {
  const brush = { id: 'b', name: '', ...brushTypeDefaults(type), ...fields } as Brush;
  return generateBrushStroke([along], { stroke: RED, strokeWidth: 1 }, brush, options);
}

const boxOf = (item: StyledItem): Rect => subpathsBounds(item.subpaths)!;
const rounded = (value: number) => Math.round(value * 100) / 100 + 0;
const spans = (items: readonly StyledItem[]) =>
  items.map(item => [boxOf(item).x, boxOf(item).x + boxOf(item).w].map(rounded));

describe('settings of a brush', () => {
  it('follow chance, the pen or the hand', () => {
    const random = makeBrushVariation(3, 'random', 1.5);
    const input = { random: 0, pressure: 0.5 };
    expect([evalVariation(random, input), evalVariation(random, { ...input, random: 1 })]).toEqual([
      1.5, 4.5,
    ]);
    expect([evalVariation(5, input), evalVariation(null, input)]).toEqual([5, 0]);
    const reach = (size: unknown) =>
      brushReach({ ...brushTypeDefaults('calligraphic'), size } as ResolvedBrush, { strokeWidth: 2 }, []);
    expect([reach(5), reach(random), reach(makeBrushVariation(5))]).toEqual([5, 4.5, 5]);
    expect(evalRange(makeBrushRange(40, 110, 'pressure'), input)).toBe(75);
    expect([sampleProfile([])(0.2), sampleProfile([[0.5, 0.3]])(1)]).toEqual([0.5, 0.3]);
  });

  it.each([
    ['tints', '#000000', '#ff0000'],
    ['tints', '#ffffff', '#ffffff'],
    ['tints', '#808080', '#ff8080'],
    ['tintsShades', '#000000', '#000000'],
    ['hueShift', '#00FF00', '#ff0000'],
    ['hueShift', '#0000ff', '#00ff00'],
    ['hueShift', '#808080', '#808080'],
    ['none', '#123456', '#123456'],
  ] as const)('give artwork the color of the stroke: %s of %s', (method, color, expected) => {
    expect(colorizeBrushColor(color, method, '#ff0000', '#00ff00')).toBe(expected);
  });

  it('print what has the color of the stroke, or a tint of it, in its inks', () => {
    const cmyk = { c: 0, m: 100, y: 100, k: 0 };
    const colorize = { method: 'tints', key: '#000000' } as const;
    const painted = (color: string) =>
      colorizePaint({ type: 'solid', color }, colorize, { ...RED, cmyk, swatchId: 'spot' });
    expect(painted('#000000')).toMatchObject({ cmyk, swatchId: 'spot' });
    expect(painted('#808080')).toMatchObject({ swatchId: 'spot', tint: expect.closeTo(0.5, 2) });
  });
});

describe('a calligraphic brush', () => {
  it('is as wide as its nib across the path', () => {
    const size = makeBrushVariation(10);
    const [round] = paint('calligraphic', { size });
    expect(boxOf(round)).toMatchObject({ x: expect.closeTo(-5, 1), h: expect.closeTo(10, 1) });
    const [flat] = paint('calligraphic', { size, roundness: makeBrushVariation(10) });
    expect(boxOf(flat).h).toBeCloseTo(1, 1);
  });

  it('grows with the pressure of the pen', () => {
    const size = makeBrushVariation(4, 'pressure', 3.5);
    const [item] = paint('calligraphic', { size }, undefined, {
      pressure: [
        [0, 0],
        [1, 1],
      ],
    });
    const { x, w, h } = boxOf(item);
    expect([x, x + w, h]).toEqual([-0.25, 103.75, 7.5].map(value => expect.closeTo(value, 1)));
  });
});

describe('an art brush', () => {
  const arrow = art(filled(rectangle(0, -2, 40, 2)), filled(rectangle(30, -5, 40, 5)));

  it('stretches its artwork along the path, turned and mirrored as it says', () => {
    const heads = (fields: object) => spans(paint('art', { art: arrow, ...fields }))[1];
    expect(heads({})).toEqual([75, 100]);
    expect(heads({ flipAlong: true })).toEqual([0, 25]);
    expect(heads({ direction: 'left', flipAlong: true })).toEqual([75, 100]);
    expect(heads({ scaling: 'guides', guides: { start: 0, end: 0.75 } })).toEqual([90, 100]);
    expect(boxOf(paint('art', { art: arrow, scaling: 'proportional' })[1]).h).toBeCloseTo(25);
  });

  it('bends a straight line without its fill, which nobody has seen', () => {
    const black = { type: 'solid', color: '#000000' } as const;
    const line: StyledItem = { subpaths: [path([0, 0], [50, 0], [100, 0])], fill: black, stroke: black };
    const bow = path([0, 0], [50, 40], [100, 0]);
    const [bent, triangle] = paint('art', { art: art(line, { ...line, subpaths: [bow] }) }, bow);
    expect([bent.fill, bent.stroke, triangle.fill]).toEqual([null, black, black]);
  });

  it('runs round a corner without a gap or a fold', () => {
    const stripe = art(filled(rectangle(0, -5, 100, 5)), filled(rectangle(0, 3, 100, 5)));
    const corner = path([0, 0], [50, 0], [50, 50]);
    const [{ subpaths: band }, { subpaths: inner }] = paint('art', { art: stripe }, corner);
    expect(subpathsBounds(band)).toMatchObject({
      x: expect.closeTo(0),
      y: expect.closeTo(-5, 1),
      w: expect.closeTo(55, 1),
      h: expect.closeTo(55, 1),
    });
    // The lower stripe turns at the corners 3 and 5 points further inside.
    expect(subpathsBounds(inner)).toMatchObject({
      x: expect.closeTo(0),
      y: expect.closeTo(3),
      w: expect.closeTo(47),
      h: expect.closeTo(47),
    });
    expect(inner[0].anchors.some(({ x, y }) => Math.hypot(x - 45, y - 5) < 0.01)).toBe(true);
  });

  it('is not torn in the tips of a small star, where there is no room for its inner edge', () => {
    const spine = buildSpine(starAnchors(0, 0, 20, 9, 5), true);
    const { place } = besidePath(spine, 5);
    for (const { s } of spine.corners)
      for (const distance of [-5, -2, 2, 5]) {
        const [before, after] = [place(s - 1e-6, distance), place(s + 1e-6, distance)];
        expect(Math.hypot(after.x - before.x, after.y - before.y)).toBeLessThan(0.001);
      }
  });

  it('stays in place where its path tears it', () => {
    const torn = mapAnchorsThrough(path([0, 0], [100, 0]).anchors, false, {
      place: (x, y) => ({ x, y: x < 50.000005 ? y : y + 60 }),
      turned: () => 0,
      breaks: [],
      tolerance: 0.01,
    });
    expect(subpathsBounds([{ anchors: torn, closed: false }])!.h).toBeCloseTo(60);
  });
});

describe('a scatter brush', () => {
  const dots = art(filled(ellipse(0, 0, 4)));

  it('places copies at even distances, and none too near the seam of a closed path', () => {
    const spacing = makeBrushRange(160);
    const starts = spans(paint('scatter', { art: dots, spacing })).map(([x]) => rounded(x + 4));
    expect(starts).toEqual([0, 12.8, 25.6, 38.4, 51.2, 64, 76.8, 89.6]);
    expect(paint('scatter', { art: dots, spacing }, SQUARE)).toHaveLength(31);
    expect(paint('scatter', { art: dots, size: makeBrushRange(1), spacing: makeBrushRange(2) })).toHaveLength(
      4000,
    );
  });

  it('leaves the same to chance for the same seed', () => {
    const fields = {
      art: dots,
      size: makeBrushRange(50, 150, 'random'),
      scatter: makeBrushRange(-90, 90, 'random'),
    };
    const [one, same, other] = [7, 7, 8].map(seed => paint('scatter', fields, undefined, { seed }));
    expect(one).toEqual(same);
    expect(one).not.toEqual(other);
  });
});

describe('a pattern brush', () => {
  const tile = art(filled(rectangle(0, -2, 12, 2)));
  const none = { side: tile, outer: 'auto', inner: 'auto', start: null, end: null } as const;

  it('fits its tiles to the path', () => {
    const starts = (fit: 'stretch' | 'space' | 'approximate') =>
      spans(paint('pattern', { tiles: none, spacing: 60, fit }));
    expect(starts('stretch')).toHaveLength(6);
    expect(starts('stretch')[0]).toEqual([3.13, 13.54]);
    expect(starts('space').slice(0, 2)).toEqual([
      [4, 16],
      [24, 36],
    ]);
    expect(starts('space')).toHaveLength(5);
  });

  it('puts others at corners and ends', () => {
    const mark = art(filled(rectangle(0, 0, 4, 4)));
    const count = (tiles: object, along?: Subpath) =>
      paint('pattern', { tiles: { ...none, ...tiles } }, along).length;
    expect([count({}, SQUARE), count({ outer: mark }, SQUARE), count({ outer: null }, SQUARE)]).toEqual([
      33, 36, 32,
    ]);
    const marked = { tiles: { ...none, start: mark, end: mark } };
    expect(spans(paint('pattern', marked)).slice(-2)).toEqual([
      [0, 4],
      [96, 100],
    ]);
    // If the result is only drawn, side tiles extend slightly beneath the others.
    const [sides] = paint('pattern', marked, undefined, { drawn: true });
    expect(spans([sides])).toEqual([[3.96, 96.04]]);
  });

  it('makes no tiles without a length, and never endless ones', () => {
    const upright = art(filled(openLine([0, 0], [0, 10])));
    expect(paint('pattern', { tiles: { ...none, side: upright } })).toEqual([]);
    const thin = art(filled(rectangle(0, 0, 0.1, 5)));
    expect(paint('pattern', { tiles: { ...none, side: thin }, scale: makeBrushVariation(1) })).toHaveLength(
      4000,
    );
  });
});

describe('a bristle brush', () => {
  it('is a bundle of thin strokes that ends where the brush is lifted', () => {
    const counts = [1, 40, 100].map(density => paint('bristle', { density }).length);
    expect(counts).toEqual([7, 28, 60]);
    const [bristle] = paint('bristle', {});
    expect(bristle).toMatchObject({ fill: null, strokeCap: 'round', stroke: { color: '#ff0000' } });
    expect(bristle.stroke).toHaveProperty('opacity', expect.closeTo(0.5, 0));
  });

  it('paints over itself in pieces', () => {
    const back = { anchors: [makeAnchor(0, 0), makeAnchor(100, 0), makeAnchor(0, 1)], closed: false };
    const items = paint('bristle', { density: 1 }, back);
    expect(items.length).toBeGreaterThan(7);
    expect(items[0].strokeCap).toBe('butt');
  });
});
