/*
 * Tests that changing a word everywhere respects exact spelling, the given set of texts, text
 * formatting and undo. The empty app object has no editing session, so only the document is
 * changed.
 */
import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import type { App } from '../../../shell/app/app';
import { mendEverywhere } from './mend-words';

test('a word is changed wherever it is written like that, as one step, and keeps its looks', () => {
  const runs = [{ len: 4 }, { len: 3, fontWeight: 700 }, { len: 4 }];
  const doc = drawing(
    createText('a, (teh) Teh teh-teh', 0, 0, { id: 'a' }),
    createText('see teh end', 0, 50, { id: 'b', runs }),
    createText('teh', 0, 90, { id: 'other' }),
  );
  const textOf = (id: string) => (doc.get(id) as TextNode).text;
  // Three matches in “a” and one in “b”. “Teh” differs in case, and the text “other” isn't in the
  // set of ids.
  expect(mendEverywhere({} as App, doc, new Set(['a', 'b']), 'teh', 'other')).toBe(4);
  expect(['a', 'b', 'other'].map(textOf)).toEqual(['a, (other) Teh other-other', 'see other end', 'teh']);
  // The bold run grows from 3 to 5 characters with the new word, while its neighbours keep their
  // lengths.
  expect((doc.get('b') as TextNode).runs).toEqual([{ len: 4 }, { len: 5, fontWeight: 700 }, { len: 4 }]);
  // Only the first letter keeps its large size.
  doc.transact('Enlarge', () =>
    doc.update('b', { text: 'Wellcome', runs: [{ len: 1, fontSize: 40 }, { len: 7 }] }),
  );
  mendEverywhere({} as App, doc, new Set(['b']), 'Wellcome', 'Welcome');
  expect(doc.get('b')).toMatchObject({ text: 'Welcome', runs: [{ len: 1, fontSize: 40 }, { len: 6 }] });
  mendEverywhere({} as App, doc, new Set(['b']), 'Welcome', 'Weelcome');
  expect(doc.get('b')).toMatchObject({ text: 'Weelcome', runs: [{ len: 1, fontSize: 40 }, { len: 7 }] });
  // Here every letter but the first changes, and the large size still stays on the first alone.
  mendEverywhere({} as App, doc, new Set(['b']), 'Weelcome', 'WELCOME');
  expect(doc.get('b')).toMatchObject({ text: 'WELCOME', runs: [{ len: 1, fontSize: 40 }, { len: 6 }] });
  // Five letters for five undo steps: four replacements and the enlargement.
  for (const _ of 'abcde') doc.undo();
  expect(textOf('b')).toBe('see teh end');
});
