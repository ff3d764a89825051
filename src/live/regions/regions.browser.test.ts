/*
 * Drives Paint Regions through a running app with clicks, drags, keys, commands and dialogs, and
 * reads the results back from the document. Before each test, a new app gets two squares that
 * overlap from x = 150 to 200, and a separate path that is nearly closed. The helpers look up the
 * group and resolve its paint on every call, so they show the state after the latest edit or undo.
 * Several tests also compare undo steps, because one gesture or dialog must leave a single step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { deepEqual } from '../../base/equal';
import { createGroup, createPath } from '../../core/document/create-node';
import type { GradientPaint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import {
  applyStyleToSelection,
  commonStyleValue,
  swapFillStroke,
} from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import { applyGraphicStyle } from '../../effects/styles/apply-graphic-style';
import { graphicStylesOf } from '../../effects/styles/graphic-styles';
import { linkedGraphicStyle } from '../../effects/styles/match-graphic-style';
import { faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { changeNodePaints } from '../../engines/paint/node-paints';
import { regionMap } from './region-map';
import '../../paint/gradient/each-gradient';
import { editedPaints } from '../../paint/gradient/edited-paints';
import { installPaintRegions } from './install';
import { resolveRegionPaint } from './region-paint';
import { isPaintRegions, type PaintRegionsNode } from './region-records';

const solid = (color: string) => ({ type: 'solid' as const, color });
const [RED, BLUE, GREEN] = ['#ff0000', '#0000ff', '#00ff00'].map(solid);

let hand: Hand;
afterEach(() => hand.close());
beforeEach(async () => {
  // The path ends at (300, 108) but starts at (300, 100), so 8 units of its left side stay open.
  // The test of the gap dialog relies on this.
  const open = [makeAnchor(300, 100), makeAnchor(400, 100), makeAnchor(400, 200), makeAnchor(300, 200)];
  hand = await startHand(
    drawing(
      rectPath('a', 100, 100, 100, 100, { fill: RED, stroke: RED, strokeWidth: 1 }),
      rectPath('b', 150, 100, 100, 100, { fill: null, stroke: RED, strokeWidth: 1 }),
      createPath([...open, makeAnchor(300, 108)], false, { fill: null }, { id: 'open' }),
    ),
    installPaintRegions,
  );
  hand.app.setTool('paint-bucket');
  hand.editor.setStyle({ fill: BLUE, stroke: GREEN, strokeWidth: 3 });
  hand.editor.select(['a', 'b']);
});
/**
 * The node is searched for each time, because the group doesn't exist at first and is replaced by
 * edits. The cast hides that the result is undefined once the group is deleted.
 */
const group = () => [...hand.editor.doc.nodes.values()].find(isPaintRegions) as PaintRegionsNode;
const paint = () => resolveRegionPaint(hand.editor.doc, group());
/**
 * The point must lie inside a face, or reading the id throws. A face without paint gives null.
 */
const fillAt = (x: number, y: number) => paint().fills[faceAt(regionMap(hand.editor.doc, group()), x, y)!.id];
const run = (command: string) => hand.app.commands.run(command);

