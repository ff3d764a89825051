/*
 * Times each Pathfinder command from the selection to the replaced paths. Every kind gets a new
 * document and editor with the same two wavy rings. A run combines them, puts the result into the
 * document and cancels that transaction, so that the next run finds the rings again.
 */
import { test } from 'vitest';
import { Preferences } from '../src/core/document/preferences';
import { Editor } from '../src/core/editor/editor';
import { makeAnchor } from '../src/core/geometry/curves';
import type { Anchor } from '../src/core/geometry/types';
import { replaceNodes } from '../src/editing/operations/results';
import { combineSelection } from '../src/geometry/commands/pathfinder';
import { PATHFINDER_DEFAULTS, PATHFINDER_KINDS } from '../src/geometry/commands/pathfinder-kinds';
import { drawing, rectPath } from '../test/fixtures/drawing';
import { loadEngineFromDisk } from '../test/fixtures/geometry-engine';
import { medianTime, onThisMachine, type Ratio, report } from './measure';

/** Creates a wavy ring that crosses its neighbor all the way around. */
function wavyRing(count: number, phase: number): Anchor[] {
  return Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    // The radius swings 100 times between 288 and 312. The two phases shift the waves against each
    // other, so the rings cross twice in each wave, about 200 times in all.
    const radius = 300 + 12 * Math.sin(100 * angle + phase);
    const [x, y] = [radius * Math.cos(angle), radius * Math.sin(angle)];
    // A third of the distance between anchors along the circle, about 0.31 for 2,000 anchors.
    // Handles of this length along the tangent come close to an arc.
    const reach = (2 * Math.PI * radius) / count / 3;
    const [dx, dy] = [-Math.sin(angle) * reach, Math.cos(angle) * reach];
    return makeAnchor(x, y, x - dx, y - dy, x + dx, y + dy);
  });
}

test('the whole way from selected paths to their results', async () => {
  loadEngineFromDisk();
  const rows: Ratio[] = [];
  const rings = [0, 2].map(phase => rectPath(`ring${phase}`, 0, 0, 1, 1, { anchors: wavyRing(2000, phase) }));
  for (const { kind, label } of PATHFINDER_KINDS) {
    const doc = drawing(...rings);
    const editor = new Editor(doc, new Preferences(null));
    editor.select(rings.map(({ id }) => id));
    const ms = await medianTime(async () => {
      const { sources, items } = await combineSelection(editor, kind, PATHFINDER_DEFAULTS);
      // Begins only after the engine has answered, so the transaction isn't open during the wait.
      const tx = doc.begin(label);
      replaceNodes(doc, sources, items);
      tx.cancel();
    }, 15);
    rows.push({
      name: `${label} of two paths with 2,000 anchors, against 50 ms`,
      ms,
      baseline: onThisMachine(50),
      bound: 1,
    });
  }
  report('Pathfinder', rows);
});
