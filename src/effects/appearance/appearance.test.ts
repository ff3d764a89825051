/*
 * Checks how appearance stacks are edited through stack indexes: which objects are affected, which
 * item is the chosen one, and what ends up in the nodes and in the undo stack. The shared editor
 * is replaced by open, and objects must be selected before the editing functions are called, since
 * these work on the selection. Indexes count from the bottom of the stack. The last test plugs in
 * the routing that sends paint changes to the chosen item.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { effectiveAppearance } from '../../core/document/appearance';
import { createCompound, createGroup } from '../../core/document/create-node';
import type { AppearanceItem, Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { applyStyleToSelection, commonStyleValue } from '../../editing/operations/apply-paint';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { MIXED } from '../../engines/paint/paint';
import {
  appearanceSelection,
  setAppearanceTarget,
  stackInfo,
  targetedAppearanceItem,
  targetedPaintItemIndex,
  targetIndex,
} from './appearance-target';
import {
  addAppearanceItem,
  changeAppearanceItem,
  clearObjectAppearance,
  duplicateAppearanceItem,
  moveAppearanceItem,
  reduceToBasicAppearance,
  removeAppearanceItem,
  showAllHiddenAttributes,
  toggleAppearanceItem,
} from './edit-appearance';
import { effectsAt, effectsPatch, effectTargets } from './effect-places';
import { APPEARANCE_ITEM } from './paint-routing';

const solid = (color: string): Paint => ({ type: 'solid', color });
const [RED, BLUE, WHITE, BLACK] = ['#ff0000', '#0000ff', '#ffffff', '#000000'].map(solid);
/**
 * Items marked as base stand for the node's own fill and stroke. Their paint is stored in the
 * fields of the node, so the items carry none.
 */
const FILL: AppearanceItem = { type: 'fill', base: true };
const STROKE: AppearanceItem = { type: 'stroke', base: true };

let editor: Editor;
/**
 * Nodes in an inner array belong together: the first one is the parent of those after it.
 */
const open = (...nodes: Parameters<typeof drawing>) => {
  editor = new Editor(drawing(...nodes), new Preferences(null));
};
/**
 * Sets no stroke, so the first stroke added in a test becomes the node's own one instead of an
 * extra item.
 */
const path = (id: string, extra: Partial<PathNode> = {}) =>
  rectPath(id, 0, 0, 10, 10, { fill: RED, ...extra });
const node = (id = 'a') => editor.doc.get(id)! as PathNode;
/**
 * Marks own items with a star, as in fill*,stroke*, so that a test can see which item holds the
 * node's paint.
 */
const types = (id = 'a') =>
  effectiveAppearance(node(id))
    .map(({ type, base }) => (base ? `${type}*` : type))
    .join();

describe('the objects whose appearance is edited', () => {
  it('are compound paths whole, but no layers unless one was picked', () => {
    open([createCompound([], {}, { id: 'c' }), path('c1'), path('c2')], path('a'));
    editor.select(['c1', 'c2', 'a']);
    // Both parts lead to the same compound path, which is listed once, at the place of the first
    // part.
    expect(appearanceSelection(editor)).toEqual(['c', 'a']);
    expect(stackInfo(editor)).toMatchObject({ same: true, items: [FILL, STROKE] });
    // The layer only counts as picked while the version matches that of the selection. The next
    // select makes it outdated.
    editor.layerTarget = { id: 'layer', version: editor.selection.version };
    expect(stackInfo(editor)).toMatchObject({ items: [{ type: 'contents' }] });
    // Effects have targets of their own here: they still go to the selected objects, although the
    // stack is now that of the layer.
    expect(effectTargets(editor).map(({ id }) => id)).toEqual(['c', 'a']);
    editor.select(['a']);
    expect(appearanceSelection(editor)).toEqual(['a']);
  });

  it('keep a chosen item only while they are the same, also after undo', () => {
    open(path('a'), path('b'));
    editor.select(['a']);
    addAppearanceItem(editor, 'fill');
    // A new item goes on top if no position is given and becomes the chosen one. The stack was
    // fill and stroke, so its index is 2, and it copies the red fill.
    expect([targetIndex(editor), targetedAppearanceItem(editor)?.item.fill]).toEqual([2, RED]);
    changeAppearanceItem(editor, 2, { fill: BLUE });
    editor.doc.undo();
    expect(targetIndex(editor)).toBe(2);
    editor.select(['a', 'b']);
    // Asking for the index while other objects are selected drops the choice for good. That is why
    // it is still null when a alone is selected again.
    expect([stackInfo(editor)?.same, targetIndex(editor)]).toEqual([false, null]);
    editor.select(['a']);
    expect(targetIndex(editor)).toBeNull();
    setAppearanceTarget(editor, 0);
    // Item 0 is the object's own fill. New effects can go to it, but it isn't reported as an item
    // with its own paint.
    expect([targetedPaintItemIndex(editor), targetedAppearanceItem(editor)]).toEqual([0, null]);
  });
});

