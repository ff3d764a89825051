import { isFiniteNumber } from '../../base/numbers';
import type { Sides } from '../../core/document/node';
import { isRecord } from './check-values';

/** Accepts one number for all sides or an object. Invalid or missing sides become 0. */
export function normalizeBleed(value: unknown): Sides {
  const side = (each: unknown) => (isFiniteNumber(each) && each >= 0 ? each : 0);
  if (isFiniteNumber(value)) return { top: value, bottom: value, left: value, right: value };
  const { top, bottom, left, right } = isRecord(value) ? value : {};
  return { top: side(top), bottom: side(bottom), left: side(left), right: side(right) };
}
