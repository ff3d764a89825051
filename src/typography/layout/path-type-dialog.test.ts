import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { NodePatch, TextNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { openTextWrapOptions } from '../../type/wrap/wrap-operations';
import { pathTypeOptionsDialog } from './path-type-dialog';

test('options of texts and wraps leave alone what a colleague changed while the dialog was open', async () => {
  const pathOptions = { effect: 'skew', spacing: 4 } as const;
  const textWrap = { offset: 3, invert: false };
  const editor = new Editor(
    drawing(createText('Round', 0, 0, { id: 'text', kind: 'path', pathOptions, textWrap })),
    new Preferences(null),
  );
  const { doc } = editor;
  editor.select(['text']);
  // The answer repeats the values the fields had on opening, except for those in `answer`. A
  // dialog that stored all of them would undo the change in `meanwhile`.
  const answering = (meanwhile: NodePatch, answer: object) =>
    ({
      editor,
      dialogs: {
        async form({ fields }: { fields: { key: string; value: unknown }[] }) {
          doc.transact('Colleague', () => doc.update('text', meanwhile));
          return { ...Object.fromEntries(fields.map(({ key, value }) => [key, value])), ...answer };
        },
      },
    }) as unknown as App;
  const text = () => doc.get('text') as TextNode;

  await pathTypeOptionsDialog(
    answering({ pathOptions: { ...pathOptions, spacing: 9 } }, { align: 'center' }),
  );
  // The form still answers with a spacing of 4, but the colleague's 9 has to survive. `flip` and
  // `start` were never set and get their defaults.
  expect(text().pathOptions).toEqual({ effect: 'skew', flip: false, align: 'center', spacing: 9, start: 0 });
  await openTextWrapOptions(answering({ textWrap: { offset: 8, invert: false } }, { invert: true }));
  expect(text().textWrap).toEqual({ offset: 8, invert: true });
});
