import { delimitedFields, namedDelimiter } from '../../live/graph/delimited-text';
import type { GraphTable } from '../../live/graph/graph-record';

/** The table of a graph as the value of a variable. */
export const tableToTsv = (rows: GraphTable = []): string =>
  rows.map(row => row.map(cell => (cell ?? '').replace(/[\t\n]/g, ' ')).join('\t')).join('\n');

export const parseTsv = (text: string): string[][] => text.split(/\r?\n/).map(row => row.split('\t'));

/** What people and spreadsheets write for no, in the languages in which these say TRUE and FALSE by other words. */
const NO = /^(?:false|0|no|off|hidden|nein|falsch|non|faux|falso)?$/i;

/** Whether a value of a table shows something: "no", "0" and nothing at all hide it. */
export const parseVisibilityValue = (value: unknown): boolean =>
  typeof value === 'boolean' ? value : !NO.test(bareText(value));

/** A value without what can't be seen around it: tables bring along blanks and marks for the direction of writing. */
export const bareText = (value: unknown): string =>
  String(value ?? '').replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '');

/** A value as spreadsheets read it. */
function csvCell(value: unknown): string {
  const text = String(value ?? '');
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Rows as the text of a file. One without any text has quotes, so that it isn't taken for a blank line. */
export function csvText(rows: readonly (readonly unknown[])[], separator: ',' | ';' = ','): string {
  const lineOf = (row: readonly unknown[]) => {
    const cells = row.map(csvCell);
    return (cells.some(Boolean) ? cells : cells.map(() => '""')).join(separator);
  };
  // Without the mark in front, spreadsheets take the letters for those of an old code page.
  return `\uFEFF${rows.map(row => `${lineOf(row)}\r\n`).join('')}`;
}

/**
 * The rows of a table that a spreadsheet has saved, without those that have nothing in any cell. Quotes around nothing are
 * something: `csvText` writes them.
 */
export function parseCsv(given: string): string[][] {
  return delimitedFields(namedDelimiter(given).text, separatorOf(given))
    .filter(row => row.some(field => field.text.trim() || field.quoted))
    .map(row => row.map(field => field.text));
}

/**
 * What parts the cells of a table. Where the comma is the decimal sign, semicolons do: what the first row has most of counts,
 * unless a line before it names the sign.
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
