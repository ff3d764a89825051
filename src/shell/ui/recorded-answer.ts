import { clamp, isFiniteNumber } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import type { AnswerField, DialogOptions, FormValues } from './dialog-types';

/**
 * What a dialog answers without being shown: the recorded values, and otherwise what its fields hold now. Fails for
 * values that nobody could have entered, since recordings come from files, too.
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
    // What is out of reach isn't asked for.
    if (!field.disabled?.(answer) && !field.hidden?.(answer))
      throw new UserError(`${title} has no valid value for ${field.label}.`);
    answer[key] = untouched[key];
  }
  return answer;
}

/** Describes an answer whose dialog has controls of its own: what each value is, with what it is at first. */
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

/** The kind of a value that is one of several. */
export function oneOf(...values: readonly string[]): Pick<AnswerField, 'type' | 'options'> {
  return { type: 'select', options: values.map(value => ({ value, label: value })) };
}

/** The limits of numbers by their names, at whatever depth they stand. */
export type NumberBounds = Readonly<Record<string, readonly [min: number, max: number]>>;

/** Describes an answer by what it is at first: others have to be of the same make. */
export function fieldsLike(answer: object, bounds: NumberBounds = {}): AnswerField[] {
  return Object.entries(answer).map(([key, value]) => ({
    ...{ key, value, label: `“${key}”` },
    accepts: given => isLike(value, given) && isWithin(bounds, { [key]: given }),
  }));
}

/** Whether a value is of the same kind as another one, with such members; nothing may stand for anything. */
export function isLike(usual: unknown, value: unknown): boolean {
  if (usual == null) return true;
  if (typeof value !== typeof usual || value === null) return false;
  if (typeof usual !== 'object') return typeof value !== 'number' || Number.isFinite(value);
  return Object.entries(usual).every(([key, member]) => isLike(member, (value as FormValues)[key]));
}

function isWithin(bounds: NumberBounds, value: unknown): boolean {
  if (typeof value !== 'object' || !value) return true;
  return Object.entries(value).every(([key, member]) => {
    const [min, max] = bounds[key] ?? [-Infinity, Infinity];
    return !(Number(member) < min || Number(member) > max) && isWithin(bounds, member);
  });
}

/** What a field answers that nobody has touched. */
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

/** Whether somebody could have entered a value in a field. */
export function acceptsValue(field: AnswerField, value: unknown): boolean {
  const { type, options = [], min = -Infinity, max = Infinity, accepts } = field;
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
      return isFiniteNumber(value) && value >= min && value <= max;
    case 'color':
      return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
    default:
      return typeof value === 'string';
  }
}
