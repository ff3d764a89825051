import { describe, expect, it } from 'vitest';
import { applyMatrix } from '../../core/geometry/matrix';
import { parsePsNumber } from '../../io/postscript/scanner';
import { arcToCubics } from './arc-to-cubics';
import { parseNumberList, parseOpacity, svgLength } from './lengths';
import { holdsOnScreen } from './media-queries';
import { NumberFormat } from './number-format';
import { decodeSvg } from './parse-svg';
import { parsePathData } from './path-data';
import { parseDeclarations, parseStyleSheet, selectorSpecificity } from './style-sheets';
import { parseTransformList } from './transform-list';
import { viewBoxTransform } from './view-box';
import { writePathData } from './write-path-data';

/** Path data in its plain form: what was understood of a text. */
const read = (data: string) => writePathData(parsePathData(data), { precision: 2 });

describe('path data', () => {
  it.each([
    ['further pairs of a move are lines', 'M10 10 20 20 30 10', 'M 10 10 L 20 20 L 30 10'],
    ['an incomplete group draws nothing', 'M0 0 L10', ''],
    ['a number too much is ignored', 'M0 0 L10 10 5', 'M 0 0 L 10 10'],
    ['a move by itself is nothing', 'M10 10', ''],
    ['a closed one stays', 'M10 10 Z', 'M 10 10 Z'],
    ['the end on the start becomes one anchor', 'M0 0 L10 0 L0 0 Z', 'M 0 0 H 10 Z'],
    ['a single curve stays one', 'M0 0C9-9 9 9 0 0z', 'M 0 0 C 9 -9 9 9 0 0 Z'],
    ['a mistake ends it', 'M0 0 L10 0 X 20 20', 'M 0 0 H 10'],
    ['drawing goes on from the start of what was closed', 'M5 5h5v5zl-5 0', 'M 5 5 H 10 V 10 Z M 5 5 H 0'],
    ['relative commands of all kinds', 'm1 1l1 1h2v3-1z', 'M 1 1 L 2 2 H 4 V 5 V 4 Z'],
    [
      's mirrors only what a cubic left',
      'M0 0Q10 0 10 10S20 30 20 20',
      'M 0 0 C 6.67 0 10 3.33 10 10 C 10 10 20 30 20 20',
    ],
    ['s after c', 'M0 0C0 10 10 10 10 0S20-10 20 0', 'M 0 0 C 0 10 10 10 10 0 C 10 -10 20 -10 20 0'],
    ['t after t', 'M0 0Q3 3 6 0T12 0', 'M 0 0 C 2 2 4 2 6 0 C 8 -2 10 -2 12 0'],
    ['t after c starts straight', 'M0 0C0 3 3 3 3 0T9 0', 'M 0 0 C 0 3 3 3 3 0 C 3 0 5 0 9 0'],
    ['numbers need no spaces', 'M.5.5L-1-1e1.5', 'M 0.5 0.5 L -1 -10'],
  ])('%s', (_, data, understood) => expect(read(data)).toBe(understood));

  it('reads the flags of an arc without spaces', () => {
    const [{ anchors }] = parsePathData('M0 0a5 5 0 1010 10');
    expect(anchors.at(-1)).toMatchObject({ x: 10, y: 10 });
    expect(parsePathData('M0 0a5 5 0 2 0 10 10')).toEqual([]);
  });

  it.each([
    ['a square', 'M0 0H10V10H0Z', 'M 0 0 H 10 V 10 H 0 Z', 'M0 0H10V10H0z'],
    [
      'the shorter of two forms',
      'M100 100L101 102L110.5.5',
      'M 100 100 L 101 102 L 110.5 0.5',
      'M100 100l1 2L110.5.5',
    ],
    [
      'curves, and a second outline',
      'M0 0C0 5 5 10 10 10ZM20 20L25 24L30 20',
      'M 0 0 C 0 5 5 10 10 10 Z M 20 20 L 25 24 L 30 20',
      'M0 0C0 5 5 10 10 10zM20 20l5 4 5-4',
    ],
    ['points that print alike', 'M0 0L10 .0001L10 10', 'M 0 0 H 10 V 10', 'M0 0H10V10'],
    ['no length at all', 'M1 1L1 1', 'M 1 1 L 1 1', 'M1 1 1 1'],
  ])('writes %s', (_, data, plain, small) => {
    const subpaths = parsePathData(data);
    expect(writePathData(subpaths)).toBe(plain);
    expect(writePathData(subpaths, { minify: true })).toBe(small);
  });

  it('means the same however short it is written, and from any origin', () => {
    const wild =
      'M3.25-8.5c1.25 2 3-.125 4.5.5s-2 8.25.125.25l-.5.5h3v-9zm2.5 2.5q8 1-1.5 4t.75 3m1 1a4 2 30 014 3z';
    const subpaths = parsePathData(wild);
    const plain = writePathData(subpaths);
    const small = writePathData(subpaths, { minify: true });
    expect(small.length).toBeLessThan(plain.length * 0.8);
    expect(writePathData(parsePathData(small))).toBe(plain);
    const moved = writePathData(subpaths, { origin: { x: 3.25, y: -8.5 } });
    expect(moved).toMatch(/^M 0 0 C 1.25 2 3 -0.125 4.5 0.5 /);
  });
});