test('a click between selected paths makes a group and fills; a drag fills on, in one step each', () => {
  const { editor, click, drag, steps, key, press, move } = hand;
  click([20, 20]);
  expect(steps()).toEqual([]);
  click([175, 150]);
  // The left part keeps the red of 'a', the overlap takes the current blue, and the right part
  // stays empty because 'b' has no fill.
  expect([fillAt(120, 150), fillAt(175, 150), fillAt(220, 150)]).toEqual([RED, BLUE, null]);
  expect([steps(), editor.topSelection()]).toEqual([['Paint Region'], [group().id]]);

  // Another color is for the next click: what is painted stays.
  applyStyleToSelection(editor, { fill: GREEN });
  expect(commonStyleValue(editor, 'fill')).toEqual(GREEN);
  // Escape in the middle of a drag must take back what was painted so far and leave no transaction
  // open.
  press([110, 150]);
  move([240, 150]);
  key('Escape');
  expect([fillAt(120, 150), editor.doc.tx]).toEqual([RED, null]);
  // The way back crosses faces that are already green. They stay green, and the whole drag adds
  // one step.
  drag([
    [110, 150],
    [240, 150],
    [110, 150],
  ]);
  expect([fillAt(120, 150), fillAt(175, 150), fillAt(220, 150)]).toEqual([GREEN, GREEN, GREEN]);
  expect(steps()).toEqual(['Paint Region', 'Paint Region']);
  // With Shift, the bucket paints edges. The sources have strokes of width 1, so counting width 3
  // finds just the edge that was clicked.
  click([120, 100], { shift: true });
  expect(paint().strokes.filter(style => style?.strokeWidth === 3)).toHaveLength(1);
  hand.doubleClick([120, 100], { shift: true });
  // The first two steps are those of the regions. The single click then added 'Paint Edge', and
  // the double-click added one 'Paint Edges', not a step per click.
  expect(steps().slice(2)).toEqual(['Paint Edge', 'Paint Edges']);

  // Red differs from the green of the region, so the next check proves that the Alt click picked
  // up the paint.
  editor.setStyle({ fill: RED });
  click([175, 150], { alt: true });
  expect(editor.style.fill).toEqual(GREEN);
  key('ArrowRight');
  expect(editor.style.fill).toMatchObject(editor.doc.root.swatches[0].paint);
  // Undoing everything must also remove the group and put both sources back in the layer in their
  // old order.
  while (editor.doc.undoStack.length) editor.doc.undo();
  expect(editor.doc.get('layer')!.children).toEqual(['a', 'b', 'open']);
});

test('selected regions are painted by the controls and cleared by Delete', async () => {
  const { app, editor, click, drag, key } = hand;
  await run('paintRegions.make');
  app.setTool('region-select');
  click([120, 150]);
  click([220, 150], { shift: true });
  // The chosen faces are red and unfilled, hence 'mixed'. The selected object is still the group
  // as a whole.
  expect([editor.topSelection(), commonStyleValue(editor, 'fill')]).toEqual([[group().id], 'mixed']);
  applyStyleToSelection(editor, { fill: BLUE });
  expect([fillAt(120, 150), fillAt(175, 150), fillAt(220, 150)]).toEqual([BLUE, RED, BLUE]);
  const { doc } = editor;
  // An edit of paints across the document must also reach paints that were given to regions, which
  // the group itself stores.
  doc.transact('Swatch', () =>
    doc.updateAll(changeNodePaints(doc.nodes.values(), paint => (deepEqual(paint, BLUE) ? GREEN : paint))),
  );
  expect([fillAt(120, 150), fillAt(175, 150)]).toEqual([GREEN, RED]);
  // While regions are selected, this command empties them and keeps the group. Further down, with
  // the group selected but no regions, it deletes the group.
  await run('edit.clear');
  expect([fillAt(120, 150), fillAt(175, 150), fillAt(220, 150)]).toEqual([null, RED, null]);
  key('Escape');
  expect(editor.regionSelection).toBeNull();
  // The rectangle ends at x = 210, so it covers two faces and just 10 of the 50 units of the
  // third, which isn't selected.
  drag([
    [90, 90],
    [210, 210],
  ]);
  expect(editor.regionSelection!.faces).toHaveLength(2);
  editor.select(['open']);
  expect(editor.regionSelection).toBeNull();
  editor.select([group().id]);
  applyStyleToSelection(editor, { strokeWidth: 3 });
  expect(
    paint().strokes.every(style => style?.strokeWidth === 3 && style.stroke === paint().strokes[0]!.stroke),
  );
  await run('edit.clear');
  expect(group()).toBeUndefined();
});

