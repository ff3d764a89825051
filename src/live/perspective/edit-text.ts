import { commonEnds } from '../../base/common-ends';
import type { Document } from '../../core/document/document';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { replaceText } from '../../engines/type/layout/restyle-text';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { textsInAttachment } from './perspective-group';

/** Opens a dialog to edit the texts of a perspective group, with a preview on the canvas. */
export async function editPerspectiveText(app: App, id: string): Promise<boolean> {
  const doc = app.editor?.doc;
  // Later frames of a threaded text have no text of their own.
  const texts = doc ? textsInAttachment(doc, id).filter(({ threadPrev }) => !threadPrev) : [];
  if (!doc || !texts.length) return false;
  const preview = doc.tx || doc.readOnly ? null : new PreviewTransaction(doc, 'Edit Text');
  const apply = (values: Record<string, string>): void => {
    for (const [i, { id: text }] of texts.entries()) setTextMinimal(doc, text, values[`text${i}`]);
  };
  const answer = await app.dialogs.form<Record<string, string>>({
    title: 'Edit Text in Perspective',
    description: 'Changes show on the canvas as you type.',
    fields: texts.map(({ text }, i): FormField<Record<string, string>> => {
      const rows = Math.min(8, Math.max(2, text.split('\n').length + 1));
      const label = texts.length > 1 ? `Text ${i + 1}` : 'Text';
      return { key: `text${i}`, label, type: 'textarea', value: text, rows };
    }),
    onChange: values => preview?.show(() => apply(values)),
  });
  preview?.dispose();
  if (answer) doc.transact('Edit Text', () => apply(answer));
  return !!answer;
}

/** Replaces only the characters that differ, so that the others keep their formatting. */
function setTextMinimal(doc: Document, id: string, wanted: string): void {
  const node = doc.get(id);
  if (node?.type !== 'text' || node.text === wanted) return;
  const [start, end] = commonEnds(node.text, wanted);
  const inserted = wanted.slice(start, wanted.length - end);
  doc.update(id, replaceText(node, start, node.text.length - end, inserted));
}
