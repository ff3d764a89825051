import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../../test/fixtures/hand';
import { pressInDialog } from '../../../../test/fixtures/open-app';
import { idsBounds } from '../../../core/bounds/node-bounds';
import { createGroup, createLayer } from '../../../core/document/create-node';
import type { Document } from '../../../core/document/document';
import { asDrawn } from '../../../core/document/edited-in-place';
import type { LayerNode, Node } from '../../../core/document/node';
import type { PatternPaint } from '../../../core/document/paint-types';
import { makeInstance, type SymbolInstance } from '../../../core/document/symbol-records';
import { collectSnapPoints } from '../../../editing/gestures/snap-points';
import { patternPaint, patternsOf, putPattern } from '../../../engines/paint/pattern-definitions';
import { swatchesOf } from '../../../engines/paint/swatches';
import { installSymbols } from '../../../symbols/install';
import { createSymbol } from '../../../symbols/model/symbol-store';
import { instanceRegistrationPoint } from '../../../symbols/place-instance';
import { installPatterns } from '../install';
import { withoutInstances } from '../without-instances';
import { patternEditLayer } from './edit-layer';
import { patternTileRect } from './edited-tile';

const red = { type: 'solid', color: '#ff0000' } as const;

let hand: Hand;
afterEach(() => hand.close());

const sit = async (doc: Document) => {
  hand = await startHand(doc, installPatterns);
  return hand;
};
const isAnchor = ({ kind }: { kind: string }) => kind === 'anchor';
const run = (command: string, argument?: unknown) => hand.app.commands.run(command, argument);
const layerOf = (doc: Document) => patternEditLayer(doc)!;
const tileOf = (doc: Document) => patternTileRect(doc, layerOf(doc));
const patternSwatches = (doc: Document) =>
  swatchesOf(doc).flatMap(({ name, paint }) => (paint.type === 'pattern' ? name : []));

test('artwork becomes a pattern, is edited between its copies and taken over', async () => {
  const doc = drawing(rectPath('a', 100, 100, 30, 20, { fill: red }), rectPath('b', 300, 100, 9, 9));
  const { editor, app } = await sit(doc);
  editor.select(['a']);
  await run('pattern.make');
  expect(tileOf(doc)).toEqual({ x: 100, y: 100, w: 30, h: 20 });
  expect(editor.isolation).toBe(layerOf(doc).id);
  expect([doc.isHidden('a'), app.commands.isEnabled('pattern.make')]).toEqual([true, false]);
  // What is exported or printed meanwhile is the drawing.
  expect(asDrawn(doc).root.children).toEqual(['layer']);

  // Nothing but the pattern can be reached, nor attracts what is drawn.
  expect(collectSnapPoints(editor, new Set(layerOf(doc).children)).index.byX.some(isAnchor)).toBe(false);
  hand.click([304, 104]);
  expect(editor.selection.size).toBe(0);
  hand.drag([
    [110, 110],
    [120, 110],
    [130, 120],
  ]);
  expect(tileOf(doc)).toMatchObject({ x: 120, y: 110 });
  await run('pattern.done');
  expect([editor.isolation, patternSwatches(doc)]).toEqual([null, ['New Pattern']]);
  const [{ id, art, width }] = patternsOf(doc);
  expect([width, art.roots.length, (art.nodes[0] as { anchors?: object[] }).anchors![0]]).toMatchObject([
    30,
    1,
    { x: 0, y: 0 },
  ]);
  expect(hand.steps()).toEqual(['Make Pattern', 'Move', 'Edit Pattern']);

  // Undo leads back into editing, and further out of it.
  doc.undo();
  expect([editor.isolation, patternsOf(doc)[0].art.roots]).toEqual([layerOf(doc).id, []]);
  doc.undo();
  doc.undo();
  expect([editor.isolation, patternsOf(doc), patternSwatches(doc)]).toEqual([null, [], []]);
  for (let step = 0; step < 3; step++) doc.redo();

  await run('pattern.edit', { patternId: id });
  await run('pattern.cancel');
  expect(patternsOf(doc)[0].art).toEqual(art);
  editor.select(['a']);
  doc.transact('Paint', () => doc.update('a', { fill: patternPaint(id) }));
  expect(app.commands.isEnabled('pattern.edit')).toBe(true);
});

test('after a pattern, work goes on in the layer in which it was before', async () => {
  const doc = drawing(rectPath('a', 100, 100, 30, 20));
  doc.transact('Layer', () => doc.insert(createLayer('Names'), doc.root.id));
  const { editor } = await sit(doc);
  editor.select(['a']);
  await run('pattern.make');
  editor.select(layerOf(doc).children);
  await run('pattern.done');
  expect(editor.activeLayerId).toBe('layer');
});

