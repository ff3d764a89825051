import type { GraphData, GraphSeries } from './graph-data';

/**
 * Reduces the data to at most `most` rows. Each group of adjacent rows becomes two: the smallest and the
 * largest value, in their original order. The graph looks the same and draws faster. With `stacked`, all
 * series keep the values of the same rows.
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

/** Returns the rows with the smallest and the largest value, in their original order. */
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

/** Returns the sum of a stack's negative values or, if there are none, of its positive ones. */
function totalOf({ series }: GraphData, row: number): number {
  let [above, below] = [0, 0];
  for (const { values } of series) {
    const value = values[row] ?? 0;
    if (value > 0) above += value;
    else below += value;
  }
  return below || above;
}
