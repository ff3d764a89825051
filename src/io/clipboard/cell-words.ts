import { LINE_BREAK } from '../../engines/type/layout/characters';

/**
 * Matches a quoted cell, in which quotes are doubled. Reads it character by character, since an unclosed
 * quote would otherwise take exponential time.
 */
const QUOTED = /(?<![^\t\n])"((?:[^"]|"")*)"(?![^\t\n])/g;

/**
 * Returns text copied from a spreadsheet as it looks in its cells. Spreadsheets put cells with several lines
 * in quotes, and add a line feed after the last row. The HTML of the same copy tells whether it contains
 * cells.
 */
export function wordsOfCells(words: string, html: string): string {
  if (!/<table\b/i.test(html)) return words;
  return words
    .replace(/\r\n?/g, '\n')
    .replace(/\n$/, '')
    .replace(QUOTED, (whole, cell: string) =>
      cell.includes('\n') ? cell.replaceAll('""', '"').replaceAll('\n', LINE_BREAK) : whole,
    );
}
