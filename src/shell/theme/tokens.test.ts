/*
 * Checks that the colors of four brightness themes contrast enough with what they are drawn on.
 * The stylesheet is read as text, each theme's block is cut out, and its hex tokens are collected
 * by name. Every theme then runs through the same PAIRS, whose ratios come from luminance and
 * contrast.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { decodeSrgb } from '../../base/srgb-curve';
import { hexToRgb } from '../../engines/paint/color';

const css = readFileSync(new URL('./tokens.css', import.meta.url), 'utf8');
const themes = ['dark', 'medium-dark', 'medium-light', 'light'].map(name => {
  // The block ends at the first closing brace, so a theme block can't contain nested rules. Only
  // tokens written as six-digit hex colors are collected.
  const block = css.slice(css.indexOf(`[data-brightness="${name}"] {`)).split('}')[0];
  return {
    name,
    colors: Object.fromEntries([...block.matchAll(/--([\w-]+): (#\w{6});/g)].map(m => [m[1], m[2]])),
  };
});

function luminance(hex: string): number {
  const { r, g, b } = hexToRgb(hex);
  const [red, green, blue] = [r, g, b].map(value => decodeSrgb(value / 255));
  // The weights add up to 1, so white gives 1 and black gives 0. They apply to linear light, which
  // is why each channel is decoded first.
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: string, b: string): number {
  // Sorting puts the lighter color first, so the order of the arguments doesn't matter. White and
  // black give 1.05 / 0.05 = 21.
  const [light, dark] = [luminance(a), luminance(b)].sort((x, y) => y - x);
  return (light + 0.05) / (dark + 0.05);
}

const SURFACES = ['bg', 'surface', 'surface-raised', 'field'];
const TEXTS = ['text', 'text-muted', 'accent-line', 'danger-line'];
/** Foreground, background, and the least ratio between them. */
const PAIRS: [string, string, number][] = [
  ...TEXTS.flatMap(text => SURFACES.map((surface): [string, string, number] => [text, surface, 4.5])),
  ['accent-text', 'accent', 4.5],
  ['accent-text', 'accent-hover', 4.5],
  ['accent-text', 'danger', 4.5],
  ['tooltip-text', 'tooltip', 4.5],
  ['ruler-fg', 'ruler-bg', 4.5],
  ['artboard-label', 'pasteboard', 4.5],
  ...SURFACES.flatMap((surface): [string, string, number][] => [
    ['focus', surface, 3],
    ['border-strong', surface, 3],
  ]),
];

test.each(themes)('everything can be read and found in the theme $name', ({ colors }) => {
  // The negated comparison also catches NaN, which a plain "less than" would let pass.
  const weak = PAIRS.filter(([front, back, least]) => !(contrast(colors[front], colors[back]) >= least));
  expect(
    weak.map(([front, back]) => `${front} on ${back}: ${contrast(colors[front], colors[back]).toFixed(2)}`),
  ).toEqual([]);
});
