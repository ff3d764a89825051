/*
 * Checks which rows `listRows` and `findRows` produce for one small drawing shared by all the
 * tests. Each helper fills a fresh `LayerRows` and turns it into strings, so a test can compare
 * depth, order and open state at once: "·group-" is an open row one level down.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { plug } from '../base/plug';
import { createCompound, createGroup, createLayer } from '../core/document/create-node';
import type { DocumentView } from '../core/document/document-view';
import { editsInPlace, followEdits } from '../core/document/edited-in-place';
import type { Node } from '../core/document/node';
import { findRows, LayerRows, listRows, type RowOptions } from './layer-rows';

const shape = (id: string, name = '') => rectPath(id, 0, 0, 10, 10, { name });
/**
 * Siblings are given bottom to top, so the rows under the layer come out reversed: sub, group,
 * plain. The hidden group dims what is inside it, not its own row.
 */
const doc = drawing(
  shape('plain'),
  [
    createGroup([], { id: 'group', hidden: true }),
    shape('inner', 'Star'),
    [createCompound([], {}, { id: 'compound' }), shape('part', 'Starlet')],
  ],
  [{ ...createLayer('Sub'), id: 'sub' } as Node, shape('deep')],
);
const all: RowOptions = { layersOnly: false, isolation: null };

/** Each row as its depth in dashes, its id, "+" where it can be opened, "-" where it is, "~" below something hidden. */
function show(rows: LayerRows): string[] {
  return Array.from({ length: rows.length }, (_, i) => {
    const { id, depth, hasKids, open, dimHidden } = rows.at(i)!;
    return `${'·'.repeat(depth)}${id}${hasKids ? (open ? '-' : '+') : ''}${dimHidden ? '~' : ''}`;
  });
}

function list(open: string, options = all): string[] {
  const rows = new LayerRows();
  listRows(rows, doc, new Set(open.split(' ')), options);
  return show(rows);
}

/**
 * The rows are filled only after the search's last pause, so the generator must run to its end
 * before they are read.
 */
function find(text: string, options = all): string[] {
  const rows = new LayerRows();
  const search = findRows(rows, doc, node => node.name.toLowerCase().includes(text), options);
  while (!search.next().done);
  return show(rows);
}

test('rows follow what is open, topmost first', () => {
  expect(list('')).toEqual(['layer+']);
  expect(list('layer group')).toEqual(['layer-', '·sub+', '·group-', '··compound~', '··inner~', '·plain']);
  // "sub" loses its "+" because its only child is not a layer.
  expect(list('layer sub', { ...all, layersOnly: true })).toEqual(['layer-', '·sub']);
  // An isolated node starts at depth 0 but stays dimmed by its hidden ancestor.
  expect(list('', { ...all, isolation: 'inner' })).toEqual(['inner~']);
});

test('what a collaborator edits in place is no layer of the drawing', () => {
  const edits = (view: DocumentView) => (view.has('sub') ? [{ id: 'sub' }] : []);
  const end = plug(editsInPlace, edits);
  followEdits(doc, true);
  expect([list('layer'), find('sub')]).toEqual([['layer-', '·group+', '·plain'], []]);
  // The drawing is shared, so the exclusion has to be lifted again.
  end();
  followEdits(doc);
  expect(list('layer')).toContain('·sub+');
});

test('a search opens everything around its matches; parts of a compound path count for the whole', () => {
  expect(find('star')).toEqual(['layer-', '·group-', '··compound~', '··inner~']);
  // The matches still mark the layer, which is open but empty: the group is no layer, and "sub"
  // doesn't match.
  expect(find('star', { ...all, layersOnly: true })).toEqual(['layer-']);
  expect(find('nothing like it')).toEqual([]);
});
