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
 * A look that comes without an object. It is given to objects as a whole, so that nothing may be in it but what says how
 * something looks.
 */
export function soundLook(value: Raw): Raw {
  const look = mended(pick(value, LOOK_KEYS), LOOK_FIELDS);
  for (const key of ['appearance', 'groupAppearance'])
    if (look[key]) look[key] = (look[key] as Raw[]).map(item => pick(item, ITEM_KEYS));
  return look;
}

/** A named look of a list in a file. */
export function isNamedLook(value: unknown): value is Raw & { style: Raw } {
  return isRecord(value) && isRecord(value.style);
}

function pick(record: Raw, keys: readonly string[]): Raw {
  return Object.fromEntries(keys.flatMap(key => (record[key] === undefined ? [] : [[key, record[key]]])));
}