test('regions are painted alike alone, beside other objects and within a group, and keep their sources', () => {
  const { editor, app, click, steps } = hand;
  const { doc } = editor;
  click([175, 150]);
  // The Paint Bucket has to be put away first, since with it the controls would change the next
  // paint instead of the regions.
  app.setTool('region-select');
  const sources = doc.children(group().id);
  doc.transact('Group', () => {
    doc.insert(createGroup([], { id: 'around' }), 'layer');
    doc.move(doc.insert(rectPath('beside', 0, 0, 9, 9, { fill: RED }), 'layer').id, 'around');
  });
  const look = () => {
    const { fills, strokes } = paint();
    return [fills, strokes.map(style => [style?.stroke, style?.strokeWidth])];
  };
  const before = look();
  // Makes three edits on the given selection, notes the look, and undoes them, so that every call
  // starts from the same state and the returned looks can be compared.
  const restyle = (...ids: string[]) => {
    editor.select(ids);
    expect([commonStyleValue(editor, 'fill'), editedPaints(editor).nodes.includes(group())]).toEqual([
      'mixed',
      false,
    ]);
    const known = steps().length;
    applyStyleToSelection(editor, { strokeWidth: 5 });
    // Adds 1 to the width of 5 that was just set, which gives the 6 expected below.
    changeEach(editor, 'strokeWeight', { by: 1 }, 'Stroke Weight', 'weight');
    applyStyleToSelection(editor, { fill: GREEN });
    expect([commonStyleValue(editor, 'fill'), commonStyleValue(editor, 'strokeWidth')]).toEqual([GREEN, 6]);
    expect(steps().length - known).toBe(3);
    // The edits must go to the paint of the regions, so the hidden sources have to be the same as
    // before.
    expect(doc.children(group().id)).toEqual(sources);
    const restyled = look();
    for (let step = 0; step < 3; step++) doc.undo();
    expect(look()).toEqual(before);
    return restyled;
  };
  const alone = restyle(group().id);
  expect(alone).toEqual([Array(3).fill(GREEN), Array(alone[1].length).fill([RED, 6])]);
  expect(restyle(group().id, 'beside')).toEqual(alone);
  doc.transact('Group', () => doc.move(group().id, 'around'));
  expect(restyle('around')).toEqual(alone);

  // With the Paint Bucket, the same controls choose the paint of the next click.
  app.setTool('paint-bucket');
  applyStyleToSelection(editor, { fill: BLUE });
  expect([look(), doc.get('beside')!.fill, editor.style.fill]).toEqual([before, RED, BLUE]);
});

test('gradients of regions are changed one by one, alone and beside other objects', () => {
  const { editor, app, click, steps } = hand;
  const fade = (...colors: string[]): GradientPaint => ({
    type: 'linear',
    angle: 0,
    stops: colors.map((color, offset) => ({ offset, color })),
  });
  const [dawn, dusk] = [fade('#ff0000', '#ffff00'), fade('#0000ff', '#00ffff')];
  editor.setStyle({ fill: dawn });
  click([175, 150]);
  editor.doc.transact('Fill', () => editor.doc.update('open', { fill: dusk }));
  app.setTool('selection');
  const seen = () => [fillAt(120, 150), fillAt(175, 150), editor.doc.get('open')!.fill];
  const reverse = (...ids: string[]) => {
    editor.select(ids);
    const before = steps().length;
    changeEach(editor, 'gradient', { edit: 'reverse', of: 'fill' }, 'Reverse Gradient');
    expect(steps().length - before).toBe(1);
  };
  // Only the middle region has a gradient, so the red one beside it must come through unchanged.
  // The path isn't selected and keeps its colors too.
  reverse(group().id);
  expect(seen()).toMatchObject([RED, fade('#ffff00', '#ff0000'), dusk]);
  // The second reversal brings the region back to its first order, while the path is reversed for
  // the first time. Both changes share one undo step.
  reverse(group().id, 'open');
  expect(seen()).toMatchObject([RED, dawn, fade('#00ffff', '#0000ff')]);
});

test('a graphic style paints what is seen, and is followed until a region gets another paint', () => {
  const { editor, click } = hand;
  const { doc } = editor;
  click([175, 150]);
  click([120, 100], { shift: true });
  // Takes the first style with both a fill and a stroke, so that the checks of faces and of edges
  // each have something to compare.
  const [{ id, style }] = graphicStylesOf(doc).filter(({ style }) => style.fill && style.stroke);
  const sources = () => group().children.map(child => doc.get(child)!);
  const hidden = sources().map(({ fill }) => fill);
  applyGraphicStyle(editor, style, id);
  for (const x of [120, 175, 220]) expect(fillAt(x, 150)).toEqual(style.fill);
  for (const stroke of paint().strokes) expect(stroke).toMatchObject({ stroke: style.stroke });
  expect(sources().map(({ fill }) => fill)).toEqual(hidden);
  expect(linkedGraphicStyle(doc, group())?.id).toBe(id);
  doc.undo();
  expect([fillAt(120, 150), fillAt(175, 150)]).toEqual([RED, BLUE]);
  doc.redo();
  editor.setStyle({ fill: GREEN });
  // Painting a single region makes the group differ from its style, so the link has to end here.
  click([220, 150]);
  expect([fillAt(220, 150), linkedGraphicStyle(doc, group())]).toEqual([GREEN, null]);
});

