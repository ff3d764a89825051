import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { previewForm } from '../../shell/ui/preview-form';
import { TEXT_WRAP_DEFAULTS, type TextWrap, wrapOffset } from './text-wraps';
import { wrapTargets } from './wrap-commands';

/** Makes text wrap around the selected objects. Existing wraps keep their settings. */
export function makeTextWrap(editor: Editor): void {
  const targets = wrapTargets(editor).filter(node => !node.textWrap);
  editor.doc.transact('Make Text Wrap', () => setWrap(editor.doc, targets, TEXT_WRAP_DEFAULTS));
}

export function releaseTextWrap(editor: Editor): void {
  const targets = wrapTargets(editor).filter(node => node.textWrap);
  editor.doc.transact('Release Text Wrap', () => setWrap(editor.doc, targets, undefined));
}

/** Edits the text wrap options of the selected objects, with a preview. */
export async function openTextWrapOptions(app: App): Promise<void> {
  const { editor } = app;
  const targets = editor ? wrapTargets(editor) : [];
  if (!editor || !targets.length) return;
  const { doc } = editor;
  const first = targets.find(node => node.textWrap);
  await previewForm<TextWrap>(app, doc, {
    title: 'Text Wrap Options',
    fields: [
      {
        key: 'offset',
        label: 'Offset',
        type: 'length',
        value: first ? wrapOffset(first) : TEXT_WRAP_DEFAULTS.offset,
        min: -1000,
        max: 1000,
        help: 'Distance between the object and the text that flows around it.',
      },
      {
        key: 'invert',
        label: 'Flow Text Inside the Object',
        type: 'checkbox',
        value: !!first?.textWrap?.invert,
      },
    ],
    apply(chosen, entered) {
      const wraps = targets.map(
        ({ id }) => [id, { textWrap: { ...chosen, ...doc.get(id)?.textWrap, ...entered } }] as const,
      );
      doc.updateAll(new Map(wraps));
    },
  });
}

function setWrap(doc: Document, targets: readonly Node[], textWrap: TextWrap | undefined): void {
  doc.updateAll(new Map(targets.map(({ id }) => [id, { textWrap }])));
}
