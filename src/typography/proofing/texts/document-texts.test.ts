import { expect, it } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createGroup, createText } from '../../../core/document/create-node';
import { documentTexts, documentWords, rewriteWords } from './document-texts';

it('a thread is locked or hidden only with all its frames', () => {
  const frame = (id: string, links: object) => createText(id, 0, 0, { id, kind: 'area', ...links });
  const doc = drawing(
    [createGroup([], { id: 'page', locked: true, hidden: true }), frame('head', { threadNext: 'tail' })],
    frame('tail', { text: '', threadPrev: 'head', hidden: true }),
  );
  const states = () => documentTexts(doc).map(({ id, isLocked, isHidden }) => [id, isLocked, isHidden]);
  expect(states()).toEqual([['head', false, true]]);
  doc.transact('Lock', () => doc.update('tail', { locked: true, hidden: false }));
  expect(states()).toEqual([['head', true, false]]);
});

it('the headings, labels and units of graphs are words, which never become numbers', () => {
  const data = [
    ['Part', '"12"', 'Losses'],
    ['Part 12', '12', '(3,5)'],
    ['“Part 3”', '8', 'Part'],
  ];
  const live = { kind: 'graph', type: 'column', data, options: { value: { suffix: ' Parts' } } };
  const doc = drawing({ ...createGroup(), id: 'g', name: 'Sales', locked: true, live });
  expect(documentTexts(doc)).toEqual([]);
  expect(documentWords(doc)[0]).toMatchObject({ isLocked: true, inside: 'the graph “Sales”' });
  const replace = (old: RegExp, now: string) =>
    doc.transact('Replace', () =>
      rewriteWords(doc, ({ node: { text } }) => (old.test(text) ? { text: text.replace(old, now) } : null)),
    );
  expect([replace(/Part ?/, ''), replace(/12/, '112')]).toEqual([5, 2]);
  expect(doc.get('g')?.live).toMatchObject({
    data: [
      ['""', '"112"', 'Losses'],
      ['"112"', '12', '(3,5)'],
      ['“3”', '8', '""'],
    ],
    options: { value: { suffix: ' s' } },
  });
  expect(doc.get('g')?.children).toHaveLength(2);
});
