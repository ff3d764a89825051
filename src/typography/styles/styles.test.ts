/*
 * These tests check how styles resolve through their parents, how a document stores its Normal
 * styles, and how text takes on style changes. The first test needs only literal lists, the second
 * a fixture document with transactions, and the last two plain text nodes. Applying styles returns
 * a patch or null and leaves merging to the caller, so the tests spread each patch over the node
 * before they read it.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { StyleAttrs, TextStyle } from '../../core/document/text-types';
import { paraAttrsAt } from '../../engines/type/layout/paragraphs';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { applyStylesToText } from './apply-styles-to-text';
import {
  documentStyles,
  effectiveCharStyleAttrs,
  resolveCharStyle,
  resolveParaStyle,
  type StyleLists,
  storeStyles,
  styleBasedOn,
} from './text-styles';

const style = (id: string, attrs: StyleAttrs, basedOn: string | null = null): TextStyle => ({
  id,
  name: id,
  basedOn,
  attrs,
});

test('styles take from those that they are based on, in the end from Normal, and circles end', () => {
  const lists: StyleLists = {
    char: [
      style('normal', { tracking: 5 }),
      style('a', { fontSize: 20, caps: 'all' }),
      style('b', { fontSize: 30 }, 'a'),
    ],
    para: [
      style('normal', { align: 'center', fontSize: 10 }),
      style('p', { indentLeft: 4 }),
      style('x', { indentLeft: 1 }, 'y'),
      style('y', { indentLeft: 2, spaceAfter: 3 }, 'x'),
    ],
  };
  // The chain is b, then a, and the nearer style wins: 30 replaces 20, while caps comes from a.
  // Character chains don't end in Normal, so its tracking of 5 is absent.
  expect(resolveCharStyle(lists.char, 'b')).toEqual({ fontSize: 30, caps: 'all' });
  expect(resolveCharStyle(lists.char, 'gone')).toEqual({});
  // This counts the keys of the full base record, so adding an attribute with a default changes
  // the number.
  expect(Object.keys(resolveParaStyle(lists.para, null))).toHaveLength(57);
  expect(resolveParaStyle(lists.para, 'p')).toMatchObject({ align: 'center', fontSize: 10, indentLeft: 4 });
  // The chain stops when y leads back to x, so Normal is never reached and align is the base
  // value, not center. For indentLeft, 1 from x beats 2 from y.
  expect(resolveParaStyle(lists.para, 'x')).toMatchObject({ align: 'left', indentLeft: 1, spaceAfter: 3 });
  expect(effectiveCharStyleAttrs(lists, 'p', null)).toMatchObject({ fontSize: 10, tracking: 5 });
  // A missing character style means the Normal one, which gave tracking 5 above. Style b replaces
  // it instead of adding to it, so tracking falls back to the paragraph's 0.
  expect(effectiveCharStyleAttrs(lists, 'p', 'b')).toMatchObject({ fontSize: 30, tracking: 0 });
  expect([styleBasedOn(lists.char, 'a', 'b', false), styleBasedOn(lists.char, 'b', 'a', false)]).toEqual([
    true,
    false,
  ]);
});

test('a document keeps its Normal styles only where they say something', () => {
  const doc = drawing();
  const [normal] = documentStyles(doc).para;
  // The same record must come back while the lists are unchanged, because resolved attributes are
  // cached by object identity.
  expect(documentStyles(doc)).toBe(documentStyles(doc));
  expect([normal.attrs, documentStyles(doc).char[0].name]).toEqual([
    { composer: 'every' },
    'Normal Character Style',
  ]);
  // The new arrays differ from the current ones, so both lists are written. A Normal style with
  // its built-in name and no attributes is filtered out.
  doc.transact('Styles', () =>
    storeStyles(doc, {
      char: [...documentStyles(doc).char, style('a', {})],
      para: [{ ...normal, attrs: {} }],
    }),
  );
  expect(doc.root).toMatchObject({ charStyles: [{ id: 'a' }], paraStyles: [] });
  // Reading puts the built-in Normal style back in front of the empty stored list.
  expect(documentStyles(doc).para).toMatchObject([{ id: 'normal', attrs: {} }]);
});

const lists = (size: number): StyleLists => ({
  char: [style('normal', {}), style('strong', { fontWeight: 700 })],
  para: [style('normal', {}), style('head', { fontSize: size, spaceAfter: size / 2 })],
});
/** Two paragraphs: a heading with a manually set size, and plain text. */
const article = (): TextNode => {
  const node = createText('Big news\nText', 0, 0, { strokeWidth: 1 });
  // An empty range at 0 is enough to style the whole first paragraph.
  const head = {
    ...node,
    ...applyStylesToText(node, {
      oldLists: lists(20),
      change: { kind: 'para', target: () => ({ id: 'head' }), range: { start: 0, end: 0 } },
    }),
  };
  const char = { ...CHAR_DEFAULTS, fontSize: 12 };
  // The runs cover all 13 characters: 3 at a manual 33, 6 at the heading's 20 including the line
  // break, and 4 at the node's own 12.
  return {
    ...head,
    char,
    runs: [{ len: 3, fontSize: 33 }, { len: 6, fontSize: 20 }, { len: 4 }],
  } as TextNode;
};
const sizes = (node: TextNode) => styledRanges(node).map(({ end, style }) => [end, style.fontSize]);

test('text follows a changed style, except where something else was set by hand', () => {
  const node = article();
  expect(paraAttrsAt(node, 0)).toMatchObject({ paraStyle: 'head', spaceAfter: 10 });
  const patch = applyStylesToText(node, { oldLists: lists(20), newLists: lists(30) });
  const changed = { ...node, ...patch } as TextNode;
  // Only the run at 20 matched the old style, so it alone moves to 30.
  expect(sizes(changed)).toEqual([
    [3, 33],
    [9, 30],
    [13, 12],
  ]);
  expect([0, 1].map(i => paraAttrsAt(changed, i).spaceAfter)).toEqual([15, 0]);
  // Equal values give no patch, even though the two lists are separate objects.
  expect(applyStylesToText(node, { oldLists: lists(20), newLists: lists(20) })).toBeNull();
});

test('cleared paragraphs lose what was set by hand, and keep their character styles', () => {
  // Characters 4 to 8 are "news", which splits the run from 3 to 9 into three.
  const tagged = applyStylesToText(article(), {
    oldLists: lists(20),
    change: { kind: 'char', target: () => ({ id: 'strong' }), range: { start: 4, end: 8 } },
  });
  const node = { ...article(), ...tagged } as TextNode;
  expect(styledRanges(node).map(({ start, style }) => [start, style.charStyle, style.fontWeight])).toEqual([
    [0, null, 400],
    [3, null, 400],
    [4, 'strong', 700],
    [8, null, 400],
    [9, null, 400],
  ]);
  const cleared = applyStylesToText(node, {
    oldLists: lists(20),
    change: { kind: 'para', target: () => ({ id: null, clear: true }) },
  });
  const plain = { ...node, ...cleared } as TextNode;
  expect(sizes(plain).every(([, size]) => size === 12)).toBe(true);
  // With the manual sizes gone, the two ranges before "news" merge, so it is now at index 1.
  expect(styledRanges(plain)[1].style).toMatchObject({ charStyle: 'strong', fontWeight: 700 });
  expect(plain).toMatchObject({ para: { paraStyle: null, spaceAfter: 0 }, paras: undefined });
});
