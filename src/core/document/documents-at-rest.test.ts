import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createPath, createText } from './create-node';
import { atRest, documentsAtRest } from './documents-at-rest';

test('long work reads a document as it was when it began', async () => {
  const path = createPath([], true);
  const text = createText('Flows', 0, 0, { kind: 'area' });
  const doc = drawing(path, text);
  const names = await atRest(doc, async still => {
    doc.transact('Edit', () => {
      doc.update(text.id, { name: 'Changed' });
      doc.remove(path.id);
    });
    expect(documentsAtRest.has(still)).toBe(true);
    // With the same record, the text would have the layout of the document being edited.
    expect(still.get(text.id)).not.toBe(text);
    return still.get('layer')!.children!.map(id => still.get(id)!.name);
  });
  expect(names).toEqual(['', '']);
  expect(documentsAtRest.size).toBe(0);
});

test('work that was canceled while it did not listen has no result', async () => {
  const cancelling = new AbortController();
  const work = atRest(drawing(), async () => cancelling.abort(), cancelling.signal);
  await expect(work).rejects.toMatchObject({ name: 'AbortError' });
  expect(documentsAtRest.size).toBe(0);
});
