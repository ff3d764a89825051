/*
 * Checks that fonts are found and replaced wherever a document can hold text, and that the
 * replacement disturbs nothing else. The first test builds a document with text in unusual places,
 * counts its missing fonts, replaces them and undoes that. The next ones look at text styles that
 * inherit from each other and at a range inside a single text. The last one covers an empty text
 * and the choice of a substitute by name.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createGroup, createText } from '../../../core/document/create-node';
import type { Node, TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs } from '../../../core/document/text-types';
import { putPattern } from '../../../engines/paint/pattern-definitions';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import { documentTexts } from '../texts/document-texts';
import { closestFamily, fontAttrsFor, fontDisplayName, fontUsage, missingFonts } from './font-usage';
import { replaceFontInText, replaceFontsEverywhere } from './replace-fonts';

const text = (id: string, words: string, fontFamily: string, extra: Partial<TextNode> = {}) =>
  createText(words, 0, 0, { id, char: { ...CHAR_DEFAULTS, fontFamily } as CharAttrs, ...extra });

/** Texts on a hidden layer, in a mask, a symbol, a pattern and a thread. */
function everywhere() {
  const masked = text('masked', 'ab', 'Inter', {
    opacityMask: { art: { root: 'm', nodes: [text('m', 'mask', 'Lost')] }, transform: [1, 0, 0, 1, 0, 0] },
  });
  const doc = drawing(
    [createGroup(['hidden'], { id: 'group', hidden: true, children: [] }), text('hidden', 'abc', 'Lost')],
    masked,
    text('head', 'thread', 'inter', { kind: 'area', threadNext: 'tail' }),
    text('tail', '', 'Lost Too', { kind: 'area', threadPrev: 'head' }),
  );
  const symbol = createGroup(['s'], { id: 'symbol', name: 'Logo', parent: 'symbols' });
  const symbols = { id: 'symbols', type: 'symbols', children: ['symbol'] } as unknown as Node;
  // These nodes go straight into the node map, not through a transaction like the pattern below.
  // The parent and child ids therefore have to agree by hand.
  for (const node of [symbols, symbol, text('s', 'Logo', 'Lost', { parent: 'symbol' })])
    doc.nodes.set(node.id, node);
  doc.transact('Pattern', () =>
    putPattern(doc, { id: 'p', name: 'Dots', art: { roots: ['t'], nodes: [text('t', 'tile', 'Lost')] } }),
  );
  return doc;
}

test('fonts are listed and replaced in every text, as one step', () => {
  const doc = everywhere();
  // The hidden text is listed too, so its font can be replaced although it can't be selected. The
  // tail frame has no entry of its own, since its thread is listed once, by its head.
  expect(documentTexts(doc).map(({ id, inside, isHidden }) => [id, inside, isHidden])).toEqual([
    ['hidden', null, true],
    ['masked', null, false],
    ['masked/m', 'an opacity mask', false],
    ['head', null, false],
    ['s', 'the symbol “Logo”', false],
    ['p/t', 'the pattern “Dots”', false],
  ]);
  const [lost, ...others] = missingFonts(doc);
  // The 15 characters are `abc`, `mask`, `Logo` and `tile`, 3 + 4 + 4 + 4, in 4 texts. `Lost Too`
  // isn't among the others because it is set only on the tail frame.
  expect([fontDisplayName(lost), lost.chars, lost.objects.size, others]).toEqual(['Lost Regular', 15, 4, []]);
  const attrs = fontAttrsFor('Lato', lost.weight, lost.style);
  expect(replaceFontsEverywhere(doc, [{ key: lost.key, attrs }])).toBe(4);
  expect(missingFonts(doc)).toEqual([]);
  expect(doc.undoStack.at(-1)?.label).toBe('Change Font');
  doc.undo();
  // A single undo has to bring back every use, with the same key, count and text ids.
  expect(missingFonts(doc)).toEqual([lost]);
});

test('text that follows its style does so with the new font', () => {
  const doc = drawing(text('a', 'abc', 'Lost'));
  const style = { id: 'head', name: 'Head', basedOn: null, attrs: { fontFamily: 'Lost', fontSize: 20 } };
  // Bold sets only a weight and takes its family from Head, so it resolves to `Lost|700|normal`.
  const bold = { id: 'bold', name: 'Bold', basedOn: 'head', attrs: { fontWeight: 700 } };
  doc.transact('Style', () => doc.updateRoot({ paraStyles: [...doc.root.paraStyles, style, bold] }));
  // Bold has to be replaced before Head. Otherwise it would inherit Lato from Head, and its key
  // would no longer match.
  replaceFontsEverywhere(doc, [{ key: 'Lost|700|normal', attrs: fontAttrsFor('Oswald', 700) }]);
  expect(doc.root.paraStyles.at(-1)?.attrs).toEqual({ fontFamily: 'Oswald', fontWeight: 700 });
  replaceFontsEverywhere(doc, [{ key: 'Lost|400|normal', attrs: fontAttrsFor('Lato') }]);
  // No weight or style is added, since 400 and normal are what Head resolved to before.
  expect(doc.root.paraStyles.at(-2)?.attrs).toEqual({ fontFamily: 'Lato', fontSize: 20 });
});

test('a part of a text gets another font, and only what was set in the old one', () => {
  const node = text('a', 'abcdef', 'Lato', { runs: [{ len: 2 }, { len: 4, fontWeight: 700 }] });
  const change = { key: 'Lato|700|normal', attrs: fontAttrsFor('Oswald', 700) };
  // The range 1 to 4 touches both runs, but only the bold one has the key. It starts at 2, so just
  // the characters from 2 to 4 change, and the run is split at 4.
  const changed = { ...node, ...replaceFontInText(node, change, 1, 4) };
  const faces = styledRanges(changed).map(({ end, style }) => [end, style.fontFamily, style.fontWeight]);
  expect(faces).toEqual([
    [2, 'Lato', 400],
    [4, 'Oswald', 700],
    [6, 'Lato', 700],
  ]);
  // The bold run begins where this range ends, so the overlap is empty and there is nothing to
  // patch.
  expect(replaceFontInText(node, change, 0, 2)).toBeNull();
});

test('an empty text has a font too; names tell which family is alike', () => {
  // Generic families are recognized in any case, so `SERIF` isn't missing.
  const [use] = fontUsage(drawing(text('a', '', 'SERIF')));
  expect([use.family, use.chars, use.objects.size, use.missing]).toEqual(['SERIF', 0, 1, false]);
  const names = ['Helvetica Neue Condensed', 'Courier New', 'Times New Roman', 'Open Sans', 'PT Serif'];
  expect(names.map(closestFamily)).toEqual([
    'Oswald',
    'Roboto Mono',
    'Source Serif 4',
    'Inter',
    'Source Serif 4',
  ]);
});
