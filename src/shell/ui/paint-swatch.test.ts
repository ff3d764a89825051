/*
 * Compares the CSS text that paintToCss returns with exact strings, for a table of paints and for
 * a gradient whose opacity changes.
 */
import { expect, test } from 'vitest';
import type { Paint } from '../../core/document/paint-types';
import { paintToCss } from './paint-swatch';

/**
 * The stops are out of order, so the table also covers sorting. Their equal opacities keep extra
 * stops out of the expected text.
 */
const stops = [
  { offset: 1, color: '#000000', opacity: 0.5 },
  { offset: 0.25, color: '#ff0000', opacity: 0.5 },
];

test.each<[Paint | null, string | null]>([
  [null, null],
  [{ type: 'solid', color: '#FF8800', opacity: 0.5 }, '#FF8800'],
  [
    { type: 'linear', angle: 90, stops },
    'linear-gradient(0deg, rgba(255, 0, 0, 0.5) 25%, rgba(0, 0, 0, 0.5) 100%)',
  ],
  [
    { type: 'radial', angle: 0, stops },
    'radial-gradient(circle, rgba(255, 0, 0, 0.5) 25%, rgba(0, 0, 0, 0.5) 100%)',
  ],
  [{ type: 'pattern', id: 'dots' }, null],
  [{ type: 'solid', color: 'url(https://example.org/track)' }, '#000000'],
])('%j is shown as %s', (paint, css) => {
  expect(paintToCss(paint)).toBe(css);
});

test('between unequal opacities the colors are those of the artwork', () => {
  const fading = [
    { offset: 0, color: '#ff0000', opacity: 0 },
    { offset: 1, color: '#0000ff' },
  ];
  const css = paintToCss({ type: 'linear', angle: 0, stops: fading })!;
  expect(css).toContain(', rgba(128, 0, 128, 0.5) 50%, ');
  // Two given stops and seven inserted ones make nine percent signs, which split the text into ten
  // parts.
  expect(css.split('%')).toHaveLength(10);
});
