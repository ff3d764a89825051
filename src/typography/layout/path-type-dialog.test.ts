import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createText } from '../../core/document/create-node';
import type { NodePatch, TextNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { layoutText } from '../../engines/type/layout/layout';
import type { App } from '../../shell/app/app';
import type { FormAccess, FormField } from '../../shell/ui/dialog-types';
import { openTextWrapOptions } from '../../type/wrap/wrap-operations';
import { pathTypeOptionsDialog } from './path-type-dialog';

test('type that is flipped stays on the same piece of its path', async () => {
  const pathAnchors = [makeAnchor(0, 0), makeAnchor(500, 0)];
  const river = createText('Brook', 0, 0, {
    id: 'text',
    kind: 'path',
    pathAnchors,
    pathOptions: { start: 60 },
  });
  const editor = new Editor(drawing(river), new Preferences(null));
  editor.select(['text']);
  const middle = () => {
    const { x, w } = layoutText(editor.doc.get('text') as TextNode).bounds;
    return x + w / 2;
  };
  const before = middle();
  const form = async ({ fields }: { fields: { key: string; value: unknown }[] }) => ({
    ...Object.fromEntries(fields.map(({ key, value }) => [key, value])),
    flip: true,
  });
  await pathTypeOptionsDialog({ editor, dialogs: { form } } as unknown as App);
  expect((editor.doc.get('text') as TextNode).pathOptions?.flip).toBe(true);
  expect(middle()).toBeCloseTo(before, 0);
});

test('the offset shows where flipped type begins, and the one from before can be entered again', async () => {
  const badge = createText('FC', 0, 0, {
    id: 'text',
    kind: 'path',
    pathAnchors: ellipseAnchors(0, 0, 100, 100),
    pathClosed: true,
    pathOptions: { start: 60 },
  });
  const editor = new Editor(drawing(badge), new Preferences(null));
  editor.select(['text']);
  let shown = 60;
  const form = async ({ fields }: { fields: FormField[] }) => {
    const access = { get: () => shown, set: (_: string, value: number) => (shown = value) };
    fields.find(({ key }) => key === 'flip')!.onInput!(true, access as unknown as FormAccess);
    return { ...Object.fromEntries(fields.map(({ key, value }) => [key, value])), flip: true, start: 60 };
  };
  await pathTypeOptionsDialog({ editor, dialogs: { form } } as unknown as App);
  expect(shown).toBeGreaterThan(200);
  expect((editor.doc.get('text') as TextNode).pathOptions).toMatchObject({ flip: true, start: 60 });
});

test('options of texts and wraps leave alone what a colleague changed while the dialog was open', async () => {
  const pathOptions = { effect: 'skew', spacing: 4 } as const;
  const textWrap = { offset: 3, invert: false };
  const editor = new Editor(
    drawing(createText('Round', 0, 0, { id: 'text', kind: 'path', pathOptions, textWrap })),
    new Preferences(null),
  );
  const { doc } = editor;
  editor.select(['text']);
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
  expect(text().pathOptions).toEqual({ effect: 'skew', flip: false, align: 'center', spacing: 9, start: 0 });
  await openTextWrapOptions(answering({ textWrap: { offset: 8, invert: false } }, { invert: true }));
  expect(text().textWrap).toEqual({ offset: 8, invert: true });
});
