import { beforeAll, expect, it } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { loadAhead } from '../base/load-once';
import { geometricBounds } from '../core/bounds/node-bounds';
import { transformNodes } from '../core/bounds/transform-nodes';
import { createGroup, createImage } from '../core/document/create-node';
import { definitionKinds } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { lastingFields } from '../core/document/in-place-of';
import type { Node } from '../core/document/node';
import { Preferences } from '../core/document/preferences';
import { isInstance, makeInstance, type SymbolInstance } from '../core/document/symbol-records';
import { Editor } from '../core/editor/editor';
import { rotateMatrix, translateMatrix } from '../core/geometry/matrix';
import { clipboardStore } from '../editing/operations/clipboard-hooks';
import { copySelection } from '../editing/operations/copy-selection';
import { pasteClipboard } from '../editing/operations/paste-clipboard';
import { findPattern, PATTERN_KIND, patternPaint, putPattern } from '../engines/paint/pattern-definitions';
import { checkNode } from '../files/format/check-nodes';
import { validateData } from '../files/format/validate-data';
import { registerSymbolChecks } from './check-symbols';
import { SYMBOL_KIND } from './exchange-symbols';
import { makeSymbolsAfter, makeSymbolsOnOpening } from './make-symbols';
import {
  createSymbol,
  getSymbol,
  instancesElsewhere,
  symbolDefinitions,
  symbolInstances,
  unusedSymbols,
} from './model/symbol-store';
import { registerSymbolKinds } from './symbol-kinds';
import { deleteSymbols } from './symbol-operations';

beforeAll(async () => {
  registerSymbolKinds();
  registerSymbolChecks();
  lastingFields.add('url').add('spoken');
  definitionKinds.add(PATTERN_KIND).add(SYMBOL_KIND);
  await loadAhead(async () => {});
});

const edit = (doc: Document) => new Editor(doc, new Preferences());
const names = (doc: Document) => symbolDefinitions(doc).map(({ name }) => name);

it('symbols travel with their instances, with all that is in them, and come back as themselves', () => {
  const doc = drawing();
  doc.assets.set('photo', { data: 'data:image/png;base64,' });
  doc.transact('Prepare', () => {
    const inner = createSymbol(doc, { name: 'Inner' }).id;
    doc.insert(createImage('photo', 5, 5), inner);
    doc.insert(rectPath('part', 0, 0, 5, 5), inner);
    const outer = createSymbol(doc, { name: 'Outer' }).id;
    const overrides = { part: { strokeWidth: 9 } };
    doc.insert(makeInstance(inner, undefined, { overrides }), outer);
    doc.insert(makeInstance(outer, undefined, { id: 'shown' }), 'layer');
  });
  const first = edit(doc);
  first.select(['shown']);
  copySelection(first);
  const other = drawing();
  pasteClipboard(edit(other));
  pasteClipboard(edit(other));
  expect([names(other), [...other.assets.keys()]]).toEqual([['Inner', 'Outer'], ['photo']]);
  // The change of a part names that part's copy.
  const nested = symbolInstances(other).find(({ overrides }) => overrides)!;
  const [changed] = Object.keys(nested.overrides!);
  expect(other.get(changed)).toMatchObject({ type: 'path', parent: nested.symbol });

  const second = edit(other);
  second.select(symbolInstances(other).flatMap(({ id, parent }) => (parent === 'layer' ? id : [])));
  copySelection(second);
  const third = drawing();
  pasteClipboard(edit(third));
  const back = edit(third);
  back.select(third.children('layer').map(({ id }) => id));
  copySelection(back);
  pasteClipboard(first);
  expect(names(doc)).toEqual(['Inner', 'Outer']);
  expect(new Set(doc.children('layer').map(node => (node as SymbolInstance).symbol)).size).toBe(1);
  clipboardStore.data = null;
});

