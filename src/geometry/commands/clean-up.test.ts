/*
 * Checks which objects a clean-up picks from a drawing that mixes real leftovers with objects that
 * only resemble them. Only the list of targets is tested, so nothing is deleted.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createPath, createText } from '../../core/document/create-node';
import '../../core/live/core-live-kinds';
import { makeAnchor } from '../../core/geometry/curves';
import { cleanUpTargets } from './clean-up';

/**
 * Null turns off both paints, so these paths count as unpainted.
 */
const bare = { fill: null, stroke: null };
const fill = { type: 'solid', color: '#ff0000' } as const;

test('only what is left over goes', () => {
  const doc = drawing(
    createPath([], false, {}, { id: 'nothing' }),
    createPath([makeAnchor(5, 5)], false, {}, { id: 'stray' }),
    createPath([makeAnchor(5, 5), makeAnchor(5, 5)], false, {}, { id: 'spot' }),
    rectPath('unpainted', 0, 0, 9, 9, bare),
    createText(' ', 0, 0, { id: 'empty' }),
    [
      createGroup([], { id: 'clip', clip: true }),
      rectPath('art', 0, 0, 9, 9),
      rectPath('frame', 0, 0, 9, 9, bare),
    ],
    rectPath('locked', 0, 0, 9, 9, { ...bare, locked: true }),
    // These only look like leftovers: they are painted by their stack, flow on from another text, or make live artwork.
    rectPath('stack', 0, 0, 9, 9, { ...bare, appearance: [{ type: 'fill', fill }] }),
    createText('', 0, 0, { id: 'second', threadPrev: 'first' }),
    [createGroup([], { id: 'blend', live: { kind: 'blend' } }), rectPath('spine', 0, 0, 9, 9, bare)],
  );
  // The ids come in drawing order. A path without anchors counts as a stray point, and frame is
  // spared because it clips its group.
  expect(cleanUpTargets(doc)).toEqual(['nothing', 'stray', 'spot', 'unpainted', 'empty']);
  // Stray points are still included, as a choice that is left out counts as true.
  expect(cleanUpTargets(doc, { unpainted: false, emptyText: false })).toEqual(['nothing', 'stray', 'spot']);
  // Text bound to a variable is kept even while it is blank.
  doc.amendWithoutHistory('empty', { bindings: { text: 'name' } });
  expect(cleanUpTargets(doc)).not.toContain('empty');
});
