import { UserError } from '../../base/user-error';
import type { GraphTable, GraphType } from './graph-record';
import { type DecimalSign, decimalSignOf, isQuotedCell, parseGraphNumber } from './read-numbers';

export interface GraphSeries {
  name: string;
  /** Null for cells without a number. */
  values: (number | null)[];
  /** The x values of a scatter graph; `values` are its y values. */
  xs?: (number | null)[];
}

/** The parsed table of a graph. */
export interface GraphData {
  /** One label for each row of data. */
  categories: string[];
  series: GraphSeries[];
  headerRow: boolean;
  headerCol: boolean;
}

/** Returns the sample table of a new graph. */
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

/** All rows are padded to the longest one, so a small file with one long row could exhaust memory. */
export const MOST_CELLS = 1_000_000;

/** Removes blank rows at the end and blank columns on the right, and pads all rows to the same length. */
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

/** Returns the text of a cell without the quotes that turn a number into a label. */
export function graphCellLabel(cell: string): string {
  const text = cell.trim();
  return isQuotedCell(text) ? text.slice(1, -1) : text;
}

export function isGraphLabelCell(cell: string, decimal?: DecimalSign): boolean {
  return cell.trim() !== '' && parseGraphNumber(cell, decimal) === null;
}

/** Parses headings, labels and numbers. Scatter graphs use pairs of columns: y, then x. */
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

/** Swaps rows and columns. */
export function transposeGraphTable(rows: GraphTable): string[][] {
  const table = trimGraphTable(rows);
  return (table[0] ?? []).map((_, c) => table.map(row => row[c]));
}

/**
 * Swaps the two columns of each pair. If both columns have headings, these move too; a single heading names
 * the whole pair and stays.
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