test('what was drawn in a sublayer of a pattern is a group of it', async () => {
  const doc = drawing(rectPath('a', 0, 0, 50, 50));
  const { editor } = await sit(doc);
  editor.select(['a']);
  await run('pattern.make');
  doc.transact('Sublayer', () => {
    doc.insert({ ...createLayer('Dots'), id: 'dots' }, layerOf(doc).id);
    doc.insert(rectPath('dot', 10, 10, 5, 5), 'dots');
  });
  await run('pattern.done');
  const { nodes } = patternsOf(doc)[0].art;
  expect(nodes).toMatchObject([
    { type: 'path' },
    { type: 'group', name: 'Dots' },
    { id: 'dot', parent: 'dots' },
  ]);
  expect(nodes[1]).not.toHaveProperty('color');
});

test('a pattern that was only just made leaves no trace when it is canceled', async () => {
  const doc = drawing(rectPath('a', 0, 0, 9, 9));
  const { editor } = await sit(doc);
  await run('pattern.make');
  expect(tileOf(doc)).toMatchObject({ w: 72, h: 72 });
  void run('pattern.saveCopy');
  await pressInDialog('OK');
  await vi.waitFor(() => expect(patternSwatches(doc)).toEqual(['New Pattern', 'New Pattern copy']));
  await run('pattern.cancel');
  expect([patternSwatches(doc), editor.isolation]).toEqual([['New Pattern copy'], null]);
});

test('leaving leads from a group to the pattern around it, and then out', async () => {
  const doc = drawing([createGroup([], { id: 'g' }), rectPath('a', 0, 0, 50, 50)]);
  const { editor } = await sit(doc);
  editor.select(['g']);
  await run('pattern.make');
  await run('object.isolate');
  const layer = layerOf(doc);
  expect(editor.isolation).toBe(layer.children[0]);
  await run('object.exitIsolation');
  expect(editor.isolation).toBe(layer.id);
  await run('object.exitIsolation');
  await vi.waitFor(() => expect(editor.isolation).toBeNull());
  expect(patternsOf(doc)[0].art.roots).toEqual(layer.children);
});

test('the tile is dragged by its edges, and sized by its artwork', async () => {
  const doc = drawing(rectPath('a', 100, 100, 40, 30));
  const { app } = await sit(doc);
  hand.editor.select(['a']);
  await run('pattern.make');
  app.setTool('pattern-tile');
  hand.drag([
    [140, 115],
    [150, 115],
  ]);
  expect(tileOf(doc)).toEqual({ x: 100, y: 100, w: 50, h: 30 });
  hand.drag(
    [
      [150, 115],
      [155, 115],
    ],
    { alt: true, shift: true },
  );
  expect(tileOf(doc)).toEqual({ x: 95, y: 97, w: 60, h: 36 });
  hand.drag([
    [95, 97],
    [400, 400],
  ]);
  expect(tileOf(doc)).toEqual({ x: 154, y: 132, w: 1, h: 1 });
  const { applyPatternOptions } = await import('./pattern-editing');
  applyPatternOptions(hand.editor, { sizeToArt: true });
  expect(tileOf(doc)).toEqual({ x: 100, y: 100, w: 40, h: 30 });
  applyPatternOptions(hand.editor, { sizeToArt: false });
  expect(tileOf(doc)).toEqual({ x: 100, y: 100, w: 40, h: 30 });
  applyPatternOptions(hand.editor, { width: 35, height: 20 });
  expect(tileOf(doc)).toEqual({ x: 102.5, y: 105, w: 35, h: 20 });
  await run('pattern.done');
  expect(app.toolId).toBe('selection');
});

test('a pattern that a collaborator edits is neither shown here nor entered, until it is edited here, too', async () => {
  const doc = drawing(rectPath('a', 0, 0, 50, 50));
  const { editor, app } = await sit(doc);
  const { PATTERN_EDIT_DEFAULTS } = await import('./edit-layer');
  const { PATTERN_DEFAULTS } = await import('../../../engines/paint/pattern-definitions');
  const layer = { ...doc.get('layer'), id: 'theirs', children: [] } as unknown as LayerNode;
  layer.pattern = {
    ...PATTERN_DEFAULTS,
    ...PATTERN_EDIT_DEFAULTS,
    id: 'p',
    swatchId: null,
    isNew: false,
    cx: 0,
    cy: 0,
    offset: { x: 0, y: 0 },
  };
  const root = { ...doc.root, children: ['layer', 'theirs'] };
  doc.applyRemote(
    new Map<string, Node>([
      ['theirs', layer],
      ['root', root],
    ]),
  );
  expect([editor.isolation, doc.isHidden('a'), doc.isHidden('theirs')]).toEqual([null, false, true]);
  expect(app.commands.isEnabled('pattern.make')).toBe(true);
  expect(idsBounds(asDrawn(doc), asDrawn(doc).root.children)).toMatchObject({ w: 50 });

  doc.transact('Prepare', () => putPattern(doc, { id: 'p', name: 'Dots', art: { roots: [], nodes: [] } }));
  await run('pattern.edit', { patternId: 'p' });
  expect([editor.isolation, doc.isHidden('theirs'), doc.root.children.length]).toEqual(['theirs', false, 2]);
  await run('pattern.done');
  expect([editor.isolation, doc.root.children]).toEqual([null, ['layer']]);
});

