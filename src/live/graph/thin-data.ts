import type { GraphData, GraphSeries } from './graph-data';

/**
 * At most so many rows: those that would stand closer together than anybody could tell apart are drawn as two, with the
 * smallest and the largest of their values in the order in which they came. Lines and bars then cover what they covered
 * before, and ten thousand rows are drawn as quickly as a thousand. `stacked` values stay with those of their row.
 */
export function thinned(data: GraphData, most: number, stacked: boolean): GraphData {
  const count = data.categories.length;
  const groups = Math.max(1, Math.floor(most / 2));
  if (count <= 2 * groups) return data;
  const start = (group: number) => Math.floor((group * count) / groups);
  const categories: string[] = [];
  const series = data.series.map(({ name }): GraphSeries => ({ name, values: [] }));
  for (let group = 0; group < groups; group++) {
    const [from, to] = [start(group), start(group + 1)];
    const middle = (from + to) >> 1;
    categories.push(labelAmong(data, from, middle), labelAmong(data, middle, to));
    const rows = stacked ? extremeRows(from, to, row => totalOf(data, row)) : null;
    data.series.forEach(({ values }, s) => {
      const [first, second] = rows ?? extremeRows(from, to, row => values[row]);
      series[s].values.push(values[first], values[second]);
    });
  }
  return { ...data, categories, series };
}

function labelAmong({ categories }: GraphData, from: number, to: number): string {
  for (let row = from; row < to; row++) if (categories[row]) return categories[row];
  return '';
}

/** The rows with the smallest and the largest value, the earlier one first. */
function extremeRows(from: number, to: number, valueAt: (row: number) => number | null): [number, number] {
  let [low, high] = [from, from];
  let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let row = from; row < to; row++) {
    const value = valueAt(row);
    if (value === null) continue;
    if (value < least) [least, low] = [value, row];
    if (value > most) [most, high] = [value, row];
  }
  return low < high ? [low, high] : [high, low];
}

/** How far a stack reaches: below zero where any of it does. */
function totalOf({ series }: GraphData, row: number): number {
  let [above, below] = [0, 0];
  for (const { values } of series) {
    const value = values[row] ?? 0;
    if (value > 0) above += value;
    else below += value;
  }
  return below || above;
}
