import { UserError } from '../../base/user-error';
import { trimGraphTable } from './graph-data';
import { type DecimalSign, parseGraphNumber } from './read-numbers';

export interface DelimitedField {
  text: string;
  /** It stood in quotes, which are gone. */
  quoted: boolean;
}

/** What has to stand in quotes in one table or another. */
const NEEDS_QUOTES = /[,;\t"\r\n]/;

/**
 * The table that a text with delimiters holds. Where a file quotes only some fields, quotes around a number that needed
 * none say that it is a label, such as a year; the quotes then stay in the cell.
 */
export function parseDelimitedText(given: string, delimiter?: string): string[][] {
  const { text, delimiter: named } = namedDelimiter(given);
  const rows = delimitedFields(text, delimiter ?? named ?? delimiterOf(text));
  const quotesAll = !rows.some(row => row.some(field => !field.quoted && field.text.trim()));
  const isNumber = (cell: string) => parseGraphNumber(cell) !== null || parseGraphNumber(cell, ',') !== null;
  const cellOf = ({ text: cell, quoted }: DelimitedField) =>
    quoted && !quotesAll && !NEEDS_QUOTES.test(cell) && isNumber(cell) ? `"${cell}"` : cell;
  return trimGraphTable(rows.map(row => row.map(cellOf)));
}

/** The text of a table without its byte-order mark, and what parts its cells if a first line like `sep=;` says so. */
export function namedDelimiter(given: string): { text: string; delimiter?: string } {
  const text = given.replace(/^\uFEFF/, '');
  const [line, delimiter] = /^"?sep=([^\r\n])"?(?:\r\n?|\n)/i.exec(text) ?? [];
  return line ? { text: text.slice(line.length), delimiter } : { text };
}

/** The cells of all lines, blank ones included. A quote within a cell is a letter like others, as of inches. */
export function delimitedFields(text: string, delimiter: string): DelimitedField[][] {
  const rows: DelimitedField[][] = [];
  let row: DelimitedField[] = [];
  let field: DelimitedField = { text: '', quoted: false };
  let inQuotes = false;
  const endField = () => {
    row.push(field);
    field = { text: '', quoted: false };
  };
  const endRow = () => {
    endField();
    rows.push(row);
    row = [];
  };
  for (let i = 0; i < text.length; i++) {
    const character = text[i];
    if (inQuotes) {
      if (character !== '"') field.text += character;
      else if (text[i + 1] === '"') {
        field.text += '"';
        i++;
      } else inQuotes = false;
    } else if (character === '"' && !field.text) inQuotes = field.quoted = true;
    else if (character === delimiter) endField();
    else if (character === '\n' || character === '\r') {
      if (character === '\r' && text[i + 1] === '\n') i++;
      endRow();
    } else field.text += character;
  }
  if (field.text || row.length || field.quoted) endRow();
  return rows;
}

/** The first line that is more than a title. */
const firstRow = (text: string): string => /^.*[\t;,].*$/m.exec(text)?.[0] ?? '';

function delimiterOf(text: string): string {
  const line = firstRow(text);
  if (line.includes('\t')) return '\t';
  return line.split(';').length > line.split(',').length ? ';' : ',';
}

/**
 * The sign before decimals that goes with what parts the cells of a text: semicolons do where the comma is that sign. Null
 * where neither parts them.
 */
export function decimalSignBeside(given: string, known?: string): DecimalSign | null {
  const { text, delimiter = delimiterOf(text) } = namedDelimiter(given);
  if ((known ?? delimiter) === ';') return ',';
  return (known ?? delimiter) === ',' && firstRow(text).includes(',') ? '.' : null;
}

/** What spreadsheets save tables as, for file choosers. */
export const TABLE_FILES = '.csv,.tsv,.txt,text/csv,text/tab-separated-values,text/plain';

/** How files begin that hold a whole workbook, as that of a ZIP and that of older programs. */
const WORKBOOKS = [
  [0x50, 0x4b, 3, 4],
  [0xd0, 0xcf, 0x11, 0xe0],
];

/** The text of a file. Spreadsheets write UTF-16 with a mark in front, UTF-8, or the old code page of Windows. */
export function decodeTableText(bytes: Uint8Array): string {
  if (WORKBOOKS.some(start => start.every((byte, i) => bytes[i] === byte)))
    throw new UserError('This file is a workbook. Save its table as CSV in the spreadsheet program first.');
  const [a, b] = bytes;
  if (a === 0xff && b === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (a === 0xfe && b === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
