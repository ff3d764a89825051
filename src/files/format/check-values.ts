import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';

export { isRecord };

/** An untrusted object from a file. */
export type Raw = Record<string, unknown>;

export const isText = (value: unknown): value is string => typeof value === 'string';

export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';

export const isNumberList = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(isFiniteNumber);

export const isMatrix = (value: unknown): boolean => isNumberList(value) && value.length === 6;

/** Whether these fields of a record are numbers or missing. */
export function hasNumbers(value: unknown, keys: readonly string[]): value is Raw {
  return isRecord(value) && keys.every(key => value[key] == null || isFiniteNumber(value[key]));
}

/**
 * Removes entries that fail the check. Returns the same list if all pass, and undefined if the value isn't a
 * list.
 */
export function soundList<T>(value: unknown, check: (entry: unknown) => entry is T): T[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.every(check) ? value : value.filter(check);
}

/**
 * Replaces every field whose type differs from `model` with the model's value. Returns the same record if all
 * match. Fields that are null in the model aren't checked.
 */
export function soundLike<T extends object>(value: unknown, model: T): T {
  if (!isRecord(value)) return model;
  let sound = value;
  for (const [key, expected] of Object.entries(model)) {
    const given = value[key];
    if (given === undefined || expected === null) continue;
    if (typeof given === typeof expected && (typeof given !== 'number' || Number.isFinite(given))) continue;
    if (sound === value) sound = { ...value };
    sound[key] = expected;
  }
  return sound as T;
}

/** A field with its check and the replacement for an invalid value. `undefined` removes the field. */
export type Field = readonly [key: string, isSound: (value: unknown) => boolean, instead: unknown];

/** Replaces invalid fields. Returns the same record if there are none. */
export function mended(node: Raw, fields: readonly Field[]): Raw {
  let sound = node;
  // A plain loop for speed, since this runs for every field of every node in a file.
  for (let i = 0; i < fields.length; i++) {
    const key = fields[i][0];
    const value = node[key];
    if (value === undefined || fields[i][1](value)) continue;
    const instead = fields[i][2];
    if (sound === node) sound = { ...node };
    if (instead === undefined) delete sound[key];
    else sound[key] = instead;
  }
  return sound;
}
