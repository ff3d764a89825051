import { APPEARANCE_STROKE_KEYS } from '../../core/document/appearance';
import { isAppearance, STYLE_FIELDS } from './check-nodes';
import { type Field, isRecord, mended, type Raw } from './check-values';

const LOOK_FIELDS: readonly Field[] = [
  ...STYLE_FIELDS,
  ['dashAlign', value => value === 'corners', undefined],
  ['appearance', isAppearance, undefined],
  ['groupAppearance', isAppearance, undefined],
];
const LOOK_KEYS = LOOK_FIELDS.map(([key]) => key);
const ITEM_KEYS = [...STYLE_FIELDS.map(([key]) => key), ...APPEARANCE_STROKE_KEYS, 'type', 'base', 'hidden'];

/**
 * Returns the valid appearance attributes of a style and drops everything else, since a style is copied onto
 * objects as a whole.
 */
export function soundLook(value: Raw): Raw {
  const look = mended(pick(value, LOOK_KEYS), LOOK_FIELDS);
  for (const key of ['appearance', 'groupAppearance'])
    if (look[key]) look[key] = (look[key] as Raw[]).map(item => pick(item, ITEM_KEYS));
  return look;
}

/** Whether an entry has a style. */
export function isNamedLook(value: unknown): value is Raw & { style: Raw } {
  return isRecord(value) && isRecord(value.style);
}

function pick(record: Raw, keys: readonly string[]): Raw {
  return Object.fromEntries(keys.flatMap(key => (record[key] === undefined ? [] : [[key, record[key]]])));
}
