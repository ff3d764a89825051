import { expect, test } from 'vitest';
import { withSoundGraph } from './check-graph';
import { parseDelimitedText } from './delimited-text';
import { parseGraphData, swapGraphXY } from './graph-data';
import { graphLayout } from './graph-layout';
import { type GraphRecord, type GraphType, graphOptions } from './graph-record';
import { formatAxisValue, niceScale } from './graph-scale';
import { measureGraphLabel } from './measure-label';
import { decimalSignIn, decimalSignOf, parseGraphNumber } from './read-numbers';

const table = (text: string) => text.split('\n').map(row => row.split('|'));
const graph = (data: string[][], type: GraphType = 'column', options = {}): GraphRecord => ({
  kind: 'graph',
  type,
  data,
  options,
  frame: { w: 400, h: 200 },
});

test('numbers are read as spreadsheets show them', () => {
  const read = (...cells: string[]) => cells.map(cell => parseGraphNumber(cell));
  expect(
    read('1,234,567', '0x10', ' 3 ', '-1.5e2', '$1,200', '€ 5', '12%', '(1,234)', '1\u202f234', '−5'),
  ).toEqual([1234567, 16, 3, -150, 1200, 5, 12, -1234, 1234, -5]);
  expect(read('', '1,5', '1,2345', '"4"', 'Infinity', '$', '%', 'Q1', '-')).toEqual(Array(9).fill(null));
  expect(['12,5', '1.234,56', '1.234', '-0,5 €'].map(cell => parseGraphNumber(cell, ','))).toEqual([
    12.5, 1234.56, 1234, -0.5,
  ]);
  const signs = [
    [['1,234', '950']],
    [['1.234', '12,5']],
    [['1,234.5']],
    [['1.234.567']],
    [['0,125']],
    [['1.234']],
    [['03.2024', '12,5']],
  ];
  expect(signs.map(each => decimalSignOf(each))).toEqual(['.', ',', '.', ',', ',', '.', ',']);
});

test('cells that may be thousands or fractions mean what the graph keeps, and axes are written the same way', () => {
  const inhabitants = graph(table('|People\nTown|56.324\nVillage|987'));
  const shares = graph(table('|Share\nTown|0,5\nVillage|1,125'));
  const topOf = (record: GraphRecord) => graphLayout(record).scale?.max;
  const labels = (record: GraphRecord) => graphLayout(record).texts.map(({ text }) => text);
  expect([topOf(inhabitants), topOf({ ...inhabitants, decimal: ',' })]).toEqual([1000, 60_000]);
  expect(labels({ ...shares, decimal: '.' })).toContain('0,25');
  // As they were drawn before anything was decided.
  expect(labels(shares)).toContain('0.25');
  expect([decimalSignIn('de-DE'), decimalSignIn('en-GB'), decimalSignIn('de-CH')]).toEqual([',', '.', '.']);
});

test('months in tables with decimal commas are no numbers, and a minus may stand behind one', () => {
  const read = (...cells: string[]) => cells.map(cell => parseGraphNumber(cell, ','));
  expect(read('1.234,5-', '\u20132', '5-7', '-', '\u2013', '01.2025', '12.5')).toEqual([
    -1234.5,
    -2,
    null,
    null,
    null,
    null,
    12.5,
  ]);
});

test('a small file can not ask for more cells than fit into memory', () => {
  const text = `${','.repeat(2000)}x\n${'a\n'.repeat(2000)}`;
  expect(() => parseDelimitedText(text)).toThrow('This table is too large for a graph.');
  const data = [Array(2000).fill('x'), ...Array(2000).fill(['a'])];
  expect(withSoundGraph({ live: { kind: 'graph', data } })).toEqual({ live: { kind: 'graph', data: [] } });
});

test('a table tells its headings by itself', () => {
  expect(parseGraphData(table('Year|Sales\n2020|5'))).toMatchObject({
    headerRow: true,
    headerCol: false,
    series: [{ name: 'Year' }, { name: 'Sales' }],
  });
  expect(parseGraphData(table('Year|Sales\n"2020"|5\n"2021"|x\n |'))).toEqual({
    headerRow: true,
    headerCol: true,
    categories: ['2020', '2021'],
    series: [{ name: 'Sales', values: [5, null] }],
  });
  const scatter = parseGraphData(table('A||B\n2|1|5\n3|2|6'), 'scatter');
  expect(scatter.series).toEqual([
    { name: 'A', values: [2, 3], xs: [1, 2] },
    { name: 'B', values: [5, 6], xs: [null, null] },
  ]);
  expect(swapGraphXY(table('km|Height|B|\n1|2|3|4'))).toEqual(table('Height|km|B|\n2|1|4|3'));
});

