import { LINE_BREAK } from '../../engines/type/layout/characters';

/** A cell in quotes, within which each quote is doubled. Letter by letter, since a quote that never ends would take forever. */
const QUOTED = /(?<![^\t\n])"((?:[^"]|"")*)"(?![^\t\n])/g;

/**
 * Words as they stand in the cells that they were copied from: spreadsheets put those of several lines in quotes, and end the last
 * row with a line feed, which nobody has typed. Whether there were cells tells the HTML that comes along.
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
