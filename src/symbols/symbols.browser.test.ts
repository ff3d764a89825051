/*
 * Checks symbols through the commands, the pointer and the canvas: making them, editing them in
 * place, nesting, masks, shared editing, overrides and deletion. Each test calls open first,
 * because pixel reads the hand that it stores. Many tests rest on one rule: while a symbol is
 * edited it stands in the drawing instead of under 'symbols', and however the editing ends, it has
 * to be back there. The state to compare is symbolEdit, isolation and selection of the editor
 * together with the parent of the symbol.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createGroup } from '../core/document/create-node';
import { Document } from '../core/document/document';
import { asDrawn } from '../core/document/edited-in-place';
import type { Node } from '../core/document/node';
import type { SolidPaint } from '../core/document/paint-types';
import { isInstance, makeInstance, type SymbolInstance } from '../core/document/symbol-records';
import { rotateMatrix, translateMatrix } from '../core/geometry/matrix';
import { applyStyleToSelection, commonStyleValue } from '../editing/operations/apply-paint';
import {
  editOpacityMask,
  finishMaskEditing,
  makeOpacityMask,
} from '../paint/transparency/change-opacity-masks';
import { installSymbols } from './install';
import { createSymbol, getSymbol, symbolDefinitions } from './model/symbol-store';
import { paintSymbolOverlay } from './symbol-overlay';
import { selectedPanelSymbols, setPanelSymbols } from './symbol-selection';

let hand: Hand;
afterEach(() => hand.close());

const solid = (color: string): SolidPaint => ({ type: 'solid', color });

/** Opens a drawing in which the symbol A, a red square of 20 points, stands at 100, 100, turned by 45 degrees at 200, 100. */
async function open(...more: Node[]) {
  const doc = drawing(...more);
  doc.transact('Prepare', () => {
    const { id } = createSymbol(doc, { name: 'A' });
    doc.insert(rectPath('part', 0, 0, 20, 20, { fill: solid('#ff0000') }), id);
    doc.insert(makeInstance(id, translateMatrix(100, 100), { id: 'one' }), 'layer');
    const turned = rotateMatrix(45, 200, 100);
    // Takes just the turn from the matrix and sets the offset by hand, so the corner of the square
    // lands on 200, 100. The square then hangs below that point as a diamond, with 200, 110 inside
    // it.
    doc.insert(
      makeInstance(id, [turned[0], turned[1], turned[2], turned[3], 200, 100], { id: 'two' }),
      'layer',
    );
  });
  hand = await startHand(doc, installSymbols);
  hand.app.setTool('selection');
  // Binding lets tests take run out of the result and call it alone. The symbol is a function
  // because an update replaces the record.
  return { ...hand, doc, run: hand.app.commands.run.bind(hand.app.commands), symbol: () => byName(doc, 'A') };
}

const byName = (doc: Document, name: string) => symbolDefinitions(doc).find(each => each.name === name)!;
/** The color that the canvas shows at a document point. */
const pixel = (x: number, y: number) => {
  const { app, editor } = hand;
  const renderer = app.views.get(editor)!;
  // Draws first, so the color belongs to the current state of the document and not to the last
  // frame.
  renderer.renderNow();
  const at = editor.view.toScreen(x, y);
  // Screen positions are in CSS pixels, the canvas in device pixels.
  const [px, py] = [Math.round(at.x * editor.view.dpr), Math.round(at.y * editor.view.dpr)];
  return [...renderer.actx.getImageData(px, py, 1, 1).data.slice(0, 3)];
};