test('gaps are chosen in a dialog that shows them, as one step', async () => {
  const { editor, steps } = hand;
  editor.select(['open']);
  await run('paintRegions.make');
  const count = () => regionMap(editor.doc, group()).faces.length;
  expect(count()).toBe(0);
  const choose = async (value: string) => {
    // The dialog opens some time after the command starts. Throwing makes waitFor try again until
    // the list is there.
    const size = await vi.waitFor(() => {
      const select = topDialog()?.querySelector<HTMLSelectElement>('[aria-label="Paint stops at"]');
      if (!select) throw new Error('No list');
      return select;
    });
    size.value = value;
    // Setting the value from code fires no event, so the dialog has to be told.
    size.dispatchEvent(new Event('change'));
  };
  // The command isn't awaited yet, because it ends when the dialog closes. Awaiting it here would
  // block the test.
  let done = run('paintRegions.gapOptions');
  await choose('large');
  // The choice already shows in the document while the dialog is open: the 8 units are bridged and
  // one face appears. Cancel has to bring the count back to 0.
  expect(count()).toBe(1);
  expect(topDialog()!.textContent).toContain('Gaps found: 1');
  await pressInDialog('Cancel');
  await done;
  expect(count()).toBe(0);
  done = run('paintRegions.gapOptions');
  await choose('large');
  const close = [...topDialog()!.querySelectorAll('button')].find(({ textContent }) =>
    /Close Gaps/.test(textContent),
  );
  // The gap becomes a path, so none is left to be found, although the region stays closed.
  close!.click();
  expect(topDialog()!.textContent).toContain('Gaps found: 0');
  await pressInDialog('OK');
  await done;
  expect(steps()).toEqual(['Make Paint Regions', 'Gap Options']);
  expect([count(), editor.doc.children(group().id).map(({ name }) => name)]).toEqual([1, ['', 'Gap']]);

  // Releasing removes the very group that is isolated. Isolation must end with it, and the path
  // and its gap path end up selected.
  await run('object.isolate');
  await run('paintRegions.release');
  expect([editor.isolation, editor.topSelection().length]).toEqual([null, 2]);
  // With nothing selected there is no group to change, so the dialog sets the preference instead.
  editor.clearSelection();
  done = run('paintRegions.gapOptions');
  await choose('medium');
  await pressInDialog('OK');
  await done;
  expect(hand.app.prefs.get('regionGaps')).toMatchObject({ size: 'medium' });
});

test('Swap Fill and Stroke also reaches regions inside a group, where they look alike', () => {
  const { editor, click } = hand;
  click([175, 150]);
  const { doc } = editor;
  const other = rectPath('other', 0, 0, 9, 9, { fill: RED, stroke: BLUE });
  doc.transact('Group', () => {
    const { id } = doc.insert(createGroup([]), 'layer');
    doc.move(group().id, id, 0);
    doc.insert(other, id, 1);
    editor.select([id]);
  });
  // Sets ignore which face or edge has which paint, and how many share it. An edge without a
  // stroke counts as null.
  const looks = () => {
    const { fills, strokes } = paint();
    return [fills, strokes.map(style => style?.stroke ?? null)].map(paints => new Set(paints));
  };
  hand.app.setTool('region-select');
  editor.select(editor.topSelection());
  const mixed = looks();
  swapFillStroke(editor);
  // The fills of the regions are red, blue and none, so there is no single paint to swap and they
  // stay. The plain object beside them is still swapped.
  expect([looks(), doc.get('other')]).toMatchObject([mixed, { fill: BLUE, stroke: RED }]);
  applyStyleToSelection(editor, { fill: GREEN, stroke: RED });
  swapFillStroke(editor);
  expect(looks()).toEqual([new Set([RED]), new Set([GREEN])]);
  expect(doc.get('other')).toMatchObject({ fill: RED, stroke: GREEN });
  expect(commonStyleValue(editor, 'fill')).toEqual(RED);
  // Edges without a stroke get one of the current weight.
  applyStyleToSelection(editor, { stroke: null });
  swapFillStroke(editor);
  // The 3 is the stroke width that the setup gave to the current style.
  expect(new Set(paint().strokes.map(style => style?.strokeWidth))).toEqual(new Set([3]));
});
