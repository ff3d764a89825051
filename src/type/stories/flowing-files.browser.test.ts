import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createText } from '../../core/document/create-node';
import { textNodes } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { textShapes } from '../../core/text/text-outlines';
import { importPdfPages } from '../../io/pdf/read/import-pages';
import { bakeForPdf } from '../../io/pdf/write/pdf-file-painter';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { svgToDocument } from '../../io/svg/reader/open-svg';
import { svgDocument } from '../../io/svg/writer/svg-document';
import { shapesOfTexts } from '../../io/text-outlines';
import { installType } from '../install';

const STORY = 'Boats leave at seven from the old pier and are back before dark.\nBring a coat. '.repeat(2);
const RED = { type: 'solid', color: '#cc0000' } as const;
const frame = (id: string, x: number, text: string, extra: Partial<TextNode> = {}) =>
  createText(text, x, 20, { id, kind: 'area', width: 120, height: 90, ...extra });

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(
      frame('a', 20, STORY, { threadNext: 'b', fill: RED }),
      frame('b', 160, '', { threadPrev: 'a', height: 200 }),
      frame('c', 320, STORY, { height: 300, opacity: 0.5 }),
      rectPath('picture', 400, 50, 60, 40, { textWrap: { offset: 4, invert: false } }),
    ),
    installType,
  );
});
afterEach(() => hand.close());

test('SVG files have each frame as a text of its own, and the lines of what flows around objects', async () => {
  const written = svgDocument(hand.editor.doc, { rect: { x: 0, y: 0, w: 600, h: 400 } });
  const texts = [...textNodes(await svgToDocument(written))];
  expect(texts.slice(0, 2)).toMatchObject([{ kind: 'area' }, { kind: 'area', fill: RED }]);
  expect(`${texts[0].text}${texts[1].text}`).toBe(STORY);
  expect(texts.slice(2).every(({ kind }) => kind === 'point')).toBe(true);
});

test('PDF files have each frame as a text of its own', async () => {
  const doc = bakeForPdf(hand.editor.doc);
  const texts = await shapesOfTexts(doc, textShapes, { ids: ['a', 'b'] });
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 300, h: 400 }], { texts });
  const again = [...textNodes(await importPdfPages(bytes, { families: ['Inter'] }))];
  expect(again).toMatchObject([{ kind: 'area' }, { kind: 'area', fill: RED }]);
  expect(again.map(({ text }) => text).join('')).toBe(STORY);
});
