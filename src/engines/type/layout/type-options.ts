import { getOrMake } from '../../../base/get-or-make';
import { clamp, isFiniteNumber } from '../../../base/numbers';
import type { RootRecord } from '../../../core/document/node';
import type { TypeMetrics } from './layout-types';

/**
 * Document options for quotation marks, superscript, subscript, and small caps. Sizes and positions are
 * percentages of the font size.
 */
export interface TypeOptions {
  /** The last selected quotation style. */
  language: string;
  /** Opening and closing quotation mark. */
  double: string;
  single: string;
  /** Whether typed straight quotes are replaced. */
  quotes: boolean;
  superSize: number;
  superPos: number;
  subSize: number;
  subPos: number;
  smallCaps: number;
}

declare module '../../../core/document/node' {
  interface RootRecord {
    typeOptions?: Partial<TypeOptions>;
  }
}

export const TYPE_OPTIONS_DEFAULTS: Readonly<TypeOptions> = Object.freeze({
  language: 'en',
  double: '“”',
  single: '‘’',
  quotes: true,
  superSize: 58.3,
  superPos: 33.3,
  subSize: 58.3,
  subPos: 33.3,
  smallCaps: 70,
});

type MetricKey = keyof TypeMetrics;

export const TYPE_OPTIONS_RANGES: Readonly<Record<MetricKey, readonly [min: number, max: number]>> = {
  superSize: [1, 200],
  superPos: [-500, 500],
  subSize: [1, 200],
  subPos: [-500, 500],
  smallCaps: [1, 200],
};

export interface QuoteStyle {
  value: string;
  label: string;
  double: string;
  single: string;
}

export const QUOTE_STYLES: readonly QuoteStyle[] = [
  { value: 'en', label: 'English', double: '“”', single: '‘’' },
  { value: 'de', label: 'German', double: '„“', single: '‚‘' },
  { value: 'fr', label: 'French', double: '«»', single: '‹›' },
  { value: 'es', label: 'Spanish', double: '«»', single: '“”' },
  { value: 'it', label: 'Italian', double: '«»', single: '“”' },
  { value: 'nl', label: 'Dutch', double: '“”', single: '‘’' },
  { value: 'pt', label: 'Portuguese', double: '“”', single: '‘’' },
  { value: 'sv', label: 'Swedish', double: '””', single: '’’' },
  { value: 'da', label: 'Danish', double: '»«', single: '›‹' },
  { value: 'pl', label: 'Polish', double: '„”', single: '‚’' },
];

export const DOUBLE_QUOTE_PAIRS: readonly string[] = ['“”', '„“', '«»', '»«', '””', '""'];
export const SINGLE_QUOTE_PAIRS: readonly string[] = ['‘’', '‚‘', '‹›', '›‹', '’’', "''"];

type Root = Pick<RootRecord, 'typeOptions'>;

/** Returns the document's type options with all defaults. */
export function typeOptionsOf(root: Root): TypeOptions {
  return { ...TYPE_OPTIONS_DEFAULTS, ...root.typeOptions };
}

const metrics = new WeakMap<object, TypeMetrics | null>();

/**
 * Returns the options that the text engine needs, or null for the defaults. Returns the same record until
 * they change.
 */
export function typeMetricsOf({ typeOptions }: Root): TypeMetrics | null {
  if (!typeOptions) return null;
  return getOrMake(metrics, typeOptions, () => computeMetrics(typeOptions));
}

function computeMetrics(options: Partial<TypeOptions>): TypeMetrics | null {
  const keys = Object.keys(TYPE_OPTIONS_RANGES) as MetricKey[];
  const percent = (key: MetricKey) => {
    const value = options[key];
    return isFiniteNumber(value) ? clamp(value, ...TYPE_OPTIONS_RANGES[key]) : TYPE_OPTIONS_DEFAULTS[key];
  };
  if (keys.every(key => percent(key) === TYPE_OPTIONS_DEFAULTS[key])) return null;
  return Object.freeze(
    Object.fromEntries(keys.map(key => [key, percent(key) / 100])),
  ) as unknown as TypeMetrics;
}

/** Characters after which a quotation mark opens. */
const BEFORE_OPENING = /[\s([{—–\-/]/;

/** Returns the quotation mark for a character typed at an offset. Other characters are returned unchanged. */
export function smartQuote(root: Root, text: string, offset: number, character: string): string {
  const { quotes, double, single } = typeOptionsOf(root);
  if (!quotes || (character !== '"' && character !== "'")) return character;
  const before = text.slice(Math.max(0, offset - 2), offset);
  if (character === "'" && /[\p{L}\p{N}]$/u.test(before)) return '’';
  const pair = character === '"' ? double : single;
  const last = before.at(-1);
  const opens = !last || BEFORE_OPENING.test(last) || last === double[0] || last === single[0];
  return pair[opens ? 0 : 1] ?? character;
}
