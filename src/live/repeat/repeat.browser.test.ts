import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createPath } from '../../core/document/create-node';
import { makeAnchor } from '../../core/geometry/curves';
import { highlightLeaves } from '../../core/render/selection-outlines';
import { installObjectsOnPath } from '../along-path/install';
import { isOnPath } from '../along-path/on-path-options';
import { installRepeat } from './install';
import { isRepeat, type RepeatNode } from './repeat-options';

let hand: Hand;
afterEach(() => hand.close());
beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 200, 100, 20, 20),
      rectPath('b', 300, 300, 20, 20),
      createPath([makeAnchor(100, 350), makeAnchor(500, 350)], false, {}, { id: 'line' }),
    ),
    app => {
      installRepeat(app);
      installObjectsOnPath(app);
    },
  );
  hand.app.setTool('selection');
  hand.editor.select(['a']);
});
const repeat = () => hand.editor.doc.children('layer').find(isRepeat) as RepeatNode;
const run = (command: string) => hand.app.commands.run(command);
const field = (label: string) =>
  vi.waitFor(() => {
    const found = topDialog()?.querySelector<HTMLInputElement>(`[aria-label="${label}"]`);
    if (!found) throw new Error(`No ${label}`);
    return found;
  });

test('handles change how a radial repeat runs', async () => {
  hand.app.prefs.set('repeatOptions', { radial: { count: 4 } });
  await run('repeat.radial');
  const { cx, cy } = repeat().live as { cx: number; cy: number };
  const radius = cy - 110;
  // A click on a copy takes the whole, one beside them nothing.
  hand.app.setTool('selection');
  hand.click([cx + 80, cy + 60]);
  expect(hand.editor.topSelection()).toEqual([]);
  hand.click([cx + radius, cy + 3]);
  expect(hand.editor.topSelection()).toEqual([repeat().id]);
  hand.hover([cx, cy + radius]);
  expect(hand.editor.widgetHover).toBe('repeat:count');
  hand.drag([
    [cx, cy + radius],
    [cx + 24, cy + radius],
  ]);
  expect(repeat().live.count).toBe(6);
  hand.drag([
    [cx, 110],
    [cx, cy - 80],
    [cx, cy - 60],
  ]);
  expect(hand.editor.nodeBounds('a')).toMatchObject({ y: cy - 70 });
  hand.drag(
    [
      [cx, cy - 78],
      [cx + 76, cy + 4],
    ],
    { shift: true },
  );
  expect(repeat().live.span).toBe(90);
  expect(hand.steps()).toEqual(['Radial Repeat', 'Repeat Instances', 'Repeat Radius', 'Repeat Span']);
  // The handle covers the source, which is to be edited now.
  await run('repeat.edit');
  hand.editor.clearSelection();
  hand.click([cx, cy - 60]);
  expect(hand.editor.topSelection()).toEqual(['a']);
});

test('grids grow by their edges and spread by their gaps; a mirror turns about its middle', async () => {
  await run('repeat.grid');
  hand.drag([
    [280, 140],
    [340, 140],
  ]);
  expect(repeat().live).toMatchObject({ cols: 5, rows: 3 });
  hand.drag([
    [270, 100],
    [290, 100],
  ]);
  expect(repeat().live.hSpacing).toBe(20);
  await run('repeat.release');
  expect(hand.editor.topSelection()).toEqual(['a']);
  await run('repeat.mirror');
  expect(hand.editor.isolation).toBe(repeat().id);
  expect(hand.editor.topSelection()).toEqual(['a']);
  hand.drag([
    [220, 132],
    [250, 110],
  ]);
  expect(repeat().live.y1).toBeCloseTo(repeat().live.y2!, 0);
  await run('repeat.release');
  expect(hand.editor.isolation).toBeNull();
  expect(hand.editor.topSelection()).toEqual(['a']);
});

test('the dialog shows what it does, takes it back, and keeps what new repeats begin with', async () => {
  await run('repeat.radial');
  let done = run('repeat.options');
  (await field('Grid')).click();
  expect(repeat().live).toMatchObject({ mode: 'grid', cols: 3 });
  await pressInDialog('Cancel');
  await done;
  expect(repeat().live).toMatchObject({ mode: 'radial', count: 8 });
  hand.editor.clearSelection();
  done = run('repeat.options');
  const count = await field('Instances');
  expect(topDialog()!.textContent).toContain('No repeat is selected');
  count.focus();
  count.value = '12';
  await pressInDialog('OK');
  await done;
  expect(hand.app.prefs.get('repeatOptions')).toEqual({ radial: { count: 12, span: 360, reverse: false } });
  expect(hand.steps()).toEqual(['Radial Repeat']);
});

test('of several repeats, only what is entered becomes the same', async () => {
  const { editor } = hand;
  for (const [id, count] of [
    ['a', 4],
    ['b', 6],
  ] as const) {
    hand.app.prefs.set('repeatOptions', { radial: { count } });
    editor.select([id]);
    await run('repeat.radial');
  }
  const repeats = () => editor.doc.children('layer').filter(isRepeat);
  editor.select(repeats().map(({ id }) => id));
  const done = run('repeat.options');
  const span = await field('Angle span');
  span.focus();
  span.value = '180';
  await pressInDialog('OK');
  await done;
  expect(repeats().map(({ live }) => [live.count, live.span])).toEqual([
    [4, 180],
    [6, 180],
  ]);
});

test('objects are attached to a path, shown before they are, and a copy follows its own path', async () => {
  const { editor } = hand;
  const { doc } = editor;
  editor.select(['a', 'b', 'line']);
  let done = run('objectsOnPath.attach');
  await vi.waitFor(() => expect(doc.children('layer').some(isOnPath)).toBe(true));
  const places = () => ['a', 'b'].map(id => editor.nodeBounds(id));
  const previewed = places();
  await pressInDialog('Cancel');
  await done;
  expect(doc.get('layer')!.children).toEqual(['a', 'b', 'line']);
  done = run('objectsOnPath.attach');
  await pressInDialog('Attach');
  await done;
  const [group] = doc.children('layer').filter(isOnPath);
  expect(editor.topSelection()).toEqual([group.id]);
  expect(places()).toEqual(previewed);
  // Outlined is what stands on the path, not the objects where they were before.
  const outlined = highlightLeaves(doc, group).map(leaf => sharedBounds(doc, leaf, 'geometric')!.y);
  expect(outlined.map(Math.round)).toEqual([350, 340, 340]);
  hand.drag([
    [100, 350],
    [300, 340],
  ]);
  expect(doc.get(group.id)!.live).toMatchObject({ offset: 0.5 });
  // The objects themselves stay where they show, whatever moves them or their path.
  doc.transact('Move', () => transformNodes(doc, ['line', 'b'], [1, 0, 0, 1, 0, 50]));
  expect(editor.nodeBounds('b')).toMatchObject({ x: 490, y: 390 });
  const { node, descendants } = doc.cloneSubtree(group.id);
  expect(isOnPath(node) && descendants.find(({ id }) => id === node.live.path)).toMatchObject({
    type: 'path',
  });
  await run('objectsOnPath.release');
  expect(editor.topSelection()).toEqual(['line', 'a', 'b']);
});
