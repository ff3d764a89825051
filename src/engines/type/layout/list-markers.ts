import type { TextNode } from '../../../core/document/node';
import type { ListSpec, ResolvedStyle } from '../../../core/document/text-types';
import { measureTextWidth } from './measure-text';
import { paraAttrsAt, paragraphRanges } from './paragraphs';
import { styleAt } from './styled-ranges';

/** The number or bullet before a paragraph, and its width. */
export interface ListMarker {
  str: string;
  w: number;
  gap: number;
  style: ResolvedStyle;
  size: number;
}

/** Returns the marker text of every paragraph. Null means none. */
export function listMarkers(node: TextNode, text: string): (string | null)[] {
  return listNumbers(node, text).map((number, index) => {
    const { list } = paraAttrsAt(node, index);
    if (number !== null) return formatListCounter(number, list!.format) + (list!.suffix ?? '.');
    return list?.kind === 'bullet' ? (list.bullet ?? '\u2022') : null;
  });
}

/** Returns the number of every numbered paragraph, and null for the others. */
export function listNumbers(node: TextNode, text: string): (number | null)[] {
  let before: number | null = null;
  return paragraphRanges(text).map((_, index) => {
    const { list } = paraAttrsAt(node, index);
    if (list?.kind !== 'number') before = null;
    else if (before === null || list.restart) before = typeof list.start === 'number' ? list.start : 1;
    else before++;
    return before;
  });
}

/** Returns the markers with their widths, or null if there are none. */
export function listMarkerMetrics(node: TextNode, text: string): (ListMarker | null)[] | null {
  if (!node.para?.list && !node.paras?.some(own => own?.list)) return null;
  const ranges = paragraphRanges(text);
  const markers = listMarkers(node, text).map((str, index) => {
    if (str === null) return null;
    const style: ResolvedStyle = { ...styleAt(node, ranges[index].start), ...PLAIN };
    const size = style.fontSize;
    return { str, w: measureTextWidth(str, style), gap: size / 2, style, size };
  });
  return markers.some(Boolean) ? markers : null;
}

/** Formats a number as digits, letters (a to z, aa), or Roman numerals. */
export function formatListCounter(value: number, format: ListSpec['format'] = '1'): string {
  const n = Math.max(0, Math.round(value));
  switch (format) {
    case 'a':
      return letters(n);
    case 'A':
      return letters(n).toUpperCase();
    case 'i':
      return roman(n);
    case 'I':
      return roman(n).toUpperCase();
    case '01':
      return String(n).padStart(2, '0');
    default:
      return String(n);
  }
}

const PLAIN = {
  underline: false,
  strike: false,
  rotation: 0,
  caps: 'normal',
  position: 'normal',
  baselineShift: 0,
  altGlyph: null,
} as const;

function letters(value: number): string {
  let text = '';
  for (let n = Math.max(1, value); n > 0; n = Math.floor((n - 1) / 26)) {
    text = String.fromCharCode(97 + ((n - 1) % 26)) + text;
  }
  return text;
}

const ROMAN: [number, string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
];

function roman(value: number): string {
  if (value <= 0 || value >= 4000) return String(value);
  let rest = value;
  let text = '';
  for (const [worth, numeral] of ROMAN) {
    for (; rest >= worth; rest -= worth) text += numeral;
  }
  return text;
}
