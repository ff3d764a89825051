/** The character before decimals. */
export type DecimalSign = '.' | ',';

const PLAIN = /^[+-]?\d+(?:\.\d+)?$/;
/** A point followed by one, two or more than three digits can't be a thousands separator. */
const CERTAIN = /^-?\d+\.(?:\d\d?|\d{4,})$/;
/** A month such as 03.2024, which tables often have beside their numbers. Its point is no decimal sign. */
const MONTH = /^\s*(?:0?[1-9]|1[0-2])\.(?:19|20)\d\d\s*$/;
const QUOTED = /^\s*"[\s\S]*"\s*$/;
/** Thousands separators: spaces of any width, and apostrophes as used in Switzerland. */
const GROUPING = /(?<=\d)[\s'’](?=\d{3}(?!\d))/g;

/** Whether a cell is enclosed in double quotes, which turn a number into a label. */
export const isQuotedCell = (cell: string): boolean => cell.trim().length > 1 && QUOTED.test(cell);

/**
 * Parses a cell as a number; returns null if it isn't one. Ignores currency and percent signs. Parentheses, a
 * true minus sign and a trailing minus make the number negative.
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

/** Returns the decimal sign of a language. */
export function decimalSignIn(language: string): DecimalSign {
  const parts = new Intl.NumberFormat(language).formatToParts(0.5);
  return parts.some(({ type, value }) => type === 'decimal' && value === ',') ? ',' : '.';
}

/**
 * Detects the decimal sign of a table. A single cell such as 1,234 is ambiguous, so the unambiguous cells
 * decide for the whole table. Returns `inDoubt` if there are none.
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