describe('fills and strokes', () => {
  beforeEach(() => {
    open(path('a'));
    editor.select(['a']);
  });

  it('start with the paint that the object lacks', () => {
    // A stroke of width 0 counts as lacking too, so adding one has to bring the width back to 1.
    editor.doc.transact('None', () => editor.doc.update('a', { fill: null, strokeWidth: 0 }));
    expect([addAppearanceItem(editor, 'fill'), addAppearanceItem(editor, 'stroke')]).toEqual([0, 1]);
    expect(node()).toMatchObject({ fill: WHITE, stroke: BLACK, strokeWidth: 1 });
    // The own fill and stroke were enough to hold the new paints, so no list of items is stored.
    expect(node().appearance).toBeUndefined();
    expect(editor.doc.undoLabel).toBe('Add New Stroke');
  });

  it('are added above a given one, looking like the topmost of their type', () => {
    addAppearanceItem(editor, 'stroke');
    changeAppearanceItem(editor, 1, { strokeWidth: 5, dash: [3], opacity: 0.5 });
    // The new stroke goes directly above item 0 and pushes the own stroke from 1 to 2. It copies
    // paint, width and dashes of the topmost stroke.
    expect(addAppearanceItem(editor, 'stroke', 0)).toBe(1);
    expect(addAppearanceItem(editor, 'fill', 0)).toBe(1);
    expect(types()).toBe('fill*,fill,stroke,stroke*');
    expect(node()).toMatchObject({ strokeWidth: 5, dash: [3], opacity: 1 });
    // After the fill was also inserted at 1, the added stroke is at index 2. The opacity of the
    // item it was modelled on isn't copied.
    expect(node().appearance![2]).toMatchObject({ stroke: BLACK, strokeWidth: 5, dash: [3] });
    expect(node().appearance![2].opacity).toBeUndefined();
  });

  it('are copied with all they have, the own ones of the object too', () => {
    changeAppearanceItem(editor, 0, { opacity: 0.5 });
    duplicateAppearanceItem(editor, 0);
    // The own item has no paint in the list, so the copy must take the red from the node. Opacity
    // is copied from the item.
    expect(node().appearance).toEqual([
      { ...FILL, opacity: 0.5 },
      { type: 'fill', fill: RED, opacity: 0.5 },
      STROKE,
    ]);
    expect(targetIndex(editor)).toBe(1);
  });

  it('give their place to another one of their type when the own one is removed', () => {
    const brush: Partial<PathNode> = { brushPressure: [[0, 1]] };
    editor.doc.transact('Set', () => editor.doc.update('a', { stroke: BLUE, strokeCap: 'round', ...brush }));
    addAppearanceItem(editor, 'stroke');
    // Clears the cap and the brush of the extra stroke, so that the two strokes differ in what
    // they lack as well as in what they have.
    changeAppearanceItem(editor, 2, {
      stroke: RED,
      strokeWidth: 7,
      strokeCap: undefined,
      brushPressure: undefined,
      blendMode: 'multiply',
    } as object);
    removeAppearanceItem(editor, 1);
    // The remaining stroke moves into the node's fields. What it lacks must be reset as well, or
    // the round cap and the brush of the removed stroke would show up on it.
    expect(node()).toMatchObject({
      stroke: RED,
      strokeWidth: 7,
      strokeCap: 'butt',
      brushPressure: undefined,
    });
    expect(node().appearance).toEqual([FILL, { ...STROKE, blendMode: 'multiply' }]);
    removeAppearanceItem(editor, 0);
    // The stroke is still at index 1, since the removed own fill keeps its place as an item
    // without paint. Once both paints are gone, the list is dropped.
    removeAppearanceItem(editor, 1);
    expect([node().fill, node().stroke, node().appearance, targetIndex(editor)]).toEqual([
      null,
      null,
      undefined,
      null,
    ]);
    removeAppearanceItem(editor, 9);
    expect(editor.doc.undoLabel).toBe('Remove Item');
  });

  it('move, and are hidden and shown with all hidden effects', () => {
    addAppearanceItem(editor, 'fill');
    // The choice follows the moved item from 2 to 0. With three items, 3 is no valid position, so
    // the second move is refused.
    expect(moveAppearanceItem(editor, 2, 0)).toBe(true);
    expect([types(), targetIndex(editor), moveAppearanceItem(editor, 0, 3)]).toEqual([
      'fill,fill*,stroke*',
      0,
      false,
    ]);
    toggleAppearanceItem(editor, 0);
    expect([node().appearance![0].hidden, editor.doc.undoLabel]).toEqual([true, 'Hide Appearance Item']);
    const hidden = [{ type: 'blur', radius: 2, hidden: true }];
    // Hides the same effect in two places, on the object and on item 1, while item 0 is hidden
    // itself. Showing everything has to reach all three.
    editor.doc.transact('Blur', () => {
      editor.doc.update('a', { effects: hidden });
      editor.doc.update('a', effectsPatch(node(), 1, hidden));
    });
    expect(effectsAt(node(), 1)).toBe(hidden);
    showAllHiddenAttributes(editor);
    const shown = [{ type: 'blur', radius: 2 }];
    expect([effectsAt(node()), effectsAt(node(), 1), node().appearance![0].hidden]).toEqual([
      shown,
      shown,
      undefined,
    ]);
    const steps = editor.doc.undoStack.length;
    showAllHiddenAttributes(editor);
    // With nothing left to show, no empty undo step is added.
    expect(editor.doc.undoStack).toHaveLength(steps);
  });

  it('are cleared, or reduced to the own ones of the object', () => {
    const style = { effects: [{ type: 'blur' }], opacity: 0.5 };
    editor.doc.transact('Set', () => editor.doc.update('a', style));
    addAppearanceItem(editor, 'fill');
    reduceToBasicAppearance(editor);
    // Reducing keeps the own paints and the opacity of the object but drops added items and
    // effects. Clearing, below, resets paints and opacity too.
    expect(node()).toMatchObject({ fill: RED, opacity: 0.5, effects: [], appearance: undefined });
    clearObjectAppearance(editor);
    expect(node()).toMatchObject({ fill: null, stroke: null, opacity: 1 });
  });
});

