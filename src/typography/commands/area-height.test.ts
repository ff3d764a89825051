/*
 * Checks that auto-sized area frames get the height that their text needs, both through the search
 * itself and through the change listener of a document. The later tests edit a real document with
 * the listener installed, then look at the resulting height and the undo stack. Fonts are read as
 * empty buffers, and hyphenation patterns come from local files.
 */
import { readFile } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import type { AreaOptions } from '../../core/document/text-types';
import { fontSource } from '../../engines/type/fonts/load-fonts';
import { patternSource } from '../../engines/type/hyphenation/pattern-files';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { layoutText } from '../../engines/type/layout/layout';
import type { App } from '../../shell/app/app';
import { textWrapsFor } from '../../type/wrap/text-wraps';
import { fitAreaHeight, installAreaAutoSize } from './area-height';

// Texts are measured even without a font.
fontSource.read = async () => new ArrayBuffer(0);

/**
 * The extra attributes are spread last, so a test can replace the height of 50 or the width of
 * 200.
 */
const frame = (text: string, areaOptions: AreaOptions, extra: Partial<TextNode> = {}) =>
  createText(text, 10, 20, { id: 'a', kind: 'area', width: 200, height: 50, areaOptions, ...extra });

const words = 'Some words that fill a few lines of each column. '.repeat(12);

test.each([
  ['from a frame that is too low', 5],
  ['from one that is much too high', 900],
  ['from the right one', 100],
])('columns get the least height that holds their text, %s', (_, height) => {
  const node = frame(words, { autoSize: true, columns: 2 }, { height });
  const fit = fitAreaHeight(node);
  expect(layoutText({ ...node, height: fit }).overflow).toBe(false);
  // The search stops when a height that fits and one that doesn't are at most 0.25 apart, and
  // rounding adds less than 0.01. So 0.3 less must overflow.
  expect(layoutText({ ...node, height: fit - 0.3 }).overflow).toBe(true);
});

function edited(doc: Document): Document {
  // The listener reads `ended.aborted` on each change and would skip the fitting if it were true.
  const app = { editor: { doc }, own: () => {}, on: () => () => {}, ended: { aborted: false } };
  installAreaAutoSize(app as unknown as App);
  return doc;
}
const heightOf = (doc: Document, id = 'a') => (doc.get(id) as TextNode).height;

test('a frame follows its text within the same undo step', () => {
  const doc = edited(drawing(frame('one', { autoSize: true, inset: 3 })));
  const type = (text: string) => doc.transact('Typing', () => doc.update('a', { text }));
  type('one\ntwo');
  const two = heightOf(doc);
  const { lines } = layoutText(doc.get('a') as TextNode);
  // The bottom of the second line plus the inset of 3, measured from the frame's top at 20.
  expect(two).toBeCloseTo(lines[1].y + lines[1].desc + 3 - 20, 1);
  type('one\ntwo\nthree');
  // The inset and the last descent cancel out, which leaves the distance between two lines.
  expect(heightOf(doc) - two).toBeCloseTo(14.4, 1);
  type('');
  expect(heightOf(doc)).toBeLessThan(two);
  // The two undos take back the emptying and the third line. One step remains, so the height
  // changes added no steps of their own.
  doc.undo();
  doc.undo();
  expect([heightOf(doc), doc.undoStack.length]).toEqual([two, 1]);
});

test('it also follows where something beside it leaves less room', () => {
  const figure = rectPath('figure', 500, 0, 100, 100, { textWrap: { offset: 0, invert: false } });
  const doc = edited(drawing(frame('', { autoSize: true }), figure));
  TextEngineHooks.wraps = node => textWrapsFor(doc, node);
  doc.transact('Typing', () => doc.update('a', { text: words }));
  const before = heightOf(doc);
  // The frame spans 10 to 210 horizontally and now 460 to 660, so it reaches the figure that
  // starts at 500.
  doc.transact('Move', () => doc.update('a', { transform: [1, 0, 0, 1, 450, 0] }));
  expect(heightOf(doc)).toBeGreaterThan(before);
  // The hook is shared by all layouts, so it is cleared for the next test.
  TextEngineHooks.wraps = null;
});

test('it follows once more when the hyphenation of its language has come', async () => {
  patternSource.read = file => readFile(`public/hyphenation/${file}`, 'utf8');
  const para = { ...TEXT_PARA_DEFAULTS, hyphenate: true };
  const char = { ...CHAR_DEFAULTS, language: 'de-DE' };
  const doc = edited(drawing(frame('', { autoSize: true }, { width: 60, para, char })));
  doc.transact('Typing', () => doc.update('a', { text: 'Silbentrennungen der Sprachwissenschaft' }));
  const before = heightOf(doc);
  // The first fit runs without the German patterns; the second comes asynchronously after they
  // have loaded. The narrow width makes the hyphenation change the number of lines.
  await vi.waitFor(() => expect(heightOf(doc)).not.toBe(before));
  expect(heightOf(doc)).toBeCloseTo(fitAreaHeight(doc.get('a') as TextNode), 2);
  expect(doc.undoStack.length).toBe(1);
});
