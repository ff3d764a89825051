import { graphCellLabel, isGraphLabelCell } from './graph-data';
import type { GraphRecord } from './graph-record';
import { decimalSignOf, isQuotedCell } from './read-numbers';

/**
 * Rewrites what a graph says in words: headings, labels, and what stands around the numbers of its axis. Each is asked for
 * by its place in the graph. Null where all of them stay.
 */
export function rewordGraph(
  live: GraphRecord,
  rewrite: (words: string, place: string) => string,
): GraphRecord | null {
  const { data = [], options } = live;
  const decimal = decimalSignOf(data, live.decimal);
  let isSame = true;
  const reword = (words: string, place: string): string => {
    const reworded = words && rewrite(words, place);
    if (reworded !== words) isSame = false;
    return reworded;
  };
  const table = data.map((row, r) =>
    row.map((cell, c) => {
      if (!isGraphLabelCell(cell, decimal)) return cell;
      const label = graphCellLabel(cell);
      const words = reword(label, `${r}/${c}`);
      if (words === label) return cell;
      // What was a label stays one: numbers would become a series of their own.
      return isQuotedCell(cell) || !isGraphLabelCell(words, decimal) ? `"${words}"` : words;
    }),
  );
  const axis = { ...options?.value };
  for (const place of ['prefix', 'suffix'] as const)
    if (axis[place]) axis[place] = reword(axis[place], place);
  if (isSame) return null;
  return { ...live, data: table, ...(options?.value && { options: { ...options, value: axis } }) };
}