it('makes a symbol of what is selected and leaves an instance in its place', async () => {
  const { doc, editor, run, app } = await open(rectPath('a', 0, 0, 40, 40), rectPath('b', 20, 0, 40, 40));
  editor.select(['a', 'b']);
  // Not awaited yet: the command ends only after the dialog is answered below.
  const done = run('symbol.new');
  await vi.waitFor(() => expect(topDialog()?.querySelector('input')?.value).toBe('New Symbol 2'));
  const dialog = topDialog()!;
  dialog.querySelector('input')!.value = ' ';
  await pressInDialog('OK');
  // A name of spaces counts as empty, and the dialog stays open for another try.
  expect(dialog.querySelector('[role=alert]')!.textContent).toBe('Enter a name for the symbol.');
  dialog.querySelector('input')!.value = 'Pair';
  dialog.querySelector<HTMLElement>('[aria-label="Top left"]')!.click();
  await pressInDialog('OK');
  await done;
  const symbol = byName(doc, 'Pair');
  // The selected nodes themselves become the art, in their order. Together they reach from 0, 0 to
  // 60, 40, so the top left registration point is 0, 0.
  expect(symbol).toMatchObject({ children: ['a', 'b'], symbolDef: { reg: { x: 0, y: 0 } } });
  expect(editor.selectedNodes()).toMatchObject([{ type: 'instance', symbol: symbol.id }]);
  expect(selectedPanelSymbols(editor)).toEqual([symbol.id]);
  // The chosen registration point is kept as a preference.
  expect(app.prefs.get('symbolRegistration')).toBe('tl');
});

it('the pointer outlines only the box of an instance with hundreds of parts', async () => {
  const { doc, editor, symbol } = await open();
  // The columns repeat every 30 cells while each cell sits a thirtieth of a point lower than the
  // one before, so outlines of single cells would run all through the box.
  const cells = Array.from({ length: 600 }, (_, i) => rectPath(`c${i}`, (i % 30) * 0.6, i / 30, 0.6, 1));
  doc.transact('Add', () => cells.forEach(cell => void doc.insert(cell, symbol().id)));
  editor.hover = 'one';
  // A separate blank canvas, so that whatever is found on it comes from the overlay.
  const context = Object.assign(document.createElement('canvas'), { width: 900, height: 900 }).getContext(
    '2d',
  )!;
  paintSymbolOverlay(context, editor);
  const [from, to] = [editor.view.toScreen(100, 100), editor.view.toScreen(120, 120)];
  const painted = (x: number, y: number, side: number) =>
    context.getImageData(x, y, side, side).data.some(value => value > 0);
  // Looks at a corner of the box for the outline, then at the inside, 3 pixels in from each edge,
  // which has to be empty.
  expect(painted(from.x - 2, from.y - 2, 4)).toBe(true);
  expect(painted(from.x + 3, from.y + 3, to.x - from.x - 6)).toBe(false);
});

it('edits a symbol in place of an instance, and leaves it by Escape or undo', async () => {
  const { doc, editor, doubleClick, run, symbol } = await open();
  const { id } = symbol();
  expect(pixel(200, 110)).toEqual([255, 0, 0]);
  doubleClick([200, 110]);
  await vi.waitFor(() => expect(editor.symbolEdit).toBe(id));
  // Upright now, the art covers another place, and the other instance stays where it was.
  expect([pixel(192, 108), pixel(210, 110), pixel(110, 110)]).toEqual([
    [255, 255, 255],
    [255, 0, 0],
    [255, 140, 140],
  ]);
  expect(editor.isolation).toBe(id);
  // The symbol stands in the layer during the edit, but asDrawn still gives the children that the
  // layer had before.
  expect(asDrawn(doc).get('layer')!.children).toEqual(['one', 'two']);
  // Stays open over both colors, so the instances have to follow changes that aren't committed
  // yet.
  const drag = doc.begin('Recolor');
  for (const color of ['#0000ff', '#00ff00']) {
    doc.update('part', { fill: solid(color) });
    // Other instances follow at once, also where only what changes is drawn anew.
    hand.app.views.get(editor)!.slowScene = true;
    expect(pixel(110, 110)).toEqual(color === '#00ff00' ? [140, 255, 140] : [140, 140, 255]);
  }
  drag.commit();
  editor.select(['part']);
  await run('object.exitIsolation');
  // Leaving selects the instance through which the symbol was entered, not the part that was
  // selected inside it.
  expect([editor.symbolEdit, editor.isolation, [...editor.selection]]).toEqual([null, null, ['two']]);
  expect([pixel(200, 110), pixel(110, 110)]).toEqual([
    [0, 255, 0],
    [0, 255, 0],
  ]);
  doc.undo();
  // Leaving is part of the undo history, so undo goes back into the symbol.
  expect(editor.symbolEdit).toBe(id);
  doc.redo();
  // Nobody would see that a part of the symbol is selected.
  expect([...editor.selection]).toEqual([]);
  doc.undo();
  doc.undo();
  // The three undos take back leaving, the new color and entering, in that order.
  doc.undo();
  expect([editor.symbolEdit, getSymbol(doc, id)!.parent]).toEqual([null, 'symbols']);
  expect(pixel(200, 110)).toEqual([255, 0, 0]);
});

