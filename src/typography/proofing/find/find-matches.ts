import type { TextRange } from '../../../type/editing/type-session';

/** Special characters and their codes in the Find and Replace fields, in menu order. */
export const FIND_SPECIAL_CODES: readonly { code: string; character: string; label: string }[] = [
  { code: '^t', character: '\t', label: 'Tab' },
  { code: '^p', character: '\n', label: 'Paragraph Return' },
  { code: '^n', character: '\u2028', label: 'Forced Line Break' },
  { code: '^8', character: '\u2022', label: 'Bullet' },
  { code: '^e', character: '\u2026', label: 'Ellipsis' },
  { code: '^_', character: '\u2014', label: 'Em Dash' },
  { code: '^=', character: '\u2013', label: 'En Dash' },
  { code: '^-', character: '\u00ad', label: 'Discretionary Hyphen' },
  { code: '^{', character: '\u201c', label: 'Double Left Quotation Mark' },
  { code: '^}', character: '\u201d', label: 'Double Right Quotation Mark' },
  { code: '^[', character: '\u2018', label: 'Single Left Quotation Mark' },
  { code: '^]', character: '\u2019', label: 'Single Right Quotation Mark' },
  { code: '^2', character: '\u00a9', label: 'Copyright Symbol' },
  { code: '^r', character: '\u00ae', label: 'Registered Trademark Symbol' },
  { code: '^d', character: '\u2122', label: 'Trademark Symbol' },
  { code: '^6', character: '\u00a7', label: 'Section Symbol' },
  { code: '^7', character: '\u00b6', label: 'Paragraph Symbol' },
  { code: '^m', character: '\u2003', label: 'Em Space' },
  { code: '^>', character: '\u2002', label: 'En Space' },
  { code: '^<', character: '\u2009', label: 'Thin Space' },
  { code: '^|', character: '\u200a', label: 'Hair Space' },
  { code: '^s', character: '\u00a0', label: 'Nonbreaking Space' },
  { code: '^^', character: '^', label: 'Caret' },
];

const BY_CODE = new Map(FIND_SPECIAL_CODES.map(({ code, character }) => [code, character]));

/** Replaces the codes in a search text with characters. */
export function expandCaretCodes(text: string): string {
  return text.replace(/\^./gu, code => BY_CODE.get(code) ?? code);
}

/** Replaces characters that a text field can't hold, such as line breaks, with codes. */
export function withCaretCodes(text: string): string {
  return text.replace(
    /[\t\n\u2028^]/g,
    found => FIND_SPECIAL_CODES.find(each => each.character === found)!.code,
  );
}

export interface MatchOptions {
  matchCase: boolean;
  wholeWord: boolean;
}

/** Returns all non-overlapping occurrences of a literal text. */
export function findMatches(
  text: string,
  wanted: string,
  { matchCase, wholeWord }: MatchOptions,
): TextRange[] {
  if (!wanted) return [];
  const literal = wanted.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const word = String.raw`[\p{L}\p{Nd}_]`;
  const pattern = wholeWord ? `(?<!${word})${literal}(?!${word})` : literal;
  return Array.from(text.matchAll(new RegExp(pattern, matchCase ? 'gu' : 'giu')), ({ 0: found, index }) => ({
    start: index,
    end: index + found.length,
  }));
}
