/*
 * Runs the commands of the program on a small drawing and replays what they changed on a copy, as
 * another participant would. For each command the selections are tried in order until one yields
 * changes. The difference goes through JSON into `room`, which must then equal the document, and
 * each changed record must pass the format check. Undoing brings the drawing back before the next
 * attempt.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPath, createText } from '../../src/core/document/create-node';
import type { Node } from '../../src/core/document/node';
import { makeAnchor } from '../../src/core/geometry/curves';
import { applyNodeOps } from '../../src/engines/sharing/apply-node-ops';
import { diffNodes } from '../../src/engines/sharing/diff-nodes';
import { checkRecord } from '../../src/files/format/check-records';
import { dialogHooks } from '../../src/shell/ui/dialog-types';
import { recordedAnswer } from '../../src/shell/ui/recorded-answer';
import { drawing, rectPath } from '../fixtures/drawing';
import { type Hand, startHand } from '../fixtures/hand';
import { installFeatures } from '../fixtures/whole-program';

/** What leaves the page, is about the window alone, or asks for a file. */
const ELSEWHERE =
  /^(panel|window|theme|help|view|actions|file|edit|collab|generative)\.|^effect\.svgFilter\.import$/;

let hand: Hand;
let selections: string[][];

beforeEach(async () => {
  const solid = (color: string) => ({ type: 'solid' as const, color });
  const wave = Array.from({ length: 24 }, (_, i) => makeAnchor(250 + 10 * i, 60 + 8 * Math.sin(i / 2)));
  hand = await startHand(
    drawing(
      rectPath('a', 50, 50, 80, 60, { fill: solid('#cc3311'), stroke: solid('#000000'), strokeWidth: 4 }),
      rectPath('b', 100, 80, 80, 60, { fill: solid('#2255aa'), opacity: 0.5 }),
      createPath(wave, false, { fill: null, stroke: solid('#000000') }, { id: 'line' }),
      createText('Hello -- "world" 1/2...', 50, 250, { id: 'text' }),
      ...['c', 'd', 'e', 'f'].map((id, i) => rectPath(id, 300 + 40 * i, 200, 20, 20)),
    ),
    installFeatures,
  );
  const { app, editor } = hand;
  // Returns a copy of the selection that the command leaves, which is how the ids of newly made
  // objects become known.
  const made = async (command: string, ...ids: string[]) => {
    editor.select(ids);
    await app.commands.run(command);
    return [...editor.selection];
  };
  // The commands in this list change the drawing while it is being built, one after the other. The
  // empty selection comes last, for commands that need none.
  selections = [
    ['a', 'b'],
    ['text'],
    ['line'],
    await made('repeat.radial', 'c'),
    await made('blend.make', 'd', 'e'),
    await made('paintRegions.make', 'f'),
    [],
  ];
  // Otherwise undoing after a command would also take back the repeat, the blend and the paint
  // regions prepared here.
  editor.doc.clearHistory();
  // Nobody is there to answer a dialog, so those with fields get a recorded answer and the others
  // none.
  dialogHooks.open = async dialog => (dialog.fields ? recordedAnswer(dialog, {}) : undefined);
});
afterEach(() => {
  dialogHooks.open = undefined;
  hand.close();
});

/**
 * The trip through JSON drops properties that are undefined and leaves no object shared between
 * the two sides.
 */
const copied = <T>(value: T): T => JSON.parse(JSON.stringify(value));
const recordsOf = (nodes: ReadonlyMap<string, Node>) => copied(Object.fromEntries(nodes));

test('what commands do to a shared drawing reaches others as it is, and the host takes it', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  const refused: string[] = [];
  const shared = new Set<string>();
  for (const id of app.commands.commands.keys()) {
    if (ELSEWHERE.test(id)) continue;
    for (const selection of selections) {
      editor.select(selection);
      if (!app.commands.isEnabled(id)) continue;
      const before = new Map(doc.nodes);
      const room = new Map(Object.entries(recordsOf(before)));
      await app.commands.run(id);
      const added = [...doc.nodes.keys()].filter(key => !before.has(key));
      // New nodes are listed as undefined on the old side: with `a` before and `x` added, the
      // comparison starts from `a` and an undefined `x`.
      const ops = diffNodes(new Map([...before, ...added.map(key => [key, undefined] as const)]), doc.nodes);
      for (const changed of applyNodeOps(room, copied(ops))) {
        const node = room.get(changed);
        // A deleted node has no record to check. Any result other than the very same object counts
        // as a refusal.
        if (node && checkRecord(changed, node) !== node) refused.push(`${id}: ${JSON.stringify(node)}`);
      }
      expect(Object.fromEntries(room), id).toEqual(recordsOf(doc.nodes));
      while (doc.undo());
      // No change for this selection, so the next one is tried.
      if (!ops.length) continue;
      shared.add(id);
      break;
    }
  }
  expect(refused).toEqual([]);
  // Keeps the test from passing when most commands were disabled or changed nothing.
  expect(shared.size).toBeGreaterThan(200);
});