test('symbols in a pattern stay symbols, and can be edited in the middle of it', async () => {
  const doc = drawing(rectPath('a', 100, 100, 100, 100));
  const blue = { type: 'solid', color: '#0000ff' } as const;
  const symbol = doc.transact('Prepare', () => {
    const { id } = createSymbol(doc, { name: 'Square' });
    doc.insert(rectPath('part', 0, 0, 20, 20, { fill: red }), id);
    doc.insert(makeInstance(id, [1, 0, 0, 1, 300, 100], { id: 'one' }), 'layer');
    return id;
  });
  hand = await startHand(doc, app => {
    installPatterns(app);
    installSymbols(app);
  });
  const { editor, app } = hand;
  const pixel = () => {
    const renderer = app.views.get(editor)!;
    renderer.renderNow();
    const { dpr } = editor.view;
    return [...renderer.actx.getImageData(150 * dpr, 150 * dpr, 1, 1).data.slice(0, 3)];
  };
  editor.select(['one']);
  await run('pattern.make');
  await run('symbol.edit');
  expect(editor.isolation).toBe(symbol);
  await run('pattern.done');
  const [pattern] = patternsOf(doc);
  expect(pattern.art.nodes.map(({ type }) => type)).toEqual(['instance']);
  expect([doc.get(symbol)?.parent, editor.isolation]).toEqual(['symbols', null]);

  doc.transact('Paint', () => doc.update('a', { fill: patternPaint(pattern.id) }));
  expect(pixel()).toEqual([255, 0, 0]);
  doc.transact('Recolor', () => doc.update('part', { fill: blue }));
  expect(pixel()).toEqual([0, 0, 255]);
  const plain = withoutInstances(doc, pattern.art);
  expect(plain.nodes.map(({ type }) => type)).toEqual(['group', 'path']);
  expect(plain.nodes[1]).toMatchObject({ fill: blue, parent: plain.roots[0] });
});

test('a symbol that is edited where an instance was moved to stays in its place in patterns and masks', async () => {
  const doc = drawing(rectPath('a', 0, 0, 50, 50));
  doc.transact('Prepare', () => {
    const { id } = createSymbol(doc, { name: 'Square' });
    doc.insert(rectPath('part', 0, 0, 20, 20), id);
    doc.insert(makeInstance(id, [1, 0, 0, 1, 300, 100], { id: 'one' }), 'layer');
    const nodes = [{ ...makeInstance(id, [2, 0, 0, 2, 5, 7]), id: 'kept', parent: null }];
    putPattern(doc, { art: { roots: ['kept'], nodes } });
    doc.update('a', { opacityMask: { art: { root: 'kept', nodes }, transform: [1, 0, 0, 1, 0, 0] } });
  });
  hand = await startHand(doc, app => {
    installPatterns(app);
    installSymbols(app);
  });
  const places = () =>
    [patternsOf(doc)[0].art, doc.get('a')!.opacityMask!.art].map(({ nodes }) =>
      instanceRegistrationPoint(doc, nodes[0] as SymbolInstance),
    );
  await run('symbol.edit', { id: 'one' });
  await run('object.exitIsolation');
  expect(idsBounds(doc, ['part'])).toMatchObject({ x: 300, y: 100 });
  expect(places()).toEqual([
    { x: 5, y: 7 },
    { x: 5, y: 7 },
  ]);
});

test('while the key above Tab is held, drags move the pattern in an object', async () => {
  const doc = drawing(rectPath('a', 100, 100, 50, 50, { fill: patternPaint('p') }));
  const { editor } = await sit(doc);
  const key = (type: string) =>
    window.dispatchEvent(new KeyboardEvent(type, { code: 'Backquote', key: '`', bubbles: true }));
  const dragBy = (x: number) => {
    hand.drag([
      [125, 125],
      [125 + x / 2, 125],
      [125 + x, 125],
    ]);
    return [editor.nodeBounds('a')!.x, (doc.get('a')!.fill as PatternPaint).transform];
  };
  key('keydown');
  expect(dragBy(10)).toEqual([100, [1, 0, 0, 1, 10, 0]]);
  key('keyup');
  expect(dragBy(20)).toEqual([120, [1, 0, 0, 1, 30, 0]]);
});
