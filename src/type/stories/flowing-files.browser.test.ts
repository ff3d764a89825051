import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createText } from '../../core/document/create-node';
import { textNodes } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { textShapes } from '../../core/text/text-outlines';
import { layoutText } from '../../engines/type/layout/layout';
import { importPdfPages } from '../../io/pdf/read/import-pages';
import { bakeForPdf } from '../../io/pdf/write/pdf-file-painter';
import { writePdfDocument } from '../../io/pdf/write/write-pdf-document';
import { svgToDocument } from '../../io/svg/reader/open-svg';
import { svgDocument } from '../../io/svg/writer/svg-document';
import { shapesOfTexts } from '../../io/text-outlines';
import { installType } from '../install';
import { storyFrames } from './story-frames';

const STORY = 'Boats leave at seven from the old pier and are back before dark.\nBring a coat. '.repeat(2);
const RED = { type: 'solid', color: '#cc0000' } as const;
const frame = (id: string, x: number, text: string, extra: Partial<TextNode> = {}) =>
  createText(text, x, 20, { id, kind: 'area', width: 120, height: 90, ...extra });

let hand: Hand;
let written: string;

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
  written = svgDocument(hand.editor.doc, { rect: { x: 0, y: 0, w: 600, h: 400 } });
});
afterEach(() => hand.close());

/** The texts of a file, each with the number of its frames. */
async function opened(svg: string) {
  const doc = await svgToDocument(svg);
  const texts = doc.leaves().filter(node => node.type === 'text');
  return { doc, texts, frames: texts.map(text => storyFrames(doc, text).length) };
}

test('stories come back from SVG files in their frames, and texts around their objects', async () => {
  const { doc, texts, frames } = await opened(written);
  expect(frames).toEqual([2, 2, 1]);
  expect(texts.map(({ text }) => text)).toEqual([STORY, '', STORY]);
  expect(texts[2]).toMatchObject({ kind: 'area', width: 120, opacity: 0.5 });
  expect(doc.leaves().at(-1)).toMatchObject({ type: 'path', textWrap: { offset: 4, invert: false } });
  hand.app.addDocument(doc);
  const linesOf = (node: TextNode) => layoutText(node).lines.map(({ start }) => start);
  expect(texts.map(linesOf)).toEqual(['a', 'b', 'c'].map(id => linesOf(hand.editor.doc.get(id) as TextNode)));
});

test('PDF files have each frame as a text of its own', async () => {
  const doc = bakeForPdf(hand.editor.doc);
  const texts = await shapesOfTexts(doc, textShapes, { ids: ['a', 'b'] });
  const { bytes } = await writePdfDocument(doc, [{ x: 0, y: 0, w: 300, h: 400 }], { texts });
  const again = [...textNodes(await importPdfPages(bytes, { families: ['Inter'] }))];
  expect(again).toMatchObject([{ kind: 'area' }, { kind: 'area', fill: RED }]);
  expect(again.map(({ text }) => text).join('')).toBe(STORY);
});

test('what another program has made of them counts', async () => {
  const withoutPicture = await opened(written.replace(/<\w+[^>]*data-text-wrap[^>]*>/, ''));
  expect(withoutPicture.frames.slice(0, 2)).toEqual([2, 2]);
  expect(withoutPicture.texts.slice(2).every(({ kind }) => kind === 'point')).toBe(true);
  const markup = new DOMParser().parseFromString(written, 'image/svg+xml');
  markup.querySelector('[data-flow]')!.remove();
  const withoutFirst = await opened(new XMLSerializer().serializeToString(markup));
  expect(withoutFirst.frames).toEqual([1, 1]);
  expect(withoutFirst.texts[0]).toMatchObject({ kind: 'area', width: 120 });
  expect(STORY).toContain(withoutFirst.texts[0].text);
});
