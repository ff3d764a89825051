/*
 * Checks the lines that appearanceRows derives from the selection and what the row actions do to
 * the document. The helper open puts a fresh editor into the shared variable, and the other
 * helpers read that variable on each call, so open has to come first in a test. Rows are looked up
 * by id and handed to the actions. Since ids encode positions, a row must be looked up again once
 * an action has changed the order.
 */
import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createText } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import {
  addPaint,
  clearAppearance,
  duplicateRow,
  moveRow,
  reduceToBasic,
  removeRow,
  toggleRow,
} from './appearance-actions';
import { type AppearanceRow, appearanceRows } from './appearance-rows';

const RED: Paint = { type: 'solid', color: '#ff0000' };
const BLACK: Paint = { type: 'solid', color: '#000000' };
const blur = makeEffect('blur')!;
const shadow = makeEffect('dropShadow')!;

let editor: Editor;
function open(ids: string[], ...nodes: Node[]): void {
  editor = new Editor(drawing(...nodes), new Preferences(null));
  editor.select(ids);
}
const path = (id: string, extra: Partial<PathNode> = {}) =>
  rectPath(id, 0, 0, 10, 10, { fill: RED, stroke: BLACK, ...extra });
/**
 * Takes the indexes of the stack items whose details are listed, not positions in the returned
 * list.
 */
const rows = (...opened: number[]) => appearanceRows(editor, item => opened.includes(item));
const texts = (...opened: number[]) => rows(...opened).map(({ text }) => text);
/**
 * The cast hides a failed lookup, which gives undefined. Ids such as item:0:effect:0 are only
 * found if item 0 is among the opened ones.
 */
const row = (id: string, ...opened: number[]) =>
  rows(...opened).find(each => each.id === id) as AppearanceRow;
/**
 * Puts hidden effects in parentheses, so that one comparison covers both order and visibility.
 */
const effects = (id = 'a') =>
  editor.doc.get(id)!.effects!.map(({ type, hidden }) => (hidden ? `(${type})` : type));
const steps = () => editor.doc.undoStack.map(({ label }) => label);

describe('the lines of the Appearance panel', () => {
  it('list the stack from the top, then what applies to the whole', () => {
    // An opacity of 0.504 gives 50.4, which is rounded to 50%.
    open(['a'], path('a', { effects: [blur], opacity: 0.504, blendMode: 'multiply' }));
    addPaint(editor, 'stroke', null);
    expect(texts()).toEqual(['Stroke', 'Stroke', 'Fill', 'Gaussian Blur', 'Opacity: 50% Multiply']);
    // Only item 2 is open, so its opacity line follows it. It says Default because the 50% belongs
    // to the whole object, not to the item.
    expect(texts(2).slice(0, 3)).toEqual(['Stroke', 'Opacity: Default', 'Stroke']);
    // Ids count from the bottom of the stack while the list starts at the top, so item:0 is the
    // last of the paint rows.
    expect(row('item:0')).toMatchObject({ kind: 'fill', paint: RED, weight: null, hidden: false });
    expect(row('item:2')).toMatchObject({ kind: 'stroke', paint: BLACK, weight: 1, holdsMore: false });
  });

  it('say where several objects differ', () => {
    open(
      ['a', 'b'],
      path('a', { fill: BLACK, strokeWidth: 3 }),
      path('b', { effects: [blur], opacity: 0.5 }),
    );
    // Both stacks consist of a fill and a stroke, so the rows remain and just their values are
    // mixed. Effects have no common list to show and shrink to a note.
    expect(texts()).toEqual(['Stroke', 'Fill', 'Mixed Effects', 'Opacity: Mixed']);
    expect([row('item:0').paint, row('item:1').weight]).toEqual(['mixed', 'mixed']);
    editor.select(['a']);
    // A second fill for one object makes the stack layouts differ. A single note then replaces all
    // fill and stroke rows.
    addPaint(editor, 'fill', 0);
    editor.select(['a', 'b']);
    expect(texts()[0]).toBe('Mixed Appearances');
  });

  it('name what texts and groups hold', () => {
    open(['t'], createText('Hi', 0, 0, { id: 't' }), createGroup([], { id: 'g' }));
    // A text has a single stack item for its characters, which is named after the type of the
    // first owner.
    expect(texts()).toEqual(['Characters', 'Opacity: Default']);
    editor.select(['g']);
    expect(texts()[0]).toBe('Contents');
  });

  it('show the style of new artwork without a selection', () => {
    open([], path('a'));
    expect(texts()).toEqual(['Stroke', 'Fill', 'Opacity: Default']);
    // Without a selection, the row stays after its paint is removed, since it stands for the fill
    // of new artwork. With no paint left, it can't be removed again.
    removeRow(editor, row('item:0'));
    expect([editor.style.fill, row('item:0').removable]).toEqual([null, false]);
    addPaint(editor, 'fill', null);
    expect(editor.style.fill).toEqual({ type: 'solid', color: '#ffffff' });
    clearAppearance(editor);
    expect(editor.style).toMatchObject({ fill: null, stroke: null });
    // Changes to the style of new artwork leave no undo steps, as they don't touch the document.
    expect(steps()).toEqual([]);
  });
});