it('symbols in patterns and opacity masks travel with them, and are no unused ones', () => {
  const doc = drawing();
  const shown = (id: string, symbol: string) => makeInstance(symbol, undefined, { id, parent: null });
  doc.transact('Prepare', () => {
    const [tile, mask, fill] = ['Tile', 'Mask', 'Fill'].map(name => {
      const { id } = createSymbol(doc, { name });
      doc.insert(rectPath(`${name}-art`, 0, 0, 5, 5), id);
      return id;
    });
    const pattern = (id: string, symbol: string) =>
      putPattern(doc, { id, art: { roots: [`${id}1`], nodes: [shown(`${id}1`, symbol)] } });
    pattern('p', tile);
    pattern('q', fill);
    // What the symbol in the pattern is painted with comes along, too.
    doc.update('Tile-art', { fill: patternPaint('q') });
    const art = { root: 'm1', nodes: [shown('m1', mask)] };
    const opacityMask = { art, transform: translateMatrix(0, 0) };
    doc.insert(rectPath('a', 0, 0, 50, 50, { fill: patternPaint('p'), opacityMask }), 'layer');
  });
  expect(unusedSymbols(doc)).toEqual([]);
  const from = edit(doc);
  from.select(['a']);
  copySelection(from);
  const other = drawing();
  pasteClipboard(edit(other));
  clipboardStore.data = null;
  expect(names(other).sort()).toEqual(['Fill', 'Mask', 'Tile']);
  expect(instancesElsewhere(other).every(({ symbol }) => getSymbol(other, symbol))).toBe(true);

  // Where the symbols go, their artwork stays.
  other.transact('Delete', () =>
    deleteSymbols(
      other,
      symbolDefinitions(other).map(({ id }) => id),
    ),
  );
  expect(instancesElsewhere(other)).toEqual([]);
  const { art } = findPattern(other, 'p')!;
  expect(art.nodes.map(({ type }) => type)).toEqual(['group', 'path']);
  const [masked] = other.children('layer');
  expect(masked.opacityMask!.art.nodes.map(({ type }) => type)).toEqual(['group', 'path']);
});

/** A group as an importer leaves it: art in the document's coordinates, with the way back to the symbol's. */
function imported(doc: Document, id: string, m = translateMatrix(50, 0)): void {
  const group = createGroup([], { id, importedSymbol: { key: 'star', name: 'Star', m } });
  doc.insert(group, 'layer');
  doc.insert(rectPath(`${id}-art`, 0, 0, 10, 10), id);
  transformNodes(doc, [`${id}-art`], m);
}

it('what an opened file used several times is one symbol, with nothing to undo', async () => {
  const doc = drawing();
  doc.transact('Import', () => {
    imported(doc, 'a');
    imported(doc, 'b', rotateMatrix(30));
    doc.update('b', { url: 'https://example.com/b', spoken: { title: 'B' } });
  });
  doc.undoStack.length = 0;
  doc.markSaved();
  const before = ['a', 'b'].map(id => geometricBounds(doc, doc.get(id)));
  makeSymbolsOnOpening(edit(doc));
  expect([names(doc), doc.undoStack.length, doc.dirty]).toEqual([['Star'], 0, false]);
  const shown = doc.children('layer');
  expect(shown.every(isInstance)).toBe(true);
  expect(shown[1]).toMatchObject({ url: 'https://example.com/b', spoken: { title: 'B' } });
  shown.forEach((node, i) => {
    const { x, y, w, h } = geometricBounds(doc, node)!;
    expect(x).toBeCloseTo(before[i]!.x);
    expect(y + w + h).toBeCloseTo(before[i]!.y + before[i]!.w + before[i]!.h);
  });
});

it('what is placed here becomes symbols as a step of its own; what collaborators place is theirs to convert', async () => {
  const doc = drawing();
  const editor = edit(doc);
  editor.on('doc-change', change => makeSymbolsAfter(editor, change));
  doc.transact('Place', () => imported(doc, 'a'));
  await null;
  expect(doc.undoStack.map(({ label }) => label)).toEqual(['Place', 'Make Symbols']);
  doc.undo();
  await null;
  expect(doc.get('a')).toMatchObject({ type: 'group' });
  const group = createGroup([], { id: 'b', parent: 'layer' });
  const marked = { ...group, importedSymbol: { key: 'b', name: 'B', m: translateMatrix(0, 0) } } as Node;
  const layer = doc.get('layer')!;
  doc.applyRemote(
    new Map([
      ['b', marked],
      ['layer', { ...layer, children: [...layer.children!, 'b'] } as Node],
    ]),
  );
  await null;
  expect(doc.get('b')).toMatchObject({ type: 'group' });
});

it('records from files are mended where the program would trust them, and sound ones stay', () => {
  const doc = drawing();
  doc.transact('Prepare', () => doc.insert(makeInstance(createSymbol(doc, {}).id), 'layer'));
  const { data, repaired } = validateData(structuredClone(doc.toJSON()));
  expect([repaired, data.nodes.get('symbols')]).toEqual([0, doc.get('symbols')]);
  const group = { ...createGroup(), symbolDef: { kind: 7, reg: { x: 'a' }, slice9: {} } };
  expect(checkNode(group)).toMatchObject({
    symbolDef: { kind: 'dynamic', reg: { x: 0, y: 0 }, slice9: null, pixelAlign: false },
  });
  const instance = { ...makeInstance('s'), transform: [1], tint: { color: 'red' }, overrides: { a: 1 } };
  const { transform, tint, overrides } = checkNode(instance) as SymbolInstance;
  expect([transform, tint, overrides]).toEqual([[1, 0, 0, 1, 0, 0], undefined, undefined]);
  expect(checkNode({ ...makeInstance('s'), symbol: 3 })).toBeNull();
});
