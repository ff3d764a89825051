import { delimitedFields, namedDelimiter } from '../../live/graph/delimited-text';
import type { GraphTable } from '../../live/graph/graph-record';

/** Converts a graph's table to the value of a variable. */
export const tableToTsv = (rows: GraphTable = []): string =>
  rows.map(row => row.map(cell => (cell ?? '').replace(/[\t\n]/g, ' ')).join('\t')).join('\n');

export const parseTsv = (text: string): string[][] => text.split(/\r?\n/).map(row => row.split('\t'));

/** Words for "false" in tables, including those of German, French, Italian and Spanish spreadsheets. */
const NO = /^(?:false|0|no|off|hidden|nein|falsch|non|faux|falso)?$/i;

/** Whether a table value means visible. "no", "0" and an empty cell mean hidden. */
export const parseVisibilityValue = (value: unknown): boolean =>
  typeof value === 'boolean' ? value : !NO.test(bareText(value));

/** Removes spaces and invisible formatting characters around a value, which tables often contain. */
export const bareText = (value: unknown): string =>
  String(value ?? '').replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '');

/** Quotes a value for CSV if necessary. */
function csvCell(value: unknown): string {
  const text = String(value ?? '');
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Returns rows as CSV text. An empty row is written as quotes, so that it isn't read as a blank line. */
export function csvText(rows: readonly (readonly unknown[])[], separator: ',' | ';' = ','): string {
  const lineOf = (row: readonly unknown[]) => {
    const cells = row.map(csvCell);
    return (cells.some(Boolean) ? cells : cells.map(() => '""')).join(separator);
  };
  // Without a byte order mark, spreadsheets assume an old code page.
  return `\uFEFF${rows.map(row => `${lineOf(row)}\r\n`).join('')}`;
}

/** Parses CSV text and skips blank rows. Rows with empty quotes are kept, since `csvText` writes them. */
export function parseCsv(given: string): string[][] {
  return delimitedFields(namedDelimiter(given).text, separatorOf(given))
    .filter(row => row.some(field => field.text.trim() || field.quoted))
    .map(row => row.map(field => field.text));
}

/**
 * Detects the separator of a table: the one that a leading line declares, or else the most frequent one in
 * the first row. Where the comma is the decimal sign, this is the semicolon.
 */
export function separatorOf(given: string): string {
  const { text, delimiter } = namedDelimiter(given);
  if (delimiter) return delimiter;
  const counts = new Map([',', ';', '\t'].map(separator => [separator, 0]));
  let inQuotes = false;
  for (const character of text.trimStart()) {
    if (character === '"') inQuotes = !inQuotes;
    else if (inQuotes) continue;
    else if (character === '\n' || character === '\r') break;
    else if (counts.has(character)) counts.set(character, counts.get(character)! + 1);
  }
  return [...counts].reduce((most, each) => (each[1] > most[1] ? each : most))[0];
}
