import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { TEXT_WRAP_DEFAULTS, type TextWrap, wrapOffset } from './text-wraps';
import { wrapTargets } from './wrap-commands';

/** Has text flow around the selected objects; those that it flows around already keep their settings. */
export function makeTextWrap(editor: Editor): void {
  const targets = wrapTargets(editor).filter(node => !node.textWrap);
  editor.doc.transact('Make Text Wrap', () => setWrap(editor.doc, targets, TEXT_WRAP_DEFAULTS));
}

export function releaseTextWrap(editor: Editor): void {
  const targets = wrapTargets(editor).filter(node => node.textWrap);
  editor.doc.transact('Release Text Wrap', () => setWrap(editor.doc, targets, undefined));
}

/** Asks how text flows around the selected objects, and shows it meanwhile. */
export async function openTextWrapOptions(app: App): Promise<void> {
  const { editor } = app;
  const targets = editor ? wrapTargets(editor) : [];
  if (!editor || !targets.length) return;
  const { doc } = editor;
  const first = targets.find(node => node.textWrap);
  const set = ({ offset, invert }: TextWrap) => setWrap(doc, targets, { offset, invert });
  const preview = new PreviewTransaction(doc, 'Text Wrap Options');
  try {
    const answer = await app.dialogs.form<TextWrap & { preview: boolean }>({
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
        { key: 'preview', label: 'Preview', type: 'checkbox', value: true },
      ],
      previewToggle: true,
      onChange(values) {
        if (values.preview) preview.show(() => set(values));
        else preview.clear();
      },
    });
    preview.clear();
    if (answer) doc.transact('Text Wrap Options', () => set(answer));
  } finally {
    preview.dispose();
  }
}

function setWrap(doc: Document, targets: readonly Node[], textWrap: TextWrap | undefined): void {
  doc.updateAll(new Map(targets.map(({ id }) => [id, { textWrap }])));
}
