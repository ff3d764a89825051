import { clamp, isFiniteNumber } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import type { AnswerField, DialogOptions, FormValues } from './dialog-types';

/**
 * Returns the result of a dialog without showing it: the recorded values, completed with the current values
 * of other fields. Throws for invalid values, since recordings can come from files.
 */
export function recordedAnswer(
  { title, fields = [] }: Pick<DialogOptions, 'title' | 'fields'>,
  recorded: FormValues,
): FormValues {
  const asked = fields.filter(({ key }) => key);
  const untouched = Object.fromEntries(asked.map(field => [field.key!, untouchedValue(field)]));
  const answer = { ...untouched, ...recorded };
  for (const field of asked) {
    const key = field.key!;
    if (acceptsValue(field, answer[key])) continue;
    // Invalid values of disabled and hidden fields are ignored.
    if (!field.disabled?.(answer) && !field.hidden?.(answer))
      throw new UserError(`${title} has no valid value for ${field.label}.`);
    answer[key] = untouched[key];
  }
  return answer;
}

/** Describes the result of a dialog with custom controls, by the type and initial value of each field. */
export function answerFields<V extends object>(
  values: V,
  kinds: Record<keyof V & string, Omit<AnswerField, 'key' | 'value'>>,
): AnswerField[] {
  return Object.entries<Omit<AnswerField, 'key' | 'value'>>(kinds).map(([key, kind]) => ({
    ...kind,
    key,
    value: values[key as keyof V],
  }));
}

/** Returns the type of a field that accepts only the given values. */
export function oneOf(...values: readonly string[]): Pick<AnswerField, 'type' | 'options'> {
  return { type: 'select', options: values.map(value => ({ value, label: value })) };
}

/** The limits of numbers by key, at any depth of the result. */
export type NumberBounds = Readonly<Record<string, readonly [min: number, max: number]>>;

/** Describes the result of a dialog by its initial value. Recorded answers must have the same structure. */
export function fieldsLike(answer: object, bounds: NumberBounds = {}): AnswerField[] {
  return Object.entries(answer).map(([key, value]) => ({
    key,
    value,
    label: `“${key}”`,
    accepts: given => isLike(given, value) && isWithin(bounds, { [key]: given }),
  }));
}

/**
 * Returns true if `value` has the same type and members as `usual`. Null and undefined in `usual` match
 * anything.
 */
export function isLike(value: unknown, usual: unknown): boolean {
  if (usual == null) return true;
  if (typeof value !== typeof usual || value === null) return false;
  if (typeof usual !== 'object') return typeof value !== 'number' || Number.isFinite(value);
  return Object.entries(usual).every(([key, member]) => isLike((value as FormValues)[key], member));
}

function isWithin(bounds: NumberBounds, value: unknown): boolean {
  if (typeof value !== 'object' || !value) return true;
  return Object.entries(value).every(([key, member]) => {
    const [min, max] = bounds[key] ?? [-Infinity, Infinity];
    return !(Number(member) < min || Number(member) > max) && isWithin(bounds, member);
  });
}

/** Returns the value of a field that the user hasn't edited. */
export function untouchedValue({
  type,
  value,
  options = [],
  min = 0,
  max = 100,
  accepts,
}: AnswerField): unknown {
  if (accepts) return value;
  switch (type) {
    case 'checkbox':
      return !!value;
    case 'radio':
    case 'select': {
      const chosen = options.find(option => String(option.value) === String(value)) ?? options[0];
      return chosen && String(chosen.value);
    }
    case 'range':
      return clamp(Number(value ?? min), min, max);
    case 'refpoint':
      return value ?? { x: 0.5, y: 0.5 };
    case 'length':
    case 'number':
    case 'angle':
    case 'percent':
      return value ?? 0;
    case 'color':
      return value || '#000000';
    default:
      return value == null ? '' : String(value);
  }
}

/** Returns true if a user could have entered the value. */
export function acceptsValue(field: AnswerField, value: unknown): boolean {
  const { type, options = [], min = -Infinity, max = Infinity, integer, accepts } = field;
  if (accepts) return accepts(value);
  switch (type) {
    case 'checkbox':
      return typeof value === 'boolean';
    case 'radio':
    case 'select':
      return typeof value !== 'object' && options.some(option => String(option.value) === String(value));
    case 'refpoint': {
      const { x, y } = (value ?? {}) as { x?: unknown; y?: unknown };
      return isFiniteNumber(x) && isFiniteNumber(y);
    }
    case 'range':
      return isFiniteNumber(value) && value >= (field.min ?? 0) && value <= (field.max ?? 100);
    case 'length':
    case 'number':
    case 'angle':
    case 'percent':
      return isFiniteNumber(value) && value >= min && value <= max && !(integer && value % 1);
    case 'color':
      return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
    default:
      return typeof value === 'string';
  }
}