it('draws arcs on their ellipse, and the right one of four', () => {
  const turn = (30 * Math.PI) / 180;
  for (const [large, sweep] of [
    [0, 0],
    [0, 1],
    [1, 0],
    [1, 1],
  ].map(flags => flags.map(Boolean))) {
    const pieces = arcToCubics(10, 20, 50, 25, 30, large, sweep, 60, 30);
    expect(pieces.at(-1)!.slice(4)).toEqual([60, 30]);
    // The center lies as far from every end, measured in the space of the ellipse.
    const unit = ([x, y]: number[]) => [
      (Math.cos(turn) * x + Math.sin(turn) * y) / 50,
      (Math.cos(turn) * y - Math.sin(turn) * x) / 25,
    ];
    const points = [[10, 20], ...pieces.map(piece => piece.slice(4))].map(unit);
    const [a, b] = [points[0], points.at(-1)!];
    const [mx, my] = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
    const half = Math.hypot(b[0] - a[0], b[1] - a[1]) / 2;
    const away = (Math.sqrt(1 - half * half) / half) * (large === sweep ? -1 : 1);
    const [cx, cy] = [mx + (away * (a[1] - b[1])) / 2, my - (away * (a[0] - b[0])) / 2];
    for (const [x, y] of points) expect(Math.hypot(x - cx, y - cy)).toBeCloseTo(1, 9);
    expect(pieces.length > 2).toBe(large);
  }
  expect(arcToCubics(0, 0, 0, 5, 0, false, false, 3, 4)).toEqual([[0, 0, 3, 4, 3, 4]]);
  expect(arcToCubics(1, 1, 5, 5, 0, true, true, 1, 1)).toEqual([]);
  const tooSmall = arcToCubics(0, 0, 1, 1, 0, false, true, 10, 0);
  expect(tooSmall[0][4]).toBeCloseTo(5, 9);
  expect(tooSmall[0][5]).toBeCloseTo(-5, 9);
});

it('writes numbers without anything needless', () => {
  const cases: [number, number, string, string][] = [
    [-0.004, 2, '0', '0'],
    [2.5, 2, '2.5', '2.5'],
    [3, 2, '3', '3'],
    [0.25, 2, '0.25', '.25'],
    [-0.5, 3, '-0.5', '-.5'],
    [-12.0405, 3, '-12.04', '-12.04'],
    [0.00000012, 8, '0.00000012', '.00000012'],
    [1.5, 0, '2', '2'],
    [-1.5, 0, '-1', '-1'],
    [120, 9, '120', '120'],
    [Number.NaN, 3, '0', '0'],
  ];
  for (const [value, precision, plain, small] of cases) {
    expect(new NumberFormat(precision).format(value)).toBe(plain);
    expect(new NumberFormat(precision, true).format(value)).toBe(small);
  }
});

it('reads transform lists', () => {
  const to = (text: string, x = 0, y = 0) => {
    const point = applyMatrix(parseTransformList(text), x, y);
    return [point.x, point.y].map(value => Math.round(value * 1000) / 1000 + 0);
  };
  expect(to('rotate(90)translate(10)')).toEqual([0, 10]);
  expect(to('rotate(0.25turn) translate(1in, 0)')).toEqual([0, 96]);
  expect(to('translate(10 20')).toEqual([0, 0]);
  expect(to('translate(5) scale(1e999)')).toEqual([0, 0]);
  expect(to('translate(5) scale(abc), SCALEX(2)', 1, 1)).toEqual([7, 1]);
  expect(to('rotate(180 5 5)', 1, 1)).toEqual([9, 9]);
  expect(to('skewX(45)', 0, 10)).toEqual([10, 10]);
  expect(to('matrix(1 0 0 1 3,4) rotate3d(0 0 -1 90deg)', 1, 0)).toEqual([3, 3]);
});

