import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { Document } from './document';
import { PreviewTransaction } from './preview-transaction';

test('a preview is replaced, taken back or kept, and never piles up', async () => {
  const doc = Document.create({ name: 'before' });
  const preview = new PreviewTransaction(doc, 'Rename');
  const add = (suffix: string) => doc.updateRoot({ name: `${doc.root.name} ${suffix}` }).name;
  const rename = (suffix: string) => () => add(suffix);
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

  const asked = ['first', 'second'].map(suffix => preview.showLatest(Promise.resolve(suffix), add));
  await Promise.all(asked);
  expect(doc.root.name).toBe('before c second');
  const dropped = preview.showLatest(Promise.resolve('dropped'), add);
  preview.dispose();
  await dropped;
  expect(preview.show(rename('late'))).toBeUndefined();
  expect(state()).toEqual(['before c', 1, false]);
});

test('it tells of artwork that only changes its place', () => {
  const doc = drawing(rectPath('a', 0, 0, 10, 10), rectPath('b', 0, 0, 10, 10));
  const preview = new PreviewTransaction(doc, 'Raise');
  const told: string[] = [];
  doc.on('change', ({ ids }) => void told.push(...ids));
  preview.show(() => doc.move('a', 'layer'));
  expect(told).toContain('a');
});