it('blends with what is dragged beneath it', async () => {
  const { app, doc, editor } = await open(rectPath('under', 100, 100, 20, 20, { fill: solid('#00ffff') }));
  doc.transact('Multiply', () => doc.update('part', { blendMode: 'multiply' }));
  // Multiplying red with cyan leaves no channel, hence black. Over yellow the red channel
  // survives, and over blue it is gone again, so an outdated picture of what lies beneath would
  // show in either step of the loop.
  expect(pixel(110, 110)).toEqual([0, 0, 0]);
  const drag = doc.begin('Recolor');
  for (const [color, seen] of [
    ['#ffff00', [255, 0, 0]],
    ['#0000ff', [0, 0, 0]],
  ] as const) {
    doc.update('under', { fill: solid(color) });
    const renderer = app.views.get(editor)!;
    // Too slow to be drawn in parts: all that stays is kept as pictures.
    Object.assign(renderer, { slowScene: true, lastRenderMs: Number.POSITIVE_INFINITY });
    expect(pixel(110, 110)).toEqual(seen);
  }
  drag.cancel();
});

it('refuses a symbol in itself', async () => {
  const { app, doc, editor, run, symbol } = await open();
  const notify = vi.spyOn(app, 'notify');
  editor.select(['one']);
  await run('edit.copy');
  // The copy is made before the editing starts, so both commands below try to put an instance of A
  // into A.
  await run('symbol.edit');
  setPanelSymbols(editor, [symbol().id]);
  // Counted after entering the symbol, so only what the two commands do can change it.
  const before = doc.nodes.size;
  for (const command of ['edit.pasteInPlace', 'symbol.place']) await run(command);
  expect([doc.nodes.size, notify.mock.calls.map(([text]) => text)]).toEqual([
    before,
    ['A symbol cannot be placed in itself.', 'A symbol cannot be placed in itself.'],
  ]);
});

it('edits symbols in each other, a level after the other, also in a file that was saved meanwhile', async () => {
  const { doc, editor, run, symbol, app } = await open();
  const inner = symbol().id;
  const outer = doc.transact('Nest', () => {
    const { id } = createSymbol(doc, { name: 'Outer' });
    doc.insert(makeInstance(inner, undefined, { id: 'inner' }), id);
    doc.insert(rectPath('beside', 40, 0, 9, 9), id);
    doc.insert(makeInstance(id, translateMatrix(300, 100), { id: 'outer' }), 'layer');
    return id;
  });
  // Null stands for an editor in which no symbol has been edited yet as well as for one that has
  // left it.
  const edited = () => [editor.symbolEdit ?? null, editor.isolation, ...editor.selection];
  await run('symbol.edit', { id: 'outer' });
  await run('object.isolate', { id: 'beside' });
  await run('object.exitIsolation');
  // Leaving the isolated path goes up by one level only. The symbol around it is still being
  // edited.
  expect(edited()).toEqual([outer, outer, 'beside']);
  await run('symbol.edit', { id: 'inner' });
  expect(edited()).toEqual([inner, inner]);
  // Saved in the middle of the nested edit. The clone keeps the two documents from sharing
  // objects.
  const saved = Document.fromJSON(structuredClone(doc.toJSON()));
  const reopened = app.addDocument(saved);
  expect([reopened.symbolEdit, reopened.isolation]).toEqual([inner, inner]);
  app.activate(editor);
  await run('symbol.exitEdit');
  // Leaving the inner symbol returns to the outer one, with the instance that led inward selected.
  expect(edited()).toEqual([outer, outer, 'inner']);
  // One that isn't in the other ends it first.
  await run('symbol.edit', { id: 'one' });
  expect([...edited(), doc.get(outer)!.parent]).toEqual([inner, inner, 'symbols']);
  // The row of the symbol heads the Layers panel, where Delete means the art in it.
  editor.select([inner]);
  await run('edit.clear');
  // The art is gone, but the symbol itself stays and is still being edited.
  expect([editor.symbolEdit, doc.get(inner)!.children]).toEqual([inner, []]);
  doc.undo();
  doc.transact('Delete Layer', () => {
    // Comes first, so the document still has a layer when the one holding the edited symbol is
    // removed. The symbol must not be deleted with it.
    doc.addLayer();
    doc.remove('layer');
  });
  expect([...edited(), doc.get(inner)!.parent]).toEqual([null, null, 'symbols']);
});