it('keeps what groups hold when their appearance is cleared', () => {
  open([createGroup([], { id: 'g' }), path('a')]);
  editor.select(['g']);
  // The contents of the group are item 0 of its stack, so the first fill gets index 1.
  expect(addAppearanceItem(editor, 'fill')).toBe(1);
  expect(types('g')).toBe('contents,fill');
  // Contents can be neither copied nor removed, which is reported as false.
  expect([duplicateAppearanceItem(editor, 0), removeAppearanceItem(editor, 0)]).toEqual([false, false]);
  clearObjectAppearance(editor);
  // Clearing affects the group's own stack. The path inside keeps its red fill.
  expect([(editor.doc.get('g') as Node).appearance, node().fill]).toEqual([undefined, RED]);
});

it('sends the paint controls to the chosen item, and the rest of a style to the objects', () => {
  const leave = plug(paintStyleHooks, APPEARANCE_ITEM);
  open(path('a'), path('b'));
  editor.select(['a', 'b']);
  addAppearanceItem(editor, 'stroke');
  // The first call filled the missing own stroke, so a second one is needed to get an extra item,
  // which is then the chosen one.
  addAppearanceItem(editor, 'stroke');
  const steps = editor.doc.undoStack.length;
  applyStyleToSelection(editor, { stroke: BLUE, strokeWidth: 4, opacity: 0.5 }, 'Style');
  // The style is split between item and objects, yet the user must be able to undo it in one step.
  expect(editor.doc.undoStack).toHaveLength(steps + 1);
  for (const id of ['a', 'b']) {
    // Paint and weight went to the chosen item, so the own stroke is unchanged. Opacity went to
    // the objects.
    expect(node(id)).toMatchObject({ stroke: BLACK, strokeWidth: 1, opacity: 0.5 });
    expect(node(id).appearance!.at(-1)).toMatchObject({ stroke: BLUE, strokeWidth: 4 });
  }
  // The chosen item is a stroke and answers for the stroke only. The fill is still read from the
  // objects.
  expect([commonStyleValue(editor, 'stroke'), commonStyleValue(editor, 'fill')]).toEqual([BLUE, RED]);
  editor.doc.transact('One', () => {
    const items = node('b').appearance!;
    // Only the paint differs now. The stacks still have the same layout, so the item stays chosen
    // and reports a mixed value.
    editor.doc.update('b', { appearance: items.with(-1, { ...items.at(-1)!, stroke: RED }) });
  });
  expect(commonStyleValue(editor, 'stroke')).toBe(MIXED);
  // Without the hooks, the controls read the objects' own stroke again, which is black in both.
  leave();
  expect(commonStyleValue(editor, 'stroke')).toEqual(BLACK);
});
