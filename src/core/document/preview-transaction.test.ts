import { expect, test } from 'vitest';
import { Document } from './document';
import { PreviewTransaction } from './preview-transaction';

test('a preview is replaced, taken back or kept, and never piles up', () => {
  const doc = Document.create({ name: 'before' });
  const preview = new PreviewTransaction(doc, 'Rename');
  const rename = (suffix: string) => () => doc.updateRoot({ name: `${doc.root.name} ${suffix}` }).name;
  const state = () => [doc.root.name, doc.undoStack.length, !!doc.tx];

  expect(preview.commit()).toBe(false);
  preview.show(rename('a'));
  expect(preview.show(rename('b'))).toBe('before b');
  expect(state()).toEqual(['before b', 0, true]);
  preview.clear();
  expect(state()).toEqual(['before', 0, false]);

  const fail = () => {
    rename('half')();
    throw new Error('no result');
  };
  expect(() => preview.show(fail)).toThrow('no result');
  expect(state()).toEqual(['before', 0, false]);

  preview.show(rename('c'));
  expect(preview.commit()).toBe(true);
  expect([...state(), doc.undoLabel]).toEqual(['before c', 1, false, 'Rename']);

  preview.show(rename('d'));
  preview.dispose();
  expect(preview.show(rename('late'))).toBeUndefined();
  expect(state()).toEqual(['before c', 1, false]);
});
