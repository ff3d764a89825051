/** What parts whole numbers from fractions. */
export type DecimalSign = '.' | ',';

const PLAIN = /^[+-]?\d+(?:\.\d+)?$/;
/** A point before one, two or more than three digits can't part thousands. */
const CERTAIN = /^-?\d+\.(?:\d\d?|\d{4,})$/;
/** Nor does the point in a month of a year, as tables have them beside their numbers. */
const MONTH = /^\s*(?:0?[1-9]|1[0-2])\.(?:19|20)\d\d\s*$/;
const QUOTED = /^\s*"[\s\S]*"\s*$/;
/** Spaces of any width, and the apostrophes that Swiss tables have in their place, before groups of three digits. */
const GROUPING = /(?<=\d)[\s'’](?=\d{3}(?!\d))/g;

/** Whether a cell is wholly enclosed in double quotes, which make a label of a number. */
export const isQuotedCell = (cell: string): boolean => cell.trim().length > 1 && QUOTED.test(cell);

/**
 * The number that a cell says, or null. Spreadsheets copy what they show: currency and percent signs are passed over,
 * brackets, the true minus and one behind the number are read as minus.
 */
export function parseGraphNumber(cell: string | undefined, decimal: DecimalSign = '.'): number | null {
  const text = cell?.trim();
  if (!text) return null;
  if (decimal === '.' && PLAIN.test(text)) return Number(text);
  if (isQuotedCell(text) || (decimal === ',' && MONTH.test(text))) return null;
  const bare = bareNumber(text);
  const read =
    decimal === '.'
      ? bare.replace(/,(?=\d{3}\b)/g, '')
      : bare.replace(/\.(?=\d{3}(?!\d))/g, '').replace(',', '.');
  if (!read) return null;
  const number = Number(read);
  return Number.isFinite(number) ? number : null;
}

/** The sign that people of a language write before decimals. */
export function decimalSignIn(language: string): DecimalSign {
  const parts = new Intl.NumberFormat(language).formatToParts(0.5);
  return parts.some(({ type, value }) => type === 'decimal' && value === ',') ? ',' : '.';
}

/**
 * The sign that a table has before its decimals. One cell can't tell: 1,234 is a thousand here and a little more than one
 * there. The cells that leave no doubt decide for all; `inDoubt` holds where there are none.
 */
export function decimalSignOf(
  table: readonly (readonly string[])[],
  inDoubt: DecimalSign = '.',
): DecimalSign {
  let commas = 0;
  for (const row of table)
    for (const cell of row) {
      if ((!cell.includes(',') && !cell.includes('.')) || MONTH.test(cell)) continue;
      const sign = CERTAIN.test(cell) ? '.' : certainSign(bareNumber(cell.trim()));
      if (sign) commas += sign === ',' ? 1 : -1;
    }
  if (!commas) return inDoubt;
  return commas > 0 ? ',' : '.';
}

function certainSign(text: string): DecimalSign | null {
  if (!/^[+-]?\d[\d.,]*$/.test(text)) return null;
  const last = Math.max(text.lastIndexOf(','), text.lastIndexOf('.'));
  if (last < 0) return null;
  const sign = text[last] as DecimalSign;
  const other = sign === ',' ? '.' : ',';
  if (text.includes(other)) return text.indexOf(sign) === last ? sign : null;
  if (text.indexOf(sign) !== last) return other;
  const isGroup = text.length - last === 4 && !/^[+-]?0[.,]/.test(text) && last <= 4;
  return isGroup ? null : sign;
}

function bareNumber(text: string): string {
  const bare = text
    .replace(/[\p{Sc}%]/gu, '')
    .replace(/[\u2212\u2013]/g, '-')
    .trim()
    .replace(/^([+-])\s+/, '$1')
    .replace(/^(\d[^-]*)-$/, '-$1')
    .replace(GROUPING, '');
  return /^\([^()-]+\)$/.test(bare) ? `-${bare.slice(1, -1).trim()}` : bare;
}