it('reads lengths, numbers and opacities', () => {
  const length = (text: string) => svgLength(text, { ref: 50, fontSize: 12, fallback: -1 });
  expect(['1e2%', '2em', '1ex', '12 px', '12abc', '1in', '-.5', '', '1 2'].map(length)).toEqual([
    50, 24, 6, 12, -1, 96, -0.5, -1, -1,
  ]);
  expect(['calc(50% - 1em + 2px)', 'calc(5px * x)'].map(length)).toEqual([15, -1]);
  expect(svgLength(null, { fallback: 7 })).toBe(7);
  const before = performance.now();
  expect([`${'1'.repeat(60_000)}x`, `1${' '.repeat(60_000)}x`].map(length)).toEqual([-1, -1]);
  expect(parsePsNumber(`${'1'.repeat(60_000)}x`)).toBe(null);
  expect(performance.now() - before).toBeLessThan(1000);
  expect(parseNumberList('1,2-3.5.5 x 1e2 1e999')).toEqual([1, 2, -3.5, 0.5, 100]);
  expect(['50%', '2', '-1', 'x', ''].map(text => parseOpacity(text, 0.3))).toEqual([0.5, 1, 0, 0.3, 0.3]);
});

it('reads style sheets', () => {
  const css = `@import url("a;b.css"); rect, a:is(b, c) { fill : red !important ; fill: blue; x } #a #b {}
    @font-face { font-family: x } @media screen, print { g > rect { stroke: url("a;b}") } }
    @media (prefers-color-scheme: dark) { g { fill: white } } <!-- /* { */ .open { r: 1`;
  const rules = parseStyleSheet(css);
  expect(rules.map(({ selector, order }) => [selector, order])).toEqual([
    ['rect', 0],
    ['a:is(b, c)', 1],
    ['g > rect', 2],
    ['.open', 3],
  ]);
  expect(rules[0].decls).toEqual(new Map([['fill', { value: 'blue', important: false }]]));
  const style = parseDeclarations(
    `/* fill: red; */ Fill: url(data:a;b) ! IMPORTANT; font: "a;\\";b" ; :x; y:`,
  );
  expect([...style]).toEqual([
    ['fill', { value: 'url(data:a;b)', important: true }],
    ['font', { value: '"a;\\";b"', important: false }],
  ]);
  const specificity = ['.a.b', '#x rect', 'svg > g:first-child', 'text::first-line [a="#b .c"]', '*'];
  expect(specificity.map(selectorSpecificity)).toEqual([200, 10_001, 102, 101, 0]);
});

it('reads what style sheets say for a common screen', () => {
  const queries: [string, boolean][] = [
    ['', true],
    ['print', false],
    ['not print', true],
    ['print, screen', true],
    ['(prefers-color-scheme: dark)', false],
    ['(prefers-color-scheme: light)', true],
    ['screen and (max-width: 30em)', false],
    ['(max-width: 5000px)', true],
    ['not all and (max-width: 600px)', true],
    ['(min-width: 600px) and (max-width: 900px)', false],
    ['(400px <= width <= 2000px)', true],
    ['(width < 600px)', false],
    ['(600px > width)', false],
    ['(min-resolution: 2dppx)', true],
  ];
  expect(queries.filter(([query, isMet]) => holdsOnScreen(query) !== isMet)).toEqual([]);
});

it('fits view boxes', () => {
  const fitted = (aspect?: string) => viewBoxTransform([0, 0, 100, 50], 0, 0, 50, 50, aspect);
  expect(fitted('xMaxYMid meet')).toEqual([0.5, 0, 0, 0.5, 0, 12.5]);
  expect(fitted('defer none')).toEqual([0.5, 0, 0, 1, 0, 0]);
  expect(fitted('xMidYMin slice')).toEqual([1, 0, 0, 1, -25, 0]);
  expect(fitted()).toEqual(fitted('xMidYMid'));
});

it('reads files in the encoding that they name', () => {
  const file = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><svg/>`;
  const bytes = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0));
  expect(decodeSvg(bytes(`${file('windows-1251')}\xcf`))).toMatch(/П$/);
  expect(decodeSvg(bytes(`${file('unheard-of')}\xc3\xa9`))).toMatch(/é$/);
  expect(decodeSvg(bytes('\xff\xfe<\0s\0'))).toBe('<s');
});
