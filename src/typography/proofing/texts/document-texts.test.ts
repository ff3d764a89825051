import { expect, it } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createGroup, createText } from '../../../core/document/create-node';
import { documentTexts } from './document-texts';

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