it('shows a symbol that is edited in another one only there', async () => {
  const { doc, run, symbol } = await open();
  doc.transact('Nest', () => {
    const { id } = createSymbol(doc, { name: 'Outer' });
    doc.insert(makeInstance(symbol().id, [0.5, 0, 0, 0.5, 0, 0], { id: 'inner' }), id);
    doc.insert(makeInstance(id, translateMatrix(300, 100), { id: 'outer' }), 'layer');
    doc.insert(makeInstance(id, translateMatrix(300, 200), { id: 'again' }), 'layer');
  });
  await run('symbol.edit', { id: 'outer' });
  await run('symbol.edit', { id: 'inner' });
  // While edited, the inner symbol has its full 20 points and reaches 320, so 312 is red. At half
  // size it would end at 310.
  expect(pixel(312, 112)).toEqual([255, 0, 0]);
  // In the second instance of Outer the inner art keeps its half size: 305 differs from the empty
  // place at 330, and 312 doesn't.
  expect(pixel(305, 205)).not.toEqual(pixel(330, 205));
  expect(pixel(312, 212)).toEqual(pixel(330, 212));
});

it('finishes a mask that is edited in a symbol before the symbol leaves the drawing', async () => {
  const { doc, editor, run, symbol, app } = await open();
  await run('symbol.edit', { id: 'one' });
  doc.transact('Draw', () => doc.insert(rectPath('top', 100, 100, 9, 9), symbol().id));
  editor.select(['part', 'top']);
  makeOpacityMask(editor);
  editOpacityMask(editor);
  // Another session begins in the symbol.
  const reopened = app.addDocument(Document.fromJSON(structuredClone(doc.toJSON())));
  await run('object.exitIsolation');
  // Only the masked path is left as a child. The art of the mask has gone back into the mask
  // instead of staying in the symbol.
  expect(byName(reopened.doc, 'A')).toMatchObject({ parent: 'symbols', children: ['part'] });
  expect(reopened.doc.get('part')!.opacityMask!.editing).toBeUndefined();
});

it('leads back to the mask in which a symbol was edited, and keeps the art of the symbol out of it', async () => {
  const { doc, editor, run, symbol } = await open(rectPath('a', 90, 90, 40, 40));
  editor.select(['a', 'one']);
  makeOpacityMask(editor);
  const group = editOpacityMask(editor)!;
  // Read from the group that holds the art of the mask, since that is where the instance now
  // stands.
  const [instance] = doc.get(group)!.children!;
  await run('symbol.edit', { id: instance });
  await run('object.exitIsolation');
  // Leaving the symbol leads back into the mask, not out to the layer.
  expect([editor.isolation, ...editor.selection]).toEqual([group, instance]);
  await run('symbol.edit', { id: instance });
  // Finishes the mask while the symbol is still being edited inside it. The art must then hold the
  // instance alone, and the symbol has to be under 'symbols' again.
  finishMaskEditing(editor);
  expect(doc.get('a')!.opacityMask!.art.nodes.map(({ type }) => type)).toEqual(['instance']);
  expect(symbol().parent).toBe('symbols');
});

