import { isFiniteNumber } from '../../../base/numbers';
import { APPEARANCE_STROKE_KEYS } from '../../../core/document/appearance';
import { isBrushRef, isSamples, isWidthProfile } from '../../../files/format/check-brushes';

type Check = (value: unknown) => boolean;
type Entries = Readonly<Record<string, unknown>>;

const isEntries = (value: unknown): value is Entries =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const isLength: Check = value => isFiniteNumber(value) && value >= 0;
const isOneOf =
  (...allowed: string[]): Check =>
  value =>
    allowed.includes(value as string);
const isListOf =
  (check: Check): Check =>
  value =>
    Array.isArray(value) && value.every(check);

const isArrowhead: Check = value =>
  isEntries(value) &&
  typeof value.shape === 'string' &&
  (value.scale === undefined || isLength(value.scale)) &&
  (value.align === undefined || isOneOf('beyond', 'end')(value.align));

const CHECKS: Readonly<Record<(typeof APPEARANCE_STROKE_KEYS)[number], Check>> = {
  strokeWidth: isLength,
  strokeCap: isOneOf('butt', 'round', 'square'),
  strokeJoin: isOneOf('miter', 'round', 'bevel'),
  miterLimit: isFiniteNumber,
  strokeAlign: isOneOf('center', 'inside', 'outside'),
  dash: isListOf(isLength),
  dashOffset: isFiniteNumber,
  dashAlign: isOneOf('corners'),
  arrowStart: isArrowhead,
  arrowEnd: isArrowhead,
  widthProfile: isWidthProfile,
  brush: isBrushRef,
  brushPressure: isSamples,
};

/** Returns the valid stroke attributes of an untrusted record. */
export function soundStrokeValues(given: Entries): Record<string, unknown> {
  const sound: Record<string, unknown> = {};
  for (const key of APPEARANCE_STROKE_KEYS) if (CHECKS[key](given[key])) sound[key] = given[key];
  return sound;
}
