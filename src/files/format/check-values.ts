import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';

export { isRecord };

/** A value of a file, before anything is known about it. */
export type Raw = Record<string, unknown>;

export const isText = (value: unknown): value is string => typeof value === 'string';

export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean';

export const isNumberList = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(isFiniteNumber);

export const isMatrix = (value: unknown): boolean => isNumberList(value) && value.length === 6;

/** Whether these members of a record are numbers, as far as they are there. */
export function hasNumbers(value: unknown, keys: readonly string[]): value is Raw {
  return isRecord(value) && keys.every(key => value[key] == null || isFiniteNumber(value[key]));
}

/** The list without the entries that fail the check; the same list when all pass, nothing when it is none. */
export function soundList<T>(value: unknown, check: (entry: unknown) => entry is T): T[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.every(check) ? value : value.filter(check);
}

/**
 * The record with every field that has another type than the same field of `model` taken from the model; the
 * same record when all agree. Fields that are null in the model say nothing about their type.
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

/** A field's check and what stands in for a bad value; `undefined` takes the field away. */
export type Field = readonly [key: string, isSound: (value: unknown) => boolean, instead: unknown];

/** The record with its bad fields replaced, in a copy when there are any. */
export function mended(node: Raw, fields: readonly Field[]): Raw {
  let sound = node;
  // By index, since this runs for every field of every node in a file.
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
