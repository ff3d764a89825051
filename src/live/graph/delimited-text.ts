import { UserError } from '../../base/user-error';
import { trimGraphTable } from './graph-data';
import { type DecimalSign, parseGraphNumber } from './read-numbers';

export interface DelimitedField {
  text: string;
  /** The field was quoted; `text` has no quotes. */
  quoted: boolean;
}

/** Characters that have to be quoted with at least one of the delimiters. */
const NEEDS_QUOTES = /[,;\t"\r\n]/;

/**
 * Parses delimited text into a table. If a file quotes only some fields, a quoted number is a label, such as
 * a year, and keeps its quotes in the cell.
 */
export function parseDelimitedText(given: string, delimiter?: string): string[][] {
  const { text, delimiter: named } = namedDelimiter(given);
  const rows = delimitedFields(text, delimiter ?? named ?? delimiterOf(text));
  const quotesAll = !rows.some(row => row.some(field => !field.quoted && field.text.trim()));
  const isNumber = (cell: string) => parseGraphNumber(cell) !== null || parseGraphNumber(cell, ',') !== null;
  const quoteNumericLabel = ({ text: cell, quoted }: DelimitedField) =>
    quoted && !quotesAll && !NEEDS_QUOTES.test(cell) && isNumber(cell) ? `"${cell}"` : cell;
  return trimGraphTable(rows.map(row => row.map(quoteNumericLabel)));
}

/**
 * Removes the byte-order mark and a first line like `sep=;`, and returns the delimiter that this line names.
 */
export function namedDelimiter(given: string): { text: string; delimiter?: string } {
  const text = given.replace(/^\uFEFF/, '');
  const [line, delimiter] = /^"?sep=([^\r\n])"?(?:\r\n?|\n)/i.exec(text) ?? [];
  return line ? { text: text.slice(line.length), delimiter } : { text };
}

/** Splits text into rows of fields, including blank rows. Quotes inside an unquoted field are literal. */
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

/** Returns the first line that contains a delimiter, which skips titles. */
const firstRow = (text: string): string => /^.*[\t;,].*$/m.exec(text)?.[0] ?? '';

function delimiterOf(text: string): string {
  const line = firstRow(text);
  if (line.includes('\t')) return '\t';
  return line.split(';').length > line.split(',').length ? ';' : ',';
}

/**
 * Returns the decimal sign that goes with the delimiter of a text: a comma with semicolons, a point with
 * commas. Null if the delimiter doesn't tell.
 */
export function decimalSignBeside(given: string, known?: string): DecimalSign | null {
  const { text, delimiter = delimiterOf(text) } = namedDelimiter(given);
  if ((known ?? delimiter) === ';') return ',';
  return (known ?? delimiter) === ',' && firstRow(text).includes(',') ? '.' : null;
}

/** The table formats that file choosers accept. */
export const TABLE_FILES = '.csv,.tsv,.txt,text/csv,text/tab-separated-values,text/plain';

/** First bytes of workbook files: ZIP and the older binary format. */
const WORKBOOKS = [
  [0x50, 0x4b, 3, 4],
  [0xd0, 0xcf, 0x11, 0xe0],
];

/** Decodes a table file: UTF-16 with a byte-order mark, UTF-8 or Windows-1252. */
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
