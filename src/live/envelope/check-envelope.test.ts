import { expect, test } from 'vitest';
import { createGroup } from '../../core/document/create-node';
import { withSoundEnvelope } from './check-envelope';

test('files bring only envelopes that say how they bend; others become groups', () => {
  const envelope = (more: object) => ({
    ...createGroup([], { live: { kind: 'envelope', mode: 'warp', ...more } }),
  });
  const sound = envelope({ warp: { style: 'arc', bend: 0.5 }, options: {} });
  expect(withSoundEnvelope(sound)).toBe(sound);
  for (const more of [
    { warp: null },
    { options: null },
    { mode: 'x' },
    { mode: 'mesh', mesh: { rows: 1, cols: 1 } },
  ])
    expect(withSoundEnvelope(envelope(more)), JSON.stringify(more)).toMatchObject({
      type: 'group',
      live: undefined,
    });
});