test('quotes in a file make labels only of numbers that needed none', () => {
  expect(parseDelimitedText('\uFEFFa,"2020"\r\nQ2,"1,234"\n"x ""y""\nz",3\n')).toEqual([
    ['a', '"2020"'],
    ['Q2', '1,234'],
    ['x "y"\nz', '3'],
  ]);
  expect(parseDelimitedText('"a";"b"\n"1,5";"2"')).toEqual(table('a|b\n1,5|2'));
});

test('scales are round and never empty, and their numbers differ', () => {
  expect(niceScale(3, 6)).toEqual({ min: 0, max: 6, step: 2, divisions: 3 });
  expect(niceScale(0.3, 0.9, 5, false)).toEqual({ min: 0.2, max: 1, step: 0.2, divisions: 4 });
  expect(niceScale(-3, 12)).toEqual({ min: -5, max: 15, step: 5, divisions: 4 });
  expect(niceScale(7, 7, 5, false)).toEqual({ min: 3, max: 7, step: 1, divisions: 4 });
  expect(niceScale(0, 4e-13)).toEqual({ min: 0, max: 4e-13, step: 1e-13, divisions: 4 });
  const { step } = niceScale(0, 0.02);
  expect([1, 2, 3, 4].map(k => formatAxisValue(k * step, step))).toEqual(['0.005', '0.01', '0.015', '0.02']);
  expect([0.125, -0.001, 1000, -33.3333].map(value => formatAxisValue(value))).toEqual([
    '0.13',
    '0',
    '1000',
    '-33.33',
  ]);
});

test('bars stand beside each other, on each other, and within a scale that was entered', () => {
  const data = table('|A|B\nQ1|3|-2\nQ2|6|');
  const { bars, scale, keys } = graphLayout(graph(data));
  expect(scale).toEqual({ min: -2, max: 6, step: 2, divisions: 4 });
  expect(bars.map(({ series, category, value }) => [series, category, value])).toEqual([
    [0, 1, 6],
    [1, 0, -2],
    [0, 0, 3],
  ]);
  expect(bars[0].rect).toEqual({ x: 224, y: 0, w: 72, h: 150 });
  expect(keys).toHaveLength(2);
  const stacked = graphLayout(graph(data, 'stacked-bar', { value: { manual: true, min: 0, max: 4 } }));
  expect(stacked.bars.map(({ rect }) => rect.w)).toEqual([400, 0, 300]);
});

test('every type lays out any table', () => {
  const tables = ['', '5', '|A\nQ1|0', '|A|B\nQ1|-3|x\nQ2||', '|A\nQ1|1e-12\nQ2|3e-12'].map(table);
  for (const type of ['column', 'stacked-bar', 'line', 'area', 'scatter', 'pie', 'radar'] as const)
    for (const data of tables) {
      const layout = graphLayout(graph(data, type, { filledLines: true }));
      const anchors = [...layout.marks, ...layout.lines].flatMap(each => each.anchors);
      expect(anchors.flatMap(Object.values).every(Number.isFinite), `${type} ${data}`).toBe(true);
    }
});

test('numbers from files that nobody could draw are limited, and crowded labels left out', () => {
  expect(graphOptions({ fontSize: 1e9, value: { divisions: 1e9, tickCount: -3 } })).toMatchObject({
    fontSize: 1000,
    value: { divisions: 100, tickCount: 1 },
  });
  const rows = Array.from({ length: 1000 }, (_, i) => [`Day ${i}`, `${i % 7}`]);
  const { texts, lines } = graphLayout(graph([['', 'A'], ...rows]));
  const labels = texts.filter(({ role }) => role === 'category');
  expect(labels.length).toBeGreaterThan(8);
  expect(labels.length).toBeLessThan(20);
  expect(lines.length).toBeLessThan(450);
});

test('rows that stand too close to be told apart are drawn together, with the same ends', () => {
  const values = Array.from({ length: 5000 }, (_, i) => (i === 1234 ? 99 : i === 4321 ? -40 : i % 10));
  const data = [['', 'A', 'B'], ...values.map((value, i) => [i % 1000 ? '' : `${i} m`, `${value}`, '1'])];
  for (const type of ['column', 'stacked-bar', 'line', 'area'] as const) {
    const { marks, scale, texts } = graphLayout(graph(data, type));
    expect([scale?.min, scale?.max], type).toEqual([-50, 100]);
    expect(marks.length, type).toBeLessThan(2000);
    const labels = texts.filter(({ role }) => role === 'category').map(({ text }) => text);
    expect(labels, type).toEqual(['0 m', '1000 m', '2000 m', '3000 m', '4000 m']);
  }
});

test('the legend stands beside the numbers of an axis on the right, however long they are', () => {
  const data = [
    ['', 'Homes'],
    ['May', '1250000'],
  ];
  const { texts, legend } = graphLayout(graph(data, 'column', { valueAxis: 'right', fontSize: 10 }));
  const numbers = texts.filter(({ role }) => role === 'value');
  const ends = numbers.map(({ text, x }) => x + measureGraphLabel(text, 10));
  expect(legend[0].rect.x).toBeGreaterThan(Math.max(...ends));
});