describe('what is done with a line', () => {
  it('changes the effects of all objects, or of one fill or stroke', () => {
    const both = { effects: [blur, shadow] };
    open(['a', 'b'], path('a', both), path('b', both));
    // A move returns the id of the row at its new place, so that the caller can keep following it.
    // Position -1 is outside the list and gives null.
    expect(moveRow(editor, row('effect:0'), 1)).toBe('effect:1');
    expect(moveRow(editor, row('effect:0'), -1)).toBeNull();
    toggleRow(editor, row('effect:0'));
    expect([effects(), effects('b')]).toEqual([
      ['(dropShadow)', 'blur'],
      ['(dropShadow)', 'blur'],
    ]);
    toggleRow(editor, row('effect:0'));
    // Starting from dropShadow and blur, the copy gives dropShadow, blur, blur. Removing the first
    // leaves two blurs.
    expect(duplicateRow(editor, row('effect:1'))).toBe('effect:2');
    removeRow(editor, row('effect:0'));
    expect(effects()).toEqual(['blur', 'blur']);
    // The rejected move left no step, and the label of a toggle tells whether it hid or showed the
    // effect.
    expect(steps()).toEqual([
      'Reorder Effects',
      'Hide Effect',
      'Show Effect',
      'Duplicate Effect',
      'Delete Effect',
    ]);

    open(['a'], path('a', { appearance: [{ type: 'fill', base: true, effects: [blur] }] }));
    expect(row('item:0').holdsMore).toBe(true);
    expect(duplicateRow(editor, row('item:0:effect:0', 0))).toBe('item:0:effect:1');
    // Removing an effect of an item returns the id of that item, whereas removing an item itself
    // returns null.
    expect(removeRow(editor, row('item:0:effect:0', 0))).toBe('item:0');
    expect(editor.doc.get('a')!.appearance![0].effects).toEqual([blur]);
  });

  // Rows show the stack of the lowest object, here a. Its second effect has no counterpart in b,
  // so b must stay as it is.
  it('leaves objects alone whose fill lacks the effect', () => {
    const fill = (...own: Node['effects'] & object) => [
      { type: 'fill' as const, base: true, effects: own },
      { type: 'stroke' as const, base: true },
    ];
    open(['a', 'b'], path('a', { appearance: fill(blur, shadow) }), path('b', { appearance: fill(shadow) }));
    // A function rather than a constant, because the row has to reflect the result of the
    // preceding action.
    const second = () => row('item:0:effect:1', 0);
    toggleRow(editor, second());
    duplicateRow(editor, second());
    moveRow(editor, second(), 0);
    // Here b does have an effect at the same position, but a different one. Position alone must
    // not decide which objects are changed.
    removeRow(editor, row('item:0:effect:0', 0));
    expect(editor.doc.get('b')!.appearance![0].effects).toEqual([shadow]);
  });

  // The pathfinder effect defines the shape itself, so both ways of resetting drop the blur but
  // keep this effect.
  it('keeps how a compound shape combines its members', () => {
    const mode = { type: 'pathfinder', kind: 'minusFront' };
    for (const change of [clearAppearance, reduceToBasic]) {
      open(['g'], createGroup([], { id: 'g', compoundShape: true, effects: [mode, blur] }));
      change(editor);
      expect(editor.doc.get('g')!.effects).toEqual([mode]);
    }
  });

  it('copies, moves and removes fills and strokes', () => {
    open(['a'], path('a'));
    expect(duplicateRow(editor, row('item:0'))).toBe('item:1');
    expect(moveRow(editor, row('item:0'), 2)).toBe('item:2');
    // The copy makes fill, fill, stroke from the bottom. Moving the lowest to index 2 gives fill,
    // stroke, fill, with the object's own fill on top.
    expect(rows().map(({ kind }) => kind)).toEqual(['fill', 'stroke', 'fill', 'opacity']);
    // This removes the object's own fill. The remaining fill takes over its role, so the node
    // still has a red fill afterwards.
    expect(removeRow(editor, row('item:2'))).toBeNull();
    expect([texts(), editor.doc.get('a')!.fill]).toEqual([['Stroke', 'Fill', 'Opacity: Default'], RED]);
    reduceToBasic(editor);
    expect(editor.doc.get('a')!.appearance).toBeUndefined();
  });
});
