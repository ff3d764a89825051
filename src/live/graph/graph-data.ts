import { UserError } from '../../base/user-error';
import type { GraphTable, GraphType } from './graph-record';
import { type DecimalSign, decimalSignOf, isQuotedCell, parseGraphNumber } from './read-numbers';

export interface GraphSeries {
  name: string;
  /** Null where a cell holds no number. */
  values: (number | null)[];
  /** Of scatter graphs, how far to the right the values stand. */
  xs?: (number | null)[];
}

/** What a table says. */
export interface GraphData {
  /** A label for each row of data. */
  categories: string[];
  series: GraphSeries[];
  headerRow: boolean;
  headerCol: boolean;
}

/** The tables that new graphs begin with. */
export function sampleGraphData(type: GraphType): string[][] {
  if (type === 'pie')
    return [
      ['', 'North', 'South', 'East', 'West'],
      ['', '4', '3', '2', '1.5'],
    ];
  if (type === 'scatter')
    return [
      ['Series 1', ''],
      ['2', '1'],
      ['3.5', '2'],
      ['3', '3'],
      ['5', '4'],
    ];
  return [
    ['', 'Series 1', 'Series 2'],
    ['Q1', '3', '2'],
    ['Q2', '5', '4'],
    ['Q3', '4', '6'],
    ['Q4', '6', '5'],
  ];
}

/** One long row has all others filled up to its length: a small file could take all memory. */
export const MOST_CELLS = 1_000_000;

/** The table without blank rows at its end and blank columns on its right, all rows equally long. */
export function trimGraphTable(rows: GraphTable): string[][] {
  let height = 0;
  let width = 0;
  rows.forEach((row, r) => {
    for (let c = row.length - 1; c >= 0; c--) {
      if (!row[c]?.trim()) continue;
      height = r + 1;
      width = Math.max(width, c + 1);
      break;
    }
  });
  if (width * height > MOST_CELLS) throw new UserError('This table is too large for a graph.');
  const full = (row: readonly string[]) => Array.from({ length: width }, (_, c) => row[c] ?? '');
  return rows.slice(0, height).map(row => (row.length === width ? row.slice() : full(row)));
}

/** What a label says, without the quotes that make one of a number. */
export function graphCellLabel(cell: string): string {
  const text = cell.trim();
  return isQuotedCell(text) ? text.slice(1, -1) : text;
}

export function isGraphLabelCell(cell: string, decimal?: DecimalSign): boolean {
  return cell.trim() !== '' && parseGraphNumber(cell, decimal) === null;
}

/** Reads headings, labels and numbers of a table. A scatter graph takes its columns in pairs of y and x. */
export function parseGraphData(
  rows: GraphTable,
  type: GraphType = 'column',
  decimal: DecimalSign = decimalSignOf(rows),
): GraphData {
  const table = trimGraphTable(rows);
  if (!table.length) return { categories: [], series: [], headerRow: false, headerCol: false };
  const { headerRow, headerCol } = headersOf(table, type, decimal);
  const data = headerRow ? table.slice(1) : table;
  const first = headerCol ? 1 : 0;
  const [heading] = table;
  const numbers = (column: number) => data.map(row => parseGraphNumber(row[column], decimal));
  const nameOf = (column: number) => (headerRow ? graphCellLabel(heading[column]) : '');
  const series: GraphSeries[] = [];
  const step = type === 'scatter' ? 2 : 1;
  for (let c = first; c < heading.length; c += step)
    series.push({
      name: nameOf(c),
      values: numbers(c),
      ...(type === 'scatter' && { xs: numbers(c + 1) }),
    });
  const categories = type === 'scatter' ? [] : data.map(row => (headerCol ? graphCellLabel(row[0]) : ''));
  return { categories, series, headerRow, headerCol };
}

function headersOf(
  table: string[][],
  type: GraphType,
  decimal: DecimalSign,
): Pick<GraphData, 'headerRow' | 'headerCol'> {
  const [[corner, ...headings]] = table;
  const isLabel = (cell: string) => isGraphLabelCell(cell, decimal);
  if (type === 'scatter') return { headerRow: table[0].some(isLabel), headerCol: false };
  if (!corner.trim()) return { headerRow: headings.some(cell => cell.trim()), headerCol: true };
  const headerRow = headings.some(isLabel);
  return { headerRow, headerCol: (headerRow ? table.slice(1) : table).some(row => isLabel(row[0])) };
}

/** The table with rows and columns exchanged. */
export function transposeGraphTable(rows: GraphTable): string[][] {
  const table = trimGraphTable(rows);
  return (table[0] ?? []).map((_, c) => table.map(row => row[c]));
}

/**
 * The table with the two cells of each pair of columns exchanged. Where each column has its own heading it goes along,
 * since the first one names the values; a single heading names the pair and stays.
 */
export function swapGraphXY(rows: GraphTable): string[][] {
  const table = trimGraphTable(rows);
  const decimal = decimalSignOf(table);
  const isHeading = table[0]?.some(cell => isGraphLabelCell(cell, decimal));
  return table.map((row, r) =>
    row.map((cell, c) => {
      const other = row[c % 2 ? c - 1 : c + 1] ?? cell;
      return isHeading && r === 0 && !(cell.trim() && other.trim()) ? cell : other;
    }),
  );
}
