import { clamp } from './numbers';

/** Returns `value` as a number within the limits, or the default if it isn't a number. */
export function numberWithin(value: unknown, min: number, max: number, usual: number): number {
  const number = Number(value);
  return Number.isFinite(number) ? clamp(number, min, max) : usual;
}

/** Returns `usual` with those of its members replaced that are given. */
export function overlay<T extends object>(usual: T, given: unknown): T {
  const own = typeof given === 'object' && given !== null ? given : {};
  const known = Object.keys(usual).filter(key => (own as Record<string, unknown>)[key] !== undefined);
  return { ...usual, ...Object.fromEntries(known.map(key => [key, (own as Record<string, unknown>)[key]])) };
}

/**
 * Resets members that have none of the allowed values to their defaults. Choices may also be given as
 * numbers.
 */
export function enforceChoices<T extends object>(
  values: T,
  choices: { readonly [K in keyof T]?: readonly T[K][] },
  usual: T,
): void {
  for (const key of Object.keys(choices) as (keyof T)[]) {
    const chosen = choices[key]!.find(choice => choice === String(values[key]));
    values[key] = chosen ?? usual[key];
  }
}

export function makeBooleans<T extends object>(values: T, keys: readonly (keyof T)[]): void {
  for (const key of keys) values[key] = !!values[key] as T[keyof T];
}

export const onOff = (on: boolean): string => (on ? 'On' : 'Off');
