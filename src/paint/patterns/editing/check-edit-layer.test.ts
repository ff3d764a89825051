/*
 * Covers how a saved editing state is completed: missing and wrongly typed fields take defaults,
 * and a layer without a usable pattern id loses its state.
 */
import { expect, test } from 'vitest';
import { withSoundEditState } from './check-edit-layer';

test('a document that was saved while a pattern was edited goes on there, whatever its file says', () => {
  const state = {
    id: 'p',
    name: 'Dots',
    width: 40,
    cx: 7,
    swatchId: 'sw',
    offset: { x: 3, y: 4 },
    isNew: true,
  };
  expect(withSoundEditState({ id: 'l', pattern: state })).toMatchObject({
    id: 'l',
    pattern: { ...state, height: 72, copies: '5x5', cy: 0 },
  });
  // `toBe` compares identity: a state that already has every field must come back as the same
  // object, not as an equal copy.
  const whole = withSoundEditState({ id: 'l', pattern: state });
  expect(withSoundEditState(whole)).toBe(whole);
  const odd = { id: 'p', name: 3, width: Number.NaN, dim: 'much', offset: 'left', swatchId: {}, cx: null };
  expect(withSoundEditState({ pattern: odd }).pattern).toMatchObject({
    name: 'New Pattern',
    width: 72,
    dim: 70,
    offset: { x: 0, y: 0 },
    swatchId: null,
    cx: 0,
  });
  for (const pattern of [null, 'p', {}, { id: 4 }])
    expect(withSoundEditState({ id: 'l', pattern })).toEqual({ id: 'l' });
});