it('stays out of what a collaborator edits, or has left open, until that symbol is edited here', async () => {
  const { doc, editor, symbol, run } = await open();
  const { id } = symbol();
  const store = doc.get('symbols')!;
  const layer = doc.get('layer')!;
  // These three records together describe an edit begun elsewhere: 'symbols' no longer lists the
  // symbol but notes the edit, the layer lists it, and its parent is the layer.
  doc.applyRemote(
    new Map<string, Node>([
      ['symbols', { ...store, children: [], editing: [{ id, index: 0, via: 'one' }] } as Node],
      ['layer', { ...layer, children: [...layer.children!, id] } as Node],
      [id, { ...symbol(), parent: 'layer' }],
    ]),
  );
  // A local change after the remote one must not draw this editor into the foreign edit.
  doc.transact('Draw', () => doc.insert(createGroup(), 'layer'));
  expect([editor.symbolEdit ?? null, editor.isolation]).toEqual([null, null]);
  // The art would cover 10, 10 if it were drawn as part of the layer. It stays hidden, while the
  // instances show in full color.
  expect([pixel(10, 10), pixel(110, 110)]).toEqual([
    [255, 255, 255],
    [255, 0, 0],
  ]);
  await run('symbol.edit', { id: 'two' });
  expect([editor.symbolEdit, editor.isolation]).toEqual([id, id]);
  // From now on the edit belongs to this editor too, and the art appears where the remote change
  // left it, at the origin.
  expect(pixel(10, 10)).toEqual([255, 0, 0]);
  await run('object.exitIsolation');
  // Leaving also clears the noted edit, so the symbol can be entered afresh afterwards.
  expect([editor.symbolEdit, symbol().parent, doc.get('symbols')]).toMatchObject([
    null,
    'symbols',
    { editing: [] },
  ]);
  await run('symbol.edit', { id: 'two' });
  expect(editor.isolation).toBe(id);
});

it('gives one part of an instance another color', async () => {
  const { doc, editor, app, click } = await open();
  app.setTool('direct-selection');
  click([110, 110]);
  // The click selects a part within one instance, so the fill read below is that of the part.
  expect(editor.symbolParts).toEqual({ instance: 'one', parts: new Set(['part']) });
  expect(commonStyleValue(editor, 'fill')).toEqual(solid('#ff0000'));
  applyStyleToSelection(editor, { fill: solid('#0000ff') });
  // The new color belongs to this instance alone: the other one keeps the red of the symbol.
  expect([pixel(110, 110), pixel(200, 110)]).toEqual([
    [0, 0, 255],
    [255, 0, 0],
  ]);
  applyStyleToSelection(editor, { fill: solid('#ff0000') });
  // Giving the part the color of the symbol again removes the override altogether instead of
  // storing an equal value.
  expect((doc.get('one') as SymbolInstance).overrides).toBeUndefined();
});

it('deletes symbols that stand in each other and keeps all that they show', async () => {
  const { doc, editor, run, symbol } = await open();
  const outer = doc.transact('Nest', () => {
    const { id } = createSymbol(doc, { name: 'Outer' });
    doc.insert(makeInstance(symbol().id, translateMatrix(0, 0), { id: 'inner' }), id);
    doc.insert(makeInstance(id, translateMatrix(300, 100), { id: 'outer' }), 'layer');
    return id;
  });
  // Both are deleted at once, although Outer contains an instance of A. That inner instance has to
  // be expanded as well, or it would refer to a symbol that is gone.
  setPanelSymbols(editor, [symbol().id, outer]);
  const done = run('symbol.delete');
  await pressInDialog('Expand Instances');
  await done;
  // Checks every node of the document, not just the layer, so an instance left over anywhere would
  // be found.
  expect([symbolDefinitions(doc), [...doc.nodes.values()].some(isInstance)]).toEqual([[], false]);
  expect([pixel(110, 110), pixel(310, 110)]).toEqual([
    [255, 0, 0],
    [255, 0, 0],
  ]);
});
