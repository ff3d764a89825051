import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';
import type { PresenceState } from './records';
import { ROOM_ID_PATTERN } from './records';

const MAX_SELECTION = 100;

/** Returns the valid fields of a presence that a participant sent. */
export function sanitizePresence(given: unknown): PresenceState {
  if (!isRecord(given)) return {};
  const { cursor, selection, view, following, commenting } = given;
  const state: PresenceState = {};
  if (hasNumbers(cursor, ['x', 'y'])) state.cursor = { x: cursor.x, y: cursor.y };
  if (Array.isArray(selection)) state.selection = selection.filter(isId).slice(0, MAX_SELECTION);
  if (hasNumbers(view, ['x', 'y', 'w', 'h'])) state.view = { x: view.x, y: view.y, w: view.w, h: view.h };
  if (isId(following)) state.following = following;
  if (commenting === true) state.commenting = true;
  return state;
}

const isId = (value: unknown): value is string => typeof value === 'string' && ROOM_ID_PATTERN.test(value);

function hasNumbers<K extends string>(value: unknown, keys: readonly K[]): value is Record<K, number> {
  return isRecord(value) && keys.every(key => isFiniteNumber(value[key]));
}
