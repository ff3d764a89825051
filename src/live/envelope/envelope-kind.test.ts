/*
 * Checks that reading a file keeps a well-formed envelope and turns a malformed one into a plain
 * group.
 */
import { expect, test } from 'vitest';
import { createGroup } from '../../core/document/create-node';
import { checkNode } from '../../files/format/check-nodes';
import { registerEnvelopes } from './envelope-kind';

test('files bring only envelopes that say how they bend; others become groups', () => {
  registerEnvelopes();
  const envelope = (more: object) => createGroup([], { live: { kind: 'envelope', mode: 'warp', ...more } });
  const sound = envelope({ warp: { style: 'arc', bend: 0.5 }, options: {} });
  // `toBe` compares identity: a sound node must come back as the same object, not as a repaired
  // copy.
  expect(checkNode(sound)).toBe(sound);
  // The last mesh has a size but no points.
  for (const more of [
    { warp: null },
    { options: null },
    { mode: 'x' },
    { mode: 'mesh', mesh: { rows: 1, cols: 1 } },
  ])
    expect(checkNode(envelope(more)), JSON.stringify(more)).toMatchObject({ type: 'group', live: undefined });
});
